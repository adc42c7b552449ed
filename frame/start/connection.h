#pragma once

#include "platform/database/firebirdservices.h"

// How the program comes to its database. The workstation settings say where it is (DBPATH: "mercalo.fdb" in the data
// folder, another file, or "host:path" on a Firebird server) and who opens it (DBUser, DBPass). Without them, the first
// start makes a database of its own. The variable MERCALO_DATABASE names another place than DBPATH.

enum class TRescue {
    Done,
    Declined,   // it is where it was, and the program ends without it
    Elsewhere,  // it may have moved, so the user is asked where to
};
// Tells the failure, and offers to bring back a database that is gone or unreadable.
using TDatabaseRescue = std::function<TRescue(const TDatabaseLogin &lost, const QString &failure)>;
// Opens the business database. When that fails the user learns why, and may have it rescued or say where else it is;
// false when the program has no database.
bool ConnectDatabase(const TDatabaseRescue &rescue = {});
// The same where nobody is there to be asked: no database is made, and a failure or a restore under way raises
// EDatabaseError.
void ConnectUnattended();

// A step of main: the exit code when the program was started only to note, for this workstation, the database on a
// server that is named after "--use-server". Its password comes on the standard input, as others can read a command
// line.
std::optional<int> DoUseServer(int argc, char **argv);

// Once the data are known to be sound: where nobody else is connected, who still counts as logged in was cut off.
void LogOutTheCutOff();

struct TDatabasePlace
{
    QString server = {};  // empty: this computer, without a server
    QString path = {};
};
TDatabasePlace SplitDatabasePath(const QString &database);
inline QString GetServerName()
{
    return SplitDatabasePath(TDatabase::Main().Login().database).server;
}
inline QString GetDatabasePath()
{
    return SplitDatabasePath(TDatabase::Main().Login().database).path;
}

// Workstations and programs that are connected, this one included; 0 when that cannot be read.
int GetAttachmentCount();

// The data are of no newer version than this program needs, and no restore is under way. Tells the user otherwise.
bool CheckDBVersion(int required);

constexpr const char *UnknownVersion = "???";
QString GetFBClientVersion();
QString GetFBServerVersion();
// Compares number by number. An unknown version is older than any.
bool IsVersionAtLeast(const QString &version, const QString &minimum);
bool CheckFBVersions(const QString &minimum);

// Reads a password that older installations have stored.
QString DescrambleStr(const QString &text, const QString &key, int offset);
