#include "masterdata/articles/articleprices.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/article.h"
#include "masterdata/cards/cardrules.h"

// Halves go to the even neighbour here, unlike everywhere else.
static double ToFourDecimals(long double value)
{
    constexpr long double Scale = 10'000;
    // The first rounding takes away what binary numbers add to a decimal half.
    return double(std::nearbyint(VarRound(value * Scale, 6)) / Scale);
}

void TArticlePrice::SetPrice1(double price, long double exchangeRate)
{
    price1 = std::abs(price);
    price2 = ToFourDecimals(price1 * exchangeRate);
}

void TArticlePrice::SetPrice2(double price, long double exchangeRate)
{
    price2 = std::abs(price);
    if (exchangeRate != 0)
        price1 = ToFourDecimals(price2 / exchangeRate);
}

static QList<TArticlePrice> ReadPrices(int articleId, const QString &rest, TParams params = {})
{
    params.Add({{"ARTIGO", articleId}, {"EMPRESA", CurrentCompanyId()}});
    QList<TArticlePrice> prices;
    for (const TRow &row :
         ReadRows("SELECT L.ID_PRECO, L.PRECO_DESCRICAO, P.PRECO_MOEDA1, P.PRECO_MOEDA2"
                  " FROM PRECARIO L"
                  " LEFT JOIN PRECARIOS P ON P.CODIGO_PRECO = :ARTIGO AND P.CODIGO_PRECARIO = L.ID_PRECO"
                  " WHERE L.ID_EMPRESA = :EMPRESA "
                      + rest,
                  params))
        prices << TArticlePrice{row.Int("ID_PRECO"), row.Text("PRECO_DESCRICAO"), double(row.Number("PRECO_MOEDA1")),
                                double(row.Number("PRECO_MOEDA2"))};
    return prices;
}

QList<TArticlePrice> LoadPriceLists()
{
    return ReadPrices(0, "ORDER BY L.ID_PRECO");
}

QList<TArticlePrice> LoadArticlePrices(int articleId)
{
    return ReadPrices(articleId, "ORDER BY L.PRECO_DESCRICAO COLLATE WIN_PTBR");
}

std::optional<TArticlePrice> LoadArticlePrice(int articleId, int priceList)
{
    const QList<TArticlePrice> prices =
        ReadPrices(articleId, "AND L.ID_PRECO = :PRECARIO AND P.ID_PRECO IS NOT NULL", {{"PRECARIO", priceList}});
    return prices.isEmpty() ? std::nullopt : std::optional(prices.first());
}

static TParams PriceKey(int articleId, int priceList)
{
    return {{"CODIGO_PRECO", articleId}, {"CODIGO_PRECARIO", priceList}};
}

static TParams PriceColumns(long double price1, long double price2)
{
    return {{"PRECO_MOEDA1", price1}, {"PRECO_MOEDA2", price2}};
}

void WriteArticlePrices(int articleId, const QList<TArticlePrice> &prices, const QList<TArticlePrice> &loaded)
{
    for (const TArticlePrice &price : prices) {
        const auto found = std::ranges::find(loaded, price.priceList, &TArticlePrice::priceList);
        const TArticlePrice before = found == loaded.end() ? TArticlePrice() : *found;
        WriteChangedFields("PRECARIOS", PriceKey(articleId, price.priceList),
                           PriceColumns(before.price1, before.price2), PriceColumns(price.price1, price.price2),
                           [&price](const QString &) { return "Preço: " + price.name; });
    }
}

long double PriceInOtherVAT(long double price, long double vatRate, bool pricesIncludeVAT, int decimals)
{
    const long double shown = VarRound(price, decimals);
    const long double factor = 1 + vatRate / 100;
    return VarRound(pricesIncludeVAT ? shown / factor : shown * factor, decimals);
}

std::optional<long double> PriceFromMargin(long double cost, long double vatRate, const TMargin &margin)
{
    const long double base = cost * (1 + vatRate / 100);
    if (margin.amount != 0)
        return base + margin.amount;
    if (margin.percent != 0)
        return base * (1 + margin.percent / 100.0L);
    return {};
}

static std::optional<long double> PriceOf(long double cost, const TRow &margin)
{
    return PriceFromMargin(cost, Company().pricesIncludeVAT ? margin.Number("IVA_TAX") : 0,
                           {double(margin.Number("VALOR")), double(margin.Number("PERCENTAGEN"))});
}

QList<TArticlePrice> PricesByMargin(const TArticle &article)
{
    QList<TArticlePrice> prices = article.prices;
    for (const TRow &margin : ReadRows("SELECT M.ID_PRECARIO, M.VALOR, M.PERCENTAGEN, I.IVA_TAX FROM MARGENS M"
                                       " LEFT JOIN IVAS I ON I.IVA_ID = :IVA WHERE M.ID_MARGEM = :MARGEM",
                                       {{"IVA", article.vatId}, {"MARGEM", article.marginId}})) {
        const auto line = std::ranges::find(prices, margin.Int("ID_PRECARIO"), &TArticlePrice::priceList);
        if (const auto price = PriceOf(article.cost1, margin); price && line != prices.end()) {
            line->price1 = double(*price);
            line->price2 = double(*price * Company().exchangeRate);
        }
    }
    return prices;
}

