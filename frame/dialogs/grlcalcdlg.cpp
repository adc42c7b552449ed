/*
 * Runs a calculator whose buttons, keyboard and time pickers all feed one TCalculator, which
 * ShowDisplay then shows. A keyboard key is translated to its button and clicked, so both ways
 * take the same route. The second page puts the time between two moments in place of the
 * calculator's content. The equals key completes the calculation and closes the dialog, after
 * which the caller reads the value.
 */
#include "frame/dialogs/grlcalcdlg.h"

#include "frame/forms/glyphs.h"
#include "frame/values/rounding.h"
#include "platform/forms/timeedit.h"

#include <QButtonGroup>
#include <QKeyEvent>
#include <QLabel>
#include <QTimer>

// After a cancel the caller gets the start value as converted here, with 0 as the default of the
// conversion.
long double ExecCalculator(const QVariant &startValue, const QString &caption)
{
    const long double start = VarToFloatDef(startValue, 0);
    TGrlCalcDlg calculator(start, QApplication::activeWindow());
    if (!caption.isEmpty())
        calculator.setWindowTitle(caption);
    return calculator.ShowModal() == mrOk ? calculator.Value() : start;
}

// The other buttons already exist through their initialisers in the class. The digit keys are made
// here and must be there before BuildPages and ConnectKeys use them.
TGrlCalcDlg::TGrlCalcDlg(long double startValue, QWidget *parent) : TGrlForm(parent), m_calculator(startValue)
{
    setWindowTitle("Calculadora");
    for (int digit = 0; digit < 10; ++digit) {
        const QByteArray number = QByteArray::number(digit);
        btNum[size_t(digit)] = MakeKey("btNum" + number, number);
    }
    // Replaces the comma from the class by the decimal sign of the program's locale.
    btDecim->setText(QLocale().decimalPoint());
    LoadResGlyph(btBack, "backspace");
    LoadResGlyph(btTime, "pending");
    btTime->setCheckable(true);
    btTime->setToolTip("Tempo entre dois momentos");
    btSign->setToolTip("Trocar o sinal (F9)");
    // A button group is exclusive by default, so one unit stays checked, which ShowTimeBetween
    // relies on.
    auto *units = new QButtonGroup(this);
    for (QPushButton *unit : {btDia, btHor, btMin, btSeg}) {
        unit->setCheckable(true);
        unit->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        units->addButton(unit);
    }
    btHor->setChecked(true);
    SetDefaultButton(btResult);
    // Enter is the equals key here and must not lead to the next field.
    SetEnterMovesOn(false);
    SetAsksBeforeDiscarding(false);
    BuildPages();
    ConnectKeys();
    ShowDisplay();
}

QPushButton *TGrlCalcDlg::MakeKey(const char *name, const char *caption)
{
    auto *key = Make<QPushButton>(name);
    key->setText(QString::fromUtf8(caption));
    // Enter always means "=", whatever was clicked last.
    key->setFocusPolicy(Qt::NoFocus);
    key->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    // For a finger.
    key->setStyleSheet("min-width: 46px; min-height: 46px; padding: 2px; font-size: 13pt");
    return key;
}

void TGrlCalcDlg::BuildPages()
{
    QFont large = font();
    large.setPointSizeF(large.pointSizeF() * 2);
    Calculadora->setFont(large);
    Calculadora->setFrameShape(QFrame::StyledPanel);
    Calculadora->setAutoFillBackground(true);
    Calculadora->setBackgroundRole(QPalette::Base);
    Calculadora->setMargin(6);
    // A long number is cut, not the window widened.
    Calculadora->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);

    BuildLayout(pKeys, Grid{
                           {btNum[7], btNum[8], btNum[9], btDiv},
                           {btNum[4], btNum[5], btNum[6], btMult},
                           {btNum[1], btNum[2], btNum[3], btSubt},
                           {btNum[0], btSign, btDecim, btAdd},
                       });
    BuildLayout(pTime, Column{
                           Fields{{"de", Row{dtDe, tmDe}}, {"a", Row{dtA, tmA}}},
                           Row{btDia, btHor, btMin, btSeg},
                           Stretch,
                       });
    SetLayout(Column{
        Calculadora,
        Row{Fill(pKeys), Fill(pTime), Column{btTime, btClear, btBack, btResult}},
    });
    // The layouts exist only after BuildLayout, so the margins cannot be set earlier.
    pKeys->layout()->setContentsMargins(0, 0, 0, 0);
    pTime->layout()->setContentsMargins(0, 0, 0, 0);
    // Whether pTime is hidden tells Back and KeyOf which page is in use.
    pTime->hide();
}

