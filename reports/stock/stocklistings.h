#pragma once

#include "reports/stock/placedtable.h"

// What is in stock on paper: as it is, at its cost, with room for a count, or with the goods on consignment.

enum class TStockListing { Existing, Valued, ForCounting, WithConsigned };

inline constexpr char StockMask[] = "0.###";

// By article: what clients hold of ours on open consignment guides, less what we so hold of suppliers. Guides
// that moved no stock need no correction.
std::map<int, long double> ConsignedQuantities();

// Of articles with ID_ARTIGO, REFERENCIA, DESCRICAO, STOCK_EXISTENTE, ULTIMO_PRECO_CUSTO1, LDESCRICAO and ADESCRICAO.
void PrintStockListing(TStockListing listing, const QString &title, TDataSet &articles);
