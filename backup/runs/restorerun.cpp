/*
 * Restores a backup file into a scratch database, examines it there, and puts it in the place of
 * the present data once the user has accepted what that costs. RunRestore wraps the run and turns
 * errors into messages; TRestoreRun holds the state that the stages share, above all the result
 * with its loss. The path goes from unpacking through the tests of the file, a conversion where
 * needed and a comparison with the present data to Replace. That order matters: questions come
 * before the exchange, and the present data are recorded and kept before they are replaced.
 */
#include "backup/runs/restorerun.h"

#include "backup/ground/catalog.h"
#include "backup/ground/datachecks.h"
#include "backup/ground/scratchdatabase.h"
#include "backup/log/givenup.h"
#include "backup/log/lacking.h"
#include "backup/loss/comparison.h"
#include "backup/loss/vanished.h"
#include "backup/runs/waitingbills.h"
#include "backup/upgrade/copychecks.h"
#include "backup/upgrade/exclusivemode.h"
#include "backup/upgrade/updatecopy.h"
#include "certification/keys.h"
#include "frame/data/adminlog.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/start/startup.h"
#include "frame/values/period.h"
#include "frame/values/text.h"
#include "platform/database/confinedcopy.h"
#include "platform/database/damage.h"
#include "platform/database/firebirdservices.h"
#include "platform/files/archive.h"

#include <QFileInfo>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <unistd.h>

constexpr int LongestReason = 250;

static const QString Examining = "A examinar a cópia de segurança...";
static const QString Restoring = "A restaurar a cópia de segurança...";
static const QString GoOn = "\r\rRestaurar mesmo assim?";
static const QString Untouched = "\r\rOs dados atuais não foram alterados.";

// Nobody has logged in when a lost database is restored.
static void Log(const QString &text)
{
    AdminLogOf(CurrentUserCode(), LogCategory::Restore, 0, text);
}

// Takes fbk and gbk files in upper or lower case, and of several the first by name without regard
// to case: of "B.fbk" and "a.GBK" it is the latter. An archive with neither raises NotFound.
static QString BackupMember(const QString &archive)
{
    QStringList names =
        ArchiveNames(archive).filter(QRegularExpression("\\.[fg]bk$", QRegularExpression::CaseInsensitiveOption));
    if (names.isEmpty())
        throw EArchiveError(EArchiveError::NotFound, "O arquivo não contém nenhuma cópia de segurança.");
    names.sort(Qt::CaseInsensitive);
    return names.first();
}

// A copy elsewhere, where the file may not be restored beside the business's data. Only rows come from there.
using TElsewhere = std::unique_ptr<TConfinedCopy>;

// The answer tells where the rows lie. Null means that they were restored into copy; otherwise
// copy has not been touched, and the returned object has to live as long as somebody reads from
// it.
static TElsewhere RestoreExamined(const QString &file, const TDatabaseLogin &copy, bool confined,
                                  const TRunContext &run)
{
    const TStepProgress progress = run.Step(Restoring, 10, 70);
    if (confined)
        return std::make_unique<TConfinedCopy>(TConfinedCopy::Everything, file, progress, GetSessionTempDir());
    // The conversion, which a copy without keys needs, tells what does not fit.
    (void)TFirebirdServices(copy).RestoreAllRows(file, progress);
    return {};
}

