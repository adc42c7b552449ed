#pragma once

#include <QString>

// Makes the folder, or closes it to other accounts when it is there. False when it is a link or not the account's own.
bool MakePrivateFolder(const QString &path);

// An empty folder for this process, in a place of the account's own; those that dead processes have left there are
// removed. Empty when no folder can be made.
QString MakeProcessFolder();
