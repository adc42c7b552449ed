#pragma once

#include "backup/log/backuplog.h"

// Damage to a few bytes can change the key of a document and nothing else. Those that the log knows get theirs back,
// and with it their lines.
void GiveKeysBack(const TDatabaseLogin &repaired, TBackupLog &log);
