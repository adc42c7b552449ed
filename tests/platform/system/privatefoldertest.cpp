/*
 * Checks that the program's own folders are closed to other accounts and that links prepared in
 * their place do not lead it to delete somebody's files. The link test starts this same test
 * binary again as a child, with temporary, runtime and cache folders of its own, and the child
 * creates a database. The parent then judges by what is left on disk.
 */
#include "platform/database/database.h"
#include "platform/system/installation.h"
#include "platform/system/privatefolder.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

#include <unistd.h>

static const QFile::Permissions Others = QFile::ReadGroup | QFile::ExeGroup | QFile::ReadOther | QFile::ExeOther;

// An ordinary run skips it. APreparedLinkDeletesNothing runs it in a child process, where the
// environment can differ from that of the other tests.
TEST(StartingProgram, DISABLED_UsesTheEngine)
{
    const QTemporaryDir folder;
    TDatabase database;
    database.Create({.database = folder.filePath("a.fdb")});
}

TEST(PrivateFolder, APreparedLinkDeletesNothing)
{
    const QTemporaryDir place;
    const QDir root(place.path());
    // Named like the folder of a process that cannot be running.
    const QString dead = "99999999";
    root.mkpath("dados/" + dead);
    root.mkpath("tmp");
    root.mkpath("run");
    const QString name = "mercalo-" + QSysInfo::machineHostName();
    root.mkpath("cache/" + name + '/' + dead);
    // All three links lead to dados. Two stand where a folder of the program would be, and the
    // third looks like the leftover of process 99999998. Clearing up through one of them would
    // remove dados/99999999.
    ASSERT_TRUE(QFile::link(root.filePath("dados"), root.filePath("tmp/mercalo-" + QString::number(getuid()))));
    ASSERT_TRUE(QFile::link(root.filePath("dados"), root.filePath("run/" + name)));
    ASSERT_TRUE(QFile::link(root.filePath("dados"), root.filePath("cache/" + name + "/99999998")));

    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("TMPDIR", root.filePath("tmp"));
    environment.insert("XDG_RUNTIME_DIR", root.filePath("run"));
    environment.insert("XDG_CACHE_HOME", root.filePath("cache"));
    environment.remove("FIREBIRD_LOCK");
    QProcess program;
    program.setProcessEnvironment(environment);
    program.start(QCoreApplication::applicationFilePath(),
                  {"--gtest_also_run_disabled_tests", "--gtest_filter=StartingProgram.*"});
    ASSERT_TRUE(program.waitForFinished(120'000));
    EXPECT_EQ(program.exitCode(), 0) << program.readAllStandardOutput().toStdString();

    // The entry behind the links survives, while the real leftover of the same name in the cache
    // is gone, which proves that the child did clear up.
    EXPECT_EQ(QDir(root.filePath("dados")).entryList(QDir::AllEntries | QDir::NoDotAndDotDot), QStringList(dead));
    EXPECT_FALSE(root.exists("cache/" + name + '/' + dead));
    EXPECT_FALSE(QFile::permissions(root.filePath("cache/" + name)) & Others);
}

TEST(PrivateFolder, OneOfAnotherAccountIsRefused)
{
    const QTemporaryDir place;
    // Only the administrator can give a folder away; for all others the root folder is another's.
    const bool givenAway = chown(QFile::encodeName(place.path()).constData(), geteuid() + 1, getegid()) == 0;
    // An administrator whose chown failed cannot use "/" instead, because that folder is his own.
    if (!givenAway && geteuid() == 0)
        GTEST_SKIP() << "There is no other account.";
    EXPECT_FALSE(MakePrivateFolder(givenAway ? place.path() : "/"));
}

TEST(PrivateFolder, TheDataFolderIsOne)
{
    const QTemporaryDir place;
    QDir(place.path()).mkdir("antiga");
    // This folder starts out open to others, so the loop covers both a path that has to be created
    // with its parent and an existing folder that has to be closed.
    QFile::setPermissions(place.filePath("antiga"), QFile::permissions(place.path()) | Others);
    for (const char *name : {"nova/mercalo", "antiga"}) {
        qputenv("MERCALO_DATA", place.filePath(name).toUtf8());
        EXPECT_TRUE(QFileInfo(DataFolder()).isDir());
        EXPECT_FALSE(QFile::permissions(DataFolder()) & Others) << name;
    }
    qunsetenv("MERCALO_DATA");
}
