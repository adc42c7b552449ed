#pragma once

#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "frame/values/period.h"
#include "platform/paper/chart.h"
#include "screens/rowsgrid.h"

#include <QLabel>

// What the windows of the rankings share: a period, the rows that it gives, and the buttons that read and print them.
class TRankingDlg : public TGrlForm
{
    Q_OBJECT

public:
    TDateEdit *DocDataDe = Make<TDateEdit>("DocDataDe");
    TDateEdit *DocDataAte = Make<TDateEdit>("DocDataAte");
    QPushButton *btAtualizar = Make<QPushButton>("FlatButton4", "Atuali&zar...");
    TRowsGrid *dbgDocum = Make<TRowsGrid>("dbgDocum");
    QLabel *lbNota = Make<QLabel>("lbNota");
    QPushButton *btImprimir = Make<QPushButton>("FlatButton1", "Im&primir");
    QPushButton *btGrafico = Make<QPushButton>("FlatButton3", "&Gráfico");
    QPushButton *btFechar = Make<QPushButton>("FlatButton2", "&Fechar");

    // Of the rows that are shown.
    TChart Chart() const;

protected:
    // The remark says what the rows leave out, on screen and on paper.
    TRankingDlg(const QString &title, const TPeriod &period, QWidget *owner, const QString &remark = {});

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
    QString PeriodText() const;

    QString m_remark;
};
