#pragma once

#include <QString>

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
// Before work that needs the database for itself.
void MarkOthersLoggedOut();
// False once the session was ended from elsewhere or the user has logged in at another workstation. A failed read
// ends no session.
bool CheckSessionActive();
