/*
 * Decides which electronic invoicing actions are offered for a document type, and runs them: the
 * export to a file, the two delivery dialogs and the platform settings. The export and both
 * deliveries pass through CheckIssuer first, which stops them with a message when the company's
 * tax number is not valid.
 */
#include "atcomm/einvoice/screens/einvoicecommands.h"

#include "atcomm/einvoice/screens/enviarpdfsaphetydlg.h"
#include "atcomm/einvoice/screens/faturacaoeletronicasaphetydlg.h"
#include "atcomm/einvoice/screens/formatofaturacaoeletronicadlg.h"
#include "atcomm/einvoice/screens/integracoesfaturaeletronicaconfigdlg.h"
#include "certification/taxrules.h"
#include "documents/print/printchecks.h"
#include "frame/dialogs/filechooser.h"
#include "frame/users/rights.h"
#include "platform/files/outputfile.h"

static constexpr int SendToPlatformsRight = 300;

// A type without an invoice type code is offered nothing. Otherwise the export needs no right,
// while each way of sending needs the right, the service switch and its own switch: with saphety
// off and saphetyPdf on, sendPdf is false.
TEInvoiceOffer EInvoiceOffer(int docType)
{
    if (InvoiceDocTypeCode(docType).isEmpty())
        return {};
    const TEInvoiceFlags flags = HasOtherRight(SendToPlatformsRight) ? LoadEInvoiceSettings() : TEInvoiceFlags();
    return {
        .exportXml = true, .sendPdf = flags.saphety && flags.saphetyPdf, .sendXml = flags.saphety && flags.saphetyXml};
}

static bool CheckIssuer(QWidget *owner)
{
    if (IsIssuerTaxNumberValid())
        return true;
    TWindowAsk(owner).Tell("O NIF da empresa emitente não está válido, corrigir para permitir exportar documentos.",
                           TAsk::Tone::Error);
    return false;
}

void ExportEInvoice(int docCode, QWidget *owner)
{
    // The format is not asked for when the issuer fails. Nothing also comes back when the document
    // does not pass ValidateDoc, and the user has been told by then.
    const std::optional<TCIUSFormat> format = CheckIssuer(owner) ? ChooseFormatFor(docCode, owner) : std::nullopt;
    if (!format)
        return;
    // Before the PDF file is made, which uses up the document's original.
    const QString fileName = ChooseFileToSave({.title = "Exportar para Ficheiro",
                                               .filter = "XML (*.xml)",
                                               .path = QString("cius_pt_%1.xml").arg(docCode),
                                               .owner = owner});
    if (fileName.isEmpty())
        return;
    TWindowAsk ask(owner);
    try {
        // Past this call the document has been exported, so whatever can stop the work cheaply has
        // to come before it.
        const TNamedPDF pdf = ExportDocPDFNamed(docCode, ask);
        if (pdf.fileName.isEmpty() || !AcceptsPdfSize(pdf.fileName, ask))
            return;
        // Another workstation may have cancelled the document meanwhile.
        if (!ExportCIUSPT(docCode, {*format, pdf.fileName, pdf.displayName}, fileName))
            ask.Tell(ValidateDoc(docCode), TAsk::Tone::Error);
    } catch (const EOutputError &error) {
        ask.Tell(error.Text(), TAsk::Tone::Error);
    }
}

void ShowEInvoiceDelivery(int docCode, QWidget *owner)
{
    if (CheckIssuer(owner))
        TFaturacaoEletronicaSaphetyDlg(docCode, owner).ShowModal();
}

void ShowPdfDelivery(int docCode, QWidget *owner)
{
    if (CheckIssuer(owner))
        TEnviarPDFSaphetyDlg(docCode, owner).ShowModal();
}

void ShowPlatformSettings(QWidget *owner)
{
    TIntegracoesFaturaEletronicaConfigDlg(owner).ShowModal();
}
