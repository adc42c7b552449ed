#pragma once

#include "platform/database/stoppablereads.h"
#include "platform/forms/waitcursor.h"

#include <QElapsedTimer>

#include <memory>

class QProgressDialog;

// The hourglass for a scope that opens queries. After a second a window shows that the program is at work, and its
// button makes the query raise EDatabaseError::Cancelled.
class TReadWait
{
public:
    TReadWait();
    ~TReadWait();

private:
    bool GoesOn();

    TWaitCursor m_cursor;
    TStoppableReads m_reads;
    QElapsedTimer m_since;
    std::unique_ptr<QProgressDialog> m_window;
};
