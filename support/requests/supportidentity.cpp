/*
 * Collects who calls support and on what system. ReadSupportIdentity passes the configured address
 * through ServerAddress and RefuseAddress, and the outcome fills exactly one of server and
 * noServer: either the address is usable, or there is a text that says what to set.
 */
#include "support/requests/supportidentity.h"

#include "frame/data/rows.h"
#include "frame/start/connection.h"
#include "platform/files/inisection.h"
#include "platform/system/installation.h"
#include "support/protocol/zorcomaux.h"

#include <QCoreApplication>
#include <QFile>

static QString ContactFile()
{
    return DataFolder() + "/Contact.inf";
}

static QString RefuseAddress(const QUrl &address, bool openAllowed)
{
    const QString where = "na secção [Contact] do ficheiro " + ContactFile() + ".";
    // ServerAddress answers an empty QUrl for a missing entry and for an unusable one, so both get
    // this text.
    if (!address.isValid())
        return "Falta o endereço do servidor de suporte, que a Orvik fornece. Indicá-lo em \"ZorComServer\", " + where;
    // The protocol's own cipher protects nothing there: its pass phrases travel beside it, and files without it.
    if (address.scheme() == "http" && NeedsNetwork(address) && !openAllowed)
        return "O endereço do servidor de suporte começa por \"http://\": outros poderiam ler os pedidos e os anexos. "
               "Mudá-lo para \"https://\" ou, se a Orvik não tiver esse endereço, acrescentar \"SemTLS=1\", "
               + where;
    return {};
}

TSupportIdentity ReadSupportIdentity()
{
    constexpr int LongestComputerName = 40;
    const TIniSection file(ContactFile(), "Contact");
    const QUrl address = ServerAddress(file.Value("ZorComServer"));
    // Only the exact value "1" permits http to another computer. On this computer http passes
    // without it.
    const QString refusal = RefuseAddress(address, file.Value("SemTLS") == "1");
    return {.server = refusal.isEmpty() ? address : QUrl(),
            .noServer = refusal,
            .customerCode = file.Value("CodCliente").toUpper(),
            .serialNumber = file.Value("NSerie"),
            .versionText = QCoreApplication::applicationName() + " " + QCoreApplication::applicationVersion() + " - "
                           + ReadValue("SELECT VERSAOBD FROM ZOR").toString(),
            .computerName = QSysInfo::machineHostName().left(LongestComputerName).toUpper()};
}

static bool InVMware()
{
    QFile vendor("/sys/class/dmi/id/sys_vendor");
    // Where the file does not exist or cannot be read, the answer is false. SystemInformation then
    // says "Native system", as it also does for virtual machines of other makers.
    return vendor.open(QFile::ReadOnly) && vendor.readAll().startsWith("VMware");
}

QString SystemInformation()
{
    // WordSize belongs to the program's build: a 32-bit build shows X32 on a 64-bit system too.
    return QSysInfo::prettyProductName() + " X" + QString::number(QSysInfo::WordSize) + " : "
           + (InVMware() ? "In VMware (Unknown)" : "Native system") + " : FB:" + GetFBClientVersion() + "/Srv."
           + GetFBServerVersion();
}
