/*
 * Puts the backup log into states that a kill, a power cut, an earlier program or bad pages leave
 * behind, and checks that backups and restores still go on. The tests find the log's file through
 * its configured place, change its bytes or tables directly, and then open a TBackupLog or run a
 * backup to see what is noticed. A log that had to be begun anew leaves a notice, which is either
 * taken with TakeNewLogNotice or awaited as a message on the scripted ask.
 */
#include "backup/loss/settlement.h"
#include "frame/start/connection.h"
#include "platform/database/sqlscript.h"
#include "tests/backup/backuptest.h"
#include "tests/support/powercut.h"

#include <QtEndian>

class LogTest : public BackupTest
{
protected:
    QString LogFile() const { return SplitDatabasePath(TBackupLog::Place().database).path; }
    QDir LogFolder() const { return QFileInfo(LogFile()).dir(); }
    // The star also catches files whose names go on after that of the log, so an unreadable log
    // that was set aside is counted too.
    QStringList LogFiles() const { return LogFolder().entryList({QFileInfo(LogFile()).fileName() + '*'}, QDir::Files); }
};
INSTANTIATE_TEST_SUITE_P(, LogTest, testing::Values(false, true), EngineName);

class LocalLogTest : public LogTest
{
};
INSTANTIATE_TEST_SUITE_P(, LocalLogTest, testing::Values(false), EngineName);

TEST_P(LocalLogTest, AKillWhileItIsMadeLeavesNoHalfLog)
{
    constexpr int Stride = 40;
    std::vector<std::map<QString, QByteArray>> moments;
    int writes = 0;
    const QDir folder = LogFolder();
    const QString name = QFileInfo(LogFile()).fileName() + '*';
    {
        // The log is declared after this hook and so closes before it ends, which puts its closing
        // writes among the moments too. With a stride of 40, moments 0, 1 and 2 are the folder at
        // writes 0, 40 and 80.
        const TAtEachWrite kill([&] {
            if (writes++ % Stride != 0)
                return;
            auto &files = moments.emplace_back();
            for (const QString &file : folder.entryList({name}, QDir::Files))
                files[file] = Content(folder.filePath(file));
        });
        TBackupLog log;
    }
    ASSERT_GT(moments.size(), 3u);
    for (size_t i = 0; i < moments.size(); ++i) {
        SCOPED_TRACE("killed at write " + std::to_string(i * Stride));
        // A moment may hold fewer files than the round before left, so all are removed before its
        // own are written.
        for (const QString &file : LogFiles())
            QFile::remove(folder.filePath(file));
        for (const auto &[file, content] : moments[i])
            Write(folder.filePath(file), content);
        EXPECT_NO_THROW(TBackupLog());
        EXPECT_EQ(TakeNewLogNotice(), "") << "there was nothing to lose";
        EXPECT_EQ(LogFiles().size(), 1);
    }
}

