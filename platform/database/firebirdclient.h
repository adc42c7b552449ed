#pragma once

#include "platform/database/database.h"

#include <firebird/Interface.h>
#include <ibase.h>

#include <QDeadlineTimer>

#include <list>

class TQuery;

// What the files on the engine's own interface share; other files use database.h.

Firebird::IMaster *FirebirdMaster();
// Makes the folder one in which an engine has settings of its own. The tool or server that is to use it is told so by
// FIREBIRD in its environment.
bool MakeEngineHome(const QString &folder, const QByteArray &settings);
[[noreturn]] void ThrowFirebirdError(const Firebird::IStatus *status);
// Grows with each call that fails because the connection is lost, or the engine has given up after damage.
int LostConnections();
// For a database of this computer: raise NotFound, NoPermission, and the second also InUse while anybody has it open.
void RequireFile(const QString &path);
void RequireFreeFile(const QString &path);
inline constexpr char ReadOnlyDisk[] = "O disco da base de dados só deixa ler, e não escrever";

// Of every database that the program makes or restores. A disk writes so much at once, so that a power cut leaves each
// page whole or as it was. The pages in memory are 32 MB, here and on a server.
inline constexpr int DatabasePageSize = 4096, DatabaseBuffers = 8192;

// For every connection to a server. By default the client also answers one that cannot prove to know the password, with
// a weak hash of it, and then talks to it in clear.
// Other providers would ask again for a database that the server has said is not there.
inline constexpr char ServerRules[] = "AuthClient = Srp256, Srp\nWireCrypt = Required\nProviders = Remote";

// The outcome of a call of the client interface, which takes its address.
class TStatus : public Firebird::CheckStatusWrapper
{
public:
    TStatus() : CheckStatusWrapper(FirebirdMaster()->getStatus())
    {
        // The engine repeats a system call while errno says "interrupted", also when it was another call that a signal
        // interrupted before.
        errno = 0;
    }
    ~TStatus() { status->dispose(); }
    TStatus(const TStatus &) = delete;
    TStatus &operator=(const TStatus &) = delete;

    bool Failed() const { return hasData(); }
    void Check() const
    {
        if (Failed())
            ThrowFirebirdError(status);
    }
};

// What is asked of a connection, a transaction or a service.
class TParamBlock
{
public:
    // One of the kinds of IXpbBuilder.
    explicit TParamBlock(unsigned kind)
        : m_block(FirebirdMaster()->getUtilInterface()->getXpbBuilder(&m_status, kind, nullptr, 0))
    {
    }
    ~TParamBlock() { m_block->dispose(); }
    void Add(unsigned char tag) { m_block->insertTag(&m_status, tag); }
    void Add(unsigned char tag, int value) { m_block->insertInt(&m_status, tag, value); }
    void Add(unsigned char tag, const QString &value)
    {
        m_block->insertString(&m_status, tag, value.toUtf8().constData());
    }
    unsigned Length() { return m_block->getBufferLength(&m_status); }
    const unsigned char *Data() { return m_block->getBuffer(&m_status); }

private:
    TStatus m_status;
    Firebird::IXpbBuilder *m_block;
};

// For every connection to a database, whatever it is for: who opens it, and that it runs no code of its own then.
void AddLogin(TParamBlock &block, const TDatabaseLogin &login);

struct TColumn
{
    unsigned type = 0;
    int subType = 0;
    unsigned length = 0;
    int scale = 0;
    unsigned charSet = 0;
    unsigned offset = 0;
    unsigned nullOffset = 0;
    bool nullable = true;
};

// The value of a column in a message buffer. Blobs are read through the given transaction.
QVariant ReadColumn(const TColumn &column, const unsigned char *data);
QByteArray ReadBlob(Firebird::IAttachment *attachment, Firebird::ITransaction *transaction, ISC_QUAD id);

// A prepared statement with its parameters bound by name.
class TStatement
{
public:
    TStatement(Firebird::IAttachment *attachment, Firebird::ITransaction *transaction, const QString &sql,
               const QVariantMap &params);
    ~TStatement();
    TStatement(const TStatement &) = delete;
    TStatement &operator=(const TStatement &) = delete;

    bool HasCursor() const { return m_hasCursor; }
    const std::vector<TColumn> &Columns() const { return m_columns; }
    const QHash<QString, int> &ColumnNames();
    Firebird::IMessageMetadata *OutMetadata() const { return m_out; }

    void Bind(Firebird::ITransaction *transaction, const QVariantMap &params);
    void Execute(Firebird::ITransaction *transaction, std::vector<unsigned char> *row = nullptr);
    // By the last execution.
    qint64 ChangedRows();
    // RETURNING answers such a row when no row was changed.
    bool IsNull(const std::vector<unsigned char> &row) const;
    Firebird::IResultSet *OpenCursor(Firebird::ITransaction *transaction);
    // Puts one row after the other into the buffer, for as long as the visit answers true.
    void Fetch(Firebird::ITransaction *transaction, std::vector<unsigned char> &row,
               const std::function<bool()> &visit);

private:
    void Prepare(Firebird::ITransaction *transaction, const QVariantMap &params);
    void Free() noexcept;

    Firebird::IAttachment *m_attachment;
    QList<QByteArray> m_texts;  // the statement around its parameters
    QStringList m_names;
    std::vector<int> m_casts;  // by parameter: the length that a longer text needs, or 0
    Firebird::IStatement *m_handle = nullptr;
    Firebird::IMessageMetadata *m_in = nullptr;
    Firebird::IMessageMetadata *m_out = nullptr;
    std::vector<TColumn> m_params;
    std::vector<TColumn> m_columns;
    QHash<QString, int> m_columnNames;
    std::vector<unsigned char> m_input;
    bool m_hasCursor = false;
};

// What the statements of a connection belong to at the moment.
struct TScopes
{
    Firebird::ITransaction *writer = nullptr;
    Firebird::ITransaction *snapshot = nullptr;
    int depth = 0;
    QHash<QString, int> marks = {};  // the depth at which each was made
};

struct TDatabase::Private : TScopes
{
    class Lease;
    enum class Access { Read, Snapshot, Write };

    Firebird::IAttachment *attachment = nullptr;
    int socket = -1;                           // to its server
    qint64 id = 0;                             // which the server gave it
    Firebird::ITransaction *reader = nullptr;  // for all reading outside of a scope; holds nothing back
    std::vector<TScopes> suspended;            // by TApart
    int epoch = 0;                             // grows when all work is ended, so that older scopes know
    int rowLocks = 0;
    int visits = 0;  // of rows whose reading would end with the connection
    int losses = 0;  // LostConnections when this connection was last known to stand
    QDeadlineTimer nextTry{0};
    bool lent = false;    // to another process
    bool gaveUp = false;  // damage has ended the connection, and the next statement connects again
    std::map<QString, QString> sessionValues;
    std::vector<TQuery *> openQueries;
    std::list<std::pair<QString, std::unique_ptr<TStatement>>> statements;  // last used in front

    Firebird::ITransaction *StartTransaction(Access access, TTransaction::Waiting waiting = TTransaction::Wait);
    Firebird::ITransaction *Reader();
    // Whether a new connection would go on with something that the old one took with it.
    bool HasWorkUnderWay() const;
    // Runs a read, and once more on a new connection when the old one turns out to be lost and nothing with it.
    void Read(const std::function<void()> &read) const;
    // Ends the reading of the queries of a transaction (null: of all) that is about to end.
    void DetachQueries(Firebird::ITransaction *transaction, bool fetchRest);
    // Undoes what is open and frees what hangs on the connection.
    void EndWork();
};
