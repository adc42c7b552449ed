/*
 * Rebuilds a table of rows and typed cells from texts that are known only by their place on paper.
 * MakePageTable works in two passes, because columns can be found only when all rows are known:
 * first it gathers the rows page by page, without repeated headers, joins broken texts and parts
 * totals; then it moves the closing totals, finds the column edges and sorts each row into cells.
 * SetSubtotalsApart changes such a finished table, and PageTableText writes one as plain text in
 * aligned columns.
 */
#include "printing/preview/pagetable.h"

#include "frame/company/company.h"
#include "frame/values/text.h"

#include <QDate>
#include <QLocale>
#include <QRegularExpression>

#include <map>
#include <set>
#include <span>

namespace {

// A column begins at the left edge of its place; edges closer than this belong together.
constexpr double Near = 12;

struct TRow
{
    // Top of the line that began the row. Later lines do not change it, so a row cannot creep down
    // the page.
    double top;
    std::vector<TReportLine> lines;
    bool total = false;  // a line of a block of totals: its caption and its number
};

// The lines of a page from top to bottom; those of one row begin at nearly the same height.
std::vector<TRow> RowsOf(std::vector<TReportLine> lines)
{
    std::stable_sort(lines.begin(), lines.end(),
                     [](const TReportLine &a, const TReportLine &b) { return a.extent.top() < b.extent.top(); });
    std::vector<TRow> rows;
    for (TReportLine &line : lines) {
        // A first line at 100 with a height of 20 takes lines down to 109 into its row; one at 110
        // begins the next.
        if (rows.empty() || line.extent.top() > rows.back().top + rows.back().lines.front().extent.height() * 0.45)
            rows.push_back({line.extent.top(), {}});
        rows.back().lines.push_back(std::move(line));
    }
    for (TRow &row : rows) {
        // CellsOf gives out columns from left to right and relies on this order.
        std::stable_sort(row.lines.begin(), row.lines.end(),
                         [](const TReportLine &a, const TReportLine &b) { return a.box.left() < b.box.left(); });
    }
    return rows;
}

// Joins the further lines of a broken text to its first one.
void JoinBroken(std::vector<TRow> &rows)
{
    // Indexed by the joint of the line, so the order has to follow the values of TBrokenLine.
    static const char *const between[] = {"", "\n", " ", ""};
    for (size_t i = 1; i < rows.size(); ++i) {
        std::erase_if(rows[i].lines, [&](const TReportLine &line) {
            if (line.joint == TBrokenLine::NewText)
                return false;
            // Goes from the row just above up to the first, so the nearest text in the same place
            // wins. The test comes before the decrement, which keeps the unsigned index from
            // running below 0.
            for (size_t above = i; above-- > 0;) {
                for (TReportLine &first : rows[above].lines) {
                    if (std::abs(first.box.left() - line.box.left()) < 0.5
                        && std::abs(first.box.width() - line.box.width()) < 0.5) {
                        // Rows are handled from the top, so the second line of a text is already
                        // gone when its third one looks for a partner; both end up in the first.
                        first.text += between[line.joint] + line.text;
                        return true;
                    }
                }
            }
            return false;
        });
    }
    // Only now, since the loop above counts on fixed indexes.
    std::erase_if(rows, [](const TRow &row) { return row.lines.empty(); });
}

bool IsCurrency(QString symbol)
{
    symbol = symbol.simplified().remove(' ');
    return (symbol.size() == 1 && symbol[0].category() == QChar::Symbol_Currency) || symbol == Company().symbol1
           || symbol == Company().symbol2 || symbol == CurrencySymbol(Company().maskPr);
}

// "-1 234,50 €", "-$ 3" or "23%"; the cell stays as it is when its text is no number.
bool ReadNumber(TPageTable::TCell &cell)
{
    // Sign, text before, digits with a percent sign, text after: "-1 234,50 €" gives "-", nothing,
    // "1 234,50" and " €".
    static const QRegularExpression amount(R"(^([-+]?)(\D*)(\d(?:.*\d)?(?: ?%)?)(\D*)$)");
    const QRegularExpressionMatch parts = amount.match(cell.text.trimmed());
    const QString digits = parts.captured(3);
    const QString symbol = parts.captured(2) + parts.captured(4);
    const auto number = ReadShownNumber(QString(parts.captured(1) + digits));
    // A rest that is no currency makes it a text: "12 kg" is not a number here.
    if (!number || !(symbol.isEmpty() || IsCurrency(symbol)))
        return false;
    cell.value = *number;
    cell.before = parts.captured(2);
    cell.after = parts.captured(4);
    cell.percent = digits.endsWith('%');
    // What follows the decimal point may end in a percent sign, so only digits count: two for
    // "50", one for "5%", none without a decimal point.
    const QString fraction = digits.section(QLocale().decimalPoint(), 1);
    cell.decimals = int(std::ranges::count_if(fraction, [](QChar character) { return character.isDigit(); }));
    return true;
}

void Understand(TPageTable::TCell &cell, TReportLine::Content content)
{
    static const QRegularExpression dates(R"(^\d\d-\d\d-\d{4}( \d\d:\d\d(:\d\d)?)?$)");
    if (dates.match(cell.text).hasMatch()) {
        const QDate day = QDate::fromString(cell.text.first(10), "dd-MM-yyyy");
        // In "05-03-2024 14:30" the day takes the first ten characters and the clock starts at
        // index 11; a bare date leaves it empty.
        const QString clock = cell.text.mid(11);
        if (day.isValid() && clock.isEmpty())
            cell.value = day;
        else if (day.isValid())
            cell.value = QDateTime(day, QTime::fromString(clock, clock.size() == 5 ? "HH:mm" : "HH:mm:ss"));
        // A day that does not exist, like 31-02-2024, stays a text and is not tried as a number
        // either.
        return;
    }
    // A text field may hold digits: a telephone or tax number is none to add up.
    if (content == TReportLine::Number || (content == TReportLine::Unknown && cell.right))
        ReadNumber(cell);
}

// "  Total : 12,50", a line of a block of totals, is a caption and a number, or hours.
void PartTotal(TRow &row)
{
    static const QRegularExpression hours(R"(^-?\d+:\d\d:\d\d$)");
    TReportLine &caption = row.lines.front();
    // The last colon parts the line, so a caption may contain one itself.
    const qsizetype colon = caption.text.lastIndexOf(" : ");
    if (row.lines.size() > 1 || caption.content != TReportLine::Unknown || colon < 0)
        return;
    TPageTable::TCell value{.text = caption.text.mid(colon + 3).trimmed()};
    if (!ReadNumber(value) && !hours.match(value.text).hasMatch())
        return;
    // The copy has the same box as the caption; PlaceTotals later gives them other places when the
    // row belongs to the closing block.
    TReportLine number = caption;
    number.text = value.text;
    number.alignment = Qt::AlignRight;
    number.content = TReportLine::Number;
    caption.text = caption.text.first(colon).trimmed();
    // The reference caption must not be used after this, because push_back may move the lines.
    row.lines.push_back(number);
    row.total = true;
}

// The place of the one column of numbers that has this heading.
std::optional<QRectF> ColumnHeaded(const std::vector<TRow> &rows, const QString &caption)
{
    std::optional<QRectF> found;
    for (const TRow &row : rows) {
        for (const TReportLine &line : row.lines) {
            if (row.total || line.content != TReportLine::Unknown || line.text.trimmed() != caption)
                continue;
            // The same heading at another left edge makes the column doubtful, so there is none.
            // At the same edge it is only a repetition.
            if (found && found->left() != line.box.left())
                return {};
            found = line.box;
        }
    }
    return found;
}

// On paper the totals end a list as a block at the margin, which here would put them under whatever column stands
// there. They become one row under their own columns; those that have none follow it at the left.
void PlaceTotals(std::vector<TRow> &rows)
{
    // Searches from the end for the last row that is no total; base() then points to the row after
    // it, where the closing block begins. Totals further up stay where they are.
    const auto block = std::find_if_not(rows.rbegin(), rows.rend(), [](const TRow &row) { return row.total; }).base();
    if (block == rows.end())
        return;
    TRow sums{.top = block->top, .lines = {}};
    std::vector<TRow> others;
    for (TRow row : std::span(block, rows.end())) {
        if (const auto column = ColumnHeaded(rows, row.lines.front().text)) {
            // Only the number moves under the heading; its caption is dropped, as the heading says
            // the same.
            row.lines.back().box = *column;
            sums.lines.push_back(row.lines.back());
        } else {
            // An empty box begins at 0, so the caption falls into the first column, and CellsOf
            // moves the number on to the next.
            row.lines.front().box = row.lines.back().box = {};
            others.push_back(row);
        }
    }
    // Read before the erase, which makes block invalid.
    const double blockLeft = block->lines.front().box.left();
    rows.erase(block, rows.end());
    std::ranges::sort(sums.lines, {}, [](const TReportLine &line) { return line.box.left(); });
    // A text alone above the block, at the same left edge, is taken as its title and goes to the
    // left with it.
    if (!rows.empty() && rows.back().lines.size() == 1 && rows.back().lines.front().box.left() == blockLeft) {
        TReportLine &title = rows.back().lines.front();
        title.box = {};
        title.text = title.text.trimmed();
        title.alignment = Qt::AlignLeft;
    }
    sums.total = true;
    if (!sums.lines.empty())
        rows.push_back(sums);
    rows.insert(rows.end(), others.begin(), others.end());
}

// Where columns begin: at the left edges of texts, unless more texts reach across the edge than begin there. What
// stands alone, like a title, tells nothing, nor do totals.
std::vector<double> ColumnEdges(const std::vector<TRow> &rows)
{
    std::map<int, int> beginning;
    std::map<std::pair<int, int>, int> places;
    for (const TRow &row : rows) {
        if (row.lines.size() < 2 || row.total)
            continue;
        for (const TReportLine &line : row.lines) {
            ++beginning[qRound(line.box.left())];
            ++places[{qRound(line.box.left()), qRound(line.box.right())}];
        }
    }
    std::vector<double> columns;
    for (const auto &[left, count] : beginning) {
        int across = 0;
        // If 3 texts begin at 100 but 5 reach from 50 to 200, the edge is refused, since 5 is more
        // than 3.
        for (const auto &[place, texts] : places) {
            if (place.first + Near < left && left < place.second - Near)
                across += texts;
        }
        // The map runs from left to right, so comparing with the last column is enough: after 100,
        // an edge at 108 belongs to it. The first edge is taken in any case.
        if (columns.empty() || (left - columns.back() > Near && across <= count))
            columns.push_back(left);
    }
    return columns;
}

// The pages' texts without page numbers and headers that an earlier page has shown already.
class TNewRows
{
public:
    // Pages have to come in rising order, one call each, because every call compares with what the
    // calls before it have left behind.
    std::vector<TRow> Of(const TReportPages &pages, int page)
    {
        std::vector<TReportLine> lines = pages.Lines(page);
        std::erase_if(lines, [](const TReportLine &line) {
            return line.content == TReportLine::System || line.text.trimmed().isEmpty();
        });
        std::vector<TRow> rows = RowsOf(std::move(lines));
        // A group's heading comes again as a whole.
        std::set<QString> texts;
        std::erase_if(rows, [&](const TRow &row) {
            QStringList parts;
            for (const TReportLine &line : row.lines)
                parts << line.text;
            const QString text = parts.join('\t');
            // Noted even if the row is dropped now, so that a heading running over three pages is
            // still recognised on the third.
            texts.insert(text);
            return std::ranges::all_of(row.lines, &TReportLine::repeated) && m_pageBefore.contains(text);
        });
        m_pageBefore = std::move(texts);
        for (TRow &row : rows)
            std::erase_if(row.lines, [&](const TReportLine &line) { return IsKnownHeader(line, page); });
        std::erase_if(rows, [](const TRow &row) { return row.lines.empty(); });
        return rows;
    }

private:
    bool IsKnownHeader(const TReportLine &line, int page)
    {
        // Has to be read before the insert below, or each repeated line would find itself.
        const bool known = line.repeated && page > 0 && m_headers.contains(line.text);
        // On the first page every text is noted, repeated or not, as a later page may bring it
        // again as a header.
        if (page == 0 || line.repeated)
            m_headers.insert(line.text);
        return known;
    }

