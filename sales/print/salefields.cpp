/*
 * Answers a print template's questions about one sale document or supplier order, field by field,
 * as text or picture. The constructor settles the billing address and reads the names behind the
 * keys once. Prepare then has to run before the rows are printed: it builds m_rows, the lines as
 * they appear on paper, with the exemption letters and running sums that go with them. Text drops
 * the fields that the document type must not show and then asks LineText, PartyText, HeaderText
 * and TotalText in turn. In these, nullopt passes the question on, while an empty string is a
 * final answer.
 */
#include "sales/print/salefields.h"

#include "certification/signature.h"
#include "documents/print/docprint.h"
#include "documents/print/printtexts.h"
#include "documents/print/qrcode.h"
#include "documents/reported.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/data/appprops.h"
#include "frame/values/amountwords.h"
#include "platform/files/pictures.h"
#include "platform/text/mask.h"
#include "printing/fields/postalline.h"
#include "printing/fields/salesfields.h"
#include "printing/template/template.h"
#include "sales/print/saletemplatecheck.h"
#include "sales/sale.h"

using enum TSalesField;

static QChar Letter(qsizetype place)
{
    // Counts from zero: place 0 is 'a' and place 2 is 'c'.
    return QChar(int('a' + place));
}

// A country alone is no address.
static QString AddressText(const TAddress &address, const QString &country)
{
    // Empty parts are removed before the country is added, so a missing street leaves no gap in
    // the list.
    QStringList lines{address.street.trimmed(), PostalLine(address.postalCode, address.town)};
    lines.removeAll(QString());
    return lines.isEmpty() ? QString() : ListText(lines << country);
}

// What the document names by a key, in one question.
static std::optional<TRow> ReadNames(const TClientDoc &doc)
{
    // RDB$DATABASE holds a single row and everything else is a LEFT JOIN, so a row comes back even
    // when none of the keys match; the names not found are null in it. The other methods rely on
    // this when they use m_names without testing it.
    return ReadRow(
        "SELECT F.NAC_DESCR AS PAIS_FAT, C.NAC_DESCR AS PAIS_CARGA, D.NAC_DESCR AS PAIS_DESC, T.DESCRICAO AS CONDICAO,"
        " M.DESCRICAO AS PAGAMENTO, E.DESCRICAO AS EXPEDICAO, U.NOME AS UTILIZADOR, V.DESCRICAO AS VENDEDOR,"
        " V.CODIGO AS COD_VENDEDOR, Z.DESCRICAO AS ZONA, PRJ_CODIGO, PRJ_DESCR, PRJ_DESCR_ABREV FROM RDB$DATABASE"
        " LEFT JOIN LIVRO_NACION F ON F.ID_NACION = :FATURA"
        " LEFT JOIN LIVRO_NACION C ON C.ID_NACION = :CARGA"
        " LEFT JOIN LIVRO_NACION D ON D.ID_NACION = :DESCARGA"
        " LEFT JOIN COND_PAG T ON T.CODIGO_COND_PAG = :CONDICAO"
        " LEFT JOIN MODOPAG M ON M.CODIGO_MODO_PAG = :PAGAMENTO"
        " LEFT JOIN MODOEXP E ON E.CODIGO_MODO_EXP = :EXPEDICAO"
        " LEFT JOIN USERS U ON U.CODIGO_UTILIZADOR = :UTILIZADOR"
        " LEFT JOIN VENDEDORES V ON V.CODIGO_VENDEDOR = :VENDEDOR"
        " LEFT JOIN ZONAS Z ON Z.CODIGO_ZONA = V.CODIGO_ZONA"
        " LEFT JOIN PROJECTOS ON PRJ_ID = :PROJECTO",
        {{"FATURA", doc.billing.country},
         {"CARGA", doc.loading.country},
         {"DESCARGA", doc.delivery.country},
         {"CONDICAO", doc.paymentTerm},
         {"PAGAMENTO", doc.paymentMode},
         {"EXPEDICAO", doc.shippingMode},
         {"UTILIZADOR", doc.issue.user},
         {"VENDEDOR", doc.salesman},
         {"PROJECTO", doc.project}});
}

