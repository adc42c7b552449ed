#pragma once

#include "platform/database/database.h"

#include <functional>

// Told while a service works: what it reports, or how much it has moved. False ends the work.
using TServiceReport = std::function<bool(const QString &line)>;

// What the engine does to a database as a whole: the one in the program for a local file, the server's for "host:path".
// Windows stay alive meanwhile. Failures raise EDatabaseError; its kind is Cancelled when the report ended the work.
class TFirebirdServices
{
public:
    explicit TFirebirdServices(const TDatabaseLogin &login) : m_login(login) {}

    // Into a file of this computer that only the account can read, wherever the database is. While people work, it
    // holds one moment's data. A failure leaves no file, and the one that stood there before.
    void Backup(const QString &fileName, const TServiceReport &report = {}) const;
    // Makes the database from a backup file of this computer. Nobody may be connected to the one that it replaces,
    // which stays until the backup has proved whole.
    void Restore(const QString &fileName, const TServiceReport &report = {}) const;

    enum RepairStep {
        Check,  // structure and data, changing nothing
        RepairStructure,
        RepairAll,
        Sweep,
        PrepareForBackup,  // drops what cannot be read
    };
    // Needs the database for itself. Answers what was found; an empty list is a healthy database.
    QStringList Repair(RepairStep step) const;

private:
    TDatabaseLogin m_login;
};
