/*
 * Makes folders that only the account can enter, and from them a working folder named after the
 * process number. MakeProcessFolder tries the runtime folder, then the cache, and clears out what
 * dead processes left before it makes its own. If neither place will do, it uses a temporary
 * folder.
 */
#include "platform/system/privatefolder.h"

#include <QDir>
#include <QStandardPaths>
#include <QTemporaryDir>

#include <csignal>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

bool MakePrivateFolder(const QString &path)
{
    const QByteArray name = QFile::encodeName(path);
    // Only a missing parent leads to a second try. A folder that exists already is judged below
    // like a new one.
    if (mkdir(name.constData(), S_IRWXU) != 0 && errno == ENOENT && QDir().mkpath(QFileInfo(path).path()))
        mkdir(name.constData(), S_IRWXU);
    // Owner and mode are tested and changed through this one handle, so they concern the same
    // folder even if the path is exchanged meanwhile.
    const int folder = open(name.constData(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (folder < 0)
        return false;
    struct stat status;
    // A sticky folder is one that all accounts share, such as the temporary one.
    const bool own = fstat(folder, &status) == 0 && status.st_uid == geteuid() && !(status.st_mode & S_ISVTX)
                     && (!(status.st_mode & (S_IRWXG | S_IRWXO)) || fchmod(folder, status.st_mode & S_IRWXU) == 0);
    close(folder);
    return own;
}

static void RemoveFoldersOfTheDead(const QDir &base)
{
    for (const QString &name : base.entryList(QDir::Dirs | QDir::NoSymLinks | QDir::NoDotAndDotDot)) {
        // Other names give 0 and are left alone. A folder with our own number stems from an
        // earlier process, so this must run before ours is made. Only ESRCH proves a process dead;
        // EPERM means it runs under another account.
        const int process = name.toInt();
        if (process == getpid() || (process > 0 && kill(process, 0) != 0 && errno == ESRCH))
            QDir(base.filePath(name)).removeRecursively();
    }
}

QString MakeProcessFolder()
{
    for (const QString &place : {qEnvironmentVariable("XDG_RUNTIME_DIR"),
                                 QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation)}) {
        // Computers that share a home folder do not share their processes.
        const QString base = place + "/mercalo-" + QSysInfo::machineHostName();
        if (place.isEmpty() || !MakePrivateFolder(base))
            continue;
        RemoveFoldersOfTheDead(base);
        if (const QString folder = base + '/' + QString::number(getpid()); MakePrivateFolder(folder))
            return folder;
    }
    // Nobody can prepare a name that nobody can guess.
    static const QTemporaryDir folder;
    return folder.isValid() ? folder.path() : QString();
}
