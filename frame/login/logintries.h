#pragma once

#include <QString>

#include <functional>

// Wrong passwords and recovery answers make the next try of the same user wait, longer each time and at every
// workstation.

struct TAnswerCheck
{
    bool right = false;
    int secondsToWait = 0;  // after several wrong ones; this one was not looked at
};
// A wrong one counts before anybody hears of it, and leaves the text in the administrative log.
TAnswerCheck TrySecret(int userCode, const QString &failure, const std::function<bool()> &isRight);
// An entry of a refused login, with the name of this workstation.
void LogFailedTry(int userCode, const QString &text);
// The user got a new secret.
void ForgetFailedTries(int userCode);
