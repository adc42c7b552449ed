#include "platform/database/database.h"

#include "platform/database/damage.h"
#include "platform/database/firebirdclient.h"
#include "platform/database/query.h"
#include "platform/database/serverreach.h"
#include "platform/forms/timerpause.h"
#include "platform/text/text1252.h"

#include <QElapsedTimer>
#include <QFileInfo>
#include <QScopedValueRollback>
#include <QtEndian>

#include <fcntl.h>
#include <filesystem>
#include <stdexcept>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

using Firebird::IXpbBuilder;

namespace {

constexpr size_t MaxStatements = 96;
constexpr size_t ProvenStatements = 64;
constexpr int LockSeconds = 10;
constexpr qint64 LongestPauseMilliseconds = 2000;

bool ChangesSchema(const QString &sql)
{
    static const QRegularExpression expression("^\\s*(CREATE|ALTER|DROP|RECREATE|COMMENT|SET|GRANT|REVOKE)\\b",
                                               QRegularExpression::CaseInsensitiveOption);
    return expression.match(sql).hasMatch();
}

}  // namespace

static void Undo(Firebird::ITransaction *&transaction) noexcept
{
    if (!transaction)
        return;
    TStatus status;
    transaction->rollback(&status);
    if (status.Failed())
        transaction->release();
    transaction = nullptr;
}

Firebird::ITransaction *TDatabase::Private::StartTransaction(Access access, TTransaction::Waiting waiting)
{
    TParamBlock block(IXpbBuilder::TPB);
    if (access == Access::Snapshot) {
        block.Add(isc_tpb_concurrency);
    } else {
        block.Add(isc_tpb_read_committed);
        block.Add(isc_tpb_rec_version);
    }
    block.Add(access == Access::Write ? isc_tpb_write : isc_tpb_read);
    if (access == Access::Write && waiting != TTransaction::NoWait) {
        // Somebody's lunch break must not stop everybody: after some seconds a wait ends as a conflict.
        block.Add(isc_tpb_wait);
        block.Add(isc_tpb_lock_timeout, waiting == TTransaction::Wait ? LockSeconds : 1);
    } else {
        block.Add(isc_tpb_nowait);
    }
    TStatus status;
    Firebird::ITransaction *transaction = attachment->startTransaction(&status, block.Length(), block.Data());
    status.Check();
    return transaction;
}

Firebird::ITransaction *TDatabase::Private::Reader()
{
    if (writer || snapshot)
        return writer ? writer : snapshot;
    if (!reader)
        reader = StartTransaction(Access::Read);
    return reader;
}

bool TDatabase::Private::HasWorkUnderWay() const
{
    const auto open = [](const TScopes &scopes) { return scopes.writer || scopes.snapshot; };
    return rowLocks > 0 || visits > 0 || open(*this) || std::ranges::any_of(suspended, open);
}

void TDatabase::Private::Read(const std::function<void()> &read) const
{
    try {
        read();
    } catch (const EDatabaseError &error) {
        if (error.GetKind() != EDatabaseError::ConnectionLost || HasWorkUnderWay())
            throw;
        read();
    }
}

// A prepared statement, out of the cache for as long as it runs: the visit of one of its rows may run it again, or so
// many others that it would be pushed out. One that has its values in its text may never come again, and pushes out
// none of those that do.
class TDatabase::Private::Lease
{
public:
    Lease(Private &d, Firebird::ITransaction *transaction, const QString &sql, const QVariantMap &params)
        : m_d(d), m_epoch(d.epoch), m_keep(!ChangesSchema(sql)), m_proven(!params.isEmpty())
    {
        const auto found = std::ranges::find_if(d.statements, [&sql](const auto &kept) { return kept.first == sql; });
        if (found == d.statements.end()) {
            m_held.emplace_front(sql, std::make_unique<TStatement>(d.attachment, transaction, sql, params));
        } else {
            m_held.splice(m_held.begin(), d.statements, found);
            m_proven = true;
            Statement().Bind(transaction, params);
        }
    }
    ~Lease()
    {
        if (!m_keep || m_epoch != m_d.epoch)
            return;
        auto &kept = m_d.statements;
        kept.splice(m_proven ? kept.begin() : std::next(kept.begin(), std::min(kept.size(), ProvenStatements)), m_held);
        if (m_d.statements.size() > MaxStatements)
            m_d.statements.pop_back();
    }

