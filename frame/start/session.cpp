/*
 * Keeps a user's session in two places: the row in USERS, with its flag UTILIZACAO and the time of
 * the last login, and the static variables here. OpenUserSession writes both, CheckSessionActive
 * later compares them, and closing or disconnecting clears the flag. FreeSessions clears flags
 * too, but leaves a mark in APP_PROPS for each, by which a workstation can take its session back
 * at its next check. SetCurrentUser is separate from this, and the check applies only while both
 * name the same user.
 */
#include "frame/start/session.h"

#include "frame/data/adminlog.h"
#include "frame/data/sql.h"

#include <QDateTime>

// A setting of each user whose session was set free.
static const QString FreedMark = "SessaoLibertada";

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

// False when there was none.
static bool ForgetFreedSession(int code)
{
    return ExecSQLCounted("DELETE FROM APP_PROPS WHERE CODIGO_UTILIZADOR = :USER_CODE AND PROPNAME = :MARK",
                          {{"USER_CODE", code}, {"MARK", FreedMark}})
           > 0;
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
    // The same user may enter again where his session already is. A login elsewhere has changed
    // the time, and then the flag refuses him.
    const bool isOwn = loginUser == code && loginTime.isValid() && row->Moment("DATA_ULTIMA_ENTRADA") == loginTime;
    if (row->Flag("UTILIZACAO") && !isOwn)
        return false;
    // A mark left from before would let this new session count as open even after its flag was
    // cleared.
    ForgetFreedSession(code);
    // Milliseconds are what QDateTime can hold, so the time that comes back equals the stored one
    // in later comparisons.
    const QVariant time = ReadValue(
        "UPDATE USERS SET UTILIZACAO = 'S', DATA_ULTIMA_ENTRADA = CURRENT_TIMESTAMP(3)"
        " WHERE CODIGO_UTILIZADOR = :USER_CODE RETURNING DATA_ULTIMA_ENTRADA",
        key);
    transaction.Commit();
    loginUser = code;
    loginTime = time.toDateTime();
    // Other workstations see by this who is really connected, and whom they wait for.
    TDatabase::Main().SetSessionValue("USER_CODE", QString::number(code));
    // SessionIsOpen casts this text back to a timestamp and tests for equality, so the
    // milliseconds must be in it: 09:15:02.347, not 09:15:02.
    TDatabase::Main().SetSessionValue("LOGIN_TIME", loginTime.toString("yyyy-MM-dd HH:mm:ss.zzz"));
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
    // Reset even when the update failed: IsOwnSession is false from here on, and a second call
    // returns at once.
    loginTime = {};
    try {
        // The connection stays open for the next user.
        for (const char *name : {"USER_CODE", "LOGIN_TIME", "LABEL"})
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

void DisconnectUser(int code)
{
    // Mark and flag go together: with the mark left, CheckSessionActive would take the session
    // back instead of ending it.
    TTransaction transaction;
    ForgetFreedSession(code);
    ExecSQL("UPDATE USERS SET UTILIZACAO = 'N' WHERE CODIGO_UTILIZADOR = :USER_CODE", {{"USER_CODE", code}});
    transaction.Commit();
}

int OtherSessions()
{
    // A user counts once, however many connections he has. One whose session was set free counts
    // only if a connection still carries his code. The cast has room for the longest 32-bit
    // number, -2147483648, with its 11 characters.
    return ReadValue(
               "SELECT COUNT(*) FROM USERS U WHERE U.CODIGO_UTILIZADOR <> :USER_CODE AND (U.UTILIZACAO = 'S'"
               " OR EXISTS (SELECT 1 FROM APP_PROPS P JOIN MON$CONTEXT_VARIABLES V"
               " ON V.MON$VARIABLE_NAME = 'USER_CODE'"
               " AND V.MON$VARIABLE_VALUE = CAST(P.CODIGO_UTILIZADOR AS VARCHAR(11))"
               " WHERE P.CODIGO_UTILIZADOR = U.CODIGO_UTILIZADOR AND P.PROPNAME = :MARK))",
               {{"USER_CODE", userCode}, {"MARK", FreedMark}})
        .toInt();
}

void MarkOthersLoggedOut()
{
    // Until a minute after a restart of the server, the caller's own session may be one of those that were set free.
    TryExecSQL("DELETE FROM APP_PROPS WHERE PROPNAME = :MARK AND CODIGO_UTILIZADOR <> :USER_CODE",
               {{"MARK", FreedMark}, {"USER_CODE", userCode}});
    TryExecSQL("UPDATE USERS SET UTILIZACAO = 'N' WHERE CODIGO_UTILIZADOR <> :USER_CODE", {{"USER_CODE", userCode}});
}

void FreeSessions()
{
    try {
        TTransaction transaction;
        // Before the update, since it finds the sessions by the flag that the update clears.
        ExecSQL(
            "INSERT INTO APP_PROPS (CODIGO_UTILIZADOR, PROPNAME)"
            " SELECT CODIGO_UTILIZADOR, CAST(:MARK AS VARCHAR(100)) FROM USERS WHERE UTILIZACAO = 'S'",
            {{"MARK", FreedMark}});
        ExecSQL("UPDATE USERS SET UTILIZACAO = 'N' WHERE UTILIZACAO <> 'N'");
        transaction.Commit();
    } catch (const EDatabaseError &error) {
        qWarning("Sessions that nobody works in still look open: %s", qPrintable(error.Detail()));
    }
}

void ForgetFreedSessions(TDatabase &restored)
{
    restored.Execute("DELETE FROM APP_PROPS WHERE PROPNAME = :MARK", {{"MARK", FreedMark}});
}

// False when it was not only set free, but ended.
static bool TakeFreedSessionBack()
{
    TTransaction transaction;
    // The deleted mark is the proof: DisconnectUser and MarkOthersLoggedOut remove it, and then
    // there is nothing to take back.
    if (!ForgetFreedSession(userCode))
        return false;
    ExecSQL(
        "UPDATE USERS SET UTILIZACAO = 'S' WHERE CODIGO_UTILIZADOR = :USER_CODE AND DATA_ULTIMA_ENTRADA = :LOGIN_TIME",
        {{"USER_CODE", userCode}, {"LOGIN_TIME", loginTime}});
    transaction.Commit();
    return true;
}

QString SessionIsOpen(const QString &code, const QString &time)
{
    // Both arguments go into the text as they are, so they are SQL expressions, such as the column
    // names that WorkOfEndedSessions passes, not values. A freed session still counts as open
    // through its mark.
    return "EXISTS (SELECT 1 FROM USERS S WHERE S.CODIGO_UTILIZADOR = " + code + " AND S.DATA_ULTIMA_ENTRADA = CAST("
           + time + " AS TIMESTAMP) AND (S.UTILIZACAO = 'S' OR EXISTS (SELECT 1 FROM APP_PROPS P"
           + " WHERE P.CODIGO_UTILIZADOR = S.CODIGO_UTILIZADOR AND P.PROPNAME = '" + FreedMark + "')))";
}

bool CheckSessionActive()
{
    if (!IsOwnSession())
        return true;
    try {
        const auto row = TDatabase::Main().Row(
            "SELECT UTILIZACAO, DATA_ULTIMA_ENTRADA FROM USERS WHERE CODIGO_UTILIZADOR = :USER_CODE",
            {{"USER_CODE", userCode}});
        // The time comes first: if ours is 09:15:02.347 and the row says 10:40:00.000, the user
        // has entered elsewhere, and a flag of 'S' is not ours. Taking back comes last because it
        // writes, and only a cleared flag calls for it.
        if (row && row->at(1).toDateTime() == loginTime && (row->at(0).toString() == "S" || TakeFreedSessionBack()))
            return true;
    } catch (const EDatabaseError &) {
        return true;
    }
    AdminLog(LogCategory::SessionEnded, 0, "Ligação Terminada Pelo Supervisor");
    return false;
}
