/*
 * Builds calendar periods with both ends included and formats months and dates for display.
 */
#include "frame/values/period.h"

#include <QLocale>

TPeriod MonthPeriod(int year, int month)
{
    const QDate first(year, month, 1);
    // The day before the next month's first: February 2024 ends on the 29th, with no table of
    // month lengths.
    return {first, first.addMonths(1).addDays(-1)};
}

TPeriod YearPeriod(int year)
{
    return {QDate(year, 1, 1), QDate(year, 12, 31)};
}

TPeriod InOrder(const TPeriod &period)
{
    return period.to < period.from ? TPeriod{period.to, period.from} : period;
}

QString MonthName(int month)
{
    return QLocale(QLocale::Portuguese).monthName(month);
}

QString DateText(const QDate &date)
{
    return date.toString("dd-MM-yyyy");
}
