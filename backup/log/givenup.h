#pragma once

#include "platform/database/database.h"

#include <QDateTime>
#include <QMap>

// What a business has given up with its losses: the numbers that none of its series may reach again, and the documents
// that had them. The data know the numbers, but an older file in their place does not, nor does it know that its last
// document was one of these. So each record of the backup log carries on what the one before it knew.
struct TGivenUp
{
    QMap<QString, qint64> numbers = {};  // the highest, by the names of their settings
    QMap<int, QDateTime> docs = {};      // the certified ones: when each key was registered, as far as it is known
};

// Nothing for a record of the time before.
TGivenUp ReadGivenUp(TDatabase &log, int record);
void RecordGivenUp(TDatabase &log, int record, const TGivenUp &givenUp);
// The numbers that the data know themselves.
QMap<QString, qint64> NumbersGivenUp(TDatabase &data);
// Those of them that the data neither know nor have.
QMap<QString, qint64> ForgottenNumbers(QMap<QString, qint64> numbers, TDatabase &data);
// The names of numbers by their settings, as a user reads them.
QStringList NamesOfGivenUp(const QMap<QString, qint64> &numbers, TDatabase &data);
