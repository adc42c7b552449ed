/*
 * Lays a template out as rows of characters of one width, with pictures as rows of their own.
 * ComposeTicket takes the values through one copy and adds zone after zone; in a zone the items
 * are grouped by the row in which their top lies, and each group is composed into a list of its
 * own that grows downwards where texts wrap. Texts enter a row through Put, which keeps its spans
 * sorted and apart. DrawTicketRow draws a finished row on the same grid of columns.
 */
#include "printing/render/ticket.h"

#include "frame/values/text.h"

#include <cmath>
#include <map>

using TSpan = TTicketRow::TSpan;

static int ColumnsIn(double millimetres)
{
    return int(std::lround(millimetres / TicketColumnWidth));
}

static int RowOf(const TTemplateItem &item)
{
    // Rounds down to the row in which the top lies. The small addition keeps a top stored as 2.999
    // rows in row 3, and one above the zone counts as row 0.
    return std::max(0, int(item.box.top() / TicketRowHeight + 0.01));
}

int TicketColumns(const TTemplate &printed)
{
    constexpr double Roll = 80;
    constexpr int Fewest = 16;
    // A column that fits only in part does not count. The least number also keeps the limits in
    // TicketCells in order when the margins take up the whole roll.
    return std::max(Fewest, int((Roll - printed.margins.left() - printed.margins.right()) / TicketColumnWidth + 0.01));
}

QRect TicketCells(const TTemplate &printed, const TTemplateItem &item, int length)
{
    const int columns = TicketColumns(printed);
    // Leaves at least one cell to the right of the item's start.
    const int column = std::clamp(ColumnsIn(item.box.left()), 0, columns - 1);
    // A set number of characters goes first, then the length of the value for an automatic item,
    // then the width of the box.
    const int width = item.characters > 0                       ? item.characters
                      : item.sizing == TTemplateItem::Automatic ? length
                                                                : ColumnsIn(item.box.width());
    // Cut at the right edge: with 42 columns, an item of 10 characters at column 40 keeps 2.
    return {column, RowOf(item), std::clamp(width, 1, columns - column), 1};
}

// ---- Texts

static QStringList WrapWords(QString rest, int width)
{
    QStringList lines;
    while (rest.size() > width) {
        // Looks at the character just after the width too, so words that fill it exactly stay
        // together: "ab cde fg" at 6 gives "ab cde" and "fg".
        const qsizetype blank = rest.lastIndexOf(' ', width);
        // A word longer than the line is cut at the width. The width must be at least 1, or the
        // rest would never get shorter.
        const qsizetype cut = blank > 0 ? blank : width;
        lines << rest.first(cut);
        rest = rest.sliced(cut).trimmed();
    }
    // An empty text still gives one empty line, which keeps blank lines between paragraphs.
    return lines << rest;
}

// Into the first row from that one on in which the span overwrites nothing. Answers the row under it.
static qsizetype Put(QList<TTicketRow> &rows, qsizetype row, const TSpan &span, int gap = 0)
{
    // With a gap of 1, a text of five characters at column 0 collides with one at column 5; with 0
    // they may touch.
    const auto collides = [&span, gap](const TSpan &other) {
        return other.column < span.column + span.text.size() + gap
               && span.column < other.column + other.text.size() + gap;
    };
    while (row < rows.size() && std::ranges::any_of(rows[row].spans, collides))
        ++row;
    // An empty span adds no text but still makes its row exist, so it shows as a blank line.
    rows.resize(std::max(rows.size(), row + 1));
    QList<TSpan> &spans = rows[row].spans;
    // Kept in order of column, because TextRow pads each span with blanks from the end of the one
    // before.
    if (!span.text.isEmpty())
        spans.insert(std::ranges::upper_bound(std::as_const(spans), span.column, {}, &TSpan::column), span);
    return row + 1;
}

static QStringList LinesOf(const TTemplate &printed, const TTemplateItem &item, const QString &text, int width)
{
    // Other texts lose what exceeds their width: "Caneta azul" at 6 prints as "Caneta", but
    // wrapped it takes two rows.
    const bool wraps = printed.lineBreaks || item.sizing == TTemplateItem::Flowing || MustStayWhole(item);
    QStringList lines;
    for (const QString &paragraph : text.split('\n')) {
        // A number takes the room that it needs, on a row of its own if it must.
        if (item.code == "CN")
            lines << WrapWords(paragraph, TicketColumns(printed));
        else
            lines << (wraps ? WrapWords(paragraph, width) : QStringList{paragraph.left(width)});
    }
    return lines;
}

