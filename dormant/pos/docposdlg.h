#pragma once

#include "dormant/pos/posparts.h"
#include "sales/sale.h"

#include <QCheckBox>
#include <QGroupBox>

// The point of sale for a keyboard. Only its settings and the import of an invoice into a credit note act.
class TDocPosDlg : public TGrlForm
{
    Q_OBJECT

public:
    TDocPosDlg(TSale &sale, QWidget *owner);

    // These three are hidden.
    QWidget *pTipoDoc = Make<QWidget>("pTipoDoc");
    QGroupBox *pConfig = Make<QGroupBox>("pConfig");
    QGroupBox *pTpDocumentoImportar = Make<QGroupBox>("pTpDocumentoImportar");
    QList<QPushButton *> typeButtons;  // by their keys, from "1"
    QList<QCheckBox *> chkTpDoc;
    QPushButton *btImportaSimplificada = Make<QPushButton>("btImportaSimplificada", "Fatura Simplificada");
    QPushButton *btImportaFatura = Make<QPushButton>("btImportaFatura", "Fatura");

private:
    void MakeTypes();
    void BuildLayout();
    void TipoDocImportClick(TClientType source);

    TSale &m_sale;
};
