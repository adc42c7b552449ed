#pragma once

#include "printing/template/template.h"

// The fixed page layout that documents had before there were templates. CONF_DOC holds, for each company and type of
// document, where its elements stand. Lengths are whole millimetres, counted from the corner of the element's band.

struct TLayoutElement
{
    int zone;  // 0 header and footer, 1 data and headings, 2 line, 3 summary, 4 frames, 5 the bands themselves
    int code;
    QString description;
    bool visible;
    QRect box;
    QRect usualBox;
};
using TOlderLayout = QList<TLayoutElement>;

// Of the current company, by zone and code. A type without stored elements has the usual ones.
TOlderLayout ReadOlderLayout(int docType);
// Stores exactly these elements for the type.
void WriteOlderLayout(int docType, const TOlderLayout &layout);

// The page that the layout gives, with the company's data and a sample line.
TTemplate OlderLayoutTemplate(const TOlderLayout &layout, int docType);
