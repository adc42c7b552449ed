#pragma once

#include "platform/database/database.h"

#include <memory>

// "2401/000123" for 2401000123: year, series and the number in the series.
QString FormatDocNumber(qint64 number);

// Keeps other workstations from numbering documents of a type for as long as the answer lives. While another one does,
// the user sees whom the program waits for and may give up, which answers null. Any other failure raises
// EDatabaseError.
[[nodiscard]] std::unique_ptr<TRowLock> LockDocTypeForNumbering(int docType);
