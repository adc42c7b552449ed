/*
 * Prints a stored sales document or supplier order, or exports it as a PDF. Both start by loading
 * the document and checking that it is fit, and stop with a message to the user when it is not. A
 * fit one gets a field source, whose callback supplies the values while the shared printing code
 * runs the template. The named export runs the plain one first, then reads the header again to
 * build the name shown to the user.
 */
#include "sales/print/saleprint.h"

#include "certification/seal.h"
#include "documents/print/pdfsigning.h"
#include "documents/print/printchecks.h"
#include "documents/print/printtexts.h"
#include "frame/company/numbering.h"
#include "frame/links.h"
#include "frame/values/text.h"
#include "sales/print/salefields.h"

// The document as its seal was verified; nothing when the user was told what is wrong with it.
static std::optional<TClientDoc> LoadFitDoc(int code, TAsk &ask,
                                            const std::function<QString(const TClientDoc &)> &altered)
{
    std::optional<TClientDoc> doc;
    // Stands when nothing is loaded. A document that was found replaces it, and an empty text then
    // means fit.
    QString refusal = "O documento não existe.";
    {
        // Loading and seal check share this scope, which ends before the user is told anything, so
        // the snapshot is not held while a message is open.
        const TSnapshot snapshot;
        doc = LoadClientDoc(code);
        // Supplier orders skip the seal check. When a seal fails, the caller's wording is used and
        // the lines are not looked at.
        if (doc && doc->type != ClientType::SupplierOrder && !VerifyDocSeal(code, false))
            refusal = altered(*doc);
        else if (doc)
            refusal = doc->lines.rows.empty() ? RefuseDocWithoutLines(doc->type, code, doc->issue.number) : QString();
    }
    if (refusal.isEmpty())
        return doc;
    ask.Tell(refusal);
    return std::nullopt;
}

static QString Subject(const TClientDoc &doc, const QString &typeName)
{
    return typeName + " nº " + DocIdText(doc);
}

// "1 2401000123".
static QString NumberForFiles(const TClientDoc &doc)
{
    return QString("%1 %2").arg(doc.type).arg(doc.issue.number);
}

TDocPrintResult PrintSale(int code, TAsk &ask, const TDocPrintRequest &request)
{
    const auto doc = LoadFitDoc(code, ask, [](const TClientDoc &altered) {
        return "Documento " + FormatDocNumber(altered.issue.number)
               + " não pode ser impresso porque o seu conteúdo está diferente do original.";
    });
    if (!doc)
        return {.unfit = true};
    if (Links().printFixed) {
        // An empty answer passes the document on to the templates. Any other ends here, as
        // FixedLayoutId or 0.
        if (const auto printed = Links().printFixed(*doc, request, ask))
            return {*printed ? FixedLayoutId : 0};
    }

    const bool order = doc->type == ClientType::SupplierOrder;
    const bool ticket = request.ticket || doc->type == ClientType::SalesTicket;
    TSaleFields fields(*doc, ask);
    const QString typeName = DocTypeName(doc->type);
    // FixedLayoutId names no template, so a request that repeats it goes on as 0.
    const TTemplatePrint print{.kind = ticket ? TTemplateKind::Ticket : TTemplateKind::Document,
                               .subType = doc->type,
                               .onValue = fields.OnValue(),
                               .group = TemplateGroup::Sales,
                               .templateId = request.templateId == FixedLayoutId ? 0 : request.templateId,
                               .title = QString(order ? "Faturação Fornecedores(enc.) - " : "Faturação Clientes - ")
                                        + (ticket ? "Talões" : "Normais"),
                               .options = {.checkValidated = true,
                                           .previewAllowed = request.preview,
                                           .exports = {.title = Subject(*doc, typeName),
                                                       .fileName = DocFileName(typeName + " n" + NumberForFiles(*doc)
                                                                               + " (NIF" + doc->taxNumber + ')'),
                                                       .mailTo = ConsentedEmail(doc->client, order)}}};
    return {PrintIssuedDoc({.docCode = code, .print = print, .hasOneOriginal = !order}, DocumEvSign(*doc))};
}

TExportedDoc ExportDocPDF(int code, TAsk &ask)
{
    const auto doc = LoadFitDoc(code, ask, [](const TClientDoc &) {
        return "Documento não pode ser exportado porque o seu conteúdo está diferente do original.";
    });
    if (!doc)
        return {};
    TSaleFields fields(*doc, ask);
    return ExportDocWithTemplate(code, doc->type, fields.OnValue(), Subject(*doc, DocTypeName(doc->type)));
}

TNamedPDF ExportDocPDFNamed(int code, TAsk &ask)
{
    const QString fileName = ExportDocPDF(code, ask).fileName;
    if (fileName.isEmpty())
        return {};
    const TClientDoc doc = LoadClientDocHeader(code).value();
    // A slash would read as a folder separator, so it becomes a dash first: a type named "A/B"
    // with code 1 and number 2401000123 gives "A-B nº 1 2401000123.pdf" before cleaning.
    return {fileName, CleanFileName(DocTypeName(doc.type).replace('/', '-') + " nº " + NumberForFiles(doc) + ".pdf")};
}

bool ConfirmPrintWithoutCode(TAsk &ask)
{
    // No is the preset answer, so printing without the code takes a deliberate Yes.
    return ask.Confirm(
        "ATENÇÃO!\r\rO documento de transporte ainda não tem o \"Código de identificação atribuído pela AT\".\r\rImprimir mesmo assim?",
        TAsk::Preset::No);
}
