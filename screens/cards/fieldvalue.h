#pragma once

#include "platform/text/moment.h"
#include "screens/list/editfield.h"

#include <optional>

// Numbers and dates as people type them: "1.234,5" and "1234.5", "1-3-24", "01/03/2024 14:30", "010324".
std::optional<double> ReadNumber(const QString &text);
std::optional<QDateTime> ReadDate(const QString &text);
// "01-03-2024", with the time behind it unless that is midnight.
QString DateText(const QDateTime &date);

// What the field takes for a typed text or another value; nothing when it does not fit. Empty numbers are 0.
std::optional<QVariant> ToFieldValue(const TEditField &field, const QVariant &value);
// A required field lacks its value. A pick list's 0 stands for "none".
bool IsMissing(const TEditField &field, const QVariant &value);
// The text in which a value is edited.
QString ToEditText(const TEditField &field, const QVariant &value);
