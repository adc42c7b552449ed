#pragma once

#include "frame/login/login.h"

class QWidget;

// What the login dialogs do with a user whose password was right: end the user's session elsewhere, become the user,
// and ask for a new password when one is due.
enum class Entrance {
    Entered,
    GivenUp,
    Refused  // the user leaves the other session open
};
// A supervisor who approves an operation enters beside the session that is open.
Entrance EnterAs(const TLoginUser &user, bool approves, QWidget *owner);

// Asks who works, in the way that the business has chosen. True when the user has entered and is the current one.
// A supervisor who approves an operation reads which.
bool ExecLogin(bool approves = false, const QString &operation = {});
