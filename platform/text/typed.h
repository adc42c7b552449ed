#pragma once

#include <QDateTime>
#include <QString>

#include <optional>

// A number as people type it: "1.250,50", "1 250,5", "1250.5". One separator alone starts the decimals, be it the
// keypad's point; what groups thousands must stand before every third digit.
std::optional<double> ReadNumber(const QString &text);
// The text without "€", "%" and what the mask puts around a number.
QString WithoutUnit(QString text, const QString &mask);
// A document's number as it is shown or printed, "2501/028430" or "FT 2501/28430": 2501028430.
std::optional<qint64> ReadDocNumber(const QString &text);
// A tax number as it is stored, "501234560", for one that is printed as "NIF PT 501 234 560".
std::optional<QString> ReadTaxNumber(const QString &text);
// "1-3-24", "010324", "01/03/2024 14:30", "2024-03-01". "1-3" is a day of this year, and "28" one of this month: where
// a latest day is given, the last such day until then; where an earliest, the first from then on.
std::optional<QDateTime> ReadDate(const QString &text, const QDate &latest = {}, const QDate &earliest = {});
// The first day of "12/2025", "dez. 2025" or, its year found in the same way, "dezembro".
std::optional<QDate> ReadMonth(const QString &text, const QDate &latest = {});
// "01-03-2024", with the time behind it unless that is midnight.
QString MomentText(const QDateTime &date);
