#include "platform/database/stoppablereads.h"

#include "platform/database/firebirdclient.h"

#include <QScopedValueRollback>

#include <future>

static TStoppableReads *current = nullptr;

TStoppableReads::TStoppableReads(const std::function<bool()> &goesOn)
    : m_goesOn(goesOn), m_outer(std::exchange(current, this))
{
}

TStoppableReads::~TStoppableReads()
{
    current = m_outer;
}

// The engine refuses when there is nothing to stop, which is no failure here.
static void Signal(Firebird::IAttachment *attachment, int option)
{
    TStatus ignored;
    attachment->cancelOperation(&ignored, option);
}

void TStoppableReads::Run(Firebird::IAttachment *attachment, const std::function<void()> &calls)
{
    if (!current) {
        calls();
        return;
    }
    const std::function<bool()> &goesOn = current->m_goesOn;
    const QScopedValueRollback<TStoppableReads *> waiting(current, nullptr);
    std::future<void> done = std::async(std::launch::async, calls);
    bool stopped = false;
    while (done.wait_for(std::chrono::milliseconds(30)) != std::future_status::ready) {
        stopped = stopped || !goesOn();
        // Again and again: one that falls between two calls is lost.
        if (stopped)
            Signal(attachment, fb_cancel_raise);
    }
    if (!stopped) {
        done.get();
        return;
    }
    // One that came too late would stop the next statement, whatever that is.
    Signal(attachment, fb_cancel_disable);
    Signal(attachment, fb_cancel_enable);
    throw EDatabaseError(EDatabaseError::Cancelled, "Operação cancelada.");
}
