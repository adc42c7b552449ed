#pragma once

#include <QLocalServer>

#include <functional>

// Lets the program run once for each user, display and data folder of a workstation. A second start only tells the
// first one, which comes to the front.
class TSingleInstance
{
public:
    TSingleInstance();

    bool IsFirst() const { return m_server.isListening(); }
    // Of the first one, which may be busy or hang.
    bool HasAnswer() const { return m_hasAnswer; }
    // Whether the program was updated since the first one started.
    bool IsOutdated() const { return m_isOutdated; }
    // Called in the first instance whenever another start was turned away.
    void SetOnSecondStart(std::function<void()> onSecondStart) { m_onSecondStart = std::move(onSecondStart); }

private:
    QLocalServer m_server;
    bool m_hasAnswer = false;
    bool m_isOutdated = false;
    std::function<void()> m_onSecondStart;
};

// Shows a window above the others, also when it was minimised.
void BringToFront(QWidget *window);
