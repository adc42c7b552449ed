#pragma once

#include "sales/sale.h"

// Whether there is stock for a sale, its lines added up by article and batch.

struct TStockWarnings
{
    QString text;            // one paragraph for each shortage and each minimum that is reached
    bool forbidden = false;  // an article is short that may not be sold without stock
};
TStockWarnings CheckStock(const TSale &sale, bool typeMovesStock);
