#pragma once

#include "backup/ground/datachecks.h"
#include "certification/lostnumbers.h"
#include "platform/database/database.h"

#include <optional>
#include <vector>

// Of the certified documents the backup log has a row each. All others that are numbered (receipts, orders, purchases,
// work sheets and the like) it keeps in one packed list for each table: more rows would cost every backup seconds.

// The types of client documents that have a row, as SQL.
QString CertifiedTypes();

struct TNumberedDoc
{
    QString table = {};
    int key = 0;
    int company = 0;
    int type = 0;
    qint64 number = 0;
};

// For a log that is new, or older than these lists.
extern const char OtherDocsSchema[];
void RecordOtherDocs(TDatabase &log, int record, TDatabase &business);
// What the record knows and the data lack.
std::vector<TNumberedDoc> MissingOtherDocs(TDatabase &log, int record, TDatabase &data, const TKeysByTable &settled);
// Clients, suppliers and articles that documents name and the data lack: their keys by table. The program deletes none
// that is named, but older ones did, so those that the record knows to be gone do not count. Where it does not tell,
// all count after a repair, and otherwise none.
QMap<QString, QList<int>> LostParties(TDatabase &log, int record, TDatabase &data, bool repaired);
// The same for client documents that have no lines.
std::vector<TDocWithoutLines> LostLines(TDatabase &log, int record, TDatabase &data);
void RecordAbsent(TDatabase &log, int record, TDatabase &business);
// Those that the data lack: documents, lines of documents, or whom those name.
QMap<QString, QList<int>> LackedOf(TDatabase &data, const QMap<QString, QList<int>> &keysByTable);
// All that a record has of a table, if it tells.
std::optional<std::vector<TNumberedDoc>> RecordedDocs(TDatabase &log, int record, const QString &table);
