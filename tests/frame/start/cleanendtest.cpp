/*
 * Tests how a start of the program notices that the use before it was cut off, and what the check
 * of the data then does. An orderly run goes from ConnectDatabase through CheckAfterUncleanEnd to
 * EndUse; a power cut is played by killing a child process that never reaches EndUse. CleanEnd
 * runs its tests for a local file and for a server, and two derived suites keep to one of them.
 * Damage shows in different places: a local start already fails in ConnectDatabase, while on a
 * server the connection succeeds and CheckAfterUncleanEnd returns false.
 */
#include "frame/data/appprops.h"
#include "frame/start/cleanend.h"
#include "frame/start/connection.h"
#include "platform/database/damage.h"
#include "platform/system/settings.h"
#include "tests/backup/damagedpages.h"
#include "tests/support/answers.h"
#include "tests/support/firebirdserver.h"
#include "tests/support/testdatabase.h"
#include "tests/support/workstations.h"

#include <QApplication>
#include <QProcess>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTimer>

// A workstation with a database of its own or on a server.
class CleanEnd : public testing::TestWithParam<bool>
{
protected:
    // MERCALO_DATA comes first, because the settings written below land in that folder. The main
    // connection is closed before the copy, so that nobody has the file open while it is read.
    CleanEnd()
    {
        qputenv("MERCALO_DATA", data.path().toUtf8());
        const TTestDatabase business;
        TDatabase::Main().Disconnect();
        path = server ? server->FilePath("dados.fdb") : data.filePath("dados.fdb");
        EXPECT_TRUE(QFile::copy(business.Path(), path));
        EXPECT_TRUE(SetWorkstationSetting("DBPATH", server ? server->Login("dados.fdb").database : path));
        EXPECT_TRUE(SetWorkstationSetting("DBDefaultPass", server ? server->Login().password : QString()));
    }
    ~CleanEnd() override
    {
        TDatabase::Main().Disconnect();
        qunsetenv("MERCALO_DATA");
    }

    // The program on another computer, or of this morning, which the power cut ends; and the server with it.
    void WorkUntilThePowerFails()
    {
        QProcess program;
        // Runs this same test program again with the one disabled test. The child inherits
        // MERCALO_DATA and so opens the same database.
        program.start(QCoreApplication::applicationFilePath(),
                      {"--gtest_also_run_disabled_tests", "--gtest_filter=WorkingProgram.*"});
        QByteArray said;
        // The output may come in pieces, so it is gathered. When the child ends or stays silent
        // too long, waitForReadyRead returns false and the assertion shows what was said.
        while (!said.contains("working") && program.waitForReadyRead())
            said += program.readAll();
        ASSERT_TRUE(said.contains("working")) << said.constData();
        // A killed process gets no chance to tidy up, which is what leaves the use without an end.
        // Waiting for it makes sure that it has let go of the file.
        program.kill();
        program.waitForFinished();
        if (server)
            server->Restart();
    }
    // Nothing reads it before somebody looks up a country.
    void DamageAnIndex()
    {
        ASSERT_TRUE(ConnectDatabase());
        DamageTable("LIVRO_NACION", path, '\0', TPageKind::Index, 1, PageSize - 200);
    }

    // A file of this computer is looked into before it is opened.
    bool StartFindsDamage()
    {
        // A local start asks for another location once it has found the damage, so the answer must
        // be ready before ConnectDatabase is called.
        if (server)
            return ConnectDatabase() && !CheckAfterUncleanEnd();
        answers.Expect("Indicar outra localização?", "Não");
        return !ConnectDatabase();
    }

    QTemporaryDir data;
    // Built before the constructor's body, which already needs it. Without a value the test works
    // on a local file, and the tests branch on that.
    std::optional<TFirebirdServer> server = GetParam() ? std::optional<TFirebirdServer>(std::in_place) : std::nullopt;
    QString path;
    Answers answers;
};
INSTANTIATE_TEST_SUITE_P(, CleanEnd, testing::Values(false, true),
                         [](const auto &test) { return test.param ? "Server" : "Local"; });

TEST(WorkingProgram, DISABLED_Runs)
{
    ASSERT_TRUE(ConnectDatabase());
    std::printf("working\n");
    // Standard output is buffered when it goes to a pipe, so without the flush the parent would
    // wait for the word in vain.
    std::fflush(stdout);
    for (;;)
        pause();
}

