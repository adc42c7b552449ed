#pragma once

#include "documents/clientdoc.h"
#include "frame/ask.h"

// What the cancellations of documents and of receipts ask and say alike.

inline constexpr char AlreadyCancelled[] = "O documento já foi anulado.";
inline constexpr char NotAsIssued[] =
    "Documento não pode ser anulado porque o seu conteúdo está diferente do original.";

// "Fatura Nº 2601000012"
QString NameInQuestion(const TClientDoc &doc);
// The reason as it was typed. Refuses a blank one, and without text when the user gives up. The remark ends the prompt.
[[nodiscard]] TVerdict AskCancelReason(const TClientDoc &doc, TAsk &ask, QString &reason, const QString &remark = {});

// The windows of a cancellation.
class TCancelAsk : public TWindowAsk
{
public:
    using TWindowAsk::TWindowAsk;

    std::optional<QString> Input(const QString &prompt, const QString &value = {}, int maxLength = 0) override;
    // Tells a refusal that has a text. True when there was none.
    bool Succeeded(const TVerdict &refusal);
};