    std::set<QString> m_headers;
    // Whole rows, and of the last page only; m_headers holds single texts of all pages so far.
    std::set<QString> m_pageBefore;
};

std::vector<TPageTable::TCell> CellsOf(const TRow &row, const std::vector<double> &columns)
{
    // With columns at 0, 100 and 200, a text at 95 still counts for the second one, because 95 + 6
    // lies past 100; one at 90 belongs to the first.
    const auto columnAt = [&columns](double x) {
        return int(std::upper_bound(columns.begin(), columns.end(), x + Near / 2) - columns.begin()) - 1;
    };
    // A column that begins this near the end of a place lies beside it, as ColumnEdges has it.
    const auto lastBefore = [&columns](double right) {
        // With the same columns, a place that ends at 205 does not reach into the third: 205 - 12
        // = 193 lies before 200.
        return int(std::lower_bound(columns.begin(), columns.end(), right - Near) - columns.begin()) - 1;
    };
    std::vector<TPageTable::TCell> cells;
    for (const TReportLine &line : row.lines) {
        TPageTable::TCell cell{.text = line.text};
        cell.ofField = !row.total && line.content != TReportLine::Unknown;
        cell.total = row.total;
        cell.bold = line.bold;
        cell.right = line.alignment & Qt::AlignRight;
        cell.column = std::max(0, columnAt(line.box.left()));
        cell.span = std::max(1, lastBefore(line.box.right()) - cell.column + 1);
        // Two texts may fall into one column. The later one moves on, so columns rise strictly
        // within a row, even past the last edge found.
        if (!cells.empty() && cells.back().column >= cell.column) {
            cell.column = cells.back().column + 1;
            cell.span = 1;
        }
        // Must come before the next step, which looks at the type of the value. There a
        // right-aligned cell in column 1 with a span of 3 becomes column 3 with a span of 1.
        Understand(cell, line.content);
        // A total with more room than its column ends where that ends, and so does the heading of amounts.
        if (cell.right && (row.lines.size() > 1 || cell.value.typeId() == QMetaType::Double))
            cell.column += std::exchange(cell.span, 1) - 1;
        if (!cells.empty())
            cells.back().span = std::min(cells.back().span, cell.column - cells.back().column);
        cells.push_back(std::move(cell));
    }
    return cells;
}

}  // namespace

