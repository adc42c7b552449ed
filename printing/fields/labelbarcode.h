#pragma once

#include "platform/paper/barcode.h"

// The code in which a label shows a text.
TBarcode BarcodeKindOf(const QString &text);
// Why a label of so many millimetres cannot show the text as a barcode that common scanners read; empty when it can.
QString BarcodeObstacle(const QString &text, TBarcode kind, double width);
