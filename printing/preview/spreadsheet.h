#pragma once

#include "printing/preview/pagetable.h"

// Writes the rows as an Excel workbook (.xlsx) with one sheet, numbers and dates as such; false when progress stopped
// it. Raises EOutputError. In both cases there is no file, or the old one.
bool SaveSpreadsheet(const QString &fileName, const QString &title, const TPageTable &table,
                     const TExportProgress &progress = {});