TSaleFields::TSaleFields(const TClientDoc &doc, TAsk &ask) : TDocFields(ask), m_doc(doc)
{
    // The country is prepared from the code of the document, before any address is exchanged
    // below.
    m_countryBeforeTaxNumber = PrepareDocPrintCountry(doc.code).nifWithCountry;
    if (doc.billing.street.trimmed().isEmpty()) {
        // Without a billing street the address of the other party's end of the transport stands
        // in: where the goods leave from when they come in or are ordered, otherwise where they
        // are delivered. Only the copy in m_doc changes, not the caller's document.
        m_doc.billing = BringsGoodsIn(doc.type) || IsSupplierOrder() ? doc.loading : doc.delivery;
        m_countryBeforeTaxNumber = true;
    }
    // Has to follow the exchange above, because PAIS_FAT is looked up by the country of
    // m_doc.billing.
    m_names = ReadNames(m_doc);
}

QString TSaleFields::Prepare(const TTemplateCall &call)
{
    // A refusal leaves before anything is rebuilt, so rows and sums are still those of an earlier
    // call, if there was one. The empty string at the end means that printing may go on.
    if (const QString refusal = RefuseSaleTemplate(m_doc, *call.printed, call.chained); !refusal.isEmpty())
        return refusal;
    // When false, IsLeftOut blanks the VAT, payment and withholding fields. This holds for
    // unsigned types and also for a simple signed type in a chained template.
    m_asSigned = IsSignedDocType(m_doc.type) && !(call.chained && IsSimpleSignedType(m_doc.type));
    const bool withVAT = IsSupplierOrder() ? Company().purchasePricesIncludeVAT : Company().pricesIncludeVAT;
    // Only the printed rows take the VAT into their prices. Totals, VAT tables and unit totals go
    // on reading m_doc.lines, so they are the same whichever way the prices are shown.
    const TDocLines shown = withVAT ? WithVAT(m_doc.lines) : m_doc.lines;
    m_rows = shown.rows;
    m_shownPricing = shown.pricing;

    // Cleared even if no exemptions are noted below. LineText finds no letter in an empty list,
    // and ExemptionsText comes out empty too.
    m_exemptions.clear();
    // An order or a guide without prices shows no rates for the letters to stand beside.
    if (!call.chained && !IsSupplierOrder() && (!IsTransportDoc(m_doc.type) || call.printed->ShowsField(int(LineVAT))))
        NoteExemptions(*call.printed);

    // Other documents have it among their lines.
    if (m_doc.type == ClientType::DebitNote)
        NoteReasons();
    // What ends a composition has nothing to part there, and would come to a page of its own with the totals.
    while (!m_rows.empty() && m_rows.back().IsText() && m_rows.back().HasNoText())
        m_rows.pop_back();

    // Comes after the reasons and exemptions are added and the blank text rows cut, so that there
    // is one sum for each row and Text can use the same index for both.
    m_runningSums.clear();
    long double sum = 0;
    // Each line is rounded before it is added, so the sum agrees with amounts rounded line by
    // line. Lines worth 90.00 and 45.50 after discount leave 90.00 and 135.50 in the list.
    for (const TDocLine &line : m_rows)
        m_runningSums.push_back(sum += m_shownPricing.Rounded(line.subTotal * DiscountFactor(line)).first);
    return {};
}

