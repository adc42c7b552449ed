/*
 * Turns a document or receipt of the company into the XML request that registers it at the tax
 * authority. ATRequestOf loads the document by its code and picks the function that fits its type;
 * guides go to CorpoDocumentoTransporte. The functions for invoices, working documents and
 * receipts start from one common header and fill one writer, on which the small Write functions
 * append their elements, so the order of the calls is the order in the XML. Lines are not sent
 * singly: they are added up by TSummaryKey, and each key becomes one LineSummary.
 */
#include "atcomm/authority/atrequests.h"

#include "atcomm/authority/guiderequest.h"
#include "atcomm/authority/requestwriter.h"
#include "certification/atanswers.h"
#include "certification/keys.h"
#include "certification/signature.h"
#include "certification/taxrules.h"
#include "documents/print/printtexts.h"
#include "documents/print/qrcode.h"
#include "documents/reported.h"
#include "frame/company/company.h"
#include "frame/values/rounding.h"
#include "receivables/receipt/receipt.h"

#include <cmath>

namespace {

constexpr const char *DocumentsSpace = "http://factemi.at.min_financas.pt/documents";

// What lines have in common that are added up in one summary. It holds values as they are written, so that lines whose
// summaries would read the same are one, whatever else their columns hold.
struct TSummaryKey
{
    QString exemptionCode;  // empty unless the rate is 0
    long double rate;
    // For invoices and working documents this is what OriginCode gives for the line, for receipts
    // the code of the settled document. OriginOf turns it back into a reference and a date.
    int origin;
    QString region;

