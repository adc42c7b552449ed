/*
 * Checks rounding, amounts in words and the small text functions against fixed results. Rounding
 * is also compared with whole-number arithmetic over a million random amounts, since a binary
 * double cannot hold most decimal fractions exactly. The fixture sets the Portuguese locale first,
 * whatever that of the machine, as the typed amounts have a decimal comma.
 */
#include "frame/values/amountwords.h"
#include "frame/values/rounding.h"
#include "frame/values/text.h"

#include <gtest/gtest.h>

#include <QLocale>

#include <random>

namespace {

struct TextTest : testing::Test
{
    TextTest() { QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal)); }
};

// quantity (3 decimals) times price (4 decimals) in whole units of the seventh decimal, rounded half away from zero.
qint64 ExactCents(qint64 quantity, qint64 price)
{
    const qint64 product = quantity * price;
    const qint64 half = 50000;
    // A cent is 100000 units. Division cuts towards zero, so half a cent is added with the sign of
    // the product: 50000 gives 1 and -50000 gives -1.
    return (product + (product < 0 ? -half : half)) / (2 * half);
}

}  // namespace

TEST_F(TextTest, VarRoundAgreesWithDecimalArithmetic)
{
    // The fixed seed gives the same amounts in every run, so a failure can be repeated.
    std::mt19937_64 random(20260101);
    std::uniform_int_distribution<qint64> quantities(-99999, 99999);
    std::uniform_int_distribution<qint64> prices(0, 99999999);
    int halves = 0;
    for (int i = 0; i < 1000000; ++i) {
        const qint64 quantity = quantities(random);
        // Every fourth amount lies exactly between two cents, where binary arithmetic goes wrong.
        const qint64 price = i % 4 ? prices(random) : prices(random) / 1000 * 1000 + 500;
        const double amount = (double(quantity) / 1000) * (double(price) / 10000);
        // For example 0.100 at 0.0500: 100 * 500 = 50000, exactly half a cent.
        halves += std::abs(quantity * price % 100000) == 50000;
        ASSERT_EQ(double(VarRound(amount, 2)), double(ExactCents(quantity, price)) / 100)
            << quantity << " thousandths at " << price << " hundredths of a cent";
    }
    EXPECT_GT(halves, 1000);
}

TEST_F(TextTest, VarRoundTakesWhatTheUserTyped)
{
    // The mask gives the number of decimals, and an empty one leaves the number unrounded. Blanks
    // and the unit are skipped; a text without a number gives 0.
    const struct
    {
        QString text;
        QString mask;
        double rounded;
    } cases[] = {
        {"1 234,567 kg", "0.00", 1234.57},
        {"3,14159", "", 3.14159},
        {"-2,345", "#,##0.00;-0.00", -2.35},
        {"abc", "0.00", 0},
        {"2,5", "0", 3},
    };
    for (const auto &c : cases)
        EXPECT_EQ(double(VarRound(c.text, c.mask)), c.rounded) << c.text.toStdString();
    EXPECT_EQ(double(VarRound(QVariant(), 2)), 0);
    // The double nearest to 1.005 lies slightly below it, and still has to round up.
    EXPECT_EQ(double(VarRound(QVariant(1.005), "0.00")), 1.01);
    EXPECT_EQ(double(VarToFloatDef("1.234,56 EUR", -1)), 1234.56);
    EXPECT_EQ(double(VarToFloatDef("12-3", -1)), -1);
}

TEST_F(TextTest, AmountsAreWrittenOut)
{
    // The amount is rounded before it is written, so 1234567.999 ends in "oito", and the sign is
    // left out. "de" follows the millions only when nothing comes after them.
    const struct
    {
        double amount;
        const char *words;
    } cases[] = {
        {0, "Zero euros"},
        {-12.3, "Doze euros e trinta cêntimos"},
        {0.05, "Zero euros e cinco cêntimos"},
        {1000, "Mil euros"},
        {1001.01, "Mil e um euros e um cêntimos"},
        {100, "Cem euros"},
        {121, "Cento e vinte e um euros"},
        {2300, "Dois mil e trezentos euros"},
        {1000000, "Um milhão de euros"},
        {1000001, "Um milhão e um euros"},
        {2500000, "Dois milhões quinhentos mil euros"},
        {1234567.999,
         "Um milhão duzentos e trinta e quatro mil "
         "quinhentos e sessenta e oito euros"},
        {3000000000, "Três mil milhões de euros"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(AmountInWords("0.00", "euros", "cêntimos", c.amount).toStdString(), c.words);
}

TEST_F(TextTest, WidthsAreExact)
{
    // Too long a text is cut: PadLeft keeps its end, PadRight its beginning.
    EXPECT_EQ(PadLeft(12345, 3, "0"), "345");
    EXPECT_EQ(PadLeft(7, 3, "0"), "007");
    EXPECT_EQ(PadRight("ab", 4, ""), "ab  ");
    EXPECT_EQ(PadRight("abcdef", 4), "abcd");
}

TEST_F(TextTest, NamesAndVersions)
{
    EXPECT_EQ(FoldAccents("Nº 3 – Açores, 5 €"), "N. 3 - Acores, 5 Eur");
    EXPECT_EQ(CRC32Hex("abc"), "CADBBE3D");
    // 1 means that the second version is newer. Parts compare as numbers, so 10 is above 9; a
    // further part counts only in the first version.
    EXPECT_EQ(CompareVersions("1.9", "1.10"), 1);
    EXPECT_EQ(CompareVersions("1.2.1", "1.2"), -1);
    EXPECT_EQ(CompareVersions("1.2", "1.2.1"), 0);
    EXPECT_EQ(CompareVersions("", "1.0"), 1);
    EXPECT_EQ(CompareVersions("2.7", "1.8", false), 1);
    EXPECT_EQ(CleanFileName("/tmp/a:b/FT 2026A\\12?.pdf"), "/tmp/a:b/FT 2026A12.pdf");
}
