#pragma once

#include <QCursor>
#include <QGuiApplication>

// Shows the wait cursor until the scope ends.
class TWaitCursor
{
public:
    TWaitCursor() { QGuiApplication::setOverrideCursor(Qt::WaitCursor); }
    ~TWaitCursor() { QGuiApplication::restoreOverrideCursor(); }
    TWaitCursor(const TWaitCursor &) = delete;
    TWaitCursor &operator=(const TWaitCursor &) = delete;

    // While a window stands, the program waits for the user and not the other way round.
    class TPause
    {
    public:
        TPause()
        {
            for (; QGuiApplication::overrideCursor(); QGuiApplication::restoreOverrideCursor())
                m_cursors.prepend(*QGuiApplication::overrideCursor());
        }
        ~TPause()
        {
            for (const QCursor &cursor : m_cursors)
                QGuiApplication::setOverrideCursor(cursor);
        }
        TPause(const TPause &) = delete;
        TPause &operator=(const TPause &) = delete;

    private:
        QList<QCursor> m_cursors;
    };
};
