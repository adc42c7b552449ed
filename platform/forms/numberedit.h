#pragma once

#include <QLineEdit>

// A field for amounts and quantities. "." and "," both type the decimal separator, whatever the keypad has; the number
// is shown by its mask ("#,##0.00") while the cursor is elsewhere.
class TNumberEdit : public QLineEdit
{
    Q_OBJECT

public:
    explicit TNumberEdit(QWidget *parent = nullptr);

    void SetMask(const QString &mask);
    // Digits before the decimal separator; ten unless it is set.
    void SetWholeDigits(int digits) { m_wholeDigits = digits; }
    void SetNegativeAllowed(bool allowed) { m_negative = allowed; }

    long double Value() const;
    void SetValue(long double value);

Q_SIGNALS:
    // The user changed the number.
    void ValueEdited();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    class Rules;
    QString Plain(long double value) const;
    void ShowValue();

    QString m_mask = "#,##0.00";
    int m_decimals = 2;
    int m_wholeDigits = 10;
    bool m_negative = true;
};