TEST_P(CleanEnd, OnlyAfterAnotherTheEngineChecksTheData)
{
    DamageAnIndex();
    // The index is already damaged here, yet the check after an orderly end returns true: it did
    // not look.
    ASSERT_TRUE(ConnectDatabase());
    EndUse();
    ASSERT_TRUE(ConnectDatabase());
    EXPECT_TRUE(CheckAfterUncleanEnd()) << "nobody waits for a check every morning";
    EndUse();

    WorkUntilThePowerFails();
    {
        // His program finds the server again by itself, and he works on.
        TDatabase colleague;
        if (server)
            colleague.Connect(server->Login("dados.fdb"));
        EXPECT_TRUE(StartFindsDamage());
        EXPECT_TRUE(!server || colleague.Alive());
    }
    EndUse();
    EXPECT_TRUE(StartFindsDamage()) << "whoever leaves without a repair has not mended anything";
}

TEST_P(CleanEnd, DamageThatWasMetIsNotForgottenOverNight)
{
    ASSERT_TRUE(ConnectDatabase());
    DamageTable("LIVRO_NACION", path, '\xFF');
    ASSERT_TRUE(ConnectDatabase());
    // This failed read is what makes the damage known. The orderly EndUse after it must not wipe
    // that out, so the next start checks although nothing was cut off.
    EXPECT_THROW(ReadValue("SELECT MAX(NAC_DESCR) FROM LIVRO_NACION"), EDatabaseError);
    EndUse();
    EXPECT_TRUE(StartFindsDamage());
}

// It is written at each start and each end, so a power cut tears it first.
TEST_P(CleanEnd, ATornIndexBesideTheMarkEndsNoStart)
{
    WorkUntilThePowerFails();
    // Connects directly and not through ConnectDatabase, so that no step of a start runs before
    // the index is torn.
    TDatabase::Main().Connect(server ? server->Login("dados.fdb") : TDatabaseLogin{path});
    DamageTable("APP_PROPS", path, 'U', TPageKind::Index, INT_MAX, PageSize - 34);
    for (int start = 1; start <= 3; ++start) {
        SCOPED_TRACE(start);
        EXPECT_TRUE(StartFindsDamage());
        EXPECT_TRUE(!server || TDatabase::Main().Alive()) << "it ends for all";
        EndUse();
    }
}

TEST_P(CleanEnd, SoundDataAreCheckedOnce)
{
    WorkUntilThePowerFails();
    ASSERT_TRUE(ConnectDatabase());
    EXPECT_TRUE(CheckAfterUncleanEnd());
    // Damage done after the successful check goes unreported below, which shows that the check is
    // not repeated.
    DamageAnIndex();
    ASSERT_TRUE(ConnectDatabase());
    EXPECT_TRUE(CheckAfterUncleanEnd());
}

// As systems print it for every program, for years, once somebody has removed a package.
TEST_P(CleanEnd, WhatTheSystemHasToSayIsNoDamage)
{
    WorkUntilThePowerFails();
    // The dynamic linker complains about a missing preload library whenever a program starts. Such
    // lines mix with the output of the engine's tools and must not be read as damage.
    qputenv("LD_PRELOAD", "/usr/lib/libremovida.so.0");
    const TDamageWatch damage;
    EXPECT_TRUE(ConnectDatabase() && CheckAfterUncleanEnd());
    qunsetenv("LD_PRELOAD");
    EXPECT_FALSE(damage.Seen());
}

class LocalCleanEnd : public CleanEnd
{
};
INSTANTIATE_TEST_SUITE_P(, LocalCleanEnd, testing::Values(false));

TEST_P(LocalCleanEnd, WhereNoMarkCanBeMadeEveryStartLooksFirst)
{
    // The link takes the place of the mark and leads into a folder that does not exist, so the
    // file cannot be created. No power cut is played here: the damage is found because a start
    // without a mark looks anyway.
    ASSERT_TRUE(QFile::link("/sem/pasta", data.filePath("abertura")));
    DamageSystemIndex(path, TSystemIndex::ByTable);
    EXPECT_TRUE(StartFindsDamage());
    EXPECT_TRUE(StartFindsDamage());
}

