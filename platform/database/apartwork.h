#pragma once

#include <QByteArray>
#include <QDataStream>
#include <QIODevice>

#include <functional>
#include <optional>

// Work in a process of its own: the program, started again with a switch. Nothing but the switch stands on the command
// line.
class TApartWork
{
public:
    // Told how far the work is, and at least now and then. False ends it, as EDatabaseError::Cancelled. From 100 on the
    // engine has done its part: only a disk is still waited for, however long.
    using TReport = std::function<bool(int percent)>;
    using TBody = std::function<QByteArray(const QByteArray &order, const TReport &report)>;

    // Only at the level of a file, where the other process finds it under its name.
    TApartWork(const char *name, const TBody &body);

    // For data that may be damaged, since the engine does not survive all damage. The end or standstill of the process
    // counts as damage, unless a disk is full on which the engine works; other failures come back as the EDatabaseError
    // that they are. Windows stay alive meanwhile.
    QByteArray Run(const QByteArray &order, const TReport &report = {}) const;

    // For what may wait for others. The program goes on at once, and the work also when the program ends. onEnd gets
    // the result, or null when there is none; like all timers, it waits while somebody else is at work. Answers the id
    // of the process.
    qint64 Start(const QByteArray &order, const std::function<void(const QByteArray &)> &onEnd) const;

private:
    const char *m_name;
};

// For orders and results.
template <class... T>
QByteArray Packed(const T &...values)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    (stream << ... << values);
    return bytes;
}
// What is missing becomes empty.
template <class... T>
void Unpack(const QByteArray &bytes, T &...values)
{
    QDataStream stream(bytes);
    (stream >> ... >> values);
}

// The first step of main: the exit code when the program was started for such work alone. A program without this step
// does the work itself.
std::optional<int> DoApartWork(int argc, char **argv);

// The engine also ends where it finds no room for the files by which it coordinates itself. Raises DiskFull then.
void RequireRoomForEngine();

// One of its threads can do nothing until a disk or a server of files answers.
bool WaitsForDisk(qint64 process);
