/*
 * Answers the fields of a print template for a receipt and builds the content of its QR code. The
 * constructor works out the document lines and the VAT per rate once, and later calls read from
 * these lists. Prepare may refuse the template or the receipt. Text asks the line, party, header
 * and VAT groups in turn until one recognises the field, and Picture draws the QR code. The
 * amounts of that code come from the receipt's own totals and lines, not from the printed VAT
 * rows.
 */
#include "receivables/receipt/receiptfields.h"

#include "certification/series.h"
#include "documents/print/docprint.h"
#include "documents/print/printchecks.h"
#include "documents/print/qrcode.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/values/amountwords.h"
#include "frame/values/rounding.h"
#include "platform/text/mask.h"
#include "printing/fields/postalline.h"
#include "printing/fields/receiptfields.h"
#include "printing/template/template.h"

#include <algorithm>

using enum TReceiptField;

static QString Money(long double amount)
{
    return FormatMask(Company().mask1, amount);
}

// Of the rates above zero, ascending, with credit notes taken off.
static std::vector<TVATRow> SettledVAT(const TReceipt &receipt)
{
    // Lines that share a rate end up in one row: 100.00 with 23.00 of VAT on an invoice, less
    // 40.00 with 9.20 on a credit note, gives 60.00 and 13.80. The map keeps its keys sorted,
    // which is what puts the rows in ascending order.
    std::map<long double, TVATRow> byRate;
    for (const TReceiptLine &line : receipt.lines) {
        // A line may have no VAT kind, so that is tested before its rate is read.
        if (!receipt.DetailsVAT() || !line.vatKind || line.vatKind->rate <= 0)
            continue;
        TVATRow &row = byRate[line.vatKind->rate];
        row.rate = line.vatKind->rate;
        row.base += line.doc.Sign() * line.base;
        row.vat += line.doc.Sign() * line.vat;
    }
    std::vector<TVATRow> rows;
    for (const auto &[rate, row] : byRate) {
        // A credit note may have taken all that the invoice had at a rate.
        if (VarRound(row.base, Company().mask1) != 0 || VarRound(row.vat, Company().mask1) != 0)
            rows.push_back(row);
    }
    return rows;
}

// What a template must show depends on the receipt: its type, its issue date, whether it details
// VAT and the client's country.
static QString MissingFields(const TReceipt &receipt, const TTemplate &printed, bool ticket)
{
    static const TTemplateFields catalogue = ReceiptTemplateFields();
    const auto shows = [&printed](TReceiptField field) { return printed.ShowsField(int(field)); };
    TMissingFields missing;
    // A field passed here has to be in the catalogue, because its caption is read from the entry
    // found even when the field turns out not to be required.
    const auto require = [&](TReceiptField field, bool required = true) {
        missing.Require(!required || shows(field),
                        std::ranges::find(catalogue, int(field), &TTemplateField::fieldId)->caption);
    };
    missing.RequireIssuer(printed);
    for (const TReceiptField field : {Cancelled, IssueDate, Number, CopyCaption, ProcessedBy, Type})
        require(field);
    require(VATRegime, receipt.DetailsVAT());
    require(VATTable, receipt.DetailsVAT() && ticket);
    // The issue date decides whether the two codes are required, not today's date, so an older
    // receipt that is printed again is judged by its own day.
    require(QRCode, !receipt.IsRectification() && QRCodeInForce(receipt.header.issueDate));
    require(ATCUD, !receipt.IsRectification() && ATCUDInForce(receipt.header.issueDate));
    require(PartyCountry, PrepareDocPrintCountry(receipt.header.code).code != "PT");
    // Other than on a ticket, the three separate columns can stand in for the table, but just one
    // or two of them cannot.
    if (receipt.DetailsVAT() && !ticket) {
        missing.RequireOneOf(shows(VATTable) || (shows(VATRates) && shows(VATBases) && shows(VATAmounts)),
                             "\"Docum.: IVAS: Taxas/Incid./Valores\"",
                             "\"Docum.: IVAS: Taxas (%)\" + \"Docum.: IVAS: Incidências\" + \"Docum.: IVAS: Valores\"");
    }
    return missing.Text();
}

// Nothing means that the field does not belong to a line, and the caller goes on to the next
// group. An empty text is an answer: the field is a line's and prints blank.
static std::optional<QString> LineText(TReceiptField field, const TReceiptLine &line)
{
    const TSettledDoc &doc = line.doc;
    switch (field) {
    case LineType: return doc.typeName;
    case LineNumber: return doc.number > 0 ? QString::number(doc.type) + ' ' + FormatDocNumber(doc.number) : "";
    case LineIssueDate: return PrintedDate(doc.issueDate);
    case LineDueDate: return PrintedDate(doc.dueDate);
    // With their signs, so that the client can add them up.
    case LineTotal: return doc.code == 0 ? "" : Money(doc.Sign() * doc.total);
    case LineWithholding: return Money(doc.Sign() * line.withholding);
    case LineSettled: return Money(doc.Sign() * doc.amount);
    case LineOpen: return Money(doc.Sign() * doc.open);
    case LinePartyReference: return doc.clientReference;
    default: return std::nullopt;
    }
}

