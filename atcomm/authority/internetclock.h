#pragma once

#include <QString>

#include <optional>

// The tax authority refuses a login whose time is not its own. The computer's clock is compared and never set: that is
// the system's business.

// By how many seconds the computer is ahead of an NTP server, "host" or "host:port"; nothing when that does not answer
// at once.
std::optional<qint64> sync_datetime(const QString &host);

// What the user should hear about the clock, by the workstation's settings "AT/Relogio1" and "AT/Relogio2". Empty when
// it is right, or when neither server answers.
QString ClockWarning();
