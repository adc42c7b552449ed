#pragma once

#include "reports/reports.h"

// The lines of clients' and suppliers' documents, and those of each salesman.
TReportEntries LineReports();
// A period added up by party and article, or by party and type of document.
TReportEntries PeriodReports();
// Consignment guides and their lines.
TReportEntries ConsignmentReports();
// By article and by document.
TReportEntries ProfitReports();