    TStatement &Statement() { return *m_held.front().second; }

private:
    Private &m_d;
    decltype(Private::statements) m_held;
    int m_epoch;
    bool m_keep;
    bool m_proven;
};

void TDatabase::Private::DetachQueries(Firebird::ITransaction *transaction, bool fetchRest)
{
    std::vector<TQuery *> ending;
    std::copy_if(openQueries.begin(), openQueries.end(), std::back_inserter(ending),
                 [transaction](const TQuery *query) { return !transaction || query->ReadsIn(transaction); });
    for (TQuery *query : ending)
        query->Detach(fetchRest);
}

TDatabase::TDatabase() : d(std::make_unique<Private>()) {}

TDatabase::~TDatabase()
{
    Disconnect();
}

TDatabase &TDatabase::Main()
{
    static TDatabase database;
    return database;
}

bool TDatabase::IsRemotePath(const QString &database)
{
    return !database.startsWith('/') && database.indexOf(':') > 0;
}

void AddLogin(TParamBlock &block, const TDatabaseLogin &login)
{
    // A database may come from a stranger. The program makes none that does something of its own when it is opened.
    block.Add(isc_dpb_no_db_triggers, 1);
    // What else runs in it stays within it: each database that another opens counts as one call deeper, and the engine
    // allows 50. One that may open others lets these open none.
    block.Add(isc_dpb_ext_call_depth, login.readsOthers ? 48 : 49);
    block.Add(isc_dpb_utf8_filename);
    block.Add(isc_dpb_user_name, login.user);
    if (TDatabase::IsRemotePath(login.database)) {
        block.Add(isc_dpb_password, login.password);
        block.Add(isc_dpb_connect_timeout, AnswerSeconds);
        block.Add(isc_dpb_config, QString(ServerRules));
    } else {
        // Left to its thread, the engine removes old row versions later, and writes the pages of each sale twice.
        block.Add(isc_dpb_config, QStringLiteral("Providers=Engine12\nGCPolicy=cooperative"));
    }
}

// The engine tells these apart in English and not always.
void RequireFile(const QString &path)
{
    if (access(QFile::encodeName(path).constData(), R_OK | W_OK) == 0)
        return;
    if (errno == ENOENT || errno == ENOTDIR)
        throw EDatabaseError(EDatabaseError::NotFound, "A base de dados não foi encontrada:\r" + path);
    const char *reason = errno == EROFS ? ReadOnlyDisk : "Sem permissão para abrir a base de dados";
    throw EDatabaseError(EDatabaseError::NoPermission, reason + (":\r" + path));
}

void RequireFreeFile(const QString &path)
{
    RequireFile(path);
    const int file = open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    // The engine locks what it has open, also against its own program.
    const bool free = file < 0 || flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
    close(file);
    if (!free)
        throw EDatabaseError(EDatabaseError::InUse, "A base de dados está a ser usada por outro programa.");
}

// By a connection of its own, which does nothing else.
static void SetProperty(const TDatabaseLogin &login, unsigned char property, int value)
{
    TParamBlock block(IXpbBuilder::DPB);
    AddLogin(block, login);
    block.Add(property, value);
    TStatus status;
    Firebird::IAttachment *attachment = FirebirdMaster()->getDispatcher()->attachDatabase(
        &status, login.database.toUtf8().constData(), block.Length(), block.Data());
    status.Check();
    attachment->detach(&status);
    status.Check();
}

namespace {

struct TConnectionInfo
{
    qint64 id = 0;
    qint64 sweepInterval = 0;
};

}  // namespace

