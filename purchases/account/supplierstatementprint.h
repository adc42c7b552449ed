#pragma once

#include "purchases/account/supplieraccount.h"

// In the preview, from which it is printed, exported or sent to the supplier.
void PreviewSupplierStatement(const TSupplier &supplier, const TPeriod &period, bool onlyPending);

// "Período de ... até ..."
QString AnalysedPeriodText(const TPeriod &period);
