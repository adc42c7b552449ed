#pragma once

#include "sales/sale.h"

// A sale that is being written may wait in a slot while its user serves somebody else. Each user has three slots for
// each type of document, the same at every workstation. A pending bill has no number and moves nothing.
//
// A bill that is resumed stays stored, out of sight, until its sale is issued, parked again or given up. Should the
// program be killed before that, the bill is back at its user's next login.

struct TBillSlot
{
    int table = 0;  // CODIGO_MESA
    int bill = 0;   // 0: empty. No code is given twice, so it tells whether the slot still holds what was seen
    QString name = {};
    QString taxNumber = {};
    int lines = 0;
    std::optional<long double> quantity = {};
    long double total = 0;
};
using TBillSlots = std::array<TBillSlot, 3>;
TBillSlots ReadBillSlots(TClientType type);

// Whether the sale may change places with a pending bill.
bool OffersPendingBills(const TSale &sale);
// It has a client or a line.
bool IsWorthParking(const TSale &sale);

// In one transaction, parks the sale in the slot if it is worth it and takes out the bill that was there. The sale
// becomes that bill, or a new one. Nothing changes when the slot is no longer as it was read.
TVerdict SwapPendingBill(TSale &sale, const TBillSlot &slot, TAsk &ask);

// The user's session ends, and nobody chooses a slot: the sale gets a free one, or the next that becomes free. Answers
// what the user has to know to find it; empty for a sale that does not wait.
QString ParkForNextLogin(TSale sale);

// For the posting that stores the sale, which has locked its resumed bill. Refuses when a later session has taken it.
TVerdict EndResumedBill(const TSale &sale);
// The user has cancelled the sale.
void GiveUpResumedBill(const TSale &sale);
