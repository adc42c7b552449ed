#pragma once

#include <QColor>
#include <QDate>
#include <QRectF>
#include <QStringList>

class QPainter;

struct TChartSeries
{
    QString name;
    QList<double> values;  // one for each label, or for each day
    QColor colour = {};    // of a line; invalid: the next of the palette
};

struct TChart
{
    // Bars and pie show the first series: each value numbered, in its own colour and named in the legend. A value that
    // is not above zero has no slice.
    enum Kind { Bars, Lines, Pie };

    Kind kind = Bars;
    QString title = {};
    QStringList labels = {};
    QList<QDate> days = {};  // of lines, instead of labels: in any order, and the values of one day add up
    QList<TChartSeries> series = {};
    QString mask = "#,##0.00";
    QString emptyText = "Não há valores para mostrar.";
};

// Draws a chart into a report page or a window, with letters of 1/96 inch to the unit.
void DrawChart(QPainter &painter, const QRectF &area, const TChart &chart);
