/*
 * Prints a stored purchase, or previews it when the request allows that. The document is loaded by
 * its code and wrapped in TPurchaseFields, whose callback supplies the values while the template
 * printer chooses and fills a template. The wrapper must therefore live until that call returns.
 */
#include "purchases/print/purchaseprint.h"

#include "documents/print/printtexts.h"
#include "purchases/print/purchasefields.h"

TDocPrintResult PrintPurchase(int code, TAsk &ask, const TDocPrintRequest &request)
{
    const auto doc = LoadSupplierDoc(code);
    // Without a document nothing is printed, and the result tells the caller so as unfit.
    if (!doc) {
        ask.Tell("O documento não existe.");
        return {.unfit = true};
    }
    TPurchaseFields fields(*doc, ask);
    // Names the exports too: number 15 of a "Fatura de Fornecedor" gets the title "Fatura de
    // Fornecedor nº 15".
    const QString title = PrintedPurchaseType(doc->type);
    const QString number = QString::number(doc->number);
    return {PrintTemplateOpt({.kind = request.ticket ? TTemplateKind::Ticket : TTemplateKind::Document,
                              .subType = doc->type,
                              .onValue = fields.OnValue(),
                              .group = TemplateGroup::Purchases,
                              .templateId = request.templateId,
                              .title = QString("Faturação Fornecedores - ") + (request.ticket ? "Talões" : "Normais"),
                              .options = {.checkValidated = true,
                                          .previewAllowed = request.preview,
                                          .exports = {.title = title + " nº " + number,
                                                      .fileName = DocFileName(title + " n" + number),
                                                      .mailTo = ConsentedEmail(doc->supplier, true)}}})};
}
