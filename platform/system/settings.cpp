/*
 * Keeps settings in an INI file that is closed to other accounts before a value is written to it.
 * Both functions open the file anew, so a value stored by one is found by the next call of the
 * other.
 */
#include "platform/system/settings.h"

#include "platform/files/moveover.h"
#include "platform/system/installation.h"

#include <QFile>
#include <QSettings>

static QString FileName()
{
    return DataFolder() + "/settings.ini";
}

QString WorkstationSetting(const QString &name, const QString &usual)
{
    return QSettings(FileName(), QSettings::IniFormat).value(name, usual).toString();
}

bool SetWorkstationSetting(const QString &name, const QString &value)
{
    // It may hold a password: nobody else may read it, not even while it is new.
    const QFile::Permissions own = QFile::ReadOwner | QFile::WriteOwner;
    QFile file(FileName());
    // An old file is narrowed first, a new one is created with these permissions. If either fails,
    // nothing is stored.
    if (file.exists() ? !file.setPermissions(own) : !file.open(QFile::WriteOnly | QFile::NewOnly, own))
        return false;
    file.close();
    QSettings settings(FileName(), QSettings::IniFormat);
    settings.setValue(name, value);
    // Without this the status would not yet show a failed write.
    settings.sync();
    ReachDisk(DataFolder());
    return settings.status() == QSettings::NoError;
}