// The item ends at the latest before the column at which the next one begins.
static void PutText(QList<TTicketRow> &rows, const TTemplate &printed, const TTemplateItem &item, const QString &value,
                    int nextColumn)
{
    TCaptionedText text = WithCaption(item, value);
    if (text.text.isEmpty())
        return;
    // Done before the cells are worked out, so that widths count the characters that will be
    // printed.
    if (printed.ticketMode == TTicketMode::Text) {
        for (QString *part : {&text.above, &text.beside, &text.text})
            *part = FoldAccents(*part);
    }
    const int columns = TicketColumns(printed);
    QRect cells = TicketCells(printed, item, int(text.text.size()));
    // 0 stands for no neighbour. A neighbour that begins at the same column does not narrow the
    // item either; Put then moves the later one down.
    if (nextColumn > cells.left())
        cells.setWidth(std::min(cells.width(), nextColumn - cells.left()));

    QStringList lines = LinesOf(printed, item, text.text, cells.width());
    if (!text.above.isEmpty())
        lines.prepend(text.above.left(cells.width()));
    // The caption goes in before the value, which tries the same rows: in 20 cells "Total" leaves
    // room for a value from column 15, but one from column 2 slides to the row below.
    if (!text.beside.isEmpty())
        Put(rows, 0, {cells.left(), text.beside.left(cells.width()), item.bold});
    qsizetype row = 0;
    for (const QString &line : std::as_const(lines)) {
        const int indent = AlignedIndent(item.alignment, cells.width() - int(line.size()));
        // Keeps a number that is wider than its cells on the ticket. No line is longer than the
        // ticket has columns, so the upper limit is never below 0.
        const int column = std::clamp(cells.left() + indent, 0, columns - int(line.size()));
        // What has left its own cells must not run into its neighbour: two numbers would read as one.
        const bool keepsApart = line.size() > cells.width() || !text.beside.isEmpty();
        // The next line starts its search under this one, so the lines of an item keep their
        // order.
        row = Put(rows, row, {column, line, item.bold}, keepsApart ? 1 : 0);
    }
}

// ---- Pictures

static void PutPicture(QList<TTicketRow> &rows, const TTemplate &printed, const TTemplateItem &item,
                       const QImage &image)
{
    // Text mode has no raster function in TicketCommands, so no picture row may come from here in
    // that mode.
    if (image.isNull() || printed.ticketMode == TTicketMode::Text)
        return;
    const double widest = TicketColumns(printed) * TicketColumnWidth;
    const QSizeF box = item.box.isEmpty() ? QSizeF(image.size()) / Mm(1) : item.box.size();
    // Fits the picture into the box, narrowed to the ticket, without distorting it: 400 by 200
    // dots in a box of 100 by 30 mm on 72 mm of width become 60 by 30 mm.
    const QSizeF size = QSizeF(image.size()).scaled(std::min(box.width(), widest), box.height(), Qt::KeepAspectRatio);
    rows << TTicketRow{.picture = image, .pictureSize = size, .pictureAlignment = item.alignment};
}

QList<TTicketRow> TicketItemRows(const TTemplate &printed, const TTemplateItem &item, const TItemValue &value)
{
    QList<TTicketRow> rows;
    if (item.IsPicture())
        PutPicture(rows, printed, item, value.image);
    else if (item.IsText())
        PutText(rows, printed, item, value.text, 0);
    return rows;
}

// ---- Zones

