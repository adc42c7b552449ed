#pragma once

#include "frame/ask.h"

#include <functional>

// Told how far a step is. False when the user wants it stopped.
using TStepProgress = std::function<bool(int percent)>;

// How a backup, restore or repair reaches whoever started it: the window, a test, or nobody.
struct TRunContext
{
    TAsk &ask;
    // What is being done, and the percentages of the run and of that step. False when the user wants it stopped.
    std::function<bool(const QString &step, int total, int current)> show = {};

    // Begins a step that takes the run from one percentage to the other.
    TStepProgress Step(const QString &caption, int from, int to) const
    {
        const TStepProgress progress = [=, this](int percent) {
            return !show || show(caption, from + (to - from) * percent / 100, percent);
        };
        progress(0);
        return progress;
    }

    // From here on nobody can stop the run any more, nor does the step tell how far it is.
    bool Replace(int total) const { return !show || show("A substituir os dados...", total, -1); }
};

enum class TRunEnd {
    Done,
    NotDone,  // refused, cancelled or failed; the user knows why and may try again
    GivenUp   // the same, and there is nothing more to do in the window
};
