#include "printing/preview/pagetable.h"

#include "frame/values/text.h"

#include <QDate>
#include <QLocale>
#include <QRegularExpression>

#include <map>
#include <set>

namespace {

// A column begins at the left edge of its place; edges closer than this belong together.
constexpr double Near = 12;

struct TRow
{
    double top;
    std::vector<TReportLine> lines;
};

// The lines of a page from top to bottom; those of one row begin at nearly the same height.
std::vector<TRow> RowsOf(std::vector<TReportLine> lines)
{
    std::stable_sort(lines.begin(), lines.end(),
                     [](const TReportLine &a, const TReportLine &b) { return a.extent.top() < b.extent.top(); });
    std::vector<TRow> rows;
    for (TReportLine &line : lines) {
        if (rows.empty() || line.extent.top() > rows.back().top + rows.back().lines.front().extent.height() * 0.45)
            rows.push_back({line.extent.top(), {}});
        rows.back().lines.push_back(std::move(line));
    }
    for (TRow &row : rows) {
        std::stable_sort(row.lines.begin(), row.lines.end(),
                         [](const TReportLine &a, const TReportLine &b) { return a.box.left() < b.box.left(); });
    }
    return rows;
}

// Joins the further lines of a broken text to its first one.
void JoinBroken(std::vector<TRow> &rows)
{
    for (size_t i = 1; i < rows.size(); ++i) {
        std::erase_if(rows[i].lines, [&](const TReportLine &line) {
            if (!line.continued)
                return false;
            for (size_t above = i; above-- > 0;) {
                for (TReportLine &first : rows[above].lines) {
                    if (std::abs(first.box.left() - line.box.left()) < 0.5
                        && std::abs(first.box.width() - line.box.width()) < 0.5) {
                        first.text += " " + line.text;
                        return true;
                    }
                }
            }
            return false;
        });
    }
    std::erase_if(rows, [](const TRow &row) { return row.lines.empty(); });
}

void Understand(TPageTable::TCell &cell, TReportLine::Content content)
{
    static const QRegularExpression dates(R"(^\d\d-\d\d-\d{4}( \d\d:\d\d(:\d\d)?)?$)");
    if (dates.match(cell.text).hasMatch()) {
        const QDate day = QDate::fromString(cell.text.first(10), "dd-MM-yyyy");
        const QString clock = cell.text.mid(11);
        if (day.isValid() && clock.isEmpty())
            cell.value = day;
        else if (day.isValid())
            cell.value = QDateTime(day, QTime::fromString(clock, clock.size() == 5 ? "HH:mm" : "HH:mm:ss"));
        return;
    }
    // A text field may hold digits: a telephone or tax number is none to add up.
    if (content == TReportLine::Words || (content == TReportLine::Unknown && !cell.right))
        return;
    if (const auto number = ReadShownNumber(cell.text)) {
        cell.value = *number;
        cell.percent = cell.text.trimmed().endsWith('%');
        const qsizetype point = cell.text.lastIndexOf(QLocale().decimalPoint());
        if (point >= 0) {
            for (qsizetype i = point + 1; i < cell.text.size() && cell.text[i].isDigit(); ++i)
                ++cell.decimals;
        }
    }
}

// "  Total : 12,50", a line of a block of totals, is a caption and a number, or hours.
std::vector<TReportLine> Parts(const TReportLine &line)
{
    static const QRegularExpression hours(R"(^ *-?\d+:\d\d:\d\d$)");
    const qsizetype colon = line.text.lastIndexOf(" : ");
    const QString value = colon < 0 ? QString() : line.text.mid(colon + 3);
    if (!ReadShownNumber(value) && !hours.match(value).hasMatch())
        return {line};
    TReportLine caption = line;
    TReportLine number = line;
    caption.text = line.text.first(colon).trimmed();
    number.text = value.trimmed();
    number.alignment = Qt::AlignRight;
    number.content = TReportLine::Number;
    const double middle = line.extent.left() + line.extent.width() * double(colon) / double(line.text.size());
    caption.box.setRight(middle);
    number.box.setLeft(middle);
    return {caption, number};
}

// Where columns begin: at the left edges of texts, unless more texts reach across the edge than begin there. What
// stands alone, like a title, tells nothing.
std::vector<double> ColumnEdges(const std::vector<TRow> &rows)
{
    std::map<int, int> beginning;
    std::map<std::pair<int, int>, int> places;
    for (const TRow &row : rows) {
        if (row.lines.size() < 2)
            continue;
        for (const TReportLine &line : row.lines) {
            ++beginning[qRound(line.box.left())];
            ++places[{qRound(line.box.left()), qRound(line.box.right())}];
        }
    }
    std::vector<double> columns;
    for (const auto &[left, count] : beginning) {
        int across = 0;
        for (const auto &[place, texts] : places) {
            if (place.first + Near < left && left < place.second - Near)
                across += texts;
        }
        if (columns.empty() || (left - columns.back() > Near && across <= count))
            columns.push_back(left);
    }
    return columns;
}

// The texts of a page but for page numbers and what an earlier page has shown already.
std::vector<TReportLine> NewLines(const TReportPages &pages, int page, std::set<QString> &headers)
{
    std::vector<TReportLine> lines;
    for (const TReportLine &line : pages.Lines(page)) {
        const bool seen = line.repeated && page > 0 && headers.contains(line.text);
        if (line.content == TReportLine::System || line.text.trimmed().isEmpty() || seen)
            continue;
        if (page == 0 || line.repeated)
            headers.insert(line.text);
        for (TReportLine &part : Parts(line))
            lines.push_back(std::move(part));
    }
    return lines;
}

std::vector<TPageTable::TCell> CellsOf(const TRow &row, const std::vector<double> &columns)
{
    const auto columnAt = [&columns](double x) {
        return int(std::upper_bound(columns.begin(), columns.end(), x + Near / 2) - columns.begin()) - 1;
    };
    std::vector<TPageTable::TCell> cells;
    for (const TReportLine &line : row.lines) {
        TPageTable::TCell cell{.text = line.text};
        cell.bold = line.bold;
        cell.right = line.alignment & Qt::AlignRight;
        cell.column = std::max(0, columnAt(line.box.left()));
        cell.span = std::max(1, columnAt(line.box.right() - Near) - cell.column + 1);
        if (!cells.empty() && cells.back().column >= cell.column) {
            cell.column = cells.back().column + 1;
            cell.span = 1;
        }
        Understand(cell, line.content);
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
    std::set<QString> headers;
    for (int page = 0; page < pages.Count(); ++page) {
        if (progress && !progress(0.5 * page / pages.Count()))
            return {};
        std::vector<TRow> onPage = RowsOf(NewLines(pages, page, headers));
        JoinBroken(onPage);
        std::move(onPage.begin(), onPage.end(), std::back_inserter(rows));
    }

    const std::vector<double> columns = ColumnEdges(rows);
    TPageTable table;
    table.columnWidths.resize(columns.size());
    for (const TRow &row : rows) {
        if (progress && !progress(0.5 + 0.5 * double(table.rows.size()) / double(rows.size())))
            return {};
        std::vector<TPageTable::TCell> cells = CellsOf(row, columns);
        if (!cells.empty())
            table.columnWidths.resize(std::max(table.columnWidths.size(), size_t(cells.back().column) + 1));
        for (const TPageTable::TCell &cell : cells) {
            if (cells.size() > 1 && cell.span == 1)
                table.columnWidths[size_t(cell.column)] =
                    std::max(table.columnWidths[size_t(cell.column)], cell.text.size());
        }
        table.rows.push_back(std::move(cells));
    }
    return table;
}

QString PageTableText(const TPageTable &table)
{
    const std::vector<qsizetype> &widths = table.columnWidths;
    QString text;
    for (const auto &row : table.rows) {
        QString line;
        for (const TPageTable::TCell &cell : row) {
            qsizetype start = 0;
            for (int column = 0; column < cell.column; ++column)
                start += widths[size_t(column)] + 2;
            qsizetype room = -2;
            for (int column = cell.column; column < cell.column + cell.span; ++column)
                room += widths[size_t(column)] + 2;
            const QString safe = cell.value.isValid() ? cell.text : NotAFormula(cell.text);
            const QString shown = cell.right && row.size() > 1 ? safe.rightJustified(room) : safe;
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
