#pragma once

#include "documents/docline.h"

// Where prices include VAT, gives the lines that a credit note takes from invoices the prices by which it gives back to
// the cent what these have charged, also when it does so part by part.
void GiveBackAsCharged(TDocLines &note);
