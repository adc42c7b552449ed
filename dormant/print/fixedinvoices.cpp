/*
 * Lays out invoices in four ways. LayOutInvoice1 to LayOutInvoice3 set their own paper size, then
 * build on AddHeader and AddTotals, which place the shared values and return the band so that each
 * layout can add its own texts to it. LayOutBuiltIn leaves the paper size alone and has its own
 * header and totals; it also serves supplier orders, marks cancelled documents and tells copies
 * apart. In each case AddLines prints the document's lines between header and footer.
 */
#include "dormant/print/fixedlayouts.h"

#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/values/amountwords.h"
#include "frame/values/period.h"
#include "platform/text/mask.h"
#include "sales/salechoices.h"

using enum TLineText;

static constexpr Qt::Alignment Left = Qt::AlignLeft, Right = Qt::AlignRight;
// 8.5 by 13 inches. The first two invoices use both measures, the third only the width.
static constexpr double FolioWidth = 215.9, FolioLength = 330.2;
static const QString FormTitle = "Factura";

static void SetPaper(TReport &report, double length, const QMarginsF &margins)
{
    report.page.paper = QPageSize(QSizeF(FolioWidth, length), QPageSize::Millimeter);
    report.page.margins = margins;
}

static QString Addressee(const TClientDoc &doc)
{
    return doc.name + '\n' + AddressText(doc.billing);
}

static QString Time(const TClientDoc &doc)
{
    return doc.transportStart.toString("hh:mm");
}

static QString InWords(const TClientDoc &doc)
{
    return AmountInWords(Company().mask1, Company().currency1, Company().cents1, doc.totals.total.first);
}

static QString ReceiptNumber(const TClientDoc &doc)
{
    // Goes from the lines that refer to this document to the receipt that holds them, leaving out
    // cancelled ones. FIRST 1 without an order takes whichever of several the database meets
    // first. The + 0 keeps Firebird from using an index on CODIGO_TIPO and does not change the
    // result.
    const QVariant number = ReadValue(
        "SELECT FIRST 1 R.NUMERO FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
        " WHERE L.DOC_ASS = :DOC AND R.CODIGO_TIPO + 0 = :RECIBO AND R.CODIGO_ESTADO <> :ANULADO",
        {{"DOC", doc.code}, {"RECIBO", ClientType::Receipt}, {"ANULADO", DocState::Cancelled}});
    return number.isNull() ? QString() : FormatDocNumber(number.toLongLong());
}

// The row at 50 mm is filled only as far as 56 mm from the left; the layouts put their own texts
// around it, within the 78 mm of the band.
static TReportBand &AddHeader(TReport &report, const TFixedDoc &fixed, const QString &title, bool firstPrint)
{
    TReportBand &header = AddBand(report, TReportBand::PageHeader, 78,
                                  {{105, 8, 45, title, Left, 11, true},
                                   {150, 8, 35, fixed.number, Right, 11, true},
                                   {105, 14, 45, firstPrint ? "" : "Segunda Via"},
                                   {150, 14, 35, fixed.issueDate, Right},
                                   {105, 26, 80, Addressee(fixed.doc)},
                                   {0, 50, 22, fixed.clientNumber},
                                   {24, 50, 32, fixed.doc.taxNumber}});
    AddPageNumber(header, 160, 2);
    return header;
}

// Rates, bases and VAT are three columns built from the same rows, so that their lines match rate
// by rate. moreDiscount is added to the printed discount only; the total is the document's own.
static TReportBand &AddTotals(TReport &report, const TFixedDoc &fixed, double height, long double moreDiscount = 0)
{
    const std::vector<TVATRow> rows = VATRows(fixed.doc.lines, 1);
    QStringList rates;
    for (const TVATRow &row : rows)
        rates << FormatMask("00.###%", row.rate);
    const TDocTotals &totals = fixed.doc.totals;
    const QStringList amounts{Amount1(totals.gross.first), Amount1(totals.discount.first + moreDiscount),
                              Amount1(totals.vat.first), Amount1(totals.total.first)};
    return AddBand(report, TReportBand::PageFooter, height,
                   {{0, 2, 16, rates.join('\n'), Right},
                    {18, 2, 28, VATColumnText(rows, &TVATRow::base, Company().mask1), Right},
                    {48, 2, 28, VATColumnText(rows, &TVATRow::vat, Company().mask1), Right},
                    {150, 2, 35, amounts.join('\n'), Right}});
}

