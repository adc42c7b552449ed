#include "platform/text/typed.h"

#include <gtest/gtest.h>

TEST(Typed, NumbersAsPeopleTypeThem)
{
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
    EXPECT_EQ(ReadDate("5-6")->date(), QDate(QDate::currentDate().year(), 6, 5));
    const QDate today = QDate::currentDate(), tomorrow = today.addDays(1);
    EXPECT_EQ(ReadDate(tomorrow.toString("d/M"), today)->date(), tomorrow.addYears(-1));
    EXPECT_EQ(ReadDate(today.toString("d/M"), today)->date(), today);
    EXPECT_EQ(ReadDate(tomorrow.toString("d/M/yy"), today)->date(), tomorrow);
}

TEST(Typed, ADayWithoutItsYearLiesBeforeOneDayOrBehindAnother)
{
    const struct
    {
        const char *text;
        QDate latest;
        QDate earliest;
        QDate date;
    } cases[] = {
        {"30-12", {2027, 1, 4}, {}, {2026, 12, 30}},
        {"4-1", {2027, 1, 4}, {}, {2027, 1, 4}},
        {"31", {2027, 3, 2}, {}, {2027, 1, 31}},
        {"29-2", {2027, 3, 2}, {}, {2024, 2, 29}},
        {"15-1", {}, {2026, 12, 20}, {2027, 1, 15}},
        {"10", {}, {2026, 12, 20}, {2027, 1, 10}},
        {"20", {2030, 1, 1}, {2026, 12, 20}, {2026, 12, 20}},
        {"30-2", {2027, 3, 2}, {}, {}},
        {"5-0", {2027, 3, 2}, {}, {}},
        {"2612", {2027, 3, 2}, {}, {}},
    };
    for (const auto &c : cases)
        EXPECT_EQ(ReadDate(c.text, c.latest, c.earliest).value_or(QDateTime()).date(), c.date) << c.text;
}

TEST(Typed, MonthsAsPeopleTypeThem)
{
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
    const int year = QDate::currentDate().year();
    EXPECT_EQ(ReadMonth("Março"), QDate(year, 3, 1));
    EXPECT_EQ(ReadMonth("dezembro", QDate(year, 11, 30)), QDate(year - 1, 12, 1));
}