void TGrlCalcDlg::ConnectKeys()
{
    for (int digit = 0; digit < 10; ++digit)
        connect(btNum[size_t(digit)], &QPushButton::clicked, this,
                [this, digit] { m_calculator.Digit(digit), ShowDisplay(); });
    // The caption is also the operator handed to the calculator, so changing the text of one of
    // these keys changes what it computes.
    for (QPushButton *key : {btAdd, btSubt, btMult, btDiv})
        connect(key, &QPushButton::clicked, this,
                [this, key] { m_calculator.Operator(key->text()[0]), ShowDisplay(); });
    connect(btSign, &QPushButton::clicked, this, [this] { m_calculator.Sign(), ShowDisplay(); });
    connect(btDecim, &QPushButton::clicked, this, [this] { m_calculator.Decimal(), ShowDisplay(); });
    connect(btClear, &QPushButton::clicked, this, &TGrlCalcDlg::Clear);
    connect(btBack, &QPushButton::clicked, this, &TGrlCalcDlg::Back);
    connect(btResult, &QPushButton::clicked, this, &TGrlCalcDlg::Result);
    connect(btTime, &QPushButton::toggled, this, &TGrlCalcDlg::ShowTimePage);

    dtA->SetBegin(dtDe);
    for (TDateEdit *date : {dtDe, dtA}) {
        // Set before the signal is connected; otherwise the change would compute a time and
        // overwrite the start value.
        date->SetDate(QDate::currentDate());
        connect(date, &TDateEdit::DateChanged, this, &TGrlCalcDlg::ShowTimeBetween);
        // The filter serves two ends: it notes the picker last entered, for Back, and catches the
        // keys that belong to the calculator.
        date->installEventFilter(this);
    }
    for (TTimeEdit *time : {tmDe, tmA}) {
        time->setDisplayFormat("HH:mm:ss");
        connect(time, &QTimeEdit::timeChanged, this, &TGrlCalcDlg::ShowTimeBetween);
        time->installEventFilter(this);
    }
    // clicked comes once per choice and after the check marks have changed; toggled would come for
    // the unit left as well as for the new one.
    for (QPushButton *unit : {btDia, btHor, btMin, btSeg})
        connect(unit, &QPushButton::clicked, this, &TGrlCalcDlg::ShowTimeBetween);
}

