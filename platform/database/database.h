#pragma once

#include "platform/database/databaseerror.h"

#include <QStringList>
#include <QVariant>

#include <functional>
#include <memory>
#include <optional>

namespace Firebird {
class ITransaction;
}

// Where a database is and who opens it. The path may be local (the engine then runs inside the program) or
// "host:path" and "host/port:path" for a Firebird server.
struct TDatabaseLogin
{
    QString database;
    QString user = QStringLiteral("SYSDBA");
    QString password = {};
    bool readsOthers = false;  // its statements may open other databases (EXECUTE STATEMENT ... ON EXTERNAL)
};

// A connection to a Firebird database in SQL dialect 1 and Windows-1252. Statements commit by themselves unless a
// TTransaction is open; then they belong to it. Parameters are written ":NAME". A null QVariant is SQL's null.
// A lost connection ends what was under way; the next statement after it connects again.
class TDatabase
{
public:
    TDatabase();
    ~TDatabase();
    TDatabase(const TDatabase &) = delete;
    TDatabase &operator=(const TDatabase &) = delete;

    // The business database of the program; screens use no other.
    static TDatabase &Main();

    void Connect(const TDatabaseLogin &login);
    // Makes an empty database and connects to it; an existing file is an error.
    void Create(const TDatabaseLogin &login);
    void Disconnect();
    // Whether what is committed waits for the disk, as it usually does. Without it, bulk work is many times faster and
    // a power cut may damage the file.
    static void SetForcedWrites(const TDatabaseLogin &login, bool forced);
    // Deletes the database that is open; false when another connection uses it.
    bool Drop();
    bool Connected() const;
    // Asks the server, so a connection that was lost meanwhile is noticed.
    bool Alive();
    const TDatabaseLogin &Login() const { return m_login; }
    bool IsRemote() const { return IsRemotePath(m_login.database); }
    static bool IsRemotePath(const QString &database);

    void Execute(const QString &sql, const QVariantMap &params = {}) { Run(sql, params, false); }
    // Answers the number of rows changed, for which it has to ask the server once more.
    qint64 ExecuteCounted(const QString &sql, const QVariantMap &params = {}) { return Run(sql, params, true); }
    // Runs a statement that answers one row (INSERT ... RETURNING, a SELECT of which the first row counts).
    std::optional<QVariantList> Row(const QString &sql, const QVariantMap &params = {});
    // The same for all rows, until the visit answers false. The names tell each column's place among the values.
    using TRowVisit = std::function<bool(const QHash<QString, int> &names, const QVariantList &values)>;
    void Rows(const QString &sql, const QVariantMap &params, const TRowVisit &visit);
    // The next value of a generator.
    qint64 NextValue(const QString &generator, int step = 1);

    bool InTransaction() const;
    // Remembers that the open transaction holds something, until it ends or the scope that took it is undone.
    void Mark(const QString &name);
    bool Marked(const QString &name) const;
    // What other workstations can read of this session in MON$CONTEXT_VARIABLES, for as long as it is connected. An
    // empty value takes it back.
    void SetSessionValue(const QString &name, const QString &value);
    // A name for this session that other workstations show while they wait for it.
    void SetSessionLabel(const QString &label) { SetSessionValue("LABEL", label); }
    QString TransactionOwner(qint64 transaction);

private:
    friend class TTransaction;
    friend class TSnapshot;
    friend class TApart;
    friend class TRowLock;
    friend class TFileLoan;
    friend class TQuery;
    void RequireConnection();
    void Reconnect();
    void EndOwnConnection(qint64 id);
    qint64 Run(const QString &sql, const QVariantMap &params, bool counted);

    struct Private;
    std::unique_ptr<Private> d;
    TDatabaseLogin m_login;
};

// A scope that statements join: all of them are kept by Commit, or undone when the scope is left without it.
// A scope inside a scope undoes only its own statements.
class TTransaction
{
public:
    // For a row that another workstation holds: ten seconds, one, or not at all.
    enum Waiting { Wait, WaitBriefly, NoWait };

    explicit TTransaction(Waiting waiting = Wait) : TTransaction(TDatabase::Main(), waiting) {}
    explicit TTransaction(TDatabase &database, Waiting waiting = Wait);
    ~TTransaction();
    TTransaction(const TTransaction &) = delete;
    TTransaction &operator=(const TTransaction &) = delete;

    void Commit();
    // Tests let it fail there, as where a server is lost.
    static inline std::function<void()> atCommit;

private:
    TDatabase &m_database;
    QString m_savepoint;
    int m_epoch = 0;
    bool m_open = true;
};

// A scope in which everything is read as it was at its beginning, whatever is committed meanwhile: for exports and
// reports. It holds nobody up. What is written inside is committed as usual, and not seen by it.
class TSnapshot
{
public:
    explicit TSnapshot(TDatabase &database = TDatabase::Main());
    ~TSnapshot();
    TSnapshot(const TSnapshot &) = delete;
    TSnapshot &operator=(const TSnapshot &) = delete;

private:
    TDatabase &m_database;
    int m_epoch = 0;
    bool m_outermost = false;
};

// A scope whose statements belong to no transaction or snapshot around it: for logs, timers and windows, whose writes
// must stay when the work that they interrupt is undone.
class TApart
{
public:
    explicit TApart(TDatabase &database = TDatabase::Main());
    ~TApart();
    TApart(const TApart &) = delete;
    TApart &operator=(const TApart &) = delete;

private:
    TDatabase &m_database;
    int m_epoch = 0;
};

// Rows that are kept locked in a transaction of their own, for a run that spans several transactions and questions.
class TRowLock
{
public:
    explicit TRowLock(TDatabase &database = TDatabase::Main()) : m_database(database) {}
    ~TRowLock() { Release(); }
    TRowLock(const TRowLock &) = delete;
    TRowLock &operator=(const TRowLock &) = delete;

    // Runs a "SELECT ... WITH LOCK" or an UPDATE without waiting, and tells how many rows it holds. A row that another
    // workstation holds raises EDatabaseError::LockConflict.
    int Lock(const QString &sql, const QVariantMap &params = {});
    // Commits what an UPDATE wrote.
    void Release() noexcept;

private:
    TDatabase &m_database;
    Firebird::ITransaction *m_transaction = nullptr;
};

// A scope in which another process has the file of a local database to itself. What is asked of the database meanwhile
// fails, so timers wait; lists that were being read have to be opened again.
class TFileLoan
{
public:
    // Nothing happens when the connection leads elsewhere.
    explicit TFileLoan(const QString &file, TDatabase &database = TDatabase::Main());
    ~TFileLoan();
    TFileLoan(const TFileLoan &) = delete;
    TFileLoan &operator=(const TFileLoan &) = delete;

private:
    struct TPause;
    TDatabase &m_database;
    std::unique_ptr<TPause> m_pause;
};
