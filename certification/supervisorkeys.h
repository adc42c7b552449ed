#pragma once

#include <QStringList>

// The seal key lies in the database under each supervisor's password. So a supervisor who logs in at a new workstation,
// or after a restore on a new computer, brings the keys there.

// For the moments when a user's password is known to be right. Where the keys are, it puts them under a supervisor's
// password; where they are not, it fetches them with it.
void ExchangeKeysWith(int userCode, const QString &password);
// The supervisor who logged in here without keys gets those that were made since.
void KeepKeysForWaitingSupervisor();
// Names of the supervisors, other than the current user, who can bring the keys.
QStringList KeyHolders();
