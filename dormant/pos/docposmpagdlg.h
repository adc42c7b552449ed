#pragma once

#include "documents/seriesbox.h"
#include "dormant/pos/posparts.h"
#include "sales/sale.h"

#include <QListWidget>

// The payment of a sale at a point of sale: what is due, and the change. Nothing that is chosen here reaches the sale.
class TDocPosMPagDlg : public TGrlForm
{
    Q_OBJECT

    TSeriesChoice m_series;  // before its box

public:
    TDocPosMPagDlg(const TSale &sale, QWidget *owner);

    QListWidget *lstModos = Make<QListWidget>("ListBox1");
    QLabel *lbValTot = Make<QLabel>("lbValTot");
    QSpinBox *edNContas = Make<QSpinBox>("edNContas");
    QLabel *lbTotDiv = Make<QLabel>("lbTotDiv");
    TNumberEdit *VALOR_ENTR1 = Make<TNumberEdit>("VALOR_ENTR1");
    TSeriesBox *seriesBox = new TSeriesBox(m_series, this);
    QLabel *lbTrocoDoc = Make<QLabel>("lbTrocoDoc");
    QLabel *lbQtd_Total = Make<QLabel>("lbQtd_Total");
    QLineEdit *VRef = Make<QLineEdit>("VRef");
    QPushButton *btOk = Make<QPushButton>("btOk", "&Ok");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Cancelar");

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void ShowSale(const TSale &sale);
};
