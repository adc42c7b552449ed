#pragma once

#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "reports/rebates/rebates.h"
#include "screens/valuelines.h"

// Keeps the intervals of a rebate or of the commissions, and reports a period by them. Every finished line is stored at
// once.
class TRappelDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TRappelDlg(TRebate rebate, QWidget *owner = nullptr);

    TDateEdit *dtDe = Make<TDateEdit>("dtDe");
    TDateEdit *dtA = Make<TDateEdit>("dtA");
    TLineGrid *DBGridValor = Make<TLineGrid>("DBGridValor");
    TLineGrid *DBGridQtd = Make<TLineGrid>("DBGridQtd");
    QPushButton *btRelatorio = Make<QPushButton>("btRelatorio", "&Relatório");
    QPushButton *btFechar = Make<QPushButton>("btFechar", "&Fechar");

protected:
    bool OnCloseQuery() override { return SaveIntervals(); }

private:
    void ShowIntervals(TLineGrid *grid, TRebateBasis basis);
    bool SaveIntervals() { return DBGridValor->Submit() && DBGridQtd->Submit(); }
    void Report();

    TRebate m_rebate;
};
