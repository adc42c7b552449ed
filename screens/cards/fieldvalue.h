#pragma once

#include "platform/text/moment.h"
#include "platform/text/typed.h"
#include "screens/list/editfield.h"

#include <optional>

// What the field takes for a typed text or another value; nothing when it does not fit. Empty numbers are 0.
std::optional<QVariant> ToFieldValue(const TEditField &field, const QVariant &value);
// A required field lacks its value. A pick list's 0 stands for "none".
bool IsMissing(const TEditField &field, const QVariant &value);
// The text in which a value is edited.
QString ToEditText(const TEditField &field, const QVariant &value);
