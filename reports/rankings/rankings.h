#pragma once

#include "frame/data/rows.h"
#include "frame/values/period.h"

// Who and what comes first in a period of the current company, the largest first.

inline constexpr int RankedParties = 30;

struct TRanking
{
    QString sql;
    TParams params;
};

// LEGENDA, VALOR and T2 of thirty tax numbers, with VAT. The final consumer is not a client.
TRanking BestClients(const TPeriod &period);

struct TSupplierRankingFilter
{
    bool withVAT = false;
    QString supplierType = {};
    long double least = 0;  // of the value; 0 is no bound
    long double most = 0;
};
// NUMERO, LEGENDA, TIPO, VALOR and T2 of thirty suppliers.
TRanking BestSuppliers(const TPeriod &period, const TSupplierRankingFilter &filter = {});

// DESCRICAO and VALOR, the profit, of ten active articles that keep stock. Those of one short description are one.
TRanking MostProfitableArticles(const TPeriod &period);
// REFERENCIA, DESCRICAO, QTD, UNIDADE and VALOR, without VAT, of all articles that were sold or came back.
TRanking ArticlesSold(const TPeriod &period, bool byQuantity);
