/*
 * Draws the sheet with its items once into a pixmap as large as the viewport, and at each paint
 * lays zone edges, the subclass's overlay, zone names and ruler over it. A new template, new
 * samples, a resize or a zoom goes through Arrange, which refits the zoom if asked, resets the
 * scroll ranges and drops the pixmap. Scrolling drops it too, because the scroll offset is drawn
 * into it. Places are kept in millimetres; Origin and Scale turn them into pixels.
 */
#include "printing/designer/surface/sheetview.h"

#include "platform/database/databaseerror.h"
#include "platform/forms/theme.h"
#include "printing/designer/designwords.h"
#include "printing/render/designview.h"

#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>

static constexpr int Bar = 20;  // the ruler's height, and the width of the zones' names
static constexpr int Air = 10;
// Must stay in ascending order: ZoomBy does a binary search in it, and its first value is also the
// least zoom that fitting may give.
static constexpr double ZoomSteps[] = {0.25, 0.5, 0.75, 1, 1.25, 1.5, 2, 3, 4, 6};

// Of a sheet of labels it is the one label that is drawn.
static double FittingZoom(const TTemplate &shown, double pixels)
{
    constexpr double LargestSheet = 1.75;
    constexpr double LargestLabel = 3;
    const bool labels = shown.kind == TTemplateKind::Labels || shown.kind == TTemplateKind::Cards;
    const double width =
        labels ? ZoneRect(shown, TZone::Detail).right() + shown.margins.left() : DesignSheet(shown).width();
    // Mm gives the width in pixels at zoom 1, so the quotient is the zoom that fills the view. The
    // floor of 1 keeps a sheet without width from dividing by zero.
    return std::clamp(pixels / Mm(std::max(1.0, width)), ZoomSteps[0], labels ? LargestLabel : LargestSheet);
}

TSheetView::TSheetView(QWidget *parent) : QAbstractScrollArea(parent)
{
    // A bar that came and went would change the width that the sheet fits.
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    setMinimumSize(240, 240);
    horizontalScrollBar()->setSingleStep(Bar);
    verticalScrollBar()->setSingleStep(Bar);
}

void TSheetView::ShowTemplate(const std::optional<TTemplate> &shown, TZone currentZone)
{
    // A change of zone alone needs no new pixmap, for the marks of the current zone are painted
    // over it.
    m_zone = currentZone;
    if (shown != m_shown) {
        // The rectangles keep the order of the items, because SheetRect finds them by index.
        // ItemRect counts from the zone's corner, hence the shift.
        QList<QRectF> rects;
        for (const TTemplateItem &item : shown ? shown->items : QList<TTemplateItem>())
            rects << ItemRect(*shown, item).translated(ZoneRect(*shown, item.zone).topLeft());
        m_itemRects = rects;
        m_shown = shown;
        m_sheet = shown ? DesignSheet(*shown) : QSizeF(1, 1);
        Arrange();
    }
    viewport()->update();
}

void TSheetView::ShowSamples(const QHash<int, QString> &samples)
{
    m_samples = samples;
    Arrange();
}

QPointF TSheetView::Origin() const
{
    // A narrow sheet is centred, a wide one starts at Air past the bar. In a viewport of 800
    // pixels a sheet of 600 leaves 800 - 20 - 600 = 180 to spare, so unscrolled its left edge is
    // at 20 + 90 = 110.
    const double spare = viewport()->width() - Bar - m_sheet.width() * Scale();
    return {Bar + std::max<double>(Air, std::floor(spare / 2)) - horizontalScrollBar()->value(),
            double(Bar + Air - verticalScrollBar()->value())};
}

void TSheetView::Arrange()
{
    const QSize room = viewport()->size() - QSize(1, 1) * (Bar + 2 * Air);
    if (m_fits && m_shown)
        m_zoom = FittingZoom(*m_shown, room.width());
    const QSize excess = (m_sheet * Scale()).toSize() - room;
    horizontalScrollBar()->setRange(0, std::max(0, excess.width()));
    horizontalScrollBar()->setPageStep(room.width());
    verticalScrollBar()->setRange(0, std::max(0, excess.height()));
    verticalScrollBar()->setPageStep(room.height());
    m_rendered = {};
    viewport()->update();
    // Sent even when the zoom has stayed the same, so a slot must not lead back here
    // unconditionally.
    Q_EMIT ZoomChanged();
}

void TSheetView::FitWidth()
{
    m_fits = true;
    Arrange();
}

