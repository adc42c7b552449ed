#include "platform/system/installation.h"

#include "platform/database/databaseerror.h"

#include <QDir>
#include <QFile>
#include <QRandomGenerator>
#include <QStandardPaths>
#include <QTemporaryFile>

#include <unistd.h>

QString DataFolder()
{
    const QString chosen = qEnvironmentVariable("MERCALO_DATA");
    const QString folder = !chosen.isEmpty()
                               ? QDir(chosen).absolutePath()
                               : QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/mercalo";
    QDir().mkpath(folder);
    return folder;
}

QString KeyFolder()
{
    return DataFolder() + "/chaves";
}

QByteArray ReadKeyFile(const QString &name)
{
    QFile file(KeyFolder() + '/' + name);
    if (!file.exists())
        return {};
    if (!file.open(QIODevice::ReadOnly))
        throw EDatabaseError(EDatabaseError::NoPermission, "A chave não pode ser lida:\r" + file.fileName());
    return file.readAll();
}

void WriteKeyFile(const QString &name, const QByteArray &content)
{
    const QString path = KeyFolder() + '/' + name;
    QDir().mkpath(KeyFolder());
    QFile::setPermissions(KeyFolder(), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    // The key appears whole or not at all: half a key would stand in the way of every later start.
    QTemporaryFile file(KeyFolder() + "/XXXXXX");
    if (!file.open() || file.write(content) != content.size() || !file.flush() || fsync(file.handle()) != 0
        || !file.rename(path))
        throw EDatabaseError(EDatabaseError::NoPermission, "A chave não pode ser gravada:\r" + path);
    file.setAutoRemove(false);
}

QByteArray RandomPassPhrase(int length)
{
    static const char letters[] = "ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz23456789";
    QByteArray phrase;
    for (int i = 0; i < length; ++i)
        phrase += letters[QRandomGenerator::system()->bounded(int(sizeof letters - 1))];
    return phrase;
}
