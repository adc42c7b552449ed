#pragma once

class TDatabase;

// Sales that were parked, or still open when the restore ended their sessions, are not what it takes back: those of the
// present data wait on in the restored ones.
void TakeWaitingBillsAlong(TDatabase &restored);
