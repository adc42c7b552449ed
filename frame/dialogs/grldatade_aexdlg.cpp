/*
 * Asks for a period by two dates, by month or by year, and keeps the result of the chosen option
 * in m_period. Changes in the fields and options run dtChange, which computes the period again and
 * shows it. Entering a field chooses its option, and clicking an option enters its first field. On
 * Ok, TakePeriod orders the dates and writes the mode and the text for the caller.
 */
#include "frame/dialogs/grldatade_aexdlg.h"

#include "frame/data/rows.h"
#include "frame/forms/glyphs.h"

#include <QComboBox>
#include <QLabel>
#include <QRadioButton>
#include <QSpinBox>

TGrlDataDe_AExDlg::TGrlDataDe_AExDlg(QWidget *parent) : TGrlForm(parent)
{
    setWindowTitle("Intervalo de datas");
    SetLayout(Column{
        Grid{
            {rbDeA, dtDe, "a", dtA},
            {rbMesAno, Span(2, dtMes), dtAnoMes},
            {rbAno, dtAno},
        },
        lbIntDatas,
        Row{Stretch, btOk, btCancel},
    });
    // Read once, so that all presets belong to the same day.
    const QDate today = Today();
    m_period = MonthOf(today);
    dtA->SetBegin(dtDe);
    dtDe->SetDate(m_period.from);
    dtA->SetDate(m_period.to);
    for (int month = 1; month <= 12; ++month)
        dtMes->addItem(MonthName(month));
    dtMes->setMaxVisibleItems(12);
    dtMes->setCurrentIndex(today.month() - 1);
    for (QSpinBox *year : {dtAnoMes, dtAno}) {
        year->setRange(1900, 9999);
        year->setValue(today.year());
    }
    rbDeA->setChecked(true);
    lbIntDatas->setAlignment(Qt::AlignCenter);
    SetModalResult(btOk, mrOk);
    SetModalResult(btCancel, mrCancel);
    SetDefaultButton(btOk);
    SetAsksBeforeDiscarding(false);
    LoadResGlyph(btOk, "ok");
    LoadResGlyph(btCancel, "cancel");
    // Connected last, so the presets above do not run dtChange; OnShow does that once for the
    // final state.
    ConnectFields();
}

void TGrlDataDe_AExDlg::ConnectFields()
{
    for (const Option &option : m_options) {
        connect(option.button, &QRadioButton::toggled, this, &TGrlDataDe_AExDlg::dtChange);
        // clicked comes from the user only. When the event filter checks the button because a
        // field was entered, the focus therefore stays in that field.
        connect(option.button, &QRadioButton::clicked, option.fields.first(),
                [field = option.fields.first()] { field->setFocus(Qt::TabFocusReason); });
        for (QWidget *field : option.fields)
            field->installEventFilter(this);
    }
    connect(dtDe, &TDateEdit::DateChanged, this, &TGrlDataDe_AExDlg::dtChange);
    connect(dtA, &TDateEdit::DateChanged, this, &TGrlDataDe_AExDlg::dtChange);
    connect(dtMes, &QComboBox::currentIndexChanged, this, &TGrlDataDe_AExDlg::dtChange);
    // Until another year is chosen, the last such month is meant.
    connect(dtMes, &QComboBox::activated, this, [this, year = dtAnoMes->value()]() mutable {
        if (dtAnoMes->value() == year)
            dtAnoMes->setValue(year = ReadMonth(dtMes->currentText(), TDayFor::Period, Today())->year());
    });
    connect(dtAnoMes, &QSpinBox::valueChanged, this, &TGrlDataDe_AExDlg::dtChange);
    connect(dtAno, &QSpinBox::valueChanged, this, &TGrlDataDe_AExDlg::dtChange);
}

void TGrlDataDe_AExDlg::OnShow()
{
    // The fields may have been changed between construction and showing.
    dtChange();
    for (const Option &option : m_options) {
        if (option.button->isChecked())
            option.fields.first()->setFocus(Qt::TabFocusReason);
    }
}

void TGrlDataDe_AExDlg::dtChange()
{
    // What was begun there and given up for another option is no date to insist on.
    for (TDateEdit *date : {dtDe, dtA}) {
        if (!rbDeA->isChecked() && !date->Refusal().isEmpty())
            date->SetDate(date->Date());
    }
    // The two dates are taken as they stand, even when reversed; TakePeriod orders them later.
    // Months count from 1 and the list from 0, so index 0 is January.
    if (rbDeA->isChecked())
        m_period = {dtDe->Date(), dtA->Date()};
    else if (rbMesAno->isChecked())
        m_period = MonthPeriod(dtAnoMes->value(), dtMes->currentIndex() + 1);
    else
        m_period = YearPeriod(dtAno->value());
    lbIntDatas->setText(DateText(m_period.from) + " .. " + DateText(m_period.to));
    // Reversed dates are only marked by colour; Ok still accepts them.
    lbIntDatas->setStyleSheet(m_period.to < m_period.from ? "color: palette(bright-text)" : "");

    // Entering a field chooses its option, so Tab goes only through those of the option that is chosen.
    for (const Option &option : m_options) {
        for (QWidget *field : option.fields)
            field->setFocusPolicy(option.button->isChecked() ? Qt::StrongFocus : Qt::ClickFocus);
    }
}

// Checking the button makes it emit toggled, which runs dtChange. The event itself goes on, so the
// field gets its focus as usual.
bool TGrlDataDe_AExDlg::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::FocusIn) {
        for (const Option &option : m_options) {
            if (option.fields.contains(object))
                option.button->setChecked(true);
        }
    }
    return TGrlForm::eventFilter(object, event);
}

void TGrlDataDe_AExDlg::done(int modalResult)
{
    // After a cancel PeriodMode and PeriodText keep their former values, though m_period has
    // followed the fields.
    if (modalResult == mrOk)
        TakePeriod();
    TGrlForm::done(modalResult);
}

void TGrlDataDe_AExDlg::TakePeriod()
{
    const TPeriod period = InOrder(m_period);
    if (rbDeA->isChecked()) {
        PeriodMode = BetweenDates;
        PeriodText = DateText(period.from) + " a " + DateText(period.to);
    } else if (rbMesAno->isChecked()) {
        PeriodMode = Month;
        PeriodText = MonthName(period.from.month()) + " de " + QString::number(period.from.year());
    } else {
        PeriodMode = Year;
        PeriodText = QString::number(period.from.year());
    }
    // Completes all three forms: the year 2024 becomes "De 2024".
    PeriodText.prepend("De ");
    // Setting these dates can run dtChange, which computes m_period from the fields again. The
    // ordered period is therefore assigned last.
    dtDe->SetDate(period.from);
    dtA->SetDate(period.to);
    m_period = period;
}
