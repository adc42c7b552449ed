#pragma once

#include "frame/data/rows.h"
#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "frame/values/period.h"
#include "masterdata/suppliers/supplier.h"
#include "screens/rowsgrid.h"

#include <QLabel>

// What was bought from a supplier in a period: line by line, and on paper also summed by article.
class TAnaliseFornDlg2 : public TGrlForm
{
    Q_OBJECT

public:
    // Raises EDatabaseError.
    TAnaliseFornDlg2(const TSupplier &supplier, QWidget *owner);

    TDateEdit *DocDataDe = Make<TDateEdit>("DocDataDe");
    TDateEdit *DocDataAte = Make<TDateEdit>("DocDataAte");
    QPushButton *btAtualizar = Make<QPushButton>("FlatButton4", "Atuali&zar...");
    TRowsGrid *DBGridLista = Make<TRowsGrid>("DBGridLista");
    QLabel *lbTotal = Make<QLabel>("lbTotal");
    QPushButton *btImprimir = Make<QPushButton>("FlatButton1", "Im&primir");
    QPushButton *btImprAgrupado = Make<QPushButton>("FlatButton3", "Impr. &Agrupado");
    QPushButton *BFechar = Make<QPushButton>("BFechar", "&Fechar");

private:
    void BuildLayout();
    void SetUpControls();
    void Reload();
    void PrintLines();
    void PrintByArticle();
    void Print(TDataSet &rows, const QString &remark);
    TPeriod Period() const;
    TParams Params() const;

    int m_supplier;
};

// Shows the window and waits.
void ShowSupplierPurchases(int supplier, QWidget *owner);
