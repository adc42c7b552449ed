#pragma once

#include "documents/docline.h"

#include <map>

// The arithmetic of documents. No amount is negated here for a credit note.

constexpr int LineDecimals = 6;

struct TDocTotals
{
    TMoney gross = {};  // before discounts, without VAT
    TMoney discount = {};
    TMoney vat = {};
    TMoney withholding = {};
    TMoney adjustment = {};  // the lines below zero with their VAT, as a positive amount
    TMoney total = {};       // after withholding

    TMoney Net() const { return gross - discount; }
    bool operator==(const TDocTotals &) const = default;
};

// Of a line or a sum of lines, in currency 1, not rounded to cents.
struct TLineSums
{
    long double gross = 0;
    long double net = 0;  // after discounts
    long double vat = 0;
    long double withholding = 0;

    TLineSums &operator+=(const TLineSums &other);
};

// The subtotals of a line from its price and quantity. Where prices include VAT, what the discounts leave of them is
// what the customer reads: whole cents. A line that sells nothing has none.
void Faz_Total(TDocLine &line, const TPricing &pricing);
// Makes it a line of text, as which it is stored.
void DropTerms(TDocLine &line);
// What the three discounts leave of 1.
long double DiscountFactor(const TDocLine &line);
// Price x quantity as the line shows it, before discounts.
TMoney GrossAmount(const TDocLine &line);
// A cost as the price of a new line: an average has decimals that nobody sees, and the supplier would count without
// them.
long double PriceFromCost(long double cost, const TPricing &pricing);
// What the line charges, with VAT where prices include it, to the cent.
long double ChargedAmount(const TDocLine &line, const TPricing &pricing);
// The price that gives this amount: the line's own, unless the amount was rounded to whole cents with VAT.
long double PriceThatGives(long double amount, long double quantity, long double price);
TLineSums LineSums(const TDocLine &line, const TPricing &pricing);
long double TotalQuantity(const TDocLines &lines);

// The lines that count, added up by what keyOf(line) answers.
template <class KeyOf>
auto SumLines(const TDocLines &lines, KeyOf keyOf)
{
    std::map<std::decay_t<std::invoke_result_t<KeyOf, const TDocLine &>>, TLineSums> sums;
    for (const TDocLine &line : lines.rows) {
        if (line.Counts())
            sums[keyOf(line)] += LineSums(line, lines.pricing);
    }
    return sums;
}
// Rates that agree to two decimals are one.
long double RateOf(const TDocLine &line);

// A row of the VAT table, in currency 1 and rounded.
struct TVATGroup
{
    TLineVAT kind;
    long double net = 0;
    long double vat = 0;
};
// By rate, region and exemption, in that order. The totals round once for each rate; where a rate has several rows the
// largest takes the odd cent, so that the table adds up to them.
std::vector<TVATGroup> VATGroups(const TDocLines &lines);

// Of a sale. With prices that include VAT, MakeVATAddUp comes first.
TDocTotals SaleTotals(const TDocLines &lines, const TMoney &exemptDiscounts = {});
// With VAT in the prices the total is the sum of what the lines charge. Where net amount and VAT of a rate would both
// round up, or both down, lines of that rate give way by a millionth.
void MakeVATAddUp(TDocLines &lines);
// Of a purchase. It may hold lines of several documents, which add up only there: where net amount and VAT of a rate
// would both round up, the net amount gives way (RoundedPurchaseBase).
TDocTotals PurchaseTotals(const TDocLines &lines);
