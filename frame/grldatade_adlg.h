#pragma once

#include "frame/grlform.h"
#include "frame/period.h"

class QDateEdit;

// Asks for a period before a report, a listing or a file is made; for a single date when the caller hides one picker.
class TGrlDataDe_ADlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TGrlDataDe_ADlg(QWidget *parent = nullptr);

    TPeriod Period() const;

    QDateEdit *dtDe = Make<QDateEdit>("dtDe");
    QDateEdit *dtA = Make<QDateEdit>("dtA");
    QPushButton *btOk = Make<QPushButton>("btOk", "&Ok");
    QPushButton *btCancel = Make<QPushButton>("btCancel", "&Cancelar");

    void done(int modalResult) override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
};
