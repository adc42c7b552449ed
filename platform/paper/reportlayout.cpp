/*
 * Turns the bands and rows of a report into pages of marks, which are texts, lines, shapes and
 * pictures with their places. RunOnce walks the rows, opens and closes groups where their values
 * change, and sends the bands through Put. Put breaks the column or page when a band does not fit;
 * Record draws the band into a loose part, which PutAt moves onto the last page. The methods share
 * the writing position m_x and m_y, the limit m_bottom and the flag m_fresh. Objects that need the
 * number of pages wait in m_later until NumberPages, after the last page is closed.
 */
#include "platform/paper/reportlayout.h"

#include "platform/database/dataset.h"

using TMark = TReportPages::TMark;

// ---- Recorder

void TReportRecorder::Line(const QRectF &place, const QString &text, const TReportFont &font, const QColor &color,
                           Qt::Alignment alignment, TReportLine::Content content, TBrokenLine::Joint joint)
{
    TMark mark{float(place.x()), float(place.y()), float(place.width()), float(font.LineHeight())};
    // A text 40 wide in a place 100 wide leaves 60 to spare, so it starts at 30 when centred and
    // at 60 when aligned otherwise. A text wider than its place gets a negative shift and starts
    // before the place.
    if (!(alignment & Qt::AlignLeft)) {
        const double spare = place.width() - font.Width(text);
        mark.shift = float(alignment & Qt::AlignHCenter ? spare / 2 : spare);
    }
    // Taken before the text is added, so it is the offset of the first character in the string
    // that all marks of the part share.
    mark.start = quint32(m_marks.text.size());
    mark.length = quint32(text.size());
    mark.style = m_pages.Style({.font = &font, .color = color, .alignment = alignment});
    mark.content = quint8(content) & 0x1f;
    mark.joint = joint;
    m_marks.text += text;
    m_marks.marks.push_back(mark);
}

void TReportRecorder::Stroke(double x1, double y1, double x2, double y2, const QColor &color, double width)
{
    // The size of a line mark is the way from its first point to its second, so a level line has
    // height 0.
    TMark mark{float(x1), float(y1), float(x2 - x1), float(y2 - y1)};
    mark.kind = TMark::Line;
    mark.style = m_pages.Style({.color = color, .lineWidth = width});
    m_marks.marks.push_back(mark);
}

void TReportRecorder::Shape(TMark::Kind kind, const QRectF &place, const QColor &color, double lineWidth,
                            const QColor &fill)
{
    TMark mark{float(place.x()), float(place.y()), float(place.width()), float(place.height())};
    mark.kind = kind;
    mark.style = m_pages.Style({.color = color, .fill = fill, .lineWidth = lineWidth});
    m_marks.marks.push_back(mark);
}

void TReportRecorder::Image(const QRectF &place, const QImage &image)
{
    TMark mark{float(place.x()), float(place.y()), float(place.width()), float(place.height())};
    mark.kind = TMark::Image;
    mark.start = m_pages.AddImage(image);
    // A picture has no font or colour, but Paint looks up the style before the kind, so the index
    // must be a real one.
    mark.style = m_pages.Style({});
    m_marks.marks.push_back(mark);
}

void TReportRecorder::Drawing(const QRectF &place, const QPicture &drawing)
{
    TMark mark{float(place.x()), float(place.y()), float(place.width()), float(place.height())};
    mark.kind = TMark::Drawing;
    mark.start = m_pages.AddDrawing(drawing);
    mark.style = m_pages.Style({});
    m_marks.marks.push_back(mark);
}

void TReportRecorder::Frame(const QRectF &place, const TReportFrame &frame)
{
    // Inside the place, or the ground of the next band would cover half of the line.
    const double half = frame.width / 2;
    const QRectF lines = place.adjusted(half, half, -half, -half);
    // A full frame is a single rectangle with closed corners. Single sides run the whole length of
    // the place, so two neighbours still meet in their corner.
    if (frame.top && frame.bottom && frame.left && frame.right) {
        Shape(TMark::Rectangle, lines, frame.color, frame.width, {});
        return;
    }
    if (frame.top)
        Stroke(place.left(), lines.top(), place.right(), lines.top(), frame.color, frame.width);
    if (frame.bottom)
        Stroke(place.left(), lines.bottom(), place.right(), lines.bottom(), frame.color, frame.width);
    if (frame.left)
        Stroke(lines.left(), place.top(), lines.left(), place.bottom(), frame.color, frame.width);
    if (frame.right)
        Stroke(lines.right(), place.top(), lines.right(), place.bottom(), frame.color, frame.width);
}

