#pragma once

#include <QStringList>

// Whether the disk or server of a file or folder leaves a question unanswered for more than a moment, as that of a
// share does which is switched off. Nobody can end such a question, so whoever shows windows asks this first.
bool IsSilent(const QString &path);

// Where the sticks, disks and shares are that somebody has plugged in, asking none of them.
QStringList PluggedInFolders();