// What one row of the design gives: as many rows as its texts need, then its pictures.
static QList<TTicketRow> ComposeRow(const TTemplate &printed, QList<const TTemplateItem *> items,
                                    const TTemplateValues &values)
{
    // Texts first and then by their left edge, so that the next one in the list is the right
    // neighbour that limits the width. Equal items keep their order in the template.
    const auto pictures = std::stable_partition(items.begin(), items.end(), [](auto *item) { return item->IsText(); });
    std::stable_sort(items.begin(), pictures, [](auto *a, auto *b) { return a->box.left() < b->box.left(); });
    QList<TTicketRow> rows;
    for (auto text = items.begin(); text != pictures; ++text) {
        // An item that does not flow holds its row even when its value is empty. A row of flowing
        // items that are all empty disappears.
        if ((*text)->sizing != TTemplateItem::Flowing && rows.isEmpty())
            rows.resize(1);
        const int nextColumn = text + 1 == pictures ? 0 : ColumnsIn(text[1]->box.left());
        // Asked without a page: a ticket counts as page 1 of 1.
        PutText(rows, printed, **text, values.Of(**text).text, nextColumn);
    }
    for (auto picture = pictures; picture != items.end(); ++picture)
        PutPicture(rows, printed, **picture, values.Of(**picture).image);
    return rows;
}

static void AddZone(TTicket &ticket, const TTemplate &printed, TZone zone, const TTemplateValues &values)
{
    std::map<int, QList<const TTemplateItem *>> itemsByRow;
    for (const TTemplateItem *item : printed.PrintedItems(zone)) {
        if (!item->IsShape())
            itemsByRow[RowOf(*item)] << item;
    }
    // A zone of no height prints nothing, even if it has items.
    int rows = int(std::lround(printed.Zone(zone).height / TicketRowHeight));
    // An item that has slipped under the edge of its zone may be one that the law asks for.
    if (rows > 0 && !itemsByRow.empty())
        rows = std::max(rows, itemsByRow.rbegin()->first + 1);
    // The first row of the design under the pictures so far. Empty rows beside a picture add
    // nothing, since its height already covers them: one that starts in row 2 and ends at the
    // bottom of row 4 gives 5, so rows 3 and 4 are left out.
    int underPictures = 0;
    for (int row = 0; row < rows; ++row) {
        const auto found = itemsByRow.find(row);
        if (found == itemsByRow.end()) {
            if (row >= underPictures)
                ticket.rows << TTicketRow();
            continue;
        }
        ticket.rows << ComposeRow(printed, found->second, values);
        for (const TTemplateItem *item : std::as_const(found->second)) {
            if (item->IsPicture())
                underPictures = std::max(underPictures, int(std::ceil(item->box.bottom() / TicketRowHeight - 0.01)));
        }
    }
}

TTicket ComposeTicket(const TTemplate &printed, TTemplateValues &values, int copyIndex)
{
    TTicket ticket{TicketColumns(printed)};
    const int rows = values.StartCopy(copyIndex);
    AddZone(ticket, printed, TZone::Title, values);
    AddZone(ticket, printed, TZone::ColumnHeader, values);
    for (int row = 0; row < rows; ++row) {
        // Replaces the values of the row before, so the detail zone must be composed before the
        // next call.
        values.GoToRow(row);
        AddZone(ticket, printed, TZone::Detail, values);
    }
    // After the last row but before EndCopy, so the row items here show the last row and the owner
    // has not yet had its End pass.
    AddZone(ticket, printed, TZone::Summary, values);
    values.EndCopy();
    return ticket;
}

// ---- On paper and screen

static const TReportFont &TicketFont(bool bold)
{
    // Its characters are six tenths of its size wide.
    QFont font("Courier New");
    // From millimetres to points: a column of 1.5 mm needs a size of 2.5 mm, about 7.1 points.
    font.setPointSizeF(TicketColumnWidth / 0.6 * 72 / 25.4);
    font.setBold(bold);
    return TReportFont::Of(font);
}

void DrawTicketRow(TReportRecorder &recorder, const TTicketRow &row, int columns)
{
    if (!row.picture.isNull()) {
        // Aligned within the ticket's own columns, as DotsOf does for the printer.
        const double left = AlignedIndent(row.pictureAlignment, columns * TicketColumnWidth - row.pictureSize.width());
        recorder.Image({QPointF(Mm(left), 0), row.pictureSize * Mm(1)}, row.picture);
    }
    for (const TSpan &span : row.spans) {
        const TReportFont &font = TicketFont(span.bold);
        // Each span is placed by its column and not after the one before, so differences in the
        // font's width do not add up along the row.
        const QRectF place(Mm(span.column * TicketColumnWidth), (Mm(TicketRowHeight) - font.LineHeight()) / 2,
                           font.Width(span.text), font.LineHeight());
        recorder.Line(place, span.text, font, Qt::black, Qt::AlignLeft, TReportLine::Unknown);
    }
}
