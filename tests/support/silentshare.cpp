/*
 * Answers statx and statvfs64 for the whole test process and passes each call on to the system
 * after a look at its path. A question about the silenced folder, while a TSilentShare lives,
 * either adds to a count or costs two seconds, depending on the thread that asks.
 */
#include "tests/support/silentshare.h"

#include <atomic>
#include <cstring>
#include <fcntl.h>
#include <mutex>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/syscall.h>
#include <unistd.h>

static std::mutex guard;
static QByteArray silent;
static std::atomic<bool> anySilent;
static std::atomic<int> standstills;

// Without a path, all disks and shares are asked, one after the other.
static void Ask(const char *path)
{
    if (!anySilent)
        return;
    {
        // Held for the comparison alone: a thread that sleeps below must not keep the others from
        // asking.
        const std::scoped_lock lock(guard);
        if (path && std::strncmp(path, silent.constData(), size_t(silent.size())) != 0)
            return;
    }
    // On Linux the main thread's id is the process id. The windows live there, so it counts
    // instead of sleeping.
    if (getpid() == gettid())
        ++standstills;
    else
        sleep(2);
}

// In place of the C library's, also for Qt.
extern "C" int statx(int folder, const char *path, int flags, unsigned mask, struct statx *info) noexcept
{
    Ask(path);
    return int(syscall(SYS_statx, folder, path, flags, mask, info));
}

extern "C" int statvfs64(const char *path, struct statvfs64 *room) noexcept
{
    Ask(std::strcmp(path, "/") == 0 ? nullptr : path);
    return statvfs(path, reinterpret_cast<struct statvfs *>(room));
}

TSilentShare::TSilentShare(const QString &folder)
{
    const std::scoped_lock lock(guard);
    silent = folder.toUtf8();
    anySilent = true;
}

TSilentShare::~TSilentShare()
{
    anySilent = false;
}

int TSilentShare::TakeStandstills()
{
    return standstills.exchange(0);
}
