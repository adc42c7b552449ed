#pragma once

#include "reports/reports.h"

// Receipts and payments, a row for each document that they settled.
TReportEntries MoneyListings();
