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

// Not every disk or share knows the first step, or the second. Over the network only the first is sure to replace
// nothing: the second may be looked after by this computer alone.
static bool RenameToFree(const QString &from, const QString &to)
{
    const QByteArray source = QFile::encodeName(from), target = QFile::encodeName(to);
    if (link(source.constData(), target.constData()) == 0) {
        unlink(source.constData());
        return true;
    }
    if (errno == EEXIST)
        return false;
    if (renameat2(AT_FDCWD, source.constData(), AT_FDCWD, target.constData(), RENAME_NOREPLACE) == 0)
        return true;
    if (errno == EEXIST)
        return false;
    if (QFileInfo::exists(to)) {
        errno = EEXIST;
        return false;
    }
    return std::rename(source.constData(), target.constData()) == 0;
}

bool MoveToFreeName(const QString &from, const QString &to)
{
    if (!ReachDisk(from) || !RenameToFree(from, to))
        return false;
    ReachDisk(QFileInfo(to).absolutePath());
    return true;
}
