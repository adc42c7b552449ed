#pragma once

class QWidget;

// A scope in which a window is at work, or another one opens over it. What is typed or scanned until a window can
// answer is kept whole and in order, wherever its keys arrive, for the nearest control that waits for codes
// (TScanInbox). Qt drops the keys of a window that another one blocks, and the desktop gives that one the keyboard only
// a moment later. It does nothing where no control waits.
class TTypedMeanwhile
{
public:
    explicit TTypedMeanwhile(const QWidget *window);
    ~TTypedMeanwhile();
    TTypedMeanwhile(const TTypedMeanwhile &) = delete;
    TTypedMeanwhile &operator=(const TTypedMeanwhile &) = delete;

    // Takes what still waits in the queue, to the end of a code that is being read.
    static void Gather();
    // False while such a scope waits for the window in front to get the keyboard.
    static bool CanBeAnswered();

private:
    const bool m_keeps;
};
