/*
 * Lists profit and cost by article for a period, and by document. Value is profit plus cost, and
 * the percentage is profit over cost, computed by the same helper for both listings. ByArticle
 * sums the lines in a grouped derived table, whereas ByDocument computes each amount in a
 * subselect tied to the document's row. Both leave out what has no cost, but ByArticle tests the
 * summed cost and ByDocument looks for a single line that has one.
 */
#include "reports/analyses/analyses.h"

#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "reports/analyses/linecolumns.h"
#include "reports/listing/doccolumns.h"
#include "reports/listing/listingchoices.h"

// The percentage is of the cost, so what has no cost is not listed.
static QString Percentage(const QString &profit, const QString &cost)
{
    // A value of 100 with a cost of 80 gives 20 * 100 / 80 = 25. A cost of zero gives null instead
    // of a division error. The profit is not bracketed here, so a difference must arrive in
    // brackets, or the multiplication would take only its last term.
    return profit + " * 100 / NULLIF(" + cost + ", 0)";
}

static TListingColumn PercentageColumn(const QString &source)
{
    return Col::Plain("Lucro %", "PERCLUCRO", source, 8).Formatted("#,##0.00%");
}

static TListing ByArticle(const TReportRequest &request)
{
    // The cost is rounded before it is compared with zero, so a residue such as 0.0000004 does not
    // count as a cost. The conditions on A and G stand outside the derived table, after the sums
    // are made; an article without a card fails the one on ACTIVO despite the LEFT JOIN.
    return {
        .title = "Lucro por Artigo",
        .subTitle = request.periodText + " (só artigos ativos com preço de custo)",
        .table = "LUCRO",
        .from =
            "(SELECT L.ID_ARTIGO, SUM(" + SoldProfit() + ") AS LUCRO, ROUND(SUM(" + SoldCost() + "), 6) AS CUSTO FROM "
            + SaleLines + " WHERE " + IsSale()
            + " AND D.DATA_EMISSAO BETWEEN :DE AND :ATE AND L.ID_ARTIGO + 0 > 0 AND L.QUANTIDADE IS NOT NULL GROUP BY 1) G"
            + " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = G.ID_ARTIGO WHERE A.ACTIVO = 'S' AND G.CUSTO <> 0",
        .params = request.PeriodParams(),
        .columns = {Col::Plain("Referência", "REFERENCIA", "A.REFERENCIA"),
                    Col::Plain("Descrição", "DESCRICAO", "A.DESCRICAO", 30).Stretched(),
                    Col::Amount("Val.Lucro", "VALOR", "G.LUCRO"), PercentageColumn(Percentage("G.LUCRO", "G.CUSTO")),
                    Col::Amount("Val.Total", "VALTOT", "G.LUCRO + G.CUSTO"),
                    Col::Amount("Val.Custo", "VALORCUSTO", "G.CUSTO")},
        .order = {"REFERENCIA"},
        .shown = {"REFERENCIA", "DESCRICAO", "VALTOT", "VALORCUSTO", "VALOR", "PERCLUCRO"},
        .totals = {"VALTOT", "VALORCUSTO", "VALOR"},
        .landscape = false};
}

