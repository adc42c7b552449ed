/*
 * Checks over a table of cases how TratarDivisaoContas splits a total at two decimals.
 */
#include "dormant/pos/billsplit.h"

#include <gtest/gtest.h>

TEST(BillSplit, PartsAlwaysCoverTheTotal)
{
    const struct
    {
        const char *name;
        double total;
        int parts;
        int expectedParts;
        double part;
        // 100 / 3 rounds to 33.33, or 99.99 in all, so it goes up to 33.34; 66.67 three times
        // already makes 200.01.
        bool roundedUp;
    } cases[] = {
        {"thirds would leave a cent", 100, 3, 3, 33.34, true},
        {"quarters fit", 100, 4, 4, 25, false},
        {"plain rounding covers it already", 200, 3, 3, 66.67, false},
        {"no parts are one", 12.5, 0, 1, 12.5, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const TBillSplit split = TratarDivisaoContas(c.total, c.parts, 2);
        EXPECT_EQ(split.parts, c.expectedParts);
        EXPECT_DOUBLE_EQ(split.partValue, c.part);
        EXPECT_EQ(split.roundedUp, c.roundedUp);
    }
}
