/*
 * Works out how items and zones move, change size and find a place, without drawing or handling
 * the mouse. Boxes are kept from the corner of their zone, while a drag works in sheet coordinates
 * and converts between the two. TItemDrag keeps the template as it was at the start; To works on a
 * fresh copy, corrects the pointer's way in Snapped and goes on to Move or Resize, which lead to
 * MoveItems and ResizeItem. Tickets follow rules of their own, in columns and rows.
 */
#include "printing/designer/surface/designgeometry.h"

#include "printing/designer/newparts.h"
#include "printing/designer/templatelimits.h"
#include "printing/render/designview.h"

static constexpr double Grid = 0.5;
static constexpr double Finest = 0.1;
static constexpr double SmallestSide = 0.5;

static double Rounded(double length, double step = Finest)
{
    // The second rounding wipes off what the binary product leaves behind: 12.34 at a step of 0.1
    // is 123 steps, and the result is 12.3 without a tail of stray digits.
    return std::round(std::round(length / step) * step * 100) / 100;
}

static QRectF Rounded(const QRectF &rect)
{
    return {Rounded(rect.x()), Rounded(rect.y()), Rounded(rect.width()), Rounded(rect.height())};
}

static bool IsTicket(const TTemplate &design)
{
    return design.kind == TTemplateKind::Ticket;
}

QSizeF DesignStep(const TTemplate &design)
{
    return IsTicket(design) ? QSizeF(TicketColumnWidth, TicketRowHeight) : QSizeF(1, 1);
}

std::optional<TZone> BandAt(const TTemplate &design, const QPointF &point)
{
    for (const TZone zone : ZonesOf(design.kind)) {
        const QRectF rect = ZoneRect(design, zone);
        // The lower edge belongs to the next zone, so a point on the border has one answer, and a
        // zone of height 0 is not found.
        if (zone != TZone::Page && point.y() >= rect.top() && point.y() < rect.bottom())
            return zone;
    }
    return {};
}

// Paper sizes come in whole points, which makes A4 a tenth of a millimetre too narrow.
static QRectF RoomOf(const TTemplate &design, TZone zone)
{
    QRectF room = ZoneRect(design, zone);
    if (!IsTicket(design))
        room.setWidth(Rounded(room.width(), Grid));
    return room;
}

// From the corner of their zone. QRectF::united would leave out a line, which has no area.
static QRectF BoundsOf(const TTemplate &design, const QList<int> &items)
{
    QPolygonF corners;
    for (const int index : items) {
        const QRectF rect = ItemRect(design, design.items[index]);
        corners << rect.topLeft() << rect.bottomRight();
    }
    return corners.boundingRect();
}

// A receipt printer places a picture only at a side or in the middle.
static Qt::Alignment TicketAlignment(double left, double spare)
{
    return left < spare / 4 ? Qt::AlignLeft : left > spare * 3 / 4 ? Qt::AlignRight : Qt::AlignHCenter;
}

static void Shift(const TTemplate &design, TTemplateItem &item, const QPointF &delta)
{
    if (!IsTicket(design)) {
        item.box.moveTo(Rounded(item.box.x() + delta.x(), Finest / 10), Rounded(item.box.y() + delta.y(), Finest / 10));
        return;
    }
    // A ticket's positions start from what is shown and end on a whole cell. For a picture a
    // sideways move picks an alignment instead of a column, and a move straight up or down leaves
    // the alignment alone.
    const QRectF moved = ItemRect(design, item).translated(delta);
    item.box.moveTop(Rounded(moved.top(), TicketRowHeight));
    if (!item.IsPicture())
        item.box.moveLeft(Rounded(moved.left(), TicketColumnWidth));
    else if (delta.x() != 0)
        item.alignment = TicketAlignment(moved.left(), ZoneRect(design, item.zone).width() - moved.width());
}

// What already hangs over an edge is not pulled in, but goes no further.
static double Within(double delta, double start, double end, double room)
{
    // From 5 to 30 in a room of 100, a delta of 90 is cut to 70 and one of -20 to -5. From 5 to
    // 110 the upper bound is 0, so the way is open only backwards.
    return std::clamp(delta, std::min(0.0, -start), std::max(0.0, room - end));
}

void MoveItems(TTemplate &design, const QList<int> &items, const QPointF &delta)
{
    if (items.isEmpty())
        return;
    // The first item's zone is taken for the whole list, so the list must hold items of one zone.
    const QRectF zone = RoomOf(design, design.items[items.first()].zone);
    // On a sheet, a lone automatic text 80 mm wide is measured below as 2 mm, so it can go right
    // until that much is left inside.
    QRectF bounds = BoundsOf(design, items);
    // A field's name is no measure of its value, and a ticket cuts its texts at the edge of the roll.
    if (const TTemplateItem &only = design.items[items.first()];
        items.size() == 1 && only.IsText() && (IsTicket(design) || only.sizing == TTemplateItem::Automatic))
        bounds.setWidth(std::min(bounds.width(), 2 * DesignStep(design).width()));
    const QPointF allowed(Within(delta.x(), bounds.left(), bounds.right(), zone.width()),
                          Within(delta.y(), bounds.top(), bounds.bottom(), zone.height()));
    for (const int index : items)
        Shift(design, design.items[index], allowed);
}

