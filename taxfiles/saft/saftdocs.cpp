/*
 * Turns documents into the XML of one section of the audit file. Write loads a document by its
 * code and sends it to the writer of its section, and these writers share the smaller ones for
 * identity, status, lines, tax and totals. On the way the lines add to the debit, credit and
 * quantity sums, and the masters are told which taxes occur. WriteControlTotals is therefore
 * complete only after the last Write, though its numbers stand before the documents. Elements go
 * out in the order of the schema, so the calls cannot be rearranged.
 */
#include "taxfiles/saft/saftdocs.h"

#include "certification/taxrules.h"
#include "documents/print/printtexts.h"
#include "documents/reported.h"
#include "frame/values/rounding.h"
#include "receivables/receipt/receipt.h"
#include "taxfiles/saft/saftmasters.h"
#include "taxfiles/xmllines.h"

#include <cmath>

static qint64 Millionths(long double value)
{
    // The nearest millionth, halves away from zero: 0.1234567 becomes 123457.
    return std::llround(value * 1e6L);
}

// To four decimals, ties to even.
static long double Fixed4(qint64 millionths)
{
    // A hundred millionths make one ten-thousandth. 1234550 gives 12345.5, which goes to the even
    // 12346 and so to 1.2346, while 1234450 gives 12344.5 and 1.2344. Ties go this way under the
    // default rounding mode.
    return std::nearbyint(millionths / 100.0L) / 1e4L;
}

// The schema wants the original of a copy in a stricter form than the user may type it, and than older data hold it.
static QString HashControlOf(const TClientDoc &doc)
{
    static const QRegularExpression manual("^([0-9]+-[A-Z]{2}M )(.*)/(.*)$");
    static const QRegularExpression withoutType("^([0-9]+-[A-Z]{2})D? ([0-9]+/[0-9]+)$");
    const QString &stored = doc.issue.hashControl;
    // Without a hyphen the value names no original, and passes unchanged.
    if (!stored.contains('-'))
        return stored;
    // The middle part is greedy and runs to the last slash. "1-FTM A 1/b23" is split into "A 1"
    // and "b23", loses the space and the letter, and becomes "1-FTM A1/23". A part with nothing
    // left becomes 0.
    if (const auto parts = manual.match(stored); parts.hasMatch()) {
        const auto without = [&parts](int part, const char *unwanted) {
            return parts.captured(part).remove(QRegularExpression(unwanted)).leftJustified(1, '0');
        };
        return parts.captured(1) + without(2, "[ /^]") + '/' + without(3, "[^0-9]");
    }
    // Puts in the type number that older texts lack: with type 7, "1-FT 5/12" becomes "1-FTD 7
    // 5/12". A text that already has the number does not match and stays as it is.
    return QString(stored).replace(withoutType, "\\1D " + QString::number(doc.type) + " \\2");
}

void TSaftDocs::Write(int docCode)
{
    // Cancelled documents count here too, unlike in the sums of debit, credit and quantity.
    ++m_docs;
    switch (m_section) {
    case TSaftSection::SalesInvoices: return WriteInvoice(LoadClientDoc(docCode).value());
    case TSaftSection::MovementOfGoods: return WriteStockMovement(LoadClientDoc(docCode).value());
    case TSaftSection::WorkingDocuments: return WriteWorkDocument(LoadClientDoc(docCode).value());
    case TSaftSection::Payments: return WritePayment(LoadReceipt(docCode).value());
    }
}

void TSaftDocs::WriteControlTotals(TXmlLines &xml) const
{
    if (IsGuide()) {
        xml.Value("NumberOfMovementLines", m_lines);
        // Lines taken back may outnumber the others, and the schema has no quantity below zero.
        xml.Amount("TotalQuantityIssued", std::abs(m_quantity) / 1e6L, 6);
        return;
    }
    xml.Value("NumberOfEntries", m_docs);
    xml.Amount("TotalDebit", Fixed4(m_debit), 2);
    xml.Amount("TotalCredit", Fixed4(m_credit), 2);
}

