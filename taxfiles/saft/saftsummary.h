#pragma once

#include "frame/values/period.h"

// The company, and the counts and totals of what a period's audit file would hold, as a text.
QString SaftSummary(const TPeriod &period);
