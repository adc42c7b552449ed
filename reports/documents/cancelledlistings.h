#pragma once

#include "reports/reports.h"

// The cancelled documents of clients and of suppliers.
TReportEntries CancelledListings();