void ResizeItem(const TTemplate &design, TTemplateItem &item, const QRectF &covered)
{
    const QRectF before = ItemRect(design, item);
    const auto side = [](double wanted, double was) {
        // The lower limit is not above the former side, so a line may keep its height of 0, while
        // an item 10 mm high stops at 0.5.
        return std::clamp(wanted, std::min(was, SmallestSide), TemplateLimits::Length);
    };
    QRectF box(covered.topLeft(),
               QSizeF(side(covered.width(), before.width()), side(covered.height(), before.height())));
    if (IsQrCodeItem(item)) {
        // The side that changed more decides: 20 by 20 pulled to 26 by 21 becomes 26 by 26.
        const bool widened = std::abs(box.width() - before.width()) >= std::abs(box.height() - before.height());
        box.setSize(QSizeF(1, 1) * (widened ? box.width() : box.height()));
    }
    // Ticket text is sized in characters. Its width becomes a whole number of columns, at least
    // one, while top and height stay; a pull to 4.4 columns leaves 4 characters.
    if (IsTicket(design) && item.IsText()) {
        item.characters = std::max(1, int(std::lround(box.width() / TicketColumnWidth)));
        box = {Rounded(box.left(), TicketColumnWidth), item.box.top(), item.characters * TicketColumnWidth,
               item.box.height()};
    }
    if (item.sizing == TTemplateItem::Automatic) {
        item.sizing = TTemplateItem::Fixed;
        item.stretch = item.IsPicture();
    }
    item.box = Rounded(box);
}

void FitItemBox(const TTemplate &design, TTemplateItem &item)
{
    if (item.sizing != TTemplateItem::Automatic)
        return;
    const QRectF shown = ItemRect(design, item);
    const double left = IsTicket(design) ? item.box.left() : shown.left();
    const double height = IsTicket(design) ? item.box.height() : shown.height();
    item.box = Rounded({left, item.box.top(), std::min(shown.width(), TemplateLimits::Length), height});
}

void SetZoneHeight(TTemplate &design, TZone zone, double height)
{
    design.Zone(zone).height =
        Rounded(std::clamp(height, 0.0, TemplateLimits::Length), IsTicket(design) ? TicketRowHeight : Finest);
}

// The list may not be empty, as its first item gives the zone. Bounds and attracting edges are
// worked out once, since they stay the same during the drag.
TItemDrag::TItemDrag(const TTemplate &start, const QList<int> &items, Qt::Edges edges, const QPointF &from)
    : m_start(start), m_items(items), m_edges(edges), m_from(from), m_zone(start.items[items.first()].zone)
{
    const QRectF zone = RoomOf(start, m_zone);
    m_bounds = BoundsOf(start, items).translated(zone.topLeft());
    m_otherX = {zone.left(), zone.right()};
    m_otherY = {zone.top(), zone.bottom()};
    for (int index = 0; index < start.items.size(); ++index) {
        const TTemplateItem &other = start.items[index];
        if (items.contains(index) || !other.active)
            continue;
        // Columns line up through all zones, lines only within one.
        const QRectF rect = ItemRect(start, other).translated(ZoneRect(start, other.zone).topLeft());
        m_otherX << rect.left() << rect.right();
        if (other.zone == m_zone)
            m_otherY << rect.top() << rect.bottom();
    }
}

// Corrects the delta so that one of the moving edges meets the nearest of the others, and answers that one.
static std::optional<double> Attract(double &delta, const QList<double> &moving, const QList<double> &others,
                                     double reach)
{
    std::optional<double> met;
    const double wanted = delta;
    // Where nothing attracts, the delta falls to the grid, so 4.3 becomes 4.5. An edge at 10 would
    // then miss another at 14.6 by 0.3; if that is within reach, the delta becomes 4.6. Distances
    // are measured from the unrounded wish.
    delta = Rounded(delta, Grid);
    for (const double edge : moving) {
        for (const double other : others) {
            if (const double distance = std::abs(other - edge - wanted); distance < reach) {
                reach = distance;
                delta = other - edge;
                met = other;
            }
        }
    }
    return met;
}

QPointF TItemDrag::Snapped(QPointF delta, const TManner &manner)
{
    // Cleared first, so that no guide is left from the previous position when the function returns
    // early.
    m_guideX = m_guideY = {};
    if (IsTicket(m_start))
        return {Rounded(delta.x(), TicketColumnWidth), Rounded(delta.y(), TicketRowHeight)};
    if (manner.free)
        return {Rounded(delta.x()), Rounded(delta.y())};
    // A move can meet with either side, a pull only with the edge that is held. Pulling the top
    // yields no edges sideways, and Resize ignores that part of the delta.
    const auto moving = [this](Qt::Edge first, double firstAt, Qt::Edge second, double secondAt) {
        return !m_edges           ? QList{firstAt, secondAt}
               : m_edges & first  ? QList{firstAt}
               : m_edges & second ? QList{secondAt}
                                  : QList<double>();
    };
    // A hand that goes sideways also trembles up and down.
    if (std::abs(delta.x()) < manner.reach / 2)
        delta.setX(0);
    else
        m_guideX = Attract(delta.rx(), moving(Qt::LeftEdge, m_bounds.left(), Qt::RightEdge, m_bounds.right()), m_otherX,
                           manner.reach);
    if (std::abs(delta.y()) < manner.reach / 2)
        delta.setY(0);
    else
        m_guideY = Attract(delta.ry(), moving(Qt::TopEdge, m_bounds.top(), Qt::BottomEdge, m_bounds.bottom()), m_otherY,
                           manner.reach);
    return delta;
}

