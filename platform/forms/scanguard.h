#pragma once

#include <QStringList>
#include <QTimer>

#include <functional>

class QWidget;

// A barcode reader types a code and Enter into whichever window is in front. In a window that has nothing to type into,
// an Enter or a blank that follows typed characters at once is the reader's and answers nothing; the user's own Enter
// still does. The code is kept for the first window below that waits for codes.
void IgnoreScans(QWidget *window);

// Gives a control what was scanned while another window stood before its own, once that one has gone.
class TScanInbox : public QObject
{
    Q_OBJECT

public:
    TScanInbox(QWidget *control, std::function<bool()> wants, std::function<void(const QString &)> take);

    bool WantsScans() const;
    void Keep(const QString &code);

private:
    void HandOver();

    QWidget *m_control;
    const std::function<bool()> m_wants;
    const std::function<void(const QString &)> m_take;
    QStringList m_codes;
    QTimer m_waiting;
};
