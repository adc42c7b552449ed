#pragma once

#include "frame/ask.h"
#include "purchases/purchase.h"

// What a purchase would do that is more often a slip than meant.

// One paragraph for each batch, and each article that may not be sold without stock, that falls below 0 when the one
// document takes the place of the other. Either may be empty.
QString ShortagesAfter(const TSupplierDoc &before, const TSupplierDoc &after);

// Those, a date that lies ahead, and a quantity that looks like the price. On what charges or credits a purchase also
// lines without a price, a total of 0 and totals that no usual paper has.
TVerdict ConfirmDoubts(const TPurchase &purchase, TAsk &ask);
