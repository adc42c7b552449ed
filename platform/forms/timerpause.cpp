/*
 * An event filter on the application swallows timer events bound for a QTimer until its object is
 * destroyed.
 */
#include "platform/forms/timerpause.h"

#include <QCoreApplication>
#include <QEvent>
#include <QTimer>

TTimerPause::TTimerPause()
{
    if (QCoreApplication *application = QCoreApplication::instance())
        application->installEventFilter(this);
}

bool TTimerPause::eventFilter(QObject *object, QEvent *event)
{
    return event->type() == QEvent::Timer && qobject_cast<QTimer *>(object);
}
