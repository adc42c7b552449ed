/*
 * Defines the listings of article movements and of recycling taxes as SQL texts with their
 * columns. TMovingSide holds what differs between the documents of clients and those of suppliers,
 * so that one query text serves both and a UNION ALL joins them. MovedSums feeds the summaries by
 * article, supplier and day; DocumentLines feeds the two listings of single lines. The request's
 * party steers both: 0 means all articles, another number one article, and this changes the join
 * order and what the sums are grouped by. Specific listings start from a general one and add their
 * columns, order and titles.
 */
#include "reports/movements/movements.h"

#include "documents/chargedreturns.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/forms/glyphs.h"
#include "masterdata/articles/article.h"
#include "purchases/costprices.h"
#include "reports/charts/chartpage.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"

#include <QLabel>

namespace {

// The documents D of clients or of suppliers, with their types T and lines L.
struct TMovingSide
{
    QString docs;
    QString lines;
    QString typesOf;  // the company whose names the types bear
    QString types;    // those whose lines are goods
    // An SQL condition for the direction. Where it holds, a line counts as an entry, otherwise as
    // an exit; quantities themselves are not signed by the table's own sign.
    QString comesIn;
    // Multiplies a line's SUB_TOTAL1 to give its net value. It is made by discounting "1", so it
    // can be used as a plain factor.
    QString discountFactor;
    QString counts = "L.MOVIMENTA_STOCK = 'S'";  // with the line's value