static TElsewhere RestoreFile(const QString &file, const TDatabaseLogin &copy, const TRunContext &run)
{
    if (!file.endsWith(".zbk", Qt::CaseInsensitive))
        return RestoreExamined(file, copy, NeedsConfinement(file, run.Step(Examining, 0, 10)), run);
    // The folder is deleted with this object, so it has to outlive RestoreExamined, which may
    // still read the file by its name. QTemporaryDir adds random letters to the path, and two runs
    // do not meet.
    const QTemporaryDir folder(GetSessionTempDir() + "/restauro");
    const QString unpacked = folder.filePath("copia.fbk");
    const TStepProgress progress = run.Step("A descompactar a cópia de segurança...", 0, 10);
    try {
        ExtractArchiveFile(file, BackupMember(file), unpacked, [&progress](qint64 done, qint64 total) {
            // 512 of 2048 bytes give 25. The lower limit of 1 avoids a division by zero when the
            // total is 0.
            return progress(int(100 * done / std::max<qint64>(total, 1)));
        });
    } catch (const EArchiveError &error) {
        // The callers catch only EDatabaseError. The kind is carried over because a cancelled run
        // ends without a message, and a full disk should not read as a bad file.
        throw EDatabaseError(error.GetKind() == EArchiveError::Cancelled  ? EDatabaseError::Cancelled
                             : error.GetKind() == EArchiveError::DiskFull ? EDatabaseError::DiskFull
                                                                          : EDatabaseError::Other,
                             error.Text());
    }
    const bool confined = NeedsConfinement(unpacked, run.Step(Examining, 10, 10));
    // Without a name it goes with the process, however that ends.
    QFile nameless(unpacked);
    // On Linux a file that is open stays readable after its name is removed, and /proc gives the
    // engine a path to it through the descriptor. The file has to be opened first and stay open
    // until the restore is over. If either step fails, the ordinary path is used and the temporary
    // folder clears it away.
    const bool hidden = nameless.open(QFile::ReadOnly) && QFile::remove(unpacked);
    return RestoreExamined(hidden ? QString("/proc/%1/fd/%2").arg(getpid()).arg(nameless.handle()) : unpacked, copy,
                           confined, run);
}

// RunRestore answers this kind with an empty result and no message, so it ends the run quietly
// from any depth of calls.
[[noreturn]] static void Cancel()
{
    throw EDatabaseError(EDatabaseError::Cancelled, "Operação cancelada.");
}

// A specialist may still get out of it what was entered after the backup. Answers where it lies, if anywhere.
static QString SetAside(const TDatabaseLogin &unusable, TAsk &ask)
{
    const TFirebirdServices database(unusable);
    const TDatabaseLogin kept = KeptDatabase(unusable);
    const bool local = !TDatabase::IsRemotePath(unusable.database);
    if (local && !QFile::exists(unusable.database))
        return {};
    // A local file is simply moved. On a server the database is copied through the service first,
    // and removed only after that has succeeded.
    if (local) {
        database.MoveTo(kept);
        return kept.database;
    }
    try {
        database.CopyTo(kept);
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::NotFound)
            return {};
        // The database may be whole and only out of reach for the moment, so these errors end the
        // restore instead of leading to the question whether to replace it without a copy.
        if (error.GetKind() == EDatabaseError::InUse || error.GetKind() == EDatabaseError::ConnectionLost)
            throw;
        // Clears away what the failed attempt may have left, before the user is asked to do
        // without a kept copy.
        TFirebirdServices(kept).Remove();
        if (!ask.Confirm("O servidor não consegue copiar a base de dados danificada:\r" + unusable.database + "\r\r["
                             + error.Text()
                             + "]\r\rPara a guardar, copiar esse ficheiro no servidor antes de continuar.\r\r"
                             + "Substituí-la pela cópia de segurança?",
                         TAsk::Preset::No))
            Cancel();
        database.Remove();
        return {};
    }
    database.Remove();
    return kept.database;
}

// The log outlives the data, and knows the documents of the last backup.
static bool LogKnowsLaterDocs(const TDatabaseLogin &restored)
{
    TDatabase copy;
    copy.Connect(restored);
    // MAX gives a row even for an empty table. Its NULL becomes 0, so that whatever document the
    // log knows counts as later.
    const int newest = copy.Row("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI")->first().toInt();
    bool knows = false;
    WriteBackupHistory([&](TBackupLog &log) { knows = log.NewestDoc(log.LastRecord()) > newest; });
    return knows;
}

// Those of earlier losses, which the present data may no longer tell.
static void AddNumbersFromLog(TLoss &loss)
{
    WriteBackupHistory([&loss](TBackupLog &log) {
        // The higher number wins: with 95 in the loss and 120 in the log, 120 stays. A setting
        // that the loss does not have yet is added.
        for (const auto &[setting, number] : ReadGivenUp(log.Database(), log.LastRecord()).numbers.asKeyValueRange())
            loss.lastNumbers[setting] = std::max(loss.lastNumbers.value(setting), number);
    });
}

namespace {

// One run, to be used once. The file, the context and the unusable login are held by reference and
// have to outlive it, as they do in RunRestore. The methods pass their findings on through the
// members, so their order is part of the contract.
class TRestoreRun
{
public:
    TRestoreRun(const QString &file, const TRunContext &run, const std::optional<TDatabaseLogin> &unusable)
        : m_file(file), m_run(run), m_unusable(unusable)
    {
    }

