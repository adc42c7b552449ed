/*
 * Shows a report's sheets in one column inside a scroll area. No place is stored for a sheet:
 * SheetRect works it out from the zoom and the scroll bars, and painting, search and the mouse
 * build on it. Arrange turns pages, window size and fit into a zoom and scroll ranges, and
 * scrolling leads through scrollContentsBy to UpdateCurrent, which reports the current page. Pages
 * count from 1 here but from 0 in TReportPages, hence the many "page - 1". Drawn sheets are kept
 * for one zoom, so a change of m_zoom must clear m_drawn.
 */
#include "printing/preview/previewpages.h"

#include <QAction>
#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

#include <cmath>

// In pixels of the view, whatever the zoom: above the first sheet, below each sheet and at the
// sides.
static constexpr double Gap = 14;
static constexpr double MinZoom = 0.1;
static constexpr double MaxZoom = 5;
static constexpr int CacheKilobytes = 96 * 1024;

TPreviewPages::TPreviewPages(QWidget *parent) : QAbstractScrollArea(parent), m_drawn(CacheKilobytes)
{
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::StrongFocus);
    // paintEvent fills the background itself.
    viewport()->setAutoFillBackground(false);
    setContextMenuPolicy(Qt::ActionsContextMenu);
    // The keys themselves are read in keyPressEvent.
    const auto action = [this](const QString &caption, void (TPreviewPages::*work)()) {
        auto *added = new QAction(caption, this);
        connect(added, &QAction::triggered, this, work);
        addAction(added);
    };
    // The part after the tab is only shown in the menu; no shortcut is set, so the key press still
    // reaches keyPressEvent.
    action("&Copiar texto\tCtrl+C", &TPreviewPages::Copy);
    action("&Selecionar página\tCtrl+A", &TPreviewPages::SelectPage);
}

// There is no way back from this mode. The fit takes effect at the next Arrange, as on SetPages or
// a resize.
void TPreviewPages::SetOverview()
{
    m_overview = true;
    setContextMenuPolicy(Qt::NoContextMenu);
    m_fit = Fit::Width;
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::NoFocus);
}

void TPreviewPages::SetPages(std::shared_ptr<const TReportPages> pages)
{
    m_pages = std::move(pages);
    // Matches, selection and drawn sheets belong to the old pages and must go before anything is
    // painted from the new ones. The scroll bars are left alone, which keeps the place.
    m_matches.clear();
    m_match = 0;
    m_selection = {};
    m_drawn.clear();
    Arrange();
    const int last = m_pages ? m_pages->Count() : 1;
    // Needed for the overview, where UpdateCurrent does nothing; otherwise Arrange has already
    // brought m_current into the new range.
    if (m_current > last)
        GoToPage(last);
    viewport()->update();
}

// ---- Geometry

QSizeF TPreviewPages::SheetSize() const
{
    return m_pages ? m_pages->PageSize() * m_zoom : QSizeF();
}

double TPreviewPages::RowHeight() const
{
    return SheetSize().height() + Gap;
}

// With paper 800 high at zoom 1 a row is 814, so page 3 starts at 14 + 2 * 814 = 1642, less what
// is scrolled. A sheet wider than the view starts at Gap and is moved by the horizontal bar.
QRectF TPreviewPages::SheetRect(int page) const
{
    const QSizeF sheet = SheetSize();
    const double left = std::max(Gap, (viewport()->width() - sheet.width()) / 2) - horizontalScrollBar()->value();
    // Whole pixels keep the paper's edge sharp.
    return QRectF(std::round(left), std::round(Gap + (page - 1) * RowHeight()) - verticalScrollBar()->value(),
                  std::round(sheet.width()), std::round(sheet.height()));
}

// Not limited to the sheet: a position beside it gives coordinates below 0 or beyond the paper
// size.
QPointF TPreviewPages::ToPaper(const QPointF &position, int page) const
{
    return (position - SheetRect(page).topLeft()) / m_zoom;
}

