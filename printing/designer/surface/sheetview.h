#pragma once

#include "printing/template/template.h"

#include <QAbstractScrollArea>

// Shows the sheet of a template with a ruler above it and the names of its zones beside it. It scrolls and zooms, and
// knows nothing of editing.
class TSheetView : public QAbstractScrollArea
{
    Q_OBJECT

public:
    explicit TSheetView(QWidget *parent = nullptr);

    // Nothing: the empty text stands in its place.
    void ShowTemplate(const std::optional<TTemplate> &shown, TZone currentZone = TZone::Page);
    void SetEmptyText(const QString &text) { m_emptyText = text; }

    // Fields show these values, by their ids, instead of their names.
    void ShowSamples(const QHash<int, QString> &samples);

    // 1 is the size of the paper.
    double Zoom() const { return m_zoom; }
    void ZoomIn() { ZoomBy(1, viewport()->rect().center()); }
    void ZoomOut() { ZoomBy(-1, viewport()->rect().center()); }
    // The sheet takes the width of the view, until the user zooms.
    void FitWidth();
    void EnsureVisible(const QRectF &onSheet);

    // Between millimetres on the sheet and pixels of the viewport.
    QPointF ToView(const QPointF &onSheet) const { return Origin() + onSheet * Scale(); }
    QRectF ToView(const QRectF &onSheet) const { return {ToView(onSheet.topLeft()), onSheet.size() * Scale()}; }
    QPointF ToSheet(const QPointF &inView) const { return (inView - Origin()) / Scale(); }
    // What an item of the shown template covers on the sheet.
    QRectF SheetRect(int item) const { return m_itemRects.at(item); }

Q_SIGNALS:
    void ZoomChanged();

protected:
    const TTemplate *Shown() const { return m_shown ? &*m_shown : nullptr; }
    // Pixels to a millimetre.
    double Scale() const { return Mm(m_zoom); }
    // Over the sheet, under the ruler.
    virtual void PaintOver(QPainter &) {}

    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;

private:
    QPointF Origin() const;
    void ZoomBy(int steps, const QPointF &fixed);
    void Arrange();
    void RenderSheet();
    void PaintZoneEdges(QPainter &painter) const;
    void PaintZoneNames(QPainter &painter) const;
    void PaintRuler(QPainter &painter) const;

    std::optional<TTemplate> m_shown;
    TZone m_zone = TZone::Page;
    QSizeF m_sheet;
    QList<QRectF> m_itemRects;
    QHash<int, QString> m_samples;
    QString m_emptyText;
    double m_zoom = 1;
    bool m_fits = true;
    QPixmap m_rendered;  // the viewport with the sheet in it; null when it has to be drawn again
};