void TSaleFields::NoteReasons()
{
    // The reasons are gathered first and added to m_rows afterwards, since a push_back during the
    // loop over m_rows could move the rows being read. Lines with "Troca", nothing and "Troca "
    // give one row, "Motivo: Troca".
    QStringList reasons;
    for (const TDocLine &line : m_rows)
        reasons << line.reason.trimmed();
    reasons.removeAll(QString());
    reasons.removeDuplicates();
    // Both descriptions are filled, so the row is printed by a template that shows only the short
    // one as well.
    for (const QString &reason : reasons)
        m_rows.push_back({.description = "Motivo: " + reason, .shortDescription = "Motivo: " + reason});
}

void TSaleFields::NoteExemptions(const TTemplate &printed)
{
    // A guide often names goods without charging them.
    for (const TDocLine &line : m_rows) {
        // On a transport document a line at price zero adds no exemption. On other types it does,
        // even when it is free of charge.
        if (!line.IsText() && (line.price.first != 0 || !IsTransportDoc(m_doc.type)))
            m_exemptions << line.vat.exemption.trimmed();
    }
    m_exemptions.removeAll(QString());
    m_exemptions.removeDuplicates();
    // The place in this list becomes the letter, so the order must be final before a line is
    // printed. Texts "Isento B" and "Isento A" become "a) Isento A" and "b) Isento B", whichever
    // line came first.
    m_exemptions.sort(Qt::CaseInsensitive);
    // The law wants the reasons, whether or not the template has a place for them.
    if (!m_exemptions.isEmpty() && !printed.ShowsField(int(Exemptions)))
        m_rows.push_back({.description = ExemptionsText(), .shortDescription = ExemptionsText()});
}

QString TSaleFields::ExemptionsText() const
{
    QStringList notes;
    // The size before the append is the place of the text, so these letters match those that
    // LineText puts beside the rates.
    for (const QString &text : m_exemptions)
        notes << Letter(notes.size()) + (") " + text);
    return ListText(notes);
}

bool TSaleFields::IsLeftOut(TSalesField field) const
{
    // The groups below are tested one after another, and a field in one of them is blank even if a
    // later group would allow it.
    const auto among = [field](std::initializer_list<TSalesField> fields) {
        return std::ranges::count(fields, field) > 0;
    };
    // Invoices and cash sales may accompany goods just as guides do, so they keep the loading and
    // unloading fields.
    const bool carriesGoods =
        IsTransportDoc(m_doc.type) || IsOneOf(m_doc.type, {ClientType::Invoice, ClientType::CashSale});
    if (!carriesGoods
        && among({LoadingAddress, UnloadingAddress, LoadingStreet, LoadingTown, LoadingPostcode, LoadingCountry,
                  LoadingTime, UnloadingStreet, UnloadingTown, UnloadingPostcode, UnloadingCountry, Vehicle,
                  ShippingMode}))
        return true;
    // Keeps a document that does not count as signed from showing tax details or payment as if it
    // were a fiscal one.
    if (!m_asSigned && among({PartyTaxNumber, ShippingMode, PaymentMode,      PaymentTerm, ChequeBank,    ChequeDate,
                              ChequeNumber,   VATRegime,    ReceiptVATRegime, VATRates,    VATBases1,     VATBases2,
                              VATAmounts1,    VATAmounts2,  VATTable1,        VATTable2,   TotalInWords1, TotalInWords2,
                              VAT1,           VAT2,         Withholding1,     Withholding2}))
        return true;
    // Decides for supplier orders completely, so the rule for simplified invoices below is never
    // reached with one.
    if (IsSupplierOrder())
        return among({ExchangeRate, Currency1, Currency2, LineDiscount1, LineDiscount2, LineDiscount3, LineVAT,
                      LineWithholding, ATCUD});
    // Name and address go, but the tax number is not in this group and is still printed.
    return m_doc.type == ClientType::SimplifiedInvoice
           && among({PartyName, PartyStreet, PartyTown, PartyPostcode, PartyPostalLine});
}

// The law wants both numbers as the other country's register knows them.
QString TSaleFields::IssuerCountry() const
{
    // Empty for a buyer at home or outside the Union, and for types that do not invoice.
    return IsInvoicingDoc(m_doc.type) && IsOtherUnionCountry(BuyerTaxId(m_doc).country) ? "PT" : "";
}

