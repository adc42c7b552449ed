#pragma once

#include "printing/template/template.h"

class QPainter;

// A template as the designer shows it, drawn by the routines that print it. Fields show their description, the
// company's items its data. Rectangles are millimetres; the painter's unit is 1/96 inch (Mm converts).

// The sheet; of tickets and PVC cards a strip that holds their zones.
QSizeF DesignSheet(const TTemplate &shown);
// Where a zone lies on that sheet: one under the other, the page footer at the bottom.
QRectF ZoneRect(const TTemplate &shown, TZone zone);
// What an item covers, from the corner of its zone: its box, unless it sizes itself or snaps to a ticket's grid.
QRectF ItemRect(const TTemplate &shown, const TTemplateItem &item);

// The frames and grounds of the sheet and its zones, and the active items. The painter's origin is the sheet's corner.
void PaintDesign(QPainter &painter, const TTemplate &shown);
// One item, active or not. The painter's origin is the corner of its zone.
void PaintItem(QPainter &painter, const TTemplate &shown, const TTemplateItem &item);
