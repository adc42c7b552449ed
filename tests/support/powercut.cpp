/*
 * Takes the place of the sync and write functions, notes what was synced, and passes the calls on
 * to the C library. The notes are kept by inode number, and CutPower compares them with the files
 * of a folder to remove or empty what would not have reached the disk. TAtEachWrite and
 * TAtEachSync set a function to be called before each write or sync while they live. One mutex
 * guards the notes and both functions.
 */
#include "tests/support/powercut.h"

#include <QDirIterator>

#include <ctime>
#include <dlfcn.h>
#include <map>
#include <mutex>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr qint64 Billion = 1'000'000'000;

qint64 Nanoseconds(const timespec &time)
{
    return time.tv_sec * Billion + time.tv_nsec;
}

// By the numbers of files and folders, when they were last asked to the disk.
std::map<ino_t, qint64> &Waited()
{
    static std::map<ino_t, qint64> waited;
    return waited;
}

std::mutex guard;
std::function<void()> beforeWrite;
std::function<void(const QString &)> beforeSync;

int Note(int file)
{
    struct stat info = {};
    timespec now = {};
    // The real-time clock is used because CutPower compares the note with the times of files. It
    // is read before the real sync, so a later change counts as not yet synced.
    if (fstat(file, &info) == 0 && clock_gettime(CLOCK_REALTIME, &now) == 0) {
        const std::scoped_lock lock(guard);
        // Runs with the mutex held, which cannot be locked twice: the function must not sync,
        // write through pwrite or call CutPower.
        if (beforeSync)
            beforeSync(QFile::symLinkTarget("/proc/self/fd/" + QString::number(file)));
        Waited()[info.st_ino] = Nanoseconds(now);
    }
    return file;
}

}  // namespace

// In place of the C library's, also for Qt and the database engine.
extern "C" int fsync(int file)
{
    static const auto real = reinterpret_cast<int (*)(int)>(dlsym(RTLD_NEXT, "fsync"));
    return real(Note(file));
}

extern "C" int fdatasync(int file)
{
    static const auto real = reinterpret_cast<int (*)(int)>(dlsym(RTLD_NEXT, "fdatasync"));
    return real(Note(file));
}

extern "C" ssize_t pwrite64(int file, const void *data, size_t size, off64_t at)
{
    static const auto real = reinterpret_cast<decltype(&pwrite64)>(dlsym(RTLD_NEXT, "pwrite64"));
    {
        // The engine writes in threads of its own too.
        const std::scoped_lock lock(guard);
        if (beforeWrite)
            beforeWrite();
    }
    return real(file, data, size, at);
}

// Which of the two names the engine calls depends on how it was built.
extern "C" ssize_t pwrite(int, const void *, size_t, off_t) __attribute__((alias("pwrite64")));

// There is one function for all writes, so a second object replaces that of the first, and the end
// of either clears it. TAtEachSync works alike.
TAtEachWrite::TAtEachWrite(const std::function<void()> &call)
{
    const std::scoped_lock lock(guard);
    beforeWrite = call;
}

TAtEachWrite::~TAtEachWrite()
{
    const std::scoped_lock lock(guard);
    beforeWrite = {};
}

TAtEachSync::TAtEachSync(const std::function<void(const QString &)> &call)
{
    const std::scoped_lock lock(guard);
    beforeSync = call;
}

TAtEachSync::~TAtEachSync()
{
    const std::scoped_lock lock(guard);
    beforeSync = {};
}

void CutPower(const QString &folder)
{
    const std::scoped_lock lock(guard);
    for (QDirIterator files(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); files.hasNext();) {
        const QByteArray path = QFile::encodeName(files.next());
        struct stat file = {}, parent = {};
        stat(path.constData(), &file);
        stat(QFile::encodeName(files.fileInfo().path()).constData(), &parent);
        // A name lasts only if its folder was synced no earlier than the file's last status
        // change: for a change at 10, a sync at 9 loses the file and one at 11 keeps it.
        const auto names = Waited().find(parent.st_ino);
        if (names == Waited().end() || names->second < Nanoseconds(file.st_ctim))
            QFile::remove(files.filePath());
        else if (!Waited().contains(file.st_ino))
            QFile::resize(files.filePath(), 0);
    }
}
