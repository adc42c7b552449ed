/*
 * Formats numbers and texts for files that other programs read, independent of the locale.
 */
#include "certification/text.h"

#include "platform/text/mask.h"

#include <QCoreApplication>

QString FormatFloatDot(long double value, int decimals)
{
    // Rounded beforehand, so that RoundDecimal and not the formatting decides the last digit.
    return QString::asprintf("%.*Lf", decimals, RoundDecimal(value, decimals));
}

static bool AsciiOnly()
{
    // The arguments are searched once, at the first call. Only the end is compared, so a "-" or
    // "/" in front does no harm.
    static const bool asked = [] {
        const QStringList options = QCoreApplication::arguments().mid(1);
        return std::any_of(options.begin(), options.end(), [](const QString &argument) {
            return argument.endsWith("CODIFICARHTML", Qt::CaseInsensitive);
        });
    }();
    return asked;
}

static bool IsControl(QChar c)
{
    return c < u' ' || (c >= QChar(127) && c < QChar(160));
}

QString FormatXMLText(const QString &text, int maxLength, int minLength, bool allHigh)
{
    QString plain = text.trimmed();
    plain.removeIf(IsControl);
    // Filled first and cut last, so maxLength wins over minLength. Escaping comes later and may
    // make the result longer than maxLength.
    plain = plain.leftJustified(minLength, '-').left(maxLength);

    allHigh = allHigh || AsciiOnly();
    // An audit file has millions of texts, and nearly all stand as they are.
    const auto standsAsItIs = [allHigh](QChar c) {
        return c.unicode() <= (allHigh ? 127 : 255) && c != u'&' && c != u'<' && c != u'>' && c != u'"' && c != u'\'';
    };
    if (std::all_of(plain.cbegin(), plain.cend(), standsAsItIs))
        return plain;

    QString result;
    result.reserve(plain.size());
    // Whole code points, so a character outside the basic plane becomes one reference: U+1F600
    // gives "&#128512;", not two halves.
    for (const uint code : plain.toUcs4()) {
        switch (code) {
        case '&': result += "&amp;"; break;
        case '<': result += "&lt;"; break;
        case '>': result += "&gt;"; break;
        case '"': result += "&#34;"; break;
        case '\'': result += "&#39;"; break;
        default:
            // The dash and the trade mark are refused by some readers of Windows-1252 files.
            if (code == 0x2013 || code == 0x2122 || (allHigh && code > 127))
                result += "&#" + QString::number(code) + ';';
            else
                result += QStringView(QChar::fromUcs4(code));
        }
    }
    return result;
}
