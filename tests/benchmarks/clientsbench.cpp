// The list, the card and the balances of the clients: clientsbench VOLUME.fdb (made by makevolume).

#include "frame/company/company.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "masterdata/clients/clientslist.h"
#include "masterdata/clients/fichaclientedlg.h"
#include "masterdata/parties/balances.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "tests/benchmarks/stopwatch.h"
#include "tests/benchmarks/volumebench.h"

namespace {

// Does the work in the next modal window, once that is painted, and closes it.
template <class TWindow>
void InNextWindow(const std::function<void(TWindow &)> &work)
{
    QTimer::singleShot(0, [work] {
        auto &window = dynamic_cast<TWindow &>(*QApplication::activeModalWidget());
        window.grab();
        work(window);
        window.close();
    });
}

void WalkCards(TGrlEdicao &list, TStopwatch &watch)
{
    InNextWindow<TFichaClienteDlg>([&watch](TFichaClienteDlg &card) {
        watch.Lap("open a card");
        const int steps = 200;
        for (int step = 0; step < steps; ++step) {
            card.btRegSeg->click();
            card.grab();
        }
        watch.Lap("next record", steps);
        card.btUltReg->click();
        watch.Lap("last record");
    });
    list.btFicha->click();
}

}  // namespace

int main(int argc, char **argv)
{
    TVolumeBench application(argc, argv);
    application.setQuitOnLastWindowClosed(false);

    // The first round also loads fonts and the tables' descriptions.
    for (int round = 0; round < 2; ++round) {
        TStopwatch watch;
        InNextWindow<TGrlEdicao>([&watch](TGrlEdicao &list) {
            watch.Lap("open the list");
            std::printf("%-40s %8d\n", "  clients", list.QueryEdicao->RecordCount());
            watch.Lap("count them");
            WalkCards(list, watch);
        });
        ShowClientsList(nullptr);
    }

    TStopwatch watch;
    const QDate today = ServerNow().date();
    ReadRows(ClientBalancesSQL(today, ReadValue("SELECT MAX(CODIGO_CLIENTE) FROM CLIENTES").toInt()));
    watch.Lap("balance of one client");
    ReadRows(ClientBalancesSQL(today, 0));
    watch.Lap("balances of all clients");
    ReadRows(SupplierBalancesSQL(today));
    watch.Lap("balances of all suppliers");
}
