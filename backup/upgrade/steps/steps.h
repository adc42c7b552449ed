#pragma once

#include <QString>

#include <vector>

class TConversionRun;

// A change that the data of some versions need. It runs in a transaction of its own, with all rows copied, the triggers
// on and the unique indexes still off.
struct TConversionStep
{
    int olderThan;
    const char *name;  // tells the user what has failed
    void (*convert)(TConversionRun &run);
    int since = 0;
};

// In the order in which they have to run, which is not that of the versions.
std::vector<TConversionStep> StepsFor(int dataVersion);
