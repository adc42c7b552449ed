#include "support/requests/supportidentity.h"

#include "frame/data/rows.h"
#include "frame/start/connection.h"
#include "platform/system/installation.h"
#include "support/protocol/zorcomaux.h"

#include <QCoreApplication>
#include <QFile>
#include <QSettings>

static QString ContactFile()
{
    return DataFolder() + "/Contact.inf";
}

TSupportIdentity ReadSupportIdentity()
{
    constexpr int LongestComputerName = 40;
    const QSettings file(ContactFile(), QSettings::IniFormat);
    // A value with commas is read as a list.
    const auto value = [&file](const QString &key) {
        return file.value("Contact/" + key).toStringList().join(',').trimmed();
    };
    return {.server = ServerAddress(value("ZorComServer")),
            .customerCode = value("CodCliente").toUpper(),
            .serialNumber = value("NSerie"),
            .versionText = QCoreApplication::applicationName() + " " + QCoreApplication::applicationVersion() + " - "
                           + ReadValue("SELECT VERSAOBD FROM ZOR").toString(),
            .computerName = QSysInfo::machineHostName().left(LongestComputerName).toUpper()};
}

QString MissingAddressText()
{
    return "Falta o endereço do servidor de suporte, que a Orvik fornece. Indicá-lo em \"ZorComServer\", na secção "
           "[Contact] do ficheiro "
           + ContactFile() + ".";
}

static bool InVMware()
{
    QFile vendor("/sys/class/dmi/id/sys_vendor");
    return vendor.open(QFile::ReadOnly) && vendor.readAll().startsWith("VMware");
}

QString SystemInformation()
{
    return QSysInfo::prettyProductName() + " X" + QString::number(QSysInfo::WordSize) + " : "
           + (InVMware() ? "In VMware (Unknown)" : "Native system") + " : FB:" + GetFBClientVersion() + "/Srv."
           + GetFBServerVersion();
}
