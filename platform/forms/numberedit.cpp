#include "platform/forms/numberedit.h"

#include "platform/text/mask.h"

#include <QKeyEvent>
#include <QLocale>
#include <QRegularExpression>
#include <QValidator>

// What may stand in the field while the user types. Pasted texts pass through here too.
class TNumberEdit::Rules : public QValidator
{
public:
    explicit Rules(TNumberEdit *edit) : QValidator(edit), m_edit(edit) {}

    State validate(QString &text, int &) const override
    {
        // The mask may show anything while the cursor is elsewhere.
        if (!m_edit->hasFocus())
            return Acceptable;
        const QLocale locale;
        text.remove(locale.groupSeparator()).remove(' ').remove(QChar(0xA0));
        const QString pattern =
            QString("%1[0-9]{0,%2}%3")
                .arg(m_edit->m_negative ? "-?" : "", QString::number(m_edit->m_wholeDigits),
                     m_edit->m_decimals ? QString("(%1[0-9]{0,%2})?")
                                              .arg(QRegularExpression::escape(locale.decimalPoint()),
                                                   QString::number(m_edit->m_decimals))
                                        : QString());
        const QRegularExpression number(QRegularExpression::anchoredPattern(pattern));
        return number.match(text).hasMatch() ? Acceptable : Invalid;
    }

private:
    TNumberEdit *m_edit;
};

TNumberEdit::TNumberEdit(QWidget *parent) : QLineEdit(parent)
{
    setAlignment(Qt::AlignRight);
    setValidator(new Rules(this));
    connect(this, &QLineEdit::textEdited, this, &TNumberEdit::ValueEdited);
    ShowValue();
}

void TNumberEdit::SetMask(const QString &mask)
{
    const long double value = Value();
    m_mask = mask;
    const QString places = mask.section(';', 0, 0).section('.', 1);
    m_decimals = int(places.count('0') + places.count('#'));
    SetValue(value);
}

long double TNumberEdit::Value() const
{
    const QLocale locale;
    QString number = text();
    number.remove(locale.groupSeparator())
        .remove(QRegularExpression("[^-0-9" + QRegularExpression::escape(locale.decimalPoint()) + "]"));
    return number.replace(locale.decimalPoint(), ".").toDouble();
}

void TNumberEdit::SetValue(long double value)
{
    const long double rounded = RoundDecimal(value, m_decimals);
    setText(hasFocus() ? Plain(rounded) : FormatMask(m_mask, rounded));
}

// As the user types it: no thousands, no zeros at the end.
QString TNumberEdit::Plain(long double value) const
{
    return value == 0 ? QString() : FormatMask(m_decimals ? "0." + QString(m_decimals, '#') : QString("0"), value);
}

void TNumberEdit::ShowValue()
{
    setText(FormatMask(m_mask, Value()));
}

void TNumberEdit::keyPressEvent(QKeyEvent *event)
{
    if (event->text() == "." || event->text() == ",") {
        if (m_decimals)
            insert(QLocale().decimalPoint());
        return;
    }
    QLineEdit::keyPressEvent(event);
}

void TNumberEdit::focusInEvent(QFocusEvent *event)
{
    if (!isReadOnly()) {
        setText(Plain(Value()));
        selectAll();
    }
    QLineEdit::focusInEvent(event);
}

void TNumberEdit::focusOutEvent(QFocusEvent *event)
{
    if (!isReadOnly())
        ShowValue();
    QLineEdit::focusOutEvent(event);
}
