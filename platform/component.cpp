/*
 * Keeps a number, texts and a help context on any QObject as dynamic properties, so that controls
 * need no class of their own for them, and finds objects by name below a root.
 */
#include "platform/component.h"

#include <QMenu>
#include <QVariant>

// Setters and getters meet only through these keys. The prefix keeps them apart from the
// properties that Qt's classes declare.
static const char tagProperty[] = "component.tag";
static const char hintProperty[] = "component.hint";
static const char helpKeywordProperty[] = "component.helpKeyword";
static const char helpContextProperty[] = "component.helpContext";

qint64 Tag(const QObject *component)
{
    // A component that was never given a tag answers 0, because an invalid QVariant converts to 0.
    return component->property(tagProperty).toLongLong();
}

void SetTag(QObject *component, qint64 tag)
{
    component->setProperty(tagProperty, tag);
}

QString Hint(const QObject *component)
{
    return component->property(hintProperty).toString();
}

void SetHint(QObject *component, const QString &hint)
{
    component->setProperty(hintProperty, hint);
}

QString HelpKeyword(const QObject *component)
{
    return component->property(helpKeywordProperty).toString();
}

void SetHelpKeyword(QObject *component, const QString &keyword)
{
    component->setProperty(helpKeywordProperty, keyword);
}

int HelpContext(const QObject *component)
{
    return component->property(helpContextProperty).toInt();
}

void SetHelpContext(QObject *component, int context)
{
    component->setProperty(helpContextProperty, context);
}

QObject *FindComponent(const QObject *root, const QString &name)
{
    // An empty name would match every component.
    return name.isEmpty() ? nullptr : root->findChild<QObject *>(name);
}

QAction *FindMenuItem(const QObject *root, const QString &name)
{
    QObject *item = FindComponent(root, name);
    // A QMenu is no QAction, so the cast at the end would give null for it. A name that is not
    // found passes both casts as null.
    if (auto *menu = qobject_cast<QMenu *>(item))
        return menu->menuAction();
    return qobject_cast<QAction *>(item);
}