    // The map of the receipts sorts by this, so it also fixes the order in which their summaries
    // are written. A new field must be added here too, or lines that differ in it would be merged.
    bool operator<(const TSummaryKey &other) const
    {
        return std::tie(exemptionCode, rate, origin, region)
               < std::tie(other.exemptionCode, other.rate, other.origin, other.region);
    }
};

// Makes lines comparable. An exemption code left on a line with a rate above 0 is dropped, and a
// blank region becomes that of the company, so neither splits a summary.
TSummaryKey KeyOf(const TLineVAT &vat, int origin)
{
    // Rounded before it is compared, as the key is matched exactly: 22.999 and 23 both become
    // 23.00 and share a summary.
    const long double rate = VarRound(vat.rate, 2);
    const QString region = vat.region.trimmed();
    return {rate == 0 ? NormalizeExemptionCode(vat.exemptionCode) : QString(), rate, origin,
            region.isEmpty() ? GetCompanyTaxRegion() : region};
}

// The opening that the three requests have in common. Callers append their own element to the
// writer and then take the finished request from it.
TRequestWriter CabecalhoDocumentosAT(const QString &request)
{
    TRequestWriter xml(request, DocumentsSpace, TRequestWriter::Qualified);
    xml.Value("eFaturaMDVersion", "0.0.1");
    xml.Value("AuditFileVersion", "1.04_01");
    xml.Value("TaxRegistrationNumber", NormalizeNIF(Company().taxNumber));
    xml.Value("TaxEntity", "Global");
    xml.Text("SoftwareCertificateNumber", GetSoftwareCertNumber(), 20);
    return xml;
}

void WriteIdentity(TRequestWriter &xml, const TClientDoc &doc, const char *number, const char *date)
{
    // The element names differ from one request to the next, so the caller passes them. A document
    // without an ATCUD is sent with "0".
    xml.Value(number, DocIdText(doc));
    xml.Text("ATCUD", doc.issue.atcud, 100, "0");
    xml.Date(date, doc.issueDate);
}

void WriteCustomer(TRequestWriter &xml, const TClientDoc &doc)
{
    const auto [country, number] = BuyerTaxId(doc);
    // Whoever gave none has no country's number, wherever he lives.
    const bool plain = country == "PT" || number == FinalConsumerNIF;
    // The number of a foreign buyer carries its country in front: ES and B12345678 become
    // ESB12345678. Portuguese numbers and that of the final consumer stay as they are.
    xml.Text("CustomerTaxID", plain ? number : country + number, 30);
    xml.Text("CustomerTaxIDCountry", country, 2);
}

// The given name also forms that of the date: "InvoiceStatus" is followed by "InvoiceStatusDate".
void WriteStatus(TRequestWriter &xml, const TClientDoc &doc, const QString &status)
{
    xml.Element("DocumentStatus", [&] {
        xml.Value(status, doc.state == DocState::Cancelled ? "A" : "N");
        // The date belongs to the status: the moment of cancelling if there is one, otherwise the
        // moment of entry.
        xml.Moment(status + "Date", doc.cancelled.moment.isValid() ? doc.cancelled.moment : EntryMoment(doc));
    });
}

void WriteHashCharacters(TRequestWriter &xml, const TClientDoc &doc)
{
    const QString characters = SignatureCharacters(doc.issue.hash);
    // All three must hold: a real series, a type that gets signed, and exactly four characters
    // taken from the hash. Otherwise "0" says that there is no signature.
    const bool isSigned = doc.series > 0 && IsSignedDocType(doc.type) && characters.size() == 4;
    xml.Text("HashCharacters", isSigned ? characters : "0", 4);
}

void WriteOrigin(TRequestWriter &xml, const TOrigin &origin, const char *element, const char *date)
{
    xml.Element(element, [&] {
        xml.Text("OriginatingON", origin.reference, 60);
        xml.Date(date, origin.date);
    });
}

// The amount is written without its sign, so a negative one changes sides instead: -50 on a credit
// document becomes D with 50.00.
void WriteAmountAndTax(TRequestWriter &xml, const TSummaryKey &key, long double amount, bool debit,
                       bool ofReceipt = false)
{
    // Rounded before the comparison, so that a tiny negative remainder that is written as zero
    // does not change sides.
    xml.Value("DebitCreditIndicator", debit != (VarRound(amount, LineDecimals) < 0) ? "D" : "C");
    xml.Amount("Amount", std::fabs(amount));
    const QString code = SaftTaxCode(key.rate, key.exemptionCode, !ofReceipt);
    xml.Element("Tax", [&] {
        // The codes NS and NA both mean that the line is outside VAT, so they change the tax type
        // as well.
        xml.Value("TaxType", code == "NS" || code == "NA" ? "NS" : "IVA");
        xml.Text("TaxCountryRegion", key.region, 5, "PT");
        xml.Value("TaxCode", code);
        xml.Amount("TaxPercentage", key.rate);
    });
    xml.Text("TaxExemptionCode", key.exemptionCode, 30);
}

// Two lines of 10 and 5 with the same rate, region and origin give one summary of 15; a different
// origin would make it two.
void ResumoLinhas(TRequestWriter &xml, const TClientDoc &doc)
{
    const bool working = ATOperationOf(doc.type) == TATOperation::RegisterWork;
    // Debit and credit notes name their origin as a Reference after the tax point date, other
    // documents as OrderReferences before it. Lines without an origin get neither.
    const bool corrects = IsOneOf(doc.type, {ClientType::DebitNote, ClientType::CreditNote});
    auto summaries =
        SumLines(doc.lines, [working](const TDocLine &line) { return KeyOf(line.vat, OriginCode(line, working)); });
    // The service takes no document without one.
    if (summaries.empty())
        summaries[KeyOf({}, 0)] = {};
    for (const auto &[key, sums] : summaries) {
        const auto origin = OriginOf(key.origin, true);
        xml.Element("LineSummary", [&] {
            if (origin && !corrects)
                WriteOrigin(xml, *origin, "OrderReferences", "OrderDate");
            xml.Date("TaxPointDate", TaxPointDate(doc));
            if (origin && corrects)
                xml.Text("Reference", origin->reference, 60);
            WriteAmountAndTax(xml, key, sums.net, BringsGoodsIn(doc.type));
        });
    }
}

// A summary stands for one settled document and one kind of VAT, so an invoice with two rates that
// is paid by one receipt gives two.
void ResumoLinhasRecibo(TRequestWriter &xml, const TReceipt &receipt)
{
    struct TSettled
    {
        long double base = 0;
        // The same for all lines of one key, because the key holds the document's code. That is
        // why the loop may simply overwrite it.
        bool ofCreditNote = false;
    };
    std::map<TSummaryKey, TSettled> summaries;
    for (const TReceiptLine &line : receipt.lines) {
        // A balance, or a document that a repair has dropped.
        if (line.doc.type == ClientType::None)
            continue;
        TSettled &settled = summaries[KeyOf(line.vatKind.value_or(TLineVAT()), line.doc.code)];
        // Each line is rounded before it is added: twice 10.004 gives 20.00, where rounding the
        // sum would give 20.01.
        settled = {settled.base + VarRound(line.base, 2), line.doc.Sign() < 0};
    }
    for (const auto &[key, settled] : summaries) {
        xml.Element("LineSummary", [&] {
            // The origin is required here, unlike in ResumoLinhas: value() throws if OriginOf
            // finds none.
            WriteOrigin(xml, OriginOf(key.origin, true).value(), "SourceDocumentID", "InvoiceDate");
            // A settled credit note goes on the debit side and other documents on the credit side,
            // unless the base is negative.
            WriteAmountAndTax(xml, key, settled.base, settled.ofCreditNote, true);
        });
    }
}

void WriteTotals(TRequestWriter &xml, const TClientDoc &doc)
{
    xml.Element("DocumentTotals", [&] {
        xml.Amount("TaxPayable", doc.totals.vat.first);
        // Net is what remains of the gross total after VAT, not a sum of its own, so the three
        // figures agree: 123.00 with 23.00 of VAT gives 100.00.
        xml.Amount("NetTotal", GrossTotal(doc) - doc.totals.vat.first);
        xml.Amount("GrossTotal", GrossTotal(doc));
    });
}

void WriteWithholding(TRequestWriter &xml, const QString &tax, long double amount)
{
    xml.Element("WithholdingTax", [&] {
        xml.Text("WithholdingTaxType", tax, 3);
        xml.Amount("WithholdingTaxAmount", amount);
    });
}

// Writes one element for each pair of rate and tax, so lines withheld at two rates give two. Lines
// without withholding form groups with rate 0 and are skipped.
void RetencoesNaFonte(TRequestWriter &xml, const TClientDoc &doc)
{
    const auto rateAndTax = [](const TDocLine &line) { return std::pair(line.withholding, line.withholdingCode); };
    for (const auto &[key, sums] : SumLines(doc.lines, rateAndTax)) {
        if (key.first > 0)
            WriteWithholding(xml, key.second, sums.withholding);
    }
}

// Turns a document that was not found into the EDatabaseError that callers expect, so the code
// after it can rely on having one.
template <class Doc>
Doc Existing(std::optional<Doc> doc)
{
    if (!doc)
        throw EDatabaseError(EDatabaseError::NotFound, "O documento não existe.");
    return std::move(*doc);
}

}  // namespace

