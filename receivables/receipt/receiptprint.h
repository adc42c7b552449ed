#pragma once

#include "documents/print/docfields.h"

// Prints a stored receipt, compensation or RIC rectification. One whose seal is broken is refused.
TDocPrintResult PrintReceipt(int code, TAsk &ask, const TDocPrintRequest &request = {});
