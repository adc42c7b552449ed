/*
 * Shows the open template on a sheet and turns mouse and keys into selections and changes of the
 * session. A press asks TargetAt what lies under the pointer, selects it and begins a gesture;
 * moves past a few pixels show a draft through ShowTemplate, and the release hands what is shown
 * to the session as one change. The session reports back through Changed, on which ShowSession
 * drops the gesture and shows the session's template. Hits and marks are measured in view pixels
 * but items in sheet millimetres, so Scale, ToView and ToSheet stand between the two.
 */
#include "printing/designer/surface/designsurface.h"

#include "printing/designer/designwords.h"
#include "printing/render/designview.h"

#include <QMouseEvent>
#include <QPainter>

// Pixels.
static constexpr double Reach = 4;
static constexpr double HandleSide = 7;

static QString Millimetres(double length)
{
    return QLocale().toString(length, 'f', 1);
}

static QRectF Widened(const QRectF &rect, double by)
{
    return rect.adjusted(-by, -by, by, by);
}

TDesignSurface::TDesignSurface(TDesignSession &session, QWidget *parent) : TSheetView(parent), m_session(session)
{
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setMouseTracking(true);
    connect(&session, &TDesignSession::Changed, this, &TDesignSurface::ShowSession);
    ShowSession();
}

void TDesignSurface::ShowSession()
{
    // Whatever else changes the template ends a drag that began on the older one.
    m_gesture.reset();
    m_hovered = -1;
    const TTemplate *current = m_session.Current();
    ShowTemplate(current ? std::optional(*current) : std::nullopt, m_session.Zone());
    if (m_session.Selection().size() == 1)
        EnsureVisible(SheetRect(m_session.Selection().first()));
}

// ---- What is where

// They stand outside the item, so that even the lowest line of text can be taken by its middle.
QList<std::pair<Qt::Edges, QRectF>> TDesignSurface::Handles() const
{
    if (!m_session.EditMode() || m_session.Selection().size() != 1)
        return {};
    // ResizeItem keeps top and height of a ticket's text, so such an item gets side handles only.
    const bool oneRow = Shown()->kind == TTemplateKind::Ticket && m_session.CurrentItem()->IsText();
    const QRectF around = Widened(ToView(SheetRect(m_session.Selection().first())), HandleSide / 2);
    const std::pair<Qt::Edges, double> columns[] = {
        {Qt::LeftEdge, around.left()}, {{}, around.center().x()}, {Qt::RightEdge, around.right()}};
    const std::pair<Qt::Edges, double> rows[] = {
        {{}, around.center().y()}, {Qt::TopEdge, around.top()}, {Qt::BottomEdge, around.bottom()}};
    QList<std::pair<Qt::Edges, QRectF>> handles;
    // Three rows by three columns without the middle make eight handles, or two for a ticket's
    // text. The middle row comes first, so on a low item, where handles overlap, TargetAt finds a
    // side before a corner.
    for (const auto &[rowEdge, y] : rows) {
        for (const auto &[columnEdge, x] : columns) {
            if ((rowEdge | columnEdge) && !(oneRow && rowEdge))
                handles.emplace_back(rowEdge | columnEdge, Widened({x, y, 0, 0}, HandleSide / 2));
        }
    }
    return handles;
}

// The smallest one, so that a frame does not hide what stands in it. The sheet's own items lie under everything and
// answer only while theirs is the current zone, or where there is no other.
int TDesignSurface::ItemAt(const QPointF &onSheet) const
{
    const bool ground = m_session.Zone() == TZone::Page || !BandAt(*Shown(), onSheet);
    const double thinnest = 2 * Reach / Scale();
    int found = -1;
    double smallest = std::numeric_limits<double>::max();
    for (int index = 0; index < Shown()->items.size(); ++index) {
        const QRectF rect = SheetRect(index);
        QRectF reached(QPointF(), rect.size().expandedTo({thinnest, thinnest}));
        reached.moveCenter(rect.center());
        if (!reached.contains(onSheet) || (Shown()->items[index].zone == TZone::Page && !ground))
            continue;
        // Of two that lie on each other, the one that was chosen in the list can be dragged.
        const bool preferred = m_session.Selection().contains(index) && !Shown()->items[index].IsShape();
        // A selected item that is no shape counts as area 0 and so beats smaller ones. With equal
        // areas the later in the list wins.
        if (const double area = preferred ? 0 : reached.width() * reached.height(); area <= smallest) {
            smallest = area;
            found = index;
        }
    }
    return found;
}