    // An empty result stands for each refusal or change of mind; only Replace answers with the end
    // set to Done. Up to there the work is done on scratch databases.
    TRestoreResult Run()
    {
        const auto reason = m_run.ask.Input("Indique o motivo do restauro de cópia de segurança.", {}, LongestReason);
        if (!reason)
            return {};
        // Declared before the connection that reads it. Locals go in reverse order, so on an early
        // return the connection ends before the scratch database does.
        const TScratchDatabase restored(Scratch::Restored);
        TElsewhere elsewhere;
        try {
            elsewhere = RestoreFile(m_file, restored.Login(), m_run);
        } catch (const EDatabaseError &error) {
            throw EDatabaseError(error.GetKind(),
                                 error.Text() + Untouched + (IsOfTheData(error) ? " Escolher outra cópia." : ""),
                                 error.Detail());
        }
        TDatabase copy;
        copy.Connect(elsewhere ? elsewhere->Login() : restored.Login());
        // A conversion does not take it over.
        if (HasColumn(copy, "ZOR", "INILASTBACKUP"))
            m_result.backupDay = copy.Row("SELECT MAX(INILASTBACKUP) FROM ZOR")->first().toDate();
        // The others work on until the file has proved good. This connection keeps its copy from being cleared away.
        if (!Accepts(copy) || !AcceptsCode(copy) || !m_exclusive.Obtain(m_run))
            return {};
        // After a confined restore the scratch database was never filled, so the conversion has to
        // run whatever the version is. Otherwise NeedsConversion decides, and without it the
        // restored database itself is used.
        std::optional<TScratchDatabase> converted;
        if ((elsewhere || NeedsConversion(copy))
            && !RunConversion(copy, converted.emplace(Scratch::Converted).Login(), m_exclusive, m_run, 70, 85))
            return {};
        const TDatabaseLogin &data = (converted ? *converted : restored).Login();
        // While this workstation lets go of the business, another may come in and clear away what nobody uses.
        if (TDatabase::Main().IsRemote())
            m_hold.Connect(data);
        const auto release = qScopeGuard([this] { m_hold.Disconnect(); });
        // Only after m_hold has connected, where the business is on a server, so that the chosen
        // database is not without a connection in between.
        copy.Disconnect();
        // Fills the loss and the documents without lines, from which AcceptsCopy makes its
        // warnings.
        CompareWithPresent(data);
        return AcceptsCopy(data) ? Replace(data, *reason) : TRestoreResult();
    }

private:
    // Only the last backup may be restored, so that no restore makes documents disappear. Where they are lost already,
    // all or by a repair, an older backup is better than none.
    bool Accepts(TDatabase &copy)
    {
        // Before the documents, which in a foreign copy differ too and would hide the reason.
        auto refusal = RefuseCopy(copy, QFileInfo(m_file).fileName());
        // An empty database, a loss noted in the data and a loss noted in the log each suffice to
        // lift the rule that only the last backup may be restored.
        const bool empty = HasNoDocuments();
        bool lost = empty || HasLostByRepair();
        bool begunAnew = false;
        WriteBackupHistory([&](TBackupLog &log) {
            lost = lost || IsRecentLoss(log.LastLossyRepair().made);
            begunAnew = log.LastBackupCodes().isEmpty() && log.RecordOf(TDatabase::Main()).isGone;
        });
        QString newLog = TakeNewLogNotice();
        // The login may have told it already.
        if (newLog.isEmpty() && begunAnew)
            newLog = "O log das cópias de segurança é novo, e não conhece as anteriores.";
        const QString others = refusal ? QString() : OtherBusinessOf(copy);
        // A backup of another business is refused only where the present data have documents. Over
        // an empty database it is a question to the user, further down.
        if (!others.isEmpty() && !empty)
            refusal = RefuseOtherBusiness(others);
        if (!refusal && !lost)
            refusal = RefuseOtherThanLast(copy);
        if (refusal) {
            Log(refusal->logText);
            m_run.ask.Tell(refusal->text + Untouched, TAsk::Tone::Error);
            return false;
        }
        if (!others.isEmpty() && !m_run.ask.Confirm(others + GoOn, TAsk::Preset::No))
            return false;
        // A new log cannot tell which backup was the last, so its notice goes before the doubt
        // about an older copy. Without a new log and without a loss there is no question.
        const QString doubt = !newLog.isEmpty() ? "Não se sabe se esta é a última cópia de segurança.\r\r" + newLog
                              : lost            ? DoubtOfCopy(copy)
                                                : QString();
        return doubt.isEmpty()
               || m_run.ask.Confirm(
                   doubt + "\r\rOs documentos emitidos depois da cópia escolhida não constam dela. Só se"
                       + " deve continuar se não houver outra mais recente com os dados completos.\r\rRestaurar esta cópia?",
                   TAsk::Preset::No);
    }

