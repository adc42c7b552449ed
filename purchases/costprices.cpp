/*
 * Keeps the last cost of articles in step with the purchases that brought them, and can change or
 * undo one purchase's effect after others have followed. CUSTOS_ANTERIORES holds, per document and
 * article, the cost and stock from before that document, with ORDEM giving the sequence.
 * UpdateCostPrices and TakeBackCostPrices replay arrivals from such a record through CostAfter;
 * where later purchases exist, RecomputeLater carries the difference through their records too. A
 * replay that does not reproduce the stored cost means that something else has set it, and the
 * earlier effect is then left alone.
 */
#include "purchases/costprices.h"

#include "documents/totals.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "purchases/supplierdoc.h"

#include <numeric>
#include <span>

using TArrivals = std::map<int, std::vector<TArrival>>;

// The same test as in ArrivalsByArticle, written for SQL. The two must agree, or replays from
// stored lines and from lines in memory would differ. The + 0 keeps Firebird from using an index
// on that column.
QString GivesCost()
{
    return "(L.MOVIMENTA_STOCK = 'S' OR L.DOC_REF_DUMP + 0 = " + QString::number(GoodsMovedBefore) + ")";
}

// A price that was loaded with VAT and is stored without it again comes back a hair off.
bool TArrival::operator==(const TArrival &other) const
{
    return VarRound(quantity - other.quantity, LineDecimals) == 0 && VarRound(price - other.price, LineDecimals) == 0;
}

long double CostAfter(TCostMethod method, long double stock, long double cost, long double quantity, long double price)
{
    if (price <= 0)
        return cost;
    switch (method) {
    case TCostMethod::Last: return price;
    case TCostMethod::Mean: return cost > 0 ? (cost + price) / 2 : price;
    // With 10 in stock at 2.00, 5 more at 3.50 give (20 + 17.5) / 15 = 2.50. Without a positive
    // cost and stock there is nothing to weigh against, and the new price stands.
    case TCostMethod::Weighted:
        return cost > 0 && stock > 0 ? (cost * stock + quantity * price) / (stock + quantity) : price;
    default: return cost;
    }
}

// Goods that a guide had brought go out without a price, and come in again with their invoice's.
static void AddArrival(std::vector<TArrival> &arrivals, const TArrival &arrival, bool moved)
{
    // With 10 in stock at 2.00, 4 of them from the guide, an invoice at 3.00 first brings the
    // stock down to 6 and then gives (12 + 12) / 10 = 2.40. Without this step the 4 would be
    // counted twice.
    if (!moved)
        arrivals.push_back({-arrival.quantity, 0});
    arrivals.push_back(arrival);
}