void TPreviewPages::Arrange()
{
    if (!m_pages)
        return;
    const QSizeF paper = m_pages->PageSize();
    // A ticket or a card as wide as the window would show a few huge letters.
    const double width = m_overview ? paper.width() : std::max(paper.width(), Mm(180));
    // Measured without scroll bars and then less the bar's width, so the zoom does not depend on
    // whether the bar is visible just now. Otherwise its appearing could change the zoom, and that
    // the bar again.
    const double wide = (maximumViewportSize().width() - 2 * Gap - verticalScrollBar()->sizeHint().width()) / width;
    if (m_fit != Fit::None) {
        const double high = (maximumViewportSize().height() - 2 * Gap) / paper.height();
        const double zoom = std::clamp(m_fit == Fit::Width ? wide : std::min(wide, high), MinZoom, MaxZoom);
        if (!qFuzzyCompare(zoom, m_zoom)) {
            // The place is kept in rows, not pixels: 2035 at a row height of 814 is 2.5, and
            // becomes 4035 when rows grow to 1614.
            const double place = verticalScrollBar()->value() / RowHeight();
            m_zoom = zoom;
            m_drawn.clear();
            // The old range could cut off the new value; the right one is set further down.
            verticalScrollBar()->setMaximum(INT_MAX);
            verticalScrollBar()->setValue(qRound(place * RowHeight()));
        }
    }
    const QSizeF sheet = SheetSize();
    // Three pages with rows of 814 make 14 + 2442 = 2456; a view 1000 high then scrolls from 0 to
    // 1456.
    const double height = Gap + m_pages->Count() * RowHeight();
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setSingleStep(std::max(20, viewport()->height() / 12));
    verticalScrollBar()->setRange(0, std::max(0, int(std::ceil(height)) - viewport()->height()));
    horizontalScrollBar()->setPageStep(viewport()->width());
    horizontalScrollBar()->setRange(0, std::max(0, int(std::ceil(sheet.width() + 2 * Gap)) - viewport()->width()));
    // A resize can change the current page without any scrolling.
    UpdateCurrent();
    viewport()->update();
    // Also sent when the zoom stayed the same. A handler that calls SetZoom or SetFit
    // unconditionally would come back here without end.
    Q_EMIT ZoomChanged();
}

void TPreviewPages::resizeEvent(QResizeEvent *)
{
    Arrange();
}

// ---- Pages

void TPreviewPages::UpdateCurrent()
{
    if (!m_pages || m_overview)
        return;
    // The page at a third of the view's height counts as current, with the border in the middle of
    // the gap. Scrolled to 1000 in a view 900 high: (1300 - 7) / 814 = 1.6, so page 2.
    const double middle = verticalScrollBar()->value() + viewport()->height() / 3.0;
    int page = std::clamp(int((middle - Gap / 2) / RowHeight()) + 1, 1, m_pages->Count());
    // The last sheets may be too low to reach the upper third of the view.
    if (verticalScrollBar()->maximum() > 0 && verticalScrollBar()->value() == verticalScrollBar()->maximum())
        page = std::max(page, int((verticalScrollBar()->value() + viewport()->height() - Gap) / RowHeight()));
    if (page == m_current)
        return;
    m_current = page;
    Q_EMIT CurrentPageChanged(page);
}

void TPreviewPages::GoToPage(int page)
{
    if (!m_pages)
        return;
    page = std::clamp(page, 1, m_pages->Count());
    if (m_overview) {
        // The overview is told its page from outside and sends no CurrentPageChanged. It scrolls
        // only when the sheet is not wholly visible, and then centres it.
        m_current = page;
        const QRectF sheet = SheetRect(page);
        if (sheet.top() < 0 || sheet.bottom() > viewport()->height())
            verticalScrollBar()->setValue(int((page - 1) * RowHeight() - (viewport()->height() - sheet.height()) / 2));
        viewport()->update();
        return;
    }
    // Leaves Gap visible above the sheet. A changed value runs UpdateCurrent before setValue
    // returns, so near the end the signal may come for the last page first and then for the wanted
    // one.
    verticalScrollBar()->setValue(int(std::round((page - 1) * RowHeight())));
    // At the end of the report the scroll bar cannot bring the page to the top.
    if (m_current != page) {
        m_current = page;
        Q_EMIT CurrentPageChanged(page);
    }
}

void TPreviewPages::PageDown(int direction)
{
    // True when a whole sheet fits, with one pixel to spare for rounding. Otherwise a tenth of the
    // view stays in sight: 900 high moves by 810.
    if (RowHeight() <= viewport()->height() + Gap + 1)
        GoToPage(m_current + direction);
    else
        verticalScrollBar()->setValue(verticalScrollBar()->value() + direction * int(viewport()->height() * 0.9));
}

