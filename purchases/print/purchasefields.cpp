/*
 * Gives a purchase template the texts and pictures for its fields. The object works on its own
 * copy of the document, so adding VAT to the prices or a notice to the lines changes nothing for
 * the caller. Prepare has to come before the rows are asked for, because it may add or remove
 * lines. After that, Text looks for a field among those of the line and then among those of the
 * header, while Picture serves the article's photograph.
 */
#include "purchases/print/purchasefields.h"

#include "documents/print/printchecks.h"
#include "documents/print/printtexts.h"
#include "documents/totals.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/values/amountwords.h"
#include "frame/values/period.h"
#include "platform/files/pictures.h"
#include "platform/text/mask.h"
#include "printing/fields/postalline.h"
#include "printing/fields/purchasefields.h"
#include "printing/template/template.h"

using enum TPurchaseField;

// A type whose name already mentions the supplier, in capitals or not, stays as it is, so that the
// word is not printed twice.
QString PrintedPurchaseType(TSupplierType type)
{
    const QString name = DocTypeName(type);
    return name.contains("fornecedor", Qt::CaseInsensitive) ? name : name + " de Fornecedor";
}

TPurchaseFields::TPurchaseFields(const TSupplierDoc &doc, TAsk &ask)
    : TDocFields(ask), m_doc(doc), m_supplier(LoadSupplier(doc.supplier).value_or(TSupplier()))
{
    // Only the lines are turned into prices with VAT; the totals stay as they were stored.
    if (Company().purchasePricesIncludeVAT)
        m_doc.lines = WithVAT(doc.lines);
}

// A company's own templates may be older than the notice, or have lost it. There it opens the lines.
void TPurchaseFields::AddNotice(const TTemplate &printed)
{
    const QString notice = PurchaseNotice(m_doc.type);
    // An item that is switched off does not print, so it does not count. The notice may stand in
    // either the text or the description of an item.
    const bool hasIt = std::ranges::any_of(printed.items, [&notice](const TTemplateItem &item) {
        return item.active && (item.text == notice || item.description == notice);
    });
    std::vector<TDocLine> &rows = m_doc.lines.rows;
    // Text lines that hold the notice go first in either case. It is then not repeated where the
    // template prints it, nor doubled where it is put on top below.
    std::erase_if(rows, [&notice](const TDocLine &line) { return line.IsText() && line.shortDescription == notice; });
    if (!hasIt)
        rows.insert(rows.begin(), {.description = notice, .shortDescription = notice});
}

QString TPurchaseFields::Prepare(const TTemplateCall &call)
{
    // A chained template gets no notice of its own and, below, need not show the required fields.
    if (!call.chained)
        AddNotice(*call.printed);
    static const TTemplateFields catalogue = PurchaseTemplateFields();
    TMissingFields missing;
    // Each field in this list must also be in the catalogue, as the caption is read straight from
    // the entry found.
    for (const TPurchaseField field : {IssueDate, Number, CopyCaption, Type})
        missing.Require(call.chained || call.printed->ShowsField(int(field)),
                        std::ranges::find(catalogue, int(field), &TTemplateField::fieldId)->caption);
    return RefuseTemplate(*call.printed, missing.Text(), "Fornecedores");
}

// Takes the list by value, as it is sorted here and the line must keep its own order. The serials
// b2 and A1 become "(A1, b2)" on a new line below the description; without serials nothing is
// added, not even the line break.
static QString SerialsText(QStringList serials)
{
    serials.sort(Qt::CaseInsensitive);
    return serials.isEmpty() ? QString() : "\r\n(" + serials.join(", ") + ')';
}

// Nothing for a field that is not a line's.
static std::optional<QString> LineText(TPurchaseField field, const TDocLine &line)
{
    const TCompany &company = Company();
    // Text lines, such as the notice, print blanks instead of zeros in the columns of figures.
    const auto amount = [&line](const QString &text) { return line.IsText() ? QString() : text; };
    switch (field) {
    case LineReference: return line.reference;
    case LineDescription: return line.shortDescription + SerialsText(line.serials);
    case LineUnit: return line.unit;
    case LineQuantity: return amount(QuantityText(line.quantity));
    case LinePrice1: return amount(LineAmountText(company.maskPr, line.price.first));
    case LinePrice2: return amount(LineAmountText(company.mask2, line.price.second));
    case LineDiscount1: return amount(RateText(line.discounts[0]));
    case LineVAT: return amount(RateText(line.vat.rate));
    case LineWithholding: return amount(RateText(line.withholding));
    // Both of these are gross amounts; the net one below is the line's subtotal times its discount
    // factor, so 100 with a factor of 0.9 prints as 90.
    case LineSubtotal1: return amount(FormatMask(company.mask1, GrossAmount(line).first));
    case LineSubtotal2: return amount(FormatMask(company.mask2, GrossAmount(line).second));
    case LineNetSubtotal1: return amount(FormatMask(company.mask1, line.subTotal.first * DiscountFactor(line)));
    default: return std::nullopt;
    }
}