QString TSaleFields::Text(const TTemplateCall &call, int row)
{
    // This field and the heading are answered before the number is taken as a TSalesField, and
    // IsLeftOut has no say in them.
    if (call.fieldId == IssuerCountryField)
        return IssuerCountry();
    // A flag, not a text to print: "1" when the row is a text row marked as title, and empty
    // otherwise or past the last row.
    if (call.fieldId == HeadingField)
        return row < RowCount() && m_rows[size_t(row)].tie.isTitle && m_rows[size_t(row)].IsText() ? "1" : "";
    const auto field = TSalesField(call.fieldId);
    if (IsLeftOut(field))
        return {};
    // Both fields give the sum up to and including the given row, so it is the row asked for that
    // makes the difference between them. Past the last row the question goes on and ends empty.
    if ((field == BroughtForward || field == CarriedForward) && row < RowCount())
        return FormatMask(Company().mask1, m_runningSums[size_t(row)]);
    // Past the last row a line field finds no answer in the later methods either, and is printed
    // empty.
    std::optional<QString> text = row < RowCount() ? LineText(field, m_rows[size_t(row)]) : std::nullopt;
    if (!text)
        text = PartyText(field);
    if (!text)
        text = HeaderText(field, call.copyIndex);
    // A supplier order never gets to the totals, so amounts, VAT tables and the total in words
    // stay empty on it.
    if (!text && !IsSupplierOrder())
        text = TotalText(field);
    // A field that no method knows is printed as nothing, without an error.
    return text.value_or(QString());
}

QImage TSaleFields::Picture(const TTemplateCall &call, int row)
{
    // The picture is read from the article's present record, not from the document. Text rows go
    // the same way with whatever article they carry.
    if (call.fieldId == int(LinePhoto) && row < RowCount())
        return ReadPicture(Lookup("FOTOGRAFIA", "ARTIGOS", "ID_ARTIGO", m_rows[size_t(row)].article).toByteArray());
    if (call.fieldId != int(QRCode) || IsSupplierOrder())
        return {};
    // A guide whose template shows neither the VAT bases nor the VAT table in the first currency
    // asks for a code without amounts, so that the code does not tell what the paper leaves out.
    const bool noAmounts = IsOneOf(m_doc.type, {ClientType::TransportGuide, ClientType::DeliveryGuide})
                           && !call.printed->ShowsField(int(VATBases1)) && !call.printed->ShowsField(int(VATTable1));
    return DrawQRCodeImage(BuildQRCodeContentAT(m_doc, noAmounts));
}

bool TSaleFields::HasNoAddressee() const
{
    // Client 0 means different things by type: on these guides the addressee is not known yet, and
    // PartyText prints "Desconhecido". Elsewhere a blank name is a final consumer.
    return m_doc.client == 0 && IsOneOf(m_doc.type, {ClientType::TransportGuide, ClientType::DeliveryGuide});
}

QString TSaleFields::TaxNumberText() const
{
    return HasNoAddressee() ? QString() : PrintedTaxNumber(m_doc, m_countryBeforeTaxNumber);
}

QString TSaleFields::PartyColumn(const QString &column) const
{
    // The same key field holds a supplier or a client, depending on the document. The column must
    // exist in whichever table is asked, since its name is passed on as it is.
    return IsSupplierOrder() ? LookupText(column, "FORNECEDORES", "CODIGO_FORNECEDOR", m_doc.client)
                             : LookupText(column, "CLIENTES", "CODIGO_CLIENTE", m_doc.client);
}