// ---- Layout

TReportLayout::TReportLayout(TReport &report) : m_report(report), m_pages(std::make_shared<TReportPages>(report.page))
{
}

// The list is built anew on each call, so a band that a callback switches on or off counts from
// the next call on. The pointers stay owned by the report.
std::vector<TReportBand *> TReportLayout::BandsOf(TReportBand::Kind kind) const
{
    std::vector<TReportBand *> bands;
    for (const auto &band : m_report.Bands()) {
        if (band->GetKind() == kind && band->enabled)
            bands.push_back(band.get());
    }
    return bands;
}

// Adds the declared heights; what a band grows by while it is drawn is not known here.
double TReportLayout::HeightOf(TReportBand::Kind kind) const
{
    double height = 0;
    for (const TReportBand *band : BandsOf(kind))
        height += band->height;
    return height;
}

// All runs add to the same pages. When the progress function stops the work, the result is null
// and the pages made so far are not handed out.
std::shared_ptr<const TReportPages> TReportLayout::Run(const TReportPages::Progress &progress)
{
    m_progress = progress;
    m_report.m_started = QDateTime::currentDateTime();
    for (m_report.m_run = 0; m_report.m_run < m_report.runs && !m_stopped; ++m_report.m_run)
        RunOnce();
    return m_stopped ? nullptr : m_pages;
}

void TReportLayout::RunOnce()
{
    m_report.m_pageNumber = m_report.m_pageCount = m_report.m_detailNumber = 0;
    if (m_report.beforePrint)
        m_report.beforePrint();
    // Kept for the whole run, because m_groupValues and m_openGroups refer to the groups by their
    // index in this list, outermost first.
    m_groups = BandsOf(TReportBand::GroupHeader);
    m_groupValues.resize(m_groups.size());

    // The first row is loaded before the page starts, so that headers and the title can show its
    // values. The page starts outside the loop, so a report without rows still gets one.
    FirstRow();
    StartPage();
    for (; HasRow() && !m_stopped; StepRow(1)) {
        PrintRow();
        // Rows that only add to a total fill no pages.
        if (m_row % 1000 == 999)
            AskToGoOn(m_report.m_pageNumber);
    }
    // This also brings m_openGroups back to 0, so that the first row of the next run opens its
    // groups again.
    CloseGroups(0);
    for (TReportBand *band : BandsOf(TReportBand::Summary))
        Put(*band);
    if (m_stopped)
        return;
    // The last footer goes on before the numbering, since its objects may be waiting for the page
    // count too.
    EndPage(true);
    NumberPages();
    if (m_report.afterPrint)
        m_report.afterPrint();
}

void TReportLayout::AskToGoOn(int page)
{
    // Once set, the stop stays, and the progress function is not asked again.
    m_stopped = m_stopped || (m_progress && !m_progress(page));
}

// ---- Rows

void TReportLayout::FirstRow()
{
    m_row = 0;
    if (m_report.dataSet) {
        if (m_report.dataSet->Active())
            m_report.dataSet->First();
    } else if (m_report.rowCount > 0 && m_report.beforeRow) {
        m_report.beforeRow(0);
    }
}

void TReportLayout::StepRow(int by)
{
    // ChangeGroups steps back and forward again, so beforeRow can run more than once for the same
    // row. It is not called past the last row: what it loaded there still stands for the closing
    // footers and the summary.
    m_row += by;
    if (m_report.dataSet)
        m_report.dataSet->MoveBy(by);
    else if (m_row < m_report.rowCount && m_report.beforeRow)
        m_report.beforeRow(m_row);
}

bool TReportLayout::HasRow() const
{
    // A data set takes precedence over rowCount, and one that is not active counts as having no
    // rows.
    if (m_report.dataSet)
        return m_report.dataSet->Active() && !m_report.dataSet->Eof();
    return m_row < m_report.rowCount;
}

void TReportLayout::PrintRow()
{
    // Groups change before the detail number goes up, so the footers of the old groups still see
    // the number of their own last row.
    ChangeGroups();
    ++m_report.m_detailNumber;
    for (TReportBand *band : BandsOf(TReportBand::Detail))
        Put(*band, band->keepWith);
    for (TReportBand *band : BandsOf(TReportBand::SubDetail))
        PrintSubDetail(*band);
}

