#pragma once

#include "platform/paper/reportlayout.h"
#include "printing/render/templatevalues.h"

// A ticket as a receipt printer makes it: rows of characters of one width, and pictures between them.

struct TTicketRow
{
    struct TSpan
    {
        int column;
        QString text;
        bool bold;
    };

    QList<TSpan> spans = {};  // from left to right, apart from each other
    QImage picture = {};      // a row with a picture has no text
    QSizeF pictureSize = {};  // millimetres
    Qt::Alignment pictureAlignment = {};

    // Millimetres.
    double Height() const { return picture.isNull() ? TicketRowHeight : pictureSize.height(); }
};

struct TTicket
{
    int columns = 0;
    QList<TTicketRow> rows = {};
};

// How many characters fit between the margins.
int TicketColumns(const TTemplate &printed);
// The cells of a text item when its value has that many characters: column, row, width and a height of 1.
QRect TicketCells(const TTemplate &printed, const TTemplateItem &item, int length);
// The rows of one item by itself.
QList<TTicketRow> TicketItemRows(const TTemplate &printed, const TTemplateItem &item, const TItemValue &value);

// One copy, from its first pass to its last.
TTicket ComposeTicket(const TTemplate &printed, TTemplateValues &values, int copyIndex);

// As the row looks on the roll, with its corner at the origin.
void DrawTicketRow(TReportRecorder &recorder, const TTicketRow &row, int columns);
