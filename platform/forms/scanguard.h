#pragma once

#include <QStringList>
#include <QTimer>

#include <functional>

class QWidget;

// A barcode reader types a code and Enter into whichever window is in front. In a window that has nothing to type into,
// an Enter or a blank that follows typed characters at once is the reader's and answers nothing; the user's own Enter
// still does. What was typed is handed down.
void HandScansDown(QWidget *window);
// Keeps a text for the control that waits for codes in this window, or in the nearest one below it. It may also be a
// hand's.
void HandDown(const QWidget *window, const QString &text, bool scanned);

// Qt presses a button a tenth of a second after its key. What is scanned by then would still reach the form, and its
// end would not. After this the form's buttons are pressed at once.
void PressAtOnce(QWidget *form);

// Gives a control what was typed while another window stood before its own, once that one has gone.
class TScanInbox : public QObject
{
    Q_OBJECT

public:
    using TTake = std::function<void(const QString &text, bool scanned)>;
    TScanInbox(QWidget *control, std::function<bool()> wants, TTake take);
    ~TScanInbox() override;

    bool WantsScans() const;
    void Keep(const QString &text, bool scanned);
    // Whether something was typed that no control of the window has got yet.
    static bool HasCodes(const QWidget *window);
    // Those, which it then does not get.
    static QStringList TakeCodes(const QWidget *window);

private:
    void HandOver();

    QWidget *m_control;
    const std::function<bool()> m_wants;
    const TTake m_take;
    QList<std::pair<QString, bool>> m_codes;
    QTimer m_waiting;
};
