#pragma once

#include "platform/database/database.h"

// A power cut or a killed program may leave pages half written, and half of that damage shows nowhere but in the
// engine's own check. So the database remembers that somebody works with it, until the last one leaves in order.

// For everybody, once connected.
void BeginUse();
// Ends the connection of TDatabase::Main().
void EndUse();

// Has the engine check the data after an end that was not in order. False when they are damaged. What takes long waits
// for the user's consent, and is asked for again at the next start.
bool CheckAfterUncleanEnd();
// These data have been checked or repaired since.
void ForgetUncleanEnd(const TDatabaseLogin &database);