void TSheetView::ZoomBy(int steps, const QPointF &fixed)
{
    // A zoom within about 3 percent of a step counts as that step. Fitted at 0.98, zooming in
    // looks above 1.009 and takes 1.25, not 1. At 1, zooming out finds 1 as the first step not
    // below 0.97 and takes the one before it, 0.75.
    constexpr double Same = 1.03;
    const QPointF onSheet = ToSheet(fixed);
    const auto next = steps > 0 ? std::ranges::upper_bound(ZoomSteps, m_zoom * Same)
                                : std::ranges::lower_bound(ZoomSteps, m_zoom / Same);
    if (next == (steps > 0 ? std::end(ZoomSteps) : std::begin(ZoomSteps)))
        return;
    m_zoom = steps > 0 ? *next : next[-1];
    // Has to be off before Arrange, which would otherwise put the fitting zoom in place of the
    // chosen one.
    m_fits = false;
    Arrange();
    // Arrange has moved the origin, so the kept point is converted again and the bars make up the
    // difference. They stop at their ends, and there the point may shift.
    const QPoint moved = (ToView(onSheet) - fixed).toPoint();
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() + moved.x());
    verticalScrollBar()->setValue(verticalScrollBar()->value() + moved.y());
}

void TSheetView::EnsureVisible(const QRectF &onSheet)
{
    const auto scroll = [](QScrollBar *bar, double from, double to, int end) {
        // What shows in part is left alone. Otherwise its start goes a third of the way into the
        // view: with end at 780 and from at 900 the bar moves by 900 - 260 = 640, which brings the
        // start to 260.
        if (to > Bar && from < end)
            return;
        bar->setValue(bar->value() + int(from) - end / 3);
    };
    const QRectF rect = ToView(onSheet);
    scroll(horizontalScrollBar(), rect.left(), rect.right(), viewport()->width() - Air);
    scroll(verticalScrollBar(), rect.top(), rect.bottom(), viewport()->height() - Air);
}

void TSheetView::resizeEvent(QResizeEvent *)
{
    Arrange();
}

void TSheetView::scrollContentsBy(int, int)
{
    m_rendered = {};
    viewport()->update();
}

void TSheetView::wheelEvent(QWheelEvent *event)
{
    // With Ctrl only the sign of the turn counts. A purely sideways turn is dropped, as ZoomBy
    // would take 0 for zooming out.
    if (!(event->modifiers() & Qt::ControlModifier))
        QAbstractScrollArea::wheelEvent(event);
    else if (event->angleDelta().y() != 0)
        ZoomBy(event->angleDelta().y(), event->position());
}

// In a narrow column the name of a field would end before the word that tells it from its neighbours.
static TTemplate Labelled(TTemplate shown, const QHash<int, QString> &samples)
{
    constexpr double LetterWidth = 1.6;
    for (TTemplateItem &item : shown.items) {
        if (!item.IsField())
            continue;
        // A sample goes before any shortening. "Cliente: Nome" has 13 characters and asks for 13 *
        // 1.6 = 20.8 of width; in a box of 15 it becomes "<Nome".
        const qsizetype groupEnd = item.description.lastIndexOf(": ");
        if (samples.contains(item.fieldId))
            item.description = samples[item.fieldId];
        else if (groupEnd > 0 && item.sizing != TTemplateItem::Automatic
                 && item.box.width() < LetterWidth * item.description.size())
            item.description = "<" + item.description.sliced(groupEnd + 2);
        // On a ticket what does not fit beside its caption would go into the next item's row.
        if (shown.kind == TTemplateKind::Ticket && item.text.endsWith('\t'))
            item.description.truncate(std::max(1, int(item.box.width() / TicketColumnWidth) - int(item.text.size())));
    }
    return shown;
}

void TSheetView::RenderSheet()
{
    constexpr double InactiveOpacity = 0.25;
    m_rendered = QPixmap(viewport()->size() * devicePixelRatioF());
    m_rendered.setDevicePixelRatio(devicePixelRatioF());
    m_rendered.fill(palette().color(QPalette::Midlight));
    QPainter painter(&m_rendered);
    painter.setPen(palette().color(QPalette::Mid));
    painter.setBrush(Qt::white);
    painter.drawRect(ToView(QRectF({}, m_sheet)));
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    // From here on a unit is a pixel at zoom 1. Hence the outline was drawn earlier with ToView,
    // while the zone corners below are multiplied by Mm(1) and not by Scale.
    painter.translate(Origin());
    painter.scale(m_zoom, m_zoom);
    const TTemplate labelled = Labelled(*m_shown, m_samples);
    PaintDesign(painter, labelled);
    painter.setOpacity(InactiveOpacity);
    for (const TTemplateItem &item : labelled.items) {
        if (item.active)
            continue;
        painter.save();
        painter.translate(ZoneRect(*m_shown, item.zone).topLeft() * Mm(1));
        PaintItem(painter, *m_shown, item);
        painter.restore();
    }
}

