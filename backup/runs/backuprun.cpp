#include "backup/runs/backuprun.h"

#include "backup/ground/catalog.h"
#include "backup/ground/datachecks.h"
#include "backup/ground/scratchdatabase.h"
#include "backup/log/fingerprint.h"
#include "backup/log/lacking.h"
#include "backup/loss/loss.h"
#include "backup/runs/anonymise.h"
#include "backup/upgrade/conversionrun.h"
#include "certification/keysetup.h"
#include "certification/keyvault.h"
#include "frame/data/adminlog.h"
#include "frame/data/rows.h"
#include "frame/data/sql.h"
#include "frame/start/cleanend.h"
#include "frame/start/session.h"
#include "frame/start/startup.h"
#include "platform/database/damage.h"
#include "platform/database/firebirdservices.h"
#include "platform/files/archive.h"
#include "platform/files/moveover.h"
#include "platform/files/outputfile.h"

#include <QCoreApplication>
#include <QDir>
#include <QScopeGuard>

#include <sys/stat.h>

// On the day of a loss, no backup takes the name of one from before it.
static QString LossSuffix(const QDate &day)
{
    const auto suffix = [day](const char *word, const QDateTime &loss) {
        return loss.date() < day || !loss.isValid() ? QString() : word + loss.toString("HHmmss");
    };
    try {
        const TLossRecord record = ReadLossRecord();
        return suffix("_reparada", record.repaired) + suffix("_incompleta", record.vanished);
    } catch (const EDatabaseError &) {
        // The backup meets the same, and tells it.
        return {};
    }
}

QString TBackupOrder::FileName(bool packed) const
{
    const bool isFdb = QFileInfo(TDatabase::Main().Login().database).suffix().contains("fdb", Qt::CaseInsensitive);
    const char *extension = anonymised ? (packed ? ".zab" : ".abk") : packed ? ".zbk" : isFdb ? ".fbk" : ".gbk";
    return QDir(settings.folder)
        .filePath(QCoreApplication::applicationName()
                  + moment.toString(settings.dateOnly ? "yyyyMMdd" : "yyyyMMdd_HHmm") + LossSuffix(moment.date())
                  + extension);
}

// One name for each database, so that what a killed run has left is cleared away, and nothing else. Two computers may
// have theirs under the same path, but not under the same key.
QString BackupWorkFolder(const QString &folder)
{
    const QString whose = TDatabase::Main().Login().database + WorkstationSealKey().id;
    return QDir(folder).filePath(".copia-" + QString::number(qChecksum(whose.toUtf8())));
}

void LogBackup(const QString &text)
{
    AdminLogOf(CurrentUserCode(), LogCategory::Backup, 0, text);
}

namespace {

// How a failure of each step is worded and what comes of it.
struct TStage
{
    const char *title;
    const char *logTitle;
    int exitCode;
    TRunEnd end;
};
constexpr TStage Writing{"Erro ao efetuar a Cópia de segurança para o ficheiro:",
                         "Erro ao efetuar a Cópia de segurança:", BackupExit::NotMade, TRunEnd::NotDone};
constexpr TStage Comparing{Writing.title, Writing.logTitle, BackupExit::NotMade, TRunEnd::GivenUp};
constexpr TStage Anonymising{"Erro ao anonimizar a Cópia de segurança:", "Erro ao anonimizar a Cópia de segurança:",
                             BackupExit::NotMade, TRunEnd::GivenUp};
constexpr TStage Verifying{"Erro ao verificar a Cópia de segurança:", "Erro ao verificar a Cópia de segurança:",
                           BackupExit::NotVerified, TRunEnd::NotDone};
constexpr TStage Packing{"Erro ao compactar a Cópia de segurança:", "Erro ao compactar a Cópia de segurança:",
                         BackupExit::NotCompressed, TRunEnd::Done};

constexpr char KeptAsTheyWere[] = " As cópias anteriores ficaram como estavam.";

// Why there was no trial, or none to its end, where that says nothing against the file. It may be the only one for a
// long time.
QString ReasonToKeep(const EDatabaseError &error)
{
    switch (error.GetKind()) {
    case EDatabaseError::DiskFull:
        return error.Text()
               + "\r\rPara verificar uma cópia, o programa restaura-a nesse disco, ao lado da base de dados, e precisa"
               + " de espaço para as duas.";
    case EDatabaseError::ConnectionLost:
    case EDatabaseError::Login:
    case EDatabaseError::NotFound:
    case EDatabaseError::NoPermission:
    case EDatabaseError::InUse: return error.Text();
    default: return {};
    }
}

// In data that were restored without their keys. Answers the first repeated row.
QString BuildIndexes(TDatabase &copy)
{
    QString repeated;
    for (const TRow &index : ReadRowsOf(copy,
                                        "SELECT RDB$INDEX_NAME AS NOME, RDB$RELATION_NAME AS TABELA FROM RDB$INDICES"
                                        " WHERE RDB$INDEX_INACTIVE = 1")) {
        try {
            copy.Execute("ALTER INDEX " + index.Text("NOME") + " ACTIVE");
        } catch (const EDatabaseError &error) {
            if (!IsRefusedByKeys(error))
                throw;
            if (repeated.isEmpty())
                repeated = RowsOf(index.Text("TABELA").trimmed()) + ": " + FaultText(error);
        }
    }
    return repeated;
}

class TBackupRun
{
public:
    TBackupRun(const TBackupOrder &order, const TRunContext &run)
        : m_order(order), m_run(run), m_work(BackupWorkFolder(order.settings.folder)), m_file(order.FileName(false))
    {
    }
    ~TBackupRun() { m_work.removeRecursively(); }