// The page footer grows upwards, the others downwards.
std::optional<TZone> TDesignSurface::ZoneEdgeAt(const QPointF &onSheet) const
{
    if (!m_session.EditMode() || Shown()->kind == TTemplateKind::PvcCards)
        return {};
    for (const TZone zone : ZonesOf(Shown()->kind)) {
        const QRectF rect = ZoneRect(*Shown(), zone);
        const double edge = zone == TZone::PageFooter ? rect.top() : rect.bottom();
        if (zone != TZone::Page && !rect.isEmpty() && std::abs(edge - onSheet.y()) * Scale() < Reach - 1)
            return zone;
    }
    return {};
}

TDesignSurface::TTarget TDesignSurface::TargetAt(const QPointF &inView) const
{
    // The order decides who gets the click: handles, then items, then zone edges, and the ground
    // last. An item at a border thus hides the edge beneath it.
    for (const auto &[edges, handle] : Handles()) {
        if (handle.contains(inView))
            return {TTarget::Handle, m_session.Zone(), m_session.Selection().first(), edges};
    }
    const QPointF onSheet = ToSheet(inView);
    if (const int item = ItemAt(onSheet); item >= 0)
        return {TTarget::Item, Shown()->items[item].zone, item};
    if (const auto zone = ZoneEdgeAt(onSheet))
        return {TTarget::ZoneEdge, *zone};
    // Where the kind has no page zone, a point outside the zones stays with the current one.
    const bool hasGround = ZonesOf(Shown()->kind).contains(TZone::Page);
    return {TTarget::Ground, BandAt(*Shown(), onSheet).value_or(hasGround ? TZone::Page : m_session.Zone())};
}

// ---- Mouse

void TDesignSurface::Choose(const TTarget &target, bool adds)
{
    TDesignSession::TSelection selection;
    // The old selection stays if the press adds to it or falls on one of its items, so that
    // several can be dragged together. In another zone it starts anew, as a selection lies in one
    // zone.
    if (target.zone == m_session.Zone() && (adds || m_session.Selection().contains(target.item)))
        selection = m_session.Selection();
    if (target.item >= 0 && !selection.contains(target.item))
        selection << target.item;
    m_session.Select(target.zone, selection);
}

void TDesignSurface::mousePressEvent(QMouseEvent *event)
{
    if (!Shown())
        return;
    const TTarget target = TargetAt(event->position());
    // A low zone is all edge, and must still answer to a click.
    const TZone under = BandAt(*Shown(), ToSheet(event->position())).value_or(target.zone);
    const bool adds = event->modifiers() & (Qt::ControlModifier | Qt::ShiftModifier);
    // Asked before Choose alters the selection, and carried out on release, since the same press
    // may begin a drag.
    const bool deselects = adds && m_session.Selection().contains(target.item);
    // A press on an edge selects the zone under the pointer, while the gesture keeps the zone
    // whose edge is to be pulled.
    Choose(target.kind == TTarget::ZoneEdge ? TTarget{.zone = under} : target, adds);
    if (event->button() == Qt::LeftButton)
        m_gesture.emplace(TGesture{target, ToSheet(event->position()), ToSheet(event->position()), deselects});
}

