/*
 * Draws the lines, rectangles and ellipses of a template as vector pictures. DrawShape paints into
 * a picture whose origin is the corner of the shape, hands it to the recorder at the shape's place
 * and then adds the frame. Inside, PaintShape fills or hatches the outline first and strokes its
 * contour last, so the contour lies on top.
 */
#include "printing/render/shapedrawing.h"

#include <QPainterPath>

static QPainterPath Outline(TTemplateItem::Shape shape, const QRectF &place)
{
    QPainterPath path;
    const auto line = [&path](const QPointF &from, const QPointF &to) {
        // Each line starts a part of its own, so the two lines of a pair are not joined.
        path.moveTo(from);
        path.lineTo(to);
    };
    const QPointF middle = place.center();
    switch (shape) {
    case TTemplateItem::Ellipse: path.addEllipse(place); break;
    case TTemplateItem::Rectangle: path.addRect(place); break;
    case TTemplateItem::HorizontalLine: line({place.left(), middle.y()}, {place.right(), middle.y()}); break;
    case TTemplateItem::VerticalLine: line({middle.x(), place.top()}, {middle.x(), place.bottom()}); break;
    case TTemplateItem::LeftAndRight:
        line(place.topLeft(), place.bottomLeft());
        line(place.topRight(), place.bottomRight());
        break;
    case TTemplateItem::TopAndBottom:
        line(place.topLeft(), place.topRight());
        line(place.bottomLeft(), place.bottomRight());
        break;
    }
    return path;
}

// Qt's own patterns are made of the device's dots: on paper they would be a grey haze.
static void Hatch(QPainter &painter, const QRectF &area, TTemplateItem::Fill fill)
{
    constexpr double Step = Mm(2);
    const double width = area.width();
    const double height = area.height();
    const auto is = [fill](TTemplateItem::Fill one, TTemplateItem::Fill other) { return fill == one || fill == other; };
    // Runs past the width because the diagonals lean by the whole height. With 100 x 50, the
    // rising line at 120 goes from (70, 50) to (120, 0), and the caller's clip cuts off what is
    // outside.
    for (double at = Step; at < width + height; at += Step) {
        if (is(TTemplateItem::Horizontal, TTemplateItem::Cross) && at < height)
            painter.drawLine(QLineF(0, at, width, at));
        if (is(TTemplateItem::Vertical, TTemplateItem::Cross) && at < width)
            painter.drawLine(QLineF(at, 0, at, height));
        if (is(TTemplateItem::Rising, TTemplateItem::DiagonalCross))
            painter.drawLine(QLineF(at - height, height, at, 0));
        if (is(TTemplateItem::Falling, TTemplateItem::DiagonalCross))
            painter.drawLine(QLineF(at - height, 0, at, height));
    }
}

static void PaintShape(QPainter &painter, QRectF area, const TTemplateItem &item)
{
    // Indexed by the item's contour, so the order must match that enumeration.
    static constexpr Qt::PenStyle Pens[] = {Qt::NoPen,          Qt::SolidLine, Qt::DashLine, Qt::DashDotLine,
                                            Qt::DashDotDotLine, Qt::DotLine,   Qt::SolidLine};
    const double lineWidth = std::max(1, item.lineWidth);
    if (item.contour == TTemplateItem::InsideFrame)
        area -= QMarginsF() + lineWidth / 2;
    const QPainterPath outline = Outline(item.shape, area);
    // Lines have no inside, so their fill is ignored.
    const bool closed = item.shape == TTemplateItem::Ellipse || item.shape == TTemplateItem::Rectangle;
    if (closed && item.fill == TTemplateItem::SolidFill) {
        painter.fillPath(outline, item.background);
    } else if (closed && item.fill != TTemplateItem::NoFill) {
        // The clip must be gone before the contour is stroked, or its outer half would be cut off.
        painter.save();
        painter.setClipPath(outline);
        painter.setPen(QPen(item.background, 0.75));
        Hatch(painter, area, item.fill);
        painter.restore();
    }
    // Flat caps end the lines exactly at the edge of the place, and mitred joins keep the corners
    // sharp.
    if (item.contour != TTemplateItem::NoContour)
        painter.strokePath(outline, QPen(item.color, lineWidth, Pens[item.contour], Qt::FlatCap, Qt::MiterJoin));
}

void DrawShape(TReportRecorder &recorder, const QRectF &place, const TTemplateItem &shape)
{
    QPicture drawing;
    QPainter painter(&drawing);
    painter.setRenderHint(QPainter::Antialiasing);
    PaintShape(painter, {QPointF(), place.size()}, shape);
    // Ending the painter completes the picture, so it must come before the recorder takes it.
    painter.end();
    recorder.Drawing(place, drawing);
    recorder.Frame(place, ReportFrame({.sides = shape.frame}));
}
