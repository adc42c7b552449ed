#include "frame/dialogs/grldatade_adlg.h"

#include "frame/forms/glyphs.h"

#include <QCheckBox>
#include <QDateEdit>
#include <QKeyEvent>
#include <QLabel>

TGrlDataDe_ADlg::TGrlDataDe_ADlg(QWidget *parent) : TGrlForm(parent), chkTodos(Make<QCheckBox>("chkTodos", "Todos"))
{
    setWindowTitle("Data");
    SetLayout(Column{
        Row{Label1, dtDe, Label2, dtA, chkTodos, Stretch},
        Row{Stretch, btOk, btCancel},
    });
    chkTodos->hide();
    Label1->setText("De:");
    Label2->setText("a");
    const TPeriod month = MonthOf(QDate::currentDate());
    dtDe->setDate(month.from);
    dtA->setDate(month.to);
    SetModalResult(btOk, mrOk);
    SetModalResult(btCancel, mrCancel);
    SetDefaultButton(btOk);
    LoadResGlyph(btOk, "ok");
    LoadResGlyph(btCancel, "cancel");
}

void TGrlDataDe_ADlg::AskOneDate(const QString &caption, const QDate &date)
{
    Label1->setText(caption);
    dtDe->hide();
    Label2->hide();
    dtA->setDate(date);
    dtA->setFocus();
}

TPeriod TGrlDataDe_ADlg::Period() const
{
    return {dtDe->date(), dtA->date()};
}

void TGrlDataDe_ADlg::keyPressEvent(QKeyEvent *event)
{
    if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && dtDe->hasFocus() && dtA->isVisible())
        dtA->setFocus(Qt::TabFocusReason);
    else
        TGrlForm::keyPressEvent(event);
}

void TGrlDataDe_ADlg::done(int modalResult)
{
    if (modalResult == mrOk && !dtDe->isHidden() && !dtA->isHidden()) {
        const TPeriod period = InOrder(Period());
        dtDe->setDate(period.from);
        dtA->setDate(period.to);
    }
    TGrlForm::done(modalResult);
}
