#pragma once

#include <QString>

// What was still open of documents, now or on a day that has passed, as SQL. It uses :EMPRESA; a day is an expression.

// SELECTs of a document and an amount that was settled of it after the day. A purchase is settled by payments, and
// where a later one charges its lines.
QString ReceivedAfter(const QString &day);
QString PurchasesSettledAfter(const QString &day);

// Works back from today: pending on a day was what is open now, or has been settled since. So the cost does not grow
// with the years before. This stands for the table of headers D, whose settled amount of that day is SettledThen; a
// document that the day did not know, or that was settled by then, may be among them.
QString PendingDocs(const QString &table, const QString &settledLater);
inline constexpr char SettledThen[] = "(D.VALOR_LIQUIDADO1 - P.DEPOIS)";

// Ends a SELECT of D by company and state. The statistics of descending indexes mislead the engine: left to itself, it
// reads the settled documents of all years too.
QString ByStatePlan(const QString &table);

// Of the line L of a supplier's consignment: the quantity that has gone back.
QString ReturnedQuantity();
// Of a supplier's consignment D, while it is open: the goods that have neither gone back nor been invoiced, on its line
// L, and what all of them come to. The amount is for one currency, or for a column of both ('#').
QString ConsignedQuantity();
QString ConsignedAmount(QChar currency = '1');
