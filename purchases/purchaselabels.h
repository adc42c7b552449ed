#pragma once

#include "documents/docline.h"
#include "printing/settings/preferences.h"

// Shelf labels for the goods that have come in.

struct TLabelOptions
{
    int priceList = 0;
    TReferenceKind reference = TReferenceKind::Internal;
    bool withVAT = true;
};

// Adds to the user's queue of standard labels one row for each line with whole units of an article, all or none.
// Answers how many rows.
int QueueLabels(const TDocLines &lines, const TLabelOptions &options);
