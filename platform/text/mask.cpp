/*
 * Rounds and formats numbers by their decimal digits instead of their binary value, so that halves
 * go the way people expect. ToDecimal turns a value into digits and the place of the point, Round
 * cuts these, and both RoundDecimal and FormatMask build their result from them. FormatMask first
 * picks the part of the mask for the sign, then sorts it into leading text, places and trailing
 * text, and finally fills the places. CodesAndWords stands apart and only splits a list.
 */
#include "platform/text/mask.h"

#include <QLocale>

#include <charconv>
#include <cmath>

namespace {

// The value in plain decimal digits, as short as tells it apart from its neighbours: what the user would write.
struct TDecimal
{
    bool negative = false;
    std::string digits;  // without the point
    // Zero or negative for small values: 0.05 has the digits "5000..." and the point at -1.
    int point = 0;       // digits before the point
};

TDecimal ToDecimal(long double value)
{
    char buffer[64];
    // Amounts come from double columns and sums of them: fifteen digits are what those hold for certain.
    const int length = snprintf(buffer, sizeof buffer, "%.14Le", std::fabs(value));
    const std::string text(buffer, size_t(length));
    const size_t exponentAt = text.find('e');
    TDecimal decimal;
    decimal.negative = std::signbit(value);
    // Leaves out the separator at index 1, whichever the locale uses. 1234 is printed as
    // "1.234...e+03" and gives the digits "1234..." with the point at 4.
    decimal.digits = text.substr(0, 1) + text.substr(2, exponentAt - 2);
    decimal.point = atoi(text.c_str() + exponentAt + 1) + 1;
    return decimal;
}

// Cut to the given decimals, half away from zero.
void Round(TDecimal &decimal, int decimals)
{
    const int keep = decimal.point + decimals;
    if (keep >= int(decimal.digits.size()))
        return;
    // Even the first digit lies more than one place behind the cut, so the value is below a tenth
    // of the last place kept and becomes zero.
    if (keep < 0) {
        decimal.digits = "0";
        decimal.point = 1;
        return;
    }
    // With 1.005 and two decimals, keep is 3 and the digit there is "5", so "100" becomes "101".
    // When keep is 0, no digits remain and a carry alone makes the result: 0.05 to one decimal
    // gives 0.1.
    const bool up = decimal.digits[size_t(keep)] >= '5';
    decimal.digits.resize(size_t(keep));
    if (!up)
        return;
    int i = keep - 1;
    while (i >= 0 && decimal.digits[size_t(i)] == '9')
        decimal.digits[size_t(i--)] = '0';
    if (i >= 0) {
        ++decimal.digits[size_t(i)];
    } else {
        // All digits were nines: 9.996 to two decimals goes from "999" to "1000", and the point
        // moves from 1 to 2.
        decimal.digits.insert(decimal.digits.begin(), '1');
        ++decimal.point;
    }
}

char DigitAt(const TDecimal &decimal, int position)
{
    // Positions outside the stored digits are zeros, in front as well as behind.
    return position < 0 || position >= int(decimal.digits.size()) ? '0' : decimal.digits[size_t(position)];
}

}  // namespace

long double RoundDecimal(long double value, int decimals)
{
    if (!std::isfinite(value))
        return value;
    // Clear of a half, the digits need not be looked at; totals round thousands of amounts at each key.
    static constexpr double powers[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e10, 1e11, 1e12};
    if (decimals >= 0 && decimals < int(std::size(powers))) {
        const long double scaled = std::fabs(value) * powers[decimals];
        // Larger values get -1, which sends them on to the digits below.
        const qint64 whole = scaled < 1e13L ? qint64(scaled) : -1;
        const long double pastHalf = scaled - whole - 0.5L;
        // 2.347 to two decimals is 234.7, which lies 0.2 past the half and gives 235 / 100. 1.005
        // is stored slightly too low and comes so close to 100.5 that the digits have to decide.
        if (whole >= 0 && std::fabs(pastHalf) > scaled * 1e-14L)
            return std::copysign(double(whole + (pastHalf > 0)) / powers[decimals], double(value)) + 0.0;
    }
    TDecimal decimal = ToDecimal(value);
    Round(decimal, decimals);
    std::string text = decimal.negative ? "-" : "";
    text += decimal.digits.empty() ? "0" : decimal.digits;
    // Whole digits with an exponent, such as "101e-2", so that strtod meets no decimal separator
    // of the locale.
    text += "e" + std::to_string(decimal.point - int(std::max<size_t>(1, decimal.digits.size())));
    // The double, not the long double, nearest to the amount: equal to the same amount read from a column. The sum with
    // 0 turns "-0" into "0".
    return strtod(text.c_str(), nullptr) + 0.0;
}

