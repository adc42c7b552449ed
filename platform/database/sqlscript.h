#pragma once

#include "platform/database/database.h"

// The statements of a script, without comments before them and without terminators. SET TERM is obeyed and left out.
QStringList SplitSqlScript(const QString &script);

void RunSqlScript(TDatabase &database, const QString &script);