    TBackupResult Run()
    {
        try {
            MakeWorkFolder();
            m_order.anonymised ? WriteAnonymised() : Write();
            if (m_order.settings.verify || !m_fingerprint)
                Verify();
            if (m_order.settings.compress)
                Pack();
            Publish();
            return {TRunEnd::Done, m_file, m_exitCode, m_logFailure, m_notVerified};
        } catch (const EDatabaseError &error) {
            if (error.GetKind() == EDatabaseError::Cancelled)
                return {};
            qWarning("The backup failed: %s", qPrintable(error.Detail()));
            // What a trial meets, the disk or the server may have done.
            const bool damaged = m_stage == &Writing && error.GetKind() == EDatabaseError::Damaged;
            if (damaged)
                RememberDamage();
            Report(*m_stage, error.Text(), error.GetKind());
            // Trying again leads nowhere before the repair.
            return {damaged ? TRunEnd::GivenUp : m_stage->end, {}, m_exitCode};
        }
    }

private:
    QString Draft(const QString &file) const { return m_work.filePath(QFileInfo(file).fileName()); }

    void MakeWorkFolder()
    {
        m_work.removeRecursively();
        if (mkdir(QFile::encodeName(m_work.path()).constData(), S_IRWXU) != 0)
            throw EDatabaseError(EDatabaseError::NoPermission, SaveFailure(m_file, errno));
    }

    void Write()
    {
        // A database that can no longer be written to needs its backup most.
        TryExecSQL("UPDATE ZOR SET INILASTBACKUP = :DAY", {{"DAY", m_day}});
        const TStepProgress progress = m_run.Step("A criar a cópia de segurança...", 0, 35);
        const bool shared = TDatabase::Main().IsRemote();
        const QString before = shared ? ComputeDocsFingerprint() : QString();
        TFirebirdServices(TDatabase::Main().Login()).Backup(Draft(m_file), progress);
        RequireKnownDocs(TDatabase::Main());
        // Of a document that a till has issued meanwhile, only the backup itself knows whether it is in it.
        const QString after = ComputeDocsFingerprint();
        if (!shared || after == before)
            m_fingerprint = after;
    }

    // Some damage the engine reads over without a word. Such a backup must not take a good one's place.
    void RequireKnownDocs(TDatabase &data)
    {
        const TLacking missing = WhatIsLacking(data, TDepth::WithWhomTheyName);
        m_compared &= missing.failure.isEmpty() && !missing.recordGone;
        // The next login settles it, and no repair would find anything.
        if (!missing.olderFile.isEmpty() && &data == &TDatabase::Main()) {
            m_stage = &Comparing;
            throw EDatabaseError(EDatabaseError::Other, missing.olderFile + KeptAsTheyWere);
        }
        if (!missing.IsEmpty())
            RefuseDamage(missing.Text());
    }

    [[noreturn]] void RefuseDamage(const QString &text)
    {
        m_stage = &Writing;
        NoteDamage();
        throw EDatabaseError(EDatabaseError::Damaged, text + KeptAsTheyWere);
    }

