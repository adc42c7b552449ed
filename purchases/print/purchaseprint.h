#pragma once

#include "documents/print/docfields.h"

// Prints a stored purchase with one of the company's templates.
TDocPrintResult PrintPurchase(int code, TAsk &ask, const TDocPrintRequest &request = {});
