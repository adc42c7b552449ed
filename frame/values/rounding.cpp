/*
 * Turns typed texts and data set values into numbers and rounds them to a given count of decimals.
 * The overloads differ only in where the decimals come from: a number, a display mask or the text
 * itself. All of them end in RoundDecimal, and whatever is not a plain number passes through
 * VarToFloatDef first.
 */
#include "frame/values/rounding.h"

#include "platform/text/mask.h"

#include <QLocale>

// Digits, minus signs and the decimal separator of a text.
static QString NumberIn(const QString &text)
{
    const QString point = QLocale().decimalPoint();
    QString number;
    for (const QChar c : text) {
        // Thousands separators and units drop out here: where the comma is the decimal separator,
        // "1.234,56 EUR" becomes "1234,56".
        if (c == '-' || (c >= '0' && c <= '9') || point == c)
            number += c;
    }
    return number;
}

static int DecimalsOf(const QString &text)
{
    const qsizetype point = text.indexOf(QLocale().decimalPoint());
    int decimals = 0;
    while (point >= 0 && point + 1 + decimals < text.size() && text[point + 1 + decimals].isDigit())
        ++decimals;
    return decimals;
}

int MaskDecimals(const QString &mask)
{
    // A mask has "." as its separator in every locale, unlike the typed text in DecimalsOf.
    // "#,##0.00" gives 2; a mask without a point gives 0.
    const qsizetype point = mask.indexOf('.');
    int decimals = 0;
    while (point >= 0 && point + 1 + decimals < mask.size()
           && (mask[point + 1 + decimals] == '0' || mask[point + 1 + decimals] == '#'))
        ++decimals;
    return decimals;
}

long double VarToFloatDef(const QVariant &value, long double defaultValue)
{
    // The text of a number has the locale's separator only where the user reads it.
    if (value.typeId() != QMetaType::QString && value.canConvert<double>())
        return value.isNull() ? defaultValue : static_cast<long double>(value.toDouble());
    bool ok = false;
    const double number = QLocale().toDouble(NumberIn(value.toString()), &ok);
    return ok ? static_cast<long double>(number) : defaultValue;
}

long double VarRound(long double value, int decimals)
{
    return RoundDecimal(value, decimals);
}

long double VarRound(long double value, const QString &mask)
{
    return RoundDecimal(value, MaskDecimals(mask));
}

long double VarRound(const QString &text, int decimals)
{
    return RoundDecimal(VarToFloatDef(text, 0), decimals);
}

long double VarRound(const QString &text, const QString &mask)
{
    return VarRound(text, mask.isEmpty() ? DecimalsOf(text) : MaskDecimals(mask));
}

long double VarRound(const QVariant &value, int decimals)
{
    return RoundDecimal(VarToFloatDef(value, 0), decimals);
}

long double VarRound(const QVariant &value, const QString &mask)
{
    // Only a text can keep its own decimals under an empty mask; any other value is then rounded
    // to whole units, because MaskDecimals gives 0.
    if (value.typeId() == QMetaType::QString)
        return VarRound(value.toString(), mask);
    return VarRound(value, MaskDecimals(mask));
}
