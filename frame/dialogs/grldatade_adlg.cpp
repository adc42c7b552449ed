/*
 * Asks for a period, preset to the current month, or after AskOneDate for one date. The answer
 * stands in the pickers themselves, which Period() reads, and done() puts it in order before the
 * dialog closes.
 */
#include "frame/dialogs/grldatade_adlg.h"

#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"

#include <QCheckBox>
#include <QLabel>

TGrlDataDe_ADlg::TGrlDataDe_ADlg(QWidget *parent) : TGrlForm(parent), chkTodos(Make<QCheckBox>("chkTodos", "Todos"))
{
    setWindowTitle("Data");
    SetLayout(Column{
        Row{lbDe, dtDe, lbA, dtA, chkTodos, Stretch},
        Row{Stretch, btOk, btCancel},
    });
    chkTodos->hide();
    lbDe->setText("De:");
    lbA->setText("a");
    const TPeriod month = MonthOf(Today());
    dtA->SetBegin(dtDe);
    dtDe->SetDate(month.from);
    dtA->SetDate(month.to);
    SetModalResult(btOk, mrOk);
    SetModalResult(btCancel, mrCancel);
    SetDefaultButton(btOk);
    SetAsksBeforeDiscarding(false);
    LoadResGlyph(btOk, "ok");
    LoadResGlyph(btCancel, "cancel");
}

void TGrlDataDe_ADlg::AskOneDate(const QString &caption, const QDate &date)
{
    lbDe->setText(caption);
    dtDe->hide();
    // Unties dtA from the picker that is now hidden.
    dtA->SetBegin(nullptr);
    lbA->hide();
    // One date alone leaves no room for the title.
    setMinimumWidth(fontMetrics().averageCharWidth() * 52);
    dtA->SetDate(date);
    dtA->setFocus();
}

TPeriod TGrlDataDe_ADlg::Period() const
{
    return {dtDe->Date(), dtA->Date()};
}

void TGrlDataDe_ADlg::done(int modalResult)
{
    // With one date, the hidden dtDe still holds the first of the month. Ordering against it could
    // change the date that was asked for, so this is only for two visible pickers.
    if (modalResult == mrOk && !dtDe->isHidden() && !dtA->isHidden()) {
        const TPeriod period = InOrder(Period());
        dtDe->SetDate(period.from);
        dtA->SetDate(period.to);
    }
    TGrlForm::done(modalResult);
}