TEST_P(LogTest, OneThatCannotBeReadKeepsNoBackupOut)
{
    const QString older = stick.filePath("antiga.fbk");
    QFile::rename(Backup(Order()), older);
    Issue(ClientType::Invoice, bakery, {{hammer}});
    const QString good = Backup(Order());
    const QByteArray whole = Content(LogFile());
    const std::pair<const char *, QByteArray> faults[] = {{"emptied by a power cut", {}},
                                                          {"half of it", whole.left(whole.size() / 2)},
                                                          {"rubbish", QByteArray(50'000, 'x')}};
    for (const auto &[name, content] : faults) {
        SCOPED_TRACE(name);
        Write(LogFile(), content);
        EXPECT_NO_THROW(TBackupLog());
        EXPECT_NE(TakeNewLogNotice(), "");
        EXPECT_EQ(LogFiles().size(), server ? 1 : 2) << "the old one stays for whoever can read it";
        // The TBackupLog above has put a good log in place, so the fault is written again. The
        // next round starts from it, and after the last one SettleLoss meets the rubbish.
        Write(LogFile(), content);
    }
    ask.Expect("foi começado um novo");
    EXPECT_FALSE(SettleLoss(ask, [] { return false; })) << "the login looks into it first";
    ask.Expect("Indique o motivo", "Ensaio");
    ask.Expect("Não se sabe se esta é a última cópia de segurança.");
    EXPECT_EQ(RunRestore(good, {acceptingLoss}).end, TRunEnd::Done);
    ForgetLoss();

    Write(LogFile(), {});
    ask.Expect("foi começado um novo");
    Backup(Order());
    // It guards the restores again.
    Restore(older, "valores diferentes da ultima feita");
}

TEST_P(LogTest, OneThatDoesNotSayWhoseItsRowsAreStillCounts)
{
    const QString file = Backup(Order());
    {
        TBackupLog log;
        // Firebird refuses to drop a column that a trigger still uses, so the trigger bodies are
        // emptied before the columns go.
        RunSqlScript(log.Database(), R"(
            SET TERM ^ ;
            CREATE OR ALTER TRIGGER LOG_HST_AI FOR LOG_HST AFTER INSERT AS BEGIN END^
            CREATE OR ALTER TRIGGER BKP_HST_AI FOR BKP_HST AFTER INSERT AS BEGIN END^
            SET TERM ; ^
            ALTER TABLE LOG_HST DROP HST_BUSINESS;
            ALTER TABLE BKP_HST DROP BKP_BUSINESS;
            ALTER TABLE REST_HST DROP REST_BUSINESS)");
    }
    TDatabase colleague;
    colleague.Connect(TBackupLog::Place());
    const QString record = "INSERT INTO LOG_HST (HST_TYPE) VALUES ('x') RETURNING HST_ID";
    EXPECT_GT(colleague.Row(record)->first().toInt(), 0);
    {
        TBackupLog log;
        EXPECT_EQ(log.LastBackup().file.toStdString(), file.toStdString());
        EXPECT_GT(log.RecordOf(TDatabase::Main()).record, 0);
    }
    EXPECT_GT(colleague.Row(record)->first().toInt(), 0) << "a till of the earlier program works on";
    colleague.Disconnect();
    // The backup made record 1 and the two inserts of the colleague 2 and 3, so this one must be
    // 4: the log was kept and not begun anew.
    EXPECT_EQ(TBackupLog().AddRecord(TBackupLog::BackupMade, "x", {}), 4);
}

TEST_P(LogTest, ItIsAsLargeAsTheRecordsThatItKeeps)
{
    ExecSQL(
        "INSERT INTO DOC_CAB_CLI (CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, NUMERO)"
        " SELECT FIRST 4000 100 + ROW_NUMBER() OVER (), 1, 1, 2601000100 + ROW_NUMBER() OVER ()"
        " FROM RDB$FIELDS A CROSS JOIN RDB$FIELDS B");
    const auto sizeAfter = [this](int backups) {
        for (int i = 0; i < backups; ++i)
            TBackupLog().AddRecord(TBackupLog::BackupMade, "x", {});
        return QFileInfo(LogFile()).size();
    };
    // Seven records of some 4000 documents set the measure. Eighteen more make 25, yet the file
    // may grow by less than an eighth, which fails if each record keeps its space for good.
    const qint64 full = sizeAfter(7);
    EXPECT_LT(sizeAfter(18), full + full / 8);
}

TEST_P(LocalLogTest, DamageAmongItsDocumentsIsFoundWhenItIsMet)
{
    Backup(Order());
    const QString path = LogFile();
    int table = 0;
    {
        TBackupLog log;
        table = log.Database()
                    .Row("SELECT RDB$RELATION_ID FROM RDB$RELATIONS WHERE RDB$RELATION_NAME = 'LOG_HST_DET'")
                    ->first()
                    .toInt();
    }
    constexpr int PageSize = 4096, RowsPage = 5, TableOffset = 20;
    QByteArray bytes = Content(path);
    for (qsizetype page = 0; page < bytes.size(); page += PageSize) {
        // A page is wiped if its first byte marks it as one of rows and the 16 bits at offset 20
        // hold the table's id. The id was read in a block of its own, so that the log is closed
        // before its bytes are changed.
        if (bytes[page] == RowsPage && qFromLittleEndian<quint16>(bytes.constData() + page + TableOffset) == table)
            bytes.replace(page, PageSize, QByteArray(PageSize, '\0'));
    }
    Write(path, bytes);
    ask.Expect("foi começado um novo");
    const QString file = Backup(Order());
    EXPECT_GT(TBackupLog().NewestDoc(1), 0);
    Restore(file);
}
