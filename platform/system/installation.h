#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>

// The folder of this installation's settings, keys and, unless a server keeps it, its database. The variable
// MERCALO_DATA sets another one than the account's own. Other accounts are kept out of it.
QString DataFolder();

// Keys and pass phrases are files that only the account can read. Workstations that share a database need the same
// ones.
QString KeyFolder();
// Empty when there is no such file; one that cannot be read raises EDatabaseError.
QByteArray ReadKeyFile(const QString &name);
// Never replaces a key that exists.
void WriteKeyFile(const QString &name, const QByteArray &content, const QDateTime &changed = {});
// Makes room for another key of this name. The file, if there is one, is kept in the sub-folder "anteriores".
void SetKeyFileAside(const QString &name);
// Letters and digits that nobody can guess.
QByteArray RandomPassPhrase(int length);
