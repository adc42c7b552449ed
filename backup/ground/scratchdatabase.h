#pragma once

#include "platform/database/database.h"

// The database whose file lies beside the business database's, under the same name with this ending.
TDatabaseLogin BesideDatabase(const QString &suffix);
// Where a database is kept as it is before a repair or restore. A second repair must not replace the copy from before
// the first.
TDatabaseLogin KeptDatabase(TDatabaseLogin login);

// The endings of the databases that live for one run.
namespace Scratch {
inline constexpr char Trial[] = "_Verif";
inline constexpr char Anonymised[] = "_work";
inline constexpr char Restored[] = "_Rest";
inline constexpr char Converted[] = "_Conv";
inline constexpr char Repaired[] = "_Rep";
inline constexpr char StandIn[] = "_Socorro";
}  // namespace Scratch
// Those that runs have left when they were killed. No backup or restore may be running.
void RemoveScratchDatabases();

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
