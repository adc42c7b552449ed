#pragma once

#include <QMap>
#include <QSet>

class TDatabase;

// The highest number that went with a restore or a deleted document, by table, company, document type and first four
// digits. A series does not go on before it, and documents without a series go on after it.

// Each is a setting for everybody, under a name that begins so.
inline constexpr char LostNumberSettings[] = "NumeroPerdido/";
// The name of the one that a number belongs to.
QString LostNumberSetting(const QString &table, int company, int docType, qint64 number);

// Of the current company, among the numbers that begin like this one; 0 when none was lost.
qint64 LastLostNumber(const QString &table, int docType, qint64 number);

// For the work of a posting that locks the type and deletes the document with this number and key. Raises
// EDatabaseError.
void KeepFromReturning(const QString &table, int docType, qint64 number, int key);
// By table, the keys of what is gone for good: those documents, and whatever a loss has told. Whoever misses it need
// not look for damage.
using TKeysByTable = QMap<QString, QSet<int>>;
TKeysByTable DeletedKeys(TDatabase &data);
void AddDeletedKeys(TDatabase &data, const QString &table, const QList<int> &keys);

// Where nobody knows the lost numbers, all those of the series in this year count as lost: it is not made active again
// before the next. By its code, which a new series could take.
void CloseSeriesForYear(int company, const QString &code);
bool IsSeriesClosedForYear(const QString &code);
// Whether it would go on with the number of a document that is lost, or has been closed lest it did.
bool WouldRepeatNumbers(int company, const QString &code);
