/*
 * Lets the program write each kind of file that must last, has CutPower act on the data folder,
 * and checks that the file still has the size it had before. The cases run in order within one
 * folder and build on each other.
 */
#include "platform/database/createdatabase.h"
#include "platform/database/firebirdservices.h"
#include "platform/files/wholefile.h"
#include "platform/system/installation.h"
#include "platform/system/settings.h"
#include "tests/support/powercut.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

TEST(PowerCut, TakesNothingThatTheUserCountsOn)
{
    const QTemporaryDir folder;
    // The table below calls KeyFolder() while it is being filled, so the data folder is set before
    // it.
    qputenv("MERCALO_DATA", folder.path().toUtf8());
    const TDatabaseLogin business{.database = folder.filePath("mercalo.fdb")};
    const TDatabaseLogin kept{.database = folder.filePath("mercalo.fdb_Antes")};
    const struct
    {
        const char *name;
        QString file;
        std::function<void()> write;
    } cases[] = {
        {"the first start's database", business.database, [&] { CreateDatabase(business); }},
        {"a database kept before a repair", kept.database, [&] { TFirebirdServices(business).CopyTo(kept); }},
        {"a file for the tax authority", folder.filePath("saft.xml"),
         [&] { SaveWholeFile(folder.filePath("saft.xml"), "<AuditFile/>"); }},
        {"a new key", KeyFolder() + "/selo", [] { WriteKeyFile("selo", "abc"); }},
        {"the settings", folder.filePath("settings.ini"), [] { EXPECT_TRUE(SetWorkstationSetting("DBPATH", "x")); }},
    };
    // The second case copies the database that the first one created, after that has been through
    // its own power cut.
    for (const auto &c : cases) {
        c.write();
        const qint64 size = QFileInfo(c.file).size();
        EXPECT_GT(size, 0) << c.name;
        CutPower(folder.path());
        EXPECT_EQ(QFileInfo(c.file).size(), size) << c.name;
    }
    // An equal size does not prove that the content is whole, so the database is opened and a row
    // read from it.
    TDatabase database;
    database.Connect(business);
    EXPECT_EQ(database.Row("SELECT ID FROM ZOR")->first(), 1);

    SetKeyFileAside("selo");
    CutPower(folder.path());
    // Besides . and .. there is one entry, the key that was set aside just before the cut.
    EXPECT_EQ(QDir(KeyFolder() + "/anteriores").count(), 3u) << "with . and ..";
    qunsetenv("MERCALO_DATA");
}