void TPreviewPages::scrollContentsBy(int, int)
{
    viewport()->update();
    UpdateCurrent();
}

// ---- Zoom

void TPreviewPages::ChangeZoom(double zoom, const QPointF &keep)
{
    zoom = std::clamp(zoom, MinZoom, MaxZoom);
    m_fit = Fit::None;
    // The fit may have been switched off even if the zoom is the same, so listeners are told.
    // Without pages the zoom is not stored.
    if (!m_pages || qFuzzyCompare(zoom, m_zoom)) {
        Q_EMIT ZoomChanged();
        return;
    }
    // The point under the mouse stays where it is.
    const int page =
        std::clamp(int((verticalScrollBar()->value() + keep.y() - Gap) / RowHeight()) + 1, 1, m_pages->Count());
    // Must be read with the old zoom, before m_zoom changes.
    const QPointF paper = ToPaper(keep, page);
    m_zoom = zoom;
    m_drawn.clear();
    Arrange();
    // How far the point has drifted. If it was at 300 and is now at 380, scrolling by 80 brings it
    // back; Arrange comes first because the old ranges could stop that.
    const QPointF moved = SheetRect(page).topLeft() + paper * m_zoom - keep;
    verticalScrollBar()->setValue(verticalScrollBar()->value() + qRound(moved.y()));
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() + qRound(moved.x()));
}

void TPreviewPages::SetZoom(double zoom)
{
    // Holds the height by which UpdateCurrent chooses the page, so that zooming tends to stay on
    // it.
    ChangeZoom(zoom, QPointF(viewport()->width() / 2.0, viewport()->height() / 3.0));
}

void TPreviewPages::SetFit(Fit fit)
{
    m_fit = fit;
    // Read first, since Arrange may change m_current.
    const int page = m_current;
    Arrange();
    if (fit == Fit::Page)
        GoToPage(page);
}

void TPreviewPages::StepZoom(int steps)
{
    SetZoom(m_zoom * std::pow(1.2, steps));
}

void TPreviewPages::wheelEvent(QWheelEvent *event)
{
    if (!(event->modifiers() & Qt::ControlModifier) || m_overview) {
        QAbstractScrollArea::wheelEvent(event);
        return;
    }
    // One notch of a usual wheel is 120 and gives a factor of 1.2; finer devices send parts of it
    // and zoom by less.
    ChangeZoom(m_zoom * std::pow(1.2, event->angleDelta().y() / 120.0), event->position());
    event->accept();
}

// ---- Search

int TPreviewPages::Search(const QString &text)
{
    m_matches = m_pages ? m_pages->Find(text) : std::vector<TReportPages::TMatch>();
    m_match = 0;
    if (!m_matches.empty()) {
        // With matches on pages 2, 5 and 9, page 6 leads to the third; from page 10 none follows
        // and the search begins again at the first.
        const auto first = std::find_if(m_matches.begin(), m_matches.end(),
                                        [this](const auto &match) { return match.page + 1 >= m_current; });
        m_match = first == m_matches.end() ? 1 : int(first - m_matches.begin()) + 1;
        ShowMatch();
    }
    viewport()->update();
    return int(m_matches.size());
}

void TPreviewPages::NextMatch(int direction)
{
    if (m_matches.empty())
        return;
    const int count = int(m_matches.size());
    // Adding count keeps the remainder from going negative: back from 1 of 3 is (0 - 1 + 3) % 3 +
    // 1 = 3.
    m_match = (m_match - 1 + direction + count) % count + 1;
    ShowMatch();
}

// Needs a match: m_match must be at least 1. A place already in view, 20 pixels clear of top and
// bottom, does not scroll.
void TPreviewPages::ShowMatch()
{
    const TReportPages::TMatch &match = m_matches[size_t(m_match - 1)];
    const QRectF sheet = SheetRect(match.page + 1);
    const QRectF place(sheet.topLeft() + match.place.topLeft() * m_zoom, match.place.size() * m_zoom);
    if (!QRectF(viewport()->rect()).adjusted(0, 20, 0, -20).contains(place)) {
        verticalScrollBar()->setValue(verticalScrollBar()->value() + qRound(place.top() - viewport()->height() / 3.0));
        if (place.left() < 0 || place.right() > viewport()->width())
            horizontalScrollBar()->setValue(horizontalScrollBar()->value()
                                            + qRound(place.left() - viewport()->width() / 3.0));
    }
    viewport()->update();
}

