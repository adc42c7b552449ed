#pragma once

#include "platform/database/database.h"

// The engine's repair does not say what it drops. This reads it from what is left: gaps in the numbers of a series,
// lines without a document and documents without lines. One sentence for each finding; none when it shows nothing.
QStringList MissingDocs(const TDatabaseLogin &repaired);
bool HasLostClientDocs(TDatabase &repaired);
