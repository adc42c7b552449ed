#pragma once

#include "frame/values/period.h"

class QWidget;

// The three exports as the user starts them: checks, folder, progress and messages.
void ExportAuditFile(const TPeriod &period, QWidget *owner);
void ExportMonthlyInvoiceFile(QWidget *owner);
void ExportTransportDocumentsFile(QWidget *owner);
