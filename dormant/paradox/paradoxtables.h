#pragma once

#include <QStringList>

// Paradox tables in a folder of this workstation, which the backup of the database does not hold.

// The files of the folder's tables: each table with its indexes and memos, without temporary query tables, programs and
// archives.
QStringList ParadoxFiles(const QString &folder, const QStringList &excludedTables = {});

// Whether a table opens and all its records can be read.
bool VerifyParadoxTable(const QString &fileName);
