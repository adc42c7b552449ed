/*
 * Keeps the backup settings and judges folders and dates for the rest of the backup code. The
 * settings lie in one stored property, with the flags packed into a string of digits, while the
 * folders last used are workstation settings. CheckBackupSchedule fetches the dates from the
 * database and leaves the decision to BackupDue, which only calculates.
 */
#include "backup/ground/backupsettings.h"

#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/start/connection.h"
#include "platform/files/places.h"
#include "platform/system/settings.h"

#include <QDir>
#include <QStandardPaths>
#include <QStorageInfo>

static const QString Setting = "ExecBackupIB";
static const QString LastFolderSetting = "PastaCopias";
static const QString OtherDiskSetting = "PastaNoutroDisco";
// In the order of their digits.
static constexpr bool TBackupSettings::*Flags[] = {&TBackupSettings::automatic, &TBackupSettings::notify,
                                                   &TBackupSettings::dateOnly,  &TBackupSettings::verify,
                                                   &TBackupSettings::compress,  &TBackupSettings::atClose};

TBackupSettings LoadBackupSettings()
{
    const TAppProps stored = GetAppProp(Setting, AppPropOwner::WorkstationJobs);
    TBackupSettings settings{.folder = stored.prop1};
    bool isNumber = false;
    if (const int interval = stored.prop2.toInt(&isNumber); isNumber)
        settings.interval = std::clamp(interval, 0, TBackupSettings::LongestInterval);
    if (stored.prop3.isEmpty())
        return settings;
    for (qsizetype i = 0; i < std::ssize(Flags); ++i) {
        // "101100" sets automatic, dateOnly and verify. Past the end of a shorter string mid()
        // gives an empty one, so a flag added later reads as off.
        const QString digit = stored.prop3.mid(i, 1);
        // Older versions had a third pattern of names.
        settings.*Flags[i] = digit == "1" || (digit == "2" && Flags[i] == &TBackupSettings::dateOnly);
    }
    return settings;
}

bool SaveBackupSettings(const TBackupSettings &settings)
{
    QString digits;
    // Loading goes by position, so a new flag belongs at the end of Flags, or strings already
    // stored would change their meaning.
    for (const auto flag : Flags)
        digits += settings.*flag ? '1' : '0';
    return SetAppProp(Setting, {settings.folder, QString::number(settings.interval), digits},
                      AppPropOwner::WorkstationJobs);
}

void RememberBackupFolder(const QString &folder)
{
    if (!SetWorkstationSetting(LastFolderSetting, folder))
        qWarning("The folder of the backup was not kept.");
}

QString DefaultBackupFolder()
{
    if (const QString last = WorkstationSetting(LastFolderSetting); !IsSilent(last) && QFileInfo(last).isDir())
        return last;
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    return QFileInfo(documents).isDir() ? documents : QDir::homePath();
}

bool IsOnDatabaseDisk(const QString &folder)
{
    // The server name may carry a port: "SRV/3051" becomes "srv". For another host the disks
    // cannot be compared, and the answer is false.
    const QString host = GetServerName().section('/', 0, 0).toLower();
    if (!QStringList{"", "localhost", "127.0.0.1", QSysInfo::machineHostName().toLower()}.contains(host))
        return false;
    const QStorageInfo disk(folder);
    return disk.isValid() && disk.device() == QStorageInfo(QFileInfo(GetDatabasePath()).absolutePath()).device();
}

// Catches a mount point whose disk is gone: the same path then lies on the database's disk. Only
// the last folder seen on another disk is remembered, and it is not cleared, so the answer stays
// true until the disk is back or another such folder replaces it.
bool HasLostItsDisk(const QString &folder)
{
    const bool wasElsewhere = WorkstationSetting(OtherDiskSetting) == folder;
    if (IsOnDatabaseDisk(folder))
        return wasElsewhere;
    if (!wasElsewhere && !SetWorkstationSetting(OtherDiskSetting, folder))
        qWarning("Nobody will be told when this folder is no longer mounted.");
    return false;
}

TBackupDue BackupDue(int interval, const QDate &lastBackup, const QDate &lastUse, const QDate &today)
{
    const int days = int(std::max<qint64>(lastBackup.daysTo(today), 0));
    // With an interval of 7 and a backup 10 days ago, work on a later day makes it compulsory;
    // work on the day of the backup does not count. Without work it waits for LongestInterval. An
    // invalid lastUse compares as earlier.
    const bool compulsory = days > TBackupSettings::LongestInterval || (days > interval && lastUse > lastBackup);
    return {.days = days, .proposed = compulsory || interval == 0, .compulsory = compulsory};
}

TBackupDue CheckBackupSchedule(int interval)
{
    const QDate today = ServerNow().date();
    const QDate lastBackup = ReadValue("SELECT LASTBACKUP FROM ZOR").toDate();
    // A start under a clock that was ahead leaves a day to come.
    if (!lastBackup.isValid() || lastBackup > today) {
        // Counting begins today, so nothing is due at this start, even with an interval of 0.
        ExecSQL("UPDATE ZOR SET LASTBACKUP = :TODAY", {{"TODAY", today}});
        return {};
    }
    // Within the interval it does not matter whether anybody has worked since.
    const QDate lastUse = lastBackup.daysTo(today) <= interval
                              ? QDate()
                              : ReadValue("SELECT MAX(DATA) FROM LOG_ADM WHERE DATA >= :SINCE AND DATA < :TODAY",
                                          {{"SINCE", lastBackup}, {"TODAY", today}})
                                    .toDate();
    return BackupDue(interval, lastBackup, lastUse, today);
}