// The type is known only once the document is loaded. A receipt is therefore read a second time,
// with the lines that tell what it settles.
QByteArray ATRequestOf(int docCode)
{
    const TClientDoc doc = Existing(LoadClientDoc(docCode));
    switch (ATOperationOf(doc.type)) {
    case TATOperation::RegisterWork: return CorpoRegisterWork(doc);
    case TATOperation::RegisterPayment: return CorpoRegisterPayment(Existing(LoadReceipt(docCode)));
    case TATOperation::SendTransport: return CorpoDocumentoTransporte(doc);
    // Takes every type that has no operation of its own above, so a new operation needs its case
    // here or it would be sent as an invoice.
    default: return CorpoRegisterInvoice(doc);
    }
}

QByteArray CorpoRegisterInvoice(const TClientDoc &doc)
{
    TRequestWriter xml = CabecalhoDocumentosAT("RegisterInvoiceRequest");
    xml.Element("InvoiceData", [&] {
        WriteIdentity(xml, doc, "InvoiceNo", "InvoiceDate");
        // The invoice-receipt is the one type whose code is set here; the others take theirs from
        // InvoiceDocTypeCode.
        xml.Value("InvoiceType", doc.type == ClientType::InvoiceReceipt ? "FR" : InvoiceDocTypeCode(doc.type));
        xml.Value("SelfBillingIndicator", "0");
        WriteCustomer(xml, doc);
        WriteStatus(xml, doc, "InvoiceStatus");
        WriteHashCharacters(xml, doc);
        xml.Value("CashVATSchemeIndicator", IsCashVATSeries(doc.seriesKind) ? "1" : "0");
        xml.Value("PaperLessIndicator", "0");
        xml.Moment("SystemEntryDate", EntryMoment(doc));
        ResumoLinhas(xml, doc);
        WriteTotals(xml, doc);
        // The lines are grouped only if the document as a whole has something withheld.
        if (doc.totals.withholding.first != 0)
            RetencoesNaFonte(xml, doc);
    });
    return xml.Request();
}

// Differs from an invoice in that it states neither a cash VAT scheme nor withholding.
QByteArray CorpoRegisterWork(const TClientDoc &doc)
{
    TRequestWriter xml = CabecalhoDocumentosAT("RegisterWorkRequest");
    xml.Element("WorkData", [&] {
        WriteIdentity(xml, doc, "DocumentNumber", "WorkDate");
        xml.Value("WorkType", DocTypeToSaftCode(doc.type));
        WriteCustomer(xml, doc);
        WriteStatus(xml, doc, "WorkStatus");
        WriteHashCharacters(xml, doc);
        xml.Moment("SystemEntryDate", EntryMoment(doc));
        ResumoLinhas(xml, doc);
        WriteTotals(xml, doc);
    });
    return xml.Request();
}

// Identity, customer, status and totals come from the header of the receipt, the summaries from
// its lines. No hash characters are written.
QByteArray CorpoRegisterPayment(const TReceipt &receipt)
{
    const TClientDoc &doc = receipt.header;
    TRequestWriter xml = CabecalhoDocumentosAT("RegisterPaymentRequest");
    xml.Element("PaymentData", [&] {
        WriteIdentity(xml, doc, "PaymentRefNo", "TransactionDate");
        xml.Value("PaymentType", "RC");
        WriteCustomer(xml, doc);
        WriteStatus(xml, doc, "PaymentStatus");
        xml.Moment("SystemEntryDate", EntryMoment(doc));
        ResumoLinhasRecibo(xml, receipt);
        WriteTotals(xml, doc);
        // A receipt knows just the total withheld, so there is one element with an empty tax type.
        // The amount goes without its sign.
        if (doc.totals.withholding.first != 0)
            WriteWithholding(xml, {}, std::fabs(doc.totals.withholding.first));
    });
    return xml.Request();
}
