#pragma once

#include "atcomm/authority/unsentguides.h"
#include "frame/values/period.h"

#include <QDateTime>

#include <optional>
#include <vector>

// The guides that go to the tax authority in a file.

// The days that a file of the pending guides covers; nothing when there is none.
std::optional<TPeriod> PendingGuidesPeriod();
// Notes that a file carries these guides, so that its answer finds them.
void LogTransportFile(const std::vector<int> &guides, const QDateTime &started);
