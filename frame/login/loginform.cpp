/*
 * Carries a login from the typed name and password to an entered user, for the dialogs derived
 * from it. Exec clears the current user and shows the window; TryLogin turns each answer of
 * CheckLogin into a message, a refusal or, through EnterAs, the end of the dialog. Refuse counts
 * towards the limit, and Recover leads back into TryLogin.
 */
#include "frame/login/loginform.h"

#include "frame/forms/grlmessage.h"
#include "frame/login/entrance.h"
#include "frame/login/grlloginsetdlg.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "platform/database/database.h"
#include "platform/forms/waitcursor.h"

constexpr int MaxAttempts = 3;

TLoginForm::TLoginForm(bool approves, QWidget *owner) : TGrlForm(owner), m_approves(approves)
{
    lbOperacao->setWordWrap(true);
    lbOperacao->hide();
}

void TLoginForm::ShowOperation(const QString &operation)
{
    lbOperacao->setText("Autorização para: " + operation);
    lbOperacao->setVisible(!operation.isEmpty());
}

bool TLoginForm::Exec()
{
    SetCurrentUser(0);
    // If entering does not succeed here, the ordinary window follows.
    if (const auto user = LoneBuiltInUser();
        user && !user->hasPassword && EnterAs(*user, m_approves, this) == Entrance::Entered)
        return true;
    return ShowModal() == mrOk;
}

void TLoginForm::TryLogin(const QString &login, const QString &password)
{
    try {
        // The inner block takes the wait cursor away before a message or dialog opens.
        TLoginCheck check;
        {
            const TWaitCursor wait;
            // The window may have stood open all night. Nobody works here yet who could lose anything.
            if (!m_approves && !TDatabase::Main().Alive())
                TDatabase::Main().Connect(TDatabase::Main().Login());
            check = CheckLogin(login, password);
        }
        switch (check.answer) {
        case TLoginCheck::Wrong: PasswordWrong(); break;
        case TLoginCheck::TooSoon: MustWait(check.secondsToWait); break;
        case TLoginCheck::Barred:
            ShowGrlMessage("Não está autorizado a entrar na aplicação.", GrlKind::Error, gbOk, {.owner = this});
            reject();
            break;
        case TLoginCheck::Accepted:
            // A right password does not help here: it uses up one of the attempts.
            if (m_approves && !IsSupervisor(check.user.code)) {
                Refuse("Este utilizador não é supervisor.");
                break;
            }
            // Giving up the new password or keeping the other session closes the window as
            // cancelled.
            CloseWith(EnterAs(check.user, m_approves, this) == Entrance::Entered ? mrOk : mrCancel);
            break;
        }
    } catch (const EDatabaseError &error) {
        ShowGrlMessage("Não foi possível entrar.\r" + error.Text(), GrlKind::Error, gbOk, {.owner = this});
    }
}

void TLoginForm::Recover(int userCode, const QString &login)
{
    QString password;
    switch (ExecPasswordRecovery(password, userCode)) {
    // The new password takes the normal way in, so the tests for barred users and supervisors
    // apply to it too.
    case Recovery::Recovered: TryLogin(login, password); break;
    case Recovery::Refused: reject(); break;
    case Recovery::Nothing: break;
    }
}

void TLoginForm::Refuse(const QString &text)
{
    ShowGrlMessage(text, GrlKind::Error, gbOk, {.owner = this});
    // The first two refusals leave the window open, the third closes it.
    if (++m_attempts == MaxAttempts)
        reject();
}

void TLoginForm::MustWait(int seconds)
{
    ShowGrlMessage(TooSoonText(seconds), GrlKind::Error, gbOk, {.owner = this});
}
