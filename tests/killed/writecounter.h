#pragma once

#include <atomic>

inline constexpr char CounterVariable[] = "MERCALO_KILL_COUNTER";
inline constexpr char BusinessFile[] = "/mercalo.fdb";

// In a file that the process to be killed shares with the test.
struct TWriteCounter
{
    std::atomic<bool> counting;
    std::atomic<int> writes;
    std::atomic<int> last;  // at this one the process ends; 0 = at none
};