    // From the types to their documents to the lines; for one article the other way round.
    QString From(int article) const
    {
        // Firebird keeps the order of tables in a LEFT JOIN, which is what fixes the path here.
        // The conditions on the joined tables in the WHERE below still drop rows that found no
        // partner, so no half-empty rows come out.
        const QString tables = article == 0
                                   ? "TIPOS_DOCUMENTO T JOIN %1 D ON D.CODIGO_TIPO = T.CODIGO_TIPO"
                                     " AND D.ID_EMPRESA = :EMPRESA"
                                     " LEFT JOIN %2 L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                                   : "%2 L LEFT JOIN %1 D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
                                     " LEFT JOIN TIPOS_DOCUMENTO T ON T.CODIGO_TIPO = D.CODIGO_TIPO AND T.ID_EMPRESA = "
                                         + typesOf;
        // The WHERE stays open at its end, so a caller may append " AND ...". The "+ 0" keeps the
        // index on ID_ARTIGO out of use when all articles are wanted, and the comparison also
        // drops lines without an article. The text needs :ANULADO, and :ARTIGO for one article.
        return tables.arg(docs, lines) + " WHERE T.ID_EMPRESA = " + typesOf + " AND T.CODIGO_TIPO " + types
               + " AND D.CODIGO_ESTADO <> :ANULADO AND L.QUANTIDADE <> 0 AND "
               + (article == 0 ? "L.ID_ARTIGO + 0 > 0" : "L.ID_ARTIGO = :ARTIGO");
    }
};

// The values fill TMovingSide by position, so they must follow the order of its fields. The last
// field is left out and keeps its default: only lines that moved stock count in the sums.
TMovingSide Sales()
{
    using namespace ClientType;
    return {"DOC_CAB_CLI",  "DOC_DUMP_CLI",
            ":EMPRESA",     "NOT IN " + SQLList({Receipt, CashVATRectification, Compensation, OldReceipt}),
            SaleBringsIn(), Discounted("1")};
}

// The lines may come from a subselect instead of the table. From writes the alias L right after
// this text, so a subselect must be in brackets and bear no alias of its own. The type names are
// those of company -1, and GivesCost replaces the default condition for the sums.
TMovingSide Purchases(const QString &lines = "DOC_DUMP_FORN")
{
    using namespace SupplierType;
    return {"DOC_CAB_FORN",          lines,      "-1", "<> " + QString::number(Payment), PurchaseBringsIn(),
            DiscountedPurchase("1"), GivesCost()};
}

// ---- Sums

// A line tells by itself whether it moved stock, whatever has become of its type's settings.
QString MovedSums(int article)
{
    // Gives one side's sums for each key. The side fills its own four columns and puts zeros in
    // the other side's four, so that the two can be stacked by the UNION ALL.
    const auto sums = [article](const TMovingSide &side, const QString &columns) {
        const QString value = "L.SUB_TOTAL1 * " + side.discountFactor;
        // A purchase line can pass the side's condition without having moved stock. It then adds
        // its value but a quantity of 0.
        const QString quantity = "IIF(L.MOVIMENTA_STOCK = 'S', L.QUANTIDADE, 0)";
        // The order is quantity in, quantity out, value in, value out. A line of 3 units worth 30
        // that comes in gives 3, 0, 30, 0.
        const QString four =
            QString("SUM(IIF(%1, %2, 0)), SUM(IIF(%1, 0, %2)), SUM(IIF(%1, %3, 0)), SUM(IIF(%1, 0, %3))")
                .arg(side.comesIn, quantity, value);
        // The key is the article, or the day when a single article is asked for. GROUP BY 1 refers
        // to it by position, so it must stay the first column.
        return QString("SELECT %1, ").arg(article == 0 ? "L.ID_ARTIGO" : "D.DATA_EMISSAO") + columns.arg(four)
               + " FROM " + side.From(article) + " AND " + side.counts
               + " AND D.DATA_EMISSAO BETWEEN :DE AND :ATE GROUP BY 1";
    };
    // An article both sold and bought has a row from each side; the outer GROUP BY makes them one.
    // The names after U must match the order of the columns above: key, four of sales, four of
    // purchases.
    return "(SELECT CHAVE, SUM(QVE) AS QTDV_ENT, SUM(QVS) AS QTDV_SAI, SUM(VVE) AS VALV_ENT, SUM(VVS) AS VALV_SAI,"
           " SUM(QCE) AS QTDC_ENT, SUM(QCS) AS QTDC_SAI, SUM(VCE) AS VALC_ENT, SUM(VCS) AS VALC_SAI FROM ("
           + sums(Sales(), "%1, 0, 0, 0, 0") + " UNION ALL " + sums(Purchases(ChargedPurchaseLines()), "0, 0, 0, 0, %1")
           + ") U (CHAVE, QVE, QVS, VVE, VVS, QCE, QCS, VCE, VCS) GROUP BY 1) M";
}

constexpr char WhatSalesAre[] = " (as vendas incluem guias, documentos internos e composições)";

// The subject is the column or columns that say what a row is about. The callers put them in front
// of the shown fields and set the order, which is left empty here.
TListing Summary(const TReportRequest &request, const TListingColumns &subject)
{
    const auto quantity = [](const char *caption, const char *field, const char *source = "") {
        return Col::Quantity(caption, field, source, 8);
    };
    const auto value = [](const char *caption, const char *field, const char *source = "") {
        return Col::Amount(caption, field, source, 8);
    };
    // With 5 out and 1 in by sales, 20 in and 2 out by purchases, QTDV_DIF is 4, QTDC_DIF 18 and
    // QTDMOV 18 - 4 = 14. VALSLD goes the other way, sales less purchases. By day the key M.CHAVE
    // is a date, so the article's card is joined through :ARTIGO. Inactive articles are left out
    // only when all are listed; one asked for by itself still shows its days.
    return {.title = "Movimentação de artigos",
            .subTitle = request.periodText + WhatSalesAre,
            .table = "MOVIMENTOS_ARTIGOS",
            .from = MovedSums(request.party)
                    + " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = " + (request.party == 0 ? "M.CHAVE" : ":ARTIGO")
                    + " LEFT JOIN UNIDADES N ON N.ID_UNIDADE = A.CODIGO_UNIDADE"
                    + " LEFT JOIN FORNECEDORES F ON F.CODIGO_FORNECEDOR = A.CODIGO_FORNECEDOR"
                    + (request.party == 0 ? " WHERE A.ACTIVO = 'S'" : ""),
            .params = {{"DE", request.period.from}, {"ATE", request.period.to}, {"ARTIGO", request.party}},
            .columns = {subject, quantity("Entradas Vendas", "QTDV_ENT"), quantity("Saídas Vendas", "QTDV_SAI"),
                        quantity("Vendas", "QTDV_DIF", "QTDV_SAI - QTDV_ENT"), quantity("Entradas Compras", "QTDC_ENT"),
                        quantity("Saídas Compras", "QTDC_SAI"), quantity("Compras", "QTDC_DIF", "QTDC_ENT - QTDC_SAI"),
                        Col::Plain("Unidade", "UNIDADE", "N.UNIDADE", 5).Picking(Choices::Units()),
                        value("Val.entr.Vendas", "VALV_ENT"), value("Val.said.Vendas", "VALV_SAI"),
                        value("Val.Vendas", "VALV_DIF", "VALV_SAI - VALV_ENT"), value("Val.entr.Compras", "VALC_ENT"),
                        value("Val.said.Compras", "VALC_SAI"), value("Val.Compras", "VALC_DIF", "VALC_ENT - VALC_SAI"),
                        quantity("Moviment.", "QTDMOV", "(QTDC_ENT - QTDC_SAI) - (QTDV_SAI - QTDV_ENT)"),
                        value("Saldo Val.", "VALSLD", "(VALV_SAI - VALV_ENT) - (VALC_ENT - VALC_SAI)"),
                        Col::Plain("Composto", "COMPOSTO", "A.COMPOSTO", 3).Formatted(YesNoWords)},
            .shown = {"QTDV_DIF", "QTDC_DIF", "QTDMOV", "UNIDADE", "VALV_DIF", "VALC_DIF", "VALSLD"},
            .totals = {"QTDV_DIF", "QTDC_DIF", "QTDMOV", "VALV_DIF", "VALC_DIF", "VALSLD"}};
}

TListing ByArticle(const TReportRequest &request)
{
    TListing listing = Summary(request, {Col::Plain("Referênc.Interna", "REFERENCIA", "A.REFERENCIA", 15),
                                         Col::Plain("Ref.Cód.Barras", "REFERENCIA_COD_BARRAS", {}, 15),
                                         Col::Plain("Referênc.Fornec.", "REFERENCIA_FORNECEDOR", {}, 15),
                                         Col::Plain("Descrição", "DESCRICAO", "A.DESCRICAO", 25).Stretched()});
    listing.order = {"DESCRICAO"};
    // The subject's fields go before those of Summary, so the figures stay to the right of the
    // article.
    listing.shown = QStringList{"REFERENCIA", "DESCRICAO", "COMPOSTO"} + listing.shown;
    return listing;
}

// The supplier is that of the article's card.
TListing BySupplier(const TReportRequest &request)
{
    // The joins of Summary already reach the supplier, so only columns are added here. An article
    // without a supplier keeps its row, with these columns null.
    TListing listing = ByArticle(request);
    listing.title += " por fornecedor";
    listing.columns.Add({Col::Plain("Fornecedor", "NOME", "F.NOME", 25).Stretched(),
                         Col::Plain("NIF", "CONTRIBUINTE", "F.CONTRIBUINTE", 15),
                         Col::Plain("Tipo de Fornec.", "TIPO", "F.TIPO", 15).Picking(Choices::SupplierTypes())});
    // The order becomes supplier, then description, which keeps each supplier's articles together.
    listing.order.prepend("NOME");
    listing.shown.prepend("NOME");
    return listing;
}

void MovementChartClick(TGrlEdicao &list)
{
    // Days and both series are read from the same rows, so the values at one position belong to
    // the same day. The three fields must remain columns of ByDay.
    TDataSet &days = *list.QueryEdicao;
    PreviewChart({.title = list.windowTitle(),
                  .subTitle = list.lb2Cab->text(),
                  .chart = {.kind = TChart::Lines,
                            .days = ColumnDays(days, "DATA_EMISSAO"),
                            .series = {{"Compras", ColumnValues(days, "QTDC_DIF"), Qt::red},
                                       {"Vendas", ColumnValues(days, "QTDV_DIF"), Qt::darkGreen}},
                            .mask = QuantityMask}});
}

TListing ByDay(const TReportRequest &request)
{
    // An article that cannot be loaded gives an empty card, so the listing still opens, without
    // reference or description in its titles.
    const TArticle article = LoadArticle(request.party).value_or(TArticle());
    // M.CHAVE is a date only if the party is not 0; this listing therefore needs an article.
    TListing listing = Summary(request, Col::Plain("Data", "DATA_EMISSAO", "M.CHAVE", 10));
    listing.title += ": " + article.reference;
    listing.subTitle = request.periodText + " : " + article.description + WhatSalesAre;
    listing.order = {"DATA_EMISSAO"};
    listing.shown.prepend("DATA_EMISSAO");
    listing.equip = [](TGrlEdicao &list) {
        // The handler keeps a reference to the list, not a copy, so it must not run once the list
        // is gone.
        list.SetAuxButton({1, "Gráfico", [&list] { MovementChartClick(list); }, ResGlyph("chart-line")});
    };
    return listing;
}

// ---- Lines

const char *const SupplierTypeName =
    "TRIM(T.DESCRICAO || IIF(T.DESCRICAO CONTAINING 'Fornecedor', '', ' de Fornecedor'))";

QString DocumentLines(int article)
{
    // Unlike the sums, this does not add the side's counts condition: lines that moved no stock
    // are listed too, with a QTDMOV of 0.
    const auto lines = [article](const TMovingSide &side, const QString &ownColumns, const QString &decimals) {
        const QString net = "L.SUB_TOTAL1 * " + side.discountFactor;
        // The discount is the difference of two rounded amounts: 100.00 before and a factor of 0.9
        // give 100.00 - 90.00 = 10.00. The last column is signed, so 3 units going out give -3.
        // The four own columns must come as type, NIF, name and cost, in step with the names after
        // M.
        return QString(
                   "SELECT %1, D.NUMERO, D.DATA_REGISTO, D.DATA_EMISSAO, L.ID_ARTIGO, L.QUANTIDADE, L.PRECO1,"
                   " ROUND(L.SUB_TOTAL1, %3) - ROUND(%2, %3), %2, L.MOVIMENTA_STOCK,"
                   " IIF(L.MOVIMENTA_STOCK = 'S', IIF(%4, L.QUANTIDADE, -L.QUANTIDADE), 0) FROM ")
                   .arg(ownColumns, net, decimals, side.comesIn)
               + side.From(article);
    };
    // Until version 66 the lines of sales were not rounded to cents. Those of purchases keep no cost.
    return "("
           + lines(Sales(), "T.DESCRICAO, D.CLIENTE_NIF, D.CLIENTE_NOME, L.ULTIMO_PRECO_CUSTO1",
                   "IIF(D.DCC_APP_VER > 66, 2, 6)")
           + " UNION ALL "
           + lines(Purchases(),
                   QStringList{SupplierTypeName, OfSupplier("CONTRIBUINTE"), OfSupplier("NOME"),
                               ValueIn("ARTIGOS", "ULTIMO_PRECO_CUSTO1", "ID_ARTIGO", "L.ID_ARTIGO")}
                       .join(", "),
                   "2")
           + ") M (TIPO, CLIENTE_NIF, CLIENTE_NOME, CUSTO, NUMERO, DATA_REGISTO, DATA_EMISSAO, ARTIGO, QUANTIDADE,"
           + " PU_S_IVA1, VT_DESC1, VT_S_IVA1, MOVSTK, QTDMOV)";
}

QString LineTypeChoices()
{
    using namespace SupplierType;
    const QString types = " FROM TIPOS_DOCUMENTO T WHERE T.CODIGO_TIPO ";
    // Code and text are the same because the condition compares the type's name, which is what the
    // rows hold, and not its number. For suppliers the name must come from the same
    // SupplierTypeName as in DocumentLines, or a picked text would match no row. Its suffix also
    // tells a supplier's type from a client's of the same name. UNION removes repeated names, and
    // ORDER BY 2 sorts both parts together.
    return "SELECT T.DESCRICAO AS COD, T.DESCRICAO AS DESCR" + types + "NOT IN "
           + SQLList({ClientType::Receipt, InternalIn, InternalOut}) + " AND (T.CODIGO_TIPO < "
           + QString::number(ClientType::CashVATRectification)
           + " OR T.CODIGO_TIPO = " + QString::number(ConsignmentGuide) + ") AND T.ID_EMPRESA = :EMPRESA"
           + QString(" UNION SELECT %1, %1").arg(SupplierTypeName) + types + "IN "
           + SQLList({Invoice, CashPurchase, DebitNote, CreditNote, DeliveryGuide, ReturnNote, InternalIn, InternalOut,
                      ConsignmentGuide})
           + " AND T.ID_EMPRESA = -1 ORDER BY 2";
}

TListing Lines(const TReportRequest &request)
{
    const QString &amountMask = Company().mask1;
    // The dates are a condition on DATA_EMISSAO that opens with the server's current year, so no
    // period parameters are needed. MAXVALUE splits the signed quantity: -3 gives QTDIN 0 and
    // QTDOUT 3, while 5 gives 5 and 0. QUANTIDADE is not offered as a total, since it bears no
    // direction. The callers set the title.
    return {.table = "LINHAS_ARTIGOS",
            .from = DocumentLines(request.party),
            .params = {{"ARTIGO", request.party}},
            .columns = {Col::Plain("Tipo Docum.", "DESCRICAO", "M.TIPO", 20).Stretched().Picking(LineTypeChoices()),
                        Col::DocNumber("Número", "NUMERO"), Col::Plain("Dt.Registo", "DATA_REGISTO", {}, 14),
                        Col::Plain("Dt.Emissão", "DATA_EMISSAO", {}, 10).Within(YearPeriod(ServerNow().date().year())),
                        Col::Plain("NIF", "CLIENTE_NIF", {}, 15),
                        Col::Plain("Entidade", "CLIENTE_NOME", {}, 20).Stretched(),
                        Col::Plain("Quantidade", "QUANTIDADE", {}, 8).Formatted(QuantityMask),
                        Col::Plain("Pr.Un.s/IVA", "PU_S_IVA1", {}, 12).Formatted(amountMask),
                        Col::Plain("Total Desc.", "VT_DESC1", {}, 12).Formatted(amountMask),
                        Col::Plain("Total s/IVA", "VT_S_IVA1", {}, 12).Formatted(amountMask),
                        Col::Plain("Mov.Stk", "MOVSTK", {}, 1).Formatted(YesNoWords),
                        Col::Quantity("Entrada", "QTDIN", "MAXVALUE(QTDMOV, 0)", 8),
                        Col::Quantity("Saida", "QTDOUT", "MAXVALUE(0 - QTDMOV, 0)", 8),
                        Col::Quantity("Moviment.", "QTDMOV", {}, 8),
                        Col::Plain("Preço custo", "ULTIMO_PRECO_CUSTO1", "M.CUSTO", 12).Formatted(Company().maskPr)},
            .order = {"DATA_EMISSAO", "DESCRICAO", "NUMERO"},
            .groups = 1,
            .shown = {"DATA_EMISSAO", "DESCRICAO", "NUMERO", "CLIENTE_NIF", "QUANTIDADE", "MOVSTK", "QTDIN", "QTDOUT",
                      "QTDMOV"},
            .totals = {"QTDIN", "QTDOUT", "QTDMOV"},
            .askFirst = true};
}

TListing LinesOfArticle(const TReportRequest &request)
{
    const TArticle article = LoadArticle(request.party).value_or(TArticle());
    TListing listing = Lines(request);
    listing.title = "Documentos onde consta o artigo";
    listing.subTitle = article.reference + " - " + article.description;
    return listing;
}

TListing LinesOfAll(const TReportRequest &request)
{
    TListing listing = Lines(request);
    listing.title = "Movimentação detalhada de artigos";
    // A join can simply be appended because the conditions of DocumentLines are inside its
    // brackets.
    listing.from += " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = M.ARTIGO";
    // The new list is built in full, with the old columns flattened into its middle, before it
    // replaces them.
    listing.columns = {Col::Plain("Referência", "REFERENCIA", {}, 15),
                       Col::Plain("Descrição", "ARTDESCR", "A.DESCRICAO", 25).Stretched(), listing.columns,
                       Col::Plain("Referênc.Fornec.", "REFERENCIA_FORNECEDOR", {}, 15),
                       Col::Plain("Refer.Cód.Barras", "REFERENCIA_COD_BARRAS", {}, 15)};
    const QStringList article{"REFERENCIA", "ARTDESCR"};
    listing.order = article + listing.order;
    // Must equal the number of fields put in front of the order: here REFERENCIA and ARTDESCR, so
    // 2.
    listing.groups = int(article.size());
    listing.shown = article + listing.shown;
    return listing;
}

// ---- Recycling taxes

TListing RecyclingTaxes(const TReportRequest &request)
{
    // Sales are summed by tax before the tax's card is joined, so a tax without a card keeps its
    // sums. The value comes from the lines sold, not from TXR_VALOR_UNIT times the quantity, and
    // the two may differ if the unit value has changed. Documents without lines and lines without
    // a tax fall out at DD_TXR_ID > 0.
    return {
        .title = "Taxas de reciclagem das vendas",
        .subTitle = request.periodText,
        .table = "TAXAS_VENDIDAS",
        .from =
            "(SELECT L.DD_TXR_ID, SUM(" + SoldQuantity() + ") AS QTREAL, SUM(" + SignedSale("L.SUB_TOTAL1")
            + ") AS VALREAL FROM DOC_CAB_CLI D LEFT JOIN DOC_DUMP_CLI L ON L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
            + " WHERE D.ID_EMPRESA = :EMPRESA AND D.DATA_EMISSAO BETWEEN :DE AND :ATE AND D.CODIGO_TIPO IN "
            + SQLList(ClientType::Invoicing)
            + " AND D.CODIGO_ESTADO <> :ANULADO AND L.DD_TXR_ID > 0 GROUP BY 1) S LEFT JOIN TAXAS_RECICL X ON X.TXR_ID = S.DD_TXR_ID"
            + " LEFT JOIN DESCRICOES K ON K.DES_TIPO = 'TTXR' AND K.DES_CODIGO = X.TXR_TTXR_ID",
        .params = request.PeriodParams(),
        .columns = {Col::Hidden("TXR_ID"),
                    Col::Plain("Tipo", "DES_DESCR", {}, 10).Picking(Choices::RecyclingTaxTypes()),
                    Col::Plain("Código", "TXR_CODIGO"), Col::Plain("Descrição", "TXR_DESCR").Stretched(),
                    Col::Plain("Val.Unit.", "TXR_VALOR_UNIT", {}, 12).Formatted(Company().mask1),
                    Col::Quantity("Quantidade", "QTREAL"), Col::Amount("Valor", "VALREAL")},
        .order = {"DES_DESCR", "TXR_CODIGO"},
        .groups = 1,
        .totals = {"QTREAL", "VALREAL"},
        .landscape = false};
}

TPeriod MonthSoFar(const QDate &today)
{
    return {MonthOf(today).from, today};
}

TPeriod LastQuarter(const QDate &today)
{
    // The minus applies before the remainder, which in C++ is then 0, -1 or -2, the months back to
    // the quarter's first. In May, -4 % 3 = -1 leads to 1 April, and the result is 1 January to 31
    // March. In January it is 0, and the result is October to December of the year before.
    const QDate thisQuarter = MonthOf(today).from.addMonths(-(today.month() - 1) % 3);
    return {thisQuarter.addMonths(-3), thisQuarter.addDays(-1)};
}

}  // namespace

TReportEntries MovementReports()
{
    // The periods are passed as functions of the day, not as fixed dates. The two listings of
    // lines ask for no period here because Lines brings its own condition on the date.
    return {{{"Movimentao1"}, ByArticle, AskPeriodFrom(MonthSoFar)},
            {{"MovimentaoporFornecedor1"}, BySupplier, AskPeriodFrom(MonthSoFar)},
            {{"MovimentaoArt"}, ByDay, AskPeriodFrom(MonthSoFar)},
            {{"DocumentosArt"}, LinesOfArticle},
            {{"MovimentaoDet"}, LinesOfAll},
            {{"RelTaxasReciclagem"}, RecyclingTaxes, AskPeriodFrom(LastQuarter)}};
}
