#pragma once

#include <QDate>
#include <QStringList>

#include <optional>

// Cash-VAT documents that were issued before this day owe their VAT today, paid or not. Twelve months after the last
// day of a month, that is still within a month.
QDate RectifiedBefore(const QDate &today);
// The number of the RIC rectification, not cancelled, that has declared the open VAT of a client document.
std::optional<qint64> RectificationOf(int docCode);
// The current company's documents, not settled, whose VAT is still to fall due when they are paid: "Fatura
// 2601/000012".
QStringList DocsOwingVATWhenPaid();
// Its receipts that paid such documents and declared no VAT, as they were once issued when a company had left cash VAT:
// "Recibo 2601/000012, de 02-03-2026". A receipt in their place declares it.
QStringList ReceiptsLackingVAT();
