#pragma once

#include "reports/reports.h"

// Documents of every type, with all that is known of them.
TReportEntries DocumentListings();
