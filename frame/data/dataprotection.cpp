/*
 * Connects this program with the separate data-protection program. LogDataProtection adds to the
 * table LOG_DATAPROT, and RunDataProtectionApp starts that program for the current company.
 */
#include "frame/data/dataprotection.h"

#include "frame/data/sql.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "platform/system/settings.h"
#include "platform/system/shell.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QStandardPaths>

bool LogDataProtection(const TInfoLog2Protec &info)
{
    const TApart apart;
    // LDP_DATE is this computer's time and not the server's, so entries from several workstations
    // need not stand in the order in which they were made.
    return TryExecSQL(
        "INSERT INTO LOG_DATAPROT (LDP_ID_EMP, LDP_TYPE, LDP_DATE, LDP_DESCR, LDP_ENT_ID, LDP_ENT_TYPE,"
        " LDP_ENT_NIF, LDP_ENT_NAME, LDP_USER, LDP_STATE, LDP_STATE_REASON)"
        " VALUES (:COMPANY, :LOG_TYPE, :MOMENT, :DESCRIPTION, :ENTITY, :ENTITY_TYPE,"
        " :NIF, :NAME, :USER_NAME, :STATE, :REASON)",
        {{"COMPANY", CurrentCompanyId()},
         {"LOG_TYPE", info.logType},
         {"MOMENT", QDateTime::currentDateTime()},
         {"DESCRIPTION", info.description},
         {"ENTITY", info.entityId},
         {"ENTITY_TYPE", info.entityType},
         {"NIF", info.entityNif},
         {"NAME", info.entityName},
         {"USER_NAME", GetCurrentUserName()},
         {"STATE", info.state},
         {"REASON", info.stateReason}});
}

void RunDataProtectionApp(const QString &argument)
{
    const QString folder = WorkstationSetting("ZorRGPD/ProgramPath").trimmed();
    // Given a folder, findExecutable looks only there and not in the system's search path. Without
    // the setting there is no search, and the program counts as not found.
    const QString program = folder.isEmpty() ? QString() : QStandardPaths::findExecutable("ZorRGPD", {folder});
    const QStringList arguments{QCoreApplication::applicationName(), argument, "1",
                                QString::number(CurrentCompanyId())};
    // One message serves three cases: no folder in the settings, no program in that folder, and a
    // program that did not start.
    if (program.isEmpty() || !StartProgram(program, arguments))
        ShowGrlMessage(
            "Aplicação, de suporte à proteção de dados, não foi encontrada neste computador.\r\r"
            "Adquirir ou reinstalar a aplicação \"ZorRGPD\".");
}