    void WriteAnonymised()
    {
        // The plain data never touch the disk that is given away.
        const QString plain = GetSessionTempDir() + "/copia_tmp.fbk";
        const auto remove = qScopeGuard([&plain] { QFile::remove(plain); });
        TFirebirdServices(TDatabase::Main().Login())
            .Backup(plain, m_run.Step("A criar a cópia de segurança...", 0, 10));
        m_stage = &Anonymising;
        const QString caption = "A anonimizar a cópia de segurança...";
        const TScratchDatabase work(Scratch::Anonymised);
        TFirebirdServices(work.Login()).Restore(plain, m_run.Step(caption, 10, 25));
        TDatabase::SetForcedWrites(work.Login(), false);
        TDatabase copy;
        copy.Connect(work.Login());
        AnonymiseDatabase(copy);
        copy.Disconnect();
        TFirebirdServices(work.Login()).Backup(Draft(m_file), m_run.Step(caption, 25, 35));
        m_fingerprint = QString();
    }

    void Verify()
    {
        m_stage = &Verifying;
        try {
            RestoreOnTrial();
        } catch (const EDatabaseError &error) {
            m_notVerified = ReasonToKeep(error);
            if (m_notVerified.isEmpty())
                throw;
            qWarning("The backup was not verified: %s", qPrintable(error.Detail()));
            // It was to tell which documents the file has, and no more.
            if (!m_order.settings.verify)
                m_notVerified.clear();
        }
    }

    void RestoreOnTrial()
    {
        const TScratchDatabase trial(Scratch::Trial);
        const TFirebirdServices data(trial.Login());
        const TStepProgress progress = m_run.Step("A verificar a cópia de segurança...", 35, 70);
        const auto refused = data.RestoreAllRows(Draft(m_file), progress);
        TDatabase copy;
        copy.Connect(trial.Login());
        if (refused) {
            const QString repeated = BuildIndexes(copy);
            // No repair finds anything there, and every later backup would be the same.
            m_notVerified =
                "Tem todos os dados, mas há entre eles registos repetidos ou incompletos, que um restauro pode"
                " deixar de fora:\r• "
                + (repeated.isEmpty() ? FaultText(*refused) : repeated)
                + "\r\rCorrigi-los no programa, ou enviar esta cópia para os serviços técnicos da Orvik.";
        }
        m_fingerprint = ComputeDocsFingerprint(copy);
        if (m_order.anonymised)
            return;
        // Another workstation may have ended a later backup meanwhile, whose documents this one cannot have.
        WriteBackupHistory([&copy](TBackupLog &log) { log.AllowInPlaceOfLast(copy); });
        RequireKnownDocs(copy);
    }

    // A backup that cannot be packed is still one.
    void Pack()
    {
        const QString archive = m_order.FileName(true);
        const auto step = [this](int from, int to) {
            return [progress = m_run.Step("A compactar a cópia de segurança...", from, to)](qint64 done, qint64 total) {
                return progress(int(100 * done / std::max<qint64>(total, 1)));
            };
        };
        try {
            CreateArchive(Draft(archive), {{Draft(m_file)}}, step(70, 88));
            TestArchive(Draft(archive), step(88, 92));
            m_file = archive;
        } catch (const EArchiveError &error) {
            if (error.GetKind() == EArchiveError::Cancelled)
                throw EDatabaseError(EDatabaseError::Cancelled, error.Text());
            QFile::remove(Draft(archive));
            Report(Packing, "A cópia fica por compactar.");
        }
    }

    // One that was compared with nothing, or not verified as it should have been, takes no other's place. Nor does any
    // take that of another business's, which may use the same folder, and at the same moment: a slow disk can take
    // minutes until the draft is on it, so only then is there a look at what has the name.
    void TakeName(const std::function<bool()> &ownInPlace)
    {
        const QFileInfo usual(m_file);
        QTime time = QTime::currentTime();
        bool taken = ReachDisk(m_draft);
        if (taken) {
            const bool replaces = m_compared && m_notVerified.isEmpty() && usual.exists() && ownInPlace();
            taken = replaces ? MoveOver(m_draft, m_file) : MoveToFreeName(m_draft, m_file);
        }
        for (; !taken && errno == EEXIST; time = time.addSecs(1)) {
            m_file = usual.dir().filePath(usual.completeBaseName() + time.toString("_HHmmss.") + usual.suffix());
            taken = MoveToFreeName(m_draft, m_file);
        }
        if (!taken)
            throw EOutputError(SaveFailure(m_file, errno));
        m_named = true;
    }

