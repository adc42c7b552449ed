/*
 * Carries out TAsk with the program's message windows, opened over the owner given at
 * construction. Both kinds of question go through ShowQuestion, which turns the preset into what
 * Enter answers and whether the window alerts.
 */
#include "frame/ask.h"

#include "frame/forms/grlmessage.h"
#include "platform/forms/keysinturn.h"
#include "platform/forms/scanguard.h"

void TWindowAsk::Tell(const QString &text, Tone tone)
{
    const GrlKind kind = tone == Tone::Error         ? GrlKind::Error
                         : tone == Tone::Information ? GrlKind::Information
                                                     : GrlKind::Warning;
    ShowGrlMessage(text, kind, gbOk, {.owner = m_owner});
}

static int ShowQuestion(const QString &question, TAsk::Preset preset, GrlButtons buttons, QWidget *owner)
{
    // No and None both let Enter answer no; None also sets the alert.
    if (preset != TAsk::Preset::Yes)
        buttons |= gbEnterNo;
    return ShowGrlMessage(question, GrlKind::Confirmation, buttons,
                          {.owner = owner, .alert = preset == TAsk::Preset::None});
}

bool TWindowAsk::Confirm(const QString &question, Preset preset)
{
    // Whatever closes the window other than Yes counts as no.
    return ShowQuestion(question, preset, gbYes | gbNo, m_owner) == mrYes;
}

std::optional<bool> TWindowAsk::ConfirmOrCancel(const QString &question, Preset preset)
{
    const int answer = ShowQuestion(question, preset, gbYes | gbNo | gbCancel, m_owner);
    return answer == mrYes || answer == mrNo ? std::optional(answer == mrYes) : std::nullopt;
}

std::optional<QString> TWindowAsk::Input(const QString &prompt, const QString &value, int maxLength)
{
    // The box edits this copy, so what was typed is dropped when the user gives up.
    QString typed = value;
    if (GrlInputBox(prompt, typed, {.owner = m_owner, .maxLength = maxLength}) != mrOk)
        return std::nullopt;
    return typed;
}

TVerdict TWindowAsk::RefuseMoreGoods()
{
    // Either is enough to refuse: typed text still waiting, or codes scanned for the owner.
    if (!TKeysInTurn::HaveText() && !TScanInbox::HasCodes(m_owner))
        return {};
    return TRefusal{"O documento ainda não foi guardado: entretanto foi lido ou escrito mais um código."};
}
