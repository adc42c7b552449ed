/*
 * Converts a database of version 124, adds an invoice and a settlement, and lets xmllint judge the
 * full March file by the official schema.
 */
#include "taxfiles/saft/saftfile.h"
#include "tests/backup/upgrade/oldestdata.h"
#include "tests/taxfiles/official.h"

using ConvertedSaft = OldestDataTest;

TEST_F(ConvertedSaft, TheAuthoritysSchemaAcceptsIt)
{
    const QString schema = "saft/SAFTPT1.04_01-xsd10.xsd";
    SKIP_WITHOUT_OFFICIAL(schema);
    BecomeVersion(124);
    ASSERT_EQ(Text(Convert().failures), "");
    // Puts documents made after the conversion in the file too.
    Settle({{Issue(ClientType::Invoice, garage, {{hammer}})}, {invoice}});

    const QString file = dataFolder.filePath("saft.xml");
    ASSERT_TRUE(WriteSaftFile({TSaftMode::Full, MonthPeriod(2026, 3), ServerNow()}, file));
    EXPECT_EQ(Complaints("xmllint", {"--noout", "--schema", OfficialFile(schema), file}), "");
}
