/*
 * Settles where the program keeps its data, in MERCALO_DATA or else below the user's generic data
 * location, and reads and writes key files in a folder inside it. The paths all start from
 * DataFolder, which also creates its folder.
 */
#include "platform/installation.h"

#include "platform/databaseerror.h"

#include <QDir>
#include <QFile>
#include <QRandomGenerator>
#include <QStandardPaths>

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
    // A missing file gives an empty array, just as an empty one does; one that cannot be opened
    // throws.
    if (!file.exists())
        return {};
    if (!file.open(QIODevice::ReadOnly))
        throw EDatabaseError(EDatabaseError::NoPermission, "A chave não pode ser lida:\r" + file.fileName());
    return file.readAll();
}

void WriteKeyFile(const QString &name, const QByteArray &content)
{
    const QFile::Permissions own = QFile::ReadOwner | QFile::WriteOwner;
    QDir().mkpath(KeyFolder());
    QFile::setPermissions(KeyFolder(), own | QFile::ExeOwner);
    QFile file(KeyFolder() + '/' + name);
    // NewOnly makes the opening fail if the file exists, so a stored key is not replaced here.
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly, own) || file.write(content) != content.size() || !file.flush())
        throw EDatabaseError(EDatabaseError::NoPermission, "A chave não pode ser gravada:\r" + file.fileName());
}

QByteArray RandomPassPhrase(int length)
{
    // Without I, O, l, 0 and 1, which look alike. The - 1 below keeps the terminating zero out of
    // the draw.
    static const char letters[] = "ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz23456789";
    QByteArray phrase;
    for (int i = 0; i < length; ++i)
        phrase += letters[QRandomGenerator::system()->bounded(int(sizeof letters - 1))];
    return phrase;
}