void TSheetView::PaintZoneEdges(QPainter &painter) const
{
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(palette().color(QPalette::Mid), 1, Qt::DashLine));
    for (const TZone zone : ZonesOf(m_shown->kind)) {
        if (const QRectF rect = ZoneRect(*m_shown, zone); !rect.isEmpty())
            painter.drawRect(ToView(rect));
    }
    QColor current = palette().color(QPalette::Highlight);
    current.setAlphaF(0.6f);
    painter.setPen(current);
    painter.drawRect(ToView(ZoneRect(*m_shown, m_zone)));
}

void TSheetView::PaintZoneNames(QPainter &painter) const
{
    painter.fillRect(0, 0, Bar, viewport()->height(), palette().window());
    for (const TZone zone : ZonesOf(m_shown->kind)) {
        const QRectF rect = ToView(ZoneRect(*m_shown, zone));
        if (zone == TZone::Page || rect.isEmpty())
            continue;
        const bool current = zone == m_zone;
        painter.fillRect(QRectF(1, rect.top() + 1, Bar - 2, rect.height() - 1),
                         palette().color(current ? QPalette::Highlight : QPalette::Mid));
        const QString name = ZoneCaption(m_shown->kind, zone);
        if (painter.fontMetrics().horizontalAdvance(name) > rect.height())
            continue;
        painter.save();
        painter.setPen(current ? palette().color(QPalette::HighlightedText)
                               : ReadableOn(palette().color(QPalette::Mid)));
        // Moved first and turned after, the painter has its x axis running up from the zone's
        // bottom and its y axis across the bar, so the name reads upwards.
        painter.translate(0, rect.bottom());
        painter.rotate(-90);
        painter.drawText(QRectF(0, 0, rect.height(), Bar), Qt::AlignCenter, name);
        painter.restore();
    }
}

// It counts from the edge of the zones, as the positions of items do.
void TSheetView::PaintRuler(QPainter &painter) const
{
    constexpr double LeastTickGap = 3.5;
    constexpr double LeastNumberGap = 30;
    painter.fillRect(0, 0, viewport()->width(), Bar, palette().window());
    painter.setPen(palette().color(QPalette::Dark));
    const double zero = ZoneRect(*m_shown, ZonesOf(m_shown->kind).first()).left();
    const int tick = Scale() < LeastTickGap ? 5 : 1;
    // At 2 pixels to a millimetre, 20 mm take 40 pixels but 10 mm only 20, so the numbers stand 20
    // mm apart; at 1 pixel it is 50 mm, from 3 pixels on 10 mm.
    const int number = 20 * Scale() < LeastNumberGap ? 50 : 10 * Scale() < LeastNumberGap ? 20 : 10;
    for (int at = 0; zero + at <= m_sheet.width(); at += tick) {
        const int x = qRound(ToView(QPointF(zero + at, 0)).x());
        if (x < Bar)
            continue;
        painter.drawLine(x, Bar - 1, x, Bar - (at % 10 == 0 ? 7 : at % 5 == 0 ? 5 : 3));
        if (at % number == 0)
            painter.drawText(QRect(x - Bar, 0, 2 * Bar, Bar - 6), Qt::AlignCenter, QString::number(at));
    }
}

void TSheetView::paintEvent(QPaintEvent *)
{
    QPainter painter(viewport());
    QString text = m_shown ? QString() : m_emptyText;
    try {
        if (m_shown && m_rendered.isNull())
            RenderSheet();
    } catch (const EDatabaseError &error) {
        // The company's data could not be read, and no window may open while this one is painted.
        text = error.Text();
    }
    if (!m_shown || !text.isEmpty()) {
        painter.fillRect(viewport()->rect(), palette().midlight());
        painter.drawText(viewport()->rect().adjusted(Bar, 0, -Bar, 0), Qt::AlignCenter | Qt::TextWordWrap, text);
        return;
    }
    // The order decides what covers what: names and ruler come last and hide whatever of the sheet
    // or overlay reaches under them. The small font is set after PaintOver, which thus starts with
    // the normal one.
    painter.drawPixmap(0, 0, m_rendered);
    PaintZoneEdges(painter);
    PaintOver(painter);
    QFont small = font();
    small.setPointSizeF(small.pointSizeF() * 0.8);
    painter.setFont(small);
    PaintZoneNames(painter);
    PaintRuler(painter);
}
