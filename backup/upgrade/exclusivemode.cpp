#include "backup/upgrade/exclusivemode.h"

#include "backup/upgrade/tablecopy.h"
#include "frame/data/rows.h"
#include "frame/start/connection.h"
#include "frame/start/session.h"
#include "frame/start/sessiontimer.h"
#include "platform/database/firebirdservices.h"

#include <QElapsedTimer>
#include <QEventLoop>
#include <QFile>
#include <QTimer>

#include <filesystem>

// The other workstations look at their sessions once a minute, and then have to close their screens.
constexpr int LongestWait = 65'000;
constexpr int WaitTick = 500;

static const QString NeedsExclusive = "Esta operação tem de ser efetuada em modo de ligação exclusivo.";

static int OtherConnections()
{
    constexpr int Own = 2;
    return ReadValue("SELECT COUNT(*) FROM MON$ATTACHMENTS WHERE MON$SYSTEM_FLAG = 0").toInt() - Own;
}

static QString OtherComputers()
{
    QStringList names;
    ForEachRow(
        "SELECT DISTINCT MON$REMOTE_HOST AS POSTO FROM MON$ATTACHMENTS WHERE MON$REMOTE_HOST <> ''"
        " AND MON$REMOTE_HOST <> (SELECT MON$REMOTE_HOST FROM MON$ATTACHMENTS"
        " WHERE MON$ATTACHMENT_ID = CURRENT_CONNECTION)",
        {}, [&names](const TRow &row) { names << row.Text("POSTO"); });
    return names.isEmpty() ? QString() : "\r\rPostos: " + names.join(", ");
}

// False when the user gives up.
static bool WaitToOffLine(const TStepProgress &progress)
{
    QElapsedTimer waited;
    for (waited.start(); OtherConnections() > 0 && waited.elapsed() < LongestWait;) {
        if (!progress(int(100 * waited.elapsed() / LongestWait)))
            return false;
        QEventLoop pause;
        QTimer::singleShot(WaitTick, &pause, &QEventLoop::quit);
        pause.exec();
    }
    return true;
}

TExclusiveMode::TExclusiveMode() : m_business(TDatabase::Main().Login())
{
    // Where damage has ended the connection, this begins it anew. No other would be let in before.
    ReadValue("SELECT 1 FROM RDB$DATABASE");
    Guard();
    EnableSessionTimer(false);
}

TExclusiveMode::~TExclusiveMode()
{
    // The new data know nothing of this session, and the timer would end the program for that.
    if (!m_replaced)
        EnableSessionTimer(true);
}

// A mark in the data would outlive a crash, and lock everybody out of a database that is whole.
void TExclusiveMode::Guard()
{
    m_guard.Connect(m_business);
    m_guard.SetSessionValue(ExclusiveSession, "1");
}

bool TExclusiveMode::Obtain(const TRunContext &run)
{
    const int users = OtherSessions();
    if (users > 0) {
        if (!run.ask.Confirm(NeedsExclusive
                                 + " Não podem estar utilizadores a utilizar o programa.\r\rSerão disconectados "
                                 + QString::number(users) + " utilizadores!\r\rDeseja continuar?",
                             TAsk::Preset::No))
            return false;
        MarkOthersLoggedOut();
        if (!WaitToOffLine(run.Step("Terminando a sessão para " + QString::number(users + 1) + " utilizadores.", 0, 0)))
            return false;
    }
    const int others = OtherConnections();
    if (others > 0)
        run.ask.Tell(
            NeedsExclusive + "\r\rEncontram-se ativas " + QString::number(others)
            + " ligações, além desta aplicação, que têm que ser terminadas para que a operação possa continuar."
            + OtherComputers());
    return others <= 0;
}

void TExclusiveMode::Disconnected(const std::function<void()> &work)
{
    const auto connect = [this] {
        TFirebirdServices(m_business).UndoInterruptedReplacement();
        TDatabase::Main().Connect(m_business);
        Guard();
    };
    m_guard.Disconnect();
    TDatabase::Main().Disconnect();
    try {
        work();
    } catch (...) {
        connect();
        throw;
    }
    connect();
}

void TExclusiveMode::KeepAs(const TDatabaseLogin &kept)
{
    if (!TDatabase::IsRemotePath(m_business.database)) {
        // A second name takes no time and no room. The first one goes to the new data.
        QFile::remove(kept.database);
        std::error_code failure;
        std::filesystem::create_hard_link(QFile::encodeName(m_business.database).constData(),
                                          QFile::encodeName(kept.database).constData(), failure);
        if (!failure)
            return;
    }
    Disconnected([&] { TFirebirdServices(m_business).CopyTo(kept); });
}

void TExclusiveMode::PutInPlace(const TDatabaseLogin &scratch, const std::optional<TDatabaseLogin> &place)
{
    {
        TDatabase data;
        data.Connect(scratch);
        data.Execute("UPDATE ZOR SET ID = 1, LASTBACKUP = :TODAY", {{"TODAY", ServerNow().date()}});
        data.Execute("UPDATE USERS SET UTILIZACAO = 'N' WHERE UTILIZACAO <> 'N'");
        ForgetFreedSessions(data);
        PutProgramRowsBack(data);
    }
    TDatabase::SetForcedWrites(scratch, true);
    Disconnected([&] {
        TFirebirdServices(place.value_or(m_business)).ReplaceBy(scratch);
        m_business = place.value_or(m_business);
        m_replaced = true;
    });
}
