#pragma once

#include <QString>

// Settings of this workstation, in a file of its data folder that only the account can read. A name may have several
// parts, divided by "/".
QString WorkstationSetting(const QString &name, const QString &usual = {});
// False when it could not be stored.
[[nodiscard]] bool SetWorkstationSetting(const QString &name, const QString &value);
