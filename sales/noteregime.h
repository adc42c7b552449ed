#pragma once

#include "sales/sale.h"

// A credit or debit note is issued in the regime of the invoices that it corrects: no receipt joins documents of two
// regimes, and the note's VAT would come off other invoices. A rectified invoice has left cash VAT; others stay under
// it when the company leaves. Other sales, and copies of notes that were issued already, pass all that is here.

// For a note that is about to import these: keeps or chooses a series of their regime.
TVerdict FollowRegimeOf(TSale &sale, const QList<int> &invoices);
// Whether it names an invoice that is under cash VAT.
bool CorrectsCashVAT(const TSale &sale);
// Refuses a series of another regime than that of the invoices which the note names.
TVerdict CheckNoteRegime(const TSale &sale);
