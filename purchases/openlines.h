#pragma once

#include "purchases/supplierdoc.h"

// What may still go back, be invoiced or be owed of a stored purchase. Lists ask the same as SQL
// (documents/pendingdocs.h).
struct TOpenLine
{
    TDocLine line = {};
    long double returned = 0;
    long double credited = 0;  // of what went back: an invoice charges it all the same
    int gatherer = 0;          // the document that charges it now

    // What may still go back.
    long double Left() const;
    // What an invoice would charge.
    long double ToInvoice() const;
};
std::vector<TOpenLine> OpenLines(int doc);

// The return notes of a consignment guide that are not cancelled, oldest first.
QList<int> ReturnNotesOf(int guide);
