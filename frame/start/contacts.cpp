#include "frame/start/contacts.h"

#include "platform/system/installation.h"

#include <QSettings>

TContactos ReadContactData()
{
    const QSettings file(DataFolder() + "/Contactos.dat", QSettings::IniFormat);
    // A value with commas is read as a list.
    const auto value = [&file](const char *key) {
        return file.value(QString("Contactos/") + key).toStringList().join(", ").trimmed();
    };
    return {.morada = value("Morada"),
            .codPost = value("CodPost"),
            .telef = value("Telef"),
            .fax = value("Fax"),
            .eMail = value("eMail"),
            .web = value("Web"),
            .webNova = value("WebNova"),
            .webNovadados = value("WebNovadados"),
            .webNovacmd = value("WebNovacmd"),
            .webUPDcmd = value("WebUPDcmd")};
}
