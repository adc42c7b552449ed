#pragma once

#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "frame/values/period.h"
#include "screens/rowsgrid.h"

// What the windows of the rankings share: a period, the rows that it gives, and the buttons that read and print them.
class TRankingDlg : public TGrlForm
{
    Q_OBJECT

public:
    TDateEdit *DocDataDe = Make<TDateEdit>("DocDataDe");
    TDateEdit *DocDataAte = Make<TDateEdit>("DocDataAte");
    QPushButton *FlatButton4 = Make<QPushButton>("FlatButton4", "Atuali&zar...");
    TRowsGrid *dbgDocum = Make<TRowsGrid>("dbgDocum");
    QPushButton *FlatButton1 = Make<QPushButton>("FlatButton1", "Im&primir");
    QPushButton *FlatButton3 = Make<QPushButton>("FlatButton3", "&Gráfico");
    QPushButton *FlatButton2 = Make<QPushButton>("FlatButton2", "&Fechar");

protected:
    TRankingDlg(const QString &title, const TPeriod &period, QWidget *owner);

    // Reads the rows for what the controls say. Raises EDatabaseError.
    virtual void ActualQuery() = 0;
    virtual void Print();
    // The same, unless a control holds something that is not understood.
    bool Refresh();
    TPeriod Period() const;
    // VALOR and T2, in the company's currencies.
    static QList<TRowsColumn> AmountColumns(bool withVAT);

    QPageLayout::Orientation listOrientation = QPageLayout::Portrait;

private:
    void PrintChart();
    QString PeriodText() const;
};
