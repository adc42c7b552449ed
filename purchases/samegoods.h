#pragma once

#include "purchases/purchase.h"

// Suppliers write two papers for the same goods: a guide and an invoice, a return note and a credit note. Who types
// both would move the goods twice.

// Asks whether goods that an earlier paper has moved are others now. Lines whose goods are the same move no stock, and
// an invoice's still give the cost.
TVerdict ConfirmOtherGoods(TPurchase &purchase, TAsk &ask);
// Whether the goods came with this guide, and an invoice that was typed after it relies on that.
bool BroughtInvoicedGoods(const TSupplierDoc &guide);
