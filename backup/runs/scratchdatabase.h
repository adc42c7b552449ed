#pragma once

#include "platform/database/database.h"

// The database whose file lies beside the business database's, under the same name with this ending.
TDatabaseLogin BesideDatabase(const QString &suffix);
// Where a damaged database is kept as it is now. A second repair must not replace the copy from before the first.
TDatabaseLogin KeptDatabase(TDatabaseLogin login);

// A database beside the business database that lives for one run. What an earlier run has left under its name goes
// first. Nobody may be connected to it when the object goes.
class TScratchDatabase
{
public:
    explicit TScratchDatabase(const QString &suffix) : TScratchDatabase(BesideDatabase({}), suffix) {}
    TScratchDatabase(const TDatabaseLogin &beside, const QString &suffix);
    ~TScratchDatabase();
    TScratchDatabase(const TScratchDatabase &) = delete;
    TScratchDatabase &operator=(const TScratchDatabase &) = delete;

    const TDatabaseLogin &Login() const { return m_login; }

private:
    TDatabaseLogin m_login;
};
