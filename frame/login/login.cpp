/*
 * Checks a login name and password against USERS and supplies the login dialogs with the users
 * they may offer. CheckLogin leaves the counting of failures and the waiting to TrySecret, and
 * becomes nobody: the caller does that through BecomeUser once the answer is Accepted. The other
 * functions are single queries over the same table, or over the open connections.
 */
#include "frame/login/login.h"

#include "frame/data/sql.h"
#include "frame/links.h"
#include "frame/login/logintries.h"
#include "frame/login/password.h"
#include "frame/start/session.h"

static const QString BuiltInLogin = "zor";

// The row must come from a query with UserColumns. Only whether a password exists is passed on,
// not the password.
static TLoginUser UserOf(const TRow &row)
{
    return {.code = row.Int("CODIGO_UTILIZADOR"),
            .companyId = row.Int("ID_EMPRESA"),
            .login = row.Text("LOGIN"),
            .name = row.Text("NOME"),
            .hasPassword = !row.Text("PASSWD").isEmpty()};
}

static const QString UserColumns = "CODIGO_UTILIZADOR, ID_EMPRESA, LOGIN, NOME, PASSWD, INIBIDO";

TLoginCheck CheckLogin(const QString &login, const QString &password)
{
    const auto row = ReadRow("SELECT " + UserColumns + " FROM USERS WHERE LOGIN = :LOGIN", {{"LOGIN", login}});
    if (!row) {
        LogFailedTry(0, "Entrada recusada: utilizador desconhecido");
        return {};
    }
    const TLoginUser user = UserOf(*row);
    const QString stored = row->Text("PASSWD");
    // TrySecret calls the comparison only when no wait is running, so during a wait even the right
    // password gets TooSoon.
    const TAnswerCheck tried =
        TrySecret(user.code, "Entrada recusada: password errada", [&] { return SecretMatches(password, stored); });
    if (!tried.right)
        return {tried.secondsToWait > 0 ? TLoginCheck::TooSoon : TLoginCheck::Wrong, tried.secondsToWait, user};
    // A password stored unhashed is replaced by its hash once it has proved right. The condition
    // on the old value spares a password that was changed in the meantime.
    if (!password.trimmed().isEmpty() && !stored.isEmpty() && !IsHashed(stored))
        TryExecSQL("UPDATE USERS SET PASSWD = :HASH WHERE CODIGO_UTILIZADOR = :CODE AND PASSWD = :STORED",
                   {{"HASH", HashSecret(password)}, {"CODE", user.code}, {"STORED", stored}});
    // Tested after the password, so that only someone who knows it is told that the user is
    // barred.
    if (row->Flag("INIBIDO")) {
        LogFailedTry(user.code, "Entrada recusada: utilizador inibido");
        return {TLoginCheck::Barred, 0, user};
    }
    if (Links().passwordKnown)
        Links().passwordKnown(user.code, password);
    return {TLoginCheck::Accepted, 0, user};
}

std::optional<TLoginUser> LoneBuiltInUser()
{
    // Two rows are enough to tell a lone user from several.
    const std::vector<TRow> users = ReadRows("SELECT FIRST 2 " + UserColumns + " FROM USERS");
    if (users.size() != 1 || users[0].Text("LOGIN") != BuiltInLogin)
        return {};
    return UserOf(users[0]);
}

std::vector<TLoginTile> UsersWhoMayEnter(bool supervisorsOnly)
{
    std::vector<TLoginTile> tiles;
    for (const TRow &row : ReadRows("SELECT " + UserColumns
                                    + ", FOTOGRAFIA, USR_RECOV_TYPE, USR_RECOV_ANS FROM USERS WHERE INIBIDO <> 'S'"
                                    + (supervisorsOnly ? " AND SUPERVISIONA = 'S'" : "") + " ORDER BY NOME"))
        tiles.push_back({UserOf(row), row.Bytes("FOTOGRAFIA"),
                         row.Int("USR_RECOV_TYPE") > 0 && !row.Text("USR_RECOV_ANS").isEmpty()});
    return tiles;
}

int RecoverableUser(const QString &login)
{
    return ReadValue(
               "SELECT CODIGO_UTILIZADOR FROM USERS WHERE LOGIN = :LOGIN AND INIBIDO <> 'S'"
               " AND USR_RECOV_TYPE > 0 AND USR_RECOV_ANS <> ''",
               {{"LOGIN", login}})
        .toInt();
}

void BecomeUser(const TLoginUser &user)
{
    SetCurrentUser(user.code);
    SetCurrentCompanyId(user.companyId);
}

// This connection is left out because EndOtherSession asks after it has already become the same
// user.
bool IsConnectedElsewhere(int userCode)
{
    return RowExists(
        "SELECT 1 FROM MON$CONTEXT_VARIABLES WHERE MON$VARIABLE_NAME = 'USER_CODE'"
        " AND MON$VARIABLE_VALUE = :CODE AND MON$ATTACHMENT_ID <> CURRENT_CONNECTION",
        {{"CODE", QString::number(userCode)}});
}

QString TooSoonText(int seconds)
{
    // Rounds up to whole minutes from 100 seconds on: 99 gives "99 segundos", 100 gives 159 / 60 =
    // "2 minutos", so the plural is always right.
    const QString wait = seconds == 1    ? "1 segundo"
                         : seconds < 100 ? QString::number(seconds) + " segundos"
                                         : QString::number((seconds + 59) / 60) + " minutos";
    return "Houve várias tentativas falhadas.\rVoltar a tentar dentro de " + wait + ".";
}
