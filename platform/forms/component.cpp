/*
 * Keeps a number on any QObject as a dynamic property, and finds components by their object name.
 */
#include "platform/forms/component.h"

#include <QMenu>
#include <QVariant>

static const char tagProperty[] = "component.tag";

qint64 Tag(const QObject *component)
{
    // Without a tag the property is invalid and gives 0.
    return component->property(tagProperty).toLongLong();
}

void SetTag(QObject *component, qint64 tag)
{
    component->setProperty(tagProperty, tag);
}

QObject *FindComponent(const QObject *root, const QString &name)
{
    // An empty name would match every component.
    return name.isEmpty() ? nullptr : root->findChild<QObject *>(name);
}

QAction *FindMenuItem(const QObject *root, const QString &name)
{
    QObject *item = FindComponent(root, name);
    if (auto *menu = qobject_cast<QMenu *>(item))
        return menu->menuAction();
    // Nothing found, or something other than an action, gives null.
    return qobject_cast<QAction *>(item);
}
