#include "backup/rescue.h"

#include "backup/grlbackrestib.h"
#include "backup/ground/scratchdatabase.h"
#include "backup/log/backuplog.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "platform/database/createdatabase.h"
#include "platform/database/firebirdservices.h"
#include "platform/forms/waitcursor.h"

#include <QFileInfo>

using Mode = TGrlBackRestIB::Mode;

static bool Ask(const QString &question)
{
    return ShowGrlMessage(question, GrlKind::Error, gbYes | gbNo | gbEnterNo) == mrYes;
}

// The folder of the backups was a setting in the data, but the log lies beside them.
static QString LastBackupFile()
{
    QString file;
    WriteBackupHistory([&file](TBackupLog &log) { file = log.LastBackup().file; });
    return QFileInfo(file).isFile() ? file : QString();
}

// The runs need a business database: for the time, the structure and the name of the application. An empty one stands
// in under another name, so that no later start can take it for the business's.
static bool RunWithStandIn(Mode mode, const TDatabaseLogin &unusable)
{
    try {
        TDatabase::Main().Disconnect();
        const TScratchDatabase standIn(unusable, Scratch::StandIn);
        const auto disconnect = qScopeGuard([] { TDatabase::Main().Disconnect(); });
        {
            const TWaitCursor wait;
            CreateDatabase(standIn.Login());
            TDatabase::Main().Connect(standIn.Login());
        }
        TGrlBackRestIB window({.mode = mode, .startsItself = mode == Mode::Repair, .unusable = unusable});
        if (mode == Mode::Restore)
            window.SetPath(LastBackupFile());
        return window.ShowModal() == mrOk;
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::InUse) {
            ShowGrlMessage("Outro posto está a recuperar os dados. Sair do programa, e abri-lo quando ele terminar.");
            return false;
        }
        ShowGrlMessage("Não é possível recuperar os dados nesta localização:\r" + unusable.database + "\r\r["
                           + error.Text() + "]\r\rSe o disco se perdeu, criar uma base de dados nova noutra localização"
                           + " e restaurar nela a cópia de segurança, no menu Diversos.",
                       GrlKind::Error);
        return false;
    }
}

// Nothing can be put beside an alias, and a database that does not open cannot say which file it is.
static bool IsAlias(const TDatabaseLogin &login)
{
    return TDatabase::IsRemotePath(login.database)
           && !login.database.section(':', 1).contains(QRegularExpression(R"([/\\])"));
}

static TRescue RescueDamaged(const TDatabaseLogin &damaged)
{
    const QString failure = "A base de dados está danificada, e o programa não pode abrir com ela como está.\r\r";
    if (IsAlias(damaged)) {
        ShowGrlMessage(failure + "Para a reparar ou restaurar uma cópia de segurança, indicar neste posto o caminho do"
                           + " seu ficheiro no servidor, em vez do nome " + damaged.database + '.',
                       GrlKind::Error);
        return TRescue::Elsewhere;
    }
    if (ShowGrlMessage(failure + "Pode tentar-se repará-la, sem perder o ficheiro atual, ou restaurar uma cópia de"
                           + " segurança. Os outros postos têm de sair do programa.\r\rVerificar e reparar os dados?",
                       GrlKind::Error, gbYes | gbNo)
            == mrYes
        && RunWithStandIn(Mode::Repair, damaged))
        return TRescue::Done;
    if (!Ask("Os dados continuam danificados. Com Não, o programa termina e volta a perguntar ao abrir.\r\r"
             "Restaurar uma cópia de segurança?"))
        return TRescue::Declined;
    return RunWithStandIn(Mode::Restore, damaged) ? TRescue::Done : TRescue::Elsewhere;
}

// Damage inside a database that opens can be mended.
static bool Opens(const TDatabaseLogin &login)
{
    try {
        if (!TDatabase::IsRemotePath(login.database)) {
            TFirebirdServices(login).TryConnecting();
            return true;
        }
    } catch (const EDatabaseError &) {
        // There is nothing to repair.
    }
    return false;
}

TRescue RescueLostDatabase(const TDatabaseLogin &lost, const QString &failure)
{
    SetCurrentUser(0);
    TDatabase::Main().Disconnect();
    if (Opens(lost))
        return RescueDamaged(lost);
    const bool restored =
        !IsAlias(lost)
        && Ask(failure
               + "Se a base de dados se perdeu, os dados podem ser recuperados de uma cópia de segurança. Se apenas"
               + " mudou de lugar, responder Não para indicar onde está.\r\rRestaurar uma cópia de segurança?")
        && RunWithStandIn(Mode::Restore, lost);
    return restored ? TRescue::Done : TRescue::Elsewhere;
}

static TDatabaseLogin BusinessFile()
{
    const TDatabaseLogin login = TDatabase::Main().Login();
    if (!TDatabase::IsRemotePath(login.database))
        return login;
    try {
        // After some errors the engine answers a connection no more.
        TDatabase::Main().Connect(login);
        return BesideDatabase({});
    } catch (const EDatabaseError &) {
        return login;
    }
}

bool RescueDamagedDatabase()
{
    SetCurrentUser(0);
    const TDatabaseLogin damaged = BusinessFile();
    // While the question stands here, another workstation may be at the repair.
    TDatabase::Main().Disconnect();
    return RescueDamaged(damaged) == TRescue::Done;
}
