#pragma once

#include <QString>

// What happens before the first window. False when the program cannot go on here; the user knows why. An unattended run
// shows nothing that waits for an answer and starts no updater.
bool AppStartup(bool unattended = false);

// Told once the main window stands, and not again before there was a printer: whoever works without one should not read
// it every morning.
void WarnWithoutPrinter();

// A folder for the files of this run, removed when the program ends or, if it is killed, at the next start.
QString GetSessionTempDir();