std::optional<TPageTable> MakePageTable(const TReportPages &pages, const TExportProgress &progress)
{
    std::vector<TRow> rows;
    TNewRows newRows;
    for (int page = 0; page < pages.Count(); ++page) {
        // The pages make up the first half of the progress, the cells the second. A false answer
        // gives up the whole table.
        if (progress && !progress(0.5 * page / pages.Count()))
            return {};
        std::vector<TRow> onPage = newRows.Of(pages, page);
        // Comes before PartTotal, which needs the complete text. As it sees one page only, a text
        // broken across two pages stays in two rows.
        JoinBroken(onPage);
        std::ranges::for_each(onPage, PartTotal);
        std::move(onPage.begin(), onPage.end(), std::back_inserter(rows));
    }
    PlaceTotals(rows);

    const std::vector<double> columns = ColumnEdges(rows);
    TPageTable table;
    table.columnWidths.resize(columns.size());
    for (const TRow &row : rows) {
        if (progress && !progress(0.5 + 0.5 * double(table.rows.size()) / double(rows.size())))
            return {};
        std::vector<TPageTable::TCell> cells = CellsOf(row, columns);
        // CellsOf may have moved a cell beyond the edges found; without this the width below would
        // be written past the end.
        if (!cells.empty())
            table.columnWidths.resize(std::max(table.columnWidths.size(), size_t(cells.back().column) + 1));
        for (const TPageTable::TCell &cell : cells) {
            // A title alone in its row, or a text over several columns, must not widen the column
            // it begins in. A number alone does count.
            if ((cells.size() > 1 || cell.value.isValid()) && cell.span == 1)
                table.columnWidths[size_t(cell.column)] =
                    std::max(table.columnWidths[size_t(cell.column)], cell.text.size());
        }
        table.rows.push_back(std::move(cells));
    }
    return table;
}

