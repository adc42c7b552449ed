#pragma once

#include <QtGlobal>

#include <optional>

// The number of the RIC rectification, not cancelled, that has declared the open VAT of a client document.
std::optional<qint64> RectificationOf(int docCode);
