#pragma once

#include <QString>

// Gives a file the name of another on the same disk, in one step that a power cut does not undo or leave half done.
// False, with the reason in errno, when the other one stays.
[[nodiscard]] bool MoveOver(const QString &from, const QString &to);