void SetSubtotalsApart(TPageTable &table)
{
    using TCell = TPageTable::TCell;
    std::set<int> ofNumbers;
    std::map<int, int> moved;
    // A text that is no field but stands in a column where fields hold numbers. Which columns
    // these are is learnt row by row, so the answer changes as the loop goes down.
    const auto isSum = [&](const TCell &cell) { return !cell.ofField && ofNumbers.contains(cell.column); };
    std::vector<std::vector<TCell> *> subtotals;
    for (std::vector<TCell> &row : table.rows) {
        for (const TCell &cell : row) {
            if (cell.ofField && cell.value.typeId() == QMetaType::Double)
                ofNumbers.insert(cell.column);
        }
        // Rows of the closing block stay where they are; so does a row with any cell outside the
        // columns of numbers.
        if (row.front().total || !std::ranges::all_of(row, isSum) || !row.front().value.isValid())
            continue;
        // Pointers to rows stay valid, since from here on no row is added to the table or taken
        // away.
        subtotals.push_back(&row);
        for (const TCell &cell : row)
            moved[cell.column] = 0;
    }
    // By now all columns of numbers are known, so the headings above the first amounts are found
    // as well. Without such a row the table stays as it is.
    const auto headings = std::ranges::find_if(
        table.rows, [&](const std::vector<TCell> &row) { return row.size() > 1 && std::ranges::any_of(row, isSum); });
    if (headings == table.rows.end())
        return;
    for (auto &[from, to] : moved) {
        // New columns go to the right end in the order of the old ones: with 5 columns, subtotals
        // from 2 and 4 move to 5 and 6.
        to = int(table.columnWidths.size());
        const auto heading = std::ranges::find(*headings, from, &TCell::column);
        const QString caption = "Subtotal " + (heading == headings->end() ? QString() : heading->text);
        table.columnWidths.push_back(std::max(table.columnWidths[size_t(from)], caption.size()));
        // The caption was copied before, because push_back may move the cells and leave heading
        // invalid.
        headings->push_back({.text = caption, .bold = true, .right = true, .column = to});
    }
    for (std::vector<TCell> *row : subtotals) {
        for (TCell &cell : *row)
            cell.column = moved[cell.column];
    }
}

