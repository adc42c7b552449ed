#pragma once

#include "printing/template/template.h"

// How items and zones move and change size. Lengths are millimetres; points lie on the design sheet.

// The smallest useful move: a cell of a ticket, a millimetre elsewhere.
QSizeF DesignStep(const TTemplate &design);
// The zone with a height that lies under the point.
std::optional<TZone> BandAt(const TTemplate &design, const QPointF &point);

// Together, and no further than to the edges of their zone.
void MoveItems(TTemplate &design, const QList<int> &items, const QPointF &delta);
// The item comes to cover this, from the corner of its zone, and no longer sizes itself.
void ResizeItem(const TTemplate &design, TTemplateItem &item, const QRectF &covered);
// An item that sizes itself keeps the size that it shows.
void FitItemBox(const TTemplate &design, TTemplateItem &item);
// Of tickets in whole rows.
void SetZoneHeight(TTemplate &design, TZone zone, double height);

// Items of one zone that the mouse moves, or one that it pulls by its edges.
class TItemDrag
{
public:
    struct TManner
    {
        double reach = 0;       // from this near, other items' edges attract; twice as far a neighbouring zone begins
        bool free = false;      // without grid and attraction
        bool straight = false;  // only sideways or only up and down
    };

    // Without edges the items are moved.
    TItemDrag(const TTemplate &start, const QList<int> &items, Qt::Edges edges, const QPointF &from);

    // The template with the pointer at that point.
    TTemplate To(const QPointF &point, const TManner &manner);
    // Where an edge has met another item's.
    std::optional<double> GuideX() const { return m_guideX; }
    std::optional<double> GuideY() const { return m_guideY; }

private:
    QPointF Snapped(QPointF delta, const TManner &manner);
    TZone TargetZone(const QPointF &point, double reach) const;
    void Move(TTemplate &design, TZone target, const QPointF &delta) const;
    void Resize(TTemplate &design, const QPointF &delta) const;

    const TTemplate m_start;
    const QList<int> m_items;
    const Qt::Edges m_edges;
    const QPointF m_from;
    const TZone m_zone;
    QRectF m_bounds;  // of the items, on the sheet
    QList<double> m_otherX;
    QList<double> m_otherY;
    std::optional<double> m_guideX;
    std::optional<double> m_guideY;
};

// The highest place in its zone at which an item covers no other; the zone's corner when there is none.
QPoint FreeCorner(const TTemplate &shown, const TTemplateItem &added);
