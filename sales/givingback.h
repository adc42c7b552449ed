#pragma once

#include "documents/clientdoc.h"

// Where prices include VAT, gives the lines that a credit note takes from invoices the prices by which it gives back to
// the cent what these have charged, also when it does so part by part.
void GiveBackAsCharged(TDocLines &note);

// How much more the note, with those before it, gives back than its invoices have charged: they may have reductions on
// lines of their own, which nobody has taken back. Some cents of rounding do not count.
long double GivenBackTooMuch(const TDocLines &note);

// What a credit note takes back of the exempt discounts of its invoices: their share in what it returns, so that notes
// for all parts take back the whole.
std::array<TExemptDiscount, 3> ExemptDiscountsTakenBack(const TDocLines &note);