void TSaftDocs::WriteInvoice(const TClientDoc &doc)
{
    m_xml.Element("Invoice", [&] {
        WriteIdentity("InvoiceNo", doc);
        WriteStatus(doc, "InvoiceStatus", "InvoiceStatusDate", "SourceBilling");
        WriteSignature(doc);
        m_xml.Date("InvoiceDate", doc.issueDate);
        m_xml.Value("InvoiceType", doc.type == ClientType::InvoiceReceipt ? "FR" : DocTypeToSaftCode(doc.type));
        m_xml.Element("SpecialRegimes", [&] {
            m_xml.Value("SelfBillingIndicator", "0");
            m_xml.Value("CashVATSchemeIndicator", IsCashVATSeries(doc.seriesKind) ? "1" : "0");
            m_xml.Value("ThirdPartiesBillingIndicator", "0");
        });
        m_xml.Text("SourceID", m_masters.UserName(doc.issue.user), 30);
        m_xml.Moment("SystemEntryDate", EntryMoment(doc));
        m_xml.Value("CustomerID", m_masters.BuyerId(doc));
        // A simplified invoice goes without shipping data, but names its payment in WriteTotals.
        if (doc.type != ClientType::SimplifiedInvoice)
            WriteShipping(doc);
        WriteLines(doc);
        WriteTotals(doc);
        WriteWithholding(doc.totals.withholding.first);
    });
}

void TSaftDocs::WriteStockMovement(const TClientDoc &doc)
{
    m_xml.Element("StockMovement", [&] {
        WriteIdentity("DocumentNumber", doc);
        WriteStatus(doc, "MovementStatus", "MovementStatusDate", "SourceBilling");
        WriteSignature(doc);
        m_xml.Date("MovementDate", doc.issueDate);
        m_xml.Value("MovementType", DocTypeToSaftCode(doc.type));
        m_xml.Moment("SystemEntryDate", EntryMoment(doc));
        // The schema has the client before the user here, the other way round from WriteInvoice.
        m_xml.Value("CustomerID", m_masters.ClientId(doc));
        m_xml.Text("SourceID", m_masters.UserName(doc.issue.user), 30);
        WriteShipping(doc);
        m_xml.Moment("MovementStartTime", MovementStart(doc));
        m_xml.TextOr("ATDocCodeID", doc.transportCode, 200);
        WriteLines(doc);
        WriteTotals(doc);
    });
}

void TSaftDocs::WriteWorkDocument(const TClientDoc &doc)
{
    m_xml.Element("WorkDocument", [&] {
        WriteIdentity("DocumentNumber", doc);
        WriteStatus(doc, "WorkStatus", "WorkStatusDate", "SourceBilling");
        WriteSignature(doc);
        m_xml.Date("WorkDate", doc.issueDate);
        // Until then the standard had one code for them all.
        m_xml.Value("WorkType", doc.issueDate <= QDate(2017, 6, 30) ? "DC" : DocTypeToSaftCode(doc.type));
        m_xml.Text("SourceID", m_masters.UserName(doc.issue.user), 30);
        m_xml.Moment("SystemEntryDate", EntryMoment(doc));
        m_xml.Value("CustomerID", m_masters.ClientId(doc));
        WriteLines(doc);
        WriteTotals(doc);
    });
}

