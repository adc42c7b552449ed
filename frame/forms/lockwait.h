#pragma once

#include <QElapsedTimer>
#include <QString>

#include <memory>

class QProgressDialog;

// Tells the user for whom the program waits, from the first time that it is asked until the scope ends.
class TLockWait
{
public:
    enum class For { Numbering, Records };

    TLockWait();
    ~TLockWait();

    // Called between two tries; false when the user gave up.
    bool GoesOn(For awaited, const QString &owner);

private:
    std::unique_ptr<QProgressDialog> m_window;
    QElapsedTimer m_since;
};
