/*
 * Shows article rankings in one window whose mode picks the query, the titles, the columns and the
 * printed form. The rows are read through dbgDocum in every mode, and the chart is built from
 * them, even where the grid is hidden. Printing sends the chart alone in the TopSales mode, and
 * otherwise the rows with a total.
 */
#include "reports/rankings/rmovartqtddlg.h"

#include "frame/company/company.h"
#include "platform/paper/reportpages.h"
#include "platform/text/mask.h"
#include "reports/charts/chartpage.h"
#include "reports/listing/listingcolumn.h"
#include "reports/rankings/rankings.h"
#include "screens/output/printedtable.h"

#include <numeric>

static constexpr int Bars = 10;
static constexpr char NothingSold[] = "Não há vendas de artigos neste período.";

// Indexed by Mode, so the entries must stay in the order of the enum.
static constexpr struct
{
    const char *window;
    const char *chart;
} Titles[] = {
    {"Top de vendas (10 melhores)", "Lucro das vendas"},
    {"Análise de Movimentação (Qtd)", "Os mais vendidos, em quantidade"},
    {"Análise de Movimentação (Valor)", "Os mais vendidos, em valor sem IVA"},
};

// From the start of the current year to today, by the server's clock and not the workstation's.
static TPeriod YearSoFar()
{
    const QDate today = ServerNow().date();
    return {YearPeriod(today.year()).from, today};
}

static QList<TRowsColumn> ColumnsOf(TRMovArtQTDDlg::Mode mode)
{
    // The grid is hidden in this mode and needs no columns; its rows still feed the chart.
    if (mode == TRMovArtQTDDlg::TopSales)
        return {};
    const bool byValue = mode == TRMovArtQTDDlg::ByValue;
    return {{"REFERENCIA", "Referência", 18},
            {.field = "DESCRICAO", .caption = "Descrição", .stretch = true},
            {"QTD", "Quantidade", 12, QuantityMask, false, byValue},
            {"UNIDADE", "Unidade", 10, {}, false, byValue},
            {"VALOR", "Valor s/IVA " + Company().symbol1, 14, Company().mask1, false, !byValue}};
}

TRMovArtQTDDlg::TRMovArtQTDDlg(Mode mode, QWidget *owner)
    : TRankingDlg(Titles[mode].window, YearSoFar(), owner), m_mode(mode)
{
    SetLayout(Column{
        Row{"Período a Analisar:  de", DocDataDe, "até", DocDataAte, btAtualizar, Stretch},
        Fill(DBChart1, 3),
        Fill(dbgDocum, 2),
        Row{Stretch, btImprimir, btFechar},
    });
    dbgDocum->setHidden(mode == TopSales);
    dbgDocum->SetColumns({}, ColumnsOf(mode));
    dbgDocum->SetEmptyText(NothingSold);
    resize(880, 680);
    // Comes last because it reaches ActualQuery, which needs m_mode and the grid set up. The call
    // arrives at this class's version, since the base is already complete.
    Refresh();
}

void TRMovArtQTDDlg::ActualQuery()
{
    const bool byQuantity = m_mode == ByQuantity;
    const TRanking ranking = m_mode == TopSales ? MostProfitableArticles(Period()) : ArticlesSold(Period(), byQuantity);
    dbgDocum->Show(ranking.sql, ranking.params);

    TChart chart = AmountsChart(TChart::Bars, *dbgDocum->Rows, "DESCRICAO", byQuantity ? "QTD" : "VALOR");
    // Cuts the chart to the first ten values; with four rows the four stay. The rows in the grid
    // are untouched, so a printed list still has every article.
    chart.series[0].values = chart.series[0].values.mid(0, Bars);
    chart.title = Titles[m_mode].chart;
    chart.emptyText = NothingSold;
    if (byQuantity)
        chart.mask = QuantityMask;
    DBChart1->SetChart(chart);
}

void TRMovArtQTDDlg::Print()
{
    const QString period = "Intervalo de: " + DateText(Period().from) + " até " + DateText(Period().to);
    // There is no list to print in this mode, so the chart goes to paper as it stands on screen.
    if (m_mode == TopSales) {
        PreviewChart({.title = windowTitle(),
                      .subTitle = period,
                      .chart = DBChart1->Chart(),
                      .orientation = QPageLayout::Portrait,
                      .height = Mm(140.2),
                      .letterhead = true});
        return;
    }
    TPrintedTable table{.title = windowTitle(), .subTitle = period, .orientation = QPageLayout::Portrait};
    FillTable(table, *dbgDocum->Rows);
    // The total runs over all the rows and not just the ten in the chart, and is zero for an empty
    // list. It is summed as long double to lose less in rounding, and takes the chart's mask so
    // that it is written as the column it adds up.
    const QList<double> values = ColumnValues(*dbgDocum->Rows, m_mode == ByQuantity ? "QTD" : "VALOR");
    table.summary = {{"Total", FormatMask(DBChart1->Chart().mask, std::reduce(values.begin(), values.end(), 0.0L))}};
    PreviewTable(table);
}
