#pragma once

#include <QString>

// A document's number is four digits for its year and series, and six that count.
constexpr qint64 NumbersInSeries = 1'000'000;

// "2401/000123" for 2401000123.
QString FormatDocNumber(qint64 number);
// The same for the column of a grid.
inline constexpr char DocNumberMask[] = "#000/000000";

// Keeps other workstations from numbering documents of a type until the open transaction ends, which is when they can
// see the document that it wrote. RunPosting calls it. Raises EDatabaseError::LockConflict when another one holds it
// for longer than the transaction waits.
void LockDocTypeForNumbering(int docType);
// The same for all types.
void LockAllNumbering();
// For who gives out a number: raises std::logic_error without that lock.
void RequireNumberingLock(int docType);
