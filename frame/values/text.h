#pragma once

#include <QStringList>
#include <QVariant>

// Texts of an exact width. A longer text loses its beginning in PadLeft, its end in the others.
QString PadLeft(const QVariant &value, int width, const QString &fill = " ");
QString PadRight(const QVariant &value, int width, const QString &fill = " ");

// Without accents and other characters that plain files and old printers lack: "Nº 3 – Açores" gives "N. 3 - Acores".
QString FoldAccents(const QString &text);

// What a message names of many: "a, b e mais 3", or the rest on a line of its own where the separator begins one.
QString FirstOf(qsizetype most, const QStringList &texts, const QString &separator = ", ");
// The same for whoever holds no more than the first.
QString WithRest(const QStringList &first, qsizetype all, const QString &separator = ", ");

// For a cell of a text file: an apostrophe goes before what a spreadsheet would run as a formula. Signed numbers and
// telephone numbers stay as they are.
QString NotAFormula(const QString &text);

// Names layouts and views: CRC-32 of the Windows-1252 text without the final inversion, eight hexadecimal digits.
QString CRC32Hex(const QString &text);

// 1 when b is newer than a, -1 when it is older. Parts of b that a lacks do not count: "1.2" covers "1.2.1". Without
// allParts only the last parts are compared.
int CompareVersions(const QString &a, const QString &b, bool allParts = true);

// The same path, its file name without the characters that no file name may have.
QString CleanFileName(const QString &path);
