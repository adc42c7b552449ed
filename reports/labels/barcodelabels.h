#pragma once

#include "documents/docline.h"
#include "reports/labels/labelsheet.h"

// Shelf labels: price, description and the reference in Code 39.

struct TBarcodeLabel
{
    QString reference;
    QString description = {};
    TMoney price = {};
    int copies = 1;
};

// That of 24 labels, then that of 40.
std::span<const TLabelSheet, 2> BarcodeSheets();

// Why no scanner would read this reference from a label of the sheet; empty when it would.
QString ReferenceObstacle(const QString &reference, const TLabelSheet &sheet);

// From a row of the first sheet on, counted from 0. A reference with an obstacle is written without bars.
void LayOutBarcodeLabels(TReport &report, const TLabelSheet &sheet, int firstRow, const QList<TBarcodeLabel> &labels);
