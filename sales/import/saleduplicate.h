#pragma once

#include "sales/lineask.h"
#include "sales/sale.h"

// Appends copies of all lines of earlier documents or work sheets, at their prices or at today's. The copies know
// nothing of their sources, and these stay as open as they were; only a guide names the invoice whose goods it
// delivers. The sale gets all of them or none.
TVerdict DuplicateDocs(TSale &sale, TClientType type, const QList<int> &codes, TLineAsk &ask);