void TGrlCalcDlg::ShowDisplay()
{
    const QString &text = m_calculator.Display();
    // With a label 300 wide inside its frame and a margin of 6, the room is 288; a text of 310 is
    // then aligned left and loses its end. Before the dialog is visible the label has no final
    // width, so the text counts as fitting.
    const int room = Calculadora->contentsRect().width() - 2 * Calculadora->margin();
    // Of a number that does not fit, the start says more than the end.
    const bool fits = !isVisible() || Calculadora->fontMetrics().horizontalAdvance(text) <= room;
    Calculadora->setAlignment((fits ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
    Calculadora->setText(text);
}

void TGrlCalcDlg::ShowTimePage(bool show)
{
    pKeys->setVisible(!show);
    pTime->setVisible(show);
    // Changing the page in either direction starts from nothing, so a number on the display is not
    // carried over.
    Clear();
    if (show)
        dtDe->setFocus();
}

void TGrlCalcDlg::ShowTimeBetween()
{
    const auto unit = btDia->isChecked()   ? TTimeUnit::Days
                      : btHor->isChecked() ? TTimeUnit::Hours
                      : btMin->isChecked() ? TTimeUnit::Minutes
                                           : TTimeUnit::Seconds;
    // Replaces the whole calculator, so an operation begun before is gone as well.
    m_calculator =
        TCalculator(TimeBetween(QDateTime(dtDe->Date(), tmDe->time()), QDateTime(dtA->Date(), tmA->time()), unit));
    ShowDisplay();
}

void TGrlCalcDlg::Clear()
{
    for (TDateEdit *date : {dtDe, dtA})
        date->SetDate(QDate::currentDate());
    for (TTimeEdit *time : {tmDe, tmA})
        time->setTime(QTime(0, 0));
    // Has to come after the pickers: each change of theirs runs ShowTimeBetween, which puts a new
    // value into the calculator.
    m_calculator.Clear();
    ShowDisplay();
}

void TGrlCalcDlg::Back()
{
    // On the time page only the picker last entered is reset, and its change signal refreshes the
    // display. Before any picker had the focus both casts give null and nothing happens.
    if (pTime->isHidden()) {
        m_calculator.Back();
        ShowDisplay();
    } else if (auto *date = qobject_cast<TDateEdit *>(m_lastPicker)) {
        date->SetDate(QDate::currentDate());
    } else if (auto *time = qobject_cast<TTimeEdit *>(m_lastPicker)) {
        time->setTime(QTime(0, 0));
    }
}

void TGrlCalcDlg::Result()
{
    // Completes the calculation before closing, because ExecCalculator reads Value() afterwards.
    m_calculator.Result();
    CloseWith(mrOk);
}

// Finds the button for a key, or null when the key should go its usual way. On the time page
// digits and signs such as minus or slash are left to the pickers; only equals, back and clear
// work on both pages.
QPushButton *TGrlCalcDlg::KeyOf(const QKeyEvent *event) const
{
    if (event->key() >= Qt::Key_0 && event->key() <= Qt::Key_9 && pTime->isHidden())
        return btNum[size_t(event->key() - Qt::Key_0)];
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Equal: return btResult;
    case Qt::Key_Backspace: return btBack;
    case Qt::Key_C: return btClear;
    }
    if (!pTime->isHidden())
        return nullptr;
    switch (event->key()) {
    case Qt::Key_Plus: return btAdd;
    case Qt::Key_Minus: return btSubt;
    case Qt::Key_Asterisk: return btMult;
    case Qt::Key_Slash: return btDiv;
    // Both keys mean the decimal sign, whatever the locale shows on the button.
    case Qt::Key_Comma:
    case Qt::Key_Period: return btDecim;
    case Qt::Key_F9: return btSign;
    default: return nullptr;
    }
}

void TGrlCalcDlg::Press(QPushButton *key)
{
    // Shows which key was hit without holding up the next one.
    key->setDown(true);
    // The button is the timer's context, so the call is dropped if the dialog is destroyed within
    // the 80 ms, as can happen after the equals key.
    QTimer::singleShot(80, key, [key] { key->setDown(false); });
    key->click();
}

void TGrlCalcDlg::keyPressEvent(QKeyEvent *event)
{
    if (QPushButton *key = KeyOf(event))
        Press(key);
    else
        TGrlForm::keyPressEvent(event);
}

// The pickers would take these keys for themselves.
bool TGrlCalcDlg::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::FocusIn)
        m_lastPicker = qobject_cast<QWidget *>(object);
    if (event->type() == QEvent::KeyPress) {
        // Returning true keeps the key from the picker. Keys without a button, like digits on the
        // time page, go on to it.
        if (QPushButton *key = KeyOf(static_cast<QKeyEvent *>(event))) {
            Press(key);
            return true;
        }
    }
    return TGrlForm::eventFilter(object, event);
}
