#pragma once

#include <QList>
#include <QString>

#include <functional>
#include <optional>

struct TArticle;

// Sale prices: one for each article and price list, with or without VAT as the company keeps them, and never with the
// recycling taxes.

struct TArticlePrice
{
    int priceList = 0;
    QString name;  // of the price list
    double price1 = 0;
    double price2 = 0;

    // The price in the other currency follows, to four decimals. No price is negative.
    void SetPrice1(double price, long double exchangeRate);
    void SetPrice2(double price, long double exchangeRate);

    bool operator==(const TArticlePrice &) const = default;
};

// The company's price lists in the order in which they were made, with prices of 0.
QList<TArticlePrice> LoadPriceLists();
// At which the current user's new sales begin; labels show its prices.
int PriceListOfNewSales();
// That list's first, the others by the names of theirs; all 0 for an article that is not stored.
QList<TArticlePrice> LoadArticlePrices(int articleId);
std::optional<TArticlePrice> LoadArticlePrice(int articleId, int priceList);
// Writes those that differ from the loaded ones.
void WriteArticlePrices(int articleId, const QList<TArticlePrice> &prices, const QList<TArticlePrice> &loaded);

// The price with VAT of a company that keeps its prices without, and the other way round.
long double PriceInOtherVAT(long double price, long double vatRate, bool pricesIncludeVAT, int decimals);

// What a margin type puts on top of the cost in one price list: an amount, or else a percentage.
struct TMargin
{
    double amount = 0;
    double percent = 0;
};

// Its prices are computed from the cost, by the type of margin that it has.
bool GoesByMargin(const TArticle &article);
// The prices that a save computes, whatever was typed: from the cost and the margin, rounded to the company's masks, or
// as the sum of the components of a composite that is put together at the sale.
QList<TArticlePrice> PricesOnSave(const TArticle &article);
void WriteComputedPrices(int articleId, const QList<TArticlePrice> &prices);

// Prices all active articles that go by their margin, one after the other. Answers how many there are.
int UpdatePricesByMargins(const std::function<void(int done, int articles)> &progress = {});

// After the article's prices have changed: a composite that is put together at the sale costs what its active
// components cost. This sums those that contain the article, up to the outermost.
void UpdateCompositePrices(int articleId);
