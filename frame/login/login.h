#pragma once

#include <QString>

#include <optional>
#include <vector>

// Who may enter, and what it takes to become the user. The dialogs that ask for it stand on these.

struct TLoginUser
{
    int code = 0;
    int companyId = -1;
    QString login = {};
    QString name = {};
    bool hasPassword = false;
};

struct TLoginCheck
{
    enum Answer { Accepted, Wrong, TooSoon, Barred } answer = Wrong;
    int secondsToWait = 0;
    TLoginUser user = {};
};

TLoginCheck CheckLogin(const QString &login, const QString &password);
// The built-in first user of a new database, while there is no other.
std::optional<TLoginUser> LoneBuiltInUser();

// Those from whom the quick login lets the user choose, by name.
struct TLoginTile
{
    TLoginUser user = {};
    QByteArray photo = {};
    bool recoverable = false;
};
std::vector<TLoginTile> UsersWhoMayEnter(bool supervisorsOnly);
// The code of a user who may recover a forgotten password by a question; 0 when there is none.
int RecoverableUser(const QString &login);

void BecomeUser(const TLoginUser &user);
// Another workstation is connected in the name of this user.
bool IsConnectedElsewhere(int userCode);
// Tells the user how long to wait after wrong passwords.
QString TooSoonText(int seconds);
