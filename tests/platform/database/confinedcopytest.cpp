#include "platform/database/confinedcopy.h"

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
        database.Disconnect();
        TFirebirdServices(login).Backup(backup);
    }
    ~ConfinedCopy() override
    {
        qputenv("TMPDIR", usual);
        qunsetenv("MERCALO_DATA");
    }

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
    EXPECT_TRUE(HasTable(TConfinedCopy(TConfinedCopy::Structure, backup)));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden), before);
}

TEST_F(ConfinedCopy, TellsAFullDiskFromABadFile)
{
    rlimit usually;
    getrlimit(RLIMIT_FSIZE, &usually);
    for (const rlim_t room : {500'000, 1'200'000}) {
        const rlimit little{.rlim_cur = room, .rlim_max = usually.rlim_max};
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
