#pragma once

#include "platform/forms/valueedit.h"

#include <optional>

// The line for amounts and quantities. It takes "1.250,50" and the keypad's "1250.5"; the number is shown by its mask
// ("#,##0.00") while the cursor is elsewhere, and is rounded to the mask's decimals.
class TNumberEdit : public TValueEdit
{
    Q_OBJECT

public:
    explicit TNumberEdit(QWidget *parent = nullptr);

    void SetMask(const QString &mask);
    // Digits before the decimal separator; ten unless it is set.
    void SetWholeDigits(int digits) { m_wholeDigits = digits; }
    void SetNegativeAllowed(bool allowed) { m_negative = allowed; }
    // An empty line stays empty instead of showing zero.
    void SetOptional(bool optional = true) { m_optional = optional; }

    // 0 for an empty line; the last good value while the text is refused.
    long double Value() const;
    void SetValue(long double value);

    QString Refusal() const override;
    // Up to three digits are an amount, however fast they were typed.
    bool TakesScan(const QString &code) const override;

Q_SIGNALS:
    // The user changed the number.
    void ValueEdited();

protected:
    void ShowUnderstood() override;
    void focusInEvent(QFocusEvent *event) override;

private:
    std::optional<long double> Typed() const;
    void Show(const QString &text);
    void ShowForTyping();

    QString m_mask = "#,##0.00";
    int m_decimals = 2;
    int m_wholeDigits = 10;
    bool m_negative = true;
    bool m_optional = false;
    long double m_value = 0;
    QString m_shown;  // the text that stands for m_value
};
