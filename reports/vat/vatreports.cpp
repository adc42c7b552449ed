/*
 * Describes the VAT listings of sales and purchases, and of sales by type of article. Each one
 * wraps a view of the VAT rows for the period as V, groups it and sums its amounts through Sum.
 * When a list opens, its equip step adds what the numbers cannot show: a chart button for the two
 * lists by rate, and a warning about VAT that the listing lacks. Such a warning goes under the
 * title as well as into a message, so that print and chart carry it too.
 */
#include "reports/vat/vatreports.h"

#include "documents/rectification.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "frame/values/rounding.h"
#include "frame/values/text.h"
#include "platform/text/mask.h"
#include "purchases/supplierdoc.h"
#include "reports/charts/chartpage.h"
#include "reports/listing/listingchoices.h"
#include "reports/vat/vatrows.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"

#include <QLabel>

// Needs a FROM that calls its source V and ends in GROUP BY. Rounding to six decimals takes off
// the tail that floating sums may leave: 0.1 + 0.2 - 0.3 becomes 0 again.
static TListingColumn Sum(const QString &caption, const QString &field, const QString &column)
{
    return Col::Amount(caption, field, "ROUND(SUM(V." + column + "), 6)");
}

static TListingColumn ArticleType()
{
    return Col::Plain("Tipo de artigo", "PRODTYPEDESCR", "V.TP_ART_DESCR", 10).Picking(Choices::ArticleTypes());
}

// A slice for each row that the list shows.
static auto ChartButton(const QString &measure)
{
    // The list must have the fields LEGENDA and VALOR. The chart is made at the click, so it
    // follows the rows and the heading as they are then, with notes that were added after the
    // button. The measure is copied, as the inner function outlives this call.
    return [measure](TGrlEdicao &list) {
        const auto preview = [&list, measure] {
            TChart chart = AmountsChart(TChart::Pie, *list.QueryEdicao, "LEGENDA", "VALOR");
            chart.title = measure;
            PreviewChart({list.windowTitle(), list.lb2Cab->text(), chart});
        };
        list.SetAuxButton({1, "Gráfico", preview});
    };
}

// Under the title, which the print and the chart repeat: whoever reads those has seen no message.
static void NoteUnderTitle(TGrlEdicao &list, const QString &note)
{
    const QString heading = list.lb2Cab->text();
    // Adds to the heading instead of replacing it, so the period stays and several notes can
    // follow each other.
    list.lb2Cab->setText(heading.isEmpty() ? note : heading + ". " + note);
    list.lb2Cab->show();
}

// It is in no period of the listing, and will be in none.
static void TellVATNeverDeclared(TGrlEdicao &list)
{
    constexpr int MostNamed = 8, MostUnderTitle = 3;
    // The receipts are asked for without a period, so the warning comes with whichever period is
    // listed. The line under the title has room for fewer names than the message.
    const QStringList receipts = ReceiptsLackingVAT();
    if (receipts.isEmpty())
        return;
    NoteUnderTitle(list, "Falta o IVA de caixa pago por: " + FirstOf(MostUnderTitle, receipts, "; "));
    ShowGrlMessage(
        "Falta IVA neste mapa. Estes recibos pagaram documentos de IVA de caixa depois de a empresa ter "
        "deixado o regime, e não declararam o IVA deles:\r\r"
            + FirstOf(MostNamed, receipts, "\r") + "\r\rPara que o IVA conste do mapa, anule-os e emita-os de novo.",
        GrlKind::Warning, gbOk, {.owner = &list});
}

static QString MissingAmounts(double vat, double base)
{
    // The VAT is named even when both amounts are 0, so the text is not empty. With VAT 0 and a
    // base of 100, just the base is named.
    QStringList amounts;
    if (vat != 0 || base == 0)
        amounts << FormatMask(Company().mask1, vat) + " de IVA";
    if (base != 0)
        amounts << FormatMask(Company().mask1, base) + " de incidência";
    return amounts.join(" e ");
}

// Which rate it is of, only the supplier's paper tells.
static void TellTotalsBesideLines(TGrlEdicao &list, const TPeriod &period)
{
    constexpr int MostNamed = 8;
    // One row for each purchase whose stated totals differ from its lines, with the difference in
    // VAT and in base.
    const std::vector<TRow> rows = ReadRows(PurchaseTotalsBesideLines(period), {{"EMPRESA", CurrentCompanyId()}});
    if (rows.empty())
        return;
    QStringList docs;
    double vat = 0, base = 0;
    for (const TRow &row : rows) {
        vat += row.Number("IVA");
        base += row.Number("INCID");
        // The sums above take in all rows, but titles are loaded for the first eight at most, each
        // of which costs a call for its header. WithRest gets the full count, so that it can
        // account for the others.
        if (docs.size() < MostNamed)
            docs << SupplierDocTitle(LoadSupplierDocHeader(row.Int("DOC")).value()) + ": "
                        + MissingAmounts(row.Number("IVA"), row.Number("INCID"));
    }
    // The base is rounded before MissingAmounts compares it with 0, or a tiny remainder would be
    // named as an amount. Differences of +5 and -5 cancel out here, though both purchases stand in
    // the message.
    NoteUnderTitle(list, "Fora deste mapa: " + MissingAmounts(vat, VarRound(base, 6))
                             + ", de compras cujos totais indicados não são os das linhas");
    ShowGrlMessage("Este mapa soma as linhas. Nestas compras, os totais indicados são outros, e falta aqui:\r\r"
                       + WithRest(docs, qsizetype(rows.size()), "\r"),
                   GrlKind::Warning, gbOk, {.owner = &list});
}

