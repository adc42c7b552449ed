#pragma once

#include "reports/reports.h"

// The VAT of a period's sales and purchases, by rate.
TReportEntries VatReports();
// The rectifications of cash VAT, and the documents that wait for one.
TReportEntries CashVatReports();
