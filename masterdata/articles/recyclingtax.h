#pragma once

// The recycling taxes that are charged on one unit of the article, in currency 1. With VAT each is rounded by itself.
long double GetArticleRecyclingTax(int articleId, bool withVAT);
