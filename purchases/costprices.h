#pragma once

#include "documents/docline.h"

// What an article costs after goods have come in.

// EMPRESA.TIPO_PRECO_CUSTO. Any other number leaves costs alone.
enum class TCostMethod : int { Last = 0, Mean = 1, Weighted = 2 };
TCostMethod CompanyCostMethod();

// The price is the unit's, without VAT and after the discount; stock and cost are those before the goods came.
long double CostAfter(TCostMethod method, long double stock, long double cost, long double quantity, long double price);

// On the line L of a purchase: whether goods have come in at its price. A guide may have brought them before.
QString GivesCost();

// Goods of one article that a purchase has brought; the price is as above.
struct TArrival
{
    long double quantity = 0;
    long double price = 0;
    bool operator==(const TArrival &other) const;
};

// What an article's cost and stock were before a purchase changed its cost.
struct TCostChange
{
    int doc = 0;
    int order = 0;
    long double cost = 0;
    long double stock = 0;
    std::vector<TArrival> arrivals = {};  // by that purchase
};
// In the order in which they came, from this place on.
std::vector<TCostChange> CostChanges(int article, int after = 0);
long double CostAfter(TCostMethod method, const TCostChange &change);
bool SameCost(long double one, long double other);

// These serve the work of a posting that has locked the articles. What a document's former lines did to a cost is
// undone, also through later purchases, unless composing or the user has set that cost since.

// After the document's lines are written and its former ones taken out of the stock, before these go in. An article
// whose lines are as they were keeps its cost: it has them in it already.
void UpdateCostPrices(int docCode, const TDocLines &lines, const TDocLines &former);
// Of a document that no longer brings any goods.
void TakeBackCostPrices(int docCode, const TDocLines &former);
