#pragma once

#include "reports/reports.h"

// How articles came in and went out, summed and line by line, and the recycling taxes that sales carried. The keys
// "MovimentaoArt" and "DocumentosArt" are about one article, the request's party.
TReportEntries MovementReports();
