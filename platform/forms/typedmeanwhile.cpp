#include "platform/forms/typedmeanwhile.h"

#include "platform/forms/keys.h"
#include "platform/forms/scanguard.h"
#include "platform/forms/scannerkeys.h"
#include "platform/forms/timerpause.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QElapsedTimer>
#include <QPointer>
#include <QScopedValueRollback>
#include <QThread>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <utility>

#include <xcb/xcb.h>

namespace {

class TKeyKeeper : public QObject, public QAbstractNativeEventFilter
{
public:
    explicit TKeyKeeper(const QWidget *home);
    ~TKeyKeeper() override { EndText(); }

    void Gather();
    bool CanAnswer() const;
    bool eventFilter(QObject *object, QEvent *event) override;
    bool nativeEventFilter(const QByteArray &type, void *message, qintptr *) override;

    int scopes = 0;

private:
    bool Take(const QKeyEvent *key);
    void EndText();
    void Keep(const QString &text);

    const QPointer<const QWidget> m_home;  // the window that is at work
    TScannerKeys m_scanner;
    QString m_text;
    quint64 m_keyAt = 0;
    QElapsedTimer m_sinceKey;
    QTimer m_rest;
    bool m_gathering = false;
};

}  // namespace

static TKeyKeeper *keeper = nullptr;
static constexpr int LongestRest = 500;  // within a code, in milliseconds

static QWidget *Front()
{
    return QApplication::activeModalWidget() ? QApplication::activeModalWidget() : QApplication::activeWindow();
}

// What only shows that the program is at work is shown without exec(), and so has been made modal by hand.
static bool OnlyShowsWork(const QWidget *window)
{
    return window && window->testAttribute(Qt::WA_SetWindowModality);
}

bool TKeyKeeper::CanAnswer() const
{
    const QWidget *front = Front();
    return QApplication::activePopupWidget()
           || (front && front != m_home && front->isActiveWindow() && !OnlyShowsWork(front));
}

TKeyKeeper::TKeyKeeper(const QWidget *home) : m_home(home->isVisible() ? home->window() : nullptr)
{
    m_rest.setSingleShot(true);
    m_rest.setInterval(LongestRest);
    connect(&m_rest, &QTimer::timeout, this, &TKeyKeeper::EndText);
    qApp->installEventFilter(this);
    qApp->installNativeEventFilter(this);
}

void TKeyKeeper::Gather()
{
    if (m_gathering)
        return;
    constexpr int Pause = 5;  // between two looks, in milliseconds
    const QScopedValueRollback gathering(m_gathering, true);
    const TTimerPause timersWait;
    QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
    while (!m_text.isEmpty() && m_sinceKey.elapsed() < TScannerKeys::LongestHitch) {
        QThread::msleep(Pause);
        QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
    }
}

bool TKeyKeeper::eventFilter(QObject *object, QEvent *event)
{
    switch (event->type()) {
    case QEvent::Show:
        // From now on this window blocks the one to which the keys in the queue belong.
        if (const auto *window = qobject_cast<QWidget *>(object); window && window->isWindow() && window->isModal())
            Gather();
        return false;
    case QEvent::KeyPress:
    case QEvent::KeyRelease: return object->isWindowType() && Take(static_cast<QKeyEvent *>(event));
    case QEvent::ShortcutOverride: {
        // Accepted, it presses nothing, and the key follows.
        const bool isForNobody = m_gathering || (!CanAnswer() && !OnlyShowsWork(Front()));
        if (isForNobody)
            event->accept();
        return isForNobody;
    }
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick: return m_gathering;
    case QEvent::Close:
        if (m_gathering)
            event->ignore();
        return m_gathering;
    default: return false;
    }
}

// The keys of a window that is blocked, or gone, go to the one in front, where the filter above meets them.
bool TKeyKeeper::nativeEventFilter(const QByteArray &type, void *message, qintptr *)
{
    const QWindow *front = QGuiApplication::modalWindow();
    if (type != "xcb_generic_event_t" || !front || !front->handle())
        return false;
    const int kind = static_cast<xcb_generic_event_t *>(message)->response_type & 0x7f;
    if (kind != XCB_KEY_PRESS && kind != XCB_KEY_RELEASE)
        return false;
    auto *key = static_cast<xcb_key_press_event_t *>(message);
    const auto takesKeys = [&](const QWindow *window) {
        return window->handle() && window->winId() == key->event
               && (window == front || front->isAncestorOf(window, QWindow::IncludeTransients));
    };
    if (std::ranges::none_of(QGuiApplication::allWindows(), takesKeys))
        key->event = xcb_window_t(front->winId());
    return false;
}

// False when the key is for the window that it has reached.
bool TKeyKeeper::Take(const QKeyEvent *key)
{
    const bool follows = key->timestamp() - m_keyAt <= LongestRest;
    if (!follows)
        EndText();
    m_scanner.Take(key);
    const bool ends = IsEnter(key) || key->key() == Qt::Key_Tab;
    const bool types = !ends && !key->text().isEmpty() && key->text().at(0).isPrint()
                       && !(HeldKeys(key) & (Qt::ControlModifier | Qt::AltModifier));
    // What began before a window could answer does not end in it. A scanner may end a code with two keys.
    const bool isRest = follows && ((types && !m_text.isEmpty()) || ends);
    if (!m_gathering && !isRest && (CanAnswer() || (OnlyShowsWork(Front()) && !types)))
        return false;
    if (key->type() == QEvent::KeyRelease || (!types && (!ends || m_text.isEmpty())))
        return true;
    m_keyAt = key->timestamp();
    m_sinceKey.start();
    m_rest.start();
    if (types)
        m_text += key->text();
    else
        Keep(std::exchange(m_text, {}));
    return true;
}

void TKeyKeeper::Keep(const QString &text)
{
    HandDown(Front() ? Front() : m_home.get(), text, text == m_scanner.Code());
}

// A key alone is none of a code.
void TKeyKeeper::EndText()
{
    if (const QString text = std::exchange(m_text, {}); text.size() > 1)
        Keep(text);
}

TTypedMeanwhile::TTypedMeanwhile(const QWidget *window) : m_keeps(keeper || TScanInbox::IsWaiting(window))
{
    if (!m_keeps)
        return;
    if (!keeper)
        keeper = new TKeyKeeper(window);
    ++keeper->scopes;
}

TTypedMeanwhile::~TTypedMeanwhile()
{
    if (m_keeps && --keeper->scopes == 0)
        delete std::exchange(keeper, nullptr);
}

void TTypedMeanwhile::Gather()
{
    if (keeper)
        keeper->Gather();
}

bool TTypedMeanwhile::CanBeAnswered()
{
    return !keeper || keeper->CanAnswer();
}
