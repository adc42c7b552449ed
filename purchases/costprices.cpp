#include "purchases/costprices.h"

#include "documents/totals.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "purchases/supplierdoc.h"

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

using TArrivals = std::map<int, std::vector<TArrival>>;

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

static TArrivals ArrivalsByArticle(const TDocLines &lines)
{
    TArrivals arrivals;
    for (const TDocLine &line : WithoutVAT(lines).rows) {
        if (line.movesStock && !line.IsText())
            arrivals[line.article].push_back({line.quantity, line.price.first * DiscountFactor(line)});
    }
    return arrivals;
}

TCostMethod CompanyCostMethod()
{
    return TCostMethod(
        ReadValue("SELECT TIPO_PRECO_CUSTO FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", CurrentCompanyId()}})
            .toInt());
}

// In one statement: tills wait for these articles, and each statement is a journey to the server.
static std::vector<TRow> CostsBefore(int docCode)
{
    return ReadRows(
        "SELECT C.ID_ARTIGO, C.CUSTO, C.STOCK, A.ULTIMO_PRECO_CUSTO1, (SELECT FIRST 1 1 FROM CUSTOS_ANTERIORES D"
        " WHERE D.ID_ARTIGO = C.ID_ARTIGO AND D.CODIGO_DOCUMENTO > C.CODIGO_DOCUMENTO) AS DEPOIS"
        " FROM CUSTOS_ANTERIORES C LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = C.ID_ARTIGO WHERE C.CODIGO_DOCUMENTO = :DOC",
        {{"DOC", docCode}});
}

static long double CostAfter(TCostMethod method, long double stock, long double cost,
                             const std::vector<TArrival> &arrivals)
{
    for (const auto &[quantity, price] : arrivals) {
        cost = CostAfter(method, stock, cost, quantity, price);
        stock += quantity;
    }
    return cost;
}

static long double CostAfter(TCostMethod method, const TRow &before, const std::vector<TArrival> &arrivals)
{
    return CostAfter(method, before.Number("STOCK"), before.Number("CUSTO"), arrivals);
}

static bool SameCost(long double one, long double other)
{
    return VarRound(one - other, LineDecimals) == 0;
}

static bool GaveTheCost(TCostMethod method, const TRow &before, const std::vector<TArrival> &arrivals)
{
    return before.IsNull("DEPOIS")
           && SameCost(CostAfter(method, before, arrivals), before.Number("ULTIMO_PRECO_CUSTO1"));
}

static void WriteCost(int article, long double cost, const TPricing &pricing)
{
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}},
              {{"ULTIMO_PRECO_CUSTO1", cost}, {"ULTIMO_PRECO_CUSTO2", cost * pricing.exchangeRate}});
}

static void ForgetCostBefore(int docCode, int article)
{
    DeleteRow("CUSTOS_ANTERIORES", {{"CODIGO_DOCUMENTO", docCode}, {"ID_ARTIGO", article}});
}

namespace {

// Carries the change of one purchase through those that came after it.
class TLaterPurchases
{
public:
    TLaterPurchases(TCostMethod method, int docCode, const TPricing &pricing)
        : m_method(method), m_docCode(docCode), m_pricing(pricing)
    {
    }

    // False, and nothing changes, when there is none or something else has set the cost on the way.
    bool Recompute(const TRow &before, const std::vector<TArrival> &former, const std::vector<TArrival> &arrivals)
    {
        if (before.IsNull("DEPOIS"))
            return false;
        const int article = before.Int("ID_ARTIGO");
        const long double more = Quantity(arrivals) - Quantity(former);
        long double was = CostAfter(m_method, before, former);
        long double cost = CostAfter(m_method, before, arrivals);
        std::map<int, TParams> changes;
        for (const TRow &later :
             ReadRows("SELECT CODIGO_DOCUMENTO, CUSTO, STOCK FROM CUSTOS_ANTERIORES"
                      " WHERE ID_ARTIGO = :ARTIGO AND CODIGO_DOCUMENTO > :DOC ORDER BY CODIGO_DOCUMENTO",
                      {{"ARTIGO", article}, {"DOC", m_docCode}})) {
            if (!SameCost(was, later.Number("CUSTO")))
                return false;
            const int doc = later.Int("CODIGO_DOCUMENTO");
            const std::vector<TArrival> &bought = ArrivalsOf(doc)[article];
            changes[doc] = {{"CUSTO", cost}, {"STOCK", later.Number("STOCK") + more}};
            was = CostAfter(m_method, later, bought);
            cost = CostAfter(m_method, later.Number("STOCK") + more, cost, bought);
        }
        if (!SameCost(was, before.Number("ULTIMO_PRECO_CUSTO1")))
            return false;
        for (const auto &[doc, columns] : changes)
            UpdateRow("CUSTOS_ANTERIORES", {{"CODIGO_DOCUMENTO", doc}, {"ID_ARTIGO", article}}, columns);
        WriteCost(article, cost, m_pricing);
        return true;
    }

private:
    static long double Quantity(const std::vector<TArrival> &arrivals)
    {
        long double quantity = 0;
        for (const TArrival &arrival : arrivals)
            quantity += arrival.quantity;
        return quantity;
    }

