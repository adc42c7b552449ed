#pragma once

#include "printing/designer/designsession.h"
#include "printing/designer/surface/designgeometry.h"
#include "printing/designer/surface/sheetview.h"

// The open template under mouse and keys: items are selected, moved and pulled to size, zones by their edge.
class TDesignSurface : public TSheetView
{
    Q_OBJECT

public:
    TDesignSurface(TDesignSession &session, QWidget *parent);

Q_SIGNALS:
    // The user tried to change something outside edit mode.
    void EditRefused();
    // Of the selection, or without one of the current zone.
    void PropertiesWanted();
    // The place is counted from the corner of the current zone.
    void MenuWanted(const QPoint &onScreen, const QPointF &place);
    // What the pointer is on or doing, for a status line.
    void Hint(const QString &text);

protected:
    void PaintOver(QPainter &painter) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    // What lies under the pointer.
    struct TTarget
    {
        enum Kind { Ground, Item, Handle, ZoneEdge };

        Kind kind = Ground;
        TZone zone = TZone::Page;
        int item = -1;
        Qt::Edges edges = {};
    };
    // From the press of the button to its release.
    struct TGesture
    {
        TTarget target;
        QPointF from;  // on the sheet
        QPointF to;
        bool deselects = false;  // if it stays a click: the same keys steer a drag
        bool started = false;    // it is more than a click
        std::optional<TItemDrag> drag = {};
    };

    void ShowSession();
    QList<std::pair<Qt::Edges, QRectF>> Handles() const;
    int ItemAt(const QPointF &onSheet) const;
    std::optional<TZone> ZoneEdgeAt(const QPointF &onSheet) const;
    TTarget TargetAt(const QPointF &inView) const;
    void Choose(const TTarget &target, bool adds);
    void Hover(const TTarget &target);
    void Drag(Qt::KeyboardModifiers keys);
    void SelectInBand(const TGesture &gesture);
    void Nudge(const QPointF &direction, Qt::KeyboardModifiers keys);
    void TellPlace(int item);

    TDesignSession &m_session;
    std::optional<TGesture> m_gesture;
    int m_hovered = -1;
};
