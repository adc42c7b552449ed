#pragma once

#include <QAction>
#include <QObject>
#include <QString>

// Marks a menu item or a shortcut button. Screens keep their state in members, not in controls.
qint64 Tag(const QObject *component);
void SetTag(QObject *component, qint64 tag);

// The component of that name anywhere below the root, or nothing.
QObject *FindComponent(const QObject *root, const QString &name);

template <class T>
T *FindComponent(const QObject *root, const QString &name)
{
    return qobject_cast<T *>(FindComponent(root, name));
}

// The action of a menu item; for a name that belongs to a whole menu, the action that opens it.
QAction *FindMenuItem(const QObject *root, const QString &name);
