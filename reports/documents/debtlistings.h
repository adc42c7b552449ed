#pragma once

#include "reports/reports.h"

// What clients owe and what is owed to suppliers: by due date, and as it stood on a day.
TReportEntries DebtListings();
