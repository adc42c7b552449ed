/*
 * Declares the window that lists stock by place and prints it for counting.
 */
#pragma once

#include "frame/forms/grlform.h"
#include "masterdata/cards/keycombo.h"
#include "screens/rowsgrid.h"

#include <QCheckBox>

// The stock by warehouse, location and batch, and the sheet on which it is counted.
class TMapaStockLocalC6DLG : public TGrlForm
{
    Q_OBJECT

public:
    explicit TMapaStockLocalC6DLG(QWidget *owner = nullptr);

    TKeyCombo *armazem = Make<TKeyCombo>("armazem");
    TKeyCombo *localizacao = Make<TKeyCombo>("localizacao");
    // Also brings in, while all warehouses are shown, the stock that has no warehouse.
    QCheckBox *chkSemLocalizacao = Make<QCheckBox>("FlatCheckBox1", "&Ver também artigos sem Localização");
    TRowsGrid *DBGridSel = Make<TRowsGrid>("DBGridSel");
    QPushButton *FSel = Make<QPushButton>("FSel", "Im&primir");
    QPushButton *FCancelar = Make<QPushButton>("FCancelar", "&Fechar");

private:
    void BuildLayout();
    // Ends with LoadStock, so a new warehouse needs no second call.
    void LoadLocations();
    void LoadStock();
    void Print();
};
