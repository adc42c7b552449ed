#pragma once

#include "documents/docline.h"
#include "frame/ask.h"

// Freight, customs and the like of an order to a supplier, and what its goods cost with them. An expense is a client
// document without lines that points at the order. Failures raise EDatabaseError.

inline constexpr int ExpenseDescriptionSize = 100;

// The amount is without VAT, and may be negative.
TVerdict AddImportExpense(int order, const QString &description, long double amount);
TVerdict DeleteImportExpense(int expense);
TMoney ImportExpenses(int order);

struct TLandedCost
{
    int article;
    QString reference;
    QString description;
    TMoney price;
    long double landed;       // the price with its share of the expenses; these three in currency 1
    long double orderedCost;  // the article's when it was ordered: the one that an average starts from
    long double presentCost;
    TMoney cost;  // the article's next, by the company's method
};

// One for each line with a quantity, by description. Lines share the expenses by their amounts; there is nothing for an
// order whose value is 0.
std::optional<std::vector<TLandedCost>> LandedCosts(int order);
// Those above 0, all or none.
TVerdict ApplyLandedCosts(const std::vector<TLandedCost> &costs);
