#pragma once

#include "documents/docline.h"
#include "frame/data/rows.h"
#include "printing/settings/preferences.h"

// How articles join the user's queue of standard labels, AUX_BARRAS: one by one, or as the goods that have come in.

inline constexpr int LabelDescriptionSize = 30;

struct TLabelOptions
{
    int priceList = 0;
    TReferenceKind reference = TReferenceKind::Internal;
    bool withVAT = true;
};

// Adds a row with the price that the article has now, and answers its columns; nothing when the list has no price for
// it. The origin is "MN" for the label dialog and "EF" for a purchase.
std::optional<TParams> QueueLabel(int article, int quantity, const TLabelOptions &options, const QString &origin);

// Adds one row for each line with whole units of an article, all or none.
// Answers how many rows.
int QueueLabels(const TDocLines &lines, const TLabelOptions &options);
