/*
 * Declares the calculator dialog and the function that shows it and hands back a number. Nearly
 * all widgets are made by initialisers in the class, before the constructor's body runs; the body
 * adds the digit keys, builds the two pages and connects everything. The private methods change
 * m_calculator and then refresh the display from it, and Value() reads the same object.
 */
#pragma once

#include "frame/dialogs/calculator.h"
#include "frame/forms/dateedit.h"
#include "frame/forms/grlform.h"

#include <QVariant>

#include <array>

class QLabel;
class TTimeEdit;

// Shows the calculator with a start value. Returns the result, or the start value when the user cancels.
long double ExecCalculator(const QVariant &startValue, const QString &caption = {});

// Large keys for a touch screen, the keyboard for a desk. A second page computes the time between two moments.
class TGrlCalcDlg : public TGrlForm
{
    Q_OBJECT

public:
    explicit TGrlCalcDlg(long double startValue = 0, QWidget *parent = nullptr);

    long double Value() const { return m_calculator.Value(); }

    QLabel *Calculadora = Make<QLabel>("Calculadora");
    // The index is the digit. Empty until the constructor's body fills it.
    std::array<QPushButton *, 10> btNum;
    QPushButton *btAdd = MakeKey("btAdd", "+");
    QPushButton *btSubt = MakeKey("btSubt", "-");
    QPushButton *btMult = MakeKey("btMult", "*");
    QPushButton *btDiv = MakeKey("btDiv", "/");
    QPushButton *btSign = MakeKey("btSign", "±");
    QPushButton *btDecim = MakeKey("btDecim", ",");
    QPushButton *btClear = MakeKey("btClear", "C");
    // Has no caption, since the constructor loads a glyph; the same goes for btTime.
    QPushButton *btBack = MakeKey("btBack", "");
    QPushButton *btResult = MakeKey("btResult", "=");
    QPushButton *btTime = MakeKey("btTime", "");

    QWidget *pTime = Make<QWidget>("pTime");
    TDateEdit *dtDe = Make<TDateEdit>("dtDe");
    TTimeEdit *tmDe = Make<TTimeEdit>("tmDe");
    TDateEdit *dtA = Make<TDateEdit>("dtA");
    TTimeEdit *tmA = Make<TTimeEdit>("tmA");
    QPushButton *btDia = MakeKey("btDia", "Dia");
    QPushButton *btHor = MakeKey("btHor", "Hora");
    QPushButton *btMin = MakeKey("btMin", "Min.");
    QPushButton *btSeg = MakeKey("btSeg", "Seg.");

protected:
    void keyPressEvent(QKeyEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    // Called by the initialisers above while the object is still being built, so it must not use
    // members of this class that are declared later.
    QPushButton *MakeKey(const char *name, const char *caption);
    void BuildPages();
    void ConnectKeys();
    QPushButton *KeyOf(const QKeyEvent *event) const;
    void Press(QPushButton *key);
    void ShowDisplay();
    void ShowTimePage(bool show);
    void ShowTimeBetween();
    void Clear();
    void Back();
    void Result();

    QWidget *pKeys = Make<QWidget>("pKeys");
    TCalculator m_calculator;
    // The picker that last received the focus, for Back to reset; null until then.
    QWidget *m_lastPicker = nullptr;
};
