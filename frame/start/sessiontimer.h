#pragma once

class QLabel;

// Looks once a minute, and when the user clicks the label, whether this session is still open. When a supervisor has
// ended it, the user has entered elsewhere, or after 24 hours, the program ends: as soon as no operation runs, and
// closing its screens from the top.
void StartSessionTimer(QLabel *statusLabel);
void SessionTimerTick();
// Pauses the timer around work in which the session may look closed.
void EnableSessionTimer(bool enabled);