void TReportLayout::PrintSubDetail(TReportBand &band)
{
    // Runs before the data set is looked at, so it can still open it or choose its rows for the
    // current main row.
    if (band.beforeRows)
        band.beforeRows();
    if (!band.dataSet || !band.dataSet->Active())
        return;
    for (band.dataSet->First(); !band.dataSet->Eof() && !m_stopped; band.dataSet->Next())
        Put(band);
}

// A group may have fields, a key function or both. With neither, its list is always empty, so its
// own value never starts a new group.
static QVariantList ValuesOf(const TReportBand &group, const TDataSet *rows)
{
    QVariantList values = rows ? GroupValues(*rows, group.groupFields) : QVariantList();
    if (group.groupKey)
        values << group.groupKey();
    return values;
}

void TReportLayout::ChangeGroups()
{
    if (m_groups.empty())
        return;
    // Finds the outermost group that changed. With two groups open this starts at 2; a new inner
    // value makes it 1, a new outer value makes it 0, and then the inner group closes too, even if
    // its own value is the same. On the first row no group is open, so it stays 0 and all of them
    // open.
    size_t changed = m_openGroups;
    std::vector<QVariantList> values;
    for (size_t i = 0; i < m_groups.size(); ++i) {
        values.push_back(ValuesOf(*m_groups[i], m_report.dataSet));
        if (i < changed && values[i] != m_groupValues[i])
            changed = i;
    }
    if (changed == m_groups.size())
        return;
    if (changed < m_openGroups) {
        // A footer shows the last row of its group.
        StepRow(-1);
        CloseGroups(changed);
        StepRow(1);
    }
    m_groupValues = values;
    // Each header asks for room for the headers below it and the detail. With headers of 30 and 20
    // and a detail of 15, below starts at 65, the first header keeps 35 with it and the second 15.
    double below = HeightOf(TReportBand::Detail);
    for (size_t i = changed; i < m_groups.size(); ++i)
        below += m_groups[i]->height;
    for (size_t i = changed; i < m_groups.size(); ++i) {
        below -= m_groups[i]->height;
        Put(*m_groups[i], below);
        // Counted as open after its header is placed; otherwise a page break inside Put would
        // reprint the header and then print it again.
        m_openGroups = i + 1;
    }
}

void TReportLayout::CloseGroups(size_t from)
{
    while (m_openGroups > from) {
        TReportBand *footer = m_groups[m_openGroups - 1]->footer;
        // The group still counts as open here, so a footer that moves to a new page gets its
        // reprinted header above it.
        if (footer && footer->enabled)
            Put(*footer);
        --m_openGroups;
    }
}

// ---- Pages

void TReportLayout::StartPage()
{
    AskToGoOn(++m_report.m_pageNumber);
    m_pages->Pages().emplace_back().opensRun = m_report.m_pageNumber == 1;
    const TPageSetup &setup = m_report.page;
    const QSizeF paper = setup.PaperSize();
    m_x = Mm(setup.margins.left());
    m_y = Mm(setup.margins.top());
    // The room for the page footer is taken off in advance, and EndPage puts the footer exactly at
    // this height.
    m_bottom = paper.height() - Mm(setup.margins.bottom()) - HeightOf(TReportBand::PageFooter);
    m_column = 0;
    m_fresh = true;

    const double width = m_report.PrintableWidth();
    // The page frame is the first thing on the page, so that everything else is painted over it.
    if (setup.frame.Any()) {
        TReportRecorder recorder(*m_pages, width);
        recorder.Frame(QRectF(0, 0, width, paper.height() - Mm(setup.margins.top() + setup.margins.bottom())),
                       setup.frame);
        m_pages->Pages().back().Append(recorder.Marks(), m_x, m_y);
    }
    // These bands do not move m_y: the headers and rows that follow are painted over them.
    for (TReportBand *band : BandsOf(TReportBand::Page)) {
        if (auto part = Record(*band, width))
            PutAt(*part, m_x, m_y);
    }
    if (m_report.m_pageNumber > 1 || setup.headerOnFirstPage)
        PutFixed(TReportBand::PageHeader, width);
    if (m_report.m_pageNumber == 1)
        PutFixed(TReportBand::Title, width);
    // Later columns of this page start here, below the page header and the title.
    m_columnTop = m_y;
    StartColumn();
}

