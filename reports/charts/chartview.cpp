#include "reports/charts/chartview.h"

#include <QPainter>

void TChartView::SetChart(const TChart &chart)
{
    m_chart = chart;
    update();
}

void TChartView::paintEvent(QPaintEvent *)
{
    constexpr int Margin = 10;
    QPainter painter(this);
    // White under every colour scheme, as the paper for which its colours are chosen.
    painter.fillRect(rect(), Qt::white);
    DrawChart(painter, rect().adjusted(Margin, Margin, -Margin, -Margin), m_chart);
}
