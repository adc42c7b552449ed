/*
 * Describes three listings of articles as data: a title, an SQL source, columns, sorting and
 * totals. Each builder takes the request and returns a TListing, and ArticleListings ties the
 * builders to the keys that call them up. Names in order, shown and totals refer to the second
 * argument of a column such as Plain or Quantity, so a column renamed in one place must be renamed
 * in the others. The sources leave :EMPRESA to be bound by whoever runs the listing.
 */
#include "reports/documents/articlelistings.h"

#include "documents/amounts.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/values/rounding.h"
#include "platform/text/mask.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"
#include "reports/stock/stocklistings.h"

using namespace Col;
using namespace ArticleCol;

// Two listings set these columns among their own as one entry. The codes are read from A, so a
// source that uses them has to give ARTIGOS that alias; the names come by lookup, without a join.
static TListingColumns UnitAndPlace()
{
    return {Plain("Unidade", "UNIDADE", ValueIn("UNIDADES", "UNIDADE", "ID_UNIDADE", "A.CODIGO_UNIDADE"), 10)
                .Picking(Choices::Units()),
            Plain("Armazém", "ARMAZEM", ValueIn("ARMAZENS", "DESCRICAO", "CODIGO_ARMAZEM", "A.CODIGO_ARMAZEM"), 20)
                .Picking(Choices::Warehouses()),
            Plain("Localização", "LOCALIZACAO",
                  ValueIn("LOCALIZACOES", "DESCRICAO", "CODIGO_LOCALIZACAO", "A.CODIGO_LOCALIZACAO"), 20)
                .Picking(Choices::Locations())};
}

static TListing MapaStockArmazemLocalizacao(const TReportRequest &)
{
    // The test on A.MOVIMENTA_STOCK also drops rows for which the join finds no article, since a
    // comparison with NULL is not true. StockByPlace has to supply the alias S and end where a
    // join may follow.
    return {.title = "Stock por Armazém / Localização",
            .table = "STOCK_LOCAL",
            .from = StockByPlace() + " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = S.ID_ARTIGO"
                    + " WHERE S.ID_EMPRESA = :EMPRESA AND A.MOVIMENTA_STOCK = 'S'",
            .columns = {Plain("Armazém", "ARMAZEM", "S.ARMAZEM", 25).Picking(Choices::Warehouses()),
                        Plain("Localização", "LOCALIZACAO", "S.LOCALIZACAO", 25).Picking(Choices::Locations()),
                        Plain("Referência", "REFERENCIA", "S.REFERENCIA"), OtherReferences(),
                        Plain("Descrição", "DESCRICAO", "S.DESCRICAO", 25).Stretched(),
                        Plain("Descrição lote", "DESCRICAO_LOTE", "S.DESCRICAO_LOTE", 25).Stretched(),
                        Quantity("Stock lote", "QTD_LOTE", "S.QTD_LOTE"),
                        Quantity("Stock total", "STOCK_EXISTENTE", "S.STOCK_EXISTENTE"), Family(25)},
            .order = {"ARMAZEM", "LOCALIZACAO", "REFERENCIA"},
            .groups = 2,
            .shown = {"ARMAZEM", "LOCALIZACAO", "REFERENCIA", "DESCRICAO", "DESCRICAO_LOTE", "QTD_LOTE",
                      "STOCK_EXISTENTE", "FAMILDESCR"},
            .totals = {"QTD_LOTE", "STOCK_EXISTENTE"},
            .askFirst = true,
            .intervals = false};
}

static TListing MapaPorDistribuirLotes(const TReportRequest &)
{
    // UndistributedStock is both the filter and the column SUMDIFQTD, so the figure shown is the
    // one tested. Change the two together.
    return {.title = "Produtos com quantidade por distribuir por lotes",
            .table = "ARTIGOS",
            .from = "ARTIGOS A WHERE A.ID_EMPRESA = :EMPRESA AND A.ACTIVO = 'S' AND A.LOTE = 'S' AND "
                    + UndistributedStock() + " > 0",
            .columns = {Plain("Referência", "REFERENCIA", "A.REFERENCIA"), OtherReferences(),
                        Plain("Descrição", "DESCRICAO", "A.DESCRICAO", 25).Stretched(),
                        Plain("Stock exist.", "STOCK_EXISTENTE", "A.STOCK_EXISTENTE", 9).Formatted(QuantityMask),
                        Plain("Por distrib.", "SUMDIFQTD", UndistributedStock(), 9).Formatted(QuantityMask),
                        UnitAndPlace(), Family(), Key("ID_ARTIGO", "A.ID_ARTIGO")},
            .order = {"REFERENCIA"},
            .shown = {"REFERENCIA", "DESCRICAO", "STOCK_EXISTENTE", "SUMDIFQTD", "UNIDADE", "ARMAZEM", "LOCALIZACAO",
                      "FAMILDESCR"},
            .intervals = false};
}

