#pragma once

#include "frame/forms/grlform.h"

#include <QByteArray>
#include <QList>
#include <QString>
#include <QStringList>

#include <optional>

// Users and what is withheld from them, read and written together.

struct TUser
{
    static constexpr int AllCompanies = -1;

    int code = 0;  // 0 = not stored yet
    int companyId = AllCompanies;
    QString name = {};
    QString address = {};
    QString town = {};
    QString postalCode = {};
    QString phone = {};
    QString login = {};
    bool supervisor = false;
    bool barred = false;
    bool mustChangePassword = false;
    QByteArray photo = {};

    QStringList withheldMenuItems = {};  // component names
    QList<int> withheldRights = {};      // as in USERSOUTROS

    bool CanSupervise() const { return supervisor && !barred; }
};

// Code 0 answers the template that new users start from.
TUser ReadUser(int code);

// What keeps a user from being saved, and the control of the user card that has to change. An empty password of a
// stored user means: as it was.
std::optional<TRefusal> CheckUser(const TUser &user, const QString &password, const QString &confirmation,
                                  bool passwordRequired);
// Writes a new user, with the rights and a copy of another user's shortcuts (0 = the template's), and answers the code.
int AddUser(const TUser &user, const QString &password, int shortcutsFrom = 0);
// Writes what differs from the user as it was read, with the rights; an empty password stays as it is. Raises
// EDatabaseError::RecordChanged when someone else has changed the same meanwhile.
void ChangeUser(const TUser &before, const TUser &user, const QString &password);

// Whether this user is the only supervisor who can still log in.
bool IsLastSupervisor(int code);
// Deletes the user with everything that belongs to the user. False for the current user and the last supervisor.
bool DeleteUser(int code);
// Older versions stored a new user before the card was saved: an unfinished one is a supervisor without a password.
void DeleteUnfinishedUser();
