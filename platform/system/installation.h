#pragma once

#include <QByteArray>
#include <QString>

// The folder of this installation's settings, keys and, unless a server keeps it, its database. The variable
// MERCALO_DATA sets another one than the account's own.
QString DataFolder();

// Keys and pass phrases are files that only the account can read. Workstations that share a database need the same
// ones.
QString KeyFolder();
// Empty when there is no such file; one that cannot be read raises EDatabaseError.
QByteArray ReadKeyFile(const QString &name);
// Never replaces a key that exists.
void WriteKeyFile(const QString &name, const QByteArray &content);
// Letters and digits that nobody can guess.
QByteArray RandomPassPhrase(int length);
