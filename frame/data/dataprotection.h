#pragma once

#include <QString>

// An access to personal data of a client or supplier, as the data-protection program reads it.
struct TInfoLog2Protec
{
    int logType = 0;
    QString description = {};  // "Registos exportados"
    int entityId = 0;
    int entityType = 0;
    QString entityNif = {};
    QString entityName = {};  // "<Vários>" for many
    int state = 0;
    QString stateReason = {};
};

// Called by every screen that shows or exports personal data. False when it could not be written; the caller goes on.
bool LogDataProtection(const TInfoLog2Protec &info);

// Starts the data-protection program of this workstation, or tells that there is none.
void RunDataProtectionApp(const QString &argument);
