#include "reports/rankings/rankingreports.h"

#include "reports/rankings/mapasclidlg.h"
#include "reports/rankings/mapasforndlg.h"
#include "reports/rankings/rmovartqtddlg.h"

template <class TWindow>
static TReportEntry Window(const QString &key, auto... mode)
{
    return {.keys = {key},
            .show = [mode...](const TReportRequest &request) { TWindow(mode..., request.owner).ShowModal(); }};
}

TReportEntries RankingReports()
{
    return {Window<TMapasCliDlg>("Melhores1"), Window<TMapasFornDlg>("Melhores2"),
            Window<TRMovArtQTDDlg>("AnlisedeMovimentaoMelhores1", TRMovArtQTDDlg::TopSales),
            Window<TRMovArtQTDDlg>("AnlisedemovimentaoQtd1", TRMovArtQTDDlg::ByQuantity),
            Window<TRMovArtQTDDlg>("AnlisedeMovimentaoValor1", TRMovArtQTDDlg::ByValue)};
}
