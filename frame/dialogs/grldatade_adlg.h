#pragma once

#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"
#include "frame/values/period.h"

class QCheckBox;
class QLabel;

// Asks for a period before a report, a listing or a file is made, or for one date.
class TGrlDataDe_ADlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TGrlDataDe_ADlg(QWidget *parent = nullptr);

    // Asks for one date only, which is dtA's: "Em:" this day.
    void AskOneDate(const QString &caption, const QDate &date = QDate::currentDate());
    TPeriod Period() const;

    QLabel *lbDe = Make<QLabel>("Label1");
    TDateEdit *dtDe = Make<TDateEdit>("dtDe");
    QLabel *lbA = Make<QLabel>("Label2");
    QCheckBox *chkTodos;  // hidden unless the caller has such a choice
    TDateEdit *dtA = Make<TDateEdit>("dtA");
    QPushButton *btOk = Make<QPushButton>("btOk", "&Ok");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Cancelar");

    void done(int modalResult) override;
};
