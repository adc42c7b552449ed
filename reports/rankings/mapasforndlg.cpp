/*
 * Shows the best suppliers of a period, narrowed by supplier type and by a range of values, with
 * or without VAT. The constructor arranges the fields and ActualQuery reads them anew for each
 * query, so the grid follows what they hold at that moment.
 */
#include "reports/rankings/mapasforndlg.h"

#include "reports/rankings/rankings.h"

TMapasFornDlg::TMapasFornDlg(QWidget *owner) : TRankingDlg("Melhores Fornecedores", MonthOf(ServerNow().date()), owner)
{
    SetLayout(Column{
        Grid{
            {"Data de", DocDataDe, "até", DocDataAte, "Tipo de Fornecedor", Span(2, Fill(edFiltro))},
            {"Valor de", ValorDe, "até", ValorAte, chkComIVA, Stretch, btAtualizar},
        },
        Fill(dbgDocum),
        Row{Stretch, btImprimir, btGrafico, btFechar},
    });
    for (TNumberEdit *bound : {ValorDe, ValorAte}) {
        bound->SetOptional();
        bound->clear();
    }
    listOrientation = QPageLayout::Landscape;
    dbgDocum->SetEmptyText("Não há compras neste período, ou nenhum fornecedor tem este tipo e valor.");
    // Reacts to the user's clicks only; setting the box from code emits no clicked signal and
    // would not refresh.
    connect(chkComIVA, &QCheckBox::clicked, this, &TMapasFornDlg::Refresh);
    resize(840, 600);
    Refresh();
}

void TMapasFornDlg::ActualQuery()
{
    const bool withVAT = chkComIVA->isChecked();
    const QList<TRowsColumn> supplier{{"NUMERO", "Número", 8, "0"},
                                      {.field = "LEGENDA", .caption = "Fornecedor", .stretch = true},
                                      {"TIPO", "Tipo", 15}};
    // Set again before each query because the amount columns depend on the VAT box, and the same
    // withVAT goes to BestSuppliers so that columns and rows agree.
    dbgDocum->SetColumns("NUMERO", supplier + AmountColumns(withVAT));
    const TRanking ranking = BestSuppliers(Period(), {withVAT, edFiltro->text(), ValorDe->Value(), ValorAte->Value()});
    dbgDocum->Show(ranking.sql, ranking.params);
}
