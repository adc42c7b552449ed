#pragma once

#include <QString>

// What documents come to, as SQL over a header D and its line L. Whatever lists or adds up documents takes its signs,
// discounts, quantities and costs from here, so that all of it agrees.

// The amount, negative where goods or money go back.
QString SignedSale(const QString &amount, const QString &header = "D");
QString SignedPurchase(const QString &amount, const QString &header = "D");
// The amount after the discounts of the line.
QString Discounted(const QString &amount);
QString DiscountedPurchase(const QString &amount);

// Whether a line of a client's document is of goods or a service. The title of a composition only says how many there
// are of it: its components are sold.
QString SellsSomething(const QString &line = "L");
// Of a line of what counts as a sale, with its sign and without VAT. A note that only corrects a price has neither
// quantity nor cost.
QString SoldValue(QChar currency = '1');
QString SoldQuantity();
QString SoldCost();
QString SoldProfit();

// To the decimals that the company keeps amounts of this currency with. '#' stands for either, until it is replaced.
QString RoundedMoney(const QString &amount, QChar currency = '1');
// The same of an amount in whole millionths.
QString RoundedMillionths(const QString &millionths, QChar currency = '1');

// What a purchase's lines of one VAT rate add up to without VAT, from their sums in whole millionths. Where prices
// include VAT and both sums would round up, the net amount gives way, as in MakeVATAddUp.
QString RoundedPurchaseBase(const QString &net, const QString &vat, QChar currency = '1');

// Conditions on a D that moves stock: its goods come in.
QString SaleBringsIn();
QString PurchaseBringsIn();

// Of an article A, whatever its documents: the stock that its active batches L do not hold.
QString UndistributedStock(const QString &held = "L.LOTE_QTD");
