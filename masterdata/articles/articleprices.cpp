/*
 * Reads, converts and computes the prices of articles, which exist once for each price list and in
 * two currencies. A price is typed, follows from cost and margin, or is the sum of a composite's
 * components. The computations read stored rows, so what they depend on must be written first.
 * After a price changes, UpdateCompositePrices climbs from the article to the composites that
 * contain it, level by level. UpdatePricesByMargins does all this for many articles, in
 * transactions of its own.
 */
#include "masterdata/articles/articleprices.h"

#include "frame/company/company.h"
#include "frame/company/modules.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/article.h"
#include "masterdata/cards/cardrules.h"
#include "printing/settings/preferences.h"

// Halves go to the even neighbour here, unlike everywhere else.
static double ToFourDecimals(long double value)
{
    // Scaled by 10,000, 1.00005 becomes 10000.5 and is rounded to 10000, giving 1.0000, while
    // 1.00015 becomes 10001.5 and gives 1.0002.
    constexpr long double Scale = 10'000;
    // The first rounding takes away what binary numbers add to a decimal half.
    return double(std::nearbyint(VarRound(value * Scale, 6)) / Scale);
}

// The sign is dropped and only the converted price is rounded: -10 at a rate of 1.2 gives 10 and
// 12.
void TArticlePrice::SetPrice1(double price, long double exchangeRate)
{
    price1 = std::abs(price);
    price2 = ToFourDecimals(price1 * exchangeRate);
}

void TArticlePrice::SetPrice2(double price, long double exchangeRate)
{
    price2 = std::abs(price);
    // With a rate of 0 there is nothing to divide by, and price1 keeps its value.
    if (exchangeRate != 0)
        price1 = ToFourDecimals(price2 / exchangeRate);
}

static QList<TArticlePrice> ReadPrices(int articleId, const QString &rest, TParams params = {})
{
    // The caller's text follows the WHERE clause, so it may add a condition with AND or just an
    // order. The left join yields a line for each price list even where the article has no price;
    // that price then reads as 0.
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

int PriceListOfNewSales()
{
    // The preferred list only sorts first. If it does not exist in this company, the first one by
    // name is taken, and without any list the answer is 0.
    return ReadValue(
               "SELECT FIRST 1 ID_PRECO FROM PRECARIO WHERE ID_EMPRESA = :EMPRESA"
               " ORDER BY IIF(ID_PRECO = :PREFERIDO, 0, 1), PRECO_DESCRICAO",
               {{"EMPRESA", CurrentCompanyId()}, {"PREFERIDO", InvoicingPreferences().sales.priceList}})
        .toInt();
}

QList<TArticlePrice> LoadArticlePrices(int articleId)
{
    return ReadPrices(articleId, "ORDER BY IIF(L.ID_PRECO = :VENDAS, 0, 1), L.PRECO_DESCRICAO COLLATE WIN_PTBR",
                      {{"VENDAS", PriceListOfNewSales()}});
}

std::optional<TArticlePrice> LoadArticlePrice(int articleId, int priceList)
{
    // The condition on P undoes the left join: a list without a stored price gives nothing here,
    // instead of a price of 0.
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
        // A list that is missing from the loaded prices is compared with a default price. Lists
        // that are missing from the new prices are not touched.
        const auto found = std::ranges::find(loaded, price.priceList, &TArticlePrice::priceList);
        const TArticlePrice before = found == loaded.end() ? TArticlePrice() : *found;
        WriteChangedFields("PRECARIOS", PriceKey(articleId, price.priceList),
                           PriceColumns(before.price1, before.price2), PriceColumns(price.price1, price.price2),
                           [&price](const QString &) { return "Preço: " + price.name; });
    }
}

long double PriceInOtherVAT(long double price, long double vatRate, bool pricesIncludeVAT, int decimals)
{
    // Rounded first, so that the result follows from the price as it is displayed. At 23 percent,
    // 12.30 with VAT gives 10.00, and 10.00 without gives 12.30.
    const long double shown = VarRound(price, decimals);
    const long double factor = 1 + vatRate / 100;
    return VarRound(pricesIncludeVAT ? shown / factor : shown * factor, decimals);
}

