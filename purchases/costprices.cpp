#include "purchases/costprices.h"

#include "documents/totals.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"

namespace {

struct TArrival
{
    long double quantity;
    long double price;

    // A price that was loaded with VAT and is stored without it again comes back a hair off.
    bool operator==(const TArrival &other) const
    {
        return VarRound(quantity - other.quantity, LineDecimals) == 0
               && VarRound(price - other.price, LineDecimals) == 0;
    }
};

}  // namespace

long double CostAfter(TCostMethod method, long double stock, long double cost, long double quantity, long double price)
{
    if (price <= 0)
        return cost;
    switch (method) {
    case TCostMethod::Last: return price;
    case TCostMethod::Mean: return cost > 0 ? (cost + price) / 2 : price;
    case TCostMethod::Weighted:
        return cost > 0 && stock > 0 ? (cost * stock + quantity * price) / (stock + quantity) : price;
    default: return cost;
    }
}

static std::map<int, std::vector<TArrival>> ArrivalsByArticle(const TDocLines &lines)
{
    std::map<int, std::vector<TArrival>> arrivals;
    for (const TDocLine &line : WithoutVAT(lines).rows) {
        if (line.movesStock)
            arrivals[line.article].push_back({line.quantity, line.price.first * DiscountFactor(line)});
    }
    return arrivals;
}

void UpdateCostPrices(const TDocLines &lines, const TDocLines &former)
{
    const auto method = TCostMethod(
        ReadValue("SELECT TIPO_PRECO_CUSTO FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", CurrentCompanyId()}})
            .toInt());
    auto formerArrivals = ArrivalsByArticle(former);
    for (const auto &[article, arrivals] : ArrivalsByArticle(lines)) {
        const bool priced = std::ranges::any_of(arrivals, [](const TArrival &arrival) { return arrival.price > 0; });
        if (!priced || arrivals == formerArrivals[article])
            continue;
        const auto card = ReadRow("SELECT STOCK_EXISTENTE, ULTIMO_PRECO_CUSTO1 FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO",
                                  {{"ARTIGO", article}});
        if (!card)
            continue;
        long double stock = card->Number("STOCK_EXISTENTE");
        long double cost = card->Number("ULTIMO_PRECO_CUSTO1");
        for (const auto &[quantity, price] : arrivals) {
            cost = CostAfter(method, stock, cost, quantity, price);
            stock += quantity;
        }
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}},
                  {{"ULTIMO_PRECO_CUSTO1", cost}, {"ULTIMO_PRECO_CUSTO2", cost * lines.pricing.exchangeRate}});
    }
}