// Both lists are taken from the receipt here and not refreshed later, so the copies of one print
// run show the same lines. The VAT rows stay empty when the receipt does not detail VAT.
TReceiptFields::TReceiptFields(const TReceipt &receipt, TAsk &ask)
    : TDocFields(ask), m_receipt(receipt), m_rows(receipt.DocLines()), m_vatRows(SettledVAT(receipt))
{
}

// An empty text lets the printing go on. The first refusal wins: the template's missing fields,
// then a document without lines, then the issuer's tax number. A chained call skips these checks.
QString TReceiptFields::Prepare(const TTemplateCall &call)
{
    if (call.chained)
        return {};
    const TClientDoc &header = m_receipt.header;
    QString refusal =
        RefuseTemplate(*call.printed, MissingFields(m_receipt, *call.printed, call.kind == TTemplateKind::Ticket));
    if (refusal.isEmpty())
        refusal = RefuseDocWithoutLines(header.type, header.code, header.issue.number);
    return refusal.isEmpty() ? RefuseIssuerTaxNumber() : refusal;
}

// A row past the end is allowed: with 3 rows, row 3 makes a line field fall through the other
// groups and print blank. A negative row is not, as it would be used as an index.
QString TReceiptFields::Text(const TTemplateCall &call, int row)
{
    const auto field = TReceiptField(call.fieldId);
    std::optional<QString> text = row < RowCount() ? LineText(field, m_rows[size_t(row)]) : std::nullopt;
    if (!text)
        text = PartyText(field);
    if (!text)
        text = HeaderText(field, call.copyIndex);
    if (!text)
        text = VATText(field);
    return text.value_or(QString());
}

QImage TReceiptFields::Picture(const TTemplateCall &call, int)
{
    return call.fieldId == int(QRCode) ? DrawQRCodeImage(BuildQRCodeContentATReceipt(m_receipt)) : QImage();
}

// Name, tax number and addresses come from the receipt's header, as they were stored with it.
// Telephones, contact, notes and the like are looked up on the client's card while printing, so a
// later print may differ in those.
std::optional<QString> TReceiptFields::PartyText(TReceiptField field) const
{
    const TClientDoc &header = m_receipt.header;
    const auto card = [&header](const char *column) {
        return LookupText(column, "CLIENTES", "CODIGO_CLIENTE", header.client);
    };
    // An address without a known country prints as Portugal, for billing and delivery alike.
    const auto country = [](const TAddress &address) {
        const QString name = CountryName(address.country);
        return name.isEmpty() ? "Portugal" : name;
    };
    switch (field) {
    case PartyName: return header.name;
    case PartyTaxNumber: return PrintedTaxNumber(header, PrepareDocPrintCountry(header.code).nifWithCountry);
    case PartyNumber: return card("NUMERO");
    case PartyStreet: return header.billing.street;
    case PartyTown: return header.billing.town;
    case PartyPostcode: return header.billing.postalCode;
    case PartyPostalLine: return PostalLine(header.billing.postalCode, header.billing.town);
    case PartyCountry: return country(header.billing);
    case PartyContact: return card("CONTACTO");
    case PartyContactPhone: return card("CONT_TEL");
    case PartyContactMobile: return card("CONT_TELE");
    case PartyEmail: return ConsentedEmail(header.client, false);
    case PartyFax: return card("FAX");
    case PartyNotes: return card("OBSERVACOES");
    case PartyPhone: return card("TELEFONE");
    // Two lookups: the card gives the code of the type, and that code gives its description. A
    // blank code becomes 0.
    case PartyType: return LookupText("DESCRICAO", "TIPOS_CLIENTE", "CODIGO_TIPO", card("TIPO").toInt());
    case PartyWeb: return card("URL");
    case DeliveryStreet: return header.delivery.street;
    case DeliveryTown: return header.delivery.town;
    case DeliveryPostcode: return header.delivery.postalCode;
    case DeliveryCountry: return country(header.delivery);
    default: return std::nullopt;
    }
}

