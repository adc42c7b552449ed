#pragma once

#include "sales/lineask.h"
#include "sales/sale.h"

// Stores a sale that has passed its checks, with all that it moves, or nothing. Afterwards the sale has its code,
// number and stamp, and is one that is consulted. A refusal, and the EDatabaseError of a failure, leave it as it was.
TVerdict Posta(TSale &sale);

// Pre_Posta, Confirma, Posta and the receipt of an invoice that is settled at issue. A failure comes back as a refusal,
// for the caller to show; after either, the same sale may be issued again.
TVerdict IssueSale(TSale &sale, TIssueAsk &ask);
