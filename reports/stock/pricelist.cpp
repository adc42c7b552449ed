/*
 * Builds the printed price list in two halves that have to agree. PriceListRows reads the active
 * articles that have a price, turns the prices to the chosen side of VAT, adds the recycling tax
 * and works out the second currency; PriceListTable places the columns that show them. Both take
 * the lists from ListsOf and the field names from PriceField, so that the first heading stands
 * above the fields of the first list. The rows have fields for two lists in two currencies
 * whatever the choice, and the table leaves out what is not wanted.
 */
#include "reports/stock/pricelist.h"

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "masterdata/articles/recyclingtax.h"
#include "screens/rowsgrid.h"

namespace {

// Millimetres.
constexpr double PriceWidth = 19.6;
constexpr double PriceLeft[2][2] = {{102.9, 124.1}, {145.3, 166.4}};

// Lists 5 and 2 come out as {2, 5}. With list2 = 0 there is one element, so a second must not be
// taken by index.
QList<int> ListsOf(const TPriceListChoice &choice)
{
    if (choice.list2 == 0)
        return {choice.list1};
    return {std::min(choice.list1, choice.list2), std::max(choice.list1, choice.list2)};
}

QString PriceField(int list, int currency)
{
    return QString("PRECO%1_MOEDA%2").arg(list + 1).arg(currency + 1);
}

bool IsOfFamily(const TPriceListChoice &choice)
{
    return choice.filter == TPriceListChoice::Family && choice.family != 0;
}

QString FilterOf(const TPriceListChoice &choice, TParams &params)
{
    // Params change while the text of the query is built, so PriceListRows has to finish the text
    // before it runs it.
    params.Set("FAMILIA", choice.family);
    if (!choice.filter || choice.filter == TPriceListChoice::Family)
        return IsOfFamily(choice) ? " AND A.CODIGO_FAMILIA = :FAMILIA" : "";
    return BeginsWith(choice.filter == TPriceListChoice::Reference ? "A.REFERENCIA" : "A.DESCRICAO_ABREVIADA",
                      choice.text, params);
}

std::vector<TField> PriceListFields()
{
    std::vector<TField> fields{{"REFERENCIA"}, {"DESCRICAO"}};
    // PriceListRows fills these fields by position: both currencies of the first list, then both
    // of the second. A change of order here must be made there too.
    for (const int list : {0, 1}) {
        for (const int currency : {0, 1})
            fields.push_back({.name = PriceField(list, currency),
                              .type = TFieldType::Float,
                              .displayFormat = currency == 0 ? Company().maskPr : Company().mask2});
    }
    return fields;
}

QString TitleOf(const TPriceListChoice &choice)
{
    QString title = !choice.otherVAT ? "Preçário" : Company().pricesIncludeVAT ? "Preçário s/Iva" : "Preçário c/Iva";
    if (IsOfFamily(choice))
        title +=
            " ("
            + ReadValue("SELECT DESCRICAO FROM FAMILIAS WHERE CODIGO_FAMILIA = :FAMILIA", {{"FAMILIA", choice.family}})
                  .toString()
            + ")";
    return title;
}

}  // namespace

