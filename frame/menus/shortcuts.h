#pragma once

#include <QByteArray>
#include <QIcon>
#include <QList>
#include <QString>

// A command that stands as a button across the main window. A user's shortcuts are copies of those on offer, in the
// order of their ids.
struct TShortcut
{
    int id = 0;  // of the user's copy; 0 = on offer
    int code = 0;
    QString description = {};
    QByteArray picture = {};
    int pictureId = 0;  // above 0: a picture of the program instead

    QIcon Icon() const;
};

constexpr int MaxShortcuts = 10;

QList<TShortcut> UserShortcuts(int userCode);
// Those on offer that the user does not have yet.
QList<TShortcut> FreeShortcuts(int userCode);
void AddShortcuts(int userCode, const QList<TShortcut> &shortcuts);
void DeleteShortcuts(const QList<TShortcut> &shortcuts);
// Exchanges the places of two shortcuts of a user.
void ExchangeShortcuts(const TShortcut &one, const TShortcut &other);
// The component name of the menu item that a shortcut opens.
QString ShortcutMenuItem(int code);
