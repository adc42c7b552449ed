#pragma once

#include <QElapsedTimer>

#include <cstdio>
#include <ctime>

// Prints how long each step took, by the clock and on the processor.
class TStopwatch
{
public:
    TStopwatch() { m_elapsed.start(); }

    void Lap(const char *what, int times = 1)
    {
        const double cpu = 1000.0 * double(std::clock() - m_cpu) / CLOCKS_PER_SEC;
        std::printf("%-40s %8.1f ms (processor %.1f ms)\n", what, double(m_elapsed.nsecsElapsed()) / 1e6 / times,
                    cpu / times);
        *this = TStopwatch();
    }

private:
    QElapsedTimer m_elapsed;
    std::clock_t m_cpu = std::clock();
};
