#pragma once

#include <QKeyEvent>

// Either of the two keys.
inline bool IsEnter(const QKeyEvent *event)
{
    return event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
}

inline bool OnlyShifts(const QKeyEvent *event)
{
    return event->key() == Qt::Key_Shift || event->key() == Qt::Key_AltGr || event->key() == Qt::Key_CapsLock;
}

// The user goes to a control, which does not just get the keyboard back with its window or from the program.
inline bool IsEntered(const QEvent *event)
{
    return event->type() == QEvent::FocusIn
           && static_cast<const QFocusEvent *>(event)->reason() <= Qt::BacktabFocusReason;
}

// The keypad's keys count as plain ones.
inline Qt::KeyboardModifiers HeldKeys(const QKeyEvent *event)
{
    return event->modifiers() & ~Qt::KeypadModifier;
}

// It writes something, rather than being a command.
inline bool TypesText(const QKeyEvent *event)
{
    return !event->text().isEmpty() && event->text().at(0).isPrint()
           && !(HeldKeys(event) & (Qt::ControlModifier | Qt::AltModifier));
}
