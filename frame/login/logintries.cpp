/*
 * Slows down the guessing of secrets by making a user wait longer after repeated failures.
 * TrySecret locks the user's row, reads the count and the end of the wait from the application
 * properties, and only then lets the caller's function judge the secret. Success forgets the
 * count, failure raises it and sets the next wait.
 */
#include "frame/login/logintries.h"

#include "frame/data/adminlog.h"
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"

#include <QDateTime>

static const QString PropName = "TentativasLogin";
constexpr int FreeTries = 3;
constexpr int FirstWait = 5;
constexpr int LongestWait = 15 * 60;

static int WaitAfter(int failures)
{
    if (failures < FreeTries)
        return 0;
    // Doubles from the third failure: 3 gives 5 seconds, 4 gives 10, 10 gives 640, and 11 would
    // give 1280 but is held at 900. The limit of 20 keeps the shift in range.
    return int(std::min<qint64>(qint64(FirstWait) << std::min(failures - FreeTries, 20), LongestWait));
}

TAnswerCheck TrySecret(int userCode, const QString &failure, const std::function<bool()> &isRight)
{
    // A try counts, whatever becomes of the work that it was for.
    const TApart apart;
    TTransaction transaction;
    // Tries of the same user at several workstations queue here, until it is known what became of the first.
    const auto row = TDatabase::Main().Row(
        "SELECT CURRENT_TIMESTAMP(0) FROM USERS WHERE CODIGO_UTILIZADOR = :CODE WITH LOCK", {{"CODE", userCode}});
    if (!row)
        return {};
    // The database's clock serves all workstations alike.
    const QDateTime now = row->first().toDateTime();
    const TAppProps tries = GetAppProp(PropName, userCode);
    const QDateTime next = QDateTime::fromString(tries.prop2, Qt::ISODate);
    // Beyond the longest wait, the clock was set back.
    if (next.isValid() && next > now && next <= now.addSecs(LongestWait))
        return {.secondsToWait = int(now.secsTo(next))};
    if (isRight()) {
        if (tries != TAppProps())
            ForgetFailedTries(userCode);
        transaction.Commit();
        return {.right = true};
    }
    const int failures = tries.prop1.toInt() + 1;
    if (!SetAppProp(PropName, {QString::number(failures), now.addSecs(WaitAfter(failures)).toString(Qt::ISODate)},
                    userCode))
        throw EDatabaseError(EDatabaseError::Other, "Não foi possível registar a tentativa de entrada.");
    // Committed before the log entry, so that trouble there cannot undo the count.
    transaction.Commit();
    LogFailedTry(userCode, failure);
    return {};
}

void LogFailedTry(int userCode, const QString &text)
{
    AdminLogOf(userCode, LogCategory::Login, 0, text + " (" + QSysInfo::machineHostName() + ")");
}

void ForgetFailedTries(int userCode)
{
    ExecSQL("DELETE FROM APP_PROPS WHERE CODIGO_UTILIZADOR = :CODE AND PROPNAME = :NAME",
            {{"CODE", userCode}, {"NAME", PropName}});
}
