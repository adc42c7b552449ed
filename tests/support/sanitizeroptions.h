#pragma once

// For the file with a program's main.

// The Firebird client keeps its character-set converters until the process ends, and the desktop's bus its connection.
extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libfbclient\nleak:libEngine12\nleak:libfontconfig\nleak:libdbus\n";
}

// Watching thread-local storage, the leak checker stumbles over a plugin's and dies.
extern "C" const char *__asan_default_options()
{
    return "intercept_tls_get_addr=0";
}
