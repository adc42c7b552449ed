#pragma once

#include <QString>

// While it lives, a folder is on a share whose server is off: who asks it anything waits.
class TSilentShare
{
public:
    explicit TSilentShare(const QString &folder);
    ~TSilentShare();
    TSilentShare(const TSilentShare &) = delete;
    TSilentShare &operator=(const TSilentShare &) = delete;

    // How often the windows would have stood still since the last call.
    static int TakeStandstills();
};
