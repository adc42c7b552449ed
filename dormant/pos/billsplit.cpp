/*
 * Splits a total into equal rounded parts that do not fall short of it.
 */
#include "dormant/pos/billsplit.h"

#include "frame/values/rounding.h"

#include <algorithm>
#include <cmath>

TBillSplit TratarDivisaoContas(long double total, int parts, int decimals)
{
    TBillSplit split{.parts = std::max(1, parts)};
    split.partValue = VarRound(total / split.parts, decimals);
    // 10.00 in 3 parts gives 3.33, or 9.99 together, so each becomes 3.34.
    split.roundedUp = VarRound(total, decimals) > VarRound(split.parts * split.partValue, decimals);
    if (split.roundedUp)
        split.partValue = VarRound(split.partValue + std::pow(10.0L, -decimals), decimals);
    return split;
}
