/*
 * Registers the ranking reports, two with a window class of their own and three that open
 * TRMovArtQTDDlg in different modes, for AllReports to join to the rest.
 */
#include "reports/rankings/rankingreports.h"

#include "reports/rankings/mapasclidlg.h"
#include "reports/rankings/mapasforndlg.h"
#include "reports/rankings/rmovartqtddlg.h"

TReportEntries RankingReports()
{
    return {FormReport<TMapasCliDlg>("Melhores1"), FormReport<TMapasFornDlg>("Melhores2"),
            FormReport<TRMovArtQTDDlg>("AnlisedeMovimentaoMelhores1", TRMovArtQTDDlg::TopSales),
            FormReport<TRMovArtQTDDlg>("AnlisedemovimentaoQtd1", TRMovArtQTDDlg::ByQuantity),
            FormReport<TRMovArtQTDDlg>("AnlisedeMovimentaoValor1", TRMovArtQTDDlg::ByValue)};
}
