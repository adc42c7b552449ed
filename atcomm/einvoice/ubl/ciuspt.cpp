/*
 * Builds the XML of one electronic invoice as a byte array and, on request, saves it to a file.
 * BuildCIUSPT loads the document and passes a single TUblText through the static writers, each
 * appending its own block, so the order of the calls is the order of the elements, which the UBL
 * schemas fix. The root name, Invoice or CreditNote, goes with the few elements that differ
 * between the two. ValidateDoc has to pass first, because BuildCIUSPT repeats none of its checks.
 */
#include "atcomm/einvoice/ubl/ciuspt.h"

#include "atcomm/einvoice/ubl/ublmoney.h"
#include "atcomm/einvoice/ubl/ublparties.h"
#include "certification/keys.h"
#include "certification/taxrules.h"
#include "certification/text.h"
#include "documents/print/printtexts.h"
#include "documents/print/qrcode.h"
#include "platform/files/wholefile.h"

#include <QFileInfo>
#include <QLocale>

static constexpr int FileNameLength = 50;
static constexpr int ReferenceLength = 20;

// A debit note is a correction too, although it is written with the Invoice root.
static bool IsCorrection(const TClientDoc &doc)
{
    return IsOneOf(doc.type, {ClientType::CreditNote, ClientType::DebitNote});
}

// The headers of the documents that a credit or debit note refers to.
static std::vector<TClientDoc> CorrectedDocs(const TClientDoc &doc)
{
    // The set keeps each source once, however many lines point to it.
    std::set<int> codes;
    for (const TDocLine &line : doc.lines.rows) {
        if (IsCorrection(doc) && line.source.associated > 0)
            codes.insert(line.source.associated);
    }
    // A code whose header does not load is dropped silently, so this list can be shorter than the
    // set.
    std::vector<TClientDoc> corrected;
    for (const int code : codes) {
        if (const auto header = LoadClientDocHeader(code))
            corrected.push_back(*header);
    }
    // Documents with equal numbers stay in ascending order of their codes, as the set gave them.
    std::ranges::stable_sort(corrected, {}, [](const TClientDoc &header) { return header.issue.number; });
    return corrected;
}

// The first check that fails gives the message. A correction passes as soon as one of its sources
// can be loaded.
QString ValidateDoc(int docCode)
{
    const std::optional<TClientDoc> doc = LoadClientDoc(docCode);
    if (!doc)
        return "Documento não encontrado.";
    if (doc->state == DocState::Cancelled)
        return "Documento cancelado.";
    if (InvoiceDocTypeCode(doc->type).isEmpty())
        return "Tipo de documento não válido.";
    if (doc->lines.rows.empty())
        return "Documento sem detalhes.";
    if (IsCorrection(*doc) && CorrectedDocs(*doc).empty())
        return "Documento sem referência a documento(s) prévio(s).";
    return {};
}

// Leaves the root element open; BuildCIUSPT closes it at the end with the same name.
static void WriteOpening(TUblText &xml, const QString &root)
{
    const QString ubl = "urn:oasis:names:specification:ubl:schema:xsd:";
    xml.Line(R"(<?xml version="1.0" encoding="UTF-8"?>)");
    xml.Line(R"(<?xml-model href="../schematron/urn_feap.gov.pt_CIUS-PT_1.0.5.sch" type="application/xml")"
             R"( schematypens="http://purl.oclc.org/dsdl/schematron" phase="#ALL" title="Main schema"?>)");
    // For an invoice, %2%1-2 ends in "Invoice-2", the default namespace. The prefixes cbc and cac
    // declared here are the ones that TUblText puts before its names.
    xml.Line(QString(R"(<%1 xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance")"
                     R"( xsi:noNamespaceSchemaLocation="../oasis/maindoc/UBL-%1-2.1.xsd" xmlns="%2%1-2")"
                     R"( xmlns:cbc="%2CommonBasicComponents-2" xmlns:cac="%2CommonAggregateComponents-2">)")
                 .arg(root, ubl));
    xml.Value("CustomizationID", "urn:cen.eu:en16931:2017#compliant#urn:feap.gov.pt:CIUS-PT:1.0.0.");
}

