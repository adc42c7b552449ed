#pragma once

#include "platform/paper/chart.h"

#include <QPageLayout>

class TDataSet;
class TReport;

// A chart on a sheet of its own, under the company's name and logo.
struct TChartPage
{
    QString title;
    QString subTitle = {};
    TChart chart = {};
    QPageLayout::Orientation orientation = QPageLayout::Landscape;
    double height = 0;        // of the chart; 0: all that the sheet has
    bool letterhead = false;  // the head of the price list instead of that of the listings
};

// Fills an empty report.
void LayOutChart(TReport &report, const TChartPage &page);
// In the preview window, from which it is printed or exported.
void PreviewChart(const TChartPage &page);

// Of all open rows. The current row stays.
QList<double> ColumnValues(TDataSet &rows, const QString &field);
QList<QDate> ColumnDays(TDataSet &rows, const QString &field);
// A bar or a slice for each row, named as the first field shows and as large as the second, an amount in currency 1.
TChart AmountsChart(TChart::Kind kind, TDataSet &rows, const QString &labelField, const QString &valueField);
