/*
 * Finds the data folder and keeps key files in a sub-folder of it. Each request for a path goes
 * through DataFolder, which also makes the folder and closes it to other accounts. A key is
 * written under a temporary name and then renamed; to change one, SetKeyFileAside must first move
 * the old file away. Failures with keys are raised as EDatabaseError.
 */
#include "platform/system/installation.h"

#include "platform/database/databaseerror.h"
#include "platform/files/moveover.h"
#include "platform/system/privatefolder.h"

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
    // Its owner may have moved it to another disk and left a link.
    MakePrivateFolder(QFileInfo(folder).isSymLink() ? QFileInfo(folder).canonicalFilePath() : folder);
    // The path through the link is returned; only the check above needs the real folder, because
    // MakePrivateFolder refuses links.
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

void WriteKeyFile(const QString &name, const QByteArray &content, const QDateTime &changed)
{
    const QString path = KeyFolder() + '/' + name;
    MakePrivateFolder(KeyFolder());
    // The key appears whole or not at all: half a key would stand in the way of every later start.
    QTemporaryFile file(KeyFolder() + "/XXXXXX");
    // The order matters: flush hands Qt's buffer to the system, fsync brings it to the disk, and
    // only then does the key get its name. The rename fails if that name is taken.
    if (!file.open() || file.write(content) != content.size() || !file.flush()
        || (changed.isValid() && !file.setFileTime(changed, QFile::FileModificationTime)) || fsync(file.handle()) != 0
        || !file.rename(path))
        throw EDatabaseError(EDatabaseError::NoPermission, "A chave não pode ser gravada:\r" + path);
    // The object still owns the renamed file and would delete the key on leaving.
    file.setAutoRemove(false);
    // The database will outlast a power cut, with documents that only this key opens.
    ReachDisk(KeyFolder());
    ReachDisk(DataFolder());
}

void SetKeyFileAside(const QString &name)
{
    const QString path = KeyFolder() + '/' + name;
    if (!QFile::exists(path))
        return;
    const QString folder = KeyFolder() + "/anteriores";
    // The random part keeps two keys apart that are set aside on the same day.
    const QString kept = QDate::currentDate().toString("yyyy-MM-dd-") + RandomPassPhrase(6) + '-' + name;
    if (!QDir().mkpath(folder) || !MoveOver(path, folder + '/' + kept))
        throw EDatabaseError(EDatabaseError::NoPermission, "A chave não pode ser substituída:\r" + path);
}

QByteArray RandomPassPhrase(int length)
{
    // I, O, l, 0 and 1 are left out, being easily confused. The size less one leaves out the
    // closing zero byte.
    static const char letters[] = "ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz23456789";
    QByteArray phrase;
    for (int i = 0; i < length; ++i)
        phrase += letters[QRandomGenerator::system()->bounded(int(sizeof letters - 1))];
    return phrase;
}