    void Publish()
    {
        m_stage = &Writing;
        const TDamageWatch damage;
        m_draft = Draft(m_file);
        try {
            if (!m_order.anonymised)
                m_logFailure = WriteBackupHistory([this](TBackupLog &log) { PublishAndRecord(log); });
            if (!m_named)
                TakeName([this] { return m_order.anonymised; });
        } catch (const EOutputError &error) {
            throw EDatabaseError(EDatabaseError::NoPermission, error.Text());
        }
        if (damage.Seen())
            RememberDamage();
        if (!m_order.anonymised)
            TryExecSQL("UPDATE ZOR SET LASTBACKUP = :DAY", {{"DAY", m_day}});
        LogBackup("Cópia de segurança efetuada: " + QFileInfo(m_file).fileName());
        if (!m_notVerified.isEmpty())
            TellNotVerified();
        if (!m_logFailure.isEmpty()) {
            LogBackup("Erro ao escrever no log das cópias de segurança.");
            m_run.ask.Tell("A cópia de segurança foi efetuada, mas não ficou registada.\r\r" + m_logFailure);
        }
    }

    void TellNotVerified()
    {
        m_exitCode = Verifying.exitCode;
        LogBackup("Cópia de segurança não verificada: " + QFileInfo(m_file).fileName());
        m_run.ask.Tell(
            (m_order.anonymised ? "A cópia foi efetuada" : "A cópia de segurança foi efetuada e conta como a última")
            + (", mas não ficou verificada:\r\r" + m_file) + "\r\r" + m_notVerified);
    }

    void PublishAndRecord(TBackupLog &log)
    {
        const TLogUser user = CurrentLogUser();
        log.AnnounceBackup(m_file, QFileInfo(m_draft).size(), m_fingerprint, user);
        if (!m_named)
            TakeName([&] { return log.HasMade(m_file); });
        log.ConfirmBackup(m_file);
        // A record would name documents that the file may lack, and then be a reason to refuse it.
        if (!m_fingerprint)
            return;
        log.AddRecord(TBackupLog::BackupMade, m_file, user, m_run.Step("A registar a cópia de segurança...", 92, 100));
    }

    static QString Advice(const TStage &stage, EDatabaseError::Kind kind)
    {
        if (&stage == &Comparing)
            return "(entrar no programa: um supervisor vê o que falta e decide)";
        if (&stage == &Writing && kind == EDatabaseError::Damaged)
            return "(usar \"Reparar dados\")";
        if (&stage == &Writing && kind == EDatabaseError::NoPermission)
            return "(confirmar a pasta de destino, ou escolher outra)";
        // The server has a part only in the trial databases: the file is written here.
        return TDatabase::Main().IsRemote() && &stage != &Packing
                   ? "(confirmar privilégios do serviço, espaço no disco)"
                   : "(confirmar espaço no disco)";
    }

    void Report(const TStage &stage, QString reason, EDatabaseError::Kind kind = EDatabaseError::Other)
    {
        m_exitCode = stage.exitCode;
        LogBackup(stage.logTitle + (' ' + QFileInfo(m_file).fileName()));
        reason.replace(m_work.path(), QDir(m_order.settings.folder).path()).remove(" \"" + m_file + '"');
        m_run.ask.Tell(stage.title + ("\r\r" + m_file) + "\r\r" + Advice(stage, kind) + "\r\r" + reason,
                       TAsk::Tone::Error);
    }

    const TBackupOrder &m_order;
    const TRunContext &m_run;
    QDir m_work;
    QString m_file;
    QString m_draft;  // of it, whole
    const QDate m_day = ServerNow().date();
    const TStage *m_stage = &Writing;
    std::optional<QString> m_fingerprint;
    QString m_logFailure;
    QString m_notVerified;
    bool m_named = false;
    bool m_compared = true;
    int m_exitCode = 0;
};

}  // namespace

TBackupResult RunBackup(const TBackupOrder &order, const TRunContext &run)
{
    const TBackupResult result = TBackupRun(order, run).Run();
    if (const QString notice = TakeNewLogNotice(); !notice.isEmpty())
        run.ask.Tell(notice);
    return result;
}
