#pragma once

#include <functional>

namespace Firebird {
class IAttachment;
}

// A scope in which a TQuery can be stopped while the engine looks for its first row, where the time of sorts and sums
// goes. Meanwhile the function is asked many times a second; it must not use the database. When it answers false, Open
// raises EDatabaseError::Cancelled and the connection is as good as before.
class TStoppableReads
{
public:
    explicit TStoppableReads(const std::function<bool()> &goesOn);
    ~TStoppableReads();
    TStoppableReads(const TStoppableReads &) = delete;
    TStoppableReads &operator=(const TStoppableReads &) = delete;

    // Inside a scope the calls are made by another thread, so they may touch the engine and nothing else.
    static void Run(Firebird::IAttachment *attachment, const std::function<void()> &calls);

private:
    std::function<bool()> m_goesOn;
    TStoppableReads *m_outer;
};
