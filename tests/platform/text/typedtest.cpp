/*
 * Checks how typed numbers, dates and months are read, including what is assumed when the year or
 * month is left out. For short dates the outcome depends on the TDayFor use, on today and
 * sometimes on a begin date, so the tests pass a fixed today and do not change with the calendar.
 * Unreadable text gives an empty optional.
 */
#include "platform/text/typed.h"

#include <gtest/gtest.h>

TEST(Typed, NumbersAsPeopleTypeThem)
{
    // With both marks present, the later one is the decimal mark. A single point is decimal, so
    // "1.500" is 1.5, but repeated points separate groups, and groups must have three digits,
    // which rules out "12.34,5" and "1.2.3".
    const struct
    {
        const char *text;
        std::optional<double> number;
    } cases[] = {
        {"12", 12},           {"-0,5", -0.5},
        {"1234.5", 1234.5},   {"1.234,5", 1234.5},
        {"1,234.5", 1234.5},  {"1.234.567", 1234567},
        {"1 234,50", 1234.5}, {"", {}},
        {"12a", {}},          {"-", {}},
        {"1.500", 1.5},       {"5.000,00", 5000},
        {"12.34,5", {}},      {"1.2.3", {}},
        {"1,5,", {}},         {"1e5", {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        EXPECT_EQ(ReadNumber(c.text), c.number);
    }
}

TEST(Typed, DatesAsPeopleTypeThem)
{
    const QDate day(2024, 3, 1);
    // Years of two digits fall in either century: 24 is 2024 and 75 is 1975. Days, months and
    // hours out of range are refused and do not roll over into the next.
    const struct
    {
        const char *text;
        QDateTime date;
    } cases[] = {
        {"01-03-2024", QDateTime(day, QTime(0, 0))},
        {"1/3/24", QDateTime(day, QTime(0, 0))},
        {"010324", QDateTime(day, QTime(0, 0))},
        {"2024-03-01", QDateTime(day, QTime(0, 0))},
        {" 1.3.2024 9:05", QDateTime(day, QTime(9, 5))},
        {"1-3-75", QDateTime(QDate(1975, 3, 1), QTime(0, 0))},
        {"30-02-2024", {}},
        {"1-13-2024", {}},
        {"1-3-2024 25:00", {}},
        {"amanhã", {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        EXPECT_EQ(ReadDate(c.text).value_or(QDateTime()), c.date);
    }
}

TEST(Typed, WhatADayAloneAndTheEndsOfMonthsMean)
{
    using enum TDayFor;
    const struct
    {
        const char *text;
        // Decides which way a missing year or month is filled in. On 6 April 2027, Paper reads
        // "6-5" as the coming 6 May but "7-5" as last year's, so it reaches one month ahead.
        // Deadline mirrors this: "6-3" is still last month, "5-3" is next year.
        TDayFor use;
        QDate today;
        // A day alone follows narrower limits: on 6 April, Paper takes "13", a week ahead, in
        // April, but "14" in March. Cheque looks back a week instead: on 10 May, "3" is in May and
        // "2" in June. Months lacking the day are passed over, so a Deadline of "30" on 31 January
        // falls in March.
        QDate date;
    } cases[] = {
        {"0504", Paper, {2027, 4, 6}, {2027, 4, 5}},
        {"3112", Paper, {2027, 4, 6}, {2026, 12, 31}},
        {"6-5", Paper, {2027, 4, 6}, {2027, 5, 6}},
        {"7-5", Paper, {2027, 4, 6}, {2026, 5, 7}},
        {"6-3", Deadline, {2027, 4, 6}, {2027, 3, 6}},
        {"5-3", Deadline, {2027, 4, 6}, {2028, 3, 5}},
        {"13", Paper, {2027, 4, 6}, {2027, 4, 13}},
        {"14", Paper, {2027, 4, 6}, {2027, 3, 14}},
        {"2", Paper, {2027, 4, 30}, {2027, 4, 2}},
        {"5", Deadline, {2027, 4, 6}, {2027, 5, 5}},
        {"31", Paper, {2027, 4, 5}, {2027, 3, 31}},
        {"30", Paper, {2027, 3, 23}, {2027, 3, 30}},
        {"31", Paper, {2027, 4, 28}, {2027, 3, 31}},
        {"30", Deadline, {2027, 1, 31}, {2027, 3, 30}},
        {"31", Paper, {2027, 10, 11}, {2027, 10, 31}},
        {"31", Period, {2027, 7, 2}, {2027, 7, 31}},
        {"29", Paper, {2027, 3, 21}, {2027, 3, 29}},
        {"29", Paper, {2028, 3, 21}, {2028, 2, 29}},
        {"25", Cheque, {2027, 3, 2}, {2027, 2, 25}},
        {"3", Cheque, {2027, 5, 10}, {2027, 5, 3}},
        {"2", Cheque, {2027, 5, 10}, {2027, 6, 2}},
        {"15-2", Cheque, {2027, 11, 30}, {2028, 2, 15}},
        {"29-2", Paper, {2028, 2, 27}, {2028, 2, 29}},
        {"29-2", Paper, {2027, 3, 2}, {}},
        {"20-9", AnyPeriod, {2027, 8, 30}, {2027, 9, 20}},
        {"1-3", AnyPeriod, {2027, 12, 28}, {2027, 3, 1}},
        {"5-1", AnyPeriod, {2027, 12, 28}, {2028, 1, 5}},
        {"1-12", AnyPeriod, {2027, 1, 4}, {2026, 12, 1}},
        {"5-0", Period, {2027, 3, 2}, {}},
        {"2613", Period, {2027, 3, 2}, {}},
    };
    // A refused text becomes a null date, which equals the empty braces in the table.
    for (const auto &c : cases)
        EXPECT_EQ(ReadDate(c.text, c.use, c.today).value_or(QDateTime()).date(), c.date)
            << c.text << " on " << c.today.toString("d-M-yyyy").toStdString();
}

TEST(Typed, TheLastDayOfWhatBegan)
{
    const struct
    {
        const char *text;
        TDayFor use;
        // begin is the first day of the span whose end is being typed. A Deadline of "14-4" with a
        // begin of 15 April 2027 lands in 2028, because the day in 2027 comes before the begin.
        QDate today, begin, date;
    } cases[] = {
        {"31-12", TDayFor::Period, {2027, 5, 3}, {2027, 1, 1}, {2027, 12, 31}},
        {"30-6", TDayFor::Period, {2027, 5, 3}, {2026, 7, 1}, {2027, 6, 30}},
        {"31-10", TDayFor::Period, {2027, 12, 27}, {2027, 11, 1}, {2027, 10, 31}},  // before its begin is typed
        {"14-4", TDayFor::Deadline, {2027, 5, 3}, {2027, 4, 15}, {2028, 4, 14}},
        {"29-2", TDayFor::Period, {2028, 3, 9}, {2028, 3, 1}, {2028, 2, 29}},  // and so here
    };
    for (const auto &c : cases)
        EXPECT_EQ(ReadDate(c.text, c.use, c.today, c.begin).value_or(QDateTime()).date(), c.date) << c.text;
}

TEST(Typed, MonthsAsPeopleTypeThem)
{
    // A month is returned as its first day. Here no today is passed, so a month without a year is
    // refused, however clearly it is named.
    const struct
    {
        const char *text;
        QDate first;
    } cases[] = {
        {"12/2025", {2025, 12, 1}},
        {"3-2024", {2024, 3, 1}},
        {"Dezembro de 2025", {2025, 12, 1}},
        {"dez. 2025", {2025, 12, 1}},
        {"marco 2024", {2024, 3, 1}},
        {"13/2025", {}},
        {"12", {}},
        {"Marco", {}},
        {"jun", {}},
        {"Vale 2025", {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        EXPECT_EQ(ReadMonth(c.text).value_or(QDate()), c.first);
    }
    // With a use and today, the name alone is enough: "dezembro" on 4 January 2027 is the month
    // just past. In the last case the result, 1 November, may lie before the begin of 20 November,
    // since both are in the same month.
    EXPECT_EQ(ReadMonth("Março", TDayFor::Period, {2027, 3, 1}), QDate(2027, 3, 1));
    EXPECT_EQ(ReadMonth("dezembro", TDayFor::Period, {2027, 1, 4}), QDate(2026, 12, 1));
    EXPECT_EQ(ReadMonth("novembro", TDayFor::Period, {2027, 1, 4}, {2026, 11, 20}), QDate(2026, 11, 1));
}
