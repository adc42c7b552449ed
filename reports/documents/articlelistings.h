#pragma once

#include "reports/reports.h"

// Where the stock lies, what is not yet in lots, and what does not move.
TReportEntries ArticleListings();