// The profile has no elements for certification and withholding: it asks for notes of a fixed form.
static void WriteNotes(TUblText &xml, const TClientDoc &doc)
{
    // Gives for example "#WITHHOLDINGTAXTYPE@WITHHOLDINGTAX-001#IRF#". The limit of 500 counts the
    // name and the marks as well as the value.
    const auto note = [&xml](const QString &name, const QString &value) {
        xml.Text("Note", '#' + name + '#' + value + '#', 500);
    };
    note("NUMBER@ATCERTIFIEDPROGRAM", "nº " + GetSoftwareCertNumber());
    note("HASHCODE@ATCERTIFIEDPROGRAM", SignatureCharacters(doc.issue.hash));
    note("DESCRIPTION@ATCERTIFIEDPROGRAM", "Sistema certificado na AT");

    // Counts only the rates above zero, so the numbers run from 001 without gaps. The three notes
    // of one withholding are tied together by this shared ending.
    int count = 0;
    for (const auto &[kind, sums] :
         SumLines(doc.lines, [](const TDocLine &line) { return std::pair(line.withholding, line.withholdingCode); })) {
        const auto &[rate, code] = kind;
        if (rate <= 0)
            continue;
        const QString group = QString::asprintf("@WITHHOLDINGTAX-%03d", ++count);
        // The rate takes the Portuguese decimal comma, 11.5 becoming "11,5%", while the amount
        // below has a point. QLocale has no overload for long double, hence the cast.
        note("WITHHOLDINGTAXDESCRIPTION" + group,
             code + ' ' + QLocale(QLocale::Portuguese).toString(double(rate)) + '%');
        note("WITHHOLDINGTAXAMOUNT" + group, FormatFloatDot(sums.withholding, 2));
        note("WITHHOLDINGTAXTYPE" + group, "IRF");
    }
}

static void WriteHeader(TUblText &xml, const TClientDoc &doc, const QString &root)
{
    xml.Value("ID", DocIdText(doc));
    xml.Date("IssueDate", doc.issueDate);
    // Where the date is left out, WritePaymentTerms makes sure that payment terms are there
    // instead.
    if (doc.type != ClientType::CreditNote && doc.dueDate.isValid())
        xml.Date("DueDate", doc.dueDate);
    xml.Value(root + "TypeCode", InvoiceDocTypeCode(doc.type));
    WriteNotes(xml, doc);
    // It tells the buyer that the VAT is deductible only once it is paid.
    if (const QString regime = VATRegimeText(doc.seriesKind); !regime.isEmpty())
        xml.Value("Note", regime);
    xml.Value("DocumentCurrencyCode", "EUR");
    xml.Value("TaxCurrencyCode", "EUR");
    // Without this test a blank value would come out as "NA", which CIUSText puts in place of
    // empty text.
    if (!doc.eInvoice.commitment.trimmed().isEmpty())
        xml.Text("AccountingCost", doc.eInvoice.commitment, CIUSCommitmentLength);
    if (!doc.eInvoice.buyerCode.trimmed().isEmpty())
        xml.Text("BuyerReference", doc.eInvoice.buyerCode, 50);
}

// A blank id leaves out the whole group, so callers can pass optional fields as they are.
static void WriteReference(TUblText &xml, const QString &name, const QString &id)
{
    if (!id.trimmed().isEmpty())
        xml.Group(name, [&] { xml.Text("ID", id, ReferenceLength); });
}

// Goes inside an AdditionalDocumentReference that already has its ID. The file name is escaped
// here because Value writes attributes as given; the MIME type is not, so it must be plain text.
static void WriteAttachment(TUblText &xml, const QString &description, const QString &mimeCode, const QString &fileName,
                            const QByteArray &content)
{
    xml.Value("DocumentDescription", description);
    xml.Group("Attachment", [&] {
        xml.Value("EmbeddedDocumentBinaryObject", QString::fromLatin1(content.toBase64()),
                  "mimeCode=\"" + mimeCode + "\" filename=\"" + CIUSText(fileName, FileNameLength) + '"');
    });
}

static void WriteQRCode(TUblText &xml, const TClientDoc &doc)
{
    const QString &atcud = doc.issue.atcud;
    xml.Group("AdditionalDocumentReference", [&] {
        xml.Value("ID", atcud.isEmpty() || atcud == "0" ? "0-Nº sequêncial" : CIUSText(atcud, 50), "schemeID=\"ANG\"");
        // What is embedded is the text that the QR code holds, not a picture of it.
        WriteAttachment(xml, "QR_CODE", "text/plain", "$%()*", BuildQRCodeContentAT(doc).toUtf8());
    });
}

static QString PdfName(const QString &displayName)
{
    const QString ending = ".pdf";
    if (displayName.isEmpty())
        return "Exp" + ServerNow().toString("yyyyMMdd_hhmmss") + ending;
    // A name of 60 characters keeps its first 46 and gets ".pdf", 50 in all. Otherwise the cut in
    // WriteAttachment would take the ending off.
    return displayName.size() <= FileNameLength ? displayName
                                                : displayName.left(FileNameLength - ending.size()) + ending;
}