// Not a grouped statement, which would add up all the years before a condition on a client or a number applies.
static TListing ByDocument(const TReportRequest &)
{
    // One row for each article line of the current document D, with its value and cost. Lines
    // without an article are left out, so the document value shown here can be lower than the
    // document's own total.
    const QString lines = "(SELECT " + SoldValue() + " AS VALOR, " + SoldCost() + " AS CUSTO FROM DOC_DUMP_CLI L"
                          + " WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND L.ID_ARTIGO + 0 > 0)";
    // Sums over those rows without GROUP BY, which yields exactly one value per document, as a
    // column needs.
    const auto ofLines = [&lines](const QString &sum) { return "(SELECT " + sum + " FROM " + lines + ")"; };
    // Also a note that only corrects a price: it is known to have cost nothing.
    const QString hasCost =
        "EXISTS (SELECT 1 FROM DOC_DUMP_CLI L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO AND L.ID_ARTIGO + 0 > 0"
        " AND L.ULTIMO_PRECO_CUSTO1 <> 0 AND L.QUANTIDADE <> 0)";
    const QString cost = "ROUND(SUM(CUSTO), 6)";
    // The brackets are needed by Percentage, which multiplies this text by 100.
    const QString profit = "(SUM(VALOR) - " + cost + ")";
    // Gives null for a document without a salesman. The zone column uses the result as the key of
    // a further lookup.
    const auto salesman = [](const QString &column) {
        return "(SELECT S_." + column + " FROM VENDEDORES S_ WHERE S_.CODIGO_VENDEDOR = D.CODIGO_VENDEDOR)";
    };
    // One line with a cost is enough for hasCost; the document's other article lines still enter
    // its value and profit, even where their own cost is zero.
    return {.title = "Lucro por Documento",
            .subTitle = "Só documentos com preço de custo",
            .table = "DOC_CAB_CLI",
            .from = "DOC_CAB_CLI D WHERE " + IsSale() + " AND " + hasCost,
            .columns =
                {Col::Plain("Tipo de Documento", "DESCRICAO", CompanyTypeName(), 16)
                     .Picking(Choices::CompanyTypes("CODIGO_TIPO IN " + SaleTypes())),
                 DocCol::Number("Núm.Docum."),
                 SaleCol::Reference("Referência"),
                 SaleCol::Registered(),
                 DocCol::Issued().Within(YearPeriod(ServerNow().date().year())),
                 DocCol::Due("Dt.Vencim."),
                 Col::Plain("Estado", "DESCEST", StateName(), 15).Picking(Choices::States("CODIGO_ESTADO <> :ANULADO")),
                 SaleCol::TaxNumber(),
                 SaleCol::Client(30),
                 SaleCol::ClientType(),
                 Col::Plain("Veículo", "VEICULO", "D.VEICULO"),
                 Col::Plain("Data/Hora Carga", "DATAHORA", "D.DATAHORA"),
                 Col::Plain("Cód. Vend.", "VENDCOD", salesman("CODIGO")),
                 Col::Plain("Vendedor", "VENDNOME", salesman("DESCRICAO"), 25).Picking(Choices::Salesmen()),
                 Col::Plain("Zona Vend.", "VENDZONA",
                            ValueIn("ZONAS", "DESCRICAO", "CODIGO_ZONA", salesman("CODIGO_ZONA")), 25)
                     .Picking(Choices::Zones()),
                 DocCol::Project(),
                 Col::Amount("Val.Docum.", "TOTDOC1", ofLines("SUM(VALOR)")),
                 Col::Amount("Val.Lucro", "VALORLUCRO", ofLines(profit)),
                 PercentageColumn(ofLines(Percentage(profit, cost))),
                 Col::Amount("Val.Custo", "VALORCUSTO", ofLines(cost)),
                 SaleCol::Series(),
                 DocCol::Remarks(),
                 DocCol::Situation("D.DCC_SIT_ID"),
                 DocCol::Key()},
            .order = {"DESCRICAO", "NUMERO"},
            .shown = {"DESCRICAO", "NUMERO", "DATA_EMISSAO", "CLIENTE_NOME", "TOTDOC1", "VALORCUSTO", "VALORLUCRO",
                      "PERCLUCRO"},
            .totals = {"TOTDOC1", "VALORCUSTO", "VALORLUCRO"},
            .askFirst = true,
            .landscape = false};
}

TReportEntries ProfitReports()
{
    // Only the listing by article binds a period. The one by document limits its issue date column
    // to the current year instead.
    return {{{"LucroporArtigo1"}, ByArticle, AskPeriod}, {{"LucroporDocumento1"}, ByDocument}};
}
