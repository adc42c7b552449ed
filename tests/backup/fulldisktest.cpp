#include "backup/ground/scratchdatabase.h"
#include "frame/start/connection.h"
#include "platform/database/firebirdservices.h"
#include "tests/backup/backuptest.h"
#include "tests/support/eventually.h"

#include <gmock/gmock.h>

#include <QStorageInfo>

// Fills a real disk, so it needs a small one of its own:
// unshare -rm sh -c 'mount -t tmpfs -o size=200m x /dev/shm && build/release/tests/test_backup
//     --gtest_also_run_disabled_tests --gtest_filter="*FullDisk*"'
class FullDiskTest : public BackupTest
{
protected:
    void SetUp() override { ASSERT_LT(QStorageInfo(disk.path()).bytesTotal(), 500 << 20); }

    void WithRoom(qint64 bytes, const std::function<void()> &work)
    {
        QTemporaryFile filler(disk.filePath("enchimento"));
        ASSERT_TRUE(filler.open());
        filler.write(QByteArray(QStorageInfo(disk.path()).bytesAvailable() - bytes, 'x'));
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
    TBackupOrder order = Order(false, true);
    order.settings.folder = disk.path();
    QString file = Backup(order);
    for (const qint64 kilobytes : {0, 100, 400, 800, 4000, 9000}) {
        SCOPED_TRACE(kilobytes);
        const int saved = Docs();
        Issue(ClientType::Invoice, bakery, {{hammer}});
        TBackupResult result;
        order.settings.verify = kilobytes > 800;
        WithRoom(kilobytes << 10, [&] { result = RunBackup(order, {user}); });
        if (result.end != TRunEnd::Done) {
            EXPECT_THAT(user.told.toStdString(), testing::HasSubstr("espaço"));
        }
        if (result.end == TRunEnd::Done)
            file = result.file;
        // The engine takes a moment to see that nobody wants its backup any more.
        ASSERT_EVENTUALLY(GetAttachmentCount() == 1);
        Restore(file);
        EXPECT_EQ(Docs(), saved + (result.end == TRunEnd::Done));
    }
}

TEST_P(FullDiskTest, DISABLED_ARestoreLeavesTheOldDataOrTheNew)
{
    const auto saved = AllRows();
    const QString file = Backup(Order(false, true));
    Issue(ClientType::Invoice, bakery, {{hammer}});
    const auto old = AllRows();
    for (qint64 room = 0;; room += 4 << 20) {
        SCOPED_TRACE(room);
        TRestoreResult result;
        WithRoom(room, [&] { result = RunRestore(file, {user}); });
        TDatabase::Main().Disconnect();
        // The engine does not always survive a full disk.
        if (server)
            server->Restart();
        TFirebirdServices(login).UndoInterruptedReplacement();
        TDatabase::Main().Connect(login);
        ForgetLoss();
        ASSERT_TRUE(AllRows() == (result.end == TRunEnd::Done ? saved : old));
        TFirebirdServices(BesideDatabase("_Rest")).Remove();
        EXPECT_EQ(Leftovers(), QStringList());
        if (result.end == TRunEnd::Done)
            break;
        EXPECT_THAT(user.told.toStdString(), testing::ContainsRegex("espaço|ligação ao servidor"));
    }
    TDatabase::Main().Disconnect();
    EXPECT_EQ(TFirebirdServices(login).Repair(TFirebirdServices::Check), QStringList());
}
