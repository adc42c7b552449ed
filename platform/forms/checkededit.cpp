/*
 * Judges a typed code by a rule supplied from outside, and replaces it with the rule's spelling.
 */
#include "platform/forms/checkededit.h"

void TCheckedEdit::SetRule(const std::function<std::optional<QString>(const QString &)> &rule, const QString &refusal)
{
    m_rule = rule;
    m_refusal = refusal;
}

// What the program put there is not judged.
std::optional<QString> TCheckedEdit::Understood() const
{
    const QString typed = text().trimmed();
    return !isModified() || typed.isEmpty() ? typed : m_rule(typed);
}

QString TCheckedEdit::Refusal() const
{
    return Understood() ? QString() : m_refusal;
}

void TCheckedEdit::ShowUnderstood()
{
    if (!isModified())
        return;
    // setText() clears the modified flag, so a second call without typing emits nothing.
    setText(*Understood());
    Q_EMIT CodeEdited();
}
