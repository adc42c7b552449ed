#pragma once

#include <QAction>
#include <QObject>
#include <QString>

// State that screens keep on their controls, menu items and forms, whatever class these are.

qint64 Tag(const QObject *component);
void SetTag(QObject *component, qint64 tag);

// A text that the screen keeps with the component. What the mouse shows is the tool tip, which is Qt's.
QString Hint(const QObject *component);
void SetHint(QObject *component, const QString &hint);

QString HelpKeyword(const QObject *component);
void SetHelpKeyword(QObject *component, const QString &keyword);

int HelpContext(const QObject *component);
void SetHelpContext(QObject *component, int context);

// The component of that name anywhere below the root, or nothing.
QObject *FindComponent(const QObject *root, const QString &name);

template<class T>
T *FindComponent(const QObject *root, const QString &name)
{
    return qobject_cast<T *>(FindComponent(root, name));
}

// The action of a menu item; for a name that belongs to a whole menu, the action that opens it.
QAction *FindMenuItem(const QObject *root, const QString &name);