static std::optional<long double> PriceFromMargin(long double cost, const TMargin &margin)
{
    // An empty margin computes nothing, so the stored price stays.
    if (margin.amount == 0 && margin.percent == 0)
        return {};
    // An amount takes precedence over a percentage: cost 10 with amount 2 and 50 percent gives 12,
    // with the percentage alone 15.
    const long double price = margin.amount != 0 ? cost + margin.amount : cost * (1 + margin.percent / 100.0L);
    // What was never bought has no cost yet, and keeps the price that was typed.
    if (price == 0)
        return {};
    // With decimals that nobody sees, a hundred pieces would not cost a hundred times the price.
    const long double shown = VarRound(price, Company().maskPr);
    // A price that would vanish in rounding is kept whole: 0.004 stays 0.004 with two decimals,
    // instead of becoming 0.
    return shown != 0 ? shown : price;
}

// Uses only the cost, the VAT rate and the margin of the article; UpdatePricesByMargins fills in
// no more than these.
static QList<TArticlePrice> PricesByMargin(const TArticle &article)
{
    const TCompany &company = Company();
    QList<TArticlePrice> prices;
    for (const TRow &row : ReadRows("SELECT M.ID_PRECARIO, M.VALOR, M.PERCENTAGEN, I.IVA_TAX FROM MARGENS M"
                                    " LEFT JOIN IVAS I ON I.IVA_ID = :IVA WHERE M.ID_MARGEM = :MARGEM",
                                    {{"IVA", article.vatId}, {"MARGEM", article.marginId}})) {
        // VAT goes onto the cost before the margin. With prices that include 23 percent, a cost of
        // 10 becomes 12.30; a margin of 50 percent then gives 18.45, an amount of 2 gives 14.30.
        const long double vatRate = company.pricesIncludeVAT ? row.Number("IVA_TAX") : 0;
        const TMargin margin{double(row.Number("VALOR")), double(row.Number("PERCENTAGEN"))};
        if (const auto price = PriceFromMargin(article.cost1 * (1 + vatRate / 100), margin))
            prices << TArticlePrice{.priceList = row.Int("ID_PRECARIO"),
                                    .price1 = double(*price),
                                    .price2 = double(VarRound(*price * company.exchangeRate, company.mask2))};
    }
    return prices;
}

static QList<TArticlePrice> SumsOfComponents(int compositeId)
{
    QList<TArticlePrice> sums;
    // Two pieces at 1.50 and one at 0.80 make 3.80. Inactive components do not count, and one
    // without a price in a list adds nothing to it. A list in which no component has a price
    // yields no line, so the composite's stored price there is kept.
    for (const TRow &row : ReadRows("SELECT P.CODIGO_PRECARIO, SUM(C.QUANTIDADE * P.PRECO_MOEDA1) AS SOMA1,"
                                    " SUM(C.QUANTIDADE * P.PRECO_MOEDA2) AS SOMA2"
                                    " FROM COMPOSTO C"
                                    " JOIN ARTIGOS A ON A.ID_ARTIGO = C.ID_ARTIGO"
                                    " JOIN PRECARIOS P ON P.CODIGO_PRECO = C.ID_ARTIGO"
                                    " WHERE C.CODIGO_REFERENTE = :ARTIGO AND A.ACTIVO = 'S'"
                                    " GROUP BY 1",
                                    {{"ARTIGO", compositeId}}))
        sums << TArticlePrice{.priceList = row.Int("CODIGO_PRECARIO"),
                              .price1 = double(row.Number("SOMA1")),
                              .price2 = double(row.Number("SOMA2"))};
    return sums;
}

bool GoesByMargin(const TArticle &article)
{
    return article.pricedByMargin && HasOwnStock(article.composite) && ModuleInUse(TModule::Margins);
}

QList<TArticlePrice> PricesOnSave(const TArticle &article)
{
    // Composites of this kind are summed even if they are marked as priced by margin. An empty
    // answer means that there is nothing to compute, and the typed prices stand.
    if (article.composite == TComposite::AtSale)
        return SumsOfComponents(article.id);
    return GoesByMargin(article) ? PricesByMargin(article) : QList<TArticlePrice>();
}

