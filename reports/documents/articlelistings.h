#pragma once

#include "reports/reports.h"

// Where the stock lies, what is not yet in lots, and what does not move.
TReportEntries ArticleListings();

// The stock of the article A that its active lots do not hold; null when it has none.
QString UndistributedSum();
