/*
 * Checks that access to personal data is logged under the user's name, and that the separate data
 * protection program is found and started with the right arguments. The program is replaced by a
 * shell script that writes down what it was given.
 */
#include "frame/data/dataprotection.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "platform/system/settings.h"
#include "tests/support/answers.h"
#include "tests/support/testdatabase.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>

#include <gtest/gtest.h>

struct DataProtectionTest : testing::Test
{
    DataProtectionTest()
    {
        SetCurrentCompanyId(1);
        SetCurrentUser(1);
    }
    ~DataProtectionTest() override { SetCurrentUser(0); }

    TTestDatabase database;
    Answers answers;
};

TEST_F(DataProtectionTest, AccessIsLoggedUnderTheUsersName)
{
    // The apostrophe would end an SQL string early if the name were not passed or quoted properly.
    EXPECT_TRUE(LogDataProtection({.description = "Registos exportados", .entityId = 7, .entityName = "D'Ávila"}));
    EXPECT_EQ(GetFldVal("LOG_DATAPROT", "LDP_ENT_ID = 7", "LDP_ENT_NAME"), "D'Ávila");
    EXPECT_EQ(GetFldVal("LOG_DATAPROT", "LDP_ENT_ID = 7", "LDP_USER"), "Supervisor");
    // The text is too long to store, and the call must report that by returning false, not by
    // throwing.
    EXPECT_FALSE(LogDataProtection({.description = QString(5000, 'x')})) << "a failure is told to the caller alone";
}

TEST_F(DataProtectionTest, ProgramIsStartedWithItsArguments)
{
    QTemporaryDir folder;
    const QByteArray before = qgetenv("MERCALO_DATA");
    qputenv("MERCALO_DATA", folder.path().toLocal8Bit());

    // The folder is still empty, so there is no program to start.
    answers.Expect("não foi encontrada neste computador");
    RunDataProtectionApp("1");

    const QString program = folder.filePath("ZorRGPD");
    const QString heard = folder.filePath("heard");
    QFile script(program);
    ASSERT_TRUE(script.open(QIODevice::WriteOnly));
    // Writes to another name and then renames, so the file the test waits for is complete as soon
    // as it exists.
    script.write("#!/bin/sh\nprintf '%s|' \"$@\" > '" + heard.toLocal8Bit() + ".new'; mv '" + heard.toLocal8Bit()
                 + ".new' '" + heard.toLocal8Bit() + "'\n");
    script.close();
    script.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    ASSERT_TRUE(SetWorkstationSetting("ZorRGPD/ProgramPath", folder.path()));
    RunDataProtectionApp("1; echo");
    ASSERT_TRUE(QTest::qWaitFor([&] { return QFile::exists(heard); }));
    QFile result(heard);
    ASSERT_TRUE(result.open(QIODevice::ReadOnly));
    // The semicolon and the space arrive inside one argument, which shows that no shell splits the
    // text.
    EXPECT_TRUE(result.readAll().endsWith("|1; echo|1|1|"));
    qputenv("MERCALO_DATA", before);
}
