/*
 * Checks decimal rounding and the writing of numbers through masks, with the stress on halves,
 * negative values and zero.
 */
#include "platform/text/mask.h"

#include <gtest/gtest.h>

#include <QLocale>

TEST(RoundDecimal, RoundsAsPeopleDo)
{
    // Halves go away from zero as written in decimal: the double nearest to 1.005 lies slightly
    // below it, yet 1.01 is expected. Negative decimals round before the point, so 155 with -1
    // gives 160.
    const struct
    {
        double value;
        int decimals;
        double rounded;
    } cases[] = {
        {1.005, 2, 1.01}, {2.675, 2, 2.68}, {-1.005, 2, -1.01}, {0.5, 0, 1},
        {-0.5, 0, -1},    {0.4999, 0, 0},   {99.995, 2, 100},   {1234567.891, 1, 1234567.9},
        {0.0004, 2, 0},   {155, -1, 160},   {1e15, 2, 1e15},    {0, 2, 0},
    };
    for (const auto &c : cases)
        EXPECT_EQ(double(RoundDecimal(c.value, c.decimals)), c.rounded) << c.value;
    // The comparison above cannot see this, because -0.0 equals 0.0.
    EXPECT_FALSE(std::signbit(RoundDecimal(-0.001, 2))) << "printed as -0,00";
}

TEST(FormatMask, WritesNumbersAsTheUserReadsThem)
{
    QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
    // Taken from the locale, since the separator depends on the locale data of Qt.
    const QString group = QLocale().groupSeparator();
    // Digits fill the mask from the right: of 2601000012, the last six go behind the slash and
    // 2601 before it. Sections split by semicolons serve positive, negative and zero values.
    const struct
    {
        const char *mask;
        double value;
        QString text;
    } cases[] = {
        {"#000/000000", 2601000012, "2601/000012"},
        {"#000/000000", 901000012, "901/000012"},
        {"#,##0.00", 1234567.005, "1" + group + "234" + group + "567,01"},
        {"#,##0.00", 0, "0,00"},
        {"#,##0.00", -0.001, "0,00"},
        {"#,##0.00 €", -5, "-5,00 €"},
        {"0.##", 12.5, "12,5"},
        {"0.##", 12, "12"},
        {"#", 0, ""},
        {"000", 7, "007"},
        {"0.00;(0.00);'nada'", -2, "(2,00)"},
        {"0.00;(0.00);'nada'", 0, "nada"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(FormatMask(c.mask, c.value), c.text) << c.mask << " " << c.value;
}
