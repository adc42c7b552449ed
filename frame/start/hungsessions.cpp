#include "frame/start/hungsessions.h"

#include "frame/data/rows.h"
#include "frame/start/session.h"

#include <QDeadlineTimer>

#include <map>

// A workstation that works looks at its session once a minute, and the engine counts what it reads.
static constexpr std::chrono::seconds Patience{65};

namespace {

struct THungWork
{
    qint64 connection = 0;
    qint64 transaction = 0;
    qint64 pagesRead = 0;  // since it was connected

    auto operator<=>(const THungWork &) const = default;
};

}  // namespace

// What sessions that have ended have begun to write. It changes as long as somebody works there.
//
// A long run, such as a backup, reads nothing for minutes. What it alone keeps open is the lock that keeps others from
// the same run (TRowLock), for which nobody waits, and which waits for nobody.
static std::vector<THungWork> WorkOfEndedSessions()
{
    std::vector<THungWork> all;
    ForEachRow(
        "SELECT A.MON$ATTACHMENT_ID AS LIGACAO, T.MON$TRANSACTION_ID AS TRANSACAO, I.MON$PAGE_FETCHES AS PAGINAS"
        " FROM MON$TRANSACTIONS T"
        " JOIN MON$ATTACHMENTS A ON A.MON$ATTACHMENT_ID = T.MON$ATTACHMENT_ID"
        " JOIN MON$IO_STATS I ON I.MON$STAT_ID = A.MON$STAT_ID"
        " JOIN MON$CONTEXT_VARIABLES U ON U.MON$ATTACHMENT_ID = A.MON$ATTACHMENT_ID AND U.MON$VARIABLE_NAME = 'USER_CODE'"
        " JOIN MON$CONTEXT_VARIABLES L ON L.MON$ATTACHMENT_ID = A.MON$ATTACHMENT_ID AND L.MON$VARIABLE_NAME = 'LOGIN_TIME'"
        " WHERE T.MON$READ_ONLY = 0 AND T.MON$LOCK_TIMEOUT <> 0 AND A.MON$ATTACHMENT_ID <> CURRENT_CONNECTION AND NOT "
            + SessionIsOpen("U.MON$VARIABLE_VALUE", "L.MON$VARIABLE_VALUE"),
        {}, [&all](const TRow &row) {
            all.push_back({row.Value("LIGACAO").toLongLong(), row.Value("TRANSACAO").toLongLong(),
                           row.Value("PAGINAS").toLongLong()});
        });
    return all;
}

void EndHungSessions()
{
    static std::map<THungWork, QDeadlineTimer> noticed;
    if (!TDatabase::Main().IsRemote())
        return;
    const TApart apart;
    try {
        std::map<THungWork, QDeadlineTimer> still;
        for (const THungWork &work : WorkOfEndedSessions()) {
            const auto known = noticed.find(work);
            const QDeadlineTimer end = known == noticed.end() ? QDeadlineTimer(Patience) : known->second;
            if (end.hasExpired())
                ExecSQL("DELETE FROM MON$ATTACHMENTS WHERE MON$ATTACHMENT_ID = :LIGACAO",
                        {{"LIGACAO", work.connection}});
            else
                still.emplace(work, end);
        }
        noticed = std::move(still);
    } catch (const EDatabaseError &error) {
        qWarning("A till that hangs goes on holding its locks: %s", qPrintable(error.Detail()));
    }
}