    // Foreign code does not refuse the copy, it only asks, and names at most five of the items
    // found.
    bool AcceptsCode(TDatabase &copy)
    {
        constexpr int MostShown = 5;
        const QStringList foreign = ForeignCode(copy);
        return foreign.isEmpty()
               || m_run.ask.Confirm(
                   "A cópia de segurança traz código que não é do programa: " + foreign.mid(0, MostShown).join(", ")
                       + ".\r\rPode vir de outro programa que usa os mesmos dados, ou de quem alterou o"
                       + " ficheiro para prejudicar a empresa. Esse código fica de fora, mas os dados"
                       + " também podem ter sido alterados." + GoOn,
                   TAsk::Preset::No);
    }

    // Runs twice, before the warnings and again in Replace, and each time builds the loss anew. It
    // must therefore not count on anything that an earlier call has left in it.
    void CompareWithPresent(const TDatabaseLogin &data)
    {
        // Where the data are unusable, the main connection leads to a database that stands in for
        // them, so the comparison has to go to the unusable one itself.
        const TDatabaseLogin present = m_unusable.value_or(TDatabase::Main().Login());
        m_exclusive.Disconnected([&] { m_result.loss = LossByRestoring(present, data); });
        if (m_unusable)
            DoubtForgottenDocs(m_result.loss);
        AddEarlierLoss(m_result.loss, data);
        // When the comparison could not establish the loss, the log helps out. It can only set the
        // flag for repeated numbers, not clear it, and only raise the last numbers.
        if (m_result.loss.unknown) {
            m_result.loss.repeatsNumbers |= LogKnowsLaterDocs(data);
            AddNumbersFromLog(m_result.loss);
        }
        // Other programs also make backups of damaged data.
        TDatabase copy;
        copy.Connect(data);
        m_withoutLines = FindNewDocsWithoutLines(copy);
        AddLacking(m_result.loss, {.withoutLines = m_withoutLines}, data);
    }

    // The window that lists them all comes when it is too late.
    QString FirstLostDocs() const
    {
        const QStringList &first = m_result.loss.firstDocs;
        return first.isEmpty() ? QString() : '\r' + WithRest(first, m_result.loss.docs.size()) + '.';
    }

    // Gathers all the warnings into a single question, preset to No. Without a warning the copy is
    // accepted with no question.
    bool AcceptsCopy(const TDatabaseLogin &data)
    {
        TDatabase copy;
        copy.Connect(data);
        QStringList warnings;
        if (const QDateTime repaired = ReadLossRecord(copy).repaired; IsRecentLoss(repaired))
            warnings << "Esta cópia foi feita depois da reparação de " + DateText(repaired.date())
                            + ", em que se perderam dados, e também não os tem. Uma cópia de antes dela pode tê-los.";
        const QString day = m_result.backupDay.isValid() ? " (" + DateText(m_result.backupDay) + ')' : QString();
        if (!m_result.loss.docs.isEmpty())
            warnings << QString("Documentos de clientes emitidos depois desta cópia%1, que se perdem: %2.")
                                .arg(day, QString::number(m_result.loss.docs.size()))
                            + FirstLostDocs();
        if (m_result.loss.otherDocs)
            warnings << "Perdem-se as compras, os pagamentos e as folhas de obra registados depois desta cópia" + day
                            + ":\r" + m_result.loss.otherNames.join(", ") + '.';
        if (m_result.loss.unread && !m_unusable)
            warnings
                << "Os dados atuais estão danificados, e não se consegue saber que documentos foram emitidos depois"
                   " desta cópia"
                       + day + ": todos se perdem. \"Reparar dados\" pode salvá-los.";
        if (!m_result.loss.earlier.findings.isEmpty())
            warnings << (m_result.loss.partlyBack
                             ? "Esta cópia traz de volta parte do que se perdeu antes, mas não isto:\r"
                             : "Esta cópia também não tem o que se perdeu antes:\r")
                            + LossList(m_result.loss.earlier.findings)
                            + "\rSe houver outra que o tenha, restaurar essa.";
        if (!m_withoutLines.empty())
            warnings << "Esta cópia está incompleta. " + TextOf(m_withoutLines);
        copy.Disconnect();
        warnings += DoubtsOfDocs(data);
        return warnings.isEmpty() || m_run.ask.Confirm(warnings.join("\r\r") + GoOn, TAsk::Preset::No);
    }

