#pragma once

#include "platform/paper/reportlayout.h"
#include "printing/template/template.h"

// A shape item with its fill and contour.
void DrawShape(TReportRecorder &recorder, const QRectF &place, const TTemplateItem &shape);
