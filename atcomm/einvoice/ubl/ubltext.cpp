/*
 * Turns names and values into the tagged lines of the XML; text, dates and amounts all pass
 * through Value.
 */
#include "atcomm/einvoice/ubl/ubltext.h"

#include "certification/text.h"

QString CIUSText(const QString &text, int maxLength, const QString &otherwise)
{
    // Trimming comes after the cut, which may leave a blank at the end.
    const QString escaped = FormatXMLText(text, maxLength).trimmed();
    return escaped.isEmpty() ? otherwise : escaped;
}

void TUblText::Value(const QString &name, const QString &value, const QString &attributes)
{
    Line("<cbc:" + name + (attributes.isEmpty() ? "" : " ") + attributes + '>' + value + "</cbc:" + name + '>');
}

void TUblText::Amount(const QString &name, long double amount, int decimals)
{
    Value(name, FormatFloatDot(amount, decimals), "currencyID=\"EUR\"");
}

void TUblText::VATScheme()
{
    Group("TaxScheme", [this] { Value("ID", "VAT"); });
}
