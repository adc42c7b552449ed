#include "platform/database/firebirdservices.h"
#include "tests/backup/backuptest.h"

#include <gmock/gmock.h>

#include <QStorageInfo>

// Fills a real disk, so it needs a small one of its own:
// unshare -rm sh -c 'mount -t tmpfs -o size=200m x /dev/shm && TMPDIR=/dev/shm build/check/tests/test_backup
//     --gtest_also_run_disabled_tests --gtest_filter="*FullDisk*"'
class FullDiskTest : public BackupTest
{
protected:
    void SetUp() override { ASSERT_LT(QStorageInfo(stick.path()).bytesTotal(), 500 << 20); }

    void WithRoom(qint64 bytes, const std::function<void()> &work)
    {
        QTemporaryFile filler;
        ASSERT_TRUE(filler.open());
        filler.write(QByteArray(QStorageInfo(stick.path()).bytesAvailable() - bytes, 'x'));
        filler.flush();
        work();
    }

    struct TAgreeing : TAsk
    {
        void Tell(const QString &text, Tone) override { told = text; }
        bool Confirm(const QString &, Preset) override { return true; }
        std::optional<QString> Input(const QString &, const QString &, int) override { return "Ensaio"; }
        QString told;
    } user;
};
INSTANTIATE_TEST_SUITE_P(, FullDiskTest, testing::Values(false, true), EngineName);

TEST_P(FullDiskTest, DISABLED_TheLastBackupThatCountsCanBeRestored)
{
    const QString file = Backup(Order(true, true));
    for (const qint64 kilobytes : {0, 100, 400, 800, 4000, 9000}) {
        SCOPED_TRACE(kilobytes);
        const int saved = Docs();
        Issue(ClientType::Invoice, bakery, {{hammer}});
        TBackupResult result;
        WithRoom(kilobytes << 10, [&] { result = RunBackup(Order(kilobytes > 800, true), {user}); });
        qWarning() << "XX" << kilobytes << result.exitCode << user.told;
        if (result.end != TRunEnd::Done) {
            EXPECT_THAT(user.told.toStdString(), testing::HasSubstr("espaço"));
        }
        Restore(result.end == TRunEnd::Done ? result.file : file);
        EXPECT_EQ(Docs(), saved + (result.end == TRunEnd::Done));
        Backup(Order(false, true));
    }
}

TEST_P(FullDiskTest, DISABLED_ARestoreLeavesTheOldDataOrTheNew)
{
    const auto saved = AllRows();
    const QString file = Backup(Order(false, true));
    Issue(ClientType::Invoice, bakery, {{hammer}});
    const auto old = AllRows();
    for (qint64 room = 0;; room += 2 << 20) {
        SCOPED_TRACE(room);
        TRestoreResult result;
        WithRoom(room, [&] { result = RunRestore(file, {user}); });
        qWarning() << "XX" << room << user.told << Leftovers();
        TDatabase::Main().Disconnect();
        TFirebirdServices(login).UndoInterruptedReplacement();
        TDatabase::Main().Connect(login);
        ASSERT_TRUE(AllRows() == (result.end == TRunEnd::Done ? saved : old));
        EXPECT_EQ(Leftovers(), QStringList());
        if (result.end == TRunEnd::Done)
            break;
        EXPECT_THAT(user.told.toStdString(), testing::HasSubstr("espaço"));
    }
    TDatabase::Main().Disconnect();
    EXPECT_EQ(TFirebirdServices(login).Repair(TFirebirdServices::Check), QStringList());
}
