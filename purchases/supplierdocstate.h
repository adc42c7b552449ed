#pragma once

#include "purchases/supplierdoc.h"

// The state of a purchase follows from the other documents: its payments, those that have gathered its lines, and the
// returns of a consignment.

// Stays open in the supplier's account until it is paid.
constexpr bool IsOwedDoc(TSupplierType type)
{
    return IsOneOf(type, SupplierType::Owed);
}

constexpr bool IsSettledAtIssue(TSupplierType type)
{
    return IsOneOf(type, {SupplierType::CashPurchase, SupplierType::InvoiceReceipt});
}

// A guide or an internal document that gathers an invoice leaves the debt where it is.
constexpr bool TakesOverDebt(TSupplierType gatherer)
{
    return IsOneOf(gatherer, SupplierType::Invoicing);
}

// What single and grouped payments have put on the document, in currency 1; nothing when there is no payment.
std::optional<long double> PaidAmount(int code);
// What a purchase charges for these lines of another, in currency 1. They are without VAT, as they are stored.
long double ChargedFor(std::vector<TDocLine> lines);
// The first document that has gathered a line of it; 0 for none.
int GathererOf(int code);

// Writes state and settled amount of a purchase anew, in the work of a posting that has locked it and has written what
// changes them. A cancelled one stays so.
//
// The settled amount is what was paid plus the worth of the lines that another document now charges, so total less
// settled is always what is still owed on it. It is closed once nothing is left of its goods (purchases/openlines.h).
//
// A guide or an internal document that the user has closed by hand stays closed, although something is left of it. What
// it was before a posting changed what is left, only the posting can tell.
bool IsClosedByHand(int code);
void UpdateSupplierDocState(int code, bool closedByHand = false);
