#pragma once

#include "platform/database/memorydataset.h"

#include <QList>
#include <QPageLayout>
#include <QString>

class TReport;
class TReportBand;

// A table on A4 whose columns have fixed places, in millimetres from the left margin. A text that is too long for its
// column goes on in the next line.

struct TPlacedColumn
{
    QString field;  // empty: room for the pen
    QString caption;
    double left;
    double width;
};

// Above the captions of some columns.
struct TPlacedHeading
{
    QString text;
    double left;
    double width;
    Qt::Alignment alignment;
};

struct TPlacedTable
{
    QString title;
    QPageLayout::Orientation orientation = QPageLayout::Portrait;
    bool letterhead = true;  // logo and name of the company above the title
    bool ruled = false;
    QList<TPlacedHeading> headings = {};
    QList<TPlacedColumn> columns = {};
    QString totalField = {};  // the column under which the total stands
    QString total = {};
};

// The head of its pages: the company's logo and name, and the title across the sheet. Other reports may wear it too.
void PlaceLetterhead(TReportBand &band, const QString &title, const QString &subTitle = {});

// Fills an empty report. Values read as the fields of the rows display them.
void LayOutPlacedTable(TReport &report, const TPlacedTable &table, TDataSet &rows);
void PreviewPlacedTable(const TPlacedTable &table, TDataSet &rows);

// Rows that can be printed, or changed for the print, while the cursor of their grid stays where it is.
std::unique_ptr<TMemoryDataSet> CopyOfRows(TDataSet &rows);
