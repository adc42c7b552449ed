#pragma once

#include "platform/paper/reportpages.h"

#include <QAbstractScrollArea>
#include <QCache>

#include <memory>

// The sheets of a report one below the other, as on a desk: scrolled, enlarged and searched. Also shows them small,
// as an overview in which a click chooses a page.
class TPreviewPages : public QAbstractScrollArea
{
    Q_OBJECT

public:
    enum class Fit { None, Width, Page };

    explicit TPreviewPages(QWidget *parent = nullptr);

    // The place on the paper is kept when the pages are made again.
    void SetPages(std::shared_ptr<const TReportPages> pages);
    const TReportPages *Pages() const { return m_pages.get(); }
    void SetOverview();

    // Counted from 1: the page that fills most of the view.
    int CurrentPage() const { return m_current; }
    void GoToPage(int page);
    // Down or up by a view; at the end of a page to the next.
    void PageDown(int direction);

    double Zoom() const { return m_zoom; }
    Fit GetFit() const { return m_fit; }
    void SetZoom(double zoom);
    void SetFit(Fit fit);
    void StepZoom(int steps);

    // Marks every occurrence and shows the first one from the current page on. Answers their number.
    int Search(const QString &text);
    void NextMatch(int direction);
    int CurrentMatch() const { return m_match; }  // from 1, 0 = none

    // The texts inside the marked area, in rows.
    QString SelectedText() const;
    void SelectPage();

Q_SIGNALS:
    void CurrentPageChanged(int page);
    void ZoomChanged();
    void PageClicked(int page);

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    QSizeF SheetSize() const;
    double RowHeight() const;
    // The sheet on the viewport.
    QRectF SheetRect(int page) const;
    QPointF ToPaper(const QPointF &position, int page) const;
    void Arrange();
    void ChangeZoom(double zoom, const QPointF &keep);
    void UpdateCurrent();
    void ShowMatch();
    void Copy();
    void PaintSheet(QPainter &painter, int page);

    std::shared_ptr<const TReportPages> m_pages;
    QCache<int, QPixmap> m_drawn;
    std::vector<TReportPages::TMatch> m_matches;
    int m_match = 0;
    double m_zoom = 1;
    Fit m_fit = Fit::Width;
    int m_current = 1;
    bool m_overview = false;
    QPoint m_dragged;
    int m_selectionPage = 0;
    QPointF m_selectionStart;
    QRectF m_selection;  // on the paper
};
