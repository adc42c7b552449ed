#pragma once

#include "frame/ask.h"

#include <vector>

class TDatabase;

// A restore takes the numbering back with the documents. These keep the lost numbers from being issued a second time.

// By its code: a series that was made after the backup has no key in the restored data.
struct TSeriesInUse
{
    int company = 0;
    QString code;
    QString description;
    int kind = 0;
};

struct TLoss
{
    bool known = false;  // false where the documents of before the restore could not be read
    int docs = 0;
    // Those of the lost documents, and those that an earlier restore may have closed.
    std::vector<TSeriesInUse> series = {};
};
// Of the client documents that the present data have and the copy has not.
TLoss LossByRestoring(TDatabase &present, TDatabase &copy);

// In the restored business database, after a question. Where the loss is not known, it concerns every series in use.
// True when series were made inactive.
bool OfferToCloseSeries(const TLoss &loss, TAsk &ask);
// The same in a repaired one that has lost client documents, of which any may have been the last of its series.
void OfferToCloseSeriesAfterRepair(TAsk &ask);
