#pragma once

#include "platform/database/database.h"

// Whether a restored copy may become the business database. A check that cannot be made raises EDatabaseError.

struct TCopyRefusal
{
    QString text;
    QString logText;
};

// It was taken from a database that was shut down or being filled.
bool IsIncompleteCopy(TDatabase &copy);
// Its documents are not those of the last backup that the log knows.
bool FingerprintChanged(TDatabase &copy);
// Its series were registered by another certified program.
bool IsOtherSoftwareCopy(TDatabase &copy);

// A copy of another program, of another application or of a newer version.
std::optional<TCopyRefusal> RefuseForeignCopy(TDatabase &copy);
// All of the above, for the copy that came from this backup file.
std::optional<TCopyRefusal> RefuseCopy(TDatabase &copy, const QString &fileName);
