#pragma once

#include "sales/lineask.h"
#include "sales/sale.h"

// How an article comes into a sale.

struct TArticleSearch
{
    QString reference;                 // what is looked for: the text, or the reference within a scale's barcode
    QString scannedCode;               // that barcode, else empty
    std::vector<TArticleKey> matches;  // one for each active batch; the user chooses unless there is exactly one
};
// The active articles whose reference of the sale's kind is this text, whatever its case. Found by an index.
TArticleSearch FindSaleArticles(const TSale &sale, const QString &typed);

struct TArticleRequest
{
    TArticleKey key;
    QString scannedCode = {};  // a scale's barcode, which gives the price or the quantity
    bool applyPrice = true;
    bool followUp = true;                      // serial numbers, recycling taxes, notes of a composition
    std::optional<long double> quantity = {};  // instead of 1
};

struct TInsertedLine
{
    int row = -1;  // the article's, or the title of its composition; -1 when nothing was added
    TVerdict refusal = {};
};
// Appends, all or nothing, the article's checked line and those that come with it. The totals follow.
TInsertedLine InsertArticleLine(TSale &sale, const TArticleRequest &request, TLineAsk &ask);
// The rate of its article or its recycling tax today, or the company's.
TLineVAT DefaultLineVAT(const TDocLine &line);
