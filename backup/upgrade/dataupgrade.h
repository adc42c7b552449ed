#pragma once

#include "backup/ground/runcontext.h"

// Brings the business's own data from an older version to the program's, after a question. They are converted beside
// the database, which the new one replaces in the last step and which is kept as DataBeforeUpdate(). Until then, and
// after whatever goes wrong, the business has its older data; the next start begins again.
TRunEnd RunDataUpgrade(const TRunContext &run);