// ---- Mouse and keys

void TPreviewPages::mousePressEvent(QMouseEvent *event)
{
    if (!m_pages)
        return;
    // The gap below a sheet counts as part of it; clamp catches clicks beneath the last one.
    const int row = int((verticalScrollBar()->value() + event->position().y() - Gap) / RowHeight()) + 1;
    const int page = std::clamp(row, 1, m_pages->Count());
    if (m_overview) {
        Q_EMIT PageClicked(page);
        return;
    }
    if (event->button() == Qt::MiddleButton) {
        m_dragged = event->pos();
        viewport()->setCursor(Qt::ClosedHandCursor);
    } else if (event->button() == Qt::LeftButton) {
        m_selectionPage = page;
        m_selectionStart = ToPaper(event->position(), page);
        // A click without a drag thus removes the selection.
        m_selection = {};
        viewport()->update();
    }
}

void TPreviewPages::mouseMoveEvent(QMouseEvent *event)
{
    if (m_overview)
        return;
    if (event->buttons() & Qt::MiddleButton) {
        const QPoint moved = event->pos() - m_dragged;
        m_dragged = event->pos();
        verticalScrollBar()->setValue(verticalScrollBar()->value() - moved.y());
        horizontalScrollBar()->setValue(horizontalScrollBar()->value() - moved.x());
    } else if ((event->buttons() & Qt::LeftButton) && m_selectionPage > 0) {
        // Stays with the page where the drag began, even when the mouse is over another. Dragging
        // up or left gives a negative size, which isEmpty would take for no selection, hence
        // normalized.
        m_selection = QRectF(m_selectionStart, ToPaper(event->position(), m_selectionPage)).normalized();
        viewport()->update();
    }
}

void TPreviewPages::mouseReleaseEvent(QMouseEvent *)
{
    viewport()->unsetCursor();
}

QString TPreviewPages::SelectedText() const
{
    if (m_selection.isEmpty())
        return {};
    std::vector<TReportLine> lines;
    for (const TReportLine &line : m_pages->Lines(m_selectionPage - 1)) {
        // A line that is merely touched is taken whole.
        if (line.extent.intersects(m_selection))
            lines.push_back(line);
    }
    // Tops up to 3 apart, in paper units, count as one row and are compared by their left edges:
    // 100 and 102 share a row, 100 and 104 do not.
    std::stable_sort(lines.begin(), lines.end(), [](const TReportLine &a, const TReportLine &b) {
        return std::abs(a.extent.top() - b.extent.top()) > 3 ? a.extent.top() < b.extent.top()
                                                             : a.extent.left() < b.extent.left();
    });
    QString text;
    double top = 0;
    for (const TReportLine &line : lines) {
        // A tab within a row and a new line between rows, so that pasting into a spreadsheet gives
        // cells.
        if (!text.isEmpty())
            text += std::abs(line.extent.top() - top) > 3 ? "\n" : "\t";
        top = line.extent.top();
        text += line.text;
    }
    return text;
}

void TPreviewPages::SelectPage()
{
    m_selectionPage = m_current;
    m_selection = QRectF(QPointF(), m_pages->PageSize());
    viewport()->update();
}

void TPreviewPages::Copy()
{
    if (const QString text = SelectedText(); !text.isEmpty())
        QApplication::clipboard()->setText(text);
}

void TPreviewPages::keyPressEvent(QKeyEvent *event)
{
    if (event->matches(QKeySequence::Copy))
        return Copy();
    if (event->matches(QKeySequence::SelectAll))
        return SelectPage();
    switch (event->key()) {
    case Qt::Key_PageDown:
    case Qt::Key_Space: PageDown(1); break;
    case Qt::Key_PageUp:
    case Qt::Key_Backspace: PageDown(-1); break;
    case Qt::Key_Home: GoToPage(1); break;
    case Qt::Key_End: GoToPage(m_pages ? m_pages->Count() : 1); break;
    case Qt::Key_Plus: StepZoom(1); break;
    case Qt::Key_Minus: StepZoom(-1); break;
    default: QAbstractScrollArea::keyPressEvent(event);
    }
}

