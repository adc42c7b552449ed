/*
 * Shows the best clients of the chosen period in a grid, built by BestClients, with a note that
 * only documents with a NIF count.
 */
#include "reports/rankings/mapasclidlg.h"

#include "reports/rankings/rankings.h"

TMapasCliDlg::TMapasCliDlg(QWidget *owner)
    : TRankingDlg("Melhores Clientes", MonthOf(ServerNow().date()), owner, "só documentos com NIF, sem os de 999999990")
{
    SetLayout(Column{
        Row{"Data de", DocDataDe, "até", DocDataAte, btAtualizar, Stretch},
        Fill(dbgDocum),
        Row{lbNota, Stretch, btImprimir, btGrafico, btFechar},
    });
    const QList<TRowsColumn> client{{.field = "LEGENDA", .caption = "Cliente", .stretch = true}};
    dbgDocum->SetColumns({}, client + AmountColumns(true));
    dbgDocum->SetEmptyText("Não há vendas a clientes com NIF neste período.");
    resize(780, 600);
    // Runs last, when the grid has its columns. In the base's constructor the virtual ActualQuery
    // would not yet be this class's.
    Refresh();
}

void TMapasCliDlg::ActualQuery()
{
    const TRanking ranking = BestClients(Period());
    dbgDocum->Show(ranking.sql, ranking.params);
}