void LayOutInvoice1(TReport &report, const TFixedDoc &fixed, bool firstPrint)
{
    const TClientDoc &doc = fixed.doc;
    const TRow &company = fixed.company;
    SetPaper(report, FolioLength, {20, 5, 10.2, 24});
    Place(
        AddHeader(report, fixed, FormTitle, firstPrint),
        {{58, 50, 40, fixed.seller},
         {100, 50, 40, doc.clientReference},
         {142, 50, 43, fixed.paymentTerm},
         {0, 58, 65, AddressText({company.Text("MORADA2"), company.Text("LOCALIDADE2"), company.Text("COD_POSTAL2")})},
         {67, 58, 65, AddressText(doc.delivery)},
         {142, 58, 43, doc.vehicle + '\n' + Time(doc)}});
    // The widths add up to 186 mm, but AddLines keeps 1.5 mm of each column free, so the last text
    // ends at 184.5 mm, within the 185.7 mm that the margins leave.
    AddLines(report, fixed,
             {{Description, 88}, {Quantity, 18}, {Price, 25}, {Discount, 14}, {VAT, 14}, {SubTotal, 27}});
    // The totals take the top of the footer; from 42 mm down the main data come again, with the
    // receipt's number. Without a receipt the first line stays blank and the date keeps its place
    // on the second.
    Place(AddTotals(report, fixed, 100), {{150, 42, 35, ReceiptNumber(doc) + '\n' + fixed.issueDate, Right},
                                          {105, 54, 80, Addressee(doc)},
                                          {0, 54, 60, fixed.clientNumber + '\n' + fixed.paymentTerm},
                                          {0, 78, 40, fixed.number},
                                          {150, 78, 35, Amount1(doc.totals.total.first), Right},
                                          {0, 86, 185, InWords(doc), Left, 9, false, 2}});
}

void LayOutInvoice2(TReport &report, const TFixedDoc &fixed, bool firstPrint)
{
    const TClientDoc &doc = fixed.doc;
    SetPaper(report, FolioLength, {7, 5, 5, 24});
    Place(AddHeader(report, fixed, FormTitle, firstPrint), {{58, 50, 40, fixed.seller},
                                                            {100, 50, 40, doc.clientReference},
                                                            {142, 50, 43, fixed.paymentTerm},
                                                            {0, 58, 60, fixed.shippingMode},
                                                            {142, 58, 43, Time(doc)}});
    AddLines(
        report, fixed,
        {{Reference, 28}, {Description, 75}, {Quantity, 18}, {Price, 25}, {Discount, 14}, {VAT, 14}, {SubTotal, 27}});
    const QString received = "Recebemos a quantia de: " + InWords(doc) + " respeitante à " + FormTitle + " nº "
                             + fixed.number + " de " + fixed.issueDate + '.';
    // The sentence breaks within three lines and 140 mm, clear of the amounts that start at 150
    // mm.
    Place(AddTotals(report, fixed, 100),
          {{150, 42, 35, ReceiptNumber(doc), Right},
           {105, 52, 80, Addressee(doc) + '\n' + doc.taxNumber},
           {0, 76, 140, received, Left, 9, false, 3},
           {150, 76, 35, Amount1(doc.totals.gross.first) + '\n' + Amount1(doc.totals.vat.first), Right},
           {0, 92, 60, "XXXXXXXXXXXXX"}});
}

