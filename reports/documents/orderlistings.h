#pragma once

#include "reports/reports.h"

// The lines of orders and of work sheets.
TReportEntries OrderListings();
