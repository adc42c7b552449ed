#include "frame/login/entrance.h"

#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/forms/grlmessage.h"
#include "frame/forms/progress.h"
#include "frame/login/grlloginsetdlg.h"
#include "frame/login/passwddlg.h"
#include "frame/login/passwordrules.h"
#include "frame/login/passwqdlg.h"
#include "frame/start/session.h"
#include "frame/users/usercolors.h"
#include "frame/users/users.h"
#include "platform/forms/scanguard.h"

#include <QEventLoop>
#include <QTimer>

// A workstation looks once a minute whether its session was ended.
constexpr int LongestWait = 120;
constexpr int StepMilliseconds = 500;

static void Pause(int milliseconds)
{
    QEventLoop loop;
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
}

static void EndOtherSession(const TLoginUser &user)
{
    BecomeUser(user);
    MarkUserLoggedOut("Sessão desligada pelo utilizador");
    TProgress progress("Terminando a sessão no outro posto…");
    for (int step = 0; step < LongestWait && IsConnectedElsewhere(user.code); ++step) {
        progress.Step(step * 100 / LongestWait);
        Pause(StepMilliseconds);
    }
}

Entrance EnterAs(const TLoginUser &user, bool approves, QWidget *owner)
{
    while (!approves && !OpenUserSession(user.code)) {
        if (ShowGrlMessage("Este utilizador já está ligado.\r\rDesligar a sessão anterior?", GrlKind::Confirmation,
                           gbYes | gbNo, {.owner = owner})
            != mrYes)
            return Entrance::Refused;
        EndOtherSession(user);
    }
    BecomeUser(user);
    ApplyUserColors(user.code);
    // The built-in user of a new database is asked for a password once the program stands.
    const bool needsPassword = !user.hasPassword && !LoneBuiltInUser();
    if ((needsPassword || IsPasswordChangeDue()) && !ExecLoginSetDlg()) {
        if (!approves)
            CloseUserSession();
        SetCurrentUser(0);
        return Entrance::GivenUp;
    }
    return Entrance::Entered;
}

bool ExecLogin(bool approves, const QString &operation)
{
    DeleteUnfinishedUser();
    // The main window keeps it by its menu item "Controlo de entrada rápido".
    if (GetAppProp("CFG_FLAG_ACCESS", AppPropOwner::Everybody).prop1 == "1")
        return ExecPassWQLogin(approves, false, operation);
    const QWidget *below = FrontWindow();
    TPasswordDlg dialog(approves);
    dialog.ShowOperation(operation);
    if (dialog.Exec())
        return true;
    // Over a sale, the next article may have been scanned into it.
    const QString name = dialog.edUtilizador->text().trimmed();
    if (approves && !name.isEmpty() && !RowExists("SELECT 1 FROM USERS WHERE LOGIN = :LOGIN", {{"LOGIN", name}}))
        HandDown(below, name, false);
    return false;
}
