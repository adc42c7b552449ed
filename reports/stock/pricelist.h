#pragma once

#include "reports/stock/placedtable.h"

// The printed price list: active articles with what they cost the customer in one price list or two.

struct TPriceListChoice
{
    enum Currencies { First, Second, Both };
    enum Key { Reference, Description, Family };

    int list1 = 0;
    int list2 = 0;          // 0 = none
    bool otherVAT = false;  // with VAT where the company's prices have none, and the other way round
    Currencies currencies = Both;
    std::optional<Key> filter = {};
    QString text = {};  // with which the reference or the short description begins
    int family = 0;
    Key order = Reference;
};

// The older of two lists stands first. Prices include the recycling taxes.
std::unique_ptr<TMemoryDataSet> PriceListRows(const TPriceListChoice &choice);
TPlacedTable PriceListTable(const TPriceListChoice &choice);
