#pragma once

#include "platform/files/outputfile.h"

// Files that fit into memory, read or written in one go. Both raise EOutputError.

QByteArray ReadWholeFile(const QString &fileName);
// After a failure an older file of that name is as it was.
void SaveWholeFile(const QString &fileName, const QByteArray &content);
