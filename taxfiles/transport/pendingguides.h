#pragma once

#include "frame/values/period.h"

#include <QDateTime>

#include <optional>
#include <vector>

// The transport documents that the tax authority has still to register. Conditions know the header as D and the company
// as :EMPRESA.

// "(7, 8, 9, 96)"
QString GuideTypes();
// Guides that it has to know of: issued since it asks for them, for goods that stay in the country.
QString ReportableGuidesCondition();
// Of those, the ones never sent or refused; a cancelled one only when it had a code.
QString PendingGuidesCondition();

// Guides whose transport began three months ago are of no more interest to it.
void DropStaleGuides(const QDateTime &now);
// The days that a file of the pending guides covers; nothing when there is none.
std::optional<TPeriod> PendingGuidesPeriod();
// Notes that a file carries these guides, so that its answer finds them.
void LogTransportFile(const std::vector<int> &guides, const QDateTime &started);
