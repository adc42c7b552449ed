#pragma once

#include "backup/runs/runcontext.h"

struct TRestoreResult
{
    TRunEnd end = TRunEnd::NotDone;
    int logRecord = 0;  // of the restored documents, where the record before it has those that were replaced
};

// Makes the data of a backup file the business database, converted when they are of an older version. They are restored
// and checked beside it, and take its place only when all is well. Refusals and failures are told and logged; after a
// restore the session has to start anew.
TRestoreResult RunRestore(const QString &file, const TRunContext &run);
