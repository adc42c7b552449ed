#pragma once

#include <QString>

// Wrong passwords and recovery answers make the next try of the same user wait, longer each time and at every
// workstation.

// Counts a try, before its secret is looked at, and answers 0; or the seconds that are still to wait, and then the
// secret must not be looked at.
int BeginTry(int userCode);
// The secret was wrong: leaves an entry in the administrative log, with the name of this workstation.
void LogFailedTry(int userCode, const QString &text);
// The secret was right, or the user got a new one.
void ForgetFailedTries(int userCode);
