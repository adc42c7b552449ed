/*
 * Lays a TPrintedTable out as a report with page header, facts, column headings, rows, amounts and
 * page footer. FillTable can take columns and rows from a data set; LayOutTable then adds the
 * bands and two callbacks. The first clears the bands and places their items for the current paper
 * before each printing, the second puts a row's cells into the detail texts. Those texts must
 * therefore stand in the order of the columns. The page header and footer can also be placed on
 * bands of other reports.
 */
#include "screens/output/printedtable.h"

#include "frame/company/company.h"
#include "platform/database/dataset.h"
#include "platform/paper/reporttext.h"
#include "printing/preview/grlimpres.h"

#include <numeric>

namespace {

constexpr double LineHeight = 17;
constexpr double Gap = 12;
constexpr double TitleHeight = 28;
// PlacePageHeader shrinks a title no further than this; a longer one stays too wide.
constexpr int SmallestTitle = 6;
constexpr double FactCaptionWidth = 130;
constexpr double SummaryWidth = 150;
// A text of up to this width, such as a date, is never broken.
constexpr double ShortTextWidth = 90;
constexpr QRgb Grey = 0xe4e4e4;

QFont Plain()
{
    return QFont("Arial", 9);
}

QFont Bold(int size = 9)
{
    return QFont("Arial", size, QFont::Bold);
}

// Places a text at a rectangle measured from the band's corner and answers it, so that the caller
// can change it further.
TReportText *AddText(TReportBand &band, const QString &text, const QRectF &place, const QFont &font,
                     Qt::Alignment alignment = Qt::AlignLeft)
{
    auto *item = band.Add<TReportText>();
    item->text = text;
    item->font = font;
    item->left = place.left();
    item->top = place.top();
    item->width = place.width();
    item->height = place.height();
    item->alignment = alignment;
    return item;
}

// Answers the height that they take.
double PlaceFacts(TReportBand &band, const QList<TPrintedFact> &facts, double left)
{
    const TReportFont &font = TReportFont::Of(Plain());
    // All captions get the width of the widest, so that the texts of one side start at the same
    // place.
    double captionWidth = 0;
    for (const TPrintedFact &fact : facts)
        captionWidth = std::max(captionWidth, TReportFont::Of(Bold()).Width(fact.caption) + Gap);
    // Half the band for each call, since left and right facts stand side by side.
    const double width = band.Width() / 2 - captionWidth - Gap;
    double top = 0;
    for (const TPrintedFact &fact : facts) {
        AddText(band, fact.caption, {left, top, captionWidth, LineHeight}, Bold());
        for (const QString &paragraph : fact.text.split('\n')) {
            // Each wrapped line is an item of its own. A text of two paragraphs, the second broken
            // in two, takes three lines, or 51.
            for (const QString &line : font.Wrap(paragraph, width)) {
                AddText(band, line, {left + captionWidth, top, width, LineHeight}, Plain());
                top += LineHeight;
            }
        }
    }
    return top;
}

// Each column starts as wide as its caption or widest value. Room to spare is shared equally; a
// shortage is taken from the long texts in proportion to their width. With a room of 524, a number
// of 100 and texts of 300 and 200, the two gaps leave 100 too much, and the texts shrink to 240
// and 160.
std::vector<double> ColumnWidths(const TPrintedTable &table, double room)
{
    const TReportFont &font = TReportFont::Of(Plain());
    std::vector<double> widths;
    double inLongTexts = 0;
    const auto isLongText = [&](size_t i) { return !table.columns[i].isNumber && widths[i] > ShortTextWidth; };
    for (const TPrintedColumn &column : table.columns) {
        const size_t i = widths.size();
        widths.push_back(TReportFont::Of(Bold()).Width(column.caption) + 1);
        // A row with too few cells counts as empty there.
        for (const QStringList &row : table.rows)
            widths[i] = std::max(widths[i], font.Width(row.value(qsizetype(i))) + 1);
        inLongTexts += isLongText(i) ? widths[i] : 0;
    }
    const double spare = room - Gap * double(widths.size() - 1) - std::reduce(widths.begin(), widths.end());
    for (size_t i = 0; i < widths.size(); ++i) {
        if (spare >= 0)
            widths[i] += spare / double(widths.size());
        else if (isLongText(i))
            widths[i] = std::max(ShortTextWidth / 2, widths[i] + spare * widths[i] / inLongTexts);
    }
    return widths;
}

void PlaceColumns(TReportBand &captions, TReportBand &detail, const TPrintedTable &table)
{
    captions.height = LineHeight + 3;
    captions.background = Grey;
    detail.height = LineHeight + 1;
    detail.frame = {.bottom = true, .color = Grey};
    // Half a gap stays free at either edge, which is where the first column starts.
    const std::vector<double> widths = ColumnWidths(table, detail.Width() - Gap);
    double left = Gap / 2;
    for (size_t i = 0; i < widths.size(); ++i) {
        const TPrintedColumn &column = table.columns[i];
        const Qt::Alignment alignment = column.isNumber ? Qt::AlignRight : Qt::AlignLeft;
        const QRectF place(left, 2, widths[i], LineHeight - 2);
        AddText(captions, column.caption, place, Bold(), alignment);
        // Left empty here and filled row by row in beforeRow. Stretching lets a text that was
        // narrowed run on below its first line.
        AddText(detail, {}, place, Plain(), alignment)->stretch = true;
        left += widths[i] + Gap;
    }
}

void PlaceSummary(TReportBand &band, const QList<TPrintedFact> &summary)
{
    const double left = band.Width() - SummaryWidth - Gap / 2;
    // The height doubles as the place of the next line, and ends as the height of the whole band.
    band.height = Gap;
    for (const TPrintedFact &fact : summary) {
        AddText(band, fact.caption, {left - FactCaptionWidth, band.height, FactCaptionWidth, LineHeight}, Plain());
        AddText(band, fact.text, {left, band.height, SummaryWidth, LineHeight}, Bold(), Qt::AlignRight);
        band.height += LineHeight;
    }
}

}  // namespace

