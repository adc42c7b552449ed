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
