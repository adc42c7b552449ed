#include "frame/start/session.h"

#include "frame/data/adminlog.h"
#include "frame/data/sql.h"

#include <QDateTime>

static int companyId = 0;
static int userCode = 0;
static QString userName;
// Whose session is open here. The time of its login tells it from a later one of the same user.
static int loginUser = 0;
static QDateTime loginTime;

int CurrentCompanyId()
{
    return companyId;
}

void SetCurrentCompanyId(int id)
{
    companyId = id;
}

int CurrentUserCode()
{
    return userCode;
}

// The display name; the login or the code where there is none.
static QString UserName(int code)
{
    for (const char *column : {"NOME", "LOGIN"}) {
        const QString name = GetFldVal("USERS", "CODIGO_UTILIZADOR = " + QString::number(code), column).toString();
        if (!name.isEmpty())
            return name;
    }
    return "Utiliz. " + QString::number(code);
}

void SetCurrentUser(int code)
{
    userCode = code;
    userName = code == 0 ? QString() : UserName(code);
}

QString GetCurrentUserName()
{
    return userName;
}

static bool IsOwnSession()
{
    return loginTime.isValid() && loginUser == userCode;
}

bool OpenUserSession(int code)
{
    const TParams key{{"USER_CODE", code}};
    TTransaction transaction;
    // Two workstations at the same moment queue here.
    const auto row = ReadRow(
        "SELECT UTILIZACAO, DATA_ULTIMA_ENTRADA FROM USERS WHERE CODIGO_UTILIZADOR = :USER_CODE WITH LOCK", key);
    if (!row)
        throw EDatabaseError(EDatabaseError::RecordChanged, "Este utilizador já não existe.");
    const bool isOwn = loginUser == code && loginTime.isValid() && row->Moment("DATA_ULTIMA_ENTRADA") == loginTime;
    if (row->Flag("UTILIZACAO") && !isOwn)
        return false;
    const QVariant time = ReadValue(
        "UPDATE USERS SET UTILIZACAO = 'S', DATA_ULTIMA_ENTRADA = CURRENT_TIMESTAMP(3)"
        " WHERE CODIGO_UTILIZADOR = :USER_CODE RETURNING DATA_ULTIMA_ENTRADA",
        key);
    transaction.Commit();
    loginUser = code;
    loginTime = time.toDateTime();
    // Other workstations see by this who is really connected, and whom they wait for.
    TDatabase::Main().SetSessionValue("USER_CODE", QString::number(code));
    return true;
}

void CloseUserSession()
{
    if (!loginTime.isValid())
        return;
    // A session that the user has opened elsewhere since then goes on.
    TryExecSQL(
        "UPDATE USERS SET UTILIZACAO = 'N' WHERE CODIGO_UTILIZADOR = :USER_CODE AND DATA_ULTIMA_ENTRADA = :LOGIN_TIME",
        {{"USER_CODE", loginUser}, {"LOGIN_TIME", loginTime}});
    loginTime = {};
    try {
        // The connection stays open for the next user.
        for (const char *name : {"USER_CODE", "LABEL"})
            TDatabase::Main().SetSessionValue(name, {});
    } catch (const EDatabaseError &error) {
        qWarning("The session still looks open: %s (%s)", error.what(), qPrintable(error.Detail()));
    }
}

void MarkUserLoggedIn(const QString &logText)
{
    AdminLog(LogCategory::Login, 0, logText);
    try {
        TDatabase::Main().SetSessionLabel(userName + " (" + QSysInfo::machineHostName() + ")");
    } catch (const EDatabaseError &error) {
        qWarning("The session has no name: %s (%s)", error.what(), qPrintable(error.Detail()));
    }
}

void MarkUserLoggedOut(const QString &logText)
{
    AdminLog(LogCategory::Logout, 0, logText);
    if (IsOwnSession())
        CloseUserSession();
    else
        TryExecSQL("UPDATE USERS SET UTILIZACAO = 'N' WHERE CODIGO_UTILIZADOR = :USER_CODE", {{"USER_CODE", userCode}});
}

void MarkOthersLoggedOut()
{
    TryExecSQL("UPDATE USERS SET UTILIZACAO = 'N' WHERE CODIGO_UTILIZADOR <> :USER_CODE", {{"USER_CODE", userCode}});
}

bool CheckSessionActive()
{
    if (!IsOwnSession())
        return true;
    try {
        const auto row = TDatabase::Main().Row(
            "SELECT UTILIZACAO, DATA_ULTIMA_ENTRADA FROM USERS WHERE CODIGO_UTILIZADOR = :USER_CODE",
            {{"USER_CODE", userCode}});
        if (row && row->at(0).toString() == "S" && row->at(1).toDateTime() == loginTime)
            return true;
    } catch (const EDatabaseError &) {
        return true;
    }
    AdminLog(LogCategory::SessionEnded, 0, "Ligação Terminada Pelo Supervisor");
    return false;
}
