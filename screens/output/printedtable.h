#pragma once

#include "printing/preview/grlexport.h"

#include <QPageLayout>
#include <QStringList>

class TDataSet;
class TReport;
class TReportBand;

// A table on paper under the company's name and logo: a statement, an analysis, a payment. Columns are as wide as what
// they hold; where the sheet is too narrow, texts break into lines and numbers stay whole.

struct TPrintedColumn
{
    QString caption;
    bool isNumber = false;  // stands right
};

struct TPrintedFact
{
    QString caption;
    QString text;  // may have several lines
};

struct TPrintedTable
{
    QString title;
    QString subTitle = {};
    QPageLayout::Orientation orientation = QPageLayout::Landscape;
    QSizeF logoRoom = {76, 76};
    QList<TPrintedFact> leftFacts = {};  // these two stand above the table, on the first page
    QList<TPrintedFact> rightFacts = {};
    QList<TPrintedColumn> columns = {};
    QList<QStringList> rows = {};
    QList<TPrintedFact> summary = {};  // amounts below it
    QString footer = {};               // instead of date and time
};

// Takes the columns and rows from the visible fields of open rows, as a grid shows them. The current row stays.
void FillTable(TPrintedTable &table, TDataSet &rows);

// The head and the foot of its pages, for reports that have something else between them.
void PlacePageHeader(TReportBand &band, const TPrintedTable &table);
void PlacePageFooter(TReportBand &band, const QString &text = {});

// Fills an empty report.
void LayOutTable(TReport &report, const TPrintedTable &table);
void PreviewTable(const TPrintedTable &table, const TExportOptions &exports = {});