static Qt::CursorShape ResizeCursor(Qt::Edges edges)
{
    if (edges == (Qt::LeftEdge | Qt::TopEdge) || edges == (Qt::RightEdge | Qt::BottomEdge))
        return Qt::SizeFDiagCursor;
    if (edges == Qt::LeftEdge || edges == Qt::RightEdge)
        return Qt::SizeHorCursor;
    return edges == Qt::TopEdge || edges == Qt::BottomEdge ? Qt::SizeVerCursor : Qt::SizeBDiagCursor;
}

void TDesignSurface::Hover(const TTarget &target)
{
    viewport()->setCursor(target.kind == TTarget::Handle                         ? ResizeCursor(target.edges)
                          : target.kind == TTarget::ZoneEdge                     ? Qt::SplitVCursor
                          : target.kind == TTarget::Item && m_session.EditMode() ? Qt::SizeAllCursor
                                                                                 : Qt::ArrowCursor);
    if (std::exchange(m_hovered, target.item) != target.item)
        viewport()->update();
    if (target.item >= 0)
        TellPlace(target.item);
    else
        Q_EMIT Hint(target.kind == TTarget::ZoneEdge
                        ? "Arraste para mudar a altura da zona " + ZoneCaption(Shown()->kind, target.zone) + "."
                        : QString());
}

void TDesignSurface::TellPlace(int item)
{
    // Reads from what is shown, so that during a drag it tells the draft's numbers; they count
    // from the corner of the item's zone.
    const TTemplateItem &told = Shown()->items[item];
    const QRectF rect = SheetRect(item).translated(-ZoneRect(*Shown(), told.zone).topLeft());
    Q_EMIT Hint(QString("%1 › %2    Esquerda %3   Topo %4    %5 × %6 mm")
                    .arg(ZoneCaption(Shown()->kind, told.zone), ItemCaption(told).left(50), Millimetres(rect.left()),
                         Millimetres(rect.top()), Millimetres(rect.width()), Millimetres(rect.height())));
}

void TDesignSurface::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_gesture) {
        if (Shown())
            Hover(TargetAt(event->position()));
        return;
    }
    m_gesture->to = ToSheet(event->position());
    // Once past four pixels the gesture stays started, even if the pointer comes back. At 4 pixels
    // to the millimetre, 0.6 across and 0.5 down make 4.4.
    m_gesture->started |= (m_gesture->to - m_gesture->from).manhattanLength() * Scale() >= Reach;
    if (!m_gesture->started)
        return;
    // A band only selects, so it works without edit mode; PaintOver draws it.
    if (m_gesture->target.kind == TTarget::Ground)
        viewport()->update();
    else if (!m_session.EditMode())
        Q_EMIT EditRefused();
    else
        Drag(event->modifiers());
}

// The session learns of it only when the button is released: Esc still takes it back, and it is undone in one step.
void TDesignSurface::Drag(Qt::KeyboardModifiers keys)
{
    TGesture &gesture = *m_gesture;
    // Measured from the session's template and not from the draft on show, so that the way pulled
    // is not added twice.
    const TTemplate &start = *m_session.Current();
    const TZone zone = gesture.target.zone;
    if (gesture.target.kind == TTarget::ZoneEdge) {
        // Whole millimetres. A footer's top pulled from 250 to 245 gives -5, which is turned into
        // 5 mm more height.
        const double pulled = std::round(gesture.to.y() - gesture.from.y()) * (zone == TZone::PageFooter ? -1 : 1);
        TTemplate draft = start;
        // At least one step remains, because a zone without height would lose the edge by which it
        // is pulled.
        SetZoneHeight(draft, zone, std::max(DesignStep(start).height(), start.Zone(zone).height + pulled));
        ShowTemplate(draft, zone);
        Q_EMIT Hint(ZoneCaption(start.kind, zone) + ": " + Millimetres(draft.Zone(zone).height) + " mm");
    } else if (m_session.Selection().contains(gesture.target.item)) {
        // Made at the first move past the threshold and kept until the gesture ends, since it
        // holds the starting state and the guides that PaintOver draws.
        if (!gesture.drag)
            gesture.drag.emplace(start, m_session.Selection(), gesture.target.edges, gesture.from);
        const TTemplate draft =
            gesture.drag->To(gesture.to, {.reach = Reach / Scale(),
                                          .free = bool(keys & (Qt::ControlModifier | Qt::AltModifier)),
                                          .straight = bool(keys & Qt::ShiftModifier)});
        ShowTemplate(draft, draft.items[gesture.target.item].zone);
        TellPlace(gesture.target.item);
    }
}

