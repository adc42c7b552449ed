/*
 * Describes the default documents as data: which fields, captions, columns and totals each type
 * has. SalesForm, ReceiptForm and PurchaseForm each fill a TDocumentForm from a catalogue of
 * fields and then adjust it to the type, in steps whose order counts. OnSheet and OnRoll take the
 * finished form, and Item() turns a field id into a template item, refusing one that the catalogue
 * lacks.
 */
#include "printing/defaults/documentform.h"

#include "frame/company/doctypes.h"
#include "printing/fields/purchasefields.h"
#include "printing/fields/receiptfields.h"
#include "printing/fields/salesfields.h"

static constexpr int WholeRow = TFormColumn::WholeRow;

// Takes kind, caption and size from the catalogue's entry with the same id: a kind that begins
// with N and the caption "Total" give the code "CN" and the description "<Total>".
TTemplateItem TDocumentForm::Item(TFieldId field) const
{
    const auto listed = std::ranges::find(catalogue, field.id, &TTemplateField::fieldId);
    // A wrong id is a mistake in the form and not in the data, so it raises an error instead of
    // leaving a gap in print.
    if (listed == catalogue.end())
        throw std::logic_error("A form names a field that its documents lack.");
    return {.code = "C" + listed->kind.left(1),
            .description = "<" + listed->caption + ">",
            .fieldId = field.id,
            .characters = listed->size};
}

// The first field speaks for the whole column, which must therefore have one. Code "CN" goes to
// the right, unless isName says that its digits are a name and not an amount.
Qt::Alignment TDocumentForm::Side(const TFormColumn &column) const
{
    return Item(column.fields.first()).code == "CN" && !column.isName ? Qt::AlignRight : Qt::AlignLeft;
}

TTemplateItem TextItem(const QString &text)
{
    return {.description = text};
}

TTemplateItem CompanyItem(const TCompanyLine &entry)
{
    return {.code = QString("E") + entry.code,
            .description = QString("<Empresa: %1>").arg(entry.name),
            .text = entry.caption};
}

// ---- Sales

static void AddAmounts(TDocumentForm &form, TClientType type)
{
    using enum TSalesField;
    form.columns = {
        {{LineReference}, "Referência", 21, 0},
        {{LineDescription}, "Descrição", 0, WholeRow},
        {{LineQuantity}, "Qtd.", 12, 6},
        {{LineUnit}, "Un.", 12, 0},
        {{LinePrice1}, "Preço", 18, 9},
        {{LineDiscount1, LineDiscount2, LineDiscount3}, "Desc.", 10, 5},
        {{LineVAT}, "IVA", 10, 5},
        {{LineNetSubtotal1}, "Valor", 22, 13},
    };
    form.vat = {{VATRates, "Taxa de IVA"},
                {VATBases1, "Incidência"},
                {VATAmounts1, "Valor do IVA"},
                {VATTable1, "Taxa Incidência         IVA"}};
    form.totals = {
        {Gross1, "Total ilíquido s/ IVA", true},
        {Discount1, "Descontos"},
        {.field = Base1, .caption = "Total líquido s/ IVA", .always = true, .onRoll = false},
        {VAT1, "IVA", true},
        {FirstExemptDiscount1, "Desconto isento"},
        {SecondExemptDiscount1, "2.º desconto isento"},
        {ThirdExemptDiscount1, "3.º desconto isento"},
        {BeforeWithholding1, "Total do documento"},
        {Withholding1, "Retenção na fonte"},
    };
    // An invoice may have been paid at its issue, so none says that it still has to be.
    form.total = {Total1, "Total"};
    form.totalInWords = TotalInWords1;
    // Puts the VAT remarks before the notes that SalesForm has already set, so this has to run
    // after the form is made; setting the remarks later would lose them.
    form.remarks =
        TFormEntries{{Exemptions, "Motivo da isenção de IVA"}, {PricesIncludeVAT}, {VATRegime}} + form.remarks;
    form.broughtForward = BroughtForward;
    form.carriedForward = CarriedForward;
    // Only a document settled at its issue has money tendered and change given; for the others
    // payment stays as it was.
    if (IsSettledAtIssue(type))
        form.payment = {{Tendered, "Entregue"}, {Change, "Troco"}};
}

