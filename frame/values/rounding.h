#pragma once

#include <QString>
#include <QVariant>

#include <cmath>

// The rounding of money and quantities: halves away from zero, by the decimal text of the value, so that 1.005 gives
// 1.01. The decimals are a number or those of a display mask such as "#,##0.00".
long double VarRound(long double value, int decimals);
long double VarRound(long double value, const QString &mask);
// A text as the user typed it, units and thousands left out; an empty mask keeps the decimals that it has.
long double VarRound(const QString &text, int decimals);
long double VarRound(const QString &text, const QString &mask);
// A value of a data set; null counts as 0.
long double VarRound(const QVariant &value, int decimals);
long double VarRound(const QVariant &value, const QString &mask);

inline bool IsWhole(long double value)
{
    return value == std::floor(value);
}

// The places behind the first "." of a display mask.
int MaskDecimals(const QString &mask);

// The number in a text, whatever else stands in it: "1.234,56 EUR" is 1234.56.
long double VarToFloatDef(const QVariant &value, long double defaultValue);
