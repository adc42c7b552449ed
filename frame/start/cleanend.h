#pragma once

#include "platform/database/database.h"

// A power cut or a killed program may leave some pages written and others not, and half of that damage shows nowhere
// but in the engine's own check. So the database remembers that somebody works with it, until the last one leaves in
// order.

enum class TStart {
    Usual,
    WithoutServer,  // of data that a server has otherwise, and perhaps did not survive
    Unattended,
};
// For a file of this computer, before TDatabase::Main() opens it. Some damage ends whoever does. So after an end that
// was not in order, and where nobody can tell, other processes go first. Raises EDatabaseError for damage.
void EnterFile(const TDatabaseLogin &file, TStart start);
// For everybody, once connected.
void BeginUse();
// Ends the connection of TDatabase::Main().
void EndUse();

// A backup or a repair has found the business's data damaged, perhaps in a way that the engine's check does not see.
// Every start offers the repair from then on, at any workstation, until the data are sound or others are in their
// place.
void RememberDamage();

// Has the engine check the data after an end that was not in order, or after a day on which it met damage. False when
// they are damaged, or known to be. What takes long waits for the user's consent, and is asked for once.
bool CheckAfterUncleanEnd();
// These data have been checked or repaired since.
void ForgetUncleanEnd(const TDatabaseLogin &database);
