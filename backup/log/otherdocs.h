#pragma once

#include "backup/datachecks.h"
#include "platform/database/database.h"

#include <QMap>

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
// What the record knows and the data lack, but for what the program itself has deleted there.
std::vector<TNumberedDoc> MissingOtherDocs(TDatabase &log, int record, TDatabase &data);
// Clients, suppliers and articles that documents name and the data lack: their keys by table. The program deletes none
// that is named, but older ones did, so those that the record knows to be gone do not count. Nothing for a record that
// does not tell.
void RecordAbsentParties(TDatabase &log, int record, TDatabase &business);
std::optional<QMap<QString, QList<int>>> LostParties(TDatabase &log, int record, TDatabase &data);
// All of them.
QMap<QString, QList<int>> AbsentParties(TDatabase &data);
// The same for client documents that have no lines.
void RecordDocsWithoutLines(TDatabase &log, int record, TDatabase &business);
std::vector<TDocWithoutLines> LostLines(TDatabase &log, int record, TDatabase &data);
// Those that the data lack: documents, lines of documents, or whom those name.
QMap<QString, QList<int>> LackedOf(TDatabase &data, const QMap<QString, QList<int>> &keysByTable);
// All that a record has of a table.
std::vector<TNumberedDoc> RecordedDocs(TDatabase &log, int record, const QString &table);
// Those of a type of client documents.
std::vector<TNumberedDoc> OtherDocsOf(TDatabase &log, int record, int clientType);