void LayOutInvoice3(TReport &report, const TFixedDoc &fixed, bool firstPrint)
{
    const TClientDoc &doc = fixed.doc;
    SetPaper(report, 305, {7, 5, 10, 0});
    // AddHeader puts the client's number and tax number at 50 mm, so captions at 46 mm stand one
    // line above them, a line of 9 points being about 3.8 mm high. The due date has its caption in
    // the same text and lines up with both.
    Place(AddHeader(report, fixed, fixed.typeName, firstPrint),
          {{0, 46, 22, "N.º Cliente"},
           {24, 46, 32, "NIF"},
           {58, 46, 40, "Vencimento\n" + DateText(doc.dueDate)},
           {0, 60, 90, "Local Carga: N/Instalações\nLocal Descarga: Morada do Cliente"},
           {105, 60, 80, "Hora Saida: " + Time(doc) + "\nHora prev. chegada:"}});
    AddLines(report, fixed,
             {{Reference, 28, "Referência"},
              {Description, 64, "Artigo"},
              {Price, 26, "Valor unitário"},
              {Quantity, 16, "QTD"},
              {Unit, 11},
              {Discount, 14, "Desc"},
              {VAT, 14, "IVA"},
              {SubTotal, 25, "Subtotal"}});
    // The exempt discounts are added into the one printed discount. The captions follow the order
    // and the top of the amounts in AddTotals, so a change to either list has to be made in both.
    Place(AddTotals(report, fixed, 45, doc.ExemptDiscounts().first),
          {{115, 2, 33, "Total ilíquido\nDesconto\nIVA\nTotal"}, {0, 26, 185, InWords(doc), Left, 9, false, 2}});
}

static void AddBuiltInHeader(TReport &report, const TFixedDoc &fixed, int copy, bool firstPrint)
{
    const TClientDoc &doc = fixed.doc;
    const TRow &company = fixed.company;
    const QString issuer = AddressText({company.Text("MORADA"), company.Text("LOCALIDADE"), company.Text("COD_POSTAL")})
                           + "\nTelefone: " + company.Text("TELEFONE") + "\nNIF: " + company.Text("CONTRIBUINTE");
    // The billing address counts as missing when its street is blank, whatever its town says; then
    // the delivery address is printed.
    const TAddress &address = doc.billing.street.trimmed().isEmpty() ? doc.delivery : doc.billing;
    TReportBand &header =
        AddBand(report, TReportBand::PageHeader, 70,
                {{0, 0, 95, company.Text("NOME"), Left, 11, true},
                 {0, 6, 95, issuer},
                 {95, 0, 95, fixed.typeName + " N.º " + fixed.number, Right, 11, true},
                 {95, 6, 95, "Data de Emissão: " + fixed.issueDate + '\n' + CopyCaptionText(copy, false), Right},
                 {95, 15, 95, firstPrint ? "" : "Segunda Via", Right},
                 {0, 36, 95, fixed.IsCancelled() ? "DOCUMENTO ANULADO" : "", Left, 14, true},
                 {105, 32, 85, doc.name + '\n' + AddressText(address)},
                 {0, 58, 24, (fixed.isOrder ? "N.º Fornec.\n" : "N.º Cliente\n") + fixed.clientNumber},
                 {26, 58, 32, "NIF\n" + doc.taxNumber},
                 {60, 58, 48, "V/ Referência\n" + doc.clientReference},
                 {110, 58, 26, "Vencimento\n" + doc.dueDate.toString("dd-MM-yyyy")},
                 {138, 58, 52, "Vendedor\n" + fixed.seller}});
    AddPageNumber(header, 165, 20);
}

