#pragma once

#include "platform/database/database.h"

#include <QDateTime>

#include <vector>

// What a repair or a restore has cost. It is written into the new data before they take the old ones' place, and stays
// pending there until a supervisor has settled it. Meanwhile the series that could repeat a number are suspended.

// By its code: a series that was made after a backup has no key in the restored data.
struct TSeriesState
{
    int company = 0;
    QString code;
    QString description;
    int kind = 0;
    QString state;  // a SeriesState
};

// One that no supervisor has settled yet.
struct TPendingLoss
{
    QStringList findings = {};              // a sentence each, the most important first; none when nothing is lost
    QList<int> docs = {};                   // the keys of the client documents
    QMap<QString, QList<int>> others = {};  // of those that are lost without a number of their own, by table
    bool unknown = false;                   // the old data cannot tell
    bool byRepair = false;
    bool vanished = false;  // somebody has deleted them in the database
    // For certain, if all series go on. A lost number that stands in lastNumbers speaks for its own series alone.
    bool repeatsNumbers = false;
    int rows = 0;  // besides these: how many cards a backup would bring back, and one for each other kind of rows
    QList<int> ends = {};  // the last documents of series that end otherwise than they did

    // Of all, by table.
    QMap<QString, QList<int>> Keys() const;
    // How much of it a backup can have for certain. Texts that became empty may have been so before.
    qsizetype Recoverable() const;

    bool operator==(const TPendingLoss &) const = default;
};

// What the old data have and the new ones lack.
struct TLoss : TPendingLoss
{
    QStringList firstDocs = {};   // of those that a restore loses: the first dozen, by name
    QStringList otherNames = {};  // of the other documents that it loses
    bool otherDocs = false;       // purchases, payments or work sheets
    bool unread = false;          // the old data could not be read, though they may have documents
    bool anySeries = false;       // nobody knows those of some documents
    // Those that must not be active in the new data.
    std::vector<TSeriesState> series = {};
    // The highest that are lost, by the names of their settings.
    QMap<QString, qint64> lastNumbers = {};
    int lastKey = 0;            // that the old data have given to a client document
    bool hasIdleKeys = false;   // some have left no trace there, as those of postings that were undone
    TPendingLoss earlier = {};  // what the new data lack of losses that were still pending: all keys are by table
    bool partlyBack = false;    // of these; then the findings are still to be named
};

// What the data remember of their losses.
struct TLossRecord
{
    std::vector<TPendingLoss> pending = {};  // the last one first

    // For good.
    QDateTime repaired = {};
    QDateTime vanished = {};  // when documents were last missed that somebody had deleted

    bool IsPending() const { return !pending.empty(); }
    QStringList Findings() const;
    bool RepeatsNumbers() const { return std::ranges::any_of(pending, &TPendingLoss::repeatsNumbers); }
};
TLossRecord ReadLossRecord(TDatabase &data = TDatabase::Main());
void WriteLossRecord(TDatabase &data, const TLossRecord &record);

// Into data that nobody uses yet: the record, the series, and every finding in the administrative log.
void EnterLoss(const TDatabaseLogin &newData, const TLoss &loss, const QDateTime &now);

// The last documents that are left in a suspended series, one of each type. The user lays them beside his papers.
struct TLastDocLeft
{
    int company = 0;
    QString series = {};  // its code
    QString text = {};
};
std::vector<TLastDocLeft> LastDocsOfSuspended(TDatabase &data = TDatabase::Main());
inline constexpr char LastDocsTitle[] = "Os últimos documentos que ficaram:";
// As a message shows them, with the way to those that do not fit.
QString LossList(const QStringList &lines);