// All articles less those of the lines since :DE. Asked article by article, the engine would read the lines of all
// years.
static QString UnmovedArticles()
{
    // An article yields one row with 0, plus a row with 1 for each of its lines since :DE. Article
    // 7 with two such lines has 0, 1, 1, so its maximum is 1 and it goes; article 8 with its
    // single 0 stays. A line of an inactive article brings 1s alone and goes as well. The plan
    // names its indexes, so the statement fails if DOC_CAB_CLI_IDX2 or DOC_DUMP_CLI_IDX2 is
    // missing.
    return "(SELECT ID FROM (SELECT ID_ARTIGO AS ID, 0 AS MOVIDO FROM ARTIGOS"
           " WHERE ID_EMPRESA = :EMPRESA AND ACTIVO = 'S' AND MOVIMENTA_STOCK = 'S'"
           " UNION ALL SELECT L.ID_ARTIGO, 1 FROM DOC_CAB_CLI D"
           " LEFT JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
           " WHERE D.ID_EMPRESA = :EMPRESA AND D.CODIGO_TIPO IN "
           + TypesWhere("CODIGO_TIPO NOT IN " + SQLList(ClientType::Receipts))
           + " AND D.DATA_EMISSAO >= :DE AND D.CODIGO_ESTADO <> :ANULADO AND L.MOVIMENTA_STOCK = 'S'"
           + " PLAN JOIN (D INDEX (DOC_CAB_CLI_IDX2), L INDEX (DOC_DUMP_CLI_IDX2)))"
           + " GROUP BY ID HAVING MAX(MOVIDO) = 0) N LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = N.ID";
}

static TListing ArticlesWithoutMovement(const TReportRequest &request)
{
    const QString priceMask = Company().maskPr;
    // Rounded to the decimals of the price mask before it is multiplied. With a mask of two
    // decimals, a cost of 1.236 and 10 in stock give 1.24 and 12.40, so the value agrees with the
    // cost printed beside it; unrounded it would be 12.36.
    const QString cost = "ROUND(A.ULTIMO_PRECO_CUSTO1, " + QString::number(MaskDecimals(priceMask)) + ")";
    // Taken from the article, as the outer source has no document header from which to read the
    // supplier.
    const QString supplier = "A.CODIGO_FORNECEDOR";
    return {.title = "Artigos não movimentados",
            .subTitle = request.periodText,
            .table = "NAO_MOVIMENTADOS",
            .from = UnmovedArticles(),
            .params = request.PeriodParams(),
            .columns = {Plain("Referênc.Interna", "REFERENCIA", "A.REFERENCIA"), OtherReferences(),
                        Plain("Número", "CODIGO_ARTIGO", "A.CODIGO_ARTIGO"),
                        Plain("Descrição Abreviada", "DESCRICAO_ABREVIADA", "A.DESCRICAO_ABREVIADA", 25).Stretched(),
                        Plain("Descrição", "DESCRICAO", "A.DESCRICAO", 25),
                        Quantity("Stock Exist.", "STOCK_EXISTENTE", "A.STOCK_EXISTENTE"),
                        Plain("Ult.Preço Custo", "ULTIMO_PRECO_CUSTO1", cost, 12).Formatted(priceMask),
                        Amount("Valor do Stock", "ValorStock", cost + " * A.STOCK_EXISTENTE").Formatted(priceMask),
                        UnitAndPlace(), Family(),
                        Plain("Fornecedor", "NOME", OfSupplier("NOME", supplier), 20).Picking(Choices::Suppliers()),
                        Plain("Tx.IVA", "IVA_DEFEITO", ValueIn("IVAS", "IVA_TAX", "IVA_ID", "A.ART_IVA_ID"), 5)
                            .Formatted(RateMask),
                        Plain("NIF", "CONTRIBUINTE", OfSupplier("CONTRIBUINTE", supplier), 15),
                        PurchaseCol::SupplierType(supplier)},
            .order = {"REFERENCIA"},
            .shown = {"REFERENCIA", "DESCRICAO_ABREVIADA", "STOCK_EXISTENTE", "ULTIMO_PRECO_CUSTO1", "ValorStock"},
            .totals = {"STOCK_EXISTENTE", "ValorStock"},
            .landscape = false};
}

TReportEntries ArticleListings()
{
    // A function instead of a date: the year is that of the day passed at the call, not of the day
    // on which the table was built.
    const auto newYear = [](const QDate &today) { return YearPeriod(today.year()).from; };
    return {{{"StockporArmazmLocalizao1"}, MapaStockArmazemLocalizacao},
            {{"PordistribuiremLotes1"}, MapaPorDistribuirLotes},
            {{"Artigosnomovimentados1"}, ArticlesWithoutMovement, AskDate("Desde:", newYear)}};
}