std::optional<QString> TSaleFields::PartyText(TSalesField field) const
{
    switch (field) {
    case PartyName:
        return HasNoAddressee()                 ? "Desconhecido"
               : m_doc.name.trimmed().isEmpty() ? "Consumidor final"
                                                : m_doc.name.trimmed();
    case PartyTaxNumber: return TaxNumberText();
    case PartyNumber: return PartyColumn("NUMERO");
    case PartyStreet: return m_doc.billing.street;
    case PartyTown: return m_doc.billing.town;
    case PartyPostcode: return m_doc.billing.postalCode;
    case PartyPostalLine: return PostalLine(m_doc.billing.postalCode, m_doc.billing.town);
    case PartyCountry: {
        // For a client this is the country of the billing address, after the constructor's
        // exchange. For a supplier it comes from the supplier's own record, with Portugal when
        // none is found there.
        if (!IsSupplierOrder())
            return m_names->Text("PAIS_FAT");
        const QString name = CountryName(PartyColumn("ID_NACION").toInt());
        return name.isEmpty() ? "Portugal" : name;
    }
    case PartyContact: return PartyColumn("CONTACTO");
    case PartyContactPhone: return PartyColumn("CONT_TEL");
    case PartyContactMobile: return PartyColumn("CONT_TELE");
    case PartyEmail: return ConsentedEmail(m_doc.client, IsSupplierOrder());
    case PartyFax: return PartyColumn("FAX");
    case PartyNotes: return PartyColumn("OBSERVACOES");
    case PartyPhone: return PartyColumn("TELEFONE");
    case PartyType:
        // For a supplier TIPO is itself the text; for a client it is a key into TIPOS_CLIENTE,
        // hence the second lookup.
        return IsSupplierOrder() ? PartyColumn("TIPO")
                                 : LookupText("DESCRICAO", "TIPOS_CLIENTE", "CODIGO_TIPO", PartyColumn("TIPO").toInt());
    case PartyWeb: return PartyColumn("URL");
    case LoadingStreet: return m_doc.loading.street;
    case LoadingTown: return m_doc.loading.town;
    case LoadingPostcode: return m_doc.loading.postalCode;
    case LoadingCountry: return m_names->Text("PAIS_CARGA");
    case LoadingAddress: return AddressText(m_doc.loading, m_names->Text("PAIS_CARGA"));
    case LoadingTime: return m_doc.transportStart.toString("yyyy-MM-dd HH:mm:ss");
    case UnloadingStreet: return m_doc.delivery.street;
    case UnloadingTown: return m_doc.delivery.town;
    case UnloadingPostcode: return m_doc.delivery.postalCode;
    case UnloadingCountry: return m_names->Text("PAIS_DESC");
    case UnloadingAddress: return AddressText(m_doc.delivery, m_names->Text("PAIS_DESC"));
    case ProjectCode: return m_names->Text("PRJ_CODIGO");
    case ProjectName: return m_names->Text("PRJ_DESCR");
    case ProjectShortName: return m_names->Text("PRJ_DESCR_ABREV");
    // Not a field of the party: Text goes on to HeaderText.
    default: return std::nullopt;
    }
}

std::optional<TRow> TSaleFields::SettlingReceipt() const
{
    // Looks for a receipt line that refers to this document with a positive amount, the earliest
    // line first. The "+ 0" keeps Firebird from using an index on CODIGO_TIPO, so that the search
    // starts from the document's lines and not from all receipts.
    return ReadRow(
        "SELECT R.NUMERO, R.CODIGO_SUBTIPO FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
        " WHERE L.DOC_ASS = :DOC AND L.SUB_TOTAL1 > 0 AND R.CODIGO_TIPO + 0 = :RECIBO ORDER BY L.CODIGO_DUMP",
        {{"DOC", m_doc.code}, {"RECIBO", ClientType::Receipt}});
}

static QString TableText(std::optional<int> table)
{
    // No table at all prints nothing, while table 0 is "Geral". Table 5 gives "Mesa: 5", or the
    // word kept in the property in place of "Mesa".
    if (table.value_or(0) == 0)
        return table ? "Geral" : "";
    const QString word = GetAppProp("POSB_DESCNT", AppPropOwner::Everybody).prop1;
    return (word.isEmpty() ? "Mesa" : word) + ": " + QString::number(*table);
}

