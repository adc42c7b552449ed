#pragma once

#include "backup/ground/runcontext.h"
#include "backup/loss/loss.h"
#include "platform/database/database.h"

#include <QDate>

struct TRestoreResult
{
    TRunEnd end = TRunEnd::NotDone;
    int logRecord = 0;          // of the restored documents, where the record before it has those that were known last
    QString keptDatabase = {};  // where the replaced one lies now, unless nobody had used it
    bool wasDamaged = false;    // there is no way back to it
    QDate backupDay = {};
    TLoss loss = {};
};

// Makes the data of a backup file the business database, converted when they are of an older version. They are restored
// and checked beside it, and take its place only when all is well, with their loss pending. Refusals and failures are
// told and logged; after a restore the session has to start anew. Where an empty database stands in for the business's,
// that one is named as unusable: what is left of it is kept, and the data take its place.
TRestoreResult RunRestore(const QString &file, const TRunContext &run,
                          const std::optional<TDatabaseLogin> &unusable = {});
