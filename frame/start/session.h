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

// These never stop their caller: a failed write is only logged.
void MarkUserLoggedIn(const QString &logText);
void MarkUserLoggedOut(const QString &logText);
// Before work that needs the database for itself.
void MarkOthersLoggedOut();
// False once the session was ended from elsewhere or the user has logged in at another workstation. A failed read
// ends no session.
bool CheckSessionActive();
