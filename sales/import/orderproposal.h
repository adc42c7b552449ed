#pragma once

#include "sales/lineask.h"
#include "sales/sale.h"

// What has to be ordered from a supplier: of each of his articles, what its stock lacks to its maximum (to its minimum
// where it has none) once the open orders of clients have left and those to suppliers have come.

// A SELECT of the articles that lack some, with ID_ARTIGO and the quantity QT2ENC among its columns. The order that is
// being written counts as it stands.
QString MissingArticlesSQL(const TClientDoc &order);

struct TProposedLine
{
    int article = 0;
    long double quantity = 0;
};
// Those before a refusal stay in the order.
TVerdict AddProposedLines(TSale &order, const std::vector<TProposedLine> &lines, TLineAsk &ask);
