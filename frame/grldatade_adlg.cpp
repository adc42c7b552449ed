/*
 * Asks for a period by two dates, which start as the month of the current day. Enter leads from
 * the first date to the second, and accepting passes both through InOrder before the form closes.
 */
#include "frame/grldatade_adlg.h"

#include "frame/glyphs.h"

#include <QDateEdit>
#include <QKeyEvent>

TGrlDataDe_ADlg::TGrlDataDe_ADlg(QWidget *parent) : TGrlForm(parent)
{
    setWindowTitle("Data");
    SetLayout(Column{
        Row{"De:", dtDe, "a", dtA},
        Row{Stretch, btOk, btCancel},
    });
    const TPeriod month = MonthOf(QDate::currentDate());
    dtDe->setDate(month.from);
    dtA->setDate(month.to);
    for (QDateEdit *date : {dtDe, dtA}) {
        date->setCalendarPopup(true);
        date->setDisplayFormat("dd-MM-yyyy");
    }
    SetModalResult(btOk, mrOk);
    SetModalResult(btCancel, mrCancel);
    SetDefaultButton(btOk);
    LoadResGlyph(btOk, "ok");
    LoadResGlyph(btCancel, "cancel");
}

TPeriod TGrlDataDe_ADlg::Period() const
{
    return {dtDe->date(), dtA->date()};
}

void TGrlDataDe_ADlg::keyPressEvent(QKeyEvent *event)
{
    // When the second date is not shown there is nowhere to go, and Enter is left to TGrlForm.
    if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && dtDe->hasFocus() && dtA->isVisible())
        dtA->setFocus(Qt::TabFocusReason);
    else
        TGrlForm::keyPressEvent(event);
}

void TGrlDataDe_ADlg::done(int modalResult)
{
    // With either date hidden both stay as they are, so a date that the user cannot see does not
    // change places with the visible one.
    if (modalResult == mrOk && !dtDe->isHidden() && !dtA->isHidden()) {
        const TPeriod period = InOrder(Period());
        dtDe->setDate(period.from);
        dtA->setDate(period.to);
    }
    TGrlForm::done(modalResult);
}
