#pragma once

#include "backup/log/backuplog.h"

enum class TDepth {
    Documents,
    WithWhomTheyName,  // clients, suppliers and articles, and their own lines
    AfterRepair        // also those of which the record does not tell whether they were there
};

// What data lack of what the backup log knows. Numbered documents never disappear, but for those whose loss is settled.
struct TLacking
{
    int record = 0;           // with which they were compared
    bool recordGone = false;  // they name one that went with an earlier log
    bool outdated = false;    // an older file of the database lies in its place
    QString failure = {};     // why there was no comparison

    QList<int> docs = {};                    // the keys of the client documents
    std::vector<TNumberedDoc> others = {};   // those that are not certified, of clients and otherwise
    QStringList names = {};                  // of both
    QMap<QString, QList<int>> parties = {};  // whom documents name, by table
    QStringList emptied = {};                // tables
    std::vector<TDocWithoutLines> withoutLines = {};
    // Of an older file: the numbers that were given up since, by the names of their settings, and a sentence that
    // explains all that is lacking. Empty where there is damage besides, or nothing lacking.
    QMap<QString, qint64> numbers = {};
    QString olderFile = {};

    bool IsEmpty() const { return names.isEmpty() && parties.isEmpty() && emptied.isEmpty() && withoutLines.empty(); }
    QString Text() const;
};
// A copy is judged by what the business has known.
TLacking WhatIsLacking(TBackupLog &log, TDatabase &data, TDepth depth, TDatabase &known);
TLacking WhatIsLacking(TDatabase &data, TDepth depth = TDepth::Documents);
