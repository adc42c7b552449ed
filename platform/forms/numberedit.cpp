/*
 * Keeps a number together with the text that stands for it. While the line still reads as m_shown,
 * the stored number counts. Once it differs, Typed parses it, Refusal judges the result, and Value
 * rounds it or falls back to the stored number. Show renews the text whenever the number is set or
 * understood.
 */
#include "platform/forms/numberedit.h"

#include "platform/text/mask.h"
#include "platform/text/typed.h"

#include <QFocusEvent>
#include <QRegularExpression>

#include <cmath>

TNumberEdit::TNumberEdit(QWidget *parent) : TValueEdit(parent)
{
    setAlignment(Qt::AlignRight);
    setInputMethodHints(Qt::ImhPreferNumbers);
    connect(this, &QLineEdit::textEdited, this, &TNumberEdit::ValueEdited);
    SetValue(0);
}

void TNumberEdit::SetMask(const QString &mask)
{
    // Read before the mask changes, because what was typed is understood by the old unit and
    // decimals.
    const long double value = Value();
    m_mask = mask;
    const QString places = mask.section(';', 0, 0).section('.', 1);
    m_decimals = int(places.count('0') + places.count('#'));
    SetValue(value);
}

std::optional<long double> TNumberEdit::Typed() const
{
    if (text() == m_shown)
        return m_value;
    // Without decimals "1.250" becomes 1250, while "0.250" does not match and keeps its point.
    static const QRegularExpression thousands("^-?[1-9]\\d{0,2}\\.\\d{3}$");
    QString number = WithoutUnit(text(), m_mask);
    if (number.isEmpty())
        return 0;
    // Where there are no decimals, a point can only group thousands.
    if (m_decimals == 0 && thousands.match(number).hasMatch())
        number.remove('.');
    return ReadNumber(number);
}

QString TNumberEdit::Refusal() const
{
    if (text() == m_shown)
        return {};
    const auto value = Typed();
    if (!value)
        return m_decimals ? "Indicar um número, por exemplo 1.250,50." : "Indicar um número inteiro.";
    if (m_decimals == 0 && *value != std::floor(*value))
        return "Indicar um número inteiro.";
    if (*value < 0 && !m_negative)
        return "O valor não pode ser negativo.";
    // Rounding comes first: with ten digits and two decimals, 9999999999.996 becomes 10000000000
    // and is refused.
    if (std::abs(RoundDecimal(*value, m_decimals)) >= std::pow(10.0L, m_wholeDigits))
        return QString("O valor não pode ter mais de %1 algarismos antes da vírgula.").arg(m_wholeDigits);
    return {};
}

bool TNumberEdit::TakesScan(const QString &code) const
{
    static const QRegularExpression amount("^\\d{1,3}$");
    // A code read behind other text, such as 12 behind 5, differs from the line's 512 and is not
    // taken.
    return code == text() && amount.match(code).hasMatch();
}

long double TNumberEdit::Value() const
{
    return Refusal().isEmpty() ? RoundDecimal(*Typed(), m_decimals) : m_value;
}

void TNumberEdit::SetValue(long double value)
{
    m_value = RoundDecimal(value, m_decimals);
    if (hasFocus() && !isReadOnly())
        ShowForTyping();
    else
        Show(FormatMask(m_mask, m_value));
}

void TNumberEdit::Show(const QString &text)
{
    // Set first, so that whoever hears of the change from setText finds text and number in
    // agreement.
    m_shown = text;
    setText(text);
}

// No thousands, no unit, no zeros at the end.
void TNumberEdit::ShowForTyping()
{
    Show(m_value == 0 ? QString() : FormatMask(m_decimals ? "0." + QString(m_decimals, '#') : QString("0"), m_value));
    selectAll();
}

void TNumberEdit::ShowUnderstood()
{
    const bool staysEmpty = m_optional && text().trimmed().isEmpty();
    // For a refused text this is the last good number, which then replaces it.
    m_value = Value();
    Show(staysEmpty ? QString() : FormatMask(m_mask, m_value));
    if (hasFocus())
        selectAll();
}

void TNumberEdit::focusInEvent(QFocusEvent *event)
{
    // ShowForTyping would turn a zero into an empty line, which ShowUnderstood then leaves empty
    // when the number is optional.
    const bool typedZero = m_optional && m_value == 0;
    // Whoever comes back from another program goes on where he was, also where it reads as before.
    const bool goesOn = event->reason() == Qt::ActiveWindowFocusReason && isModified();
    if (!isReadOnly() && text() == m_shown && !typedZero && !goesOn && event->reason() != Qt::PopupFocusReason)
        ShowForTyping();
    TValueEdit::focusInEvent(event);
}
