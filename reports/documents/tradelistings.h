#pragma once

#include "reports/reports.h"

// What was sold and bought: by document, by party and by article.
TReportEntries TradeListings();
