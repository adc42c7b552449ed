#pragma once

#include "platform/database/database.h"

// A digest of how many client documents there are, their highest numbers and their sums, by company and type. It ties a
// database to its last backup. Empty without documents.
QString ComputeDocsFingerprint(TDatabase &database = TDatabase::Main());