// Nothing when the connection is lost already, which the next statement tells.
static TConnectionInfo InfoOf(Firebird::IAttachment *attachment)
{
    constexpr unsigned char Items[] = {isc_info_attachment_id, isc_info_sweep_interval};
    unsigned char answer[32] = {isc_info_end};
    TStatus status;
    attachment->getInfo(&status, sizeof Items, Items, sizeof answer, answer);
    std::map<int, qint64> values;
    for (const unsigned char *item = answer; *item != isc_info_end;) {
        const auto length = short(isc_portable_integer(item + 1, 2));
        values[*item] = isc_portable_integer(item + 3, length);
        item += 3 + length;
    }
    return {values[isc_info_attachment_id], values[isc_info_sweep_interval]};
}

// Where a process was killed while it committed, the engine's sweep passes over some of the pages that it had written,
// and then counts its transaction as committed: weeks later half a document would be there.
static void ForbidSweeping(const TDatabaseLogin &login, const TConnectionInfo &connection)
{
    try {
        // Nothing has begun a transaction yet, and no sweep begins without one.
        if (connection.sweepInterval != 0)
            SetProperty(login, isc_dpb_sweep_interval, 0);
    } catch (const EDatabaseError &error) {
        qWarning("The database may still be swept: %s", qPrintable(error.Detail()));
    }
}

// The engine lets whatever the program starts inherit the file, and with it the lock that keeps everybody else out: a
// browser would hold it for as long as it stays open.
static void KeepFromInheriting(const TDatabaseLogin &login)
{
    struct stat wanted = {}, found = {};
    if (TDatabase::IsRemotePath(login.database) || stat(QFile::encodeName(login.database).constData(), &wanted) != 0)
        return;
    for (const auto &entry : std::filesystem::directory_iterator("/proc/self/fd")) {
        const int file = atoi(entry.path().filename().c_str());
        if (fstat(file, &found) == 0 && found.st_dev == wanted.st_dev && found.st_ino == wanted.st_ino)
            fcntl(file, F_SETFD, FD_CLOEXEC);
    }
}

static Firebird::IAttachment *Attach(const TDatabaseLogin &login, int &socket, qint64 &id)
{
    const bool remote = TDatabase::IsRemotePath(login.database);
    remote ? RequireServer(login.database) : RequireFile(login.database);
    TParamBlock block(IXpbBuilder::DPB);
    AddLogin(block, login);
    block.Add(isc_dpb_lc_ctype, "WIN1252");
    TStatus status;
    Firebird::IAttachment *attachment = FirebirdMaster()->getDispatcher()->attachDatabase(
        &status, login.database.toUtf8().constData(), block.Length(), block.Data());
    status.Check();
    const TConnectionInfo info = InfoOf(attachment);
    ForbidSweeping(login, info);
    KeepFromInheriting(login);
    socket = remote ? EndSilentConnections(login.database) : -1;
    id = info.id;
    return attachment;
}

static void Detach(Firebird::IAttachment *attachment)
{
    TStatus status;
    attachment->detach(&status);
    if (status.Failed())
        attachment->release();
}

// After it has met some kinds of damage.
static bool HasGivenUp(Firebird::IAttachment *attachment)
{
    TStatus status;
    attachment->ping(&status);
    return status.Failed() && status.getErrors()[1] == isc_bug_check;
}

// Another connection to the business database is as good a witness as the program's own.
static TDamageIn::TData DataOf(const TDatabaseLogin &login)
{
    const QString &business = TDatabase::Main().Login().database;
    return business.isEmpty() || login.database == business ? TDamageIn::Business : TDamageIn::Others;
}

void TDatabase::Connect(const TDatabaseLogin &login)
{
    const TDamageIn data(this == &Main() ? TDamageIn::Business : DataOf(login));
    Disconnect();
    d->attachment = Attach(login, d->socket, d->id);
    d->losses = LostConnections();
    m_login = login;
}

void TDatabase::RequireConnection()
{
    if (d->lent)
        throw EDatabaseError(EDatabaseError::InUse, "A base de dados está a ser lida por outra operação.");
    if (!d->attachment && !d->gaveUp)
        throw EDatabaseError(EDatabaseError::ConnectionLost, "Sem ligação à base de dados.");
    UseConnection(d->socket);
    if (d->attachment && d->losses == LostConnections())
        return;
    if (!Alive())
        Reconnect();
    d->losses = LostConnections();
}

