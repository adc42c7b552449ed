#pragma once

#include "backup/runs/runcontext.h"

#include <QStringList>

// The steps, each stronger than the one before. A run shows them under these captions.
const QStringList &RepairStepCaptions();

// Checks the business database's file and, while errors remain, repairs it with ever stronger means. Before the first
// repair the file is copied as it is. Done also where errors remain: the user has been told.
TRunEnd RunRepair(const TRunContext &run);

// Offers to delete the client documents and subscriptions that a failure has left without a number.
void RemoveUnnumberedDocs(TAsk &ask);