// The amounts are worked out before any XML, because the payment mode stands ahead of the lines.
// With cash VAT the receipt's own lines are used, each with its base and its tax. Otherwise they
// come from DocLines, and no tax is written for them.
void TSaftDocs::WritePayment(const TReceipt &receipt)
{
    const TClientDoc &doc = receipt.header;
    const bool cashVAT = IsCashVATSeries(doc.seriesKind);
    // The balance of credit notes alone is no document, and one that a repair has dropped has nothing to be named by.
    TReceipt named = receipt;
    std::erase_if(named.lines, [](const TReceiptLine &line) { return line.doc.type == ClientType::None; });
    std::vector<TReceiptLine> lines = cashVAT ? named.lines : named.DocLines();
    // Older data have receipts of 0, and the schema no payment without a line.
    if (lines.empty())
        lines = named.lines;
    // Without cash VAT, a line with 100 paid and 25 withheld settles 125 of its document.
    const auto amountOf = [cashVAT](const TReceiptLine &line) {
        return VarRound(cashVAT ? line.base : line.doc.amount + line.withholding, 2);
    };

    // Sign() sets the lines off against each other: 100 with sign 1 and 30 with sign -1 settle 70.
    long double settled = 0;
    long double withheld = 0;
    for (const TReceiptLine &line : lines) {
        settled += line.doc.Sign() * amountOf(line);
        withheld += cashVAT ? 0 : line.doc.Sign() * line.withholding;
    }
    // The header of a compensation holds no amounts.
    const bool byLines = doc.type == ClientType::Compensation && VarRound(settled, 2) != 0;
    // The header total is without the withholding, which is added back: 100 and 25 withheld give a
    // gross of 125, while the payment mode still shows 100. A compensation whose lines come to
    // zero takes this way too.
    const long double gross = byLines ? settled : doc.totals.total.first + doc.totals.withholding.first;

    m_xml.Element("Payment", [&] {
        WriteIdentity("PaymentRefNo", doc);
        m_xml.Date("TransactionDate", doc.issueDate);
        m_xml.Value("PaymentType", DocTypeToSaftCode(doc.type, doc.seriesKind));
        WriteStatus(doc, "PaymentStatus", "PaymentStatusDate", "SourcePayment");
        WritePaymentMode("PaymentMethod", doc, byLines ? std::fabs(settled - withheld) : doc.totals.total.first);
        m_xml.Text("SourceID", m_masters.UserName(doc.issue.user), 30);
        m_xml.Moment("SystemEntryDate", EntryMoment(doc));
        m_xml.Value("CustomerID", m_masters.ClientId(doc));
        int number = 0;
        for (const TReceiptLine &line : lines) {
            // value() throws where no origin is found and so ends the export, which is why lines
            // without a document had to be dropped above.
            const TOrigin origin = OriginOf(line.doc.code, true).value();
            m_xml.Element("Line", [&] {
                m_xml.Value("LineNumber", ++number);
                m_xml.Element("SourceDocumentID", [&] {
                    m_xml.Text("OriginatingON", origin.reference, 60);
                    m_xml.Date("InvoiceDate", origin.date);
                });
                WriteSide(doc, amountOf(line), line.doc.Sign() < 0, 2);
                if (cashVAT)
                    WriteTax(line.vatKind.value_or(TLineVAT()));
            });
        }
        m_xml.Element("DocumentTotals", [&] {
            m_xml.Amount("TaxPayable", doc.totals.vat.first, 2);
            // From the header, a gross of 123 with 23 of VAT leaves 100 net. By lines nothing is
            // taken off, as there is no VAT in such a header.
            m_xml.Amount("NetTotal", std::fabs(byLines ? gross : gross - doc.totals.vat.first), 2);
            m_xml.Amount("GrossTotal", std::fabs(gross), 2);
        });
        WriteWithholding(std::fabs(byLines ? withheld : doc.totals.withholding.first));
    });
}

void TSaftDocs::WriteIdentity(const char *element, const TClientDoc &doc)
{
    m_xml.Value(element, DocIdText(doc));
    m_xml.TextOr("ATCUD", doc.issue.atcud, 100, "0");
}

void TSaftDocs::WriteStatus(const TClientDoc &doc, const char *status, const char *date, const char *source)
{
    // The moment decides, not the state. A cancelled document without a valid moment still gets
    // status A, but with its entry moment and issuing user, and no reason.
    const bool noted = doc.cancelled.moment.isValid();
    m_xml.Element("DocumentStatus", [&] {
        m_xml.Value(status, doc.state == DocState::Cancelled ? "A" : "N");
        m_xml.Moment(date, noted ? doc.cancelled.moment : EntryMoment(doc));
        if (noted)
            m_xml.TextOr("Reason", doc.cancelReason, 50);
        m_xml.Text("SourceID", m_masters.UserName(noted ? doc.cancelled.user.value_or(0) : doc.issue.user), 30);
        m_xml.Value(source, IsCopySeries(doc.seriesKind) ? "M" : "P");
    });
}

