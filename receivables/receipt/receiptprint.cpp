/*
 * Loads a stored receipt, checks its seal and hands a print job to PrintIssuedDoc together with
 * the result of DocumEvSign for its header. LoadFitReceipt stands in front: when it returns
 * nothing the user has already been told why, and PrintReceipt just reports the receipt as unfit.
 * After that the receipt's type, its being a rectification or not, and the request's ticket flag
 * choose the template and the title.
 */
#include "receivables/receipt/receiptprint.h"

#include "certification/seal.h"
#include "documents/print/docprint.h"
#include "documents/print/pdfsigning.h"
#include "frame/company/numbering.h"
#include "receivables/receipt/receiptfields.h"

// The receipt as its seal was verified; nothing when the user was told what is wrong with it.
static std::optional<TReceipt> LoadFitReceipt(int code, TAsk &ask)
{
    // Spans both the load and the seal check. It ends before the message below, so it is not held
    // open while the user reads.
    std::optional<TSnapshot> snapshot(std::in_place);
    const std::optional<TReceipt> receipt = LoadReceipt(code);
    // The seal is checked only for a receipt that was loaded, so a missing one gets its own
    // message.
    if (receipt && VerifyDocSeal(code, true))
        return receipt;
    snapshot.reset();
    ask.Tell(receipt ? "Documento " + FormatDocNumber(receipt->header.issue.number)
                           + " não pode ser impresso porque o seu conteúdo está diferente do original."
                     : "O documento não existe.");
    return std::nullopt;
}

TDocPrintResult PrintReceipt(int code, TAsk &ask, const TDocPrintRequest &request)
{
    const std::optional<TReceipt> receipt = LoadFitReceipt(code, ask);
    if (!receipt)
        return {.unfit = true};

    const TClientDoc &header = receipt->header;
    const bool rectification = receipt->IsRectification();
    TReceiptFields fields(*receipt, ask);
    const QString caption = ReceiptCaption(header.type);
    // With type 5, number 12 and tax number 123456789 the caption is followed by " n5 12
    // (NIF123456789)".
    const QString fileName =
        caption + QString(" n%1 %2 (NIF").arg(header.type).arg(header.issue.number) + header.taxNumber + ')';
    const TTemplatePrint print{.kind = request.ticket ? TTemplateKind::Ticket : TTemplateKind::Document,
                               .subType = header.type,
                               .onValue = fields.OnValue(),
                               .group = rectification ? TemplateGroup::Rectifications : TemplateGroup::Receipts,
                               .templateId = request.templateId,
                               .title = QString(rectification ? "Faturação Clientes - Retificação de RIC - "
                                                              : "Faturação Clientes - Recibos - ")
                                        + (request.ticket ? "Talões" : "Normais"),
                               .options = {.checkValidated = true,
                                           .previewAllowed = request.preview,
                                           .exports = {.title = caption + " nº " + DocIdText(header),
                                                       .fileName = DocFileName(fileName),
                                                       .mailTo = ConsentedEmail(header.client, false)}}};
    return {PrintIssuedDoc({.docCode = code, .print = print}, DocumEvSign(header))};
}
