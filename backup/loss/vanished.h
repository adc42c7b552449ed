#pragma once

#include "backup/ground/runcontext.h"
#include "backup/loss/loss.h"

// Documents that went without a restore or a repair: somebody has deleted them in the database. Where a series no
// longer ends with the last document that it gave out, this enters a loss, which suspends it until a supervisor
// decides.
void EnterVanishedDocs();
// The same for documents that are there, but not as they were issued. At the end of a series every start finds them.
// All are looked at when data come from outside: before a restore, where this workstation has their key.
class TDocsFromOutside
{
public:
    TDocsFromOutside(const TDatabaseLogin &restored, const TStepProgress &progress);

    // Takes out what the business has like this already, unless that is still to be settled, and adds what only its own
    // data can tell. They may be damaged, and the program must have no connection to them meanwhile.
    void CompareWith(const TDatabaseLogin &present);
    QString Changed() const;  // the names of the first dozen, and how many more there are
    // The names of those that are missing before later ones.
    const QStringList &Missing() const { return m_missing; }
    // The business's documents are sealed under a key that this workstation has, and these under another.
    bool HaveOtherKey() const { return m_otherKey; }
    bool WereChecked() const { return m_checked; }

private:
    TDatabaseLogin m_restored;
    QString m_keyId;
    bool m_checked = false;
    bool m_otherKey = false;
    QStringList m_missing;
    QList<int> m_changed;
    QMap<int, QDateTime> m_unsealed;  // with the moment at which each was registered
};
// For those that were not checked: the first login that has their key does it.
void LeaveUnchecked(const TDatabaseLogin &restored);

// What is left is accepted, or they would be missed again at each start.
void AcceptVanishedDocs();

// What is missing at the ends of the series in data that a repair has left, whose numbers could return. Nothing when
// that cannot be told: for want of the key, or of the notes, which older data do not have.
std::optional<TLoss> LossAtSeriesEnds(const TDatabaseLogin &repaired);
