/*
 * Lets three processes issue documents at once on one Firebird server, then checks the numbers and
 * signatures they left. The parent test starts its own executable again with a filter for the
 * disabled test, which plays the workstation and gets its login through the environment.
 */
#include "frame/company/numbering.h"
#include "tests/certification/installation.h"
#include "tests/support/firebirdserver.h"

#include <QProcess>

static const char OtherDatabase[] = "ISSUING_DATABASE";
static constexpr int DocsEach = 30;

// Disabled so that a normal run skips it: without the parent's variable there is no login to
// split.
TEST(IssuingWorkstation, DISABLED_Issue)
{
    const QStringList login = qEnvironmentVariable(OtherDatabase).split('\n');
    TDatabase::Main().Connect({.database = login[0], .password = login[1]});
    SetCurrentCompanyId(1);
    for (int i = 0; i < DocsEach; ++i) {
        TTransaction transaction;
        WriteHeader(QDateTime(QDate(2026, 3, 2), QTime(9, 0)).addSecs(i), i, 1);
        transaction.Commit();
    }
}

TEST_F(InstallationTest, WorkstationsShareOneChain)
{
    TFirebirdServer server;
    // The database file itself is copied to the server, so this process lets go of it first.
    TDatabase::Main().Disconnect();
    ASSERT_TRUE(QFile::copy(database.Path(), server.FilePath("dados.fdb")));

    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(OtherDatabase, server.Login().database + "\n" + server.Login().password);
    std::array<QProcess, 3> workstations;
    for (QProcess &workstation : workstations) {
        workstation.setProcessEnvironment(environment);
        workstation.setProcessChannelMode(QProcess::MergedChannels);
        workstation.start(QCoreApplication::applicationFilePath(),
                          {"--gtest_also_run_disabled_tests", "--gtest_filter=IssuingWorkstation.DISABLED_Issue"});
    }
    for (QProcess &workstation : workstations) {
        ASSERT_TRUE(workstation.waitForFinished(120'000));
        EXPECT_EQ(workstation.exitCode(), 0) << workstation.readAll().toStdString();
    }

    TDatabase::Main().Connect(server.Login());
    // Three times 30 documents must run from 2601000001 to 2601000090; with the count right, a gap
    // could only hide behind a duplicate.
    const auto numbers = TDatabase::Main().Row("SELECT COUNT(*), MIN(NUMERO), MAX(NUMERO) FROM DOC_CAB_CLI");
    EXPECT_EQ(numbers->at(0).toInt(), 3 * DocsEach);
    EXPECT_EQ(numbers->at(1).toLongLong(), 2601000001);
    EXPECT_EQ(numbers->at(2).toLongLong(), 2601000000 + 3 * DocsEach);
    EXPECT_EQ(FirstBrokenSignature(), 0);
    TDatabase::Main().Disconnect();
}
