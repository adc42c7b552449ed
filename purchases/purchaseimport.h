#pragma once

#include "purchases/purchase.h"

// Goods that come in as they were ordered, and consigned goods that go back.

constexpr bool ReceivesOrders(TSupplierType type)
{
    return IsOneOf(type, {SupplierType::Invoice, SupplierType::CashPurchase, SupplierType::DeliveryGuide});
}

// Both give a purchase without lines a heading and the lines of the source. Of an order, what has not come yet.
void ImportOrder(TPurchase &purchase, int order);
// The quantities start at 0. What is left of a line is its source.open.
void ImportConsignment(TPurchase &purchase, int guide);

// A whole order is closed by its first delivery. Where that falls short, the user is asked first.
bool ConfirmClosingOrder(const TPurchase &purchase, TAsk &ask);

// For the work of a posting that has locked the sources of both.

// Refuses an order that another purchase has received meanwhile, and returns of more than is left.
TVerdict CheckPurchaseSource(const TSupplierDoc &stored, const TSupplierDoc &doc);
// After all rows are written: opens the order that it had and closes the one that it has.
void BookPurchaseSource(const TSupplierDoc &stored, const TSupplierDoc &doc);
// Notes what has come of an order, by the purchases that were made of it. So the rest of one that is opened again is
// still on its way, and can be received.
void RestateOrder(int code);