[[noreturn]] static void ThrowWorkLost()
{
    throw EDatabaseError(EDatabaseError::ConnectionLost,
                         "A ligação ao servidor da base de dados perdeu-se durante a operação. Tentar novamente.");
}

void TDatabase::Reconnect()
{
    // What a transaction has written and what a lock has guarded is gone: their work has to begin again.
    if (d->HasWorkUnderWay())
        ThrowWorkLost();
    if (!d->nextTry.hasExpired())
        throw EDatabaseError(EDatabaseError::ConnectionLost, ServerSilent);
    // The engine lets nobody in again before all those have left to whom it has given up.
    if (d->attachment && HasGivenUp(d->attachment)) {
        d->EndWork();
        Detach(std::exchange(d->attachment, nullptr));
        d->gaveUp = true;
    }
    QElapsedTimer waited;
    waited.start();
    Firebird::IAttachment *attachment = nullptr;
    int socket = -1;
    qint64 id = 0;
    try {
        attachment = Attach(m_login, socket, id);
    } catch (const EDatabaseError &) {
        // A server that is out of reach keeps the user waiting at each try. What else the same action reads fails at
        // once; the next action tries again.
        d->nextTry.setRemainingTime(std::min(4 * waited.elapsed(), LongestPauseMilliseconds));
        throw;
    }
    // Queries that were being read tell that their rows are not complete.
    if (d->attachment) {
        d->EndWork();
        Detach(d->attachment);
    }
    d->attachment = attachment;
    d->socket = socket;
    UseConnection(socket);
    d->gaveUp = false;
    d->losses = LostConnections();
    // A connection that is lost again meanwhile is the next statement's affair.
    const QScopedValueRollback<int> restoring(d->visits, 1);
    for (const auto &[name, value] : d->sessionValues)
        SetSessionValue(name, value);
    EndOwnConnection(std::exchange(d->id, id));
}

// Where the network failed, the server takes the old connection for alive for hours, with its locks.
void TDatabase::EndOwnConnection(qint64 id)
{
    if (!IsRemote())
        return;
    try {
        // After a restore the ids begin anew, and it may be another workstation's.
        Execute(
            "DELETE FROM MON$ATTACHMENTS O WHERE O.MON$ATTACHMENT_ID = :LIGACAO AND EXISTS"
            " (SELECT 1 FROM MON$ATTACHMENTS A WHERE A.MON$ATTACHMENT_ID = CURRENT_CONNECTION"
            " AND A.MON$REMOTE_HOST = O.MON$REMOTE_HOST AND A.MON$REMOTE_PID = O.MON$REMOTE_PID)",
            {{"LIGACAO", id}});
    } catch (const EDatabaseError &error) {
        qWarning("The connection that was lost goes on holding its locks: %s", qPrintable(error.Detail()));
    }
}

void TDatabase::Create(const TDatabaseLogin &login)
{
    Disconnect();
    if (!IsRemotePath(login.database) && QFileInfo::exists(login.database))
        throw EDatabaseError(EDatabaseError::InUse, "O ficheiro já existe:\r" + login.database);
    TParamBlock block(IXpbBuilder::DPB);
    AddLogin(block, login);
    block.Add(isc_dpb_lc_ctype, "WIN1252");
    block.Add(isc_dpb_sql_dialect, 1);
    block.Add(isc_dpb_page_size, DatabasePageSize);
    block.Add(isc_dpb_set_page_buffers, DatabaseBuffers);
    block.Add(isc_dpb_set_db_charset, "WIN1252");
    block.Add(isc_dpb_sweep_interval, 0);
    TStatus status;
    d->attachment = FirebirdMaster()->getDispatcher()->createDatabase(&status, login.database.toUtf8().constData(),
                                                                      block.Length(), block.Data());
    if (status.Failed())
        d->attachment = nullptr;
    status.Check();
    KeepFromInheriting(login);
    m_login = login;
}

void TDatabase::SetForcedWrites(const TDatabaseLogin &login, bool forced)
{
    SetProperty(login, isc_dpb_force_write, forced ? 1 : 0);
}

