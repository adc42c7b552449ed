#pragma once

#include "tests/support/eventually.h"

#include <QApplication>
#include <QTest>

// Types into whatever has the focus in the window. A line end is Enter.
inline void TypeInto(QWidget *window, const QString &keys)
{
    window->activateWindow();
    ASSERT_EVENTUALLY(QApplication::activeWindow() == window);
    for (const QChar key : keys) {
        QWidget *target = window->focusWidget() ? window->focusWidget() : window;
        key == '\n' ? QTest::keyClick(target, Qt::Key_Return) : QTest::keyClick(target, key.toLatin1());
    }
}
