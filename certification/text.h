#pragma once

#include <QString>

// "1234.50": a "." before the decimals and nothing between thousands, whatever the locale.
QString FormatFloatDot(long double value, int decimals);

// A value as it stands in an XML file: trimmed, without control characters, filled with "-" up to minLength, cut to
// maxLength, then escaped. With allHigh, or when the program was started with CODIFICARHTML, only ASCII is left.
QString FormatXMLText(const QString &text, int maxLength, int minLength = 0, bool allHigh = false);