void TDatabase::Private::EndWork()
{
    DetachQueries(nullptr, false);
    statements.clear();
    suspended.push_back(std::exchange(static_cast<TScopes &>(*this), {}));
    for (TScopes &scopes : suspended) {
        Undo(scopes.writer);
        Undo(scopes.snapshot);
    }
    suspended.clear();
    Undo(reader);
    ++epoch;
}

void TDatabase::Disconnect()
{
    d->gaveUp = false;
    if (!d->attachment)
        return;
    d->EndWork();
    Detach(d->attachment);
    d->attachment = nullptr;
    d->sessionValues.clear();
}

bool TDatabase::Drop()
{
    RequireConnection();
    d->EndWork();
    TStatus status;
    d->attachment->dropDatabase(&status);
    if (status.Failed()) {
        Disconnect();
        return false;
    }
    d->attachment = nullptr;
    return true;
}

bool TDatabase::Connected() const
{
    return d->attachment != nullptr;
}

bool TDatabase::Alive()
{
    if (!d->attachment)
        return false;
    TStatus status;
    d->attachment->ping(&status);
    return !status.Failed();
}

bool TDatabase::InTransaction() const
{
    return d->writer != nullptr;
}

void TDatabase::Mark(const QString &name)
{
    if (InTransaction() && !Marked(name))
        d->marks.insert(name, d->depth);
}

bool TDatabase::Marked(const QString &name) const
{
    return d->marks.contains(name);
}

static void CommitWork(Firebird::ITransaction *transaction)
{
    TStatus status;
    transaction->commit(&status);
    try {
        status.Check();
    } catch (const EDatabaseError &error) {
        if (error.GetKind() != EDatabaseError::ConnectionLost)
            throw;
        // The answer is lost, and with it whether the server had finished.
        throw EDatabaseError(EDatabaseError::ConnectionLost,
                             "A ligação ao servidor da base de dados perdeu-se enquanto os dados eram guardados.\r\r"
                             "Verificar se ficaram guardados antes de repetir a operação.",
                             error.Detail());
    }
}

namespace {

// The transaction of a single statement: the open scope's, or one of its own.
class TStep
{
public:
    TStep(Firebird::ITransaction *scope, Firebird::ITransaction *own) : transaction(scope ? scope : own), m_own(own) {}
    ~TStep() { Undo(m_own); }
    void Commit()
    {
        if (!m_own)
            return;
        CommitWork(m_own);
        m_own = nullptr;
    }

    Firebird::ITransaction *const transaction;

private:
    Firebird::ITransaction *m_own;
};

}  // namespace

qint64 TDatabase::Run(const QString &sql, const QVariantMap &params, bool counted)
{
    const TDamageIn data(DataOf(m_login));
    RequireConnection();
    if (ChangesSchema(sql))
        d->statements.clear();
    TStep step(d->writer, d->writer ? nullptr : d->StartTransaction(Private::Access::Write));
    qint64 changed = 0;
    {
        Private::Lease lease(*d, step.transaction, sql, params);
        lease.Statement().Execute(step.transaction);
        if (counted)
            changed = lease.Statement().ChangedRows();
    }
    step.Commit();
    return changed;
}

static QVariantList ReadValues(Firebird::IAttachment *attachment, Firebird::ITransaction *transaction,
                               const std::vector<TColumn> &columns, const std::vector<unsigned char> &row)
{
    QVariantList values;
    values.reserve(qsizetype(columns.size()));
    for (const TColumn &column : columns) {
        const unsigned char *data = row.data() + column.offset;
        if (*reinterpret_cast<const qint16 *>(row.data() + column.nullOffset) != 0) {
            values << QVariant(QMetaType(QMetaType::QString));
        } else if (column.type == SQL_BLOB) {
            ISC_QUAD id;
            memcpy(&id, data, sizeof id);
            const QByteArray bytes = ReadBlob(attachment, transaction, id);
            values << (column.subType == 1 ? QVariant(FromAnsi(bytes)) : QVariant(bytes));
        } else {
            values << ReadColumn(column, data);
        }
    }
    return values;
}