static QStringList MaskParts(const QString &mask)
{
    // One part from the start, so callers may take the first even of an empty mask.
    QStringList parts(1);
    QChar quote;
    for (const QChar c : mask) {
        // Only the same kind of quote closes a text. The quotes stay in the part, since FormatMask
        // reads them again.
        if (!quote.isNull() ? c == quote : c == '\'' || c == '"')
            quote = quote.isNull() ? c : QChar();
        if (c == ';' && quote.isNull())
            parts << QString();
        else
            parts.last() += c;
    }
    return parts;
}

QString FormatMask(const QString &mask, long double value)
{
    const QStringList parts = MaskParts(mask);
    QString part = parts[0];
    bool sign = value < 0;
    if (value < 0 && parts.size() > 1 && !parts[1].isEmpty()) {
        part = parts[1];
        // The part for negative values brings its own sign, such as a minus or brackets.
        sign = false;
    } else if (value == 0 && parts.size() > 2 && !parts[2].isEmpty()) {
        part = parts[2];
    }

    // The texts in front of and behind the digits, and the places between them.
    QString before, after, places;
    QChar quote;
    bool thousands = false;
    qsizetype slashAt = -1;
    for (const QChar c : part) {
        if (!quote.isNull()) {
            if (c == quote)
                quote = QChar();
            else
                (places.isEmpty() ? before : after) += c;
        } else if (c == '\'' || c == '"') {
            quote = c;
        } else if (c == ',') {
            thousands = true;
        } else if (c == '0' || c == '#' || c == '.') {
            // A slash proves to stand between digits only when another place follows. Until then
            // it waits among the trailing text.
            if (after == "/" && !places.contains('.')) {
                slashAt = places.size();
                after.clear();
            }
            if (c != '.' || !places.contains('.'))
                places += c;
        } else {
            (places.isEmpty() ? before : after) += c;
        }
    }
    if (places.isEmpty())
        return before;

    const qsizetype point = places.indexOf('.');
    const QString whole = point < 0 ? places : places.left(point);
    const QString fraction = point < 0 ? QString() : places.mid(point + 1);
    TDecimal decimal = ToDecimal(value);
    // Before the whole digits are counted, as rounding may add one: 999.5 under "0" becomes 1000.
    Round(decimal, int(fraction.size()));

    const qsizetype firstZero = whole.indexOf('0');
    // At least as many digits as there are places from the first "0" on: 5 under "000" gives
    // "005".
    const int wholeDigits = std::max(decimal.point, firstZero < 0 ? 0 : int(whole.size() - firstZero));
    const QLocale locale;
    QString number;
    bool started = false;
    bool anyDigit = false;
    for (int left = wholeDigits; left > 0; --left) {
        const char digit = DigitAt(decimal, decimal.point - left);
        started = started || digit != '0' || (firstZero >= 0 && left <= whole.size() - firstZero);
        if (!started)
            continue;
        number += QLatin1Char(digit);
        anyDigit = anyDigit || digit != '0';
        // "left - 1" digits still follow, so 1234567 gets a separator after the 1 and after the 4.
        if (thousands && left > 1 && (left - 1) % 3 == 0)
            number += locale.groupSeparator();
        // Counted from the right: "000/00" has two places behind the slash, and 12345 becomes
        // "123/45".
        if (slashAt >= 0 && left - 1 == whole.size() - slashAt)
            number += '/';
    }
    QString decimals;
    const qsizetype lastZero = fraction.lastIndexOf('0');
    for (int i = 0; i < fraction.size(); ++i)
        decimals += QLatin1Char(DigitAt(decimal, decimal.point + i));
    anyDigit = anyDigit || decimals.count('0') != decimals.size();
    // Zeros go only behind the last "0" of the mask. Under "0.##", 2.50 keeps one decimal and 2.00
    // none, and then the separator is missing too.
    while (decimals.size() > lastZero + 1 && decimals.endsWith('0'))
        decimals.chop(1);
    if (!decimals.isEmpty())
        number += locale.decimalPoint() + decimals;
    // No minus when only zeros are left, as for -0.001 under "0.00".
    return (sign && anyDigit ? "-" : "") + before + number + after;
}

QList<std::pair<QString, QString>> CodesAndWords(const QString &format)
{
    QList<std::pair<QString, QString>> words;
    for (const QString &entry : format.split(';', Qt::SkipEmptyParts)) {
        // Splits at the first "=", so a word may contain others. Entries without one are passed
        // over.
        if (const qsizetype sign = entry.indexOf('='); sign >= 0)
            words.emplace_back(entry.left(sign), entry.mid(sign + 1));
    }
    return words;
}
