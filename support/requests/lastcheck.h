#pragma once

// When the server was last asked for news; one record for all workstations. A supervisor's check counts for everybody.

// Whether the check at the start is switched on and its interval has passed.
bool IsSupportCheckDue(bool isSupervisor);
void SaveLastCheck(bool isSupervisor);
