#pragma once

#include "reports/charts/chartview.h"
#include "reports/rankings/rankingdlg.h"

// The articles of a period that left the most profit, as a chart; or all that were sold, by quantity or by value, as a
// list under the chart of the first ten.
class TRMovArtQTDDlg : public TRankingDlg
{
    Q_OBJECT

public:
    enum Mode { TopSales, ByQuantity, ByValue };

    // Raises EDatabaseError.
    TRMovArtQTDDlg(Mode mode, QWidget *owner);

    TChartView *DBChart1 = Make<TChartView>("DBChart1");

private:
    void ActualQuery() final;
    void Print() override;

    Mode m_mode;
};