void PlacePageHeader(TReportBand &band, const TPrintedTable &table)
{
    QSizeF logo(0, 0);
    if (!Company().logo.isNull()) {
        // Fits the logo into its room without distorting it: 200 by 100 in a room of 76 by 76
        // becomes 76 by 38.
        logo = QSizeF(Company().logo.size()).scaled(table.logoRoom, Qt::KeepAspectRatio);
        auto *picture = band.Add<TReportImage>();
        picture->image = Company().logo;
        picture->stretch = true;
        picture->width = logo.width();
        picture->height = logo.height();
    }
    const double left = logo.isEmpty() ? 0 : logo.width() + Gap;
    const double width = band.Width() - left;
    double top = 0;
    // Name, title and subtitle shrink one by one, each from its own size, until they fit beside
    // the logo. Each keeps its full line height, even if small or empty.
    for (auto [text, size] : {std::pair{Company().name, 15}, {table.title, 13}, {table.subTitle, 10}}) {
        const auto font = [&size] { return QFont("Verdana", size, QFont::Bold); };
        while (size > SmallestTitle && TReportFont::Of(font()).Width(text) > width)
            --size;
        AddText(band, text, {left, top, width, TitleHeight}, font());
        top += TitleHeight;
    }
    // The titles take 84, so a logo makes the band higher only if it is taller than that.
    band.height = std::max(top, logo.height()) + Gap / 2;
}

// Reads the height of the band, which the caller must have set. A text of its own keeps to the
// left half, clear of the page number.
void PlacePageFooter(TReportBand &band, const QString &text)
{
    band.font = QFont("Verdana", 7);
    band.background = Grey;
    const auto addSystemText = [&band](TReportSystemText::Kind kind, Qt::Alignment side) {
        auto *item = band.Add<TReportSystemText>();
        item->kind = kind;
        item->top = 2;
        item->alignment = side;
        item->autoSize = item->alignToBand = true;
        return item;
    };
    addSystemText(TReportSystemText::PageNumber, Qt::AlignRight)->text = "Pág. ";
    if (text.isEmpty())
        addSystemText(TReportSystemText::DateTime, Qt::AlignLeft);
    else
        AddText(band, text, {0, 2, band.Width() / 2, band.height - 2}, band.font);
}

void FillTable(TPrintedTable &table, TDataSet &rows)
{
    // Made first, so that each visible field can add one cell to each row. Cells match columns as
    // long as both lists were empty before.
    table.rows.resize(rows.RecordCount());
    for (int index = 0; index < rows.FieldCount(); ++index) {
        const TField &field = rows.Field(index);
        if (!field.visible)
            continue;
        table.columns << TPrintedColumn{field.caption.trimmed(), field.IsNumber()};
        // Reads by row number, without moving the data set.
        for (int row = 0; row < table.rows.size(); ++row)
            table.rows[row] << field.Display(rows.ValueAt(row, index));
    }
}

// The callbacks copy the table, so the caller's may go once this returns; the bands they point to
// belong to the report.
void LayOutTable(TReport &report, const TPrintedTable &table)
{
    report.page.Turn(table.orientation);
    report.title = table.title;
    TReportBand *header = report.AddBand(TReportBand::PageHeader);
    TReportBand *facts = report.AddBand(TReportBand::Title);
    TReportBand *captions = report.AddBand(TReportBand::ColumnHeader);
    TReportBand *detail = report.AddBand(TReportBand::Detail);
    TReportBand *summary = report.AddBand(TReportBand::Summary);
    TReportBand *footer = report.AddBand(TReportBand::PageFooter);
    facts->enabled = !table.leftFacts.isEmpty() || !table.rightFacts.isEmpty();
    summary->enabled = !table.summary.isEmpty();

    // Anew for each paper that the user tries in the preview.
    report.beforePrint = [=] {
        for (TReportBand *band : {header, facts, captions, detail, summary, footer})
            band->Clear();
        PlacePageHeader(*header, table);
        // The higher of the two sides decides, with one blank line before the table.
        facts->height =
            std::max(PlaceFacts(*facts, table.leftFacts, 0), PlaceFacts(*facts, table.rightFacts, facts->Width() / 2))
            + LineHeight;
        PlaceColumns(*captions, *detail, table);
        PlaceSummary(*summary, table.summary);
        PlacePageFooter(*footer, table.footer);
    };
    report.rowCount = int(table.rows.size());
    // Counts on the detail band holding nothing but the texts that PlaceColumns added, one for
    // each column in order. A missing cell prints empty and clears what the row before left there.
    report.beforeRow = [detail, rows = table.rows](int row) {
        qsizetype column = 0;
        for (const auto &cell : detail->Items())
            static_cast<TReportText &>(*cell).text = rows[row].value(column++);
    };
}

void PreviewTable(const TPrintedTable &table, const TExportOptions &exports)
{
    // Lives for this call alone, so the preview must be over when SetQuickRep returns.
    TReport report;
    GrlImpres->PrinterSetup(&report, nullptr);
    LayOutTable(report, table);
    GrlImpres->SetQuickRep(report, exports);
}
