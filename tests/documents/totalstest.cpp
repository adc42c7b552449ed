/*
 * Checks the totals of sales documents, first with cases worked by hand, then against a second
 * calculation in whole numbers on 30,000 random documents. Lines are built by Line and completed
 * by Computed before SaleTotals or VATGroups sees them. The questions throughout are where cents
 * are rounded and whether lines, groups, discounts and totals still agree afterwards.
 */
#include "documents/totals.h"
#include "frame/values/rounding.h"

#include <gtest/gtest.h>

#include <random>

static TDocLine Line(double quantity, double price, double rate, std::array<long double, 3> discounts = {},
                     double withholding = 0)
{
    // Only the first currency's price is given; the second is left at 0.
    return {.description = "Artigo",
            .quantity = quantity,
            .price = {price, 0},
            .discounts = discounts,
            .vat = {rate},
            .withholding = withholding};
}

static TDocLines Computed(TDocLines lines)
{
    // Each line is worked out alone first; MakeVATAddUp then needs all of them, as it settles the
    // cents between lines.
    for (TDocLine &line : lines.rows)
        Faz_Total(line, lines.pricing);
    MakeVATAddUp(lines);
    return lines;
}

TEST(SaleTotals, WorkedByHand)
{
    TDocLine nameless = Line(1, 9, 23);
    // A blank description counts as no name, so this line must stay out of the totals despite its
    // price.
    nameless.description = " ";
    const struct
    {
        const char *name;
        std::vector<TDocLine> rows;
        // Three lines of 0.10 at 23% carry 0.023 each, together 0.069, so VAT is 0.07; rounding
        // each line would give 0.06. Two rates round apart: 0.006 and 0.0069 become 0.01 each. The
        // adjustment is the line below zero with its VAT, 10 * 1.23 = 12.3.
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

TEST(SaleTotals, WithVATInThePricesAreTheSumOfWhatIsReadOnTheLines)
{
    const struct
    {
        const char *name;
        std::vector<TDocLine> rows;
        // What the customer reads on each line. Two weights of 0.115 at 2.13 are 0.24495 each,
        // shown as 0.24; the total must be 0.48, though the unrounded sum would give 0.49. The
        // price is rounded before it is multiplied, so 100 at 0.1249 cost 100 * 0.12 = 12.
        std::vector<double> charged;
        double vat;
    } cases[] = {
        {"one piece", {Line(1, 12.3, 23)}, {12.3}, 2.3},
        {"a weight that ends below half a cent", {Line(0.235, 3.49, 6)}, {0.82}, 0.05},
        {"weights that would add up to another cent",
         {Line(0.115, 2.13, 13), Line(0.115, 2.13, 13)},
         {0.24, 0.24},
         0.06},
        {"pieces at an island's rate", {Line(1, 0.57, 4), Line(1, 0.60, 4)}, {0.57, 0.6}, 0.05},
        {"net amount and VAT both end in half a cent", {Line(3, 0.13, 4)}, {0.39}, 0.02},
        {"the same at another rate", {Line(1, 0.14, 12), Line(1, 0.28, 12)}, {0.14, 0.28}, 0.05},
        {"discounts come before the cents", {Line(0.305, 1.99, 23, {10, 5})}, {0.52}, 0.1},
        {"a gift", {Line(2, 4.99, 23, {100}), Line(1, 1, 23)}, {0, 1}, 0.19},
        {"hardly more than a gift", {Line(1, 6.49, 23, {99.9})}, {0.01}, 0},
        {"a line below zero", {Line(0.455, 7.77, 6), Line(1, -0.35, 6)}, {3.54, -0.35}, 0.18},
        {"more decimals than a price shows", {Line(100, 0.1249, 23)}, {12}, 2.24},
        {"the same, whole in the other currency", {Line(700, 30 / 1.1, 23)}, {19089}, 3569.49},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const TDocLines lines = Computed({c.rows, {.exchangeRate = 1.1L, .includesVAT = true}});
        long double sum = 0, beforeDiscounts = 0;
        for (size_t row = 0; row < c.rows.size(); ++row) {
            const TDocLine &line = lines.rows[row];
            EXPECT_EQ(ChargedAmount(line, lines.pricing), c.charged[row]);
            sum += c.charged[row];
            // These prices contain VAT, so the factor takes it out to give the net amount before
            // discounts.
            beforeDiscounts += line.price.first * line.quantity / line.vat.Factor();
        }
        const TDocTotals totals = SaleTotals(lines);
        // The gross total is in whole cents while this sum is not, hence the wider tolerance here
        // than for the total below.
        EXPECT_NEAR(double(totals.gross.first), double(beforeDiscounts), 0.015);
        EXPECT_NEAR(double(totals.total.first), double(sum), 1e-9);
        EXPECT_EQ(totals.vat.first, c.vat);
    }
}

TEST(SaleTotals, DiscountsDoNotMoveWhatThereWasBeforeThem)
{
    const std::array<long double, 3> none = {};
    const struct
    {
        const char *name;
        std::vector<TDocLine> rows;
    } cases[] = {
        {"weights and pieces", {Line(0.745, 2.99, 6), Line(3, 1.49, 23), Line(0.31, 13.45, 23), Line(2, 0.85, 13)}},
        {"net amount and VAT end in half a cent", {Line(3, 0.13, 4), Line(1, 0.13, 4), Line(5, 0.26, 4)}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // The reference is the same document without discounts, whose gross total each discounted
        // variant has to repeat exactly.
        const TDocTotals full = SaleTotals(Computed({c.rows, {.includesVAT = true}}));
        EXPECT_EQ(full.discount, TMoney());
        for (size_t row = 0; row < c.rows.size(); ++row) {
            // A full discount in the first and in the second place, two that compound, and one
            // with a fraction in the last place.
            for (const std::array<long double, 3> discounts :
                 {std::array{100.0L, 0.0L, 0.0L}, {0, 100, 0}, {7, 5, 0}, {0, 0, 33.3L}}) {
                TDocLines lines{c.rows, {.includesVAT = true}};
                lines.rows[row].discounts = discounts;
                const TDocTotals totals = SaleTotals(Computed(lines));
                EXPECT_EQ(totals.gross, full.gross) << "line " << row << ", " << double(discounts[0]);
                EXPECT_NEAR(double(totals.Net().first + totals.vat.first), double(totals.total.first), 1e-9);
                lines.rows[row].discounts = none;
            }
        }
    }
}

TEST(VATGroups, AddUpToTheTotals)
{
    // One rate but two exemption codes, so there are two groups that must share the rate's rounded
    // sum.
    TDocLines lines{{Line(1, 0.105, 0), Line(1, 0.205, 0)}};
    lines.rows[0].vat.exemptionCode = "M07";
    lines.rows[1].vat.exemptionCode = "M09";
    const std::vector<TVATGroup> groups = VATGroups(Computed(lines));
    ASSERT_EQ(groups.size(), 2u);
    // 0.105 rounds up to 0.11, and the second group gets what is left of 0.31.
    EXPECT_EQ(groups[0].net, 0.11);
    EXPECT_EQ(groups[1].net, 0.20) << "the rate's 0.31, not 0.32";
}

// The same rules in whole numbers, which know no binary fractions. Amounts are millionths.
namespace Exact {

using Int = __int128;

Int Divide(Int value, Int by)
{
    // Rounds halves away from zero, since integer division cuts towards it: 5 by 10 gives 20 / 20
    // = 1, -5 by 10 gives -1, and 4 by 10 gives 18 / 20 = 0. The divisor must be positive.
    return (2 * value + (value < 0 ? -by : by)) / (2 * by);
}

Int Scaled(long double value, int by)
{
    // Rounding drops the binary error of a decimal such as 1.085, as long as the value has no more
    // decimals than the scale keeps.
    return std::llround(value * by);
}

struct Cents
{
    Int net = 0, vat = 0, withholding = 0;
};

// What the discounts leave of an amount.
Int Discounted(Int amount, const TDocLine &line, Int unit)
{
    // Discounts count in tenths of a percent: 12.5 becomes 125 and leaves 875 of 1000.
    for (const long double discount : line.discounts)
        amount *= 1000 - Scaled(discount, 10);
    // Three factors of 1000 are taken out at once, so the amount is rounded a single time; unit
    // then sets the result's size, 1 for millionths and 10,000 for cents.
    return Divide(amount, 1'000'000'000 * unit);
}

Cents Totals(const TDocLines &lines, long double exchangeRate)
{
    // Keyed by the rate in hundredths of a percent, with the net sum first and the VAT sum second.
    std::map<Int, std::pair<Int, Int>> byRate;
    Int withholding = 0;
    for (const TDocLine &line : lines.rows) {
        const Int rate = Scaled(line.vat.rate, 100);
        // Thousandths of a price times thousandths of a quantity are millionths.
        const Int net = Discounted(Scaled(line.price.first, 1000) * Scaled(line.quantity, 1000), line, 1);
        byRate[rate].first += net;
        byRate[rate].second += Divide(net * rate, 10'000);
        withholding += Divide(net * Scaled(line.withholding, 100), 10'000);
    }
    // Converts to the currency before rounding to cents: 10,000 millionths make a cent, and the
    // exchange rate brings another factor of 1000.
    const auto cents = [&](Int amount) { return Divide(amount * Scaled(exchangeRate, 1000), 10'000'000); };
    Cents totals{.withholding = cents(withholding)};
    // Each rate is rounded to cents once, after its lines are added; withholding above is rounded
    // as one sum over all rates.
    for (const auto &[rate, sums] : byRate) {
        totals.net += cents(sums.first);
        totals.vat += cents(sums.second);
    }
    return totals;
}

// With VAT in the prices: the sum of the lines.
Int Charged(const TDocLines &lines)
{
    Int charged = 0;
    // Here every line is rounded to cents before it is added, the opposite order to Totals.
    for (const TDocLine &line : lines.rows)
        charged += Discounted(Scaled(line.price.first, 1000) * Scaled(line.quantity, 1000), line, 10'000);
    return charged;
}

}  // namespace Exact

TEST(SaleTotals, AgreeWithDecimalArithmeticAndWithTheStoredLines)
{
    // The fixed seed repeats the same documents in the same build, so the index printed on failure
    // leads back to the same lines.
    std::mt19937 random(1);
    const auto pick = [&random](std::initializer_list<double> values) {
        // Repeating a value in the list makes it more likely, as with the zeros among the
        // discounts.
        return values.begin()[random() % values.size()];
    };
    // Starts at 1 step, so a quantity or price is never 0; a negative unit gives a price below
    // zero.
    const auto upTo = [&random](int most, double unit) { return double(1 + random() % unsigned(most)) / unit; };
    for (int i = 0; i < 30'000; ++i) {
        const bool withVAT = i % 2 == 1;
        TDocLines lines{{}, {.exchangeRate = pick({200.482, 1.085}), .priceDecimals = 3, .includesVAT = withVAT}};
        // One document in a hundred may have up to 30 lines, where rounding differences would pile
        // up; the others have at most 4.
        for (unsigned count = 1 + random() % (i % 100 == 1 ? 30 : 4); count > 0; --count)
            lines.rows.push_back(Line(random() % 3 ? upTo(12, 1) : upTo(9999, 1000),
                                      upTo(20000, pick({100, 100, 1000, -100})), pick({0, 4, 6, 12, 13.5, 23}),
                                      {pick({0, 0, 25, 12.5, 99.9, 100}), pick({0, 0, 5}), pick({0, 0, 0, 3.3})},
                                      withVAT ? 0 : pick({0, 0, 11.5, 25})));
        lines = Computed(lines);
        const TDocTotals totals = SaleTotals(lines);
        // Documents are stored without VAT in the prices. Converting back must give identical
        // totals, and the stored form alone must already show the same total and VAT.
        const TDocLines stored = WithoutVAT(lines);
        ASSERT_TRUE(SaleTotals(withVAT ? WithVAT(stored) : stored) == totals) << i;
        ASSERT_TRUE(SaleTotals(stored).total == totals.total && SaleTotals(stored).vat == totals.vat) << i;
        // A line with a negative price has a negative discount, so the sign is checked only
        // without such lines.
        if (std::ranges::none_of(lines.rows, [](const TDocLine &line) { return line.price.first < 0; }))
            ASSERT_GE(totals.discount.first, 0) << i;
        // Exact::Totals starts from net prices, so documents with VAT in the prices are compared
        // with the sum of their lines instead.
        if (withVAT) {
            ASSERT_EQ(std::llround(totals.total.first * 100), qint64(Exact::Charged(lines))) << i;
            continue;
        }
        for (const auto currency : {&TMoney::first, &TMoney::second}) {
            // Converting 1 into both currencies yields the rate to use for each.
            const Exact::Cents exact = Exact::Totals(lines, lines.pricing.InBoth(1).*currency);
            ASSERT_EQ(std::llround(totals.vat.*currency * 100), qint64(exact.vat)) << i;
            ASSERT_EQ(std::llround(totals.total.*currency * 100), qint64(exact.net + exact.vat - exact.withholding))
                << i;
        }
    }
}