QString PageTableText(const TPageTable &table)
{
    const std::vector<qsizetype> &widths = table.columnWidths;
    QString text;
    for (const auto &row : table.rows) {
        QString line;
        for (const TPageTable::TCell &cell : row) {
            // Columns stand two spaces apart: after widths of 10 and 8, the third begins at 12 +
            // 10 = 22.
            qsizetype start = 0;
            for (int column = 0; column < cell.column; ++column)
                start += widths[size_t(column)] + 2;
            // Starts at -2 because no gap follows the last column: a cell across widths of 10 and
            // 8 has 20 characters.
            qsizetype room = -2;
            for (int column = cell.column; column < cell.column + cell.span; ++column)
                room += widths[size_t(column)] + 2;
            // A joined text may contain line breaks, which would tear its row apart here.
            const QString safe = cell.value.isValid() ? cell.text : NotAFormula(cell.text).replace('\n', ' ');
            const QString shown =
                cell.right && (row.size() > 1 || cell.value.isValid()) ? safe.rightJustified(room) : safe;
            // A text longer than its room is not cut but pushes on what follows; two spaces then
            // keep them apart.
            if (!line.isEmpty() && line.size() >= start)
                line += "  ";
            line = line.leftJustified(start) + shown;
        }
        while (line.endsWith(' '))
            line.chop(1);
        text += line + "\n";
    }
    return text;
}