std::optional<QString> TReceiptFields::HeaderText(TReceiptField field, int copyIndex) const
{
    const TClientDoc &header = m_receipt.header;
    const TCompany &company = Company();
    switch (field) {
    case Type: return ReceiptCaption(header.type);
    case Number: return DocIdText(header);
    case IssueDate: return PrintedDate(header.issueDate);
    case CopyCaption: return CopyCaptionText(copyIndex, WasDocPrinted(header.code));
    case Cancelled: return header.state == DocState::Cancelled ? m_receipt.StateName() : "";
    case ProcessedBy: return ProcessedByText(header, false);
    case ATCUD: return ATCUDText(header);
    // A rectification always prints the cash-VAT regime, whatever kind of series it was issued in.
    case VATRegime: return VATRegimeText(m_receipt.IsRectification() ? SeriesKind::CashVAT : header.seriesKind);
    case Notes: return header.notes;
    case PaymentMode: return LookupText("DESCRICAO", "MODOPAG", "CODIGO_MODO_PAG", header.paymentMode);
    case User: return LookupText("NOME", "USERS", "CODIGO_UTILIZADOR", header.issue.user);
    case Currency: return CurrencySymbol(company.mask1);
    // The figures and the words below both start from ShownTotal, and have to go on doing so, or
    // the receipt could state two different totals.
    case Total: return Money(m_receipt.ShownTotal());
    case TotalInWords: return AmountInWords(company.mask1, company.currency1, company.cents1, m_receipt.ShownTotal());
    case ChequeBank: return header.cheque.bank;
    case ChequeDate: return PrintedDate(header.cheque.date);
    case ChequeNumber: return header.cheque.number;
    default: return std::nullopt;
    }
}

std::optional<QString> TReceiptFields::VATText(TReceiptField field) const
{
    // Without rows there is no answer at all, which keeps the column headings from being printed
    // above nothing.
    if (m_vatRows.empty())
        return std::nullopt;
    const QString &mask = Company().mask1;
    switch (field) {
    case VATTable: return "Tx.  Incidência   Valor IVA\r\n" + VATTableText(m_vatRows, mask);
    case VATRates: return "Taxa\r\n" + VATRatesText(m_vatRows);
    case VATBases: return "Incidência\r\n" + VATColumnText(m_vatRows, &TVATRow::base, mask);
    case VATAmounts: return "Valor de IVA\r\n" + VATColumnText(m_vatRows, &TVATRow::vat, mask);
    default: return std::nullopt;
    }
}

QString BuildQRCodeContentATReceipt(const TReceipt &receipt)
{
    const TDocTotals &totals = receipt.header.totals;
    // The header's total leaves out what the client withheld, so it is added back: 98.00 paid and
    // 25.00 withheld make 123.00.
    TQRAmounts amounts{.vat = totals.vat.first,
                       .total = totals.total.first + totals.withholding.first,
                       .withholding = totals.withholding.first};
    long double untaxed = totals.total.first;

    long double settled = 0, withheld = 0;
    for (const TReceiptLine &line : receipt.lines) {
        // A line without a stored document gets a sign of 0 and so adds nothing to the sums.
        const int sign = line.doc.code > 0 ? line.doc.Sign() : 0;
        if (receipt.DetailsVAT() && line.vatKind) {
            // Groups go by the whole VAT kind, not just by its rate as the printed rows do. The
            // insertion may move the list's elements, so the iterator that it returns replaces the
            // old one.
            auto group = std::ranges::find(amounts.groups, *line.vatKind, &TVATGroup::kind);
            if (group == amounts.groups.end())
                group = amounts.groups.insert(group, {*line.vatKind});
            // Each line is rounded before it is added: three bases of 3.333 make 9.99 here, not
            // 10.00.
            group->net += sign * VarRound(line.base, 2);
            group->vat += sign * VarRound(line.vat, 2);
        }
        settled += sign * VarRound(receipt.DetailsVAT() ? line.base : line.doc.amount + line.withholding, 2);
        withheld += receipt.DetailsVAT() ? 0 : sign * line.withholding;
    }
    // What the credit notes of an invoice have taken back whole is not there.
    std::erase_if(amounts.groups,
                  [](const TVATGroup &group) { return VarRound(group.net, 2) == 0 && VarRound(group.vat, 2) == 0; });
    // Its own total is nothing: the code says what the "Regularização" balanced.
    if (receipt.header.type == ClientType::Compensation && VarRound(settled, 2) != 0) {
        // An invoice settled by 90.00 with 10.00 withheld, against a note of 90.00 with nothing
        // withheld, gives 100.00 - 90.00 = 10.00 settled and 10.00 withheld. The signs are
        // dropped, since the notes may outweigh the invoices.
        untaxed = amounts.total = std::fabs(settled);
        amounts.withholding = VarRound(std::fabs(withheld), 2);
    }
    // The loop collected no groups in this case, so a single one carries the whole amount.
    if (!receipt.DetailsVAT())
        amounts.groups = {{.kind = {.exemptionCode = "M99"}, .net = untaxed}};
    return QRCodeContent(receipt.header, amounts);
}
