#include "backup/rescue.h"

#include "backup/grlbackrestib.h"
#include "backup/log/backuplog.h"
#include "backup/runs/lostseries.h"
#include "backup/runs/missingdocs.h"
#include "backup/runs/scratchdatabase.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "platform/database/createdatabase.h"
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
        ShowGrlMessage("Não é possível recuperar os dados nesta localização:\r" + unusable.database + "\r\r["
                           + error.Text() + "]\r\rSe o disco se perdeu, criar uma base de dados nova noutra localização"
                           " e restaurar nela a cópia de segurança, no menu Diversos.",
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

bool RescueLostDatabase(const TDatabaseLogin &lost, const QString &failure)
{
    SetCurrentUser(0);
    return !IsAlias(lost)
           && Ask(failure
                  + "Se a base de dados se perdeu, os dados podem ser recuperados de uma cópia de segurança. Se apenas"
                    " mudou de lugar, responder Não para indicar onde está.\r\rRestaurar uma cópia de segurança?")
           && RunWithStandIn(Mode::Restore, lost);
}

static TDatabaseLogin BusinessFile()
{
    try {
        // After some errors the engine answers a connection no more.
        const TDatabaseLogin login = TDatabase::Main().Login();
        TDatabase::Main().Connect(login);
        return BesideDatabase({});
    } catch (const EDatabaseError &) {
        return TDatabase::Main().Login();
    }
}

static bool AcceptsRepaired(const TDatabaseLogin &repaired)
{
    const bool whole = MissingDocs(repaired).isEmpty();
    return TWindowAsk().Confirm(QString("Continuar com os dados como ficaram?\r\r")
                                    + (whole ? "Se se perderam registos e há" : "Faltam documentos. Se há")
                                    + " uma cópia de segurança recente, é melhor responder Não e restaurá-la.",
                                whole ? TAsk::Preset::Yes : TAsk::Preset::No);
}

static void GuardLostNumbers(const TDatabaseLogin &repaired)
{
    try {
        TDatabase::Main().Connect(repaired);
        TWindowAsk ask;
        OfferToCloseSeriesAfterRepair(ask);
    } catch (const EDatabaseError &error) {
        // The start that follows meets the same.
        qWarning("The repaired data cannot be read: %s", qPrintable(error.Detail()));
    }
}

bool RescueDamagedDatabase()
{
    SetCurrentUser(0);
    const TDatabaseLogin damaged = BusinessFile();
    if (IsAlias(damaged))
        return false;
    const bool repaired =
        Ask("A base de dados está danificada. Pode tentar-se repará-la, ou restaurar uma cópia de segurança. Os outros"
            " postos têm de sair do programa.\r\rVerificar e reparar os dados?")
        && RunWithStandIn(Mode::Repair, damaged);
    const bool accepted = repaired && AcceptsRepaired(damaged);
    if (!accepted && Ask("Restaurar uma cópia de segurança?") && RunWithStandIn(Mode::Restore, damaged))
        return true;
    // Also for whoever wants neither: the next start opens the repaired data without a word.
    if (repaired)
        GuardLostNumbers(damaged);
    return accepted;
}