std::optional<QString> TSaleFields::HeaderText(TSalesField field, int copyIndex) const
{
    // A lambda, so the payment mode's name is examined only when a cheque field is asked for.
    const auto byCheque = [this] { return NamesCheque(m_names->Text("PAGAMENTO")); };
    switch (field) {
    case Type: return DocTypeName(m_doc.type);
    case Number: return DocIdText(m_doc);
    // The time comes from the moment of registration, the date from the document. Without a valid
    // registration the time is printed as 00:00.
    case IssueDate:
        return PrintedDate(m_doc.issueDate)
               + (m_doc.issue.registered.isValid() ? m_doc.issue.registered.toString(" HH:mm") : " 00:00");
    case DueDate: return PrintedDate(m_doc.dueDate);
    // The second argument tells whether the document was printed before; for a supplier order that
    // is not looked up and counts as no.
    case CopyCaption: return CopyCaptionText(copyIndex, !IsSupplierOrder() && WasDocPrinted(m_doc.code));
    case Cancelled: return m_doc.state == DocState::Cancelled ? "DOCUMENTO ANULADO" : "";
    case ProcessedBy: return ProcessedByText(m_doc, m_asSigned);
    case ATCUD: return ATCUDText(m_doc);
    case TransportCode: return m_doc.transportCode;
    case VATRegime: return VATRegimeText(m_doc.seriesKind);
    case Exemptions: return ExemptionsText();
    // Describes the rows as they are shown, so it takes m_rows with the pricing that belongs to
    // them, not m_doc.lines.
    case PricesIncludeVAT: return PricesText({m_rows, m_shownPricing});
    // The name follows the date unless IsLeftOut hides it, so that a simplified invoice does not
    // reveal on a later page what is kept off the first. PartyText has an answer for PartyName in
    // all cases, which allows the dereference.
    case Continuation:
        return PrintedDate(m_doc.issueDate) + (IsLeftOut(PartyName) ? QString() : "  ·  " + *PartyText(PartyName));
    case PartyReference: return m_doc.clientReference;
    case Notes: return m_doc.notes;
    case PaymentTerm: return m_names->Text("CONDICAO");
    case PaymentMode: return m_names->Text("PAGAMENTO");
    case ShippingMode: return m_names->Text("EXPEDICAO");
    case Vehicle: return m_doc.vehicle;
    case User: return m_names->Text("UTILIZADOR");
    case Currency1: return CurrencySymbol(Company().mask1);
    case Currency2: return CurrencySymbol(Company().mask2);
    case ExchangeRate: return QuantityText(m_doc.lines.pricing.exchangeRate);
    case SellerName: return m_names->Text("VENDEDOR");
    case SellerCode: return m_names->Text("COD_VENDEDOR");
    case SellerZone: return m_names->Text("ZONA");
    case ChequeBank: return byCheque() ? m_doc.cheque.bank : "";
    case ChequeDate: return byCheque() ? PrintedDate(m_doc.cheque.date) : "";
    case ChequeNumber: return m_doc.cheque.number;
    case Table: return TableText(m_doc.table);
    // Counts the stored lines, so the rows that Prepare adds for reasons and exemptions do not
    // enter.
    case UnitTotals: return ListText(UnitTotalsOf(m_doc.lines).units);
    case SecondUnitTotals: return ListText(UnitTotalsOf(m_doc.lines).secondUnits);
    case BothUnitTotals: return ListText(UnitTotalsOf(m_doc.lines).both);
    case ReceiptNumber: return SettlingReceipt() ? "13 " + FormatDocNumber(SettlingReceipt()->Large("NUMERO")) : "";
    case ReceiptVATRegime: return SettlingReceipt() ? VATRegimeText(SettlingReceipt()->Int("CODIGO_SUBTIPO")) : "";
    default: return std::nullopt;
    }
}

