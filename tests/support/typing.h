#pragma once

#include "tests/support/eventually.h"

#include <QApplication>
#include <QTest>
#include <QWindow>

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

inline constexpr char16_t CtrlDelete = 0x7f;

// With a keyboard's times, in milliseconds: from each key to the next, until it is let go, and since the last text. A
// line end is Enter. A key that stays down repeats itself, as desktops make it.
inline void TypeAtPace(QWidget *window, const QString &keys, quint64 pause, quint64 hold, quint64 rest = 10'000)
{
    struct TStroke
    {
        quint64 time;
        QEvent::Type type;
        QChar key;
    };
    window->activateWindow();
    ASSERT_EVENTUALLY(QApplication::activeWindow() == window);
    static quint64 now = 0;
    now += rest;
    std::vector<TStroke> strokes;
    constexpr QChar Shift('\0');
    for (const QChar key : keys) {
        if (key.isUpper())
            strokes.push_back({now, QEvent::KeyPress, Shift});
        strokes.push_back({now, QEvent::KeyPress, key});
        for (quint64 repeated = 500; repeated < hold; repeated += 30) {
            strokes.push_back({now + repeated, QEvent::KeyRelease, key});
            strokes.push_back({now + repeated, QEvent::KeyPress, key});
        }
        strokes.push_back({now + hold, QEvent::KeyRelease, key});
        now += pause;
    }
    std::ranges::stable_sort(strokes, {}, &TStroke::time);
    for (const auto &[time, type, key] : strokes) {
        const bool enter = key == '\n';
        const bool deletes = key == CtrlDelete;
        const int code = enter          ? int(Qt::Key_Return)
                         : deletes      ? int(Qt::Key_Delete)
                         : key == '\t'  ? int(Qt::Key_Tab)
                         : key == Shift ? int(Qt::Key_Shift)
                                        : key.toUpper().unicode();
        const QString text = enter ? "\r" : deletes || key == Shift ? QString() : QString(key);
        QKeyEvent event(type, code, deletes ? Qt::ControlModifier : Qt::NoModifier, key.unicode(), 0, 0, text);
        event.setTimestamp(time);
        QCoreApplication::sendEvent(window->windowHandle(), &event);
    }
}

// The code and its Enter.
inline void ScanInto(QWidget *window, const QString &code)
{
    TypeAtPace(window, code + '\n', 4, 2);
}
