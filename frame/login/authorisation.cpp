/*
 * Decides whether a restricted operation may go on and, where the current user may not do it, lets
 * a supervisor log in just for that. A TVisit remembers user and company before the login changes
 * them and restores both on every way out. TButtonGuard stands apart from this: its objects share
 * one set of the widgets whose handlers are running.
 */
#include "frame/login/authorisation.h"

#include "frame/data/adminlog.h"
#include "frame/login/entrance.h"
#include "frame/start/session.h"
#include "frame/start/sessiontimer.h"
#include "frame/users/rights.h"
#include "frame/users/usercolors.h"

#include <QSet>

namespace {

// Brings the user of this workstation back, however the supervisor's visit ends.
class TVisit
{
public:
    TVisit() { EnableSessionTimer(false); }
    ~TVisit()
    {
        SetCurrentCompanyId(company);
        if (CurrentUserCode() != m_user) {
            SetCurrentUser(m_user);
            ApplyUserColors(m_user);
        }
        EnableSessionTimer(true);
    }
    TVisit(const TVisit &) = delete;
    TVisit &operator=(const TVisit &) = delete;

    const int company = CurrentCompanyId();

private:
    const int m_user = CurrentUserCode();
};

}  // namespace

bool AuthoriseOperation(bool checkOnly, const QString &operation)
{
    if (IsSupervisor(CurrentUserCode()) || HasOtherRight(AuthorisationRight))
        return true;
    if (checkOnly)
        return false;
    // Must stand before ExecLogin, which can leave 0 as the current user when the login is given
    // up.
    const TVisit visit;
    if (!ExecLogin(true, operation) || !IsSupervisor(CurrentUserCode()))
        return false;
    // The entry names the supervisor, and the company in which the operation was done.
    SetCurrentCompanyId(visit.company);
    AdminLog(LogCategory::Settings, 0,
             operation.isEmpty() ? "Autorização de operação." : "Autorização de operação (" + operation + ").");
    return true;
}

static QSet<QWidget *> &Busy()
{
    static QSet<QWidget *> buttons;
    return buttons;
}

TButtonGuard::TButtonGuard(QWidget *button) : m_button(button), m_first(!button || !Busy().contains(button))
{
    Busy() << button;
}

TButtonGuard::~TButtonGuard()
{
    // A nested guard leaves the entry alone, because it still belongs to the outer one.
    if (m_first)
        Busy().remove(m_button);
}
