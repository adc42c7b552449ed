#pragma once

// Some damage in the data ends whoever reads them. While this object lives, the program then begins anew instead of
// ending without a word.
class TCrashRestart
{
public:
    explicit TCrashRestart(char **argv);
    ~TCrashRestart();
    TCrashRestart(const TCrashRestart &) = delete;
    TCrashRestart &operator=(const TCrashRestart &) = delete;
};

// Once after such a beginning.
bool TakeCrash();
