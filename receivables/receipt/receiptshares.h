#pragma once

#include "receivables/receipt/receiptdraft.h"

// What part of a document's base, VAT and withholding goes with a payment: its proportion of the total, except that the
// last payment takes whatever the rounding of the earlier ones has left.

// The lines that the draft would be stored with, by the receipts that stand now.
std::vector<TReceiptLine> ReceiptLines(const TReceiptDraft &draft);
// The VAT in the open part of a document.
long double CalcRICVat(const TSettledDoc &doc, int decimals);
