/*
 * Gives the rest of the program its ways into backup, restore, repair and upgrade. Those with a
 * user open a TGrlBackRestIB in the mode wanted and turn its modal result or MadeBackup into an
 * answer, while the scheduled job calls RunBackup without a window and has its questions answered
 * by TUnattendedAsk. Backups and the removal of leftovers go through LockBackupRun. A scheduled
 * backup that goes wrong leaves a note, which TellUnattendedFailure takes away and shows.
 */
#include "backup/backupentries.h"

#include "backup/grlbackrestib.h"
#include "backup/ground/scratchdatabase.h"
#include "backup/runs/backuprun.h"
#include "backup/upgrade/copychecks.h"
#include "certification/ataccess.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/cleanend.h"
#include "frame/start/connection.h"
#include "platform/database/damage.h"
#include "platform/database/firebirdservices.h"
#include "platform/system/settings.h"

using Mode = TGrlBackRestIB::Mode;

// Callers test the pointer alone: after Release it is still not null, so a run on a local database
// goes on like one that holds the lock.
std::unique_ptr<TRowLock> LockBackupRun()
{
    auto lock = BloquearComunicacao("ExecBackupIBctrl", AppPropOwner::WorkstationJobs);
    // A file of this computer has one workstation, and is lent to the process that backs it up.
    if (lock && !TDatabase::Main().IsRemote())
        lock->Release();
    return lock;
}

static bool WantsBackup(int interval, const TBackupDue &due, QWidget *owner)
{
    if (interval == 0)
        return TWindowAsk(owner).Confirm("Criar \"Cópia de Segurança\"?");
    return ShowGrlMessage("Não existe registo de uma \"Cópia de Segurança\" nos últimos " + QString::number(due.days)
                              + " dias.\r\rCriar agora?",
                          GrlKind::Warning, gbYes | gbNo, {.owner = owner})
           == mrYes;
}

TBackupOutcome ExecuteBackup(TBackupOccasion occasion, bool mayConfigure, QWidget *owner)
{
    using enum TBackupOccasion;
    const TBackupSettings settings = LoadBackupSettings();
    const TBackupDue due = occasion == Start ? CheckBackupSchedule(settings.interval) : TBackupDue();
    if ((occasion == Start && !due.proposed) || (occasion == Close && !settings.atClose))
        return TBackupOutcome::NotMade;
    // Not kept while questions stand open, which would hold others up for as long.
    if (!LockBackupRun()) {
        if (occasion != Start && occasion != Close)
            TWindowAsk(owner).Tell(LockedElsewhere);
        return TBackupOutcome::NotMade;
    }
    // The answer when the user declines or the window closes without a backup. With an interval of
    // 7, a last backup 10 days ago and work on a later day, it is Overdue; where the schedule
    // merely proposes, it is NotMade.
    const TBackupOutcome without = due.compulsory ? TBackupOutcome::Overdue : TBackupOutcome::NotMade;
    if (occasion == Start && !settings.automatic) {
        if (!WantsBackup(settings.interval, due, owner))
            return without;
        // Another workstation may have been quicker.
        if (settings.interval > 0 && !CheckBackupSchedule(settings.interval).proposed)
            return TBackupOutcome::NotMade;
    }
    // Takes the lock itself and has let it go again by the time the window's own run asks for it.
    ClearBackupLeftovers();
    // A run that starts itself does not ask before replacing a file, and one at the start reports
    // success only if the notification is ticked.
    TGrlBackRestIB window({.startsItself = occasion == Close || (occasion == Start && settings.automatic),
                           .mayConfigure = mayConfigure,
                           .opensOnConfiguration = occasion == Configuration,
                           .mayAnonymise = occasion == Menu,
                           .tellsEnd = occasion != Start},
                          owner);
    window.ShowModal();
    return window.MadeBackup() ? TBackupOutcome::Made : without;
}

