/*
 * Turns a stored client or supplier document into report items for the fixed layouts. TFixedDoc
 * reads the company and the texts behind the document's codes once; the layouts then place texts
 * through AddBand and Place, which both end in Put. AddLines differs: it sets up one detail row,
 * whose cells fetch their text from the document while the report prints.
 */
#include "dormant/print/fixeddoc.h"

#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/company/numbering.h"
#include "frame/values/period.h"
#include "platform/text/mask.h"

// A point is 96/72 = 1.33 of these units, so this is a line spacing of 1.2 times the font size. At
// 9 points a line takes 14.4 units, about 3.8 mm.
static constexpr double LinePerPoint = 1.6;  // in 1/96 inch

// Members are set in the order of their declaration: doc comes first because the others read it,
// and isOrder before clientNumber, which looks among suppliers or clients by it.
TFixedDoc::TFixedDoc(const TClientDoc &stored)
    : doc(stored)
    , company(ReadRow("SELECT * FROM EMPRESA WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", doc.company}}).value())
    , isOrder(doc.type == ClientType::SupplierOrder)
    , typeName(DocTypeName(doc.type))
    , number(FormatDocNumber(doc.issue.number))
    , issueDate(DateText(doc.issueDate))
    , clientNumber(isOrder ? LookupText("NUMERO", "FORNECEDORES", "CODIGO_FORNECEDOR", doc.client)
                           : LookupText("NUMERO", "CLIENTES", "CODIGO_CLIENTE", doc.client))
    , seller(LookupText("DESCRICAO", "VENDEDORES", "CODIGO_VENDEDOR", doc.salesman))
    , paymentTerm(LookupText("DESCRICAO", "COND_PAG", "CODIGO_COND_PAG", doc.paymentTerm))
    , paymentMode(LookupText("DESCRICAO", "MODOPAG", "CODIGO_MODO_PAG", doc.paymentMode))
    , shippingMode(LookupText("DESCRICAO", "MODOEXP", "CODIGO_MODO_EXP", doc.shippingMode))
{
    // Orders go by the purchase setting, other documents by the sales one. Only this object's copy
    // of the lines changes.
    if (isOrder ? Company().purchasePricesIncludeVAT : Company().pricesIncludeVAT)
        doc.lines = WithVAT(doc.lines);
}

QStringList TFixedDoc::VATSummary() const
{
    QStringList lines{"Discriminação do IVA"};
    for (const TVATRow &row : VATRows(doc.lines, 1))
        lines << FormatMask("00.###%", row.rate) + " : " + Amount1(row.vat) + " (" + Amount1(row.base) + ')';
    return lines;
}

QString Amount1(long double amount)
{
    return LineAmountText(Company().mask1, amount);
}

QString Amount2(long double amount)
{
    return LineAmountText(Company().mask2, amount);
}

QString AddressText(const TAddress &address)
{
    return address.street + '\n' + address.town + '\n' + address.postalCode;
}

static void Put(TReportText &item, const TPlacedText &placed)
{
    item.text = placed.text;
    item.left = Mm(placed.left);
    item.top = Mm(placed.top);
    item.width = Mm(placed.width);
    // A text without a line count gets one line more than it has line breaks: an address of three
    // lines at 9 points takes 3 × 14.4 + 1 = 44.2. The result is already in 1/96 inch, so it does
    // not go through Mm.
    item.height = (placed.lines > 0 ? placed.lines : int(placed.text.count('\n')) + 1) * placed.size * LinePerPoint + 1;
    item.wordWrap = placed.lines > 0;
    item.alignment = placed.alignment;
    item.font = QFont("Arial", placed.size, placed.bold ? QFont::Bold : QFont::Normal);
}

void Place(TReportBand &band, const QList<TPlacedText> &texts)
{
    for (const TPlacedText &placed : texts)
        Put(*band.Add<TReportText>(), placed);
}

TReportBand &AddBand(TReport &report, TReportBand::Kind kind, double height, const QList<TPlacedText> &texts)
{
    TReportBand &band = *report.AddBand(kind);
    band.height = Mm(height);
    Place(band, texts);
    return band;
}

void AddPageNumber(TReportBand &band, double left, double top)
{
    auto *number = band.Add<TReportSystemText>();
    number->kind = TReportSystemText::PageOfPages;
    Put(*number, {left, top, 25, "Pág. ", Qt::AlignRight});
}

static QString LineText(const TDocLine &line, TLineText what)
{
    using enum TLineText;
    // A text line shows its description, and its quantity if that is not zero; its other columns
    // stay empty.
    const bool isCount = what == Quantity && line.quantity != 0;
    if (line.IsText() && !isCount && what != Description && what != DescriptionAndSerials)
        return {};
    switch (what) {
    case Reference: return line.reference;
    case Description: return line.description;
    case DescriptionAndSerials: {
        QStringList serials = line.serials;
        serials.sort();
        return line.description + (serials.isEmpty() ? QString() : "\n(" + serials.join(", ") + ')');
    }
    case Quantity: return QuantityText(line.quantity);
    case Unit: return line.unit;
    case Price: return LineAmountText(Company().maskPr, line.price.first);
    case Discount: return RateText(line.discounts[0]);
    case VAT: return RateText(line.vat.rate);
    case SubTotal: return Amount1(GrossAmount(line).first);
    }
    return {};
}

void AddLines(TReport &report, const TFixedDoc &fixed, const QList<TFixedColumn> &columns)
{
    constexpr double Gap = 1.5, RowHeight = 4.5;
    QList<TPlacedText> headings;
    TReportBand &detail = AddBand(report, TReportBand::Detail, RowHeight, {});
    double left = 0;
    for (const TFixedColumn &column : columns) {
        // Relies on the order in TLineText, where Reference, Description and DescriptionAndSerials
        // come first. A new value placed before them would be aligned as words too.
        const bool words = column.what <= TLineText::DescriptionAndSerials || column.what == TLineText::Unit;
        const Qt::Alignment alignment = words ? Qt::AlignLeft : Qt::AlignRight;
        auto *cell = detail.Add<TReportText>();
        Put(*cell, {left, 0, column.width - Gap, {}, alignment});
        cell->stretch = words;
        // Runs for each printed row, after AddLines has returned: what is copied since the column
        // list may be gone by then, while report and fixed are held by reference. DetailNumber
        // counts from 1 and the rows from 0.
        cell->onPrint = [&report, &fixed, what = column.what](QString &text) {
            text = LineText(fixed.doc.lines.rows.at(report.DetailNumber() - 1), what);
        };
        headings.append({left, 1, column.width - Gap, column.heading, alignment, 9, true});
        left += column.width;
    }
    // The first column decides for all, so the list must not be empty; a later column may lack a
    // heading.
    if (!columns.first().heading.isEmpty())
        AddBand(report, TReportBand::ColumnHeader, RowHeight + 2, headings).frame = {.top = true, .bottom = true};
    report.rowCount = int(fixed.doc.lines.rows.size());
    report.page.footerOnMiddlePages = false;
    report.title = fixed.typeName + ' ' + fixed.number;
}
