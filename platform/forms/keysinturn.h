#pragma once

#include <QString>

class QWidget;

// A key waits until the one before it has done its work, and goes to the window that is in front by then. Qt would drop
// what it has already taken for a window that is blocked by now, or gone, and of a scanned code the rest may be another
// article. What was typed before a window was in front writes there, but presses nothing.
class TKeysInTurn
{
public:
    static void Begin();
    // Unless there is none, or another program has the keyboard. Qt hears of it even if the window has it already, of
    // which desktops say nothing.
    static void GiveKeyboardTo(const QWidget *window);

    // A window that is at work. Keys wait for one that opens over it, or for the end.
    static inline const QWidget *atWork = nullptr;

    // Whether somebody has begun to write while the window is at work.
    static bool HaveText();
    // That, to the end of a code that is being read. No window gets it any more.
    static QString TakeText();
};
