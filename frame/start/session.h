#pragma once

#include <QString>

class TDatabase;

// Who works in this program and for which company. USERS remembers whose session is open, so that a supervisor, or the
// user at another workstation, can end it.

int CurrentCompanyId();
void SetCurrentCompanyId(int id);
// 0 = nobody has logged in.
int CurrentUserCode();
void SetCurrentUser(int code);
QString GetCurrentUserName();

// Marks the user's session as open at this workstation. False when another one has it: of two that enter at the same
// moment, the second.
bool OpenUserSession(int code);
// These never stop their caller: a failed write is only logged.
// Takes the mark back, when nobody came to work after all.
void CloseUserSession();
void MarkUserLoggedIn(const QString &logText);
void MarkUserLoggedOut(const QString &logText);
// Ends the user's session at whatever workstation it is open.
void DisconnectUser(int userCode);
// Before work that needs the database for itself: how many other users work, and the end of their sessions.
int OtherSessions();
void MarkOthersLoggedOut();

// For the first who connects: all sessions that still count as open were left behind by a power cut or a server's end,
// and nobody is asked about them at the next login. A workstation that comes back goes on with its own.
void FreeSessions();
// What a backup brings of them counts no longer.
void ForgetFreedSessions(TDatabase &restored);

// A condition of SQL: the session that this user, by code, opened at this moment has not been ended. The engine knows
// both of each connection, as USER_CODE and LOGIN_TIME.
QString SessionIsOpen(const QString &userCode, const QString &loginTime);

// False once the session was ended from elsewhere or the user has logged in at another workstation. A failed read
// ends no session.
bool CheckSessionActive();
