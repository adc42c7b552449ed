#pragma once

#include "dormant/pos/posparts.h"
#include "sales/sale.h"

#include <QGroupBox>

// The point of sale for a touch screen. Only the panel that prepares a pro-forma acts.
class TDocPOSbDlg : public TGrlForm
{
    Q_OBJECT

public:
    TDocPOSbDlg(TSale &sale, QWidget *owner);

    QGroupBox *pNumContas = Make<QGroupBox>("pNumContas");  // hidden
    QLabel *lbValTot = Make<QLabel>("lbValTot");
    QSpinBox *edNContas = Make<QSpinBox>("edNContas");
    QLabel *lbTotDiv = Make<QLabel>("lbTotDiv");
    QPushButton *btOk = Make<QPushButton>("btOk", "Ok");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "Cancelar");

private:
    void BuildLayout();
    // Gives the sale the series, and ties its lines to the stored ones. It issues nothing.
    void EmitirFaturaProForma();

    TSale &m_sale;
};