void TDatabase::Rows(const QString &sql, const QVariantMap &params, const TRowVisit &visit)
{
    const TDamageIn data(DataOf(m_login));
    static const QRegularExpression reads("^\\s*(SELECT|WITH)\\b", QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression executes("^\\s*EXECUTE\\b", QRegularExpression::CaseInsensitiveOption);
    const bool isRead = reads.match(sql).hasMatch();
    // What the engine tells of itself stands still within a transaction.
    const bool shared = isRead && !sql.contains("MON$", Qt::CaseInsensitive);
    const QScopedValueRollback<int> visits(d->visits);
    const auto run = [&] {
        RequireConnection();
        TStep step(shared ? d->Reader() : d->writer,
                   shared || d->writer ? nullptr : d->StartTransaction(Private::Access::Write));
        {
            Private::Lease lease(*d, step.transaction, sql, params);
            TStatement &statement = lease.Statement();
            std::vector<unsigned char> row;
            const auto visitRow = [&] {
                const QVariantList values = ReadValues(d->attachment, step.transaction, statement.Columns(), row);
                ++d->visits;
                return visit(statement.ColumnNames(), values);
            };
            if (statement.HasCursor())
                statement.Fetch(step.transaction, row, visitRow);
            else if (statement.Execute(step.transaction, &row);
                     !statement.IsNull(row) || executes.match(sql).hasMatch())
                visitRow();
        }
        step.Commit();
    };
    if (isRead)
        d->Read(run);
    else
        run();
}

std::optional<QVariantList> TDatabase::Row(const QString &sql, const QVariantMap &params)
{
    std::optional<QVariantList> first;
    Rows(sql, params, [&first](const auto &, const QVariantList &values) {
        first = values;
        return false;
    });
    return first;
}

qint64 TDatabase::NextValue(const QString &generator, int step)
{
    return Row("SELECT GEN_ID(" + generator + ", CAST(:PASSO AS INTEGER)) FROM RDB$DATABASE", {{"PASSO", step}})
        ->first()
        .toLongLong();
}

void TDatabase::SetSessionValue(const QString &name, const QString &value)
{
    Row("SELECT RDB$SET_CONTEXT('USER_SESSION', :NAME, :VALUE) FROM RDB$DATABASE",
        {{"NAME", name}, {"VALUE", value.isEmpty() ? QVariant() : value}});
    if (value.isEmpty())
        d->sessionValues.erase(name);
    else
        d->sessionValues[name] = value;
}

QString TDatabase::TransactionOwner(qint64 transaction)
{
    const auto row =
        Row("SELECT C.MON$VARIABLE_VALUE, A.MON$REMOTE_HOST FROM MON$TRANSACTIONS T"
            " JOIN MON$ATTACHMENTS A ON A.MON$ATTACHMENT_ID = T.MON$ATTACHMENT_ID"
            " LEFT JOIN MON$CONTEXT_VARIABLES C ON C.MON$ATTACHMENT_ID = A.MON$ATTACHMENT_ID"
            " AND C.MON$VARIABLE_NAME = 'LABEL'"
            " WHERE T.MON$TRANSACTION_ID = "
            + QString::number(transaction));
    if (!row)
        return {};
    const QString label = row->at(0).toString();
    return label.isEmpty() ? row->at(1).toString() : label;
}

TTransaction::TTransaction(TDatabase &database, Waiting waiting) : m_database(database)
{
    TDatabase::Private &d = *database.d;
    database.RequireConnection();
    m_epoch = d.epoch;
    if (!d.writer)
        d.writer = d.StartTransaction(TDatabase::Private::Access::Write, waiting);
    else {
        m_savepoint = "SCOPE" + QString::number(d.depth);
        database.Execute("SAVEPOINT " + m_savepoint);
    }
    ++d.depth;
}

TTransaction::~TTransaction()
{
    TDatabase::Private &d = *m_database.d;
    if (!m_open || m_epoch != d.epoch)
        return;
    --d.depth;
    d.marks.removeIf([&d](const auto &mark) { return mark.value() > d.depth; });
    if (m_savepoint.isEmpty()) {
        d.DetachQueries(d.writer, true);
        Undo(d.writer);
        return;
    }
    try {
        m_database.Execute("ROLLBACK TO SAVEPOINT " + m_savepoint);
    } catch (const EDatabaseError &) {
        // Only a lost connection gets here, and it has undone everything.
    }
}

void TTransaction::Commit()
{
    TDatabase::Private &d = *m_database.d;
    if (!m_open)
        throw std::logic_error("The transaction has been committed already.");
    m_database.RequireConnection();
    if (m_epoch != d.epoch)
        ThrowWorkLost();
    if (m_savepoint.isEmpty()) {
        if (atCommit)
            atCommit();
        // Rows read inside the scope stay readable after it.
        d.DetachQueries(d.writer, true);
        CommitWork(d.writer);
        d.writer = nullptr;
        d.marks.clear();
    } else {
        m_database.Execute("RELEASE SAVEPOINT " + m_savepoint + " ONLY");
    }
    --d.depth;
    m_open = false;
}

TSnapshot::TSnapshot(TDatabase &database) : m_database(database)
{
    TDatabase::Private &d = *database.d;
    database.RequireConnection();
    m_epoch = d.epoch;
    m_outermost = !d.snapshot;
    if (m_outermost)
        d.snapshot = d.StartTransaction(TDatabase::Private::Access::Snapshot);
}

TSnapshot::~TSnapshot()
{
    TDatabase::Private &d = *m_database.d;
    if (!m_outermost || m_epoch != d.epoch)
        return;
    d.DetachQueries(d.snapshot, true);
    Undo(d.snapshot);
}

TApart::TApart(TDatabase &database) : m_database(database), m_epoch(database.d->epoch)
{
    TDatabase::Private &d = *database.d;
    d.suspended.push_back(std::exchange(static_cast<TScopes &>(d), {}));
}

TApart::~TApart()
{
    TDatabase::Private &d = *m_database.d;
    if (m_epoch != d.epoch)
        return;
    static_cast<TScopes &>(d) = d.suspended.back();
    d.suspended.pop_back();
}

int TRowLock::Lock(const QString &sql, const QVariantMap &params)
{
    Release();
    TDatabase::Private &d = *m_database.d;
    m_database.RequireConnection();
    m_transaction = d.StartTransaction(TDatabase::Private::Access::Write, TTransaction::NoWait);
    ++d.rowLocks;
    try {
        TStatement statement(d.attachment, m_transaction, sql, params);
        // An update holds its rows just as well.
        if (!statement.HasCursor()) {
            statement.Execute(m_transaction);
            return int(statement.ChangedRows());
        }
        std::vector<unsigned char> row;
        int count = 0;
        statement.Fetch(m_transaction, row, [&count] { return ++count > 0; });
        return count;
    } catch (...) {
        Release();
        throw;
    }
}

void TRowLock::Release() noexcept
{
    if (!m_transaction)
        return;
    TStatus status;
    m_transaction->commit(&status);
    if (status.Failed())
        Undo(m_transaction);
    m_transaction = nullptr;
    --m_database.d->rowLocks;
}

struct TFileLoan::TPause
{
    TTimerPause timers;
};

TFileLoan::TFileLoan(const QString &file, TDatabase &database) : m_database(database)
{
    TDatabase::Private &d = *database.d;
    if (!d.attachment || database.IsRemote() || QFileInfo(database.Login().database) != QFileInfo(file))
        return;
    if (d.HasWorkUnderWay())
        throw EDatabaseError(EDatabaseError::InUse, "A base de dados está a ser usada por outra operação.");
    m_pause = std::make_unique<TPause>();
    d.EndWork();
    Detach(std::exchange(d.attachment, nullptr));
    d.lent = true;
}

TFileLoan::~TFileLoan()
{
    if (!m_pause)
        return;
    TDatabase::Private &d = *m_database.d;
    d.lent = false;
    // Whatever comes of it, the next statement connects or says why it cannot.
    d.gaveUp = true;
    try {
        m_database.Reconnect();
    } catch (const EDatabaseError &error) {
        qWarning("The database is not back: %s", qPrintable(error.Detail()));
    }
}
