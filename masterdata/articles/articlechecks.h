#pragma once

#include "frame/ask.h"
#include "masterdata/articles/article.h"

// Completes what was entered, keeps its numbers within their limits and judges it. A refusal names a control of the
// card.
TVerdict CheckArticle(TArticle &article, TAsk &ask);

// The card locks the description of an article that was sold; the first sale may come while the card is open.
TVerdict CheckDescriptionChange(const TArticle &article, const TArticle &loaded);

// Why the article, as it is stored, cannot become a composite of the kind that it has in the value.
TVerdict CheckCompositeChange(const TArticle &article);
