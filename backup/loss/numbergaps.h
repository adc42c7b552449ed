#pragma once

#include "platform/database/database.h"

#include <vector>

// "Fatura 2601/000003 a 2601/000005"
QString NumberRange(const QString &type, qint64 from, qint64 to);
// The finding that those are missing.
QString MissingRange(const QString &type, qint64 from, qint64 to);

// Documents in a series are numbered from 1 without a gap. So one that is gone shows as long as a later one is there.
struct TNumberGap
{
    int before = 0;  // the keys of its neighbours; 0 at the beginning of a series
    int after = 0;
    QString docs = {};  // the missing ones

    QString Finding() const;
};
std::vector<TNumberGap> FindNumberGaps(TDatabase &data);
// Those that nobody has been told of, nor of a lost document between their neighbours.
std::vector<TNumberGap> NewNumberGaps();
// All that there are have been told.
void SettleNumberGaps(TDatabase &data);