std::optional<QString> TSaleFields::TotalText(TSalesField field) const
{
    const TCompany &company = Company();
    const TDocTotals &totals = m_doc.totals;
    // Pairs each amount with its field in the first and in the second currency. An amount that
    // exists in both needs only a row here, and the loop below picks mask and value by the field
    // that matched.
    const struct
    {
        TSalesField first, second;
        TMoney amount;
    } amounts[] = {{Gross1, Gross2, totals.gross},
                   {Discount1, Discount2, totals.discount},
                   {Base1, Base2, totals.Net()},
                   {VAT1, VAT2, totals.vat},
                   {Withholding1, Withholding2, totals.withholding},
                   {Adjustment1, Adjustment2, totals.adjustment},
                   {Total1, Total2, totals.total},
                   {FirstExemptDiscount1, FirstExemptDiscount2, m_doc.exemptDiscounts[0].amount},
                   {SecondExemptDiscount1, SecondExemptDiscount2, m_doc.exemptDiscounts[1].amount},
                   {ThirdExemptDiscount1, ThirdExemptDiscount2, m_doc.exemptDiscounts[2].amount}};
    for (const auto &[first, second, amount] : amounts) {
        if (field == first || field == second)
            return field == first ? FormatMask(company.mask1, amount.first) : FormatMask(company.mask2, amount.second);
    }

    const auto money = [&company](long double amount) { return FormatMask(company.mask1, amount); };
    switch (field) {
    // The VAT figures are worked out from the stored lines, with the currency given as 1 or 2; the
    // mask has to be that of the same currency.
    case VATTable1: return VATTableText(VATRows(m_doc.lines, 1), company.mask1);
    case VATTable2: return VATTableText(VATRows(m_doc.lines, 2), company.mask2);
    case VATRates: return VATRatesText(VATRows(m_doc.lines, 1));
    case VATBases1: return VATColumnText(VATRows(m_doc.lines, 1), &TVATRow::base, company.mask1);
    case VATBases2: return VATColumnText(VATRows(m_doc.lines, 2), &TVATRow::base, company.mask2);
    case VATAmounts1: return VATColumnText(VATRows(m_doc.lines, 1), &TVATRow::vat, company.mask1);
    case VATAmounts2: return VATColumnText(VATRows(m_doc.lines, 2), &TVATRow::vat, company.mask2);
    case TotalInWords1: return AmountInWords(company.mask1, company.currency1, company.cents1, totals.total.first);
    case TotalInWords2: return AmountInWords(company.mask2, company.currency2, company.cents2, totals.total.second);
    case FirstExemptRate: return RateText(m_doc.exemptDiscounts[0].percent);
    case SecondExemptRate: return RateText(m_doc.exemptDiscounts[1].percent);
    case ThirdExemptRate: return RateText(m_doc.exemptDiscounts[2].percent);
    case BeforeWithholding1:
        // Adds back what was withheld: a total of 88.50 with 11.50 withheld gives 100.00. Empty
        // without a withholding, when it would only repeat the total.
        return totals.withholding.first == 0 ? "" : money(totals.total.first + totals.withholding.first);
    // What the client handed over is not read from the document but derived: a total of 12.40 and
    // change of 7.60 give 20.00.
    case Tendered: return money(totals.total.first + m_doc.change);
    case Change: return money(m_doc.change);
    case SplitBill: {
        // The value of a part decides, not the number of parts. A total of 30 in 3 parts of 10
        // reads 30 / 3 = 10; with no part value it reads 30 / 1 = 30, each amount in the company's
        // mask.
        const bool split = m_doc.splitPartValue > 0;
        return money(totals.total.first) + " / " + QString::number(split ? m_doc.splitParts : 1) + " = "
               + money(split ? m_doc.splitPartValue : totals.total.first);
    }
    default: return std::nullopt;
    }
}

