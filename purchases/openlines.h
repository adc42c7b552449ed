#pragma once

#include "purchases/supplierdoc.h"

// What may still go back, be invoiced or be owed of a stored purchase. Lists ask the same as SQL
// (documents/pendingdocs.h).
struct TOpenLine
{
    TDocLine line = {};
    long double returned = 0;
    int gatherer = 0;  // the document that charges it now

    long double Left() const;
};
std::vector<TOpenLine> OpenLines(int doc);

// The return notes of a consignment guide that are not cancelled, oldest first.
QList<int> ReturnNotesOf(int guide);