TEST_P(LocalCleanEnd, WhoeverDeclinedTheCheckIsNotAskedAgainWhenTheProgramHasEnded)
{
    WorkUntilThePowerFails();
    // Lengthens the file to 2.6 GB, enough for the program to ask before it checks.
    ASSERT_TRUE(QFile::resize(path, 2'600'000'000));
    answers.Expect("Demora cerca de 1 min.", "Não");
    ASSERT_TRUE(ConnectDatabase());
    // Another run of the program finds what this one has left.
    TDatabase::Main().Disconnect();
    // Only the mark and the settings move to the new folder, as a fresh process would find them.
    // The stored path is absolute, so it still leads to the lengthened database, and no second
    // answer is prepared for it.
    const QTemporaryDir later;
    for (const QString name : {"abertura", "settings.ini"})
        ASSERT_TRUE(QFile::copy(data.filePath(name), later.filePath(name)));
    qputenv("MERCALO_DATA", later.path().toUtf8());
    EXPECT_TRUE(ConnectDatabase());
}

// On some damage the engine's check goes on for ever.
TEST_P(LocalCleanEnd, WhoeverDoesNotWaitForTheCheckIsWarned)
{
    WorkUntilThePowerFails();
    const QByteArray usual = qgetenv("PATH");
    // Stands in for the engine's gfix, since its folder is put at the front of PATH. With exec the
    // sleep takes over the shell's process, so ending that process leaves nothing running.
    QFile endless(data.filePath("gfix"));
    ASSERT_TRUE(endless.open(QFile::WriteOnly));
    endless.write("#!/bin/sh\nexec sleep 100\n");
    endless.close();
    endless.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    qputenv("PATH", data.path().toUtf8() + ':' + usual);
    QTimer impatience;
    QObject::connect(&impatience, &QTimer::timeout, [&] {
        for (QWidget *window : QApplication::topLevelWidgets()) {
            auto *cancel = window->findChild<QPushButton *>("btFech");
            if (cancel && cancel->isVisible()) {
                // Stopped before the click, because the click opens a question with an event loop
                // of its own, in which the timer would press the button again.
                impatience.stop();
                cancel->click();
                return;
            }
        }
    });
    impatience.start(20);
    answers.Expect("Confirma cancelar operação?", "Sim");
    answers.Expect("Os dados não foram verificados até ao fim");
    EXPECT_TRUE(ConnectDatabase());
    qputenv("PATH", usual);
}

class SharedCleanEnd : public CleanEnd
{
};
INSTANTIATE_TEST_SUITE_P(, SharedCleanEnd, testing::Values(true));

TEST_P(SharedCleanEnd, WhatAColleagueHoldsIsCheckedLater)
{
    DamageAnIndex();
    WorkUntilThePowerFails();
    ASSERT_TRUE(ConnectDatabase());
    TDatabase colleague;
    colleague.Connect(server->Login("dados.fdb"));
    {
        // The uncommitted update keeps the table busy, so the check passes without having seen the
        // damaged index. It must remain due: once the work is committed, the same call finds the
        // damage.
        TTransaction work(colleague);
        colleague.Execute("UPDATE LIVRO_NACION SET NAC_DESCR = NAC_DESCR");
        const TDamageWatch damage;
        EXPECT_TRUE(CheckAfterUncleanEnd());
        EXPECT_FALSE(damage.Seen());
        work.Commit();
    }
    EXPECT_FALSE(CheckAfterUncleanEnd());
}

TEST_P(CleanEnd, WhatTakesLongWaitsForTheUser)
{
    WorkUntilThePowerFails();
    ASSERT_TRUE(QFile::resize(path, 2'600'000'000));
    answers.Expect("Demora cerca de 1 min.", "Não");
    ASSERT_TRUE(ConnectDatabase());
    // Declining counts as an answer, so the start goes on. Only the next power cut brings the
    // question back.
    EXPECT_TRUE(CheckAfterUncleanEnd());
    EndUse();
    ASSERT_TRUE(ConnectDatabase());
    EXPECT_TRUE(CheckAfterUncleanEnd()) << "asked once, and not at each start";
    EndUse();

    WorkUntilThePowerFails();
    answers.Expect("Demora cerca de 1 min.", "Sim");
    ASSERT_TRUE(ConnectDatabase());
    EXPECT_TRUE(CheckAfterUncleanEnd());
    EXPECT_TRUE(CheckAfterUncleanEnd()) << "without a question, once it has been answered";
}

// Runs in a process of its own, started by the next test.
TEST(LeavingWorkstation, DISABLED_Runs)
{
    ConnectWorkstation();
    const TDatabaseLogin login = TDatabase::Main().Login();
    TDatabase::Main().Disconnect();
    // The order connects and begins the use; the function it returns does the leaving. That lets
    // both workstations be ready before either of them leaves.
    ObeyOrders([&login](const QString &) {
        TDatabase::Main().Connect(login);
        BeginUse();
        return [] { return EndUse(), "saiu"; };
    });
}

TEST(CleanEnds, OfTwoWhoLeaveAtOnceOneIsTheLast)
{
    const TTestDatabase database;
    TTwoWorkstations tills(database.Path(), "LeavingWorkstation.*");
    const TDatabaseLogin login = TDatabase::Main().Login();
    // The outcome depends on timing, hence twenty rounds. The main connection is closed during the
    // race, so that one of the two really is the last, and opened again to read the mark, whose
    // prop2 must then be empty.
    for (int i = 0; i < 20; ++i) {
        TDatabase::Main().Disconnect();
        EXPECT_EQ(tills.Race("", ""), "saiu|saiu");
        TDatabase::Main().Connect(login);
        EXPECT_TRUE(GetAppProp("EmUso", AppPropOwner::Everybody).prop2.isEmpty())
            << "the next start would check the data";
    }
}