    // Whether its documents are as they were issued.
    QStringList DoubtsOfDocs(const TDatabaseLogin &data)
    {
        // Comparing with the present data needs data that can be read; without them only what the
        // copy shows by itself is tested. A copy that raised doubts, or could not be checked, is
        // marked so that Replace leaves it to be looked at.
        TDocsFromOutside docs(data, m_run.Step("A conferir os documentos...", 85, 88));
        if (!m_unusable && !m_result.loss.unread) {
            const TDatabaseLogin present = TDatabase::Main().Login();
            m_exclusive.Disconnected([&] { docs.CompareWith(present); });
        }
        constexpr int MostNamed = 12;
        QStringList doubts;
        if (const QString changed = docs.Changed(); !changed.isEmpty())
            doubts << "Esta cópia tem documentos que não estão como foram emitidos: " + changed
                          + ".\rForam alterados fora do programa, talvez por quem alterou o ficheiro para prejudicar a"
                          + " empresa.";
        if (const QStringList &missing = docs.Missing(); !missing.isEmpty())
            doubts << "Faltam documentos a meio das séries desta cópia: " + FirstOf(MostNamed, missing)
                          + ".\rSe houver outra cópia que os tenha, restaurar essa.";
        if (docs.HaveOtherKey())
            doubts << "Esta cópia tem outras chaves do que os dados atuais, e por isso não se consegue saber se os seus"
                      " documentos estão como foram emitidos. Se as chaves não foram substituídas depois dela, o"
                      " ficheiro pode ter sido alterado para prejudicar a empresa.";
        // Whoever restores them all the same leaves them to a supervisor.
        m_unchecked = !doubts.isEmpty() || !docs.WereChecked();
        return doubts;
    }

    // Nobody knows what else was entered since the backup. Answers where it lies, if there was room.
    QString KeepPresent()
    {
        // The path comes back empty when the copy failed and the user goes on all the same.
        // Declining raises Cancelled, before the present data have been replaced.
        const TDatabaseLogin kept = KeptDatabase(BesideDatabase({}));
        try {
            m_exclusive.KeepAs(kept);
            return kept.database;
        } catch (const EDatabaseError &error) {
            TFirebirdServices(kept).Remove();
            if (!m_run.ask.Confirm(
                    "Não foi possível guardar os dados atuais antes de os substituir.\r\r" + error.Text() + GoOn,
                    TAsk::Preset::No))
                Cancel();
        }
        return {};
    }

    static bool HasNoDocuments()
    {
        // The second argument is the answer for damaged data. Here it is true: documents that
        // cannot be read count as lost, which lets Accepts take an older backup.
        return UnlessDamaged([] { return !RowExists("SELECT 1 FROM DOC_CAB_CLI"); }, true);
    }

    // As a first start has made it.
    static bool IsUnused()
    {
        // Here damage answers false, contrary to HasNoDocuments: data that cannot be read are not
        // taken for unused, and the place where they are kept is still told.
        return UnlessDamaged(
            [] {
                return !RowExists(
                    "SELECT 1 FROM DOC_CAB_CLI UNION ALL SELECT 1 FROM DOC_CAB_FORN UNION ALL"
                    " SELECT 1 FROM ARTIGOS UNION ALL SELECT 1 FROM CLIENTES UNION ALL"
                    " SELECT 1 FROM FORNECEDORES");
            },
            false);
    }

    // The log may have failed to note it.
    static bool HasLostByRepair()
    {
        return UnlessDamaged([] { return IsRecentLoss(ReadLossRecord().repaired); }, false);
    }

