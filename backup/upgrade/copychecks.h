#pragma once

#include "backup/ground/runcontext.h"
#include "platform/database/database.h"

// Whether a restored copy may become the business database. A check that cannot be made raises EDatabaseError.

struct TCopyRefusal
{
    QString text;
    QString logText;
};

// Whether a backup file brings code that might change other databases while it is restored: then only a TConfinedCopy
// may do that. Nothing of it has run yet. Raises EDatabaseError for one that would write to other files.
bool NeedsConfinement(const QString &fileName, const TStepProgress &progress);
// The triggers, routines, views and expressions of a copy that the business database does not have. Those of data
// from before version 206 are not known.
QStringList ForeignCode(TDatabase &copy);

// It was taken from a database that was shut down or being filled.
bool IsIncompleteCopy(TDatabase &copy);
// Its series were registered by another certified program.
bool IsOtherSoftwareCopy(TDatabase &copy);

// A copy of another program, of another application or of a newer version.
std::optional<TCopyRefusal> RefuseForeignCopy(TDatabase &copy);
// A copy that is incomplete or foreign, and came from this backup file.
std::optional<TCopyRefusal> RefuseCopy(TDatabase &copy, const QString &fileName);
// The companies of a copy that shares none with the business, as a sentence. Empty when it does, or nobody can tell.
QString OtherBusinessOf(TDatabase &copy);
// Such a copy, named by that sentence.
TCopyRefusal RefuseOtherBusiness(const QString &companies);
// For some weeks after a repair that lost records, a backup from before it may be the better one.
bool IsRecentLoss(const QDateTime &repaired);
// A copy that lacks documents which the log knows. The refusal names the last backup.
std::optional<TCopyRefusal> RefuseOtherThanLast(TDatabase &copy);
// The same as a warning, which is also given when the log cannot be read. Empty when there is none.
QString DoubtOfCopy(TDatabase &copy);