// A row for each article that meets the condition and each price list.
static std::vector<TRow> ReadMargins(const QString &condition, const TParams &params)
{
    return ReadRows(
        "SELECT A.ID_ARTIGO, A.ULTIMO_PRECO_CUSTO1, I.IVA_TAX, M.ID_PRECARIO, M.VALOR, M.PERCENTAGEN"
        " FROM ARTIGOS A"
        " JOIN MARGENS M ON M.ID_MARGEM = A.ID_MARGEM"
        " LEFT JOIN IVAS I ON I.IVA_ID = A.ART_IVA_ID"
        " WHERE "
            + condition,
        params);
}

static void SetPrice(int articleId, int priceList, long double price1, long double price2)
{
    ExecSQL(
        "UPDATE PRECARIOS SET PRECO_MOEDA1 = :PRECO1, PRECO_MOEDA2 = :PRECO2"
        " WHERE CODIGO_PRECO = :ARTIGO AND CODIGO_PRECARIO = :PRECARIO",
        {{"PRECO1", price1}, {"PRECO2", price2}, {"ARTIGO", articleId}, {"PRECARIO", priceList}});
}

void RecalcPricesFromMargin(int articleId)
{
    for (const TRow &margin : ReadMargins("A.ID_ARTIGO = :ARTIGO", {{"ARTIGO", articleId}})) {
        if (const auto price = PriceOf(margin.Number("ULTIMO_PRECO_CUSTO1"), margin))
            SetPrice(articleId, margin.Int("ID_PRECARIO"), *price, *price * Company().exchangeRate);
    }
}

static std::vector<TRow> ComponentSums(int compositeId)
{
    return ReadRows(
        "SELECT P.CODIGO_PRECARIO, SUM(C.QUANTIDADE * P.PRECO_MOEDA1) AS SOMA1,"
        " SUM(C.QUANTIDADE * P.PRECO_MOEDA2) AS SOMA2"
        " FROM COMPOSTO C"
        " JOIN ARTIGOS A ON A.ID_ARTIGO = C.ID_ARTIGO"
        " JOIN PRECARIOS P ON P.CODIGO_PRECO = C.ID_ARTIGO"
        " WHERE C.CODIGO_REFERENTE = :ARTIGO AND A.ACTIVO = 'S'"
        " GROUP BY 1",
        {{"ARTIGO", compositeId}});
}

QList<TArticlePrice> SummedPrices(int compositeId)
{
    QList<TArticlePrice> prices = LoadArticlePrices(compositeId);
    for (const TRow &sum : ComponentSums(compositeId)) {
        const auto price = std::ranges::find(prices, sum.Int("CODIGO_PRECARIO"), &TArticlePrice::priceList);
        if (price != prices.end()) {
            price->price1 = double(sum.Number("SOMA1"));
            price->price2 = double(sum.Number("SOMA2"));
        }
    }
    return prices;
}

static void SumComponentPrices(int compositeId)
{
    for (const TRow &sum : ComponentSums(compositeId))
        SetPrice(compositeId, sum.Int("CODIGO_PRECARIO"), sum.Number("SOMA1"), sum.Number("SOMA2"));
}

void UpdateCompositePrices(int articleId)
{
    for (const TRow &composite : ReadRows("SELECT DISTINCT C.CODIGO_REFERENTE"
                                          " FROM COMPOSTO C"
                                          " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = C.CODIGO_REFERENTE"
                                          " WHERE (C.CODIGO_REFERENTE = :ARTIGO OR C.ID_ARTIGO = :ARTIGO)"
                                          " AND A.TIPO_COMPOSTO = :TIPO",
                                          {{"ARTIGO", articleId}, {"TIPO", TComposite::AtSale}}))
        SumComponentPrices(composite.Int("CODIGO_REFERENTE"));
}

static void SetRoundedPrices(int articleId, const std::vector<TRow> &margins)
{
    const TCompany &company = Company();
    for (const TRow &margin : margins) {
        if (const auto price = PriceOf(margin.Number("ULTIMO_PRECO_CUSTO1"), margin)) {
            const long double price1 = VarRound(*price, company.maskPr);
            SetPrice(articleId, margin.Int("ID_PRECARIO"), price1,
                     VarRound(price1 * company.exchangeRate, company.mask2));
        }
    }
    UpdateCompositePrices(articleId);
}

int UpdatePricesByMargins(const std::function<void(int done, int articles)> &progress)
{
    // Each commit waits for the disk; one for all would keep the other workstations waiting.
    constexpr int ArticlesPerCommit = 100;
    std::map<int, std::vector<TRow>> byArticle;
    for (const TRow &margin : ReadMargins("A.ID_EMPRESA = :EMPRESA AND A.CALC_MARGEM = 'S' AND A.ACTIVO = 'S'",
                                          {{"EMPRESA", CurrentCompanyId()}}))
        byArticle[margin.Int("ID_ARTIGO")].push_back(margin);

    int done = 0;
    for (auto next = byArticle.begin(); next != byArticle.end();) {
        if (progress)
            progress(done, int(byArticle.size()));
        TTransaction transaction;
        for (int i = 0; i < ArticlesPerCommit && next != byArticle.end(); ++i, ++next, ++done)
            SetRoundedPrices(next->first, next->second);
        transaction.Commit();
    }
    return done;
}
