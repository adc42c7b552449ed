/*
 * Draws shelf labels with prices and description above the bars and the reference below them.
 * LayOutBarcodeLabels repeats each label by its copies and gives LayOutLabels a writer for a
 * single place. ReferenceObstacle decides there between bars and plain text, and a dialog can ask
 * it the same question before printing.
 */
#include "reports/labels/barcodelabels.h"

#include "frame/company/company.h"
#include "platform/paper/report.h"
#include "platform/text/mask.h"
#include "printing/fields/labelbarcode.h"

namespace {

// Millimetres. The top of a row is that of its bars.
constexpr double PriceAbove = 6.5;
constexpr double DescriptionAbove = 3.5;
constexpr double TextHeight = 3.6;
constexpr double BarsHeight = 6.6;
constexpr double ReferenceHeight = 2.4;
// Of a narrow bar: three dots at 300 to the inch.
constexpr double UsualModule = 0.254;

QString PriceLine(const TMoney &price)
{
    const TCompany &company = Company();
    return "Preço: " + FormatMask(company.mask1, price.first)
           + (company.twoCurrencies ? "    " + FormatMask(company.mask2, price.second) : QString());
}

void AddBars(TReportBand &sheet, const QRectF &place, const QString &reference)
{
    auto *bars = sheet.Add<TReportDrawing>();
    bars->left = Mm(place.left());
    bars->top = Mm(place.top());
    // A code of 100 modules takes 25.4 mm; a longer one is squeezed to the width of its place.
    // value() needs a reference that Code 39 can encode, so ask ReferenceObstacle before coming
    // here.
    bars->width = Mm(std::min(place.width(), UsualModule * BarcodeModules(TBarcode::Code39, reference).value()));
    bars->height = Mm(BarsHeight);
    // The reference is captured by value because the painting happens after this function has
    // returned.
    bars->paint = [reference](QPainter &painter, const QRectF &area) {
        DrawBarcode(painter, area, TBarcode::Code39, reference);
    };
}

}  // namespace

std::span<const TLabelSheet, 2> BarcodeSheets()
{
    static const TLabelSheet sheets[] = {
        {"6,46 x 3,38 x 24", 8, 20, 33.8, {{6, 55}, {75, 55}, {140, 55}}},
        {"5,25 x 2,97 x 40", 10, 10, 30, {{1, 45}, {52, 45}, {103, 45}, {157, 45}}},
    };
    return sheets;
}

QString ReferenceObstacle(const QString &reference, const TLabelSheet &sheet)
{
    // The first column can speak for the sheet because the columns of each sheet in BarcodeSheets
    // have equal widths.
    return BarcodeObstacle(reference, TBarcode::Code39, sheet.columns.first().width);
}

void LayOutBarcodeLabels(TReport &report, const TLabelSheet &sheet, int firstRow, const QList<TBarcodeLabel> &labels)
{
    // One index into labels for each copy to print: copies of 2, 0 and 1 become 0, 0, 2. Negative
    // copies count as 0.
    QList<int> printed;
    for (int i = 0; i < labels.size(); ++i)
        printed.insert(printed.size(), std::max(0, labels[i].copies), i);
    report.title = "Etiquetas";
    // Whole rows are skipped: row 2 on three columns leaves 6 places unused. The writer captures
    // by value, since it runs when the report is generated and the arguments may be gone by then.
    LayOutLabels(report, sheet, firstRow * int(sheet.columns.size()), int(printed.size()),
                 [=](TReportBand &band, const QRectF &place, int number) {
                     const TBarcodeLabel &label = labels[printed[number]];
                     const auto addLine = [&](double below, double height, const QString &text) {
                         AddFittedText(band, {place.left(), place.top() + below, place.width(), height}, text);
                     };
                     // Negative offsets reach up from the bars, so the top of a sheet must leave
                     // that room: at 20 mm the first price starts at 13.5.
                     addLine(-PriceAbove, TextHeight, PriceLine(label.price));
                     addLine(-DescriptionAbove, TextHeight, "Desc: " + label.description);
                     if (ReferenceObstacle(label.reference, sheet).isEmpty()) {
                         AddBars(band, place, label.reference);
                         addLine(BarsHeight, ReferenceHeight, label.reference);
                     } else {
                         addLine(0, TextHeight, label.reference);
                     }
                 });
}
