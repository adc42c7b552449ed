#pragma once

#include "frame/ask.h"

#include <QStringList>

#include <functional>

class TParams;

// What the records behind all cards are checked and written by, without a window. Messages name the field.

inline constexpr int AnyTextSize = 0;
// Whether the text fits its column and the database's character set.
TVerdict CheckText(const QString &text, int size, const QString &caption, const QString &control);

// The error for fields to which another workstation has given other values since the card read them.
[[noreturn]] void RaiseClash(QStringList captions);
// UpdateChanged, raising that error.
bool WriteChangedFields(const QString &table, const TParams &key, const TParams &before, const TParams &after,
                        const std::function<QString(const QString &column)> &captionOf);
