#pragma once

#include "platform/database/database.h"

#include <QStringList>

// Makes the business database of a new installation, on this computer or on a server ("host:path"). A file that exists
// is never touched, and one that could not be finished is removed.
void CreateDatabase(const TDatabaseLogin &login);

// The scripts that make its tables and first rows, in their order.
QStringList SchemaScripts();
