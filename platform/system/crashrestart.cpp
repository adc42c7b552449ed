#include "platform/system/crashrestart.h"

#include <algorithm>
#include <array>
#include <csignal>
#include <cstring>
#include <utility>
#include <vector>

#include <unistd.h>

static const char restartSwitch[] = "--after-crash";
// Whoever cannot even be asked what to do is not started for ever.
constexpr auto MostRestarts = 5;

constexpr int CrashSignals[] = {SIGSEGV, SIGBUS, SIGABRT, SIGFPE, SIGILL};

// Copies, for the program's own lie at the end of its stack, over which an engine that runs wild writes first.
static std::vector<char *> arguments;
static std::vector<char *> environment;
static bool crashed = false;

// Whatever memory holds by now, these calls do not use it.
static void StartAgain(int signal)
{
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    // The engine's stay open otherwise, and with them its lock on the data.
    close_range(STDERR_FILENO + 1, ~0U, 0);
    execve("/proc/self/exe", arguments.data(), environment.data());
    _exit(128 + signal);
}

static void CopyStrings(char *const *strings, std::vector<char *> &copies)
{
    std::ranges::for_each(copies, free);
    copies.clear();
    for (; *strings; ++strings)
        copies.push_back(strdup(*strings));
}

TCrashRestart::TCrashRestart(char **argv)
{
    CopyStrings(argv, arguments);
    CopyStrings(environ, environment);
    environment.push_back(nullptr);
    const auto restarts = std::ranges::count_if(
        arguments, [](const char *argument) { return std::strcmp(argument, restartSwitch) == 0; });
    crashed = restarts > 0;
    if (restarts >= MostRestarts)
        return;
    arguments.insert(arguments.end(), {strdup(restartSwitch), nullptr});
    // The usual one may have been used up.
    static std::array<char, 64 * 1024> stack;
    const stack_t own{.ss_sp = stack.data(), .ss_flags = 0, .ss_size = stack.size()};
    sigaltstack(&own, nullptr);
    struct sigaction action = {};
    action.sa_handler = StartAgain;
    action.sa_flags = SA_ONSTACK | int(SA_RESETHAND);
    for (const int signal : CrashSignals)
        sigaction(signal, &action, nullptr);
}

TCrashRestart::~TCrashRestart()
{
    for (const int signal : CrashSignals)
        std::signal(signal, SIG_DFL);
}

bool TakeCrash()
{
    return std::exchange(crashed, false);
}
