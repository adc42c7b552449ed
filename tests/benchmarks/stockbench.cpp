// Movements, rebates and the stock dialogs: stockbench VOLUME.fdb (a copy of what makevolume made).

#include "frame/company/company.h"
#include "frame/start/session.h"
#include "printing/preview/grlimpres.h"
#include "reports/labels/maildlg.h"
#include "reports/rebates/rebates.h"
#include "reports/reports.h"
#include "reports/stock/inventarioglobaldlg_s.h"
#include "reports/stock/mapas_precariodlg.h"
#include "reports/stock/mapastocklocalc6dlg.h"
#include "reports/stock/stocklistings.h"
#include "screens/list/grledicao.h"
#include "tests/benchmarks/stopwatch.h"
#include "tests/benchmarks/volumebench.h"

#include <QTest>

// Changes its own copy of the listing: it must not stop to ask, and columns whose lower limit is a
// date are narrowed to the period.
static void Show(TListing listing, const TPeriod &period)
{
    listing.askFirst = false;
    for (TListingColumn &column : listing.columns) {
        if (column.from.typeId() == QMetaType::QDate)
            column = column.Within(period);
    }
    TStopwatch watch;
    const auto list = MakeListing(listing);
    list->show();
    // Rendering to a pixmap makes the list lay itself out and paint now, so that the lap includes
    // it; show alone leaves painting to the event loop.
    list->grab();
    watch.Lap(qPrintable(listing.title));
}

static void UseListings(const TPeriod &period)
{
    std::printf("%s .. %s\n", qPrintable(DateText(period.from)), qPrintable(DateText(period.to)));
    for (const TRebate rebate : {TRebate::Sales, TRebate::Purchases, TRebate::Commissions})
        Show(RebateListing(rebate, period), period);
    // The article with the most sales lines gives the two listings of a single article the most to
    // do.
    const int bestSeller =
        ReadValue("SELECT FIRST 1 ID_ARTIGO FROM DOC_DUMP_CLI WHERE ID_ARTIGO > 0 GROUP BY 1 ORDER BY COUNT(*) DESC")
            .toInt();
    for (const char *key : {"MovimentaoArt", "DocumentosArt"})
        Show(FindReport(key)->listing({.key = key, .party = bestSeller, .period = period}), period);
    for (const char *key : {"Movimentao1", "MovimentaoDet", "RelTaxasReciclagem", "Anlisedestock1"})
        Show(FindReport(key)->listing({.key = key, .period = period}), period);
}

static void UseDialogs()
{
    // Closes the preview once it is up, so that the steps below go on without a user. It has to be
    // running before the first of them opens one, and its ticks of 10 ms are part of the laps.
    QTimer closer;
    QObject::connect(&closer, &QTimer::timeout, [] {
        if (GrlImpres->isVisible())
            GrlImpres->close();
    });
    closer.start(10);

    TStopwatch watch;
    TMapas_precariodlg().btImprimir->click();
    watch.Lap("preview the price list");
    TMapaStockLocalC6DLG count;
    watch.Lap("open the inventory");
    count.FSel->click();
    watch.Lap("preview the count sheet");
    TInventarioGlobalDlg_S stock;
    // Fills the grid whose rows PrintStockListing takes next, so the two steps can't change
    // places.
    QTest::keyClick(stock.FDescricao, Qt::Key_Return);
    watch.Lap("find all articles");
    PrintStockListing(TStockListing::WithConsigned, "Stock", *stock.DBGridArtigos->Rows);
    watch.Lap("preview their value");
    TMailDlg mailing;
    mailing.edNome->setText("a");
    watch.Lap("filter the mailing");
}

int main(int argc, char **argv)
{
    TVolumeBench application(argc, argv);
    SetCurrentUser(1);
    // These rows go in before UseListings, which makes a listing for each of the same three kinds
    // of rebate.
    for (const TRebate rebate : {TRebate::Sales, TRebate::Purchases, TRebate::Commissions})
        InsertRow(
            "RAPPEL_INTERV",
            {{"ID_EMPRESA", 1}, {"RPL_TIPO", rebate}, {"RPL_SUBTIPO", 1}, {"RPL_VAL_MIN", 1}, {"RPL_VAL_RAP", 2}});
    const QDate last = ReadValue("SELECT MAX(DATA_EMISSAO) FROM DOC_CAB_CLI").toDate();
    // The periods follow the last document, not today, so they suit an old database too. A last
    // date of 31 December 2025 gives November and then the whole of 2025.
    UseListings(MonthOf(last.addMonths(-1)));
    UseListings(YearPeriod(last.year()));
    UseDialogs();
}