    TArrivals &ArrivalsOf(int doc)
    {
        const auto [entry, isNew] = m_arrivals.try_emplace(doc);
        if (const auto loaded = isNew ? LoadSupplierDoc(doc) : std::nullopt)
            entry->second = ArrivalsByArticle(loaded->lines);
        return entry->second;
    }

    TCostMethod m_method;
    int m_docCode;
    TPricing m_pricing;
    std::map<int, TArrivals> m_arrivals;
};

}  // namespace

void UpdateCostPrices(int docCode, const TDocLines &lines, const TDocLines &former)
{
    const TCostMethod method = CompanyCostMethod();
    TArrivals arrivals = ArrivalsByArticle(lines);
    TArrivals formerArrivals = ArrivalsByArticle(former);
    TLaterPurchases later(method, docCode, lines.pricing);
    for (const TRow &before : CostsBefore(docCode)) {
        const int article = before.Int("ID_ARTIGO");
        if (arrivals[article] == formerArrivals[article] || GaveTheCost(method, before, formerArrivals[article]))
            continue;
        if (later.Recompute(before, formerArrivals[article], arrivals[article]))
            formerArrivals[article] = arrivals[article];
        else
            ForgetCostBefore(docCode, article);
    }
    ExecSQL(
        "INSERT INTO CUSTOS_ANTERIORES (CODIGO_DOCUMENTO, ID_ARTIGO, CUSTO, STOCK)"
        " SELECT DISTINCT L.CODIGO_DOCUMENTO, A.ID_ARTIGO, A.ULTIMO_PRECO_CUSTO1, A.STOCK_EXISTENTE"
        " FROM DOC_DUMP_FORN L JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO + 0"
        " WHERE L.CODIGO_DOCUMENTO = :DOC AND L.MOVIMENTA_STOCK = 'S' AND L.PRECO1 > 0 AND L.DESCONTO < 100"
        " AND NOT EXISTS (SELECT 1 FROM CUSTOS_ANTERIORES C"
        " WHERE C.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO AND C.ID_ARTIGO = L.ID_ARTIGO)",
        {{"DOC", docCode}});
    for (const TRow &before : CostsBefore(docCode)) {
        const int article = before.Int("ID_ARTIGO");
        if (arrivals[article] == formerArrivals[article])
            continue;
        WriteCost(article, CostAfter(method, before, arrivals[article]), lines.pricing);
        if (std::ranges::none_of(arrivals[article], [](const TArrival &arrival) { return arrival.price > 0; }))
            ForgetCostBefore(docCode, article);
    }
}

void TakeBackCostPrices(int docCode, const TDocLines &former)
{
    const TCostMethod method = CompanyCostMethod();
    TArrivals arrivals = ArrivalsByArticle(former);
    TLaterPurchases later(method, docCode, former.pricing);
    for (const TRow &before : CostsBefore(docCode)) {
        const int article = before.Int("ID_ARTIGO");
        if (GaveTheCost(method, before, arrivals[article]))
            WriteCost(article, before.Number("CUSTO"), former.pricing);
        else
            later.Recompute(before, arrivals[article], {});
    }
    ExecSQL("DELETE FROM CUSTOS_ANTERIORES WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", docCode}});
}
