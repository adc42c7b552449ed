/*
 * Lays out and previews a table whose columns stand at given places in millimetres.
 * LayOutPlacedTable adds the bands in turn: the page's header, the captions and detail line, a
 * total if one is wanted, and the footer. The helpers take millimetres, and Place converts them
 * with Mm for each item. CopyOfRows serves callers whose rows belong to something else, such as a
 * grid.
 */
#include "reports/stock/placedtable.h"

#include "frame/company/company.h"
#include "printing/preview/grlimpres.h"
#include "screens/output/printedtable.h"

namespace {

// Millimetres.
constexpr QSizeF LogoRoom(116.4, 29.1);
constexpr double LineHeight = 4.2;
constexpr double HeadingHeight = 4.8;
constexpr double NameHeight = 5;
constexpr double TitleHeight = 6.1;
constexpr double Padding = 0.8;
constexpr QRgb Silver = 0xe4e4e4;

QFont Bold(int size = 8)
{
    return QFont("Arial", size, QFont::Bold);
}

// Adds an item to the band at a place in millimetres. Values already in the report's unit, such as
// band.Width(), must first be divided by Mm(1).
template <class T>
T *Place(TReportBand &band, const QRectF &place)
{
    T *item = band.Add<T>();
    item->left = Mm(place.left());
    item->top = Mm(place.top());
    item->width = Mm(place.width());
    item->height = Mm(place.height());
    return item;
}

void AddText(TReportBand &band, const QString &text, const QRectF &place, const QFont &font, Qt::Alignment alignment)
{
    auto *item = Place<TReportText>(band, place);
    item->text = text;
    item->font = font;
    item->alignment = alignment;
}

void PlaceBareTitle(TReportBand &band, const QString &title)
{
    constexpr double Height = 7;
    AddText(band, title, {0, 0, band.Width() / Mm(1), Height}, QFont("Verdana", 15, QFont::Bold), Qt::AlignLeft);
    band.height = Mm(Height + Padding);
}

void PlaceColumns(TReport &report, const TPlacedTable &table, TDataSet &rows)
{
    TReportBand &captions = *report.AddBand(TReportBand::ColumnHeader);
    TReportBand &line = *report.AddBand(TReportBand::Detail);
    // Headings push the captions down: they start at 4.8 and the band is 9.8 high, against 0.8 and
    // 5.8 without headings.
    const double top = table.headings.isEmpty() ? Padding : HeadingHeight;
    captions.height = Mm(top + NameHeight);
    captions.background = Silver;
    line.height = Mm(LineHeight);
    line.font = QFont("Arial", 8);
    line.frame.bottom = table.ruled;
    for (const TPlacedHeading &heading : table.headings)
        AddText(captions, heading.text, {heading.left, Padding, heading.width, LineHeight}, Bold(), heading.alignment);
    for (const auto &[field, caption, left, width] : table.columns) {
        // Numbers stand on the right together with their caption. The rows must know their fields
        // by now, even if there are none to print.
        const Qt::Alignment side =
            !field.isEmpty() && rows.FieldByName(field).IsNumber() ? Qt::AlignRight : Qt::AlignLeft;
        AddText(captions, caption, {left, top, width, LineHeight}, Bold(), side);
        // A column without a field is only a caption over empty space.
        if (field.isEmpty())
            continue;
        // The value is 3.4 high and starts at 0.4, which centres it in the line of 4.2.
        auto *value = Place<TReportField>(line, {left, Padding / 2, width, LineHeight - Padding});
        value->field = field;
        value->alignment = side;
        value->stretch = true;
    }
}

void PlaceTotal(TReportBand &band, const TPlacedTable &table)
{
    // The total's field must be one of the table's columns, as its place is taken from there.
    const auto column = std::ranges::find(table.columns, table.totalField, &TPlacedColumn::field);
    band.height = Mm(NameHeight + Padding);
    band.frame.top = true;
    // The total may be wider than the values above it, so its box starts half a column earlier but
    // ends at the same edge. For a column at 100 with a width of 20 it runs from 90 to 120, and
    // "Total:" ends at 90.
    AddText(band, "Total:", {0, Padding, column->left - column->width / 2, LineHeight}, Bold(), Qt::AlignRight);
    AddText(band, table.total, {column->left - column->width / 2, Padding, column->width * 1.5, LineHeight}, Bold(),
            Qt::AlignRight);
}

}  // namespace

void PlaceLetterhead(TReportBand &band, const QString &title, const QString &subTitle)
{
    // The height used so far. Each part starts here and moves it on, so a missing logo or subtitle
    // leaves no gap. With neither, the band is 5 + 6.1 + 0.8 = 11.9 high.
    double top = 0;
    if (!Company().logo.isNull()) {
        auto *logo = Place<TReportImage>(band, {{}, LogoRoom});
        logo->image = Company().logo;
        logo->stretch = logo->proportional = true;
        top += LogoRoom.height() + Padding;
    }
    const auto addLine = [&](const QString &text, double height, const QFont &font, Qt::Alignment alignment) {
        AddText(band, text, {0, top, band.Width() / Mm(1), height}, font, alignment);
        top += height;
    };
    addLine(Company().name, NameHeight, Bold(10), Qt::AlignLeft);
    addLine(title, TitleHeight, Bold(14), Qt::AlignHCenter);
    if (!subTitle.isEmpty())
        addLine(subTitle, NameHeight, Bold(), Qt::AlignLeft);
    band.height = Mm(top + Padding);
}

void LayOutPlacedTable(TReport &report, const TPlacedTable &table, TDataSet &rows)
{
    report.title = table.title;
    // Drops any page settings the report had, so that the turn starts from the defaults.
    report.page = {};
    report.page.Turn(table.orientation);
    // Only the address is kept, so the rows must outlive the report's use of them.
    report.dataSet = &rows;
    TReportBand &header = *report.AddBand(TReportBand::PageHeader);
    if (table.letterhead)
        PlaceLetterhead(header, table.title);
    else
        PlaceBareTitle(header, table.title);
    PlaceColumns(report, table, rows);
    if (!table.totalField.isEmpty())
        PlaceTotal(*report.AddBand(TReportBand::Summary), table);
    PlacePageFooter(*report.AddBand(TReportBand::PageFooter));
}

void PreviewPlacedTable(const TPlacedTable &table, TDataSet &rows)
{
    TReport report;
    // Comes before the layout, which replaces the page settings.
    GrlImpres->PrinterSetup(&report, nullptr);
    LayOutPlacedTable(report, table, rows);
    GrlImpres->SetQuickRep(report);
}

std::unique_ptr<TMemoryDataSet> CopyOfRows(TDataSet &rows)
{
    std::vector<TField> fields;
    for (int field = 0; field < rows.FieldCount(); ++field)
        fields.push_back(rows.Field(field));
    // The copy has the same fields in the same order, also when there are no rows, so PlaceColumns
    // can still look up their types.
    auto copy = std::make_unique<TMemoryDataSet>(fields);
    for (int row = 0, count = rows.RecordCount(); row < count; ++row) {
        QVariantList values;
        for (int field = 0; field < rows.FieldCount(); ++field)
            values << rows.ValueAt(row, field);
        copy->AppendRow(values);
    }
    return copy;
}