// A selection lies in one zone: that of which the band touches most items. It must hold a shape whole.
void TDesignSurface::SelectInBand(const TGesture &gesture)
{
    const QRectF band = QRectF(gesture.from, gesture.to).normalized();
    // A press with Ctrl or Shift has kept the old selection of its zone, so the band adds to it.
    std::map<TZone, TDesignSession::TSelection> touched{{gesture.target.zone, m_session.Selection()}};
    for (int index = 0; index < Shown()->items.size(); ++index) {
        const TTemplateItem &item = Shown()->items[index];
        // A rectangle without width or height meets nothing in QRectF::intersects, so lines get a
        // trace of thickness.
        const QRectF rect = Widened(SheetRect(index), 0.01);
        const bool whole = item.IsShape() || item.zone == TZone::Page;
        if ((whole ? band.contains(rect) : band.intersects(rect)) && !touched[item.zone].contains(index))
            touched[item.zone] << index;
    }
    // With equal numbers the first zone in the map's order wins. If nothing was touched, the zone
    // of the press stays the current one.
    const auto most = std::ranges::max_element(touched, {}, [](const auto &zone) { return zone.second.size(); });
    m_session.Select(most->second.isEmpty() ? gesture.target.zone : most->first, most->second);
}

static TDesignSession::TSelection Without(TDesignSession::TSelection selection, int item)
{
    selection.removeOne(item);
    return selection;
}

void TDesignSurface::mouseReleaseEvent(QMouseEvent *event)
{
    if (!m_gesture)
        return;
    // Copied and cleared first, because the session's answer runs through ShowSession while this
    // function is still at work.
    const TGesture gesture = *m_gesture;
    m_gesture.reset();
    // After a drag, the draft on show becomes the session's template in one step. A plain click on
    // one of several items leaves that one selected, and a click with Ctrl or Shift takes out one
    // that was selected before.
    if (gesture.started && gesture.target.kind == TTarget::Ground)
        SelectInBand(gesture);
    else if (gesture.started)
        m_session.Change([this](TTemplate &changed) { changed = *Shown(); });
    else if (gesture.target.kind == TTarget::Item && !event->modifiers())
        m_session.Select(gesture.target.zone, {gesture.target.item});
    else if (gesture.target.kind == TTarget::Item && gesture.deselects)
        m_session.Select(gesture.target.zone, Without(m_session.Selection(), gesture.target.item));
}

void TDesignSurface::mouseDoubleClickEvent(QMouseEvent *event)
{
    // Quick clicks with Ctrl or Shift arrive as double clicks and must still add or remove.
    if (event->modifiers())
        mousePressEvent(event);
    else if (Shown() && event->button() == Qt::LeftButton)
        Q_EMIT PropertiesWanted();
}

void TDesignSurface::contextMenuEvent(QContextMenuEvent *event)
{
    if (!Shown())
        return;
    const QPointF onSheet = ToSheet(viewport()->mapFromGlobal(event->globalPos()));
    const QPointF place = onSheet - ZoneRect(*Shown(), m_session.Zone()).topLeft();
    // A menu opened by key has no pointer position to go by, so the place is the zone's corner.
    Q_EMIT MenuWanted(event->globalPos(), event->reason() == QContextMenuEvent::Mouse ? place : QPointF());
}

// ---- Keys

