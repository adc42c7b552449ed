#pragma once

#include <QList>
#include <QString>

// A number as the user reads it, with the locale's separators, rounded half away from zero by its decimal text. In the
// mask "0" is a digit that is always there, "#" one that may be missing, "," anywhere asks for thousands, "." starts
// the decimals, quotes hold text, ";" parts the masks of positive, negative and zero values, and a "/" between whole
// digits stays there.
QString FormatMask(const QString &mask, long double value);
inline constexpr char RateMask[] = "0.##%";

// Half away from zero, as people round it: 1.005 to two decimals gives 1.01.
long double RoundDecimal(long double value, int decimals);

// The codes of a column and the words that its users read, from a format such as "S=Sim;N=Não".
QList<std::pair<QString, QString>> CodesAndWords(const QString &format);
