#pragma once

#include <QStringList>
#include <QTimer>

#include <functional>

class QWidget;
class TScanInbox;
class TScannerKeys;

// A barcode reader types a code and Enter into whichever window is in front. From the first form on, no scan presses a
// button, answers a question, chooses in a list or confirms anything, in any window of the program: what was read there
// is handed down. Text fields take it as text unless an inbox claims it, amounts don't.
void GuardFromScans();
// The program's keys, so that a code is whole though a window has opened or closed in its midst.
const TScannerKeys &ScannerKeys();
// Keeps a text for the control that waits for codes in this window, or in the nearest one below it, if any. It may also
// be a hand's.
TScanInbox *HandDown(const QWidget *from, const QString &text, bool scanned);

// Qt presses a button a tenth of a second after its key. What is scanned by then would still reach the form, and its
// end would not. After this the form's buttons are pressed at once.
void PressAtOnce(QWidget *form);

// Gives a control what was typed while another one had the keyboard, or a window stood before its own, once that one
// has gone.
class TScanInbox : public QObject
{
    Q_OBJECT

public:
    using TTake = std::function<void(const QString &text, bool scanned)>;
    // One that does not want codes gets those that nobody else wants.
    TScanInbox(QWidget *control, std::function<bool()> wants, TTake take);
    ~TScanInbox() override;

    // Gives its control the keyboard, for letters that a person types where they are of no use.
    std::function<void()> takeKeyboard;
    // Whether a code is meant for the control though it was read into a text field of its window, behind this text.
    std::function<bool(const QString &code, const QString &behind)> claims;

    bool WantsScans() const;
    void Keep(const QString &text, bool scanned);
    // The first one, unless another window stands before the control's.
    void HandOver();
    // Whether something was typed that no control of the window has got yet.
    static bool HasCodes(const QWidget *window);
    // Those, which it then does not get.
    static QStringList TakeCodes(const QWidget *window, bool alsoTyped = true);

private:
    QWidget *m_control;
    const std::function<bool()> m_wants;
    const TTake m_take;
    QList<std::pair<QString, bool>> m_codes;
    QTimer m_waiting;
};

// A list searches for the codes that are scanned into these controls of its window, and for those that nobody wants.
void SearchForScans(const QList<QWidget *> &controls, const std::function<void(const QString &code)> &search);
