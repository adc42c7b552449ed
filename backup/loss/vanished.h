#pragma once

#include "backup/loss/loss.h"
#include "backup/runs/runcontext.h"

// Documents that went without a restore or a repair: somebody has deleted them in the database. Where a series no
// longer ends with the last document that it gave out, this enters a loss, which suspends it until a supervisor
// decides.
void EnterVanishedDocs();
// The same for documents that are there, but not as they were issued. At the end of a series every start finds them.
// All are looked at when data come from outside: before a restore, where this workstation has their key.
struct TChangedDocs
{
    qsizetype count = 0;
    QStringList first = {};  // the names of the first dozen

    QString Text() const;
};
// Without those that the business has like this already. Nothing without the key.
std::optional<TChangedDocs> FindChangedIn(const TDatabaseLogin &restored, bool presentReadable,
                                          const TStepProgress &progress);
// Otherwise after the first login that has it.
void LeaveUnchecked(const TDatabaseLogin &restored);

// What is left is accepted, or they would be missed again at each start.
void AcceptVanishedDocs();

// What is missing at the ends of the series in data that a repair has left, whose numbers could return. Nothing when
// that cannot be told: for want of the key, or of the notes, which older data do not have.
std::optional<TLoss> LossAtSeriesEnds(const TDatabaseLogin &repaired);