TZone TItemDrag::TargetZone(const QPointF &point, double reach) const
{
    const QRectF home = ZoneRect(m_start, m_zone);
    const std::optional<TZone> band = BandAt(m_start, point);
    // A zone from 20 to 50 with a reach of 1 holds its items until the pointer is at 18 or 52, so
    // that a small slip over the border does not change the zone.
    if (m_zone == TZone::Page || !band || (point.y() > home.top() - 2 * reach && point.y() < home.bottom() + 2 * reach))
        return m_zone;
    const auto refused = [&](int index) {
        return CheckItemPlace(m_start.items[index], {m_start.kind, *band}).has_value();
    };
    // One item that may not stand there keeps the whole group at home.
    return std::ranges::any_of(m_items, refused) ? m_zone : *band;
}

void TItemDrag::Move(TTemplate &design, TZone target, const QPointF &delta) const
{
    if (target == m_zone) {
        MoveItems(design, m_items, delta);
        return;
    }
    // They enter at the top of the other zone and go down from there.
    const double top = m_bounds.top() - ZoneRect(design, m_zone).top();
    for (const int index : m_items) {
        design.items[index].zone = target;
        design.items[index].box.translate(0, -top);
    }
    MoveItems(design, m_items, {delta.x(), m_bounds.top() + delta.y() - ZoneRect(design, target).top()});
}

void TItemDrag::Resize(TTemplate &design, const QPointF &delta) const
{
    const QRectF zone = RoomOf(design, m_zone);
    // Joined with the bounds, so that an item that already hangs over an edge is not cut back when
    // it is pulled.
    const QRectF room = zone | m_bounds;
    QRectF rect = m_bounds;
    // The left edge stops half a millimetre before the right one. A right edge may cross over
    // here, since ResizeItem brings the width back to its smallest without moving the corner.
    if (m_edges & Qt::LeftEdge)
        rect.setLeft(std::max(room.left(), std::min(rect.left() + delta.x(), rect.right() - SmallestSide)));
    if (m_edges & Qt::RightEdge)
        rect.setRight(std::min(room.right(), rect.right() + delta.x()));
    if (m_edges & Qt::TopEdge)
        rect.setTop(std::max(room.top(), std::min(rect.top() + delta.y(), rect.bottom() - SmallestSide)));
    if (m_edges & Qt::BottomEdge)
        rect.setBottom(std::min(room.bottom(), rect.bottom() + delta.y()));
    // Without a change ResizeItem is not called, as it would turn an automatic item into a fixed
    // one.
    if (rect != m_bounds)
        ResizeItem(m_start, design.items[m_items.first()], rect.translated(-zone.topLeft()));
}

TTemplate TItemDrag::To(const QPointF &point, const TManner &manner)
{
    QPointF delta = point - m_from;
    if (manner.straight)
        (std::abs(delta.x()) < std::abs(delta.y()) ? delta.rx() : delta.ry()) = 0;
    // Starting afresh keeps rounding from piling up over many mouse moves.
    TTemplate design = m_start;
    if (m_edges)
        Resize(design, Snapped(delta, manner));
    else
        Move(design, TargetZone(m_from + delta, manner.reach), Snapped(delta, manner));
    return design;
}

QPoint FreeCorner(const TTemplate &shown, const TTemplateItem &added)
{
    QList<QRectF> taken;
    QList<QPoint> corners{{0, 0}};
    for (const TTemplateItem *item : shown.PrintedItems(added.zone)) {
        const QRectF rect = taken.emplace_back(ItemRect(shown, *item));
        // An item from (5.2, 10.4) to (30.1, 14.2) offers (6, 15) below it and (32, 11) beside it.
        corners << QPoint(qCeil(rect.left()), qCeil(rect.bottom()))
                << QPoint(qCeil(rect.right()) + 1, qCeil(rect.top()));
    }
    std::ranges::sort(corners, {}, [](const QPoint &corner) { return std::pair(corner.y(), corner.x()); });
    const QRectF zone(QPointF(), ZoneRect(shown, added.zone).size());
    const QSizeF size = ItemRect(shown, added).size();
    for (const QPoint &corner : std::as_const(corners)) {
        const QRectF place(corner, size);
        if (zone.contains(place) && std::ranges::none_of(taken, std::bind_front(&QRectF::intersects, place)))
            return corner;
    }
    return {};
}
