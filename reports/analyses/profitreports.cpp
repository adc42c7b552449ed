#include "reports/analyses/analyses.h"

#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "reports/analyses/linecolumns.h"
#include "reports/listing/listingchoices.h"

// Over lines of LSTTOPART. The percentage is of the cost, so what has no cost is not listed.
static const QString Counted = "P.ID_ARTIGO + 0 > 0 AND P.VALOR IS NOT NULL";
static const QString Profit = "SUM(P.VALOR)";
static const QString Cost = "ROUND(SUM(P.VAL_PC), 6)";
static const QString Sales = "SUM(P.VALOR + P.VAL_PC)";
static const QString Percentage = Profit + " * 100 / NULLIF(" + Cost + ", 0)";

static TListingColumn PercentageColumn(const QString &source)
{
    return Col::Plain("Lucro %", "PERCLUCRO", source, 8).Formatted("#,##0.00%");
}

static TListingColumn CostColumn(const QString &source)
{
    return Col::Amount("Val.Custo", "VALORCUSTO", source).Formatted(Company().maskPr);
}

static TListing ByArticle(const TReportRequest &request)
{
    return {.title = "Lucro por Artigo",
            .subTitle = request.periodText,
            .table = "LUCRO",
            .from = QString("(SELECT P.ID_ARTIGO, %1 AS LUCRO, %2 AS CUSTO, %3 AS VENDAS, %4 AS PERC FROM LSTTOPART P"
                            " WHERE P.ID_EMPRESA = :EMPRESA AND P.DATA BETWEEN :DE AND :ATE AND %5 GROUP BY 1) G"
                            " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = G.ID_ARTIGO WHERE A.ACTIVO = 'S' AND G.CUSTO <> 0")
                        .arg(Profit, Cost, Sales, Percentage, Counted),
            .params = request.PeriodParams(),
            .columns = {Col::Plain("Referência", "REFERENCIA", "A.REFERENCIA"),
                        Col::Plain("Descrição", "DESCRICAO", "A.DESCRICAO", 30).Stretched(),
                        Col::Amount("Val.Lucro", "VALOR", "G.LUCRO"), PercentageColumn("G.PERC"),
                        Col::Amount("Val.Total", "VALTOT", "G.VENDAS"), CostColumn("G.CUSTO")},
            .order = {"REFERENCIA"},
            .shown = {"REFERENCIA", "DESCRICAO", "VALTOT", "VALORCUSTO", "VALOR", "PERCLUCRO"},
            .totals = {"VALTOT", "VALORCUSTO", "VALOR"},
            .landscape = false};
}

// Not a grouped statement, which would add up all the years before a condition on a client or a number applies.
static TListing ByDocument(const TReportRequest &)
{
    const auto ofLines = [](const QString &sum) {
        return "(SELECT " + sum + " FROM LSTTOPART P WHERE P.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND " + Counted + ")";
    };
    const auto salesman = [](const QString &column) {
        return "(SELECT S_." + column + " FROM VENDEDORES S_ WHERE S_.CODIGO_VENDEDOR = D.CODIGO_VENDEDOR)";
    };
    const auto project = [](const QString &column) { return ValueIn("PROJECTOS", column, "PRJ_ID", "D.PRJ_ID"); };
    return {
        .title = "Lucro por Documento",
        .table = "DOC_CAB_CLI",
        .from = "TIPOS_DOCUMENTO T JOIN DOC_CAB_CLI D ON D.ID_EMPRESA = T.ID_EMPRESA AND D.CODIGO_TIPO = T.CODIGO_TIPO"
                " WHERE T.ID_EMPRESA = :EMPRESA AND T.CONT = 'S' AND "
                + ofLines(Cost) + " <> 0",
        .params = {{"ANULADO", DocState::Cancelled}},
        .columns = {Col::Plain("Tipo de Documento", "DESCRICAO", "T.DESCRICAO", 16)
                        .Picking(Choices::CompanyTypes(
                            "CODIGO_TIPO IN (4, 9, 11) OR CONT = 'S' AND CODIGO_TIPO NOT IN (13, 14, 24, 89)")),
                    Col::DocNumber("Núm.Docum.", "NUMERO", "D.NUMERO"),
                    Col::Plain("Referência", "VOSSAREF", "D.VOSSAREF", 15),
                    Col::Plain("Dt.Registo", "DATA_REGISTO", "D.DATA_REGISTO", 14),
                    Col::Plain("Dt.Emissão", "DATA_EMISSAO", "D.DATA_EMISSAO", 10)
                        .Within(YearPeriod(ServerNow().date().year())),
                    Col::Plain("Dt.Vencim.", "DATA_VENCIMENTO", "D.DATA_VENCIMENTO", 10),
                    LineCol::State("DESCEST").Picking(Choices::States("CODIGO_ESTADO <> :ANULADO")),
                    Col::Plain("NIF", "CLIENTE_NIF", "D.CLIENTE_NIF", 15),
                    Col::Plain("Cliente", "CLIENTE_NOME", "D.CLIENTE_NOME", 30).Stretched(),
                    LineCol::ClientType(OfClient("TIPO")),
                    Col::Plain("Veículo", "VEICULO", "D.VEICULO"),
                    Col::Plain("Data/Hora Carga", "DATAHORA", "D.DATAHORA"),
                    Col::Plain("Cód. Vend.", "VENDCOD", salesman("CODIGO")),
                    Col::Plain("Vendedor", "VENDNOME", salesman("DESCRICAO"), 25).Picking(Choices::Salesmen()),
                    Col::Plain("Zona Vend.", "VENDZONA",
                               ValueIn("ZONAS", "DESCRICAO", "CODIGO_ZONA", salesman("CODIGO_ZONA")), 25)
                        .Picking(Choices::Zones()),
                    Col::Plain("Cód.Proj.", "PRJ_CODIGO", project("PRJ_CODIGO")).Picking(Choices::Projects()),
                    Col::Plain("Projeto", "PRJ_DESCR_ABREV", project("PRJ_DESCR_ABREV"), 25),
                    Col::Amount("Val.Docum.", "TOTDOC1", ofLines(Sales)),
                    Col::Amount("Val.Lucro", "VALORLUCRO", ofLines(Profit)),
                    PercentageColumn(ofLines(Percentage)),
                    CostColumn(ofLines(Cost)),
                    LineCol::Series(),
                    Col::Plain("Observações", "OBSERV", "D.OBSERV", 25),
                    LineCol::Situation("D.DCC_SIT_ID"),
                    Col::Key("CODIGO_DOCUMENTO", "D.CODIGO_DOCUMENTO")},
        .order = {"DESCRICAO", "NUMERO"},
        .shown = {"DESCRICAO", "NUMERO", "DATA_EMISSAO", "CLIENTE_NOME", "TOTDOC1", "VALORCUSTO", "VALORLUCRO",
                  "PERCLUCRO"},
        .totals = {"TOTDOC1", "VALORCUSTO", "VALORLUCRO"},
        .askFirst = true,
        .landscape = false};
}

TReportEntries ProfitReports()
{
    return {{{"LucroporArtigo1"}, ByArticle, AskPeriod}, {{"LucroporDocumento1"}, ByDocument}};
}
