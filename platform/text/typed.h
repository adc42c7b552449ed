#pragma once

#include <QDateTime>
#include <QString>

#include <optional>

// A number as people type it: "1.250,50", "1 250,5", "1250.5". One separator alone starts the decimals, be it the
// keypad's point; what groups thousands must stand before every third digit.
std::optional<double> ReadNumber(const QString &text);
// The text without "€", "%" and what the mask puts around a number.
QString WithoutUnit(QString text, const QString &mask);
// A document's number as it is shown or printed, "2501/028430" or "FT 2501/28430": 2501028430.
std::optional<qint64> ReadDocNumber(const QString &text);
// A tax number as it is stored, "501234560", for one that is printed as "NIF PT 501 234 560".
std::optional<QString> ReadTaxNumber(const QString &text);

// What a day is typed for. That tells the year, or the month, of one that is typed without.
enum class TDayFor {
    Period,     // a list or a report: the last one until the end of this month
    AnyPeriod,  // a list of what may lie ahead: this year's, unless that is most of a year away
    Paper,      // something written, paid or entered: the last one until a month from now
    Deadline,   // something due, or that runs out: the first one from a month ago
    Cheque,     // the same, but a day alone may be one of the last week
    Recurring,  // something that comes again and again: the first one from the first of last month
    NextTime,   // the same, seen from its next day: the nearest to that
    LastTime,   // its end: from last month too, but none of last year; from today where it is only beginning
};
// "1-3-24", "010324", "01/03/2024 14:30", "2024-03-01", or "1-3", "0103" and "1". What ends something that has begun on
// another day is no day before that.
std::optional<QDateTime> ReadDate(const QString &text, TDayFor use = TDayFor::Period,
                                  const QDate &today = QDate::currentDate(), const QDate &begin = {});
// The first day of "12/2025", "dez. 2025" or "dezembro".
std::optional<QDate> ReadMonth(const QString &text, TDayFor use = TDayFor::Period,
                               const QDate &today = QDate::currentDate(), const QDate &begin = {});
// "01-03-2024", with the time behind it unless that is midnight.
QString MomentText(const QDateTime &date);
