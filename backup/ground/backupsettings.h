#pragma once

#include <QDate>
#include <QString>

// How and how often the business is backed up: one setting for all workstations.
struct TBackupSettings
{
    static constexpr int LongestInterval = 7;

    QString folder = {};
    int interval = 1;        // days; 0 = proposed at every start
    bool automatic = false;  // a backup that is due starts without a question
    bool notify = true;      // and says when it has ended
    bool dateOnly = false;   // the file's name has no time, so a day has one file
    bool verify = false;
    bool compress = false;
    bool atClose = false;

    bool operator==(const TBackupSettings &) const = default;
};
TBackupSettings LoadBackupSettings();
[[nodiscard]] bool SaveBackupSettings(const TBackupSettings &settings);

// Where a backup goes, or is looked for, while no folder is set: where this workstation made its last one.
QString DefaultBackupFolder();
void RememberBackupFolder(const QString &folder);
// One failure of this disk would take the database and its backups.
bool IsOnDatabaseDisk(const QString &folder);
// The same, although the scheduled backups in this folder lay on another disk before: a network folder that is not
// mounted is an ordinary one.
bool HasLostItsDisk(const QString &folder);
inline constexpr char SameDiskWarning[] =
    "Não é aconselhável criar as cópias de segurança no mesmo disco onde se encontra a base de dados.";

struct TBackupDue
{
    int days = 0;  // since the last backup
    bool proposed = false;
    bool compulsory = false;
};
// The last use is the last day before today on which the program was used.
TBackupDue BackupDue(int interval, const QDate &lastBackup, const QDate &lastUse, const QDate &today);
// The same of the business database. For one that was never backed up, the days count from now.
TBackupDue CheckBackupSchedule(int interval);