static QList<TPlacedText> BuiltInTotals(const TClientDoc &doc)
{
    const TDocTotals &totals = doc.totals;
    QList<std::pair<QString, TMoney>> rows{{"Total ilíquido", totals.gross},
                                           {"Desconto", totals.discount},
                                           {"Retenção", totals.withholding},
                                           {"IVA", totals.vat}};
    const auto names = ExemptDiscountCaptions();
    // i moves on for every discount, also for those left out at zero, so each name stays with its
    // discount: if the first is zero and the second 5, the row takes names[1]. There must be at
    // least as many names as discounts.
    for (int i = 0; const TExemptDiscount &discount : doc.exemptDiscounts) {
        if (const QString &name = names[i++]; discount.amount.first != 0)
            rows.append({name + ' ' + RateText(discount.percent), discount.amount});
    }
    rows.append({"Total", totals.total});
    QStringList captions, first, second;
    for (const auto &[caption, amount] : rows) {
        captions << caption;
        first << Amount1(amount.first);
        second << Amount2(amount.second);
    }
    // The rows start at 2 mm and the words at 36. A row takes about 3.8 mm, so eight fit in
    // between: the five fixed ones and three exempt discounts.
    QList<TPlacedText> placed{{100, 2, 36, captions.join('\n')},
                              {162, 2, 28, first.join('\n'), Right},
                              {100, 36, 90, InWords(doc), Left, 8, false, 2}};
    // The second currency goes between the captions and the first currency, and its words 8 mm
    // below the others. With one currency its amounts are gathered but not placed.
    if (const TCompany &company = Company(); company.twoCurrencies) {
        const QString words = AmountInWords(company.mask2, company.currency2, company.cents2, totals.total.second);
        placed += {{134, 2, 28, second.join('\n'), Right}, {100, 44, 90, words, Left, 8, false, 2}};
    }
    return placed;
}

void LayOutBuiltIn(TReport &report, const TFixedDoc &fixed, int copy, bool firstPrint)
{
    using namespace ClientType;
    constexpr int FirstCopyUnfitForTransport = 3;
    const TClientDoc &doc = fixed.doc;
    AddBuiltInHeader(report, fixed, copy, firstPrint);
    // The widths make 191.5 mm; less the last gap of 1.5 the text ends at 190 mm, the right edge
    // of the header and footer texts.
    AddLines(report, fixed,
             {{Reference, 26, "Referência"},
              {DescriptionAndSerials, 72, "Descrição"},
              {Quantity, 16, "Qtd"},
              {Price, 24, "Valor"},
              {Discount, 14, "Dsc"},
              {TLineText::VAT, 14, "IVA"},
              {SubTotal, 25.5, "Subtotal"}});
    // An order prints where the goods are loaded, other documents where they are delivered. With
    // an address of three lines this makes eight: at 8 points 8 × 12.8 + 1 = 103.4 units, about 27
    // mm, so from 26 mm they end above the note at 58 mm.
    const QStringList transport{"Modo de Pagamento: " + fixed.paymentMode,
                                "Modo de Expedição: " + fixed.shippingMode,
                                fixed.isOrder ? "Local de Carga:" : "Local Descarga:",
                                AddressText(fixed.isOrder ? doc.loading : doc.delivery),
                                "Matrícula da Viatura: " + doc.vehicle,
                                doc.transportStart.toString("dd-MM-yyyy • hh:mm")};
    // Copy 3 of an invoice gets the note and copy 2 does not; a type outside the list gets none,
    // whatever the copy.
    const bool unfit = copy >= FirstCopyUnfitForTransport
                       && IsOneOf(doc.type, {Invoice, CashSale, TransportGuide, DeliveryGuide, InvoiceReceipt});
    // The VAT summary has the space from 2 to 26 mm, in which its heading and six rates just fit
    // at 8 points.
    TReportBand &footer =
        AddBand(report, TReportBand::PageFooter, 68,
                {{0, 2, 95, fixed.VATSummary().join('\n'), Left, 8},
                 {0, 26, 95, transport.join('\n'), Left, 8},
                 {0, 58, 190,
                  unfit ? "Cópia de documento não válida para os fins previstos no Regime dos Bens em Circulação" : ""},
                 {0, 63, 190, "Processado por computador. Orvik", Left, 8}});
    footer.frame.top = true;
    Place(footer, BuiltInTotals(doc));
}
