#pragma once

#include <QByteArray>

#include <functional>
#include <optional>

// Work on data that may be damaged. The engine does not survive all damage, and so this runs in a process of its own:
// the program, started again with a switch. Its end or standstill counts as damage, unless a disk is full on which the
// engine works; other failures come back as the EDatabaseError that they are. Nothing but the switch stands on the
// command line.
class TApartWork
{
public:
    // Told how far the work is, and at least now and then. False ends it, as EDatabaseError::Cancelled. From 100 on the
    // engine has done its part: only a disk is still waited for, however long.
    using TReport = std::function<bool(int percent)>;
    using TBody = std::function<QByteArray(const QByteArray &order, const TReport &report)>;

    // Only at the level of a file, where the other process finds it under its name.
    TApartWork(const char *name, const TBody &body);

    // Windows stay alive meanwhile.
    QByteArray Run(const QByteArray &order, const TReport &report = {}) const;

private:
    const char *m_name;
};

// The first step of main: the exit code when the program was started for such work alone. A program without this step
// does the work itself.
std::optional<int> DoApartWork(int argc, char **argv);

// The engine also ends where it finds no room for the files by which it coordinates itself. Raises DiskFull then.
void RequireRoomForEngine();

// One of its threads can do nothing until a disk or a server of files answers.
bool WaitsForDisk(qint64 process);