// Leaves vat, total, the total in words and the carried sums untouched, so that no amount enters
// the form.
static void AddQuantities(TDocumentForm &form, TClientType type)
{
    using enum TSalesField;
    form.columns = {
        {{LineReference}, "Referência", 30, 24},
        {{LineDescription}, "Descrição", 0, WholeRow},
        {{LineQuantity}, "Quantidade", 22, 11},
        {{LineUnit}, "Un.", 14, 5},
    };
    // Index 1 puts the supplier's reference right behind one's own: five columns instead of four.
    if (type == ClientType::SupplierOrder)
        form.columns.insert(1, {{LineSupplierReference}, "V/ referência", 30, 0});
    form.totals = {{UnitTotals, "Quantidades"}};
}

static void AddTransport(TDocumentForm &form, TClientType type)
{
    using enum TSalesField;
    form.places = {{LoadingAddress, "Local de carga"}, {UnloadingAddress, "Local de descarga"}};
    form.transport = {{LoadingTime, "Início do transporte"},
                      {Vehicle, "Viatura"},
                      {ShippingMode, "Expedição"},
                      {TransportCode, "Código AT"}};
    // Invoices and cash sales get the same places and transport data, but isGuide follows
    // IsTransportDoc alone. DocumentTemplate reads it to set three copies.
    form.isGuide = IsTransportDoc(type);
}

// The one field of the due date serves three purposes; null where the type has none of them.
static const char *DueDateCaption(TClientType type)
{
    using namespace ClientType;
    if (IsOneOf(type, {Invoice, DebitNote}))
        return "Vencimento";
    if (IsOneOf(type, {Order, SupplierOrder}))
        return "Data de entrega";
    return type == ConsignmentGuide ? "Data de consignação" : nullptr;
}

// Starts from what the types have in common, trims the simplified invoice, then adds due date,
// lines, payment and transport. The trimming has to come before the additions, since it picks
// entries by their place at the ends of the lists.
static TDocumentForm SalesForm(int code, bool priced)
{
    using enum TSalesField;
    const auto type = TClientType(code);
    // An order to a supplier goes the other way: the party is titled "Fornecedor", and ATCUD and
    // QR code get an empty field id.
    const bool toSupplier = type == ClientType::SupplierOrder;
    TDocumentForm form = {
        .catalogue = SalesTemplateFields(),
        .type = Type,
        .number = Number,
        .copy = CopyCaption,
        .cancelled = Cancelled,
        .certificate = ProcessedBy,
        .atcud = toSupplier ? TFieldId() : ATCUD,
        .qrCode = toSupplier ? TFieldId() : QRCode,
        .partyCaption = toSupplier ? "Fornecedor" : "Cliente",
        .partyName = PartyName,
        .party = {{PartyStreet}, {PartyPostalLine}, {PartyCountry}, {PartyTaxNumber, "NIF: "}},
        .facts = {{IssueDate, "Data de emissão"},
                  {PartyNumber, toSupplier ? "Fornecedor n.º" : "Cliente n.º"},
                  {PartyReference, "V/ referência"},
                  {ProjectCode, "Projeto"},
                  {SellerName, "Vendedor"}},
        .columns = {},
        .continuation = Continuation,
        .remarks = {{Notes, "Observações"}},
    };
    if (type == ClientType::SimplifiedInvoice) {
        // Its buyer is known by the tax number alone.
        form.partyName = {};
        // Keeps the tax number, last of the four party entries, and of the facts the first and the
        // last, issue date and seller. Another entry put at either end would change what survives.
        form.party = {form.party.last()};
        form.facts = {form.facts.first(), form.facts.last()};
    }
    // Index 1 is right behind the issue date, in the trimmed list as well.
    if (const char *caption = DueDateCaption(type))
        form.facts.insert(1, {DueDate, caption});
    if (priced)
        AddAmounts(form, type);
    else
        AddQuantities(form, type);

    // A type settled at its issue names only the means of payment. The five types below get the
    // conditions too, and the remaining ones neither.
    if (IsSettledAtIssue(type))
        form.facts << TFormEntry{PaymentMode, "Pagamento"};
    else if (IsOneOf(type, {ClientType::Invoice, ClientType::DebitNote, ClientType::Quote, ClientType::ProForma,
                            ClientType::Order}))
        form.facts << TFormEntries{{PaymentTerm, "Condições"}, {PaymentMode, "Pagamento"}};
    if (IsTransportDoc(type) || IsOneOf(type, {ClientType::Invoice, ClientType::CashSale}))
        AddTransport(form, type);
    return form;
}

TDocumentForm SalesForm(int type)
{
    return SalesForm(type, type != ClientType::SupplierOrder);
}

TDocumentForm UnpricedGuideForm(int type)
{
    // The same form as for the priced guide, with AddQuantities in place of AddAmounts; Defaults()
    // uses it for the inactive spare of two guides.
    return SalesForm(type, false);
}

// ---- Receipts

