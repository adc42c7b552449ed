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

void UpdateCostPrices(int docCode, const TDocLines &lines, const TDocLines &former)
{
    const auto method = TCostMethod(
        ReadValue("SELECT TIPO_PRECO_CUSTO FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", CurrentCompanyId()}})
            .toInt());
    auto byArticle = ArrivalsByArticle(lines);
    auto formerByArticle = ArrivalsByArticle(former);
    // Tills wait for these articles, and each statement is a journey to the server.
    for (const TRow &card : ReadRows("SELECT DISTINCT A.ID_ARTIGO, A.STOCK_EXISTENTE, A.ULTIMO_PRECO_CUSTO1"
                                     " FROM DOC_DUMP_FORN L JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO + 0"
                                     " WHERE L.CODIGO_DOCUMENTO = :DOC",
                                     {{"DOC", docCode}})) {
        const int article = card.Int("ID_ARTIGO");
        const std::vector<TArrival> &arrivals = byArticle[article];
        const bool priced = std::ranges::any_of(arrivals, [](const TArrival &arrival) { return arrival.price > 0; });
        if (!priced || arrivals == formerByArticle[article])
            continue;
        long double stock = card.Number("STOCK_EXISTENTE");
        long double cost = card.Number("ULTIMO_PRECO_CUSTO1");
        for (const auto &[quantity, price] : arrivals) {
            cost = CostAfter(method, stock, cost, quantity, price);
            stock += quantity;
        }
        ExecSQL(
            "UPDATE ARTIGOS SET ULTIMO_PRECO_CUSTO1 = :CUSTO1, ULTIMO_PRECO_CUSTO2 = :CUSTO2 WHERE ID_ARTIGO = :ARTIGO",
            {{"ARTIGO", article}, {"CUSTO1", cost}, {"CUSTO2", cost * lines.pricing.exchangeRate}});
    }
}
