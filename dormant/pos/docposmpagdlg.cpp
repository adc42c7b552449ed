/*
 * Shows the payment step for one sale: payment modes, total, change, split of the bill and series.
 * ShowSale fills the fields from the sale, then signal handlers recompute the change and the split
 * as the user types. The series box works on the form's own copy of the choice.
 */
#include "dormant/pos/docposmpagdlg.h"

#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/start/session.h"
#include "platform/forms/keys.h"
#include "platform/text/mask.h"

TDocPosMPagDlg::TDocPosMPagDlg(const TSale &sale, QWidget *owner) : TGrlForm(owner), m_series(sale.series)
{
    setWindowFlag(Qt::FramelessWindowHint);
    SetLayout(Column{
        "Modo de Pagamento",
        Fill(lstModos),
        Fields{{"Valor total", Row{lbValTot, Stretch, edNContas, lbTotDiv}},
               {"Valor entregue", VALOR_ENTR1},
               {"Troco", lbTrocoDoc},
               {"Quant. total", lbQtd_Total},
               {"Vossa referência", VRef}},
        seriesBox,
        Row{Stretch, btOk, btCancel},
    });
    setStyleSheet("#lbTrocoDoc, #lbQtd_Total { font-weight: 600; }");
    VRef->setMaxLength(100);
    SetDefaultButton(btOk);
    SetCancelButton(btCancel);
    SetModalResult(btOk, mrOk);
    SetModalResult(btCancel, mrCancel);
    SetAsksBeforeDiscarding(false);
    ShowSale(sale);

    // Copied into the handlers, so they do not read the sale again. With 12.50 due and 20 typed,
    // the change shows 7.50; an amount below the total gives a negative change.
    const long double due = sale.doc.totals.total.first;
    connect(lstModos, &QListWidget::clicked, this, [this] { VALOR_ENTR1->setFocus(); });
    connect(VALOR_ENTR1, &QLineEdit::textChanged, this,
            [this, due] { lbTrocoDoc->setText(FormatMask(Company().mask1, VALOR_ENTR1->Value() - due) + "  "); });
    connect(edNContas, &QSpinBox::valueChanged, this, [this, due] { ShowBillSplit(due, edNContas, lbTotDiv); });
    // Must follow the connect: a new spin box stands at 0, so the minimum lifts it to 1, and that
    // change fills lbTotDiv for the first time.
    edNContas->setMinimum(1);
}

void TDocPosMPagDlg::ShowSale(const TSale &sale)
{
    ForEachRow(
        "SELECT CODIGO_MODO_PAG, DESCRICAO FROM MODOPAG WHERE ID_EMPRESA = :EMPRESA AND MDP_ATIVO = 'S' ORDER BY 2",
        {{"EMPRESA", CurrentCompanyId()}}, [&](const TRow &mode) {
            lstModos->addItem(mode.Text("DESCRICAO"));
            if (mode.Int("CODIGO_MODO_PAG") == sale.doc.paymentMode)
                lstModos->setCurrentRow(lstModos->count() - 1);
        });
    lbValTot->setText(FormatMask(Company().mask1, sale.doc.totals.total.first));
    lbQtd_Total->setText(QuantityText(TotalQuantity(sale.doc.lines)));
    VALOR_ENTR1->SetMask(Company().mask1);
    VRef->setText(sale.doc.clientReference);
    seriesBox->Show();
    seriesBox->setVisible(sale.ChoosesSeries());
}

void TDocPosMPagDlg::keyPressEvent(QKeyEvent *event)
{
    // Enter in the amount field presses Ok once AcceptValues agrees. If it refuses, the key goes
    // no further and Ok is not pressed.
    if (!IsEnter(event) || focusWidget() != VALOR_ENTR1)
        TGrlForm::keyPressEvent(event);
    else if (AcceptValues())
        btOk->click();
}