TDocumentForm ReceiptForm(int type)
{
    using enum TReceiptField;
    // Serves receipt and compensation as it stands, apart from the caption of the total; the
    // rectification is adjusted below.
    TDocumentForm form = {
        .catalogue = ReceiptTemplateFields(),
        .type = Type,
        .number = Number,
        .copy = CopyCaption,
        .cancelled = Cancelled,
        .certificate = ProcessedBy,
        .atcud = ATCUD,
        .qrCode = QRCode,
        .partyCaption = "Cliente",
        .partyName = PartyName,
        .party = {{PartyStreet}, {PartyPostalLine}, {PartyCountry}, {PartyTaxNumber, "NIF: "}},
        .facts = {{IssueDate, "Data de emissão"},
                  {PartyNumber, "Cliente n.º"},
                  {PaymentMode, "Pagamento"},
                  {ChequeNumber, "Referência"},
                  {ChequeBank, "Banco"},
                  {ChequeDate, "Data do cheque"}},
        .columns = {{{LineType}, "Documento", 0, WholeRow},
                    {{LineNumber}, "Número", 26, 15, true},
                    {{LineIssueDate}, "Data", 19, 11},
                    {{LineDueDate}, "Vencimento", 19, 0},
                    {{LineTotal}, "Total", 24, 0},
                    {{LineWithholding}, "Retenção", 21, 0},
                    {{LineSettled}, "Liquidado", 24, 14}},
        // These fields bring their own headings.
        .vat = {{VATRates}, {VATBases}, {VATAmounts}, {VATTable}},
        .total = {Total, type == ClientType::Receipt ? "Total recebido" : "Total"},
        .totalInWords = TotalInWords,
        .remarks = {{VATRegime}},
    };
    if (type == ClientType::CashVATRectification) {
        // Item() searches this catalogue from here on, so each field that is left in the form must
        // be listed in it as well.
        form.catalogue = RICTemplateFields();
        form.atcud = form.qrCode = {};
        form.facts = {{IssueDate, "Data de emissão"}, {PartyNumber, "Cliente n.º"}, {ChequeNumber, "Referência"}};
        // Keeps type, number and date of the document and drops the other four columns; the three
        // that follow make six.
        form.columns.resize(3);
        form.columns << QList<TFormColumn>{{{LineTotal}, "Total", 26, 0},
                                           {{LineOpen}, "Por liquidar", 26, 0},
                                           {{LineSettled}, "IVA exigível", 26, 14}};
        form.remarks << TFormEntry{Notes, "Observações"};
    }
    return form;
}

// ---- Purchases

TDocumentForm PurchaseForm(int type)
{
    using enum TPurchaseField;
    // Sets no certificate, ATCUD, QR code or VAT table, but a notice chosen by type. A line shows
    // one discount, where sales show three.
    TDocumentForm form = {
        .catalogue = PurchaseTemplateFields(),
        .type = Type,
        .number = Number,
        .copy = CopyCaption,
        .cancelled = Cancelled,
        .notice = PurchaseNotice(type),
        .partyCaption = "Fornecedor",
        .partyName = PartyName,
        .party = {{PartyStreet}, {PartyPostalLine}, {PartyCountry}, {PartyTaxNumber, "NIF: "}},
        .facts = {{IssueDate, "Data de emissão"},
                  {PartyNumber, "Fornecedor n.º"},
                  {PartyReference, "Referência"},
                  {ProjectCode, "Projeto"},
                  {PaymentTerm, "Condições"},
                  {ShippingMode, "Expedição"}},
        .columns = {{{LineReference}, "Referência", 21, 0},
                    {{LineDescription}, "Descrição", 0, WholeRow},
                    {{LineQuantity}, "Qtd.", 12, 6},
                    {{LineUnit}, "Un.", 12, 0},
                    {{LinePrice1}, "Preço", 18, 9},
                    {{LineDiscount1}, "Desc.", 10, 5},
                    {{LineVAT}, "IVA", 10, 5},
                    {{LineNetSubtotal1}, "Valor", 22, 13}},
        .totals = {{Base1, "Total líquido s/ IVA", true}, {VAT1, "IVA", true}, {Withholding1, "Retenção na fonte"}},
        .total = {Total1, "Total"},
        .totalInWords = TotalInWords1,
        .remarks = {{PricesIncludeVAT}, {Notes, "Observações"}},
    };
    // Of the purchases, only invoices and debit notes have a due date; index 1 puts it behind the
    // issue date.
    if (IsOneOf(type, {SupplierType::Invoice, SupplierType::DebitNote}))
        form.facts.insert(1, {DueDate, "Vencimento"});
    return form;
}
