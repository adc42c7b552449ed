#pragma once

#include <QString>

namespace LogCategory {
constexpr int Settings = 0;
constexpr int StateChange = 1;
constexpr int Login = 100;
constexpr int Logout = 101;
constexpr int SessionEnded = 102;
constexpr int LogCleared = 103;
constexpr int Backup = 104;
constexpr int Restore = 105;
constexpr int Repair = 106;
constexpr int Series = 110;
}  // namespace LogCategory

constexpr int LongestLogText = 100;

// Adds to the administrative log, in the name of the current user; without one nothing is written. A longer text is
// cut. A failure never stops the caller.
void AdminLog(int category, int article, const QString &text);
// The same in the name of any user, for what happens before a login; 0 = unknown.
void AdminLogOf(int userCode, int category, int article, const QString &text);
