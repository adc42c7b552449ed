#include "frame/ask.h"

#include "frame/forms/grlmessage.h"

void TWindowAsk::Tell(const QString &text, Tone tone)
{
    const GrlKind kind = tone == Tone::Error         ? GrlKind::Error
                         : tone == Tone::Information ? GrlKind::Information
                                                     : GrlKind::Warning;
    ShowGrlMessage(text, kind, gbOk, {.owner = m_owner});
}

bool TWindowAsk::Confirm(const QString &question, Preset preset)
{
    const GrlButtons buttons = preset == Preset::Yes ? gbYes | gbNo : gbYes | gbNo | gbEnterNo;
    return ShowGrlMessage(question, GrlKind::Confirmation, buttons, {.owner = m_owner, .alert = preset == Preset::None})
           == mrYes;
}

std::optional<QString> TWindowAsk::Input(const QString &prompt, const QString &value, int maxLength)
{
    QString typed = value;
    if (GrlInputBox(prompt, typed, {.owner = m_owner, .maxLength = maxLength}) != mrOk)
        return std::nullopt;
    return typed;
}
