/*
 * Draws one chart inside a form; the widget holds the chart itself and repaints whenever a new one
 * is set.
 */
#pragma once

#include "platform/paper/chart.h"

#include <QWidget>

// A chart in a form.
class TChartView : public QWidget
{
public:
    using QWidget::QWidget;

    void SetChart(const TChart &chart);
    const TChart &Chart() const { return m_chart; }

protected:
    void paintEvent(QPaintEvent *) override;

private:
    TChart m_chart;
};
