/*
 * Answers the buttons and menu entries of an edit list that do something other than edit a row.
 * The handlers work on the same grid and the same query, taking the current column or the marked
 * rows from the one and the values from the other. Those that open a dialog over the list give the
 * focus back to the grid when it closes, mostly whatever the answer was.
 */
#include "frame/grlmessage.h"
#include "printing/grlimpres.h"
#include "screens/grlcfgedicao.h"
#include "screens/grlconsulta.h"
#include "screens/grledicao.h"
#include "screens/grlfichas.h"
#include "screens/filedata.h"
#include "screens/listgrid.h"
#include "screens/listrows.h"
#include "screens/printedlist.h"

#include <numeric>

// What a list does beside editing: finding, showing cells and cards, printing, exporting.

void TGrlEdicao::OnClose()
{
    SaveColumns();
    // Without this attribute Qt only hides the window, and its query stays open for the next
    // showing.
    if (testAttribute(Qt::WA_DeleteOnClose))
        QueryEdicao->Close();
}

void TGrlEdicao::btLocalizarClick()
{
    const int column = DBGridEdicao->CurrentColumn();
    if (column < 0)
        return;
    const QString field = EditField(DBGridEdicao->Model()->Column(column).fieldNo).name;
    if (EditConsulta->FilterCons(field)) {
        OpenEditQuery();
        EditLayoutName = LayoutChanged;
    }
    DBGridEdicao->setFocus();
}

void TGrlEdicao::CellButtonClick(const QModelIndex &cell)
{
    if (!cell.isValid())
        return;
    const TEditField &field = EditField(DBGridEdicao->Model()->Column(cell.column()).fieldNo);
    ShowFieldContent(field, QueryEdicao->Value(field.name), this);
    DBGridEdicao->setFocus();
}

void TGrlEdicao::btFichaClick()
{
    // A handler in onCard replaces the built-in card altogether.
    if (m_events.onCard) {
        m_events.onCard();
    } else {
        TGrlFichas card(*this);
        card.ShowModal();
    }
    DBGridEdicao->setFocus();
}

void TGrlEdicao::btConfigClick()
{
    TGrlCfgEdicao dialog(*this);
    if (dialog.ExecCfgEd())
        ApplyShape();
    DBGridEdicao->setFocus();
}

void TGrlEdicao::btImprimClick()
{
    PrintList(*this);
}

void TGrlEdicao::btSumarioClick()
{
    PrintSummary(*this);
}

void TGrlEdicao::btCfgImpClick()
{
    if (GrlImpres->PrinterSetup(nullptr, this))
        btImprim->setToolTip(GrlImpres->CurPrinterName());
}

void TGrlEdicao::Imp_FichasClick()
{
    QList<int> rows = MarkedRows();
    const QString question = QString("Confirma imprimir fichas") + (rows.isEmpty() ? "" : " marcadas") + "?";
    if (ShowGrlMessage(question, GrlKind::Confirmation, gbYes | gbNo, {.owner = this}) != mrYes)
        return;
    // No marks mean the whole list: with three records the rows become 0, 1 and 2. The question
    // above, worded before the list is filled, then leaves out "marcadas".
    if (rows.isEmpty()) {
        rows.resize(QueryEdicao->RecordCount());
        std::iota(rows.begin(), rows.end(), 0);
    }
    PrintCards(*this, rows);
}

void TGrlEdicao::Imp_MapasEtiquetasClick() {}
void TGrlEdicao::Cfg_MapasEtiquetasClick() {}
void TGrlEdicao::Oper_ExportarDadosClick() {}
