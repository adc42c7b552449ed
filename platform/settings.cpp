/*
 * Reads and writes single settings in an INI file of the data folder, opening it anew for each
 * call.
 */
#include "platform/settings.h"

#include "platform/installation.h"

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
    QSettings settings(FileName(), QSettings::IniFormat);
    settings.setValue(name, value);
    // Writes the change out now, since the status below could not tell of a later failure.
    settings.sync();
    return settings.status() == QSettings::NoError
           && QFile::setPermissions(FileName(), QFile::ReadOwner | QFile::WriteOwner);
}
