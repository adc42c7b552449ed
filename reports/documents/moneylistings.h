#pragma once

#include "reports/reports.h"

// Receipts and payments, a row for each document that they settled.
TReportEntries MoneyListings();

// "Ver" and "Anular", for rows with the CODIGO_DOCUMENTO and CODIGO_ESTADO of a receipt, compensation or rectification.
void AddReceiptButtons(TGrlEdicao &list);
