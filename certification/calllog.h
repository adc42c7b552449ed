#pragma once

#include "certification/atanswers.h"

// Requests and answers as files in "Logs" of the data folder, for the support services. A company asks for them with
// "Log para assistência". The login is not in them.

void MakeCallLogFolder();

bool LogsATCalls();
// Without an ending. The subject is a document's code, or a series and what is asked about it.
QString CallLogPath(TATOperation operation, const QString &subject);
// Does nothing without a path. A log that cannot be written stops no sending.
void WriteCallLog(const QString &path, const QString &ending, const QByteArray &content);
