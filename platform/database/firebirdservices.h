#pragma once

#include "platform/database/database.h"

#include <functional>

// The session value of a connection that keeps other workstations from starting.
constexpr const char *ExclusiveSession = "EXCLUSIVE";

// Told while a service works, with an estimate of how far it is. False ends the work.
using TServiceReport = std::function<bool(int percent)>;

// Whether a database has code that runs when somebody opens it: another tool's, or a stranger's. The program's own
// connections run none of it; the engine's do.
bool HasDatabaseTriggers(TDatabase &database);

// What the engine does to a database as a whole: the one in the program for a local file, the server's for "host:path".
// Windows stay alive meanwhile. Failures raise EDatabaseError; its kind is Cancelled when the report ended the work.
class TFirebirdServices
{
public:
    explicit TFirebirdServices(const TDatabaseLogin &login) : m_login(login) {}

    // Into a file of this computer that only the account can read, wherever the database is. While people work, it
    // holds one moment's data. A failure leaves no file, and the one that stood there before.
    // Collecting garbage on the way is upkeep that a damaged index does not bear.
    void Backup(const QString &fileName, const TServiceReport &report = {}, bool collectGarbage = true) const;
    // Makes the database from a backup file of this computer, in place of whatever has its name. A failure leaves none.
    void Restore(const QString &fileName, const TServiceReport &report = {}) const;
    // The same with all rows, also those that their keys refuse: repeated ones, or without a required value. Then it
    // answers what was refused first, and no index works until the data are converted.
    std::optional<EDatabaseError> RestoreAllRows(const QString &fileName, const TServiceReport &report = {}) const;

    // These read a file of this computer in other processes, which some damage ends: better that than the program.
    // Nobody may be connected to it. The first opens all its tables, which tells nothing of their indexes.
    void TryOpening() const;
    void TryConnecting() const;

    // These deal with the database as a file, also on a server. Nobody may be connected to it.
    // Deletes it, whatever state it is in.
    void Remove() const;
    // Page by page, to a name on the same machine.
    void CopyTo(const TDatabaseLogin &target) const;
    void MoveTo(const TDatabaseLogin &target) const;
    // The other one takes its place. Whatever happens meanwhile, afterwards there is the old database or the new one:
    // on a server, once UndoInterruptedReplacement has run.
    void ReplaceBy(const TDatabaseLogin &other) const;
    // For everybody, before connecting. True when the old database had to be put back; raises InUse while another
    // workstation is replacing it.
    bool UndoInterruptedReplacement() const;

    // For work that reads a whole database. Where its server ends meanwhile, and not the network, the error says so:
    // the data may be damaged.
    template <class Work>
    static auto NamingItsEnd(const TDatabaseLogin &login, Work work)
    {
        try {
            return work();
        } catch (const EDatabaseError &error) {
            RethrowServerEnd(login, error);
        }
    }

    enum RepairStep {
        Check,  // structure and data, changing nothing
        RepairStructure,
        RepairAll,
        Sweep,             // only after those before it, which put the marks right that a kill leaves wrong
        PrepareForBackup,  // drops what cannot be read
    };
    // Needs the database for itself. Where the step has met errors, answers those that there are afterwards. Only the
    // engine in the program can be told to end early.
    QStringList Repair(RepairStep step, const TServiceReport &report = {}) const;
    // Checks tables and indexes on a server while others work. Whoever writes waits until his table has been read.
    // Where it finds no error, but somebody kept it from a table, it raises InUse.
    QStringList CheckInUse(const TServiceReport &report = {}) const;
    // How many rows of a table its indexes know, which they do also where the pages with the rows are damaged. Nothing
    // where it has none.
    std::optional<qint64> CountByIndexes(const QString &table) const;
    // After this failure of a check, a further step would only lock everybody out until the server is started again.
    bool IsBeyondRepair(const EDatabaseError &failure) const;

private:
    [[noreturn]] static void RethrowServerEnd(const TDatabaseLogin &login, const EDatabaseError &error);
    void Restore(const QString &fileName, const TServiceReport &report, bool withKeys) const;
    void ActivateCopy() const;
    QStringList RunRepairStep(RepairStep step) const;

    TDatabaseLogin m_login;
};
