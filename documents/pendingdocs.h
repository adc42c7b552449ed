#pragma once

#include <QString>

// What was still open of documents, now or on a day that has passed, as SQL. It uses :EMPRESA; a day is an expression.

// SELECTs of a document and an amount that was settled of it after the day. A purchase is settled by payments, and
// where a later one charges its lines.
QString ReceivedAfter(const QString &day);
QString PurchasesSettledAfter(const QString &day);

// Of the headers of clients or suppliers: what stays open until it is paid.
QString OwedTypes(const QString &table);

// Works back from today: pending on a day was what is open now, or has been settled since. So the cost does not grow
// with the years before. This stands for the table of headers D, whose settled amount of that day is SettledThen; a
// document that the day did not know, or that was settled by then, may be among them.
QString PendingDocs(const QString &table, const QString &settledLater);
inline constexpr char SettledThen[] = "(D.VALOR_LIQUIDADO1 - P.DEPOIS)";

// Ends a SELECT of D by company and state. The statistics of descending indexes mislead the engine: left to itself, it
// reads the settled documents of all years too.
QString ByStatePlan(const QString &table);

// Of the line L of a supplier's consignment D, while it is open: the goods that are still here and not invoiced.
QString ConsignedStock();
// What an invoice would charge of a purchase D that another may gather, on its line L and in all. Beside the goods that
// are here it charges those that went back and that a credit note has given back already. Lines that this gatherer has
// already count as free. An amount is with VAT, and for one currency or for a column of both ('#').
QString QuantityToInvoice(const QString &gatherer = "0");
QString AmountToInvoice(QChar currency = '1', const QString &gatherer = "0");
// The same while D is open, and 0 after that.
QString OpenQuantityToInvoice();
QString OpenLineToInvoice(QChar currency = '1');
QString OpenAmountToInvoice(QChar currency = '1');
