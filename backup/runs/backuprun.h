#pragma once

#include "backup/ground/backupsettings.h"
#include "backup/ground/runcontext.h"

#include <QDateTime>

// What the process answers to whoever started an unattended backup.
namespace BackupExit {
constexpr int NotMade = 10;
constexpr int NotVerified = 11;
constexpr int NotCompressed = 12;
}  // namespace BackupExit

struct TBackupOrder
{
    TBackupSettings settings;
    bool anonymised = false;
    QDateTime moment = QDateTime::currentDateTime();

    // The path of the file, before it is packed or after.
    QString FileName(bool packed) const;
    QString FileName() const { return FileName(settings.compress); }
};

struct TBackupResult
{
    TRunEnd end = TRunEnd::NotDone;
    QString file = {};
    int exitCode = 0;
    QString logFailure = {};   // why the backup log does not know it
    QString notVerified = {};  // why it was not, though it should have been
};

// Writes a backup of the business database while people work. The file takes its name, and the backup counts, unless a
// check finds fault with it: until then an earlier file of that name stays. A verification that cannot be made, as on a
// full disk, finds none. Failures are told and logged.
TBackupResult RunBackup(const TBackupOrder &order, const TRunContext &run);

// Where the files of a backup into this folder lie until it is whole.
QString BackupWorkFolder(const QString &folder);

// Into the administrative log, also where nobody has logged in.
void LogBackup(const QString &text);
