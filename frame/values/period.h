#pragma once

#include <QDate>
#include <QString>

// A period of whole days, both ends included.
struct TPeriod
{
    QDate from;
    QDate to;

    bool operator==(const TPeriod &) const = default;
};

TPeriod MonthPeriod(int year, int month);
TPeriod YearPeriod(int year);
// The month in which the day lies.
inline TPeriod MonthOf(const QDate &day)
{
    return MonthPeriod(day.year(), day.month());
}
// The same days with the earlier end first.
TPeriod InOrder(const TPeriod &period);

// "janeiro" for 1.
QString MonthName(int month);
// A date as the user reads it.
QString DateText(const QDate &date);
