#pragma once

#include "receivables/receipt/receiptdraft.h"

// What part of a document's base, VAT and withholding goes with a payment: its proportion of the total, except that the
// last payment takes whatever the rounding of the earlier ones has left.
//
// A compensation declares no VAT. Under cash VAT it therefore takes from an invoice just what its credit notes hold, of
// each kind of VAT, and later payments share what is left. So an invoice's receipts declare its VAT less its notes'.

// The lines that the draft would be stored with, by the receipts that stand now.
std::vector<TReceiptLine> ReceiptLines(const TReceiptDraft &draft);
// Whether the credit notes among them hold as much base, VAT and withholding as the other documents, kind by kind.
bool CancelEachOtherOut(const std::vector<TReceiptLine> &lines);
// The VAT in the open part of a document.
long double CalcRICVat(const TSettledDoc &doc, int decimals);
