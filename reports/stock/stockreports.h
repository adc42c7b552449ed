#pragma once

#include "reports/reports.h"

// The control of batches, the analysis of what is missing, and the dialogs for stock, prices, labels, imports and
// rebates.
TReportEntries StockReports();
