#pragma once

#include "purchases/purchase.h"

// Checks, numbers and stores a new purchase, or the changes of a stored one, with all that follows from it: stock,
// costs, serial numbers and the states of the documents that it rests on. Asks about a reference that the supplier has
// used before, an order that has not come in full, goods that another paper has moved, and the first number of a year.
// After a refusal, which a failure is too, nothing is stored and the purchase is as it was typed.
TVerdict PostPurchase(TPurchase &purchase, TAsk &ask);

// Why a stored purchase opens only to be looked at, and what helps.
QString WhyNotEditable(const TSupplierDoc &doc);
// Why a stored purchase cannot be cancelled now.
TVerdict CheckPurchaseCancellable(const TSupplierDoc &doc);
// Takes back its stock, costs and serial numbers, and opens the documents that it rested on. Asks nothing; raises
// EDatabaseError.
TVerdict CancelPurchase(int code);
