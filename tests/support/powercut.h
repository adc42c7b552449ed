#pragma once

#include <QString>

#include <functional>

// What a power cut leaves at this moment of all that lies below a folder: files whose content nobody has waited for are
// empty, and those whose name has come since anybody waited for their folder are gone.
void CutPower(const QString &folder);

// While it lives, calls back before each page that the database engine in this process writes: a kill may come at any.
class TAtEachWrite
{
public:
    explicit TAtEachWrite(const std::function<void()> &call);
    ~TAtEachWrite();
    TAtEachWrite(const TAtEachWrite &) = delete;
    TAtEachWrite &operator=(const TAtEachWrite &) = delete;
};

// While it lives, calls back before a file or folder of this process is waited for, with its path. A slow disk leaves
// others much time there.
class TAtEachSync
{
public:
    explicit TAtEachSync(const std::function<void(const QString &path)> &call);
    ~TAtEachSync();
    TAtEachSync(const TAtEachSync &) = delete;
    TAtEachSync &operator=(const TAtEachSync &) = delete;
};
