#pragma once

#include <QApplication>
#include <QWheelEvent>
#include <QtTest/qtestspontaneevent.h>

// One notch towards the user, with the pointer over the middle of the control.
inline void RollWheel(QWidget *control)
{
    const QPoint middle = control->rect().center();
    QWidget *under = control->childAt(middle) ? control->childAt(middle) : control;
    QWheelEvent notch(under->mapFrom(control, middle), control->mapToGlobal(middle), {}, {0, -120}, Qt::NoButton,
                      Qt::NoModifier, Qt::NoScrollPhase, false);
    // Qt hands on to the page, and gives the cursor for, only what comes from the desktop.
    QSpontaneKeyEvent::setSpontaneous(&notch);
    qApp->notify(under, &notch);
}
