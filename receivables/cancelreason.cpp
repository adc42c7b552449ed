/*
 * Asks for the reason of a cancellation and tells its refusal, for documents and receipts alike.
 * AskCancelReason builds the prompt and asks through TAsk, and TCancelAsk supplies the input
 * window behind it.
 */
#include "receivables/cancelreason.h"

#include "documents/print/printtexts.h"
#include "frame/forms/grlmessage.h"

static constexpr int LongestReason = 50;

QString NameInQuestion(const TClientDoc &doc)
{
    return DocTypeName(doc.type) + " Nº " + QString::number(doc.issue.number);
}

// Documents that are neither invoicing nor transport ones are asked for a reason without this
// warning.
static QString LegalWarning(TClientType type)
{
    if (!IsInvoicingDoc(type) && !IsTransportDoc(type))
        return {};
    return "Esta operação permite colocar, de forma permanente, o documento em estado anulado, caso não tenha sido "
           "entregue ao cliente e não tenha sido enviado à AT por nenhum meio.\r\rAo efetuar esta operação irá ficar "
           "associado e responsabilizado pela mesma perante as autoridades competentes.\r\r";
}

TVerdict AskCancelReason(const TClientDoc &doc, TAsk &ask, QString &reason, const QString &remark)
{
    const QString prompt = LegalWarning(doc.type) + "Indique o motivo de anulação do documento:\r\r";
    const std::optional<QString> typed = ask.Input(prompt + NameInQuestion(doc) + remark, {}, LongestReason);
    if (!typed)
        return TRefusal{};
    if (typed->trimmed().isEmpty())
        return TRefusal{"Não foi indicado um motivo de anulação do documento.\r\rOperação cancelada."};
    // Written only on success, so after a refusal the caller's text is as it was.
    reason = *typed;
    return {};
}

std::optional<QString> TCancelAsk::Input(const QString &prompt, const QString &value, int maxLength)
{
    QString typed = value;
    // The window edits a copy, and closing it other than by OK returns nothing, which
    // AskCancelReason turns into a refusal without text.
    if (GrlInputBox(prompt, typed, {.caption = "Anular Documento", .owner = Owner(), .maxLength = maxLength}) != mrOk)
        return std::nullopt;
    return typed;
}

bool TCancelAsk::Succeeded(const TVerdict &refusal)
{
    if (refusal && !refusal->text.isEmpty())
        Tell(refusal->text);
    return !refusal;
}