std::optional<QString> TSaleFields::LineText(TSalesField field, const TDocLine &line) const
{
    // Asks the database when called, so only the fields that need the article's record cost a
    // query.
    const auto article = [&line](const char *column) { return Lookup(column, "ARTIGOS", "ID_ARTIGO", line.article); };
    // Goes on a line of its own below either description, as in "(A1, A2)", and adds nothing when
    // the line has no serials.
    const QString serials = line.serials.isEmpty() ? QString() : "\r\n(" + line.serials.join(", ") + ')';
    switch (field) {
    case LineReference: return line.reference;
    case LineSupplierReference: return article("REFERENCIA_FORNECEDOR").toString();
    case LineBarcode: return article("REFERENCIA_COD_BARRAS").toString();
    case LineBatch: return LookupText("REFERENCIA_LOTE", "LOTES_DUMP", "ID_LOTES_DUMP", line.batch);
    case LineDescription: return line.description + serials;
    case LineShortDescription: return line.shortDescription + serials;
    case LineUnit: return line.unit;
    default: break;
    }
    // A text row has its descriptions, reference and unit from above, and a quantity if it is not
    // zero. Prices, rates and amounts get no answer and so come out empty instead of as zeros.
    if (line.IsText())
        return field == LineQuantity && line.quantity != 0 ? std::optional(QuantityText(line.quantity)) : std::nullopt;

    const TCompany &company = Company();
    // The text is trimmed just as NoteExemptions trimmed it, or it would not be found. The result
    // is -1 for a line without exemption and whenever no exemptions were noted.
    const qsizetype exemption = m_exemptions.indexOf(line.vat.exemption.trimmed());
    switch (field) {
    case LineQuantity: return QuantityText(line.quantity);
    case LineSecondUnit: return LookupText("UNIDADE", "UNIDADES", "ID_UNIDADE", article("CODIGO_UNIDADE2").toInt());
    case LineSecondQuantity: {
        // Units of the second kind in one of the first: 0.5 with a quantity of 6 gives 3. Zero,
        // also when the article has no such value, leaves the field blank.
        const double perUnit = article("QT_UNIDADE2").toDouble();
        return perUnit == 0 ? "" : QuantityText(perUnit * line.quantity);
    }
    case LinePrice1: return LineAmountText(company.maskPr, line.price.first);
    case LinePrice2: return LineAmountText(company.mask2, line.price.second);
    // The price after the line's discounts: 10.00 with a factor of 0.9 is 9.00. It uses the mask
    // for amounts, while the price above has the mask for prices.
    case LineNetPrice1: return FormatMask(company.mask1, line.price.first * DiscountFactor(line));
    case LineNetPrice2: return FormatMask(company.mask2, line.price.second * DiscountFactor(line));
    case LineDiscount1: return RateText(line.discounts[0]);
    case LineDiscount2: return RateText(line.discounts[1]);
    case LineDiscount3: return RateText(line.discounts[2]);
    // Place 1 in m_exemptions prints the rate followed by " b", which points to the note "b)" in
    // ExemptionsText.
    case LineVAT: return RateText(line.vat.rate) + (exemption < 0 ? QString() : QString(' ') + Letter(exemption));
    case LineWithholding: return RateText(line.withholding);
    // The mask follows the pricing of the shown rows, which may include VAT where the stored lines
    // do not.
    case LineSubtotal1: return LineAmountText(SubtotalMask(company.mask1, m_shownPricing), GrossAmount(line).first);
    case LineSubtotal2: return LineAmountText(SubtotalMask(company.mask2, m_shownPricing), GrossAmount(line).second);
    case LineNetSubtotal1: return FormatMask(company.mask1, line.subTotal.first * DiscountFactor(line));
    case LineNetSubtotal2: return FormatMask(company.mask2, line.subTotal.second * DiscountFactor(line));
    default: return std::nullopt;
    }
}
