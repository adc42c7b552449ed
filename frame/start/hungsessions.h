#pragma once

// A till that hangs in the middle of a posting keeps its locks, and nobody else sells. Once its session has been ended,
// and it has had its minute to notice that, the server cuts the connection and so undoes what it had begun.
//
// Called now and then by every till, and again and again by one that waits for a lock.
void EndHungSessions();
