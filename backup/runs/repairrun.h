#pragma once

#include "backup/ground/runcontext.h"
#include "platform/database/database.h"

#include <QStringList>

// The steps, each stronger than the one before. A run shows them under these captions.
const QStringList &RepairStepCaptions();

// Checks the business database's file and, while errors remain, repairs a copy of it with ever stronger means. That
// takes its place only when it is whole and knows what it has lost; the damaged file is kept. Done when no errors
// remain. Where an empty database stands in for the business's, that one is named as unusable.
TRunEnd RunRepair(const TRunContext &run, const std::optional<TDatabaseLogin> &unusable = {});

// Offers to delete the client documents and subscriptions that a failure has left without a number.
void RemoveUnnumberedDocs(TAsk &ask);