void TReportLayout::StartColumn()
{
    const TPageSetup &setup = m_report.page;
    // With columns 300 wide and a spacing of 20, the second column begins 320 to the right of the
    // left margin.
    m_x = Mm(setup.margins.left()) + m_column * (m_report.ColumnWidth() + Mm(setup.columnSpacing));
    m_y = m_columnTop;
    PutFixed(TReportBand::ColumnHeader, m_report.ColumnWidth());
    for (size_t i = 0; i < m_openGroups; ++i) {
        if (!m_groups[i]->reprintOnNewPage)
            continue;
        if (auto part = Record(*m_groups[i], m_report.ColumnWidth())) {
            PutAt(*part, m_x, m_y, true);
            m_y += part->height;
        }
    }
    // One line of text must fit, or the report would never end.
    if (m_bottom - m_y < 10)
        throw EOutputError("As margens, os cabeçalhos e o rodapé não deixam espaço na folha para as linhas.");
}

void TReportLayout::EndPage(bool last)
{
    const TPageSetup &setup = m_report.page;
    // The only page of a report is its last one, so footerOnLastPage decides there.
    if (last ? !setup.footerOnLastPage : !setup.footerOnMiddlePages)
        return;
    m_x = Mm(setup.margins.left());
    m_y = m_bottom;
    PutFixed(TReportBand::PageFooter, m_report.PrintableWidth());
}

void TReportLayout::Break()
{
    // Set again because a new column holds nothing but headers. Put relies on it to avoid breaking
    // twice in a row for the same band.
    m_fresh = true;
    if (++m_column < m_report.page.columns) {
        StartColumn();
        return;
    }
    EndPage(false);
    StartPage();
}

// ---- Bands

std::optional<TReportLayout::TPart> TReportLayout::Record(TReportBand &band, double width)
{
    bool print = true;
    // The callback comes before the height is read, so it can still change the band or refuse to
    // print it.
    if (band.beforePrint)
        band.beforePrint(print);
    if (!print || band.height <= 0)
        return {};
    TPart part;
    part.height = band.height;
    TReportRecorder recorder(*m_pages, width);
    for (const auto &item : band.Items()) {
        if (!item->enabled)
            continue;
        if (item->NeedsPages()) {
            // These objects are not drawn yet, so they cannot make the band grow. PutAt fills in
            // the page and the place.
            part.later.push_back({item.get(), 0, 0, 0, width});
            continue;
        }
        // What grew keeps its distance from the band's lower edge.
        const double grown = item->Draw(recorder) - item->height;
        // An object at 5 with height 20, in a band of 40, that draws 50 high has grown by 30. The
        // distance of 15 below it counts as 4 at most, so the band becomes 5 + 20 + 30 + 4 = 59
        // high.
        if (grown > 0)
            part.height = std::max(part.height, item->top + item->height + grown
                                                    + std::clamp(band.height - item->top - item->height, 0.0, 4.0));
    }
    // The ground needs the final height, so it is recorded after the objects but placed before
    // them, to lie underneath. Both recorders take styles from the same pages, so the style
    // numbers stay valid.
    if (band.background.isValid() || band.frame.Any()) {
        TReportRecorder ground(*m_pages, width);
        const QRectF place(0, 0, width, part.height);
        if (band.background.isValid())
            ground.Shape(TMark::Rectangle, place, {}, 0, band.background);
        ground.Frame(place, band.frame);
        ground.Marks().Append(recorder.Marks(), 0, 0);
        part.marks = std::move(ground.Marks());
    } else {
        part.marks = std::move(recorder.Marks());
    }
    return part;
}

void TReportLayout::PutAt(TPart &part, double x, double y, bool repeated)
{
    if (repeated) {
        for (TMark &mark : part.marks.marks)
            mark.repeated = 1;
    }
    m_pages->Pages().back().Append(part.marks, x, y);
    // From here on the place is one on the page, no longer one in the band.
    for (TLater &later : part.later)
        m_later.push_back({later.item, m_pages->Pages().size() - 1, x + later.x, y + later.y, later.bandWidth});
}

void TReportLayout::PutFixed(TReportBand::Kind kind, double width)
{
    const bool repeated = kind != TReportBand::PageFooter && (m_report.m_pageNumber > 1 || m_column > 0);
    for (TReportBand *band : BandsOf(kind)) {
        if (auto part = Record(*band, width)) {
            PutAt(*part, m_x, m_y, repeated);
            m_y += part->height;
        }
    }
}