static TArrivals ArrivalsByArticle(const TDocLines &lines)
{
    TArrivals arrivals;
    for (const TDocLine &line : WithoutVAT(lines).rows) {
        if ((line.movesStock || line.source.line == GoodsMovedBefore) && !line.IsText())
            AddArrival(arrivals[line.article], {line.quantity, line.price.first * DiscountFactor(line)},
                       line.movesStock);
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
        "SELECT C.ID_ARTIGO, C.ORDEM, C.CUSTO, C.STOCK, A.ULTIMO_PRECO_CUSTO1, (SELECT FIRST 1 1"
        " FROM CUSTOS_ANTERIORES D WHERE D.ID_ARTIGO = C.ID_ARTIGO AND D.ORDEM > C.ORDEM) AS DEPOIS"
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

long double CostAfter(TCostMethod method, const TCostChange &change)
{
    return CostAfter(method, change.stock, change.cost, change.arrivals);
}

bool SameCost(long double one, long double other)
{
    return VarRound(one - other, LineDecimals) == 0;
}

// True when this purchase is the last with a record and the article still has the cost that
// replaying its arrivals gives. A different cost set since then, by hand or by composing, fails
// the second test.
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

std::vector<TCostChange> CostChanges(int article, int after)
{
    std::vector<TCostChange> changes;
    // A record whose document has no matching line still comes back, with a null QUANTIDADE and so
    // without arrivals. Ordering by ORDEM keeps a document's rows together, which the comparison
    // with the last change relies on.
    for (const TRow &row :
         ReadRows("SELECT C.CODIGO_DOCUMENTO, C.ORDEM, C.CUSTO, C.STOCK, L.QUANTIDADE, L.PRECO1, L.DESCONTO,"
                  " L.MOVIMENTA_STOCK"
                  " FROM CUSTOS_ANTERIORES C LEFT JOIN DOC_DUMP_FORN L ON L.CODIGO_DOCUMENTO = C.CODIGO_DOCUMENTO"
                  " AND L.ID_ARTIGO + 0 = C.ID_ARTIGO AND "
                      + GivesCost() + " AND L.QUANTIDADE <> 0"
                      + " WHERE C.ID_ARTIGO = :ARTIGO AND C.ORDEM > :ORDEM ORDER BY C.ORDEM, L.CODIGO_DUMP",
                  {{"ARTIGO", article}, {"ORDEM", after}})) {
        const int doc = row.Int("CODIGO_DOCUMENTO");
        if (changes.empty() || changes.back().doc != doc)
            changes.push_back({doc, row.Int("ORDEM"), row.Number("CUSTO"), row.Number("STOCK")});
        if (!row.IsNull("QUANTIDADE")) {
            const TDocLine line{.discounts = {row.Number("DESCONTO")}};
            AddArrival(changes.back().arrivals, {row.Number("QUANTIDADE"), row.Number("PRECO1") * DiscountFactor(line)},
                       row.Flag("MOVIMENTA_STOCK"));
        }
    }
    return changes;
}

// Writes what stood before later purchases, which are given in their order. An article may have thousands of them and
// the tills wait for it, so one statement takes hundreds of costs, as a text.
static void Rewrite(int article, std::span<const TCostChange> changes, long double moreStock)
{
    // Each cost takes 24 characters, so the one at place 3 starts at (3 - 1) * 24 + 1 = 49.
    // Seventeen significant digits bring a double back unchanged and fit that width with sign,
    // point and exponent. Places are counted by ORDEM, so changes must hold every record of the
    // article between its first and last.
    constexpr int Width = 24, Digits = 17, Most = 400;
    for (; !changes.empty(); changes = changes.subspan(std::min<size_t>(changes.size(), Most))) {
        const auto some = changes.first(std::min<size_t>(changes.size(), Most));
        QString costs;
        for (const TCostChange &change : some)
            costs += QString::number(double(change.cost), 'g', Digits).rightJustified(Width);
        // The stock is raised by the difference in the table itself, not taken from the changes,
        // whose stock RecomputeLater has already raised.
        ExecSQL(QString("MERGE INTO CUSTOS_ANTERIORES C USING (SELECT CODIGO_DOCUMENTO, ID_ARTIGO,"
                        " ROW_NUMBER() OVER (ORDER BY ORDEM) AS LUGAR FROM CUSTOS_ANTERIORES"
                        " WHERE ID_ARTIGO = :ARTIGO AND ORDEM BETWEEN :DE AND :ATE) L"
                        " ON C.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO AND C.ID_ARTIGO = L.ID_ARTIGO"
                        " WHEN MATCHED THEN UPDATE SET STOCK = C.STOCK + CAST(:MAIS AS DOUBLE PRECISION),"
                        " CUSTO = CAST(SUBSTRING(CAST(:CUSTOS AS VARCHAR(%2)) FROM (L.LUGAR - 1) * %1 + 1 FOR %1)"
                        " AS DOUBLE PRECISION)")
                    .arg(Width)
                    .arg(Width * Most),
                {{"ARTIGO", article},
                 {"DE", some.front().order},
                 {"ATE", some.back().order},
                 {"MAIS", moreStock},
                 {"CUSTOS", costs}});
    }
}

static long double Quantity(const std::vector<TArrival> &arrivals)
{
    return std::accumulate(arrivals.begin(), arrivals.end(), 0.0L,
                           [](long double sum, const TArrival &arrival) { return sum + arrival.quantity; });
}

// Carries the change of one purchase through those that came after it. False, and nothing changes, when there is none
// or something else has set the cost on the way.
static bool RecomputeLater(TCostMethod method, const TRow &before, const std::vector<TArrival> &former,
                           const std::vector<TArrival> &arrivals, const TPricing &pricing)
{
    if (before.IsNull("DEPOIS"))
        return false;
    const int article = before.Int("ID_ARTIGO");
    const long double moreStock = Quantity(arrivals) - Quantity(former);
    // Two replays run side by side: was follows the costs as they were, to be checked against the
    // records, and cost follows the new ones. By weighted cost, with 10 at 2.00, an arrival of 10
    // changed from 4.00 to 3.00 gives was 3.00 and cost 2.50; a later 20 at 5.00 turns them into
    // 4.00 and 3.75.
    long double was = CostAfter(method, before, former);
    long double cost = CostAfter(method, before, arrivals);
    std::vector<TCostChange> laterChanges = CostChanges(article, before.Int("ORDEM"));
    size_t changed = 0;
    for (size_t i = 0; i < laterChanges.size(); ++i) {
        TCostChange &later = laterChanges[i];
        if (!SameCost(was, later.cost))
            return false;
        // Must come before the record gets its new cost and stock, as it needs the old ones.
        was = CostAfter(method, later);
        // Only a weighted cost remembers the stock, and so all that came before.
        if (method == TCostMethod::Weighted || !SameCost(cost, later.cost))
            changed = i + 1;
        later.cost = cost;
        later.stock += moreStock;
        cost = CostAfter(method, later);
    }
    if (!SameCost(was, before.Number("ULTIMO_PRECO_CUSTO1")))
        return false;
    Rewrite(article, std::span(laterChanges).first(changed), moreStock);
    WriteCost(article, cost, pricing);
    return true;
}

void UpdateCostPrices(int docCode, const TDocLines &lines, const TDocLines &former)
{
    const TCostMethod method = CompanyCostMethod();
    TArrivals arrivals = ArrivalsByArticle(lines);
    TArrivals formerArrivals = ArrivalsByArticle(former);
    for (const TRow &before : CostsBefore(docCode)) {
        const int article = before.Int("ID_ARTIGO");
        const std::vector<TArrival> &now = arrivals[article];
        std::vector<TArrival> &then = formerArrivals[article];
        // When this document still gives the cost, its record stays, and the loop at the end
        // replays the new arrivals from it.
        if (now == then || GaveTheCost(method, before, then))
            continue;
        const bool recomputed = RecomputeLater(method, before, then, now, lines.pricing);
        // Made equal, so that the last loop skips an article whose cost is already final.
        if (recomputed)
            then = now;
        // What may come back to the document comes later than what has come meanwhile.
        if (!recomputed || now.empty())
            ForgetCostBefore(docCode, article);
    }
    // Gives a record to articles that have none for this document, also to those just forgotten,
    // with the cost and stock of this moment. Lines without a price or with a full discount change
    // no cost and are left out.
    ExecSQL(
        "INSERT INTO CUSTOS_ANTERIORES (CODIGO_DOCUMENTO, ID_ARTIGO, ORDEM, CUSTO, STOCK)"
        " SELECT L.CODIGO_DOCUMENTO, A.ID_ARTIGO, MIN(L.CODIGO_DUMP), A.ULTIMO_PRECO_CUSTO1, A.STOCK_EXISTENTE"
        " FROM DOC_DUMP_FORN L JOIN ARTIGOS A ON A.ID_ARTIGO = L.ID_ARTIGO + 0"
        " WHERE L.CODIGO_DOCUMENTO = :DOC AND "
            + GivesCost() + " AND L.PRECO1 > 0 AND L.DESCONTO < 100"
            + " AND NOT EXISTS (SELECT 1 FROM CUSTOS_ANTERIORES C"
            + " WHERE C.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO AND C.ID_ARTIGO = L.ID_ARTIGO) GROUP BY 1, 2, 4, 5",
        {{"DOC", docCode}});
    for (const TRow &before : CostsBefore(docCode)) {
        const int article = before.Int("ID_ARTIGO");
        if (arrivals[article] == formerArrivals[article])
            continue;
        WriteCost(article, CostAfter(method, before, arrivals[article]), lines.pricing);
        // With no priced arrival left, as when the article was taken off the document, the replay
        // has just put the former cost back and the record has no more use.
        if (std::ranges::none_of(arrivals[article], [](const TArrival &arrival) { return arrival.price > 0; }))
            ForgetCostBefore(docCode, article);
    }
}

void TakeBackCostPrices(int docCode, const TDocLines &former)
{
    const TCostMethod method = CompanyCostMethod();
    TArrivals arrivals = ArrivalsByArticle(former);
    for (const TRow &before : CostsBefore(docCode)) {
        const int article = before.Int("ID_ARTIGO");
        // Either the former cost is put back directly, or later purchases are replayed as if this
        // one had brought nothing. When that fails the cost stays, and the records go all the
        // same.
        if (GaveTheCost(method, before, arrivals[article]))
            WriteCost(article, before.Number("CUSTO"), former.pricing);
        else
            RecomputeLater(method, before, arrivals[article], {}, former.pricing);
    }
    ExecSQL("DELETE FROM CUSTOS_ANTERIORES WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", docCode}});
}
