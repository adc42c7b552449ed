#pragma once

#include "tests/support/eventually.h"

#include <QApplication>
#include <QTest>
#include <QWindow>

inline constexpr char16_t CtrlDelete = 0x7f;

// Of a line end, which is Enter, of a tabulator, of ↑ ↓ and of CtrlDelete; 0 of what is text.
inline Qt::Key KeyWithoutText(QChar key)
{
    static const QHash<QChar, Qt::Key> keys{{u'\n', Qt::Key_Return},
                                            {u'\t', Qt::Key_Tab},
                                            {u'↑', Qt::Key_Up},
                                            {u'↓', Qt::Key_Down},
                                            {CtrlDelete, Qt::Key_Delete}};
    return keys.value(key);
}

// Types into whatever has the focus in the window.
inline void TypeInto(QWidget *window, const QString &keys)
{
    window->activateWindow();
    ASSERT_EVENTUALLY(QApplication::activeWindow() == window);
    for (const QChar key : keys) {
        QWidget *target = window->focusWidget() ? window->focusWidget() : window;
        if (const Qt::Key code = KeyWithoutText(key); code != 0)
            QTest::keyClick(target, code, key == CtrlDelete ? Qt::ControlModifier : Qt::NoModifier);
        else
            QTest::keyClick(target, key.toLatin1());
    }
}

// With a keyboard's times, in milliseconds: from each key to the next, until it is let go, and since the last text. A
// key that stays down repeats itself, as desktops make it.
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
        const int special = key == Shift ? int(Qt::Key_Shift) : int(KeyWithoutText(key));
        const QString text = key == '\n' ? "\r" : special != 0 && key != '\t' ? QString() : QString(key);
        QKeyEvent event(type, special != 0 ? special : key.toUpper().unicode(),
                        key == CtrlDelete ? Qt::ControlModifier : Qt::NoModifier, key.unicode(), 0, 0, text);
        event.setTimestamp(time);
        QCoreApplication::sendEvent(window->windowHandle(), &event);
    }
}

// The code and its Enter.
inline void ScanInto(QWidget *window, const QString &code)
{
    TypeAtPace(window, code + '\n', 4, 2);
}
