/*
 * Reads what people type or copy from print, and returns nothing where a text does not fit the
 * pattern or names an impossible day. ReadDate and ReadMonth leave a missing year or month to
 * DayMeant, which picks a starting day for the purpose and lets Nearest walk from there, a day at
 * a time.
 */
#include "platform/text/typed.h"

#include "platform/text/mask.h"
#include "platform/text/moment.h"

#include <QLocale>
#include <QRegularExpression>

#include <cmath>

std::optional<double> ReadNumber(const QString &text)
{
    static const QRegularExpression plain("^[-+]?(\\d+[.,]?\\d*|[.,]\\d+)$");
    // \1 demands the same separator between all groups, and the lookahead another one before the
    // decimals: "1.250.000,5" matches, "1.250.00" does not.
    static const QRegularExpression grouped("^[-+]?\\d{1,3}([.,])\\d{3}(?:\\1\\d{3})*(?:(?!\\1)[.,]\\d*)?$");
    QString number = text.simplified().remove(' ');
    // Tried first, so "1.250" is 1.25; only a text with more than one separator gets as far as the
    // grouped form.
    if (!plain.match(number).hasMatch()) {
        const auto match = grouped.match(number);
        if (!match.hasMatch())
            return {};
        // Has to go before the comma becomes a point: "1.250,50" turns into "1250,50" and then
        // into 1250.5.
        number.remove(match.captured(1));
    }
    bool ok = false;
    const double value = number.replace(',', '.').toDouble(&ok);
    return ok && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

QString WithoutUnit(QString text, const QString &mask)
{
    static const QRegularExpression digitsAndSigns("[-0-9.,\\s]", QRegularExpression::UseUnicodePropertiesOption);
    // Formats a 1 to learn the unit: a mask that prints it as "1,00 kg" leaves "kg", which is then
    // cut from the text.
    const QString unit = FormatMask(mask, 1).remove(digitsAndSigns);
    return text.remove(unit).remove(u'€').remove('%').trimmed();
}

std::optional<qint64> ReadDocNumber(const QString &text)
{
    // In print the number follows the name of its type, or the type's code.
    static const QRegularExpression expression("^(?:\\p{L}.*?|\\d{1,2}\\s+)?(\\d{3,4})\\s*/\\s*(\\d{1,6})$");
    const auto match = expression.match(text.trimmed());
    if (!match.hasMatch())
        return {};
    // At most six digits follow the slash, so they cannot spill into the part before it: 2501 *
    // 1'000'000 + 28430 = 2501028430.
    return match.captured(1).toLongLong() * 1'000'000 + match.captured(2).toLongLong();
}

std::optional<QString> ReadTaxNumber(const QString &text)
{
    constexpr int Longest = 20;
    static const QRegularExpression printed("^(?:NIF:?)?(?:[A-Z]{2})?([A-Z]?\\d{6}.*)$");
    // "NIF PT 501 234 560" becomes "NIFPT501234560" and then "501234560". A single letter right
    // before the digits is kept as part of the number.
    const auto match = printed.match(QString(text).remove(' ').toUpper().left(Longest));
    return match.hasMatch() ? std::optional(match.captured(1)) : std::nullopt;
}

static constexpr int AnyMonth = -1;

// Within a year, so that a 29 February that was none is not found in another.
static QDate Nearest(QDate date, int step, int month, int day)
{
    for (int days = 0; days <= 365; ++days, date = date.addDays(step)) {
        if (date.day() == day && (month == AnyMonth || date.month() == month))
            return date;
    }
    return {};
}

static QDate DayMeant(int month, int day, TDayFor use, const QDate &today, const QDate &begin)
{
    const QDate monthEnd(today.year(), today.month(), today.daysInMonth()), yearEnd(today.year(), 12, 31);
    const QDate lastMonth = QDate(today.year(), today.month(), 1).addMonths(-1), yearBegin(today.year(), 1, 1);
    // A day alone is none of next month, and at most a week ahead unless last month had no such day.
    const QDate soon = day > today.addMonths(-1).daysInMonth() ? monthEnd : std::min(monthEnd, today.addDays(7));
    // Rows follow the order of TDayFor; the second column is for a day without a month. With today
    // 15-03-2024 and Period, "20-12" is sought back from 31-03 and gives 20-12-2023; "20" is
    // sought back from 22-03 and gives 20-03-2024, but "25" gives 25-02-2024.
    const QDate starts[][2] = {
        {monthEnd, soon},                                                          // Period
        {std::clamp(yearEnd, today.addMonths(2), today.addMonths(10)), monthEnd},  // AnyPeriod
        {today.addMonths(1), soon},                                                // Paper
        {today.addMonths(-1), today},                                              // Deadline
        {today.addMonths(-1), today.addDays(-7)},                                  // Cheque
        {lastMonth, today},                                                        // Recurring
        {today.addMonths(-6), today.addDays(-15)},                                 // NextTime
        {begin.isValid() ? today : std::max(lastMonth, yearBegin), today},         // LastTime
    };
    // Depends on the order of the enumeration: from Deadline on the search goes forwards, before
    // it backwards.
    const bool isAhead = use >= TDayFor::Deadline;
    const QDate date = Nearest(starts[int(use)][month == AnyMonth], isAhead ? 1 : -1, month, day);
    // A null begin changes nothing, as no date is earlier. With begin 01-06-2024 and today
    // 15-03-2025, "20-05" for Period is first 20-05-2024, before the beginning, and becomes
    // 20-05-2025, which is still in today's year.
    const QDate next = date < begin ? Nearest(begin, 1, month, day) : date;
    // No list reaches into a year that neither it nor today has begun.
    return isAhead || (next.isValid() && next.year() <= std::max(begin, today).year()) ? next : date;
}

std::optional<QDateTime> ReadDate(const QString &text, TDayFor use, const QDate &today, const QDate &begin)
{
    static const QRegularExpression expression(
        "^\\s*(?:(\\d{4})-(\\d{1,2})-(\\d{1,2})|(\\d{1,2})(?:[-/. ](\\d{1,2})(?:[-/. ](\\d{4}|\\d{2}))?)?|(\\d\\d)(\\d\\d)(\\d{4}|\\d{2})?)"
        "(?:[ T]+(\\d{1,2}):(\\d\\d)(?::(\\d\\d))?)?\\s*$");
    const auto match = expression.match(text);
    if (!match.hasMatch())
        return {};
    const auto number = [&match](int group) { return match.captured(group).toInt(); };
    // The first group of the form that matched: year first, day first, or digits alone. Month and
    // year stand at fixed distances from it.
    const int base = match.hasCaptured(1) ? 0 : match.hasCaptured(4) ? 4 : 7;
    const bool hasYear = base == 0 || match.hasCaptured(base + 2);
    int year = base == 0 ? number(1) : number(base + 2);
    // 69 is 2069 and 70 is 1970.
    if (year < 100)
        year += year < 70 ? 2000 : 1900;
    const QDate date = base == 0 ? QDate(year, number(2), number(3))
                       : hasYear ? QDate(year, number(base + 1), number(base))
                                 : DayMeant(match.hasCaptured(base + 1) ? number(base + 1) : AnyMonth, number(base),
                                            use, today, begin);
    const QTime time = match.hasCaptured(10) ? QTime(number(10), number(11), number(12)) : QTime(0, 0);
    if (!date.isValid() || !time.isValid())
        return {};
    return MomentOf(date, time);
}

std::optional<QDate> ReadMonth(const QString &text, TDayFor use, const QDate &today, const QDate &begin)
{
    static const QRegularExpression expression("^(?:(\\d{1,2})|(\\p{L}{3,})\\.?)(?:[-/. ]+(?:de )?(\\d{4}))?$");
    const auto match = expression.match(text.simplified().toLower());
    const int year = match.captured(3).toInt();
    // Without a year a bare number is no month. DayMeant finds month 0 nowhere, which is also how
    // a text that fits no pattern ends as nothing.
    int month = year > 0 ? match.captured(1).toInt() : 0;
    for (int i = 1; i <= 12 && match.hasCaptured(2); ++i) {
        QString name = QLocale(QLocale::Portuguese).monthName(i);
        // Alone, "Marco" is a name, and "jun" the beginning of one.
        if (year > 0 ? name.replace(u'ç', u'c').startsWith(match.captured(2).replace(u'ç', u'c'))
                     : name == match.captured(2))
            month = i;
    }
    // begin goes back to the first of its month, so that "março" can still mean the month in which
    // something began on the 15th.
    const QDate first =
        year > 0 ? QDate(year, month, 1) : DayMeant(month, 1, use, today, begin.addDays(1 - begin.day()));
    return first.isValid() ? std::optional(first) : std::nullopt;
}

QString MomentText(const QDateTime &date)
{
    return date.toString(date.time().msecsSinceStartOfDay() == 0 ? "dd-MM-yyyy" : "dd-MM-yyyy HH:mm:ss");
}
