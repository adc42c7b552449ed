#include "backup/runs/restorerun.h"

#include "backup/log/backuplog.h"
#include "backup/runs/copychecks.h"
#include "backup/runs/exclusivemode.h"
#include "backup/runs/scratchdatabase.h"
#include "backup/upgrade/updatecopy.h"
#include "certification/keys.h"
#include "frame/data/adminlog.h"
#include "frame/start/startup.h"
#include "platform/database/firebirdservices.h"
#include "platform/files/archive.h"

#include <QFileInfo>
#include <QTemporaryDir>

constexpr int LongestReason = 250;

static const QString Restoring = "A restaurar a cópia de segurança...";

static void Log(const QString &text)
{
    AdminLog(LogCategory::Restore, 0, text);
}

static QString BackupMember(const QString &archive)
{
    QStringList names =
        ArchiveNames(archive).filter(QRegularExpression("\\.[fg]bk$", QRegularExpression::CaseInsensitiveOption));
    if (names.isEmpty())
        throw EArchiveError(EArchiveError::NotFound, "O arquivo não contém nenhuma cópia de segurança.");
    names.sort(Qt::CaseInsensitive);
    return names.first();
}

static void RestoreFile(const QString &file, const TDatabaseLogin &copy, const TRunContext &run)
{
    if (!file.endsWith(".zbk", Qt::CaseInsensitive)) {
        TFirebirdServices(copy).Restore(file, run.Step(Restoring, 0, 70));
        return;
    }
    const QTemporaryDir folder(GetSessionTempDir() + "/restauro");
    const QString unpacked = folder.filePath("copia.fbk");
    const TStepProgress progress = run.Step("A descompactar a cópia de segurança...", 0, 10);
    try {
        ExtractArchiveFile(file, BackupMember(file), unpacked,
                           [&progress](qint64 done, qint64 total) { return progress(int(100 * done / total)); });
    } catch (const EArchiveError &error) {
        throw EDatabaseError(
            error.GetKind() == EArchiveError::Cancelled ? EDatabaseError::Cancelled : EDatabaseError::Other,
            error.Text());
    }
    TFirebirdServices(copy).Restore(unpacked, run.Step(Restoring, 10, 70));
}

// Answers the log's record of the new data, 0 when there is nothing to compare it with.
static int Replace(TExclusiveMode &exclusive, const TDatabaseLogin &data, const QString &file, const QString &reason,
                   const TRunContext &run)
{
    TLogUser user;
    const bool comparable = WriteBackupHistory([&](TBackupLog &log) {
                                user = CurrentLogUser();
                                log.AddRecord(TBackupLog::BeforeRestore, file, user,
                                              run.Step("A registar os documentos atuais...", 85, 92));
                            }).isEmpty();
    if (!run.Step("A substituir os dados...", 92, 93)(0))
        throw EDatabaseError(EDatabaseError::Cancelled, "Operação cancelada.");
    exclusive.PutInPlace(data);
    Log("Cópia de segurança restaurada: " + QFileInfo(file).fileName());
    int record = 0;
    WriteBackupHistory([&](TBackupLog &log) {
        log.AddRestore(file, reason, user);
        record = log.AddRecord(TBackupLog::Restored, file, user, run.Step("A registar o restauro...", 93, 100));
    });
    // Those in memory belong to the data that went.
    ForgetKeys();
    return comparable ? record : 0;
}

static TRestoreResult Restore(const QString &file, const TRunContext &run)
{
    TExclusiveMode exclusive;
    if (!exclusive.Obtain(run))
        return {};
    const auto reason = run.ask.Input("Indique o motivo do restauro de cópia de segurança.", {}, LongestReason);
    if (!reason)
        return {};

    const QString fileName = QFileInfo(file).fileName();
    const TScratchDatabase restored("_Rest");
    RestoreFile(file, restored.Login(), run);
    TDatabase copy;
    copy.Connect(restored.Login());
    if (const auto refusal = RefuseCopy(copy, fileName)) {
        Log(refusal->logText);
        run.ask.Tell(refusal->text, TAsk::Tone::Error);
        return {};
    }
    std::optional<TScratchDatabase> converted;
    if (NeedsConversion(copy) && !RunConversion(copy, converted.emplace("_Conv").Login(), run, 70, 85))
        return {};
    copy.Disconnect();
    return {TRunEnd::Done, Replace(exclusive, (converted ? *converted : restored).Login(), file, *reason, run)};
}

TRestoreResult RunRestore(const QString &file, const TRunContext &run)
{
    try {
        return Restore(file, run);
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::Cancelled)
            return {};
        qWarning("The restore failed: %s", qPrintable(error.Detail()));
        Log("Erro ao restaurar a Cópia de segurança: " + QFileInfo(file).fileName());
        run.ask.Tell("Erro ao restaurar a Cópia de segurança a partir do ficheiro:\r\r" + file + "\r\r" + error.Text(),
                     TAsk::Tone::Error);
        return {};
    }
}