void TReportLayout::Put(TReportBand &band, double keepWith)
{
    if (m_stopped)
        return;
    // Breaking before Record lets the band's callback and objects see the new page number. On a
    // fresh page there is no break, so a forced page does not leave an empty one. The 0.01 absorbs
    // rounding in the sums.
    if (!m_fresh && band.height > 0 && (band.forceNewPage || m_y + band.height + keepWith > m_bottom + 0.01)) {
        // A forced page is a new sheet, not the next column.
        if (band.forceNewPage)
            m_column = m_report.page.columns;
        Break();
    }
    std::optional<TPart> part = Record(band, m_report.ColumnWidth());
    if (!part)
        return;
    // The band may have grown while it was drawn, so it is measured again.
    if (!m_fresh && m_y + part->height > m_bottom + 0.01)
        Break();
    // Still too high for a fresh column: it goes out in slices, and the last one is placed below
    // like an ordinary band.
    while (m_y + part->height > m_bottom + 0.01 && !m_stopped) {
        TPart top = TakeTop(*part, m_bottom - m_y);
        PutAt(top, m_x, m_y);
        Break();
    }
    PutAt(*part, m_x, m_y);
    m_y += part->height;
    m_fresh = false;
}

// Parts a band that is higher than a page: lines of text and pictures stay whole, areas and frames are cut.
TReportLayout::TPart TReportLayout::TakeTop(TPart &part, double room)
{
    const auto divisible = [](const TMark &mark) { return mark.kind == TMark::Rectangle || mark.kind == TMark::Line; };
    double cut = room;
    // Moving the cut up for one mark can make it run through another, so the search repeats until
    // nothing moves. With room for 100, a text at 95 that is 15 high moves the cut to 95, and a
    // picture from 80 to 98 then moves it to 80. A mark at the very top cannot move the cut, or
    // the slice would be empty.
    for (bool moved = true; moved;) {
        moved = false;
        for (const TMark &mark : part.marks.marks) {
            if (!divisible(mark) && mark.y > 0.01 && mark.y < cut - 0.01 && mark.y + mark.height > cut + 0.01) {
                cut = mark.y;
                moved = true;
            }
        }
    }
    const auto add = [&](TPart &to, TMark mark) {
        // A text mark points into the string of its own part, so its letters must be copied along
        // and the offset set anew.
        if (mark.kind == TMark::Text) {
            const quint32 start = quint32(to.marks.text.size());
            to.marks.text += QStringView(part.marks.text).mid(mark.start, mark.length);
            mark.start = start;
        }
        to.marks.marks.push_back(mark);
    };
    TPart top;
    TPart rest;
    for (TMark mark : part.marks.marks) {
        // With the cut at 80, a rectangle at 10 that is 200 high leaves 70 in the top part and
        // goes on in the rest at 0 with a height of 130.
        if (mark.y < cut - 0.01) {
            TMark upper = mark;
            if (divisible(mark))
                upper.height = std::min(mark.height, float(cut) - mark.y);
            add(top, upper);
            if (!divisible(mark) || mark.y + mark.height <= cut)
                continue;
            mark.height -= upper.height;
            mark.y += upper.height;
        }
        mark.y -= float(cut);
        add(rest, mark);
    }
    top.later = std::move(part.later);
    top.height = cut;
    rest.height = part.height - cut;
    // Replaced last, because add reads the texts from the old part.
    part = std::move(rest);
    return top;
}

void TReportLayout::NumberPages()
{
    m_report.m_pageCount = m_report.m_pageNumber;
    // Pages of earlier runs come first in the list. With two runs of 3 pages, the second has 3
    // before it, and the page with index 4 gets number 4 + 1 - 3 = 2.
    const int earlierRuns = m_pages->Count() - m_report.m_pageCount;
    // The exchange empties m_later, so the next run does not draw these objects again.
    for (const TLater &later : std::exchange(m_later, {})) {
        m_report.m_pageNumber = int(later.page) + 1 - earlierRuns;
        TReportRecorder recorder(*m_pages, later.bandWidth);
        later.item->Draw(recorder);
        m_pages->Pages()[later.page].Append(recorder.Marks(), later.x, later.y);
    }
}