void TSaftDocs::WriteSignature(const TClientDoc &doc)
{
    const TIssue &issue = doc.issue;
    // Hash falls back to 0 in a transport file and for an unsigned document. HashControl is still
    // written for an unsigned one that names its original, except for guides.
    const bool isSigned = m_priced && !issue.hash.isEmpty();
    const bool namesOriginal = !IsGuide() && issue.hashControl.contains('-');
    m_xml.TextOr("Hash", isSigned ? issue.hash : "", 255, "0");
    m_xml.TextOr("HashControl", isSigned || namesOriginal ? HashControlOf(doc) : "", 255, "0");
}

void TSaftDocs::WriteShipping(const TClientDoc &doc)
{
    m_xml.Element("ShipTo", [&] { m_masters.WriteAddress(m_xml, "Address", doc.delivery); });
    m_xml.Element("ShipFrom", [&] {
        m_xml.TextOr("DeliveryID", VehicleOf(doc), 255, m_masters.ShippingName(doc.shippingMode));
        m_xml.Date("DeliveryDate", TaxPointDate(doc));
        m_masters.WriteAddress(m_xml, "Address", doc.loading);
    });
}

void TSaftDocs::WriteLines(const TClientDoc &doc)
{
    // Text rows take no number, so the numbering has no gaps: a text row between two articles
    // leaves them as 1 and 2.
    int number = 0;
    for (const TDocLine &line : doc.lines.rows) {
        if (!line.IsText())
            WriteLine(doc, line, ++number);
    }
    // The schema has no document without one.
    if (number == 0)
        WriteLine(doc, {.description = "Sem linhas com relevância fiscal"}, 1);
}

void TSaftDocs::WriteLine(const TClientDoc &doc, const TDocLine &line, int number)
{
    const bool working = m_section == TSaftSection::WorkingDocuments;
    // Decides where the origin goes. Debit and credit notes name it under References, with the
    // reason for the correction; other documents name it under OrderReferences, near the top of
    // the line.
    const bool corrects = IsOneOf(doc.type, {ClientType::DebitNote, ClientType::CreditNote});
    const auto origin = OriginOf(OriginCode(line, working), !working);
    const TSaftMasters::TProduct product = m_masters.ProductOf(line);
    const TLineSums sums = LineSums(line, doc.lines.pricing);
    ++m_lines;
    if (doc.state != DocState::Cancelled)
        m_quantity += Millionths(Fixed4(Millionths(line.quantity)));
    if (!working)
        m_masters.NoteTax(line.vat);

    m_xml.Element("Line", [&] {
        m_xml.Value("LineNumber", number);
        if (origin && !corrects)
            m_xml.Element("OrderReferences", [&] {
                m_xml.Text("OriginatingON", origin->reference, 60);
                m_xml.Date("OrderDate", origin->date);
            });
        m_xml.Value("ProductCode", product.code);
        m_xml.Text("ProductDescription", product.description, 200, 2);
        // Quantity and price lose their sign. A negative line is told only by the side that
        // WriteSide chooses.
        m_xml.Decimal("Quantity", std::fabs(line.quantity));
        m_xml.TextOr("UnitOfMeasure", line.unit, 20, "Un");
        if (m_priced && !line.IsText()) {
            // Starts from the net sum and the price after discount, so the unit price written has
            // the discount in it.
            const long double price = PriceThatGives(sums.net, line.quantity, line.price.first * DiscountFactor(line));
            m_xml.Decimal("UnitPrice", std::fabs(VarRound(price, LineDecimals)));
        } else
            m_xml.Value("UnitPrice", "0.00");
        if (!IsGuide())
            m_xml.Date("TaxPointDate", TaxPointDate(doc));
        if (origin && corrects)
            m_xml.Element("References", [&] {
                m_xml.Text("Reference", origin->reference, 60);
                m_xml.TextOr("Reason", line.reason, 50);
            });
        m_xml.Text("Description", line.description, IsGuide() ? 60 : 200, 1);
        if (!line.serials.isEmpty())
            m_xml.Element("ProductSerialNumber", [&] {
                for (const QString &serial : line.serials)
                    m_xml.Text("SerialNumber", serial, 100);
            });
        // Ends a line of a transport file here, with no tax and nothing added to debit or credit.
        // The text line that fills an empty document goes on below instead.
        if (!m_priced && !line.IsText())
            return m_xml.Value("CreditAmount", "0.00");
        // Documents that bring goods in stand on the debit side. The exception keeps the filling
        // text line of a guide on the credit side.
        WriteSide(doc, sums.net, BringsGoodsIn(doc.type) && !(IsGuide() && line.IsText()), LineDecimals);
        WriteTax(line.vat);
        // A gross of 30 and a net of 27 give 3. Equal sums give no element.
        if (sums.gross != sums.net)
            m_xml.Amount("SettlementAmount", std::fabs(sums.gross - sums.net), LineDecimals);
    });
}

