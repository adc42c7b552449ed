#pragma once

#include "backup/log/backuplog.h"

// In data that a repair has left.

// Damage may take a row's text or image and leave the row, which then nobody can open. This empties such columns, and
// answers a finding for each table.
QStringList EmptyUnreadableTexts(const TDatabaseLogin &repaired);
// Damage to a few bytes can change the key of a document and nothing else. Those that the log knows get theirs back,
// and with it their lines.
void GiveKeysBack(const TDatabaseLogin &repaired, TBackupLog &log);