// ---- Painting

void TPreviewPages::paintEvent(QPaintEvent *event)
{
    QPainter painter(viewport());
    painter.fillRect(event->rect(), palette().color(QPalette::Window).darker(108));
    if (!m_pages)
        return;
    // Starts at the first sheet that can be seen, so long reports cost no more: scrolled to 2000
    // with rows of 814, 1986 / 814 = 2.4 gives page 3.
    const int first = std::max(1, int((verticalScrollBar()->value() - Gap) / RowHeight()) + 1);
    for (int page = first; page <= m_pages->Count(); ++page) {
        if (SheetRect(page).top() > viewport()->height())
            break;
        PaintSheet(painter, page);
    }
}

void TPreviewPages::PaintSheet(QPainter &painter, int page)
{
    const QRectF sheet = SheetRect(page);
    const double ratio = devicePixelRatioF();
    const QSize pixels = (sheet.size() * ratio).toSize();
    // A much enlarged sheet is drawn where it is seen only.
    const bool keep = qint64(pixels.width()) * pixels.height() < 12'000'000;
    QPixmap *drawn = keep ? m_drawn.object(page) : nullptr;
    const auto draw = [&](QPainter &target) {
        target.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
        target.scale(m_zoom, m_zoom);
        m_pages->Paint(target, page - 1);
    };
    painter.fillRect(sheet.translated(2, 2), QColor(0, 0, 0, 28));
    painter.fillRect(sheet, Qt::white);
    if (keep && !drawn) {
        drawn = new QPixmap(pixels);
        // Set before the painter opens, so that draw can scale by m_zoom alone here as on the
        // screen.
        drawn->setDevicePixelRatio(ratio);
        drawn->fill(Qt::white);
        QPainter target(drawn);
        draw(target);
        // The painter must let go of the pixmap before the cache, which may delete it, takes it
        // over.
        target.end();
        // The cost is in kilobytes at 4 bytes a pixel. The limit of 12 million pixels costs 46875
        // at most, well below CacheKilobytes; QCache deletes at once what costs more than its
        // whole size.
        m_drawn.insert(page, drawn, std::max(1, pixels.width() * pixels.height() / 256));
        drawn = m_drawn.object(page);
    }
    // draw leaves its scale on the painter, and the frame and marks below need plain view
    // coordinates.
    painter.save();
    painter.setClipRect(sheet);
    painter.translate(sheet.topLeft());
    if (drawn)
        painter.drawPixmap(0, 0, *drawn);
    else
        draw(painter);
    painter.restore();

    painter.setPen(palette().color(QPalette::Mid));
    if (m_overview && page == m_current)
        painter.setPen(QPen(palette().color(QPalette::Highlight), 3));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(sheet.adjusted(-0.5, -0.5, 0.5, 0.5));

    const auto onScreen = [&](const QRectF &place) {
        return QRectF(sheet.topLeft() + place.topLeft() * m_zoom, place.size() * m_zoom);
    };
    // Multiplying colours the white paper and leaves black text black. The marks are not part of
    // the kept pixmap, so a new search or selection needs no redrawing of the page.
    painter.setCompositionMode(QPainter::CompositionMode_Multiply);
    // Relies on the matches being in order of their pages.
    const auto from = std::lower_bound(m_matches.begin(), m_matches.end(), page - 1,
                                       [](const auto &match, int wanted) { return match.page < wanted; });
    for (auto match = from; match != m_matches.end() && match->page == page - 1; ++match) {
        const bool current = match - m_matches.begin() == m_match - 1;
        painter.fillRect(onScreen(match->place).adjusted(-1, 0, 1, 0),
                         current ? QColor(255, 160, 60) : QColor(255, 235, 130));
    }
    if (page == m_selectionPage && !m_selection.isEmpty()) {
        for (const TReportLine &line : m_pages->Lines(page - 1)) {
            if (line.extent.intersects(m_selection))
                painter.fillRect(onScreen(line.extent), QColor(170, 205, 240));
        }
    }
    // The same painter goes on to the next sheet, whose white ground would have no effect when
    // multiplied.
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
}
