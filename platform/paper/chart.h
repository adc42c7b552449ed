#pragma once

#include <QRectF>
#include <QStringList>

class QPainter;

struct TChartSeries
{
    QString name;
    QList<double> values;  // one for each label
};

struct TChart
{
    enum Kind { Bars, Lines, Pie };  // a pie shows the first series

    Kind kind = Bars;
    QString title = {};
    QStringList labels;
    QList<TChartSeries> series;
};

// Draws a chart into a report page or a window.
void DrawChart(QPainter &painter, const QRectF &area, const TChart &chart);
