#pragma once

#include "backup/loss/loss.h"

// Documents that went without a restore or a repair: somebody has deleted them in the database. Where a series no
// longer ends with the last document that it gave out, this enters a loss, which suspends it until a supervisor
// decides.
void EnterVanishedDocs();
// What is left is accepted, or they would be missed again at each start.
void AcceptVanishedDocs();

// What is missing at the ends of the series in data that a repair has left, whose numbers could return. Nothing when
// that cannot be told: for want of the key, or of the notes, which older data do not have.
std::optional<TLoss> LossAtSeriesEnds(const TDatabaseLogin &repaired);
