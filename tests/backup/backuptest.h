#pragma once

#include "backup/log/lacking.h"
#include "backup/runs/backuprun.h"
#include "backup/runs/restorerun.h"
#include "certification/keys.h"
#include "platform/database/createdatabase.h"
#include "platform/database/firebirdservices.h"
#include "tests/sales/business.h"
#include "tests/support/firebirdserver.h"

#include <QCryptographicHash>
#include <QRandomGenerator>
#include <QTest>

inline QByteArray Content(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

inline void Write(const QString &path, const QByteArray &content)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
}

// Agrees to lose the documents issued after a backup, and passes everything else on.
class TAcceptingLoss : public TAsk
{
public:
    explicit TAcceptingLoss(TAsk &others) : m_others(others) {}
    void Tell(const QString &text, Tone tone) override { m_others.Tell(text, tone); }
    bool Confirm(const QString &question, Preset preset) override
    {
        return question.endsWith("Restaurar mesmo assim?") || m_others.Confirm(question, preset);
    }
    std::optional<QString> Input(const QString &prompt, const QString &value, int maxLength) override
    {
        return m_others.Input(prompt, value, maxLength);
    }

private:
    TAsk &m_others;
};

inline constexpr char OwnData[] = "próprios";

// The small business with two invoices, in a folder of its own: with the engine in the program, or on a server.
class BackupTest : public BusinessTest, public testing::WithParamInterface<bool>
{
protected:
    BackupTest()
    {
        first = Issue(ClientType::Invoice, bakery, {{hammer, 2}, {bread, 10, 0.25}});
        Issue(ClientType::Invoice, garage, {{wine, 3}});
        TDatabase::Main().Disconnect();
        login.database = DataFile();
        if (GetParam()) {
            login = server.emplace().Login();
            login.database = login.database.section(':', 0, 0) + ':' + DataFile();
        }
        QFile::copy(database.Path(), DataFile());
        TDatabase::Main().Connect(login);
    }
    ~BackupTest() override { TDatabase::Main().Disconnect(); }