std::unique_ptr<TMemoryDataSet> PriceListRows(const TPriceListChoice &choice)
{
    // Indexed by TPriceListChoice::Key, so the order follows that enum. The reference settles
    // ties.
    static const char *const orders[] = {"A.REFERENCIA", "A.DESCRICAO COLLATE WIN_PTBR, A.REFERENCIA",
                                         "A.CODIGO_FAMILIA, A.REFERENCIA"};
    const TCompany &company = Company();
    const QList<int> lists = ListsOf(choice);
    TParams params{{"EMPRESA", CurrentCompanyId()}, {"LISTA1", lists.first()}, {"LISTA2", lists.value(1)}};
    // Every article has a row in every list: a price of 0 is none.
    const QString sql =
        "SELECT A.ID_ARTIGO, A.REFERENCIA, A.DESCRICAO, A.ART_ER_TXR_ID, A.ART_EV_TXR_ID, I.IVA_TAX,"
        " NULLIF(P1.PRECO_MOEDA1, 0) AS PRECO1, NULLIF(P2.PRECO_MOEDA1, 0) AS PRECO2 FROM ARTIGOS A"
        " LEFT JOIN PRECARIOS P1 ON P1.CODIGO_PRECO = A.ID_ARTIGO AND P1.CODIGO_PRECARIO = :LISTA1"
        " LEFT JOIN PRECARIOS P2 ON P2.CODIGO_PRECO = A.ID_ARTIGO AND P2.CODIGO_PRECARIO = :LISTA2"
        " LEFT JOIN IVAS I ON I.IVA_ID = A.ART_IVA_ID"
        " WHERE A.ID_EMPRESA = :EMPRESA AND A.ACTIVO = 'S' AND (P1.PRECO_MOEDA1 <> 0 OR P2.PRECO_MOEDA1 <> 0)"
        + FilterOf(choice, params) + " ORDER BY " + orders[choice.order];

    auto rows = std::make_unique<TMemoryDataSet>(PriceListFields());
    std::map<std::pair<int, int>, long double> taxes;  // many articles share the same two
    ForEachRow(sql, params, [&](const TRow &article) {
        const auto [tax, isNew] = taxes.try_emplace({article.Int("ART_ER_TXR_ID"), article.Int("ART_EV_TXR_ID")});
        // The tax is worked out from the first article with this pair of tax codes and reused for
        // the others. It is asked for on the side of VAT that the print shows: prices with VAT,
        // printed without it, give false.
        if (isNew)
            tax->second = GetArticleRecyclingTax(article.Int("ID_ARTIGO"), company.pricesIncludeVAT != choice.otherVAT);
        const long double vatFactor = 1 + article.Number("IVA_TAX") / 100;
        QVariantList values{article.Value("REFERENCIA"), article.Value("DESCRICAO")};
        for (const char *column : {"PRECO1", "PRECO2"}) {
            long double price = article.Number(column);
            // With VAT at 23 %, 12.30 becomes 10.00 or 10.00 becomes 12.30. The tax is added
            // afterwards, as it is already on the right side.
            if (choice.otherVAT)
                price = VarRound(company.pricesIncludeVAT ? price / vatFactor : price * vatFactor, company.maskPr);
            // A missing price stays empty; otherwise the tax alone would be printed as the price.
            for (const long double rate : {1.0L, company.exchangeRate})
                values << (article.IsNull(column) ? QVariant() : double((price + tax->second) * rate));
        }
        rows->AppendRow(values);
    });
    return rows;
}

TPlacedTable PriceListTable(const TPriceListChoice &choice)
{
    const TCompany &company = Company();
    // A company with one currency gets the first, whatever was chosen.
    const auto currencies = company.twoCurrencies ? choice.currencies : TPriceListChoice::First;
    const bool both = currencies == TPriceListChoice::Both;
    TPlacedTable table{
        .title = TitleOf(choice),
        .columns = {{"REFERENCIA", "Referência", 0, 26.7},
                    {"DESCRICAO", "Descrição", 27.5, 74.4 + (currencies == TPriceListChoice::First ? PriceWidth : 0)}}};
    const QList<int> lists = ListsOf(choice);
    for (int list = 0; list < lists.size(); ++list) {
        const auto [left, right] = PriceLeft[list];
        const QVariant name =
            ReadValue("SELECT PRECO_DESCRICAO FROM PRECARIO WHERE ID_PRECO = :LISTA", {{"LISTA", lists[list]}});
        table.headings << TPlacedHeading{name.toString(), left, right + PriceWidth - left,
                                         both ? Qt::AlignHCenter : Qt::AlignRight};
        // With both currencies the heading spans the pair, 40.8 mm wide; with one it is aligned
        // right, above the column that is there.
        if (currencies != TPriceListChoice::Second)
            table.columns << TPlacedColumn{PriceField(list, 0), "Preço " + company.symbol1, both ? left : right,
                                           PriceWidth};
        if (currencies != TPriceListChoice::First)
            table.columns << TPlacedColumn{PriceField(list, 1), "Preço " + company.symbol2, right, PriceWidth};
    }
    return table;
}
