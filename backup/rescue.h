#pragma once

#include "frame/start/connection.h"

// The way to repair and restore for a business that cannot get as far as the menu. Nobody is logged in, since the
// users are in the data: so what is left of those is kept, never replaced.

// The database does not open. The failure is told with the offer.
TRescue RescueLostDatabase(const TDatabaseLogin &lost, const QString &failure);
// The business database opens, and is too damaged for the program to start. True when that is worth another try.
bool RescueDamagedDatabase();