// The limit is 5000 * 1024 = 5120000 bytes. A file of 5119998 bytes is a multiple of three and
// still fits; one of 5119999 is reckoned as 5120001 and does not.
bool IsTooLargeToEmbed(const QString &pdfFile)
{
    // The rules reckon the size from the Base64 text, which grows by three bytes at a time.
    return (QFileInfo(pdfFile).size() + 2) / 3 * 3 >= CIUSAttachmentKB * 1024;
}

static void WritePdf(TUblText &xml, const TClientDoc &doc, const TCIUSOptions &options)
{
    // QFileInfo gives size 0 for a missing file as well as for an empty one. The invoice is then
    // written without its PDF, and no error is raised.
    if (QFileInfo(options.pdfFile).size() == 0 || IsTooLargeToEmbed(options.pdfFile))
        return;
    const QString kind = doc.type == ClientType::CreditNote  ? "CREDITNOTE"
                         : doc.type == ClientType::DebitNote ? "DEBITNOTE"
                                                             : "INVOICE";
    xml.Group("AdditionalDocumentReference", [&] {
        xml.Value("ID", DocIdText(doc));
        WriteAttachment(xml, kind + "_REPRESENTATION", "application/pdf", PdfName(options.pdfDisplayName),
                        ReadWholeFile(options.pdfFile));
    });
}

static void WriteReferences(TUblText &xml, const TClientDoc &doc, const std::vector<TClientDoc> &corrected,
                            const TCIUSOptions &options)
{
    WriteReference(xml, "OrderReference", doc.eInvoice.purchaseOrder);
    // Runs only for corrections, since CorrectedDocs returns an empty list for other types.
    for (const TClientDoc &source : corrected) {
        xml.Group("BillingReference", [&] {
            xml.Group("InvoiceDocumentReference", [&] {
                xml.Value("ID", DocIdText(source));
                xml.Date("IssueDate", source.issueDate);
            });
        });
    }
    // The two schemas have the framework agreement in different places.
    const bool credit = doc.type == ClientType::CreditNote;
    if (!credit)
        WriteReference(xml, "OriginatorDocumentReference", doc.eInvoice.frameworkAgreement);
    WriteReference(xml, "ContractDocumentReference", doc.eInvoice.contract);
    WriteQRCode(xml, doc);
    WritePdf(xml, doc, options);
    if (credit)
        WriteReference(xml, "OriginatorDocumentReference", doc.eInvoice.frameworkAgreement);
}

// If the terms are blank but the group is still needed, CIUSText fills the note with "NA". An
// invoice with a valid due date and no terms gets no group.
static void WritePaymentTerms(TUblText &xml, const TClientDoc &doc)
{
    const QString terms =
        ReadValue("SELECT DESCRICAO FROM COND_PAG WHERE CODIGO_COND_PAG = :CODIGO", {{"CODIGO", doc.paymentTerm}})
            .toString();
    // The rules want a due date or terms, and a credit note has no place for the date.
    if (!terms.trimmed().isEmpty() || doc.type == ClientType::CreditNote || !doc.dueDate.isValid())
        xml.Group("PaymentTerms", [&] { xml.Text("Note", terms, 200); });
}

QByteArray BuildCIUSPT(int docCode, const TCIUSOptions &options)
{
    // Lives until the return, so that loading the document and the later queries of the writers
    // all run under it.
    const TSnapshot snapshot;
    // Throws when the document does not exist.
    const TClientDoc doc = LoadClientDoc(docCode).value();
    const std::vector<TClientDoc> corrected = CorrectedDocs(doc);
    const QString root = doc.type == ClientType::CreditNote ? "CreditNote" : "Invoice";

    TUblText xml;
    WriteOpening(xml, root);
    WriteHeader(xml, doc, root);
    WriteReferences(xml, doc, corrected, options);
    WriteUblParties(xml, doc);
    WritePaymentTerms(xml, doc);
    // These decimals are for the net and the price of the lines; the totals keep two.
    WriteUblMoney(xml, doc, corrected, options.format == TCIUSFormat::Sonae ? 5 : 8);
    xml.Line("</" + root + '>');
    return xml.Utf8();
}

bool ExportCIUSPT(int docCode, const TCIUSOptions &options, const QString &xmlFile)
{
    // The reason is dropped here; a caller who wants to show it asks ValidateDoc. A refused
    // document leaves the file untouched.
    if (!ValidateDoc(docCode).isEmpty())
        return false;
    SaveWholeFile(xmlFile, BuildCIUSPT(docCode, options));
    return true;
}