void TSaftDocs::WriteSide(const TClientDoc &doc, long double amount, bool debit, int decimals)
{
    // Either condition alone makes a debit, both together a credit. Minus 20 on an invoice line is
    // written as a debit of 20, and minus 20 on a credit note as a credit of 20.
    const bool asDebit = debit != (amount < 0);
    m_xml.Amount(asDebit ? "DebitAmount" : "CreditAmount", std::fabs(amount), decimals);
    // A cancelled document shows its amounts but adds nothing to the control totals.
    if (doc.state != DocState::Cancelled)
        (asDebit ? m_debit : m_credit) += Millionths(std::fabs(amount));
}

void TSaftDocs::WriteTax(const TLineVAT &vat)
{
    const QString code = SaftTaxCode(vat.rate, vat.exemptionCode, m_section != TSaftSection::Payments);
    m_xml.Element("Tax", [&] {
        // NS and NA share one tax type, and only TaxCode below tells them apart.
        m_xml.Value("TaxType", code == "NS" || code == "NA" ? "NS" : "IVA");
        m_xml.Value("TaxCountryRegion", m_masters.RegionOf(vat));
        m_xml.Value("TaxCode", code);
        m_xml.Decimal("TaxPercentage", vat.rate);
    });
    // Any other rate is done here, since only a line without tax has to say why. A blank exemption
    // text is replaced, so the reason is not left empty.
    if (vat.rate != 0)
        return;
    m_xml.Text("TaxExemptionReason", vat.exemption.trimmed().isEmpty() ? "Não sujeito ou não tributado" : vat.exemption,
               60, 6);
    m_xml.Value("TaxExemptionCode", NormalizeExemptionCode(vat.exemptionCode));
}

void TSaftDocs::WriteTotals(const TClientDoc &doc)
{
    // A transport file shows zeros throughout. Net is taken from the other two, so that the three
    // agree: 123 gross and 23 of VAT give 100.
    const long double gross = m_priced ? GrossTotal(doc) : 0;
    const long double vat = m_priced ? doc.totals.vat.first : 0;
    m_xml.Element("DocumentTotals", [&] {
        m_xml.Amount("TaxPayable", vat, 2);
        m_xml.Amount("NetTotal", gross - vat, 2);
        m_xml.Amount("GrossTotal", gross, 2);
        if (doc.type == ClientType::SimplifiedInvoice)
            WritePaymentMode("Payment", doc, gross);
    });
}

void TSaftDocs::WritePaymentMode(const char *element, const TClientDoc &doc, long double amount)
{
    const QString mechanism = m_masters.PaymentMechanism(doc.paymentMode);
    // Without a mechanism the whole element is left out, amount and date included.
    if (mechanism.isEmpty())
        return;
    m_xml.Element(element, [&] {
        m_xml.Text("PaymentMechanism", mechanism, 255);
        m_xml.Amount("PaymentAmount", amount, 2);
        m_xml.Date("PaymentDate", doc.issueDate);
    });
}

void TSaftDocs::WriteWithholding(long double amount)
{
    // Rounded first, so that a remainder of the arithmetic such as 0.00001 makes no element. Zero
    // and negative amounts make none either.
    if (VarRound(amount, 4) > 0)
        m_xml.Element("WithholdingTax", [&] { m_xml.Amount("WithholdingTaxAmount", amount, 2); });
}