    // Where the documents are lost, the restore is compared with those of the last backup.
    void RecordDocuments()
    {
        // The user is read now, while the present data are in place, because the entries after the
        // exchange name the same person. This comes before the early returns, so it is set even
        // when no record is made.
        WriteBackupHistory([&](TBackupLog &log) {
            if (!m_unusable)
                m_user = CurrentLogUser();
            // Not even by the process that compares.
            if (m_result.loss.unread)
                return;
            // Connected only where the data are unusable; the record is otherwise taken from the
            // main connection. An empty database gets no record if the log knows a backup, so that
            // the documents of that backup remain the last ones recorded.
            TDatabase damaged;
            if (m_unusable)
                damaged.Connect(*m_unusable);
            else if (HasNoDocuments() && !log.LastBackup().file.isEmpty())
                return;
            log.AddRecord(TBackupLog::BeforeRestore, m_file, m_user,
                          m_run.Step("A registar os documentos atuais...", 88, 92),
                          m_unusable ? damaged : TDatabase::Main());
        });
    }

    // No restore fails for their sake.
    void KeepWaitingBills(const TDatabaseLogin &data) const
    {
        if (m_unusable || HasNoDocuments())
            return;
        try {
            TDatabase restored;
            restored.Connect(data);
            TakeWaitingBillsAlong(restored);
        } catch (const EDatabaseError &error) {
            qWarning("The pending bills are those of the backup: %s", qPrintable(error.Detail()));
        }
    }

    // The order is what protects the data: record the present documents, compare again, write the
    // notes into the restored database, keep the present one, and only then exchange them. Cancel
    // can still end the run until the exchange.
    TRestoreResult Replace(const TDatabaseLogin &data, const QString &reason)
    {
        RecordDocuments();
        // Again, since a till may have come in while this workstation had no connection, or others stood in for the
        // data.
        CompareWithPresent(data);
        // The loss, the mark for the later check and the pending bills are written into the
        // restored database after this point, while it is still a scratch database. They take
        // effect together with it.
        if (!m_run.Replace(92))
            Cancel();
        EnterLoss(data, m_result.loss, ServerNow());
        if (m_unchecked)
            LeaveUnchecked(data);
        KeepWaitingBills(data);
        WriteBackupHistory([&data](TBackupLog &log) {
            TDatabase restored;
            restored.Connect(data);
            log.AllowInPlaceOfLast(restored);
        });
        m_result.wasDamaged = m_unusable || m_result.loss.unread;
        // Has to be asked before the exchange, while the main connection still shows the old data.
        // Damaged data count as missed without a look at the tables.
        const bool isMissed = m_result.wasDamaged || !IsUnused();
        const QString kept = m_unusable ? SetAside(*m_unusable, m_run.ask) : KeepPresent();
        // The present data are set aside in either case, but the place is told only when they held
        // something that could be missed.
        if (isMissed)
            m_result.keptDatabase = kept;
        // The connection that protected the scratch database would now stand in the way of moving
        // it. The guard in Run disconnects again later, which covers the ways out that do not come
        // here.
        m_hold.Disconnect();
        m_exclusive.PutInPlace(data, m_unusable);
        Log("Cópia de segurança restaurada: " + QFileInfo(m_file).fileName());
        // After the exchange, so that the restore is logged only once it has happened and the new
        // record lists the documents now in use. Its number goes into the result.
        WriteBackupHistory([&](TBackupLog &log) {
            log.AddRestore(m_file, reason, m_user);
            m_result.logRecord =
                log.AddRecord(TBackupLog::Restored, m_file, m_user, m_run.Step("A registar o restauro...", 93, 100));
        });
        // Those in memory belong to the data that went.
        ForgetKeys();
        m_result.end = TRunEnd::Done;
        return m_result;
    }

    const QString &m_file;
    const TRunContext &m_run;
    const std::optional<TDatabaseLogin> &m_unusable;
    TExclusiveMode m_exclusive;
    TDatabase m_hold;
    std::vector<TDocWithoutLines> m_withoutLines;
    bool m_unchecked = false;  // the next login looks whether the documents are as they were issued
    TRestoreResult m_result;
    TLogUser m_user{"(sem sessão)", {}};
};

}  // namespace

// Answers with an empty result both for a cancelled run, which stays silent, and for an error,
// which is logged and told. The run object is a temporary, so its exclusive mode has already ended
// when the message appears.
TRestoreResult RunRestore(const QString &file, const TRunContext &run, const std::optional<TDatabaseLogin> &unusable)
{
    try {
        return TRestoreRun(file, run, unusable).Run();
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
