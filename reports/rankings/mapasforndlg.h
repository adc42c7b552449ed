/*
 * Adds two amount fields, a text filter and a VAT check box to the shared ranking window, whose
 * Refresh runs the ActualQuery declared here to read the rows.
 */
#pragma once

#include "platform/forms/numberedit.h"
#include "reports/rankings/rankingdlg.h"

#include <QCheckBox>

// The thirty best suppliers of a period.
class TMapasFornDlg : public TRankingDlg
{
    Q_OBJECT

public:
    // Raises EDatabaseError.
    explicit TMapasFornDlg(QWidget *owner);

    TNumberEdit *ValorDe = Make<TNumberEdit>("ValorDe");
    TNumberEdit *ValorAte = Make<TNumberEdit>("ValorAte");
    QLineEdit *edFiltro = Make<QLineEdit>("edFiltro");
    QCheckBox *chkComIVA = Make<QCheckBox>("FlatCheckBox2", "Valor Total C/ IVA");

private:
    void ActualQuery() final;
};
