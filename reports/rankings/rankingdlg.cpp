/*
 * Runs what the ranking windows have in common: the period and the buttons, the reading of rows
 * and their way to paper or to a chart. The refresh, print and chart buttons go through Refresh,
 * which checks the controls, puts the dates in order and calls the subclass's ActualQuery. Print
 * and Chart then work on the rows that dbgDocum holds at that moment, so they count on a Refresh
 * that succeeded.
 */
#include "reports/rankings/rankingdlg.h"

#include "frame/company/company.h"
#include "frame/forms/glyphs.h"
#include "frame/forms/readwait.h"
#include "reports/charts/chartpage.h"
#include "reports/rankings/rankings.h"
#include "screens/output/printedtable.h"

// No rows are read here: ActualQuery is still pure virtual while the base is being built, so the
// first Refresh has to come from a subclass or a button.
TRankingDlg::TRankingDlg(const QString &title, const TPeriod &period, QWidget *owner, const QString &remark)
    : TGrlForm(owner), m_remark(remark)
{
    lbNota->setText(remark.left(1).toUpper() + remark.mid(1));
    lbNota->setHidden(remark.isEmpty());
    setWindowTitle(title);
    DocDataAte->SetBegin(DocDataDe);
    DocDataDe->SetDate(period.from);
    DocDataAte->SetDate(period.to);
    LoadResGlyph(btAtualizar, "refresh");
    LoadResGlyph(btImprimir, "print");
    LoadResGlyph(btGrafico, "chart-pie");
    LoadResGlyph(btFechar, "exit");
    SetDefaultButton(btAtualizar);
    SetEnterMovesOn(false);
    SetAsksBeforeDiscarding(false);
    SetModalResult(btFechar, mrCancel);

    // Read again before printing: the heading names the period in the controls, and the rows must be its own.
    connect(btAtualizar, &QPushButton::clicked, this, &TRankingDlg::Refresh);
    connect(btImprimir, &QPushButton::clicked, this, [this] {
        if (Refresh())
            Print();
    });
    connect(btGrafico, &QPushButton::clicked, this, [this] {
        if (Refresh())
            PreviewChart({windowTitle(), PeriodText(), Chart()});
    });
}

// False means that a control was not accepted or that the user cancelled the read, and the print
// and chart buttons then stop. Other database errors go on to the caller.
bool TRankingDlg::Refresh()
{
    if (!AcceptValues())
        return false;
    const TPeriod period = Period();
    // The ordered dates go back to the controls, so that the screen shows the same period that the
    // query uses.
    DocDataDe->SetDate(period.from);
    DocDataAte->SetDate(period.to);
    try {
        const TReadWait wait;
        ActualQuery();
        return true;
    } catch (const EDatabaseError &error) {
        if (error.GetKind() != EDatabaseError::Cancelled)
            throw;
        return false;
    }
}

TPeriod TRankingDlg::Period() const
{
    return InOrder({DocDataDe->Date(), DocDataAte->Date()});
}

QList<TRowsColumn> TRankingDlg::AmountColumns(bool withVAT)
{
    const TCompany &company = Company();
    const QString caption = withVAT ? "V.Tot.c/IVA " : "V.Tot.s/IVA ";
    return {{"VALOR", caption + company.symbol1, 16, company.mask1},
            {"T2", caption + company.symbol2, 16, company.mask2, false, !company.twoCurrencies}};
}

QString TRankingDlg::PeriodText() const
{
    const QString period = "Data de " + DateText(Period().from) + " até " + DateText(Period().to);
    return m_remark.isEmpty() ? period : period + " (" + m_remark + ")";
}

void TRankingDlg::Print()
{
    TPrintedTable table{.title = windowTitle(), .subTitle = PeriodText(), .orientation = listOrientation};
    FillTable(table, *dbgDocum->Rows);
    PreviewTable(table);
}

TChart TRankingDlg::Chart() const
{
    TChart chart = AmountsChart(TChart::Pie, *dbgDocum->Rows, "LEGENDA", "VALOR");
    // Who is below zero has no slice.
    const bool below = std::ranges::any_of(chart.series[0].values, [](double value) { return value < 0; });
    // A negative value decides first, even in a full list. Otherwise 30 labels are taken as a list
    // cut at its limit and named the 30 best, while 12 labels are just those listed.
    const QString whole = below                                  ? "dos que estão acima de zero"
                          : chart.labels.size() == RankedParties ? QString("dos %1 melhores").arg(RankedParties)
                                                                 : "dos que estão listados";
    chart.title = dbgDocum->Rows->FieldByName("VALOR").caption + " (percentagens do total " + whole + ")";
    return chart;
}
