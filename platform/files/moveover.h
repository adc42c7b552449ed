#pragma once

#include <QString>

// Waits until the content of a file, or the names in a folder, are on the disk. False, with the reason in errno, when
// they do not get there.
bool ReachDisk(const QString &path);

// Gives a file the name of another on the same disk, in one step that a power cut does not undo or leave half done.
// False, with the reason in errno, when the other one stays.
[[nodiscard]] bool MoveOver(const QString &from, const QString &to);

// The same with a name that is to be free. Where another program has taken it by then, the reason is EEXIST.
[[nodiscard]] bool MoveToFreeName(const QString &from, const QString &to);
