#include "purchases/costprices.h"
#include "purchases/purchase.h"

#include <gtest/gtest.h>

namespace {

struct TGiven
{
    long double quantity, price, vat, discount = 0, withholding = 0;
};

TPurchase Totalled(const std::vector<TGiven> &lines, const TPricing &pricing)
{
    TPurchase purchase;
    purchase.doc.lines.pricing = pricing;
    for (const TGiven &given : lines) {
        TDocLine line{.description = "x",
                      .quantity = given.quantity,
                      .price = pricing.InBoth(given.price),
                      .discounts = {given.discount},
                      .vat = {given.vat},
                      .withholding = given.withholding};
        Faz_Total(line, pricing);
        purchase.doc.lines.rows.push_back(line);
    }
    CalcTotais(purchase);
    return purchase;
}

}  // namespace

TEST(PurchaseTotals, AreRoundedOncePerRateInEachCurrency)
{
    const struct
    {
        const char *name;
        std::vector<TGiven> lines;
        TPricing pricing;
        std::array<double, 4> vatAndTotal;
    } cases[] = {
        {"currency 2 comes from the sums, not from the total",
         {{2, 10, 23, 10}, {1, 5.6L, 23}, {3, 1.99L, 6}, {0, 9, 23}},
         {.exchangeRate = 200.482L, .decimals2 = 0},
         {5.79, 1160, 35.36, 7088}},
        {"withholding is taken off", {{1, 100, 23, 0, 25}}, {.exchangeRate = 2}, {23, 46, 98, 196}},
        {"withholding is rounded before it is converted",
         {{1, 1.01L, 0, 0, 25}},
         {.exchangeRate = 100},
         {0, 0, 0.76, 76}},
        {"prices with VAT", {{3, 10, 23}}, {.includesVAT = true}, {5.61, 5.61, 30, 30}},
        {"net and VAT would both round up", {{1, 0.15L, 20}}, {.includesVAT = true}, {0.03, 0.03, 0.15, 0.15}},
        {"a price that was typed in currency 2 counts as typed",
         {{900, 30 / 1.1L, 23, 5}},
         {.exchangeRate = 1.1L, .includesVAT = true, .inEither = true},
         {4360.31, 4796.34, 23318.18, 25650}},
        {"no lines", {}, {}, {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const auto [vat, total] = Totalled(c.lines, c.pricing).doc.totals;
        EXPECT_EQ((std::array{double(vat.first), double(vat.second), double(total.first), double(total.second)}),
                  c.vatAndTotal);
    }
}

TEST(PurchaseCost, FollowsTheMethod)
{
    using enum TCostMethod;
    const struct
    {
        const char *name;
        TCostMethod method;
        double stock, cost, quantity, price, expected;
    } cases[] = {
        {"last", Last, 10, 5, 30, 7, 7},
        {"mean, whatever the quantities", Mean, 10, 5, 30, 7, 6},
        {"mean without a cost", Mean, 10, 0, 30, 7, 7},
        {"weighted", Weighted, 10, 5, 30, 7, 6.5},
        {"weighted, nothing in stock", Weighted, 0, 5, 30, 7, 7},
        {"weighted, stock below zero", Weighted, -30, 5, 30, 7, 7},
        {"weighted without a cost", Weighted, 10, 0, 30, 7, 7},
        {"a gift", Last, 10, 5, 30, 0, 5},
        {"unknown method", TCostMethod(9), 10, 5, 30, 7, 5},
    };
    for (const auto &c : cases)
        EXPECT_DOUBLE_EQ(double(CostAfter(c.method, c.stock, c.cost, c.quantity, c.price)), c.expected) << c.name;
}
