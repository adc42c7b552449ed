#include "documents/totals.h"
#include "frame/values/rounding.h"

#include <gtest/gtest.h>

#include <random>

static TDocLine Line(double quantity, double price, double rate, std::array<long double, 3> discounts = {},
                     double withholding = 0)
{
    return {.description = "Artigo",
            .quantity = quantity,
            .price = {price, 0},
            .discounts = discounts,
            .vat = {rate},
            .withholding = withholding};
}

static TDocLines Computed(TDocLines lines)
{
    for (TDocLine &line : lines.rows)
        Faz_Total(line, lines.pricing);
    CorrectPrices(lines);
    return lines;
}

TEST(SaleTotals, WorkedByHand)
{
    TDocLine nameless = Line(1, 9, 23);
    nameless.description = " ";
    const struct
    {
        const char *name;
        std::vector<TDocLine> rows;
        double discount, vat, withholding, adjustment, total;
    } cases[] = {
        {"text and nameless lines do not count", {Line(0, 9, 23), nameless}, 0, 0, 0, 0, 0},
        {"cents of one rate add up first",
         {Line(1, 0.10, 23), Line(1, 0.10, 23), Line(1, 0.10, 23)},
         0,
         0.07,
         0,
         0,
         0.37},
        {"each rate rounds for itself", {Line(1, 0.10, 6), Line(1, 0.03, 23)}, 0, 0.02, 0, 0, 0.15},
        {"discounts compound", {Line(1, 100, 0, {10, 10, 10})}, 27.1, 0, 0, 0, 72.9},
        {"a line below zero", {Line(1, 20, 23), Line(1, -10, 23)}, 0, 2.3, 0, 12.3, 12.3},
        {"withholding", {Line(1, 100, 23, {}, 25)}, 0, 23, 25, 0, 98},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const TDocTotals totals = SaleTotals(Computed({c.rows}));
        EXPECT_EQ(totals.discount.first, c.discount);
        EXPECT_EQ(totals.vat.first, c.vat);
        EXPECT_EQ(totals.withholding.first, c.withholding);
        EXPECT_EQ(totals.adjustment.first, c.adjustment);
        EXPECT_EQ(totals.total.first, c.total);
    }
}

TEST(CorrectPrices, ChangesOnlyHiddenDecimals)
{
    const struct
    {
        double quantity, price, corrected;
    } cases[] = {{1, 0.008, 0.007999}, {2.25, 0.015, 0.034 / 2.25}, {1, 0.015, 0.015}, {1, 12.3, 12.3}};
    for (const auto &c : cases) {
        const TDocLines lines = Computed({{Line(c.quantity, c.price, 23)}, {.priceDecimals = 3, .includesVAT = true}});
        EXPECT_NEAR(double(lines.rows[0].price.first), c.corrected, 1e-12);
    }
}

TEST(VATGroups, AddUpToTheTotals)
{
    TDocLines lines{{Line(1, 0.105, 0), Line(1, 0.205, 0)}};
    lines.rows[0].vat.exemptionCode = "M07";
    lines.rows[1].vat.exemptionCode = "M09";
    const std::vector<TVATGroup> groups = VATGroups(Computed(lines));
    ASSERT_EQ(groups.size(), 2u);
    EXPECT_EQ(groups[0].net, 0.11);
    EXPECT_EQ(groups[1].net, 0.20) << "the rate's 0.31, not 0.32";
}

// The same rules in whole numbers, which know no binary fractions. Amounts are millionths.
namespace Exact {

using Int = __int128;

Int Divide(Int value, Int by)
{
    return (2 * value + (value < 0 ? -by : by)) / (2 * by);
}

Int Scaled(long double value, int by)
{
    return std::llround(value * by);
}

struct Cents
{
    Int net = 0, vat = 0, withholding = 0;
};

Cents Totals(const TDocLines &lines, long double exchangeRate)
{
    std::map<Int, std::pair<Int, Int>> byRate;
    Int withholding = 0;
    for (const TDocLine &line : lines.rows) {
        const Int rate = Scaled(line.vat.rate, 100);
        Int net = Divide(Scaled(line.price.first, 1000) * Scaled(line.quantity, 1000), 1);
        // The hidden decimals of such a price have a test of their own.
        if (lines.pricing.includesVAT)
            net = Divide(Scaled(line.subTotal.first, 1'000'000) * 10'000, 10'000 + rate);
        for (const long double discount : line.discounts)
            net *= 1000 - Scaled(discount, 10);
        net = Divide(net, 1'000'000'000);
        byRate[rate].first += net;
        byRate[rate].second += Divide(net * rate, 10'000);
        withholding += Divide(net * Scaled(line.withholding, 100), 10'000);
    }
    const auto cents = [&](Int amount) { return Divide(amount * Scaled(exchangeRate, 1000), 10'000'000); };
    Cents totals{.withholding = cents(withholding)};
    for (const auto &[rate, sums] : byRate) {
        totals.net += cents(sums.first);
        totals.vat += cents(sums.second);
    }
    return totals;
}

}  // namespace Exact

TEST(SaleTotals, AgreeWithDecimalArithmeticAndWithTheStoredLines)
{
    std::mt19937 random(1);
    const auto pick = [&random](std::initializer_list<double> values) {
        return values.begin()[random() % values.size()];
    };
    const auto upTo = [&random](int most, double unit) { return double(1 + random() % unsigned(most)) / unit; };
    for (int i = 0; i < 100'000; ++i) {
        TDocLines lines{{}, {.exchangeRate = pick({200.482, 1.085}), .priceDecimals = 3, .includesVAT = i % 2 == 1}};
        for (unsigned count = 1 + random() % 4; count > 0; --count)
            lines.rows.push_back(Line(random() % 3 ? upTo(12, 1) : upTo(9999, 1000),
                                      upTo(20000, pick({100, 100, 1000, -100})), pick({0, 4, 6, 13.5, 23}),
                                      {pick({0, 0, 25, 12.5, 99.9}), pick({0, 0, 5}), pick({0, 0, 0, 3.3})},
                                      pick({0, 0, 11.5, 25})));
        lines = Computed(lines);
        const TDocTotals totals = SaleTotals(lines);
        for (const auto currency : {&TMoney::first, &TMoney::second}) {
            const Exact::Cents exact = Exact::Totals(lines, lines.pricing.InBoth(1).*currency);
            ASSERT_EQ(std::llround(totals.vat.*currency * 100), qint64(exact.vat)) << i;
            ASSERT_EQ(std::llround(totals.total.*currency * 100), qint64(exact.net + exact.vat - exact.withholding))
                << i;
        }
        ASSERT_TRUE(SaleTotals(WithoutVAT(lines)) == totals) << i;
    }
}
