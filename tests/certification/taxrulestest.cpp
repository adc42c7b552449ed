/*
 * Pins down the rules for tax numbers, tax codes, series classes and exported text with tables of
 * inputs and expected results. The functions under test are called directly, without a database,
 * so each row stands alone and a new rule needs only a new row.
 */
#include "certification/taxrules.h"
#include "certification/text.h"

#include <gtest/gtest.h>

TEST(NormalizeNIF, ChecksPortugueseNumbersOnly)
{
    // The check digit comes from the first eight digits, weighted 9 down to 2. For 50144260 the
    // sum is 122, which leaves 1 when divided by 11; 11 - 1 = 10 has no single digit and becomes
    // 0. A Portuguese number that fails turns into the final consumer's 999999990, an Angolan one
    // into 999999999.
    const struct
    {
        const char *name;
        QString nif, country, result;
    } cases[] = {
        {"valid", "500000000", "", "500000000"},
        {"check digit 0 for a remainder of 1", "501442600", "PT", "501442600"},
        {"wrong check digit", "501442601", "PT", "999999990"},
        {"prefix, blanks and dots", " pt 501 442.600 ", "", "501442600"},
        {"final consumer", "999999990", "", "999999990"},
        {"right by its digits, but an example", "123456789", "", "999999990"},
        {"too short", "50144260", "", "999999990"},
        {"starts with 0", "012345679", "", "999999990"},
        {"nothing", "", "", "999999990"},
        {"company without a number", "PT", "", "999999990"},
        {"Spanish", "ESB12345674", "es", "B12345674"},
        {"Greek, by its own prefix", "EL123456783", "GR", "123456783"},
        {"Swiss, whose number starts like its prefix", "CHE123456788", "CH", "CHE123456788"},
        {"foreign without prefix stays as it is", " 12-34 ", "US", "12-34"},
        {"Angolan", "AO 5000-123456", "AO", "5000123456"},
        {"Angolan, too short", "500012345", "AO", "999999999"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(NormalizeNIF(c.nif, c.country), c.result);
    }
}

TEST(TaxRules, TaxCodes)
{
    // The rates sit on both sides of each limit: 6.99 is still RED, 7 and 13 are INT, 13.01 is
    // NOR. At rate 0 the exemption decides, and an empty one gives NA.
    const struct
    {
        long double rate;
        QString exemption;
        bool ns;
        QString code;
    } cases[] = {
        {0, "M07", false, "ISE"},  {0, "", false, "NA"},     {0, "M99", true, "NS"},   {0, "M11", false, "ISE"},
        {0, "M12", false, "OUT"},  {0, "M15", false, "OUT"}, {0, "M16", false, "ISE"}, {4, "", false, "RED"},
        {6.99L, "", false, "RED"}, {7, "", false, "INT"},    {13, "", false, "INT"},   {13.01L, "", false, "NOR"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(SaftTaxCode(c.rate, c.exemption, c.ns), c.code) << double(c.rate) << ' ' << c.exemption.toStdString();
    EXPECT_EQ(NormalizeExemptionCode(" M07 "), "M07");
    EXPECT_EQ(NormalizeExemptionCode("M7"), "M99");
    EXPECT_EQ(NormalizeExemptionCode("Mxx"), "M99");
}

TEST(TaxRules, SeriesClassesFollowTheTaxAuthority)
{
    // The kind matters only for some types: 13 is RG with kind 0 but RC with kind 2. An empty
    // result stands for a type without a series class.
    const struct
    {
        int docType, kind;
        QString classAndType;
    } cases[] = {
        {1, 0, "SI FT"}, {16, 2, "SI FS"}, {17, 0, "SI FR"}, {7, 0, "MG GT"},  {96, 0, "MG GC"},
        {5, 0, "WD OR"}, {10, 0, "WD OU"}, {13, 0, "PY RG"}, {13, 2, "PY RC"}, {89, 103, "PY RC"},
        {2, 0, ""},      {24, 0, ""},      {40, 0, ""},
    };
    for (const auto &c : cases) {
        const auto found = SeriesClass(c.docType, c.kind);
        EXPECT_EQ(found ? found->classCode + ' ' + found->typeCode : QString(), c.classAndType) << c.docType;
    }
}

TEST(Text, ForFiles)
{
    // Halves round away from zero, and a negative amount that rounds to nothing loses its sign.
    EXPECT_EQ(FormatFloatDot(1234.005L, 2), "1234.01");
    EXPECT_EQ(FormatFloatDot(-0.004L, 2), "0.00");
    EXPECT_EQ(FormatFloatDot(-12.5L, 0), "-13");

    EXPECT_EQ(FormatXMLText("  a\tb\u0081  ", 10), "ab");
    EXPECT_EQ(FormatXMLText("", 10, 2), "--");
    // The limit counts characters before escaping: seven are "Silva &", and the entity may then
    // make the result longer.
    EXPECT_EQ(FormatXMLText("Silva & Filhos", 7), "Silva &amp;");
    EXPECT_EQ(FormatXMLText("<\"d'água\">", 99), "&lt;&#34;d&#39;água&#34;&gt;");
    EXPECT_EQ(FormatXMLText("1–2™ €", 99), "1&#8211;2&#8482; €");
    EXPECT_EQ(FormatXMLText("ção €", 99, 0, true), "&#231;&#227;o &#8364;");
}
