#pragma once

#include "reports/stock/placedtable.h"

// What is in stock on paper: as it is, at its cost, with room for a count, or with the goods on consignment.

enum class TStockListing { Existing, Valued, ForCounting, WithConsigned };

inline constexpr char StockMask[] = "0.###";

// By article: what clients hold of ours on open consignment guides, less what we so hold of suppliers. Guides
// that moved no stock need no correction.
std::map<int, long double> ConsignmentBalance();

// Instead of a table: stock S by warehouse and place, each batch on its own. What lies in no batch is where the
// article's card says, like articles without batches; so the rows of an article come to its stock.
QString StockByPlace();

// Of articles with ID_ARTIGO, REFERENCIA, DESCRICAO, STOCK_EXISTENTE, ULTIMO_PRECO_CUSTO1, LDESCRICAO and ADESCRICAO.
void PrintStockListing(TStockListing listing, const QString &title, TDataSet &articles);
