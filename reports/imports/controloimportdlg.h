/*
 * Holds the controls of a form with two grids, orders and expenses, a range of dates and two
 * totals. The private methods fall into building, loading and the user's actions on expenses,
 * printing and recalculation.
 */
#pragma once

#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "platform/forms/numberedit.h"
#include "screens/rowsgrid.h"

// The orders to suppliers of a period, their import expenses, and the costs that follow from them.
class TControloImportDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TControloImportDlg(QWidget *owner = nullptr);

    // Default initialisers run in order of declaration, before the constructor's body, so the
    // pointers are already set when the body builds the layout or connects signals.
    TDateEdit *dtDe = Make<TDateEdit>("dtDe");
    TDateEdit *dtA = Make<TDateEdit>("dtA");
    QPushButton *btAtualizar = Make<QPushButton>("btAtualizar", "Atuali&zar...");
    TRowsGrid *DBGridEncomendas = Make<TRowsGrid>("DBGridEncomendas");
    TRowsGrid *DBGridDespesas = Make<TRowsGrid>("DBGridDespesas");
    TNumberEdit *FTotal1 = Make<TNumberEdit>("FTotal1");
    TNumberEdit *FTotal2 = Make<TNumberEdit>("FTotal2");
    QPushButton *btDespesa = Make<QPushButton>("btDespesa", "&Despesa");
    QPushButton *btAnular = Make<QPushButton>("btAnular", "&Anular");
    QPushButton *btImprimir = Make<QPushButton>("btImprimir", "Im&primir");
    QPushButton *btRecalcular = Make<QPushButton>("btRecalcular", "&Recalc. Preços");
    QPushButton *btFechar = Make<QPushButton>("btFechar", "&Fechar");

private:
    void BuildLayout();
    void SetUpControls();
    void ConnectControls();
    void LoadOrders();
    void LoadExpenses();

    void AddExpense();
    void DeleteExpense();
    void Print();
    void Recalculate();
};
