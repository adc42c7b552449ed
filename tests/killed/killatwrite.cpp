// Loaded before the C library of a process, this ends it at a chosen write to the business database, as kill -9 does.

#include "tests/killed/writecounter.h"

#include <csignal>
#include <cstdlib>
#include <string_view>

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

static TWriteCounter *Counter()
{
    const char *path = std::getenv(CounterVariable);
    const int file = path ? open(path, O_RDWR | O_CLOEXEC) : -1;
    void *shared = mmap(nullptr, sizeof(TWriteCounter), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    close(file);
    return shared == MAP_FAILED ? nullptr : static_cast<TWriteCounter *>(shared);
}

// A server also writes to that of its users.
static bool IsBusinessDatabase(int file)
{
    char path[4096];
    const std::string link = "/proc/self/fd/" + std::to_string(file);
    const ssize_t length = readlink(link.c_str(), path, sizeof path);
    return length > 0 && std::string_view(path, size_t(length)).ends_with(BusinessFile);
}

extern "C" ssize_t pwrite64(int file, const void *data, size_t size, off64_t at)
{
    static const auto write = reinterpret_cast<decltype(&pwrite64)>(dlsym(RTLD_NEXT, "pwrite64"));
    static TWriteCounter *const counter = Counter();
    if (counter && counter->counting && IsBusinessDatabase(file)) {
        // A power cut would tear what a disk does not write at once.
        constexpr int AtOnce = 4096;
        if (size > AtOnce || at % AtOnce != 0)
            std::abort();
        if (++counter->writes == counter->last)
            kill(getpid(), SIGKILL);
    }
    return write(file, data, size, at);
}

// Which of the two names the engine calls depends on how it was built.
extern "C" ssize_t pwrite(int, const void *, size_t, off_t) __attribute__((alias("pwrite64")));
