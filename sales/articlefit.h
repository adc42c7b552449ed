#pragma once

#include "sales/sale.h"

// Brings the line's description and percentages within what its article's card allows.
void FitToArticle(const TSale &sale, TDocLine &line);

// The same for what a user has typed over the line as it was before. A description is put behind the article's.
// Refuses a line that had to change, so that he sees it before it can be issued; as it is left, it passes.
TVerdict FitTypedLine(const TSale &sale, TDocLine &line, const TDocLine &before);

inline constexpr int LongestLineDescription = 250;