static TListing SalesVat(const TReportRequest &request)
{
    // GROUP BY 1, 2, 3 goes by position: the three columns that are not sums must stay in front,
    // and a new one among them needs a higher count. LEGENDA is not among the shown columns, but
    // the chart takes its labels from it.
    return {.title = "IVA de clientes",
            .subTitle = request.periodText,
            .table = "IVA_VENDAS",
            .from = "(" + VistaIVAVendas(request.period) + ") V GROUP BY 1, 2, 3",
            .columns = {ArticleType(), Col::Plain("Tx.IVA", "PERCIVA", "V.PERCIVA", 5).Formatted(RateMask),
                        Col::Plain("Tx.IVA / Tipo", "LEGENDA", "V.TXIVA", 14), Sum("Incidência", "T1", "TOTINCID"),
                        Sum("IVA", "VALOR", "TOTIVA"), Sum("Incid. Caixa", "T1CX", "TOTINCIDCX"),
                        Sum("IVA Caixa", "VALORCX", "TOTIVACX")},
            .order = {"PRODTYPEDESCR", "PERCIVA"},
            .groups = 1,
            .shown = {"PRODTYPEDESCR", "PERCIVA", "T1", "VALOR", "T1CX", "VALORCX"},
            .totals = {"T1", "VALOR", "T1CX", "VALORCX"},
            .landscape = false,
            .equip = [](TGrlEdicao &list) {
                // The chart draws VALOR alone, and so its title says that the cash VAT is left
                // out.
                ChartButton("IVA por taxa, sem a coluna \"IVA Caixa\"")(list);
                TellVATNeverDeclared(list);
            }};
}

static TListing PurchasesVat(const TReportRequest &request)
{
    // The rate is the one column to group by, so it has to stay first. It also serves as the label
    // of the chart.
    return {.title = "IVA de fornecedores",
            .subTitle = request.periodText,
            .table = "IVA_COMPRAS",
            .from = "(" + BuildPurchaseVatView(request.period) + ") V GROUP BY 1",
            .columns = {Col::Plain("Tx.IVA", "LEGENDA", "V.TXIVA", 5).Formatted(RateMask),
                        Sum("Incidência", "T1", "TOTINCID"), Sum("IVA", "VALOR", "TOTIVA")},
            .order = {"LEGENDA"},
            .totals = {"T1", "VALOR"},
            .landscape = false,
            .equip = [period = request.period](TGrlEdicao &list) {
                ChartButton("IVA por taxa")(list);
                // The period was copied into the lambda because the request is a reference that
                // may be gone when the list opens. The check must cover the same period as the
                // rows.
                TellTotalsBesideLines(list, period);
            }};
}

static TListing SalesByArticleType(const TReportRequest &request)
{
    using namespace ClientType;
    // The four columns before the sums match GROUP BY 1 to 4. The type names are taken from
    // company -1, and that condition stands in the join, so a row without a matching type or
    // country still counts in the totals. DOC_RIC is appended to the type name, so documents that
    // differ in it form separate groups; a null in either part would make the whole name null.
    return {.title = "Vendas / Tipo Artigo",
            .subTitle = request.periodText,
            .table = "IVA_VENDAS",
            .from = "(" + VistaIVAVendas(request.period)
                    + ") V LEFT JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = V.TP_DOC"
                    + " LEFT JOIN LIVRO_NACION N ON N.ID_NACION = V.PAIS GROUP BY 1, 2, 3, 4",
            .columns = {Col::Plain("Tipo de Documento", "DESCRICAO", "T.DESCRICAO || V.DOC_RIC", 20)
                            .Stretched()
                            .Picking(Choices::DefaultTypes("CODIGO_TIPO IN " + SQLList({Invoice, SimplifiedInvoice}))),
                        ArticleType(), Col::Plain("Tx.IVA", "IVA", "V.PERCIVA", 5).Formatted(RateMask),
                        Col::Plain("País", "NACIONDESCR", "N.NAC_DESCR", 15).Picking(Choices::Countries()),
                        Sum("Incidência", "TOTALSIVA", "TOTINCID"), Sum("IVA", "TOTALIVA", "TOTIVA"),
                        Sum("Ret.", "TOTALRET", "TOTRET"), Sum("Incid. Caixa", "TOTALSIVACX", "TOTINCIDCX"),
                        Sum("IVA Caixa", "TOTALIVACX", "TOTIVACX"), Sum("Ret. Caixa", "TOTALRETCX", "TOTRETCX")},
            .order = {"DESCRICAO", "PRODTYPEDESCR", "IVA", "NACIONDESCR"},
            .groups = 1,
            .totals = {"TOTALSIVA", "TOTALIVA", "TOTALRET", "TOTALSIVACX", "TOTALIVACX", "TOTALRETCX"},
            .equip = TellVATNeverDeclared};
}

TReportEntries VatReports()
{
    // AskPeriod goes with each entry, since the builders read the period and its text from the
    // request.
    return {{{"IvadeVendas1"}, SalesVat, AskPeriod},
            {{"IvadeCompras1"}, PurchasesVat, AskPeriod},
            {{"VendasTipoArtigo1"}, SalesByArticleType, AskPeriod}};
}
