/*
 * Reads the maker's contact details and web addresses from one section of a file in the data
 * folder and returns them as a plain structure, reading the file anew at each call and keeping
 * nothing between calls.
 */
#include "frame/start/contacts.h"

#include "platform/files/inisection.h"
#include "platform/system/installation.h"

TContactos ReadContactData()
{
    const TIniSection file(DataFolder() + "/Contactos.dat", "Contactos");
    return {.morada = file.Value("Morada"),
            .codPost = file.Value("CodPost"),
            .telef = file.Value("Telef"),
            .fax = file.Value("Fax"),
            .eMail = file.Value("eMail"),
            .web = file.Value("Web"),
            .webNova = file.Value("WebNova"),
            .webNovadados = file.Value("WebNovadados"),
            .webNovacmd = file.Value("WebNovacmd"),
            .webUPDcmd = file.Value("WebUPDcmd")};
}
