/*
 * Checks the text form of document numbers and the currency symbol found in an amount mask.
 */
#include "frame/company/company.h"
#include "frame/company/numbering.h"

#include <gtest/gtest.h>

TEST(DocNumber, ShowsYearSeriesAndNumber)
{
    const struct
    {
        // The last six digits are the number and the rest goes before the slash, padded to three:
        // 123 gives 000/000123.
        qint64 number;
        const char *text;
    } cases[] = {{2401000123, "2401/000123"}, {9999999999, "9999/999999"}, {123, "000/000123"}, {0, "000/000000"}};
    for (const auto &c : cases)
        EXPECT_EQ(FormatDocNumber(c.number), c.text);
}

TEST(CompanyValues, SymbolIsWhatTheMaskAddsToAnAmount)
{
    EXPECT_EQ(CurrencySymbol("#,##0.00 €"), "€");
    EXPECT_EQ(CurrencySymbol("#,##0.00"), "");
    EXPECT_EQ(CurrencySymbol("'USD' #,##0.000"), "USD");
}