    QString DataFile(const QString &name = "dados.fdb") const { return disk.filePath(name); }
    // What lies beside the database under its name: on purpose, and otherwise.
    QStringList Kept() const { return QDir(DataFile({})).entryList({"dados.fdb_Antes*"}); }
    QStringList Leftovers() const
    {
        return QDir(DataFile({})).entryList({"dados.fdb?*"}).filter(QRegularExpression("^(?!.*_Antes)"));
    }
    QStringList Backups() const
    {
        return QDir(stick.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    }

    TBackupOrder Order(bool verify = false, bool compress = false) const
    {
        return {.settings = {.folder = stick.path(), .dateOnly = true, .verify = verify, .compress = compress},
                .moment = QDateTime({2026, 3, 2}, {18, 0})};
    }
    QString Backup(const TBackupOrder &order)
    {
        const TBackupResult result = RunBackup(order, {ask});
        EXPECT_EQ(result.end, TRunEnd::Done);
        EXPECT_EQ(result.exitCode, 0);
        return result.file;
    }
    TRestoreResult Restore(const QString &file, const QString &refusal = {})
    {
        ask.Expect("Indique o motivo", "Ensaio");
        if (!refusal.isEmpty())
            ask.Expect(refusal);
        const TRestoreResult result = RunRestore(file, {acceptingLoss});
        EXPECT_EQ(result.end == TRunEnd::Done, refusal.isEmpty());
        ForgetLoss();
        return result;
    }
    // So that a test of something else can go on issuing.
    static void ForgetLoss()
    {
        ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = 'S' WHERE SRS_ACTIVO = 'P'");
        ExecSQL("DELETE FROM APP_PROPS WHERE PROPNAME STARTING 'NumeroPerdido'");
        ExecSQL("DELETE FROM APP_PROPS_HUGE WHERE PROPNAME = 'PerdaDeDados' OR PROPNAME STARTING 'DocumentosElim'");
    }

    // Without keys and settings.
    void SitDownAtANewWorkstation()
    {
        newFolders.push_back(std::make_unique<QTemporaryDir>());
        qputenv("MERCALO_DATA", newFolders.back()->path().toUtf8());
        ForgetKeys();
    }
    // The old one and all on it is gone.
    void BeginOnANewComputer()
    {
        const TDatabaseLogin log = TBackupLog::Place();
        TDatabase::Main().Disconnect();
        TFirebirdServices(log).Remove();
        TFirebirdServices(login).Remove();
        SitDownAtANewWorkstation();
        CreateDatabase(login);
        TDatabase::Main().Connect(login);
        ASSERT_EQ(EnsureInstallationKeys(), "");
    }

    // Another workstation restores the file, brings in the update's copy, converts its OwnData, backs up into the
    // folder or, without a path, repairs; and dies within some milliseconds of beginning that step.
    void Kill(const QString &path, const QByteArray &step, int longestDelay)
    {
        TDatabase::Main().Disconnect();
        QProcess workstation;
        qputenv("BACKUP_ORDER", QStringList{login.database, login.password, path}.join('\n').toUtf8());
        qputenv("TMPDIR", disk.path().toUtf8());
        workstation.start(QCoreApplication::applicationFilePath(),
                          {"--gtest_also_run_disabled_tests", "--gtest_filter=KilledWorkstation.*"});
        qunsetenv("TMPDIR");
        QByteArray said;
        while (!said.contains(step) && workstation.waitForReadyRead(-1))
            said += workstation.readAll();
        EXPECT_TRUE(said.contains(step)) << said.constData();
        workstation.waitForFinished(dice.bounded(longestDelay));
        workstation.kill();
        // The server would go on for a while with what it was asked last.
        if (server)
            server->Restart();
        workstation.waitForFinished(-1);
        TFirebirdServices(login).UndoInterruptedReplacement();
        // What it had started ends a moment after it.
        EXPECT_TRUE(QTest::qWaitFor([this] { return Connects(); }));
    }
    bool Connects() const
    {
        try {
            TDatabase::Main().Connect(login);
            return true;
        } catch (const EDatabaseError &error) {
            if (error.GetKind() != EDatabaseError::InUse)
                throw;
            return false;
        }
    }

    static int Docs() { return ReadValue("SELECT COUNT(*) FROM DOC_CAB_CLI").toInt(); }
    static QStringList Tables(TDatabase &data)
    {
        QStringList tables;
        data.Rows(
            "SELECT TRIM(RDB$RELATION_NAME) FROM RDB$RELATIONS WHERE RDB$SYSTEM_FLAG = 0 AND RDB$VIEW_BLR IS NULL", {},
            [&](const auto &, const QVariantList &row) { return tables << row[0].toString(), true; });
        return tables;
    }
    static QStringList RowsOf(TDatabase &data, const QString &table)
    {
        QStringList rows;
        data.Rows("SELECT * FROM " + table, {}, [&rows](const auto &, const QVariantList &values) {
            return rows << QVariant(values).toStringList().join('|'), true;
        });
        rows.sort();
        return rows;
    }
    // Of every table that backups and restores do not write to themselves.
    static QMap<QString, QStringList> AllRows()
    {
        QMap<QString, QStringList> rows;
        for (const QString &table : Tables(TDatabase::Main())) {
            if (table != "ZOR" && table != "LOG_ADM")
                rows[table] = RowsOf(TDatabase::Main(), table);
        }
        rows["APP_PROPS"].removeIf([](const QString &row) { return row.contains(DocsRecordMark); });
        return rows;
    }
    // What one of the engine's own tools says; nothing when all is well.
    static std::string Tool(const QString &program, const QStringList &arguments)
    {
        QProcess tool;
        tool.setProcessChannelMode(QProcess::MergedChannels);
        tool.start(program, arguments);
        tool.waitForFinished(-1);
        return tool.readAll().toStdString() + (tool.exitCode() == 0 ? "" : "failed");
    }

    // In memory, where nothing waits for a busy disk.
    QTemporaryDir disk{"/dev/shm/mercalo-disco"};
    QTemporaryDir stick;
    std::vector<std::unique_ptr<QTemporaryDir>> newFolders;
    std::optional<TFirebirdServer> server;
    TDatabaseLogin login;
    int first = 0;
    TAcceptingLoss acceptingLoss{ask};
    QRandomGenerator dice{quint32(qEnvironmentVariableIntValue("MERCALO_SEED"))};
};

inline std::string EngineName(const testing::TestParamInfo<bool> &test)
{
    return test.param ? "Server" : "Local";
}
