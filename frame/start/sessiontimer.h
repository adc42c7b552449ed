#pragma once

#include <QString>

class QLabel;

// A screen whose work outlives the session of its user.
class TKeptWork
{
public:
    virtual ~TKeptWork() = default;
    // The session has ended, and nobody may be there to answer a question. Stores what was being written, and says
    // where its user finds it; empty when there was nothing to keep.
    virtual QString KeepWork() = 0;
};

// Looks once a minute, and when the user clicks the label, whether this session is still open. When a supervisor has
// ended it, the user has entered elsewhere, or after 24 hours, the program ends: as soon as no operation runs, and
// closing its screens from the top.
void StartSessionTimer(QLabel *statusLabel);
// The application's event loop, up to the word that the session has ended.
int RunSession();
void SessionTimerTick();
// The same when the desktop or the system ends the program: without a message, and at once.
void EndUnattended();
// Nobody waits for a backup then.
bool EndsUnattended();
// Where the process ends already, and no screen can go on.
void LeaveAtExit();
// The last document issued here, for whoever is disconnected before he has seen that it exists.
void NameAtSessionEnd(const QString &document);
// Pauses the timer around work in which the session may look closed.
void EnableSessionTimer(bool enabled);