QString TPurchaseFields::HeaderText(TPurchaseField field, int copyIndex) const
{
    const TCompany &company = Company();
    const TMoney &total = m_doc.totals.total;
    const auto project = [this](const char *column) {
        return LookupText(column, "PROJECTOS", "PRJ_ID", m_doc.project);
    };
    switch (field) {
    // The details of the party come from the supplier's card as it is at printing, not from the
    // document.
    case PartyName: return SupplierNameOn(m_doc, m_supplier);
    case PartyNumber: return QString::number(m_supplier.number);
    case PartyTaxNumber: return m_supplier.taxNumber;
    case PartyStreet: return m_supplier.office.street;
    case PartyTown: return m_supplier.office.locality;
    case PartyPostcode: return m_supplier.office.postalCode;
    case PartyPostalLine: return PostalLine(m_supplier.office.postalCode, m_supplier.office.locality);
    case PartyCountry: {
        const QString name = CountryName(m_supplier.country);
        // A supplier without a known country is printed as being in Portugal.
        return name.isEmpty() ? "Portugal" : name;
    }
    case Type: return PrintedPurchaseType(m_doc.type);
    case Number: return FormatDocNumber(m_doc.number);
    case IssueDate: return DateText(m_doc.issueDate);
    case DueDate: return DateText(m_doc.dueDate);
    case RegistrationDate: return DateText(m_doc.registered);
    case CopyCaption: return CopyCaptionText(copyIndex, false);
    case Cancelled: return m_doc.state == DocState::Cancelled ? "DOCUMENTO ANULADO" : "";
    case Notes: return m_doc.notes;
    case PricesIncludeVAT: return PricesText(m_doc.lines);
    case PartyReference: return m_doc.reference;
    case PaymentTerm: return LookupText("DESCRICAO", "COND_PAG", "CODIGO_COND_PAG", m_doc.paymentTerm);
    case ShippingMode: return LookupText("DESCRICAO", "MODOEXP", "CODIGO_MODO_EXP", m_doc.shippingMode);
    case User: return LookupText("NOME", "USERS", "CODIGO_UTILIZADOR", m_doc.user);
    case Currency1: return company.symbol1;
    case Currency2: return company.symbol2;
    // Undoes the sum in CalcTotais, where the total is net less withholding plus VAT. With a total
    // of 98, a withholding of 25 and VAT of 23, the base is 98 + 25 - 23 = 100.
    case Base1: return FormatMask(company.mask1, (total + m_doc.withholding - m_doc.totals.vat).first);
    case VAT1: return FormatMask(company.mask1, m_doc.totals.vat.first);
    case Withholding1: return FormatMask(company.mask1, m_doc.withholding.first);
    case Total1: return FormatMask(company.mask1, total.first);
    case Total2: return FormatMask(company.mask2, total.second);
    case TotalInWords1: return AmountInWords(company.mask1, company.currency1, company.cents1, total.first);
    case TotalInWords2: return AmountInWords(company.mask2, company.currency2, company.cents2, total.second);
    case ProjectCode: return project("PRJ_CODIGO");
    case ProjectName: return project("PRJ_DESCR");
    case ProjectShortName: return project("PRJ_DESCR_ABREV");
    default: return {};
    }
}

QString TPurchaseFields::Text(const TTemplateCall &call, int row)
{
    const auto field = TPurchaseField(call.fieldId);
    // An empty text from a line is still an answer, and only no value at all passes the field on
    // to the header. A line's field asked for beyond the last row therefore ends in the header's
    // default, which is blank.
    const auto text = row < RowCount() ? LineText(field, m_doc.lines.rows[size_t(row)]) : std::nullopt;
    return text ? *text : HeaderText(field, call.copyIndex);
}

QImage TPurchaseFields::Picture(const TTemplateCall &call, int row)
{
    // The row counts in the same lines as Text does, with the notice included, so pictures stay
    // beside their own articles.
    if (call.fieldId != int(LinePhoto) || row >= RowCount())
        return {};
    return ReadPicture(
        Lookup("FOTOGRAFIA", "ARTIGOS", "ID_ARTIGO", m_doc.lines.rows[size_t(row)].article).toByteArray());
}