void WriteComputedPrices(int articleId, const QList<TArticlePrice> &prices)
{
    // Only updates: a price list for which the article has no row gets none here.
    for (const TArticlePrice &price : prices)
        ExecSQL(
            "UPDATE PRECARIOS SET PRECO_MOEDA1 = :PRECO1, PRECO_MOEDA2 = :PRECO2"
            " WHERE CODIGO_PRECO = :ARTIGO AND CODIGO_PRECARIO = :PRECARIO",
            {{"PRECO1", price.price1}, {"PRECO2", price.price2}, {"ARTIGO", articleId}, {"PRECARIO", price.priceList}});
}

// One that is reached on two ways is summed again on the second, when all its components are right. What contains
// itself, which the sale refuses, ends the way.
static void SumCompositesOf(int articleId, const QList<int> &below)
{
    for (const TRow &row : ReadRows("SELECT DISTINCT C.CODIGO_REFERENTE FROM COMPOSTO C"
                                    " JOIN ARTIGOS A ON A.ID_ARTIGO = C.CODIGO_REFERENTE"
                                    " WHERE C.ID_ARTIGO = :ARTIGO AND A.TIPO_COMPOSTO = :TIPO",
                                    {{"ARTIGO", articleId}, {"TIPO", TComposite::AtSale}})) {
        const int composite = row.Int("CODIGO_REFERENTE");
        // Holds the way that led here, not everything visited. If A is in B and C, and both are in
        // D, D is first summed with the old price of C and again after C is done; skipping it the
        // second time would leave it wrong.
        if (below.contains(composite))
            continue;
        // Stored before climbing on, since the next level sums what is in the database.
        WriteComputedPrices(composite, SumsOfComponents(composite));
        SumCompositesOf(composite, below + QList{composite});
    }
}

void UpdateCompositePrices(int articleId)
{
    // The article itself starts the way, so a cycle that leads back to it stops there.
    SumCompositesOf(articleId, {articleId});
}

int UpdatePricesByMargins(const std::function<void(int done, int articles)> &progress)
{
    // Each commit waits for the disk; one for all would keep the other workstations waiting.
    constexpr size_t ArticlesPerCommit = 100;
    // A missing kind counts as a simple article. Kinds from AtSale upwards are left out, as they
    // have no margin price of their own.
    const std::vector<TRow> articles = ReadRows(
        "SELECT ID_ARTIGO, ULTIMO_PRECO_CUSTO1, ART_IVA_ID, ID_MARGEM FROM ARTIGOS"
        " WHERE ID_EMPRESA = :EMPRESA AND CALC_MARGEM = 'S' AND ACTIVO = 'S' AND ID_MARGEM <> 0"
        " AND COALESCE(TIPO_COMPOSTO, 0) < :NA_VENDA ORDER BY ID_ARTIGO",
        {{"EMPRESA", CurrentCompanyId()}, {"NA_VENDA", TComposite::AtSale}});
    // The inner loop advances the counter. With 250 articles, commits follow after 100, 200 and
    // 250, and progress is reported at 0, 100 and 200, outside the transactions.
    for (size_t done = 0; done < articles.size();) {
        if (progress)
            progress(int(done), int(articles.size()));
        TTransaction transaction;
        for (const size_t end = std::min(done + ArticlesPerCommit, articles.size()); done < end; ++done) {
            const TRow &row = articles[done];
            TArticle article;
            article.vatId = row.Int("ART_IVA_ID");
            article.marginId = row.Int("ID_MARGEM");
            article.cost1 = double(row.Number("ULTIMO_PRECO_CUSTO1"));
            WriteComputedPrices(row.Int("ID_ARTIGO"), PricesByMargin(article));
            // Within the same transaction, so that a composite is never committed with sums older
            // than its component's new price.
            UpdateCompositePrices(row.Int("ID_ARTIGO"));
        }
        transaction.Commit();
    }
    // Counts the articles gone through, including those whose margin gave no price.
    return int(articles.size());
}