namespace {

// What would be a message goes to whoever reads the output of the scheduled job.
class TUnattendedAsk : public TAsk
{
public:
    void Tell(const QString &text, Tone) override
    {
        // The carriage returns become spaces, so that a message is one line of output, while
        // lastTold keeps the text as it came for the note.
        qWarning("%s", qUtf8Printable(text.simplified()));
        lastTold = text;
    }
    // Nobody is there to agree, so a question counts as refused, whatever its preset.
    bool Confirm(const QString &, Preset) override { return false; }
    std::optional<QString> Input(const QString &, const QString &, int) override { return {}; }

    QString lastTold;
};

}  // namespace

// Kept in the database, where a supervisor at any workstation meets it; at this one, if the database was not reached.
static const QString FailureNote = "FalhaCCS";

static void NoteFailure(const QString &what, const QString &reason)
{
    // The argument goes between the name of the computer and the time, so it has to be a predicate
    // such as "falhou".
    const QString note = "A cópia de segurança agendada no posto " + QSysInfo::machineHostName().toUpper() + ' ' + what
                         + " em " + QDateTime::currentDateTime().toString("dd-MM-yyyy 'às' HH:mm") + ".\r\r" + reason;
    const bool shared =
        TDatabase::Main().Connected() && SetAppPropHuge(FailureNote, note, AppPropOwner::WorkstationJobs);
    if (!shared && !SetWorkstationSetting(FailureNote, note))
        qWarning("Nobody will be told of the failure.");
}

// Empty when there is none.
static QString TakeFailureNote()
{
    const QString shared = GetAppPropHuge(FailureNote, AppPropOwner::WorkstationJobs);
    const QString own = WorkstationSetting(FailureNote);
    // Each place is emptied only if it held something. If that fails the note is still returned,
    // and comes up again at the next call.
    if ((!shared.isEmpty() && !SetAppPropHuge(FailureNote, {}, AppPropOwner::WorkstationJobs))
        || (!own.isEmpty() && !SetWorkstationSetting(FailureNote, {})))
        qWarning("The note of a failed backup stays.");
    return own.isEmpty() ? shared : own;
}

static TBackupResult BackUpUnattended(TAsk &ask)
{
    const auto lock = LockBackupRun();
    // Done without a file: another workstation is backing up, so ExecuteUnattendedBackup leaves no
    // note.
    if (!lock)
        return {.end = TRunEnd::Done};
    // Beforehand, or the backup would hold it and a restore bring it back.
    TakeFailureNote();
    TBackupOrder order{.settings = LoadBackupSettings()};
    if (order.settings.folder.isEmpty())
        order.settings.folder = DefaultBackupFolder();
    if (IsOnDatabaseDisk(order.settings.folder))
        LogBackup(SameDiskWarning);
    return RunBackup(order, {ask});
}

int ExecuteUnattendedBackup()
{
    TUnattendedAsk ask;
    const TDamageWatch damage;
    TBackupResult result{.exitCode = BackupExit::NotMade};
    try {
        ConnectUnattended();
        result = BackUpUnattended(ask);
    } catch (const EDatabaseError &error) {
        ask.Tell(error.Text(), TAsk::Tone::Error);
        EndUse();
    }
    // One note at most, for the first case that applies. HasLostItsDisk comes last and only with a
    // file, because besides answering it records where the folder lies.
    if (result.end != TRunEnd::Done)
        // Whoever reads it may have come through a repair or a restore.
        NoteFailure("falhou", damage.Seen() ? "A base de dados estava então danificada." : ask.lastTold);
    else if (!result.logFailure.isEmpty())
        NoteFailure("foi efetuada, mas não ficou registada,", result.logFailure);
    else if (!result.notVerified.isEmpty())
        NoteFailure("foi efetuada, mas não foi verificada,", result.notVerified);
    else if (const QString folder = QFileInfo(result.file).path(); !result.file.isEmpty() && HasLostItsDisk(folder))
        NoteFailure("foi efetuada, mas no disco da base de dados,",
                    "As cópias anteriores ficaram noutro disco, que já não está ligado à pasta " + folder + '.');
    return result.exitCode;
}

