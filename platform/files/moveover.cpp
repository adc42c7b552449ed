#include "platform/files/moveover.h"

#include <QFileInfo>

#include <fcntl.h>
#include <unistd.h>

bool ReachDisk(const QString &path)
{
    const int file = open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return false;
    // Some file systems have no such thing.
    const bool written = fsync(file) == 0 || errno == EINVAL;
    const int reason = errno;
    close(file);
    errno = reason;
    return written;
}

bool MoveOver(const QString &from, const QString &to)
{
    if (!ReachDisk(from) || std::rename(QFile::encodeName(from).constData(), QFile::encodeName(to).constData()) != 0)
        return false;
    ReachDisk(QFileInfo(to).absolutePath());
    return true;
}
