#pragma once

#include "frame/ask.h"
#include "sales/sale.h"

// A credit note takes back what its invoices have sold, and cannot import the return note with which the same goods may
// have come in before. Asks whether they come in again, and leaves them out of what the note moves unless they do. A
// refusal leads back to the form.
TVerdict LeaveOutReturnedGoods(TSale &note, TAsk &ask);
