/*
 * Checks that a backup can be restored into a confined copy without using the temporary folder,
 * that lack of room is reported as such, and that a backup which calls an external library is
 * refused. The fixture makes a small database and its backup in a folder of its own. Each test
 * opens a TConfinedCopy on a backup and, where that succeeds, connects through the copy's Login.
 */
#include "platform/database/confinedcopy.h"
#include "platform/database/firebirdclient.h"

#include <QProcess>
#include <QTemporaryDir>

#include <csignal>

#include <sys/resource.h>

class ConfinedCopy : public testing::Test
{
protected:
    ConfinedCopy()
    {
        qputenv("MERCALO_DATA", folder.path().toUtf8());
        const TDatabaseLogin login{folder.filePath("dados.fdb")};
        TDatabase database;
        database.Create(login);
        database.Execute("CREATE TABLE T (NOME VARCHAR(20) CHARACTER SET WIN1252)");
        // Larger than the file of 1 MB that the engine needs for its locks.
        for (int i = 0; i < 30; ++i)
            database.Execute("CREATE TABLE T" + QString::number(i) + " (ID INTEGER)");
        database.Disconnect();
        // The backup is taken after the disconnect, when the tables are committed and the file is
        // no longer held by this connection.
        TFirebirdServices(login).Backup(backup);
    }
    ~ConfinedCopy() override
    {
        qputenv("TMPDIR", usual);
        qunsetenv("MERCALO_DATA");
    }

    // COUNT gives a row even for an empty table, so a missing table shows itself as an exception
    // and not as false.
    static bool HasTable(const TConfinedCopy &copy)
    {
        TDatabase database;
        database.Connect(copy.Login());
        return database.Row("SELECT COUNT(*) FROM T").has_value();
    }

    QTemporaryDir folder;
    const QString backup = folder.filePath("boa.fbk");
    const QByteArray usual = qgetenv("TMPDIR");
};

TEST_F(ConfinedCopy, NeedsNoRoomInTheTemporaryFolder)
{
    const QStringList before = QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden);
    // A disk without a free byte.
    qputenv("TMPDIR", "/proc");
    // The copy is a temporary and is gone at the end of this statement, so the listing below also
    // shows that it left nothing in the folder.
    EXPECT_TRUE(HasTable(TConfinedCopy(TConfinedCopy::Structure, backup)));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden), before);
}

TEST_F(ConfinedCopy, TellsAFullDiskFromABadFile)
{
    rlimit usually;
    getrlimit(RLIMIT_FSIZE, &usually);
    // Two places to run out of room: 500,000 bytes are too few for the engine's 1 MB lock file,
    // while 1,100,000 let that through and stop the larger database.
    for (const rlim_t room : {500'000, 1'100'000}) {
        const rlimit little{.rlim_cur = room, .rlim_max = usually.rlim_max};
        // By default SIGXFSZ ends the process. Ignored, it lets the write fail with an error that
        // can be reported. Only the soft limit is lowered, so it can be raised again afterwards.
        const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &little);
        try {
            const TConfinedCopy copy(TConfinedCopy::Structure, backup);
            ADD_FAILURE() << "there was room";
        } catch (const EDatabaseError &error) {
            EXPECT_EQ(error.GetKind(), EDatabaseError::DiskFull) << error.what() << qPrintable(error.Detail());
        }
        setrlimit(RLIMIT_FSIZE, &usually);
        std::signal(SIGXFSZ, oldHandler);
    }
}

// The computed index calls F from ib_udf for each row, so restoring everything, with one row in
// the table, needs the library. The copy must fail instead of loading it.
TEST_F(ConfinedCopy, CallsNoLibrary)
{
    // An engine without settings may.
    ASSERT_TRUE(MakeEngineHome(folder.path(), {}));
    QProcess tool;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const char *name : {"FIREBIRD", "FIREBIRD_LOCK", "FIREBIRD_TMP"})
        environment.insert(name, folder.path());
    tool.setProcessEnvironment(environment);
    const QString calling = folder.filePath("chama.fdb"), file = folder.filePath("chama.fbk");
    tool.start("isql-fb", {"-q", "-bail", "-user", "SYSDBA"});
    tool.write("CREATE DATABASE '" + calling.toUtf8() + "'; CREATE TABLE T (N DOUBLE PRECISION);"
               + " DECLARE EXTERNAL FUNCTION F DOUBLE PRECISION RETURNS DOUBLE PRECISION BY VALUE"
               + " ENTRY_POINT 'IB_UDF_abs' MODULE_NAME 'ib_udf'; COMMIT;"
               + " CREATE INDEX I ON T COMPUTED BY (F(N)); COMMIT; INSERT INTO T VALUES (1); COMMIT;");
    tool.closeWriteChannel();
    ASSERT_TRUE(tool.waitForFinished(-1) && tool.exitCode() == 0) << tool.readAllStandardError().constData();
    tool.start("gbak", {"-b", "-user", "SYSDBA", calling, file});
    ASSERT_TRUE(tool.waitForFinished(-1) && tool.exitCode() == 0) << tool.readAllStandardError().constData();
    EXPECT_THROW(TConfinedCopy(TConfinedCopy::Everything, file), EDatabaseError);
}
