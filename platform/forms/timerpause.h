#pragma once

#include <QObject>

// A scope in which the timers of all windows wait: one that reads would hang behind what is under way, or fail.
class TTimerPause : private QObject
{
public:
    TTimerPause();

private:
    bool eventFilter(QObject *object, QEvent *event) override;
};
