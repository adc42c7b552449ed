#pragma once

#include <QList>
#include <QRectF>
#include <QString>

#include <functional>
#include <span>

class QWidget;
class TReport;
class TReportBand;

// A4 sheets of self-adhesive labels. Lengths are millimetres from the corner of what a printer reaches, which lies this
// far inside the paper's.
inline constexpr double UnprintedEdge = 4;

struct TLabelSheet
{
    struct TColumn
    {
        double left;
        double width;  // what may be written without leaving the label
    };

    QString name;
    int rows;
    double top;  // of the first row
    double pitch;
    QList<TColumn> columns;

    int Labels() const { return rows * int(columns.size()); }
};

// Adds the objects of one label, counted from 0, to its sheet.
using TLabelWriter = std::function<void(TReportBand &sheet, const QRectF &place, int label)>;

// Fills an empty report with so many labels, left to right and row by row. On the first sheet some are used up.
void LayOutLabels(TReport &report, const TLabelSheet &sheet, int used, int labels, const TLabelWriter &write);
// One line of the place's height, in smaller letters where it is too wide for it.
void AddFittedText(TReportBand &sheet, const QRectF &place, const QString &text, bool bold = false);

// On the current printer; a workstation without one shows the preview, which can make a file.
void PrintLabelSheets(TReport &report, QWidget *owner);
