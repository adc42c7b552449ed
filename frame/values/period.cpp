#include "frame/values/period.h"

#include <utility>

TPeriod MonthPeriod(int year, int month)
{
    const QDate first(year, month, 1);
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
    static const char *const names[] = {"janeiro", "fevereiro", "março",    "abril",   "maio",     "junho",
                                        "julho",   "agosto",    "setembro", "outubro", "novembro", "dezembro"};
    return month >= 1 && month <= 12 ? QString::fromUtf8(names[month - 1]) : QString();
}

QString DateText(const QDate &date)
{
    return date.toString("dd-MM-yyyy");
}
