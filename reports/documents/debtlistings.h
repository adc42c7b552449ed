#pragma once

#include "reports/reports.h"

// What clients owe and what is owed to suppliers: by due date, and as it stood on a day.
TReportEntries DebtListings();

// SELECTs of a document and an amount that was settled of it after the day, an expression. They use :EMPRESA and
// :ANULADO.
QString ReceivedAfter(const QString &day);
QString PaidAfter(const QString &day);
