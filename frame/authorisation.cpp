/*
 * Lets an operation through on the user's own rights or on those of a supervisor who logs in for
 * the moment, and marks buttons as busy while a TButtonGuard lives.
 */
#include "frame/authorisation.h"

#include "frame/adminlog.h"
#include "frame/entrance.h"
#include "frame/rights.h"
#include "frame/session.h"
#include "frame/sessiontimer.h"
#include "frame/usercolors.h"

#include <QSet>

constexpr int AuthorisationRight = 400;

bool AuthoriseOperation(bool checkOnly, const QString &operation)
{
    if (IsSupervisor(CurrentUserCode()) || HasOtherRight(AuthorisationRight))
        return true;
    if (checkOnly)
        return false;
    // The login can change both, so they are kept here and put back whether or not it succeeds;
    // the user only after the log entry is written.
    const int user = CurrentUserCode();
    const int company = CurrentCompanyId();
    EnableSessionTimer(false);
    const bool authorised = ExecLogin(true) && IsSupervisor(CurrentUserCode());
    // The entry names the supervisor.
    SetCurrentCompanyId(company);
    if (authorised)
        AdminLog(LogCategory::Settings, 0, operation.isEmpty() ? "Autorização de operação." : "Autorização de operação (" + operation + ").");
    SetCurrentUser(user);
    ApplyUserColors(user);
    EnableSessionTimer(true);
    return authorised;
}

static QSet<QWidget *> &Busy()
{
    static QSet<QWidget *> buttons;
    return buttons;
}

// Only the guard that found the button free releases it; a nested one leaves the mark alone.
TButtonGuard::TButtonGuard(QWidget *button) : m_button(button), m_first(!Busy().contains(button))
{
    Busy() << button;
}

TButtonGuard::~TButtonGuard()
{
    if (m_first)
        Busy().remove(m_button);
}
