/*
 * Watches the application's events for modal windows and settles each against a queue of
 * expectations. Expect adds to the end of the queue; eventFilter notices a window being shown and
 * has Answer called from the next turn of the event loop; Answer compares the window's text with
 * the front of the queue, then presses a button or runs the given work. An expectation must be
 * queued before the action that opens its window, since that action may not return until the
 * window is closed. What is still queued at destruction fails the test.
 */
#include "tests/support/answers.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QTest>
#include <QTextEdit>
#include <QTimer>

#include <iostream>

static std::ostream &operator<<(std::ostream &stream, const QString &text)
{
    return stream << text.toStdString();
}

static QString WithoutAccelerators(QString caption)
{
    // A doubled ampersand is a real one, so it waits as character 1 while the single ones go:
    // "&Sim" gives "Sim" and "A && B" gives "A & B".
    return caption.replace("&&", QChar(1)).remove('&').replace(QChar(1), '&').trimmed();
}

static QString OneKindOfLineEnd(QString text)
{
    // The pairs go before the lone carriage return, or "a\r\nb" would get two line ends instead of
    // one.
    return text.replace("\r\n", "\n").replace("\n\r", "\n").replace('\r', '\n');
}

Answers::Answers()
{
    // A filter on the application object sees the events of its windows without knowing them
    // beforehand. The application must exist already.
    qApp->installEventFilter(this);
}

Answers::~Answers()
{
    for (const Expected &expected : m_expected)
        ADD_FAILURE() << "This window never came: " << expected.text;
}

void Answers::Expect(const QString &text, const QString &button)
{
    m_expected.push_back({OneKindOfLineEnd(text), button, {}});
}

void Answers::Expect(const QString &text, std::function<void(QWidget *)> work)
{
    m_expected.push_back({OneKindOfLineEnd(text), {}, std::move(work)});
}

QString Answers::TextOf(const QWidget *window)
{
    QStringList texts{window->windowTitle().trimmed()};
    for (const QWidget *child : window->findChildren<QWidget *>()) {
        // Asks whether the child would be seen if the window were, so text on hidden pages is left
        // out even when the window itself is not shown.
        if (!child->isVisibleTo(window))
            continue;
        if (auto *label = qobject_cast<const QLabel *>(child))
            texts << label->text();
        else if (auto *rich = qobject_cast<const QTextEdit *>(child))
            texts << rich->toPlainText();
        else if (auto *plain = qobject_cast<const QPlainTextEdit *>(child))
            texts << plain->toPlainText();
    }
    texts.removeAll(QString());
    return OneKindOfLineEnd(texts.join('\n'));
}

bool Answers::eventFilter(QObject *object, QEvent *event)
{
    auto *window = event->type() == QEvent::Show ? qobject_cast<QWidget *>(object) : nullptr;
    // Spontaneous show events come from the window system, as when a minimised window is restored,
    // and bring no new question.
    if (window && window->isWindow() && window->isModal() && !event->spontaneous()) {
        // The window runs its own event loop only after it was shown.
        QPointer<QWidget> shown(window);
        QTimer::singleShot(0, this, [this, shown] {
            if (shown && shown->isVisible())
                Answer(shown);
        });
    }
    return false;
}

void Answers::Answer(QWidget *window)
{
    const QString said = TextOf(window);
    // A progress window goes by itself; a test may still expect it, to press its button.
    const bool goesByItself = window->findChild<QProgressBar *>();
    // Such a window is left alone when it is not the next one expected, and is not noted in
    // m_heard either.
    if (goesByItself && (m_expected.empty() || !said.contains(m_expected.front().text)))
        return;
    m_heard << said;
    const QPointer<QWidget> asked(window);
    if (m_expected.empty() || !said.contains(m_expected.front().text)) {
        ADD_FAILURE() << "Unexpected window: " << said
                      << (m_expected.empty() ? QString() : "\nExpected: " + m_expected.front().text);
    } else {
        // Taken off the queue before anything is pressed: the click may bring up another window,
        // which is answered while this call is still running and must find its own expectation in
        // front.
        const Expected expected = std::move(m_expected.front());
        m_expected.pop_front();
        if (expected.work)
            expected.work(window);
        else
            Press(window, expected);
        if (goesByItself)
            return;
        // An accelerator presses its button for a moment before it clicks.
        if (QTest::qWaitFor([&asked] { return !asked || !asked->isVisible(); }, 1000))
            return;
        ADD_FAILURE() << "This window was left open: " << said;
    }
    // Lets the test go on, to its failure.
    if (auto *dialog = qobject_cast<QDialog *>(window))
        dialog->reject();
    // Covers a window that is no dialog, and a dialog whose reject leaves it open.
    if (asked && asked->isVisible())
        asked->hide();
}

void Answers::Press(QWidget *window, const Expected &expected)
{
    // Collected before any is judged, because whether a button is the only one depends on the
    // count of all visible ones.
    QList<QPushButton *> buttons;
    for (QPushButton *button : window->findChildren<QPushButton *>()) {
        if (button->isVisible())
            buttons << button;
    }
    QStringList captions;
    for (QPushButton *button : buttons) {
        const QString caption = WithoutAccelerators(button->text());
        captions << caption;
        // With no caption given, a default button or a lone one is wanted. Several buttons without
        // a default match nothing, and Enter goes to the window below.
        const bool wanted = expected.button.isEmpty() ? button->isDefault() || buttons.size() == 1
                                                      : caption == WithoutAccelerators(expected.button);
        if (wanted) {
            QTest::mouseClick(button, Qt::LeftButton);
            return;
        }
    }
    if (expected.button.isEmpty()) {
        QTest::keyClick(window, Qt::Key_Return);
        return;
    }
    ADD_FAILURE() << "No button \"" << expected.button << "\" among " << captions.join(", ");
}
