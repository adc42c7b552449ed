#include "platform/database/database.h"

#include "platform/database/firebirdclient.h"
#include "platform/database/query.h"
#include "platform/database/serverreach.h"
#include "platform/text/text1252.h"

#include <QElapsedTimer>
#include <QFileInfo>

#include <unistd.h>

using Firebird::IXpbBuilder;

namespace {

constexpr size_t MaxStatements = 24;
constexpr int LockSeconds = 10;

bool ChangesSchema(const QString &sql)
{
    static const QRegularExpression expression(
        "^\\s*(CREATE|ALTER|DROP|RECREATE|COMMENT|SET\\s+STATISTICS|GRANT|REVOKE)\\b",
        QRegularExpression::CaseInsensitiveOption);
    return expression.match(sql).hasMatch();
}

}  // namespace

Firebird::ITransaction *TDatabase::Private::StartTransaction(bool readOnly, bool wait)
{
    TParamBlock block(IXpbBuilder::TPB);
    block.Add(isc_tpb_read_committed);
    block.Add(isc_tpb_rec_version);
    block.Add(readOnly ? isc_tpb_read : isc_tpb_write);
    if (wait && !readOnly) {
        // Somebody's lunch break must not stop everybody: after some seconds a wait ends as a conflict.
        block.Add(isc_tpb_wait);
        block.Add(isc_tpb_lock_timeout, LockSeconds);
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
    if (writer)
        return writer;
    if (!reader)
        reader = StartTransaction(true, false);
    return reader;
}

TStatement &TDatabase::Private::Cached(Firebird::ITransaction *transaction, const QString &sql,
                                       const QVariantMap &params)
{
    const auto found =
        std::find_if(statements.begin(), statements.end(), [&sql](const auto &s) { return s.first == sql; });
    if (found != statements.end()) {
        statements.splice(statements.begin(), statements, found);
        found->second->Bind(transaction, params);
        return *found->second;
    }
    statements.emplace_front(sql, std::make_unique<TStatement>(attachment, transaction, sql, params));
    if (statements.size() > MaxStatements)
        statements.pop_back();
    return *statements.front().second;
}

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

static void AddLogin(TParamBlock &block, const TDatabaseLogin &login)
{
    block.Add(isc_dpb_utf8_filename);
    block.Add(isc_dpb_lc_ctype, "WIN1252");
    block.Add(isc_dpb_user_name, login.user);
    if (TDatabase::IsRemotePath(login.database))
        block.Add(isc_dpb_password, login.password);
    else
        block.Add(isc_dpb_config, QStringLiteral("Providers=Engine12"));
}

// The engine tells these apart in English and not always.
static void RequireFile(const QString &path)
{
    if (access(QFile::encodeName(path).constData(), R_OK | W_OK) == 0)
        return;
    if (errno == ENOENT || errno == ENOTDIR)
        throw EDatabaseError(EDatabaseError::NotFound, "A base de dados não foi encontrada:\r" + path);
    throw EDatabaseError(EDatabaseError::NoPermission, "Sem permissão para abrir a base de dados:\r" + path);
}

static Firebird::IAttachment *Attach(const TDatabaseLogin &login)
{
    const bool remote = TDatabase::IsRemotePath(login.database);
    remote ? RequireServer(login.database) : RequireFile(login.database);
    TParamBlock block(IXpbBuilder::DPB);
    AddLogin(block, login);
    TStatus status;
    Firebird::IAttachment *attachment = FirebirdMaster()->getDispatcher()->attachDatabase(
        &status, login.database.toUtf8().constData(), block.Length(), block.Data());
    status.Check();
    if (remote)
        EndSilentConnections(login.database);
    return attachment;
}

static void Detach(Firebird::IAttachment *attachment)
{
    TStatus status;
    attachment->detach(&status);
    if (status.Failed())
        attachment->release();
}

void TDatabase::Connect(const TDatabaseLogin &login)
{
    Disconnect();
    d->attachment = Attach(login);
    d->losses = LostConnections();
    m_login = login;
}

void TDatabase::RequireConnection()
{
    if (!d->attachment)
        throw EDatabaseError(EDatabaseError::ConnectionLost, "Sem ligação à base de dados.");
    if (d->losses == LostConnections())
        return;
    if (!Alive())
        Reconnect();
    d->losses = LostConnections();
}

void TDatabase::Reconnect()
{
    // What a transaction has written and what a lock has guarded is gone: their work has to begin again.
    if (d->writer || d->rowLocks > 0)
        throw EDatabaseError(EDatabaseError::ConnectionLost,
                             "A ligação ao servidor da base de dados perdeu-se durante a operação. Tentar novamente.");
    if (!d->nextTry.hasExpired())
        throw EDatabaseError(EDatabaseError::ConnectionLost, ServerSilent);
    QElapsedTimer waited;
    waited.start();
    Firebird::IAttachment *attachment = nullptr;
    try {
        attachment = Attach(m_login);
    } catch (const EDatabaseError &) {
        // A server that is out of reach keeps the user waiting at each try.
        d->nextTry.setRemainingTime(4 * waited.elapsed());
        throw;
    }
    // Queries that were being read tell that their rows are not complete.
    d->EndWork();
    Detach(d->attachment);
    d->attachment = attachment;
    d->losses = LostConnections();
    for (const auto &[name, value] : d->sessionValues)
        SetSessionValue(name, value);
}

void TDatabase::Create(const TDatabaseLogin &login, int pageSize)
{
    Disconnect();
    if (!IsRemotePath(login.database) && QFileInfo::exists(login.database))
        throw EDatabaseError(EDatabaseError::InUse, "O ficheiro já existe:\r" + login.database);
    TParamBlock block(IXpbBuilder::DPB);
    AddLogin(block, login);
    block.Add(isc_dpb_sql_dialect, 1);
    block.Add(isc_dpb_page_size, pageSize);
    block.Add(isc_dpb_set_db_charset, "WIN1252");
    TStatus status;
    d->attachment = FirebirdMaster()->getDispatcher()->createDatabase(&status, login.database.toUtf8().constData(),
                                                                      block.Length(), block.Data());
    if (status.Failed())
        d->attachment = nullptr;
    status.Check();
    m_login = login;
}

void TDatabase::SetForcedWrites(const TDatabaseLogin &login, bool forced)
{
    TParamBlock block(IXpbBuilder::DPB);
    AddLogin(block, login);
    block.Add(isc_dpb_force_write, forced ? 1 : 0);
    TStatus status;
    Firebird::IAttachment *attachment = FirebirdMaster()->getDispatcher()->attachDatabase(
        &status, login.database.toUtf8().constData(), block.Length(), block.Data());
    status.Check();
    attachment->detach(&status);
    status.Check();
}

void TDatabase::Private::EndWork()
{
    DetachQueries(nullptr, false);
    statements.clear();
    TStatus status;
    for (Firebird::ITransaction **transaction : {&writer, &reader}) {
        if (*transaction) {
            (*transaction)->rollback(&status);
            if (status.Failed())
                (*transaction)->release();
            *transaction = nullptr;
        }
    }
    depth = 0;
}

void TDatabase::Disconnect()
{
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
    ~TStep()
    {
        if (m_own) {
            TStatus status;
            m_own->rollback(&status);
            if (status.Failed())
                m_own->release();
        }
    }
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

qint64 TDatabase::Execute(const QString &sql, const QVariantMap &params)
{
    RequireConnection();
    if (ChangesSchema(sql))
        d->statements.clear();
    TStep step(d->writer, d->writer ? nullptr : d->StartTransaction(false, true));
    qint64 changed = 0;
    if (params.isEmpty()) {
        changed = TStatement(d->attachment, step.transaction, sql, params).Execute(step.transaction);
    } else {
        changed = d->Cached(step.transaction, sql, params).Execute(step.transaction);
    }
    step.Commit();
    return changed;
}

std::optional<QVariantList> TDatabase::Row(const QString &sql, const QVariantMap &params)
{
    RequireConnection();
    static const QRegularExpression reads("^\\s*(SELECT|WITH)\\b", QRegularExpression::CaseInsensitiveOption);
    // What the engine tells of itself stands still within a transaction.
    const bool shared = reads.match(sql).hasMatch() && !sql.contains("MON$", Qt::CaseInsensitive);
    TStep step(shared ? d->Reader() : d->writer, shared || d->writer ? nullptr : d->StartTransaction(false, true));
    std::unique_ptr<TStatement> own;
    if (params.isEmpty())
        own = std::make_unique<TStatement>(d->attachment, step.transaction, sql, params);
    TStatement &statement = own ? *own : d->Cached(step.transaction, sql, params);

    std::vector<unsigned char> row;
    TStatus status;
    bool found = true;
    if (statement.HasCursor()) {
        Firebird::IResultSet *results = statement.OpenCursor(step.transaction);
        row.assign(statement.OutMetadata()->getMessageLength(&status), 0);
        found = results->fetchNext(&status, row.data()) == Firebird::IStatus::RESULT_OK;
        TStatus closing;
        results->close(&closing);
        if (closing.Failed())
            results->release();
        status.Check();
    } else {
        found = statement.Execute(step.transaction, &row) > 0 || !statement.Columns().empty();
    }
    std::optional<QVariantList> values;
    if (found) {
        values.emplace();
        for (const TColumn &column : statement.Columns()) {
            const unsigned char *data = row.data() + column.offset;
            if (*reinterpret_cast<const qint16 *>(row.data() + column.nullOffset) != 0) {
                *values << QVariant(QMetaType(QMetaType::QString));
            } else if (column.type == SQL_BLOB) {
                ISC_QUAD id;
                memcpy(&id, data, sizeof id);
                const QByteArray bytes = ReadBlob(d->attachment, step.transaction, id);
                *values << (column.subType == 1 ? QVariant(FromAnsi(bytes)) : QVariant(bytes));
            } else {
                *values << ReadColumn(column, data);
            }
        }
    }
    own.reset();
    step.Commit();
    return values;
}

qint64 TDatabase::NextValue(const QString &generator, int step)
{
    return Row("SELECT GEN_ID(" + generator + "," + QString::number(step) + ") FROM RDB$DATABASE")
        ->first()
        .toLongLong();
}

void TDatabase::SetSessionValue(const QString &name, const QString &value)
{
    Row("SELECT RDB$SET_CONTEXT('USER_SESSION', :NAME, :VALUE) FROM RDB$DATABASE", {{"NAME", name}, {"VALUE", value}});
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
    if (!d.writer)
        d.writer = d.StartTransaction(false, waiting == Wait);
    else {
        m_savepoint = "SCOPE" + QString::number(d.depth);
        database.Execute("SAVEPOINT " + m_savepoint);
    }
    ++d.depth;
}

TTransaction::~TTransaction()
{
    if (!m_open)
        return;
    TDatabase::Private &d = *m_database.d;
    if (!d.writer)
        return;  // the connection was closed meanwhile
    --d.depth;
    if (!m_savepoint.isEmpty()) {
        try {
            m_database.Execute("ROLLBACK TO SAVEPOINT " + m_savepoint);
        } catch (const EDatabaseError &) {
            // Only a lost connection gets here, and it has undone everything.
        }
        return;
    }
    d.DetachQueries(d.writer, true);
    TStatus status;
    d.writer->rollback(&status);
    if (status.Failed())
        d.writer->release();
    d.writer = nullptr;
}

void TTransaction::Commit()
{
    TDatabase::Private &d = *m_database.d;
    m_database.RequireConnection();
    if (!m_savepoint.isEmpty()) {
        m_database.Execute("RELEASE SAVEPOINT " + m_savepoint + " ONLY");
        --d.depth;
        m_open = false;
        return;
    }
    // Rows read inside the scope stay readable after it.
    d.DetachQueries(d.writer, true);
    CommitWork(d.writer);
    d.writer = nullptr;
    --d.depth;
    m_open = false;
}

int TRowLock::Lock(const QString &sql, const QVariantMap &params)
{
    Release();
    TDatabase::Private &d = *m_database.d;
    m_database.RequireConnection();
    m_transaction = d.StartTransaction(false, false);
    ++d.rowLocks;
    try {
        TStatement statement(d.attachment, m_transaction, sql, params);
        Firebird::IResultSet *results = statement.OpenCursor(m_transaction);
        TStatus status;
        std::vector<unsigned char> row(statement.OutMetadata()->getMessageLength(&status));
        int count = 0;
        while (results->fetchNext(&status, row.data()) == Firebird::IStatus::RESULT_OK)
            ++count;
        TStatus closing;
        results->close(&closing);
        if (closing.Failed())
            results->release();
        status.Check();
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
    m_transaction->rollback(&status);
    if (status.Failed())
        m_transaction->release();
    m_transaction = nullptr;
    --m_database.d->rowLocks;
}