void TDesignSurface::Nudge(const QPointF &direction, Qt::KeyboardModifiers keys)
{
    if (!m_session.EditMode()) {
        Q_EMIT EditRefused();
        return;
    }
    const bool ticket = Shown()->kind == TTemplateKind::Ticket;
    // Ctrl makes a step of 0.1 mm on a sheet; a ticket keeps to whole cells.
    const QSizeF step = DesignStep(*Shown()) / (keys & Qt::ControlModifier && !ticket ? 10 : 1);
    const QPointF delta(direction.x() * step.width(), direction.y() * step.height());
    const auto resize = [&](TTemplateItem &item) {
        // The top left corner stays; the arrows move the right and lower edges.
        ResizeItem(*Shown(), item, ItemRect(*Shown(), item).adjusted(0, 0, delta.x(), delta.y()));
    };
    if (keys & Qt::ShiftModifier)
        m_session.ChangeSelection(resize, this);
    else
        m_session.Change([&](TTemplate &changed) { MoveItems(changed, m_session.Selection(), delta); }, this);
    TellPlace(m_session.Selection().first());
}

void TDesignSurface::keyPressEvent(QKeyEvent *event)
{
    static const QHash<int, QPointF> arrows = {
        {Qt::Key_Left, {-1, 0}}, {Qt::Key_Right, {1, 0}}, {Qt::Key_Up, {0, -1}}, {Qt::Key_Down, {0, 1}}};
    const bool selected = m_session.CurrentItem();
    // Esc first takes back the gesture by showing the session's template again; the next one
    // clears the selection.
    if (event->key() == Qt::Key_Escape && m_gesture)
        ShowSession();
    else if (event->key() == Qt::Key_Escape && selected)
        m_session.Select(m_session.Zone());
    else if (event->matches(QKeySequence::SelectAll))
        m_session.Select(m_session.Zone(), m_session.ItemsOf(m_session.Zone()));
    else if (Shown() && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        Q_EMIT PropertiesWanted();
    else if (selected && arrows.contains(event->key()))
        Nudge(arrows[event->key()], event->modifiers());
    else
        TSheetView::keyPressEvent(event);
}

// ---- Marks

void TDesignSurface::PaintOver(QPainter &painter)
{
    const QColor accent = palette().color(QPalette::Highlight);
    QColor veil = accent;
    veil.setAlphaF(0.1f);
    // Converted to view pixels before drawing, so the outline does not grow thicker with the
    // scale.
    const auto mark = [&](const QRectF &onSheet, Qt::PenStyle line, const QBrush &fill) {
        painter.setPen(QPen(accent, 1, line));
        painter.setBrush(fill);
        painter.drawRect(ToView(onSheet));
    };
    if (m_hovered >= 0)
        mark(SheetRect(m_hovered), Qt::DotLine, Qt::NoBrush);
    for (const int item : m_session.Selection())
        mark(SheetRect(item), m_session.EditMode() ? Qt::SolidLine : Qt::DashLine, veil);
    if (m_gesture && m_gesture->started && m_gesture->target.kind == TTarget::Ground)
        mark(QRectF(m_gesture->from, m_gesture->to).normalized(), Qt::DashLine, veil);

    painter.setPen(accent);
    painter.setBrush(Qt::white);
    // Drawn 5 pixels wide inside the field of 7 that answers to the mouse.
    for (const auto &[edges, handle] : Handles())
        painter.drawRect(Widened(handle, -1));

    if (!m_gesture || !m_gesture->drag)
        return;
    const QColor guide(0xd6336c);
    painter.setPen(guide);
    if (const auto x = m_gesture->drag->GuideX())
        painter.drawLine(QLineF(0, 0, 0, viewport()->height()).translated(ToView(QPointF(*x, 0)).x(), 0));
    if (const auto y = m_gesture->drag->GuideY())
        painter.drawLine(QLineF(0, 0, viewport()->width(), 0).translated(0, ToView(QPointF(0, *y)).y()));
}