void TellUnattendedFailure(TAsk &ask)
{
    if (const QString note = TakeFailureNote(); !note.isEmpty())
        ask.Tell(
            note
            + "\r\rResolver a causa, se ainda existir, e criar uma cópia em \"Diversos\\Criar cópia de segurança\".");
}

void ClearBackupLeftovers()
{
    try {
        // Kept to the end of the try block, so that no other workstation can begin a backup while
        // the databases are being removed.
        const auto lock = LockBackupRun();
        // Another workstation may be making or checking the data that it wants to put in place.
        if (!lock
            || RowExists("SELECT 1 FROM MON$CONTEXT_VARIABLES WHERE MON$VARIABLE_NAME = :NAME",
                         {{"NAME", ExclusiveSession}}))
            return;
        // In the folder of the backups the next one clears up: its server may not answer, and nobody could begin to
        // work.
        RemoveScratchDatabases();
    } catch (const EDatabaseError &error) {
        qWarning("What an earlier run has left stays: %s", qPrintable(error.Detail()));
    }
}

bool ShowRestoreDialog(QWidget *owner)
{
    return TGrlBackRestIB({.mode = Mode::Restore}, owner).ShowModal() == mrOk;
}

// True lets the start go on: the data arrived, or there were none within reach. A lost connection
// is thrown on; other errors leave complete false and end in the message about an incomplete copy.
bool RestoreUpdateBackup()
{
    TDatabase copy;
    bool complete = false;
    bool inUse = false;
    try {
        const TDatabaseLogin update = BesideDatabase("Upd");
        if (QFile::exists(update.database)) {
            const TDamageIn data(TDamageIn::Others);
            TFirebirdServices(update).TryOpening();
        }
        copy.Connect(update);
        // This connection is counted too, so 1 means nobody else and 2 that another is at work on
        // the copy. The system flag keeps the engine's own attachments out.
        inUse = copy.Row("SELECT COUNT(*) FROM MON$ATTACHMENTS WHERE MON$SYSTEM_FLAG = 0")->first().toInt() > 1;
        complete = !IsIncompleteCopy(copy);
    } catch (const EDatabaseError &error) {
        // One that is there and cannot be read stops the start: it may hold all the data.
        if (error.GetKind() == EDatabaseError::NotFound || error.GetKind() == EDatabaseError::NoPermission
            || error.Detail().contains("not allowed by server configuration"))
            return true;
        if (error.GetKind() == EDatabaseError::ConnectionLost)
            throw;
    }
    copy.Disconnect();
    if (inUse)
        ShowGrlMessage(
            "Restauro da cópia de segurança da atualização em curso.\r\r"
            "Aguardar até que a operação esteja concluída.");
    else if (!complete)
        ShowGrlMessage(
            "Cópia de segurança da atualização incompleta.\r\rContactar os serviços da Orvik para tentar "
            "resolver o problema.\r\rImpossível concluir o restauro dos dados.",
            GrlKind::Error);
    // The window opens only for a copy that is whole and free. It has to start itself, because
    // this mode shows neither button.
    return !inUse && complete && TGrlBackRestIB({.mode = Mode::UpdateCopy, .startsItself = true}).ShowModal() == mrOk;
}

bool UpgradeOlderData()
{
    // Starts itself as this mode has no start button; closing the window without a finished run
    // answers false.
    return TGrlBackRestIB({.mode = Mode::OlderData, .startsItself = true}).ShowModal() == mrOk;
}

bool ShowVerifyRepairDialog(QWidget *owner)
{
    return TGrlBackRestIB({.mode = Mode::Repair}, owner).ShowModal() == mrOk;
}
