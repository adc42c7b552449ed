#pragma once

#include "reports/reports.h"

// The best clients, suppliers and articles, each in its window.
TReportEntries RankingReports();
