#pragma once

#include "printing/pagetable.h"

// Writes the rows as an Excel workbook (.xlsx) with one sheet, numbers and dates as such. Raises EOutputError; then
// there is no file, or the old one.
void SaveSpreadsheet(const QString &fileName, const QString &title, const TPageTable &table);
