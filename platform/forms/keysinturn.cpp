#include "platform/forms/keysinturn.h"

#include "platform/forms/form.h"
#include "platform/forms/scanguard.h"
#include "platform/forms/scannerkeys.h"
#include "platform/forms/timerpause.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QBasicTimer>
#include <QElapsedTimer>
#include <QScopedValueRollback>
#include <QThread>
#include <QTimerEvent>
#include <QWidget>

#include <algorithm>
#include <deque>
#include <memory>
#include <utility>

#include <xcb/xcb.h>

#define XK_MISCELLANY
#define XK_XKB_KEYS
#define XK_LATIN1
#include <X11/keysymdef.h>

using TKey = xcb_key_press_event_t;  // or one that is let go

namespace {

class TKeyQueue : public QObject, public QAbstractNativeEventFilter
{
public:
    using QObject::QObject;

    bool nativeEventFilter(const QByteArray &type, void *message, qintptr *) override;
    bool eventFilter(QObject *, QEvent *event) override;
    bool HaveText();
    QString TakeText();

protected:
    void timerEvent(QTimerEvent *) override;

private:
    struct TWaiting
    {
        TKey key;
        const QWidget *window;  // in front when it came; may be gone
    };

    bool IsHeldOver(const TKey &key);
    bool CanTakeKeys() const;
    void AwaitWindow();
    bool MayEnter(const TWaiting &waiting);
    void Send(TKey key);

    std::deque<TWaiting> m_waiting;
    xcb_window_t m_home = 0;    // never shown, and so never closed
    bool m_isUnderWay = false;  // a key that was sent there by way of the desktop
    QBasicTimer m_next;
    int m_looks = 0;  // for an active window, in vain
    TKey m_released = {};
    const QWidget *m_pressedIn = nullptr;
    bool m_isLooking = false;
    bool m_wrote = false;
};

}  // namespace

static TKeyQueue *queue = nullptr;
static constexpr int Pause = 5;        // between two looks, in milliseconds
static constexpr uint8_t Sent = 0x80;  // marks the events that programs send

// Null on another desktop than X11.
static xcb_connection_t *Connection()
{
    const auto *x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

// Null while another program has it.
static const QWidget *KeyboardOwner()
{
    const std::unique_ptr<xcb_get_input_focus_reply_t, decltype(&std::free)> reply(
        xcb_get_input_focus_reply(Connection(), xcb_get_input_focus(Connection()), nullptr), &std::free);
    return reply ? QWidget::find(reply->focus) : nullptr;
}

static bool IsPress(const TKey &key)
{
    return (key.response_type & ~Sent) == XCB_KEY_PRESS;
}

static xcb_keysym_t SymbolOf(const TKey &key, int column = 0)
{
    const std::unique_ptr<xcb_get_keyboard_mapping_reply_t, decltype(&std::free)> mapping(
        xcb_get_keyboard_mapping_reply(Connection(), xcb_get_keyboard_mapping(Connection(), key.detail, 1), nullptr),
        &std::free);
    return mapping && mapping->length > uint32_t(column) ? xcb_get_keyboard_mapping_keysyms(mapping.get())[column] : 0;
}

static bool IsKeypad(xcb_keysym_t symbol)
{
    return symbol >= XK_KP_Home && symbol <= XK_KP_9;
}

static bool IsAccent(xcb_keysym_t symbol)
{
    return symbol >= XK_dead_grave && symbol <= XK_dead_horn;
}

static bool IsCommand(const TKey &key)
{
    return key.state & (XCB_MOD_MASK_CONTROL | XCB_MOD_MASK_1);
}

// Also when it is let go.
static bool IsOfText(const TKey &key)
{
    const xcb_keysym_t symbol = SymbolOf(key);
    return !IsCommand(key) && symbol != XK_space && (symbol < XK_ISO_Lock || IsKeypad(symbol) || IsAccent(symbol));
}

static bool Writes(const TKey &key)
{
    return IsPress(key) && IsOfText(key);
}

static QChar CharacterOf(const TKey &key)
{
    const bool isShifted = key.state & XCB_MOD_MASK_SHIFT || IsKeypad(SymbolOf(key));
    const xcb_keysym_t symbol = SymbolOf(key, isShifted);
    const QChar character(IsKeypad(symbol) ? symbol - XK_KP_0 + '0' : symbol);
    return key.state & XCB_MOD_MASK_LOCK ? character.toUpper() : character;
}

// A window that only shows that the program is at work takes no keys but those that stop it. It is shown without
// exec(), and so has been made modal by hand.
static bool OnlyShowsWork(const QWidget *window)
{
    return window->testAttribute(Qt::WA_SetWindowModality);
}

bool TKeyQueue::CanTakeKeys() const
{
    const QWidget *active = QApplication::activeWindow();
    const QWidget *modal = QApplication::activeModalWidget();
    if (QApplication::activePopupWidget() || !active)
        return active;
    // A window that blocks the active one gets the keyboard in a moment.
    const QWidget *above = active;
    while (above && modal && above != modal)
        above = above->parentWidget();
    return above && active != TKeysInTurn::atWork && !OnlyShowsWork(active);
}

// Whoever holds a button's key a little long has pressed that button, and none in the next window.
bool TKeyQueue::IsHeldOver(const TKey &key)
{
    if (!IsPress(key))
        m_released = key;
    else if (key.detail != m_released.detail || key.time != m_released.time)
        m_pressedIn = FrontWindow();
    return IsPress(key) && m_pressedIn != FrontWindow();
}

bool TKeyQueue::nativeEventFilter(const QByteArray &type, void *message, qintptr *)
{
    if (type != "xcb_generic_event_t")
        return false;
    const int kind = static_cast<xcb_generic_event_t *>(message)->response_type & ~Sent;
    const bool isMouse = kind == XCB_GE_GENERIC || kind == XCB_BUTTON_PRESS || kind == XCB_BUTTON_RELEASE;
    if (!isMouse && kind != XCB_KEY_PRESS && kind != XCB_KEY_RELEASE)
        return false;
    auto *key = static_cast<TKey *>(message);
    const QWidget *active = QApplication::activeWindow();
    if (isMouse) {
        if (m_isLooking)
            return true;
    } else if (key->response_type & Sent) {
        m_isUnderWay = false;
        // Another window may have come in its way.
        if (m_isLooking || !CanTakeKeys()) {
            m_waiting.push_front({*key, nullptr});
            m_next.start(Pause, this);
            return true;
        }
    } else if (IsHeldOver(*key)) {
        return true;
    } else if (active && OnlyShowsWork(active) && !IsOfText(*key)
               && std::ranges::none_of(m_waiting, Writes, &TWaiting::key)) {
        return false;
    } else if (m_next.isActive() || m_isUnderWay || m_isLooking || !CanTakeKeys()) {
        m_waiting.push_back({*key, FrontWindow() ? FrontWindow() : QWidget::find(key->event)});
        if (!m_next.isActive() && !m_isUnderWay)
            m_next.start(0, this);
        return true;
    }
    // Qt gives a key to the active window, but not if its own is gone.
    if (!isMouse && active)
        key->event = xcb_window_t(active->winId());
    // By then it has done its work, or opened a window.
    if (!m_isUnderWay)
        m_next.start(0, this);
    return false;
}

// The question with which a form closes could not be answered meanwhile.
bool TKeyQueue::eventFilter(QObject *, QEvent *event)
{
    if (event->type() != QEvent::Close)
        return false;
    event->ignore();
    return true;
}

void TKeyQueue::timerEvent(QTimerEvent *)
{
    m_next.stop();
    while (!m_waiting.empty()) {
        if (m_isLooking || !CanTakeKeys()) {
            m_next.start(Pause, this);
            AwaitWindow();
            return;
        }
        const TWaiting first = m_waiting.front();
        m_waiting.pop_front();
        if (MayEnter(first)) {
            Send(first.key);
            return;
        }
    }
    m_wrote = false;
    m_looks = 0;
}

// Qt may miss that a window has got the keyboard. Time in which the program itself pauses does not count.
void TKeyQueue::AwaitWindow()
{
    constexpr int Enough = 500 / Pause;
    const QWidget *active = QApplication::activeWindow();
    const QWidget *front = FrontWindow();
    if ((active && active == front) || ++m_looks % Enough != 0)
        return;
    const QWidget *owner = KeyboardOwner();
    TKeysInTurn::GiveKeyboardTo(front ? front : owner);
    // Whoever comes back from another program expects his text, but no button to be pressed any more.
    for (TWaiting &waiting : m_waiting) {
        if (!owner)
            waiting.window = nullptr;
    }
}

bool TKeyQueue::MayEnter(const TWaiting &waiting)
{
    if (waiting.window == FrontWindow() || !IsPress(waiting.key))
        return true;
    if (Writes(waiting.key))
        return m_wrote = true;
    if (IsCommand(waiting.key))
        return false;
    switch (SymbolOf(waiting.key)) {
    case XK_space: return m_wrote;
    case XK_Return:
    case XK_KP_Enter:
    // Also of a code whose other keys had not to wait.
    case XK_Tab: return std::exchange(m_wrote, false) || ScannerKeys().IsReading();
    default: return false;
    }
}

// By way of the desktop, since only Qt's own reader makes a key's text.
void TKeyQueue::Send(TKey key)
{
    if (m_home == 0) {
        m_home = xcb_generate_id(Connection());
        xcb_create_window(Connection(), 0, m_home, key.root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, 0, 0, nullptr);
    }
    m_isUnderWay = true;
    xcb_send_event(Connection(), 0, m_home, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char *>(&key));
    xcb_flush(Connection());
}

bool TKeyQueue::HaveText()
{
    const QScopedValueRollback looking(m_isLooking, true);
    const TTimerPause timersWait;
    qApp->installEventFilter(this);
    QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
    qApp->removeEventFilter(this);
    return std::ranges::any_of(m_waiting, Writes, &TWaiting::key);
}

QString TKeyQueue::TakeText()
{
    QString text;
    QElapsedTimer rest;
    for (rest.start(); HaveText() || (!text.isEmpty() && rest.elapsed() < TScannerKeys::LongestHitch);) {
        for (const auto &[key, window] : std::exchange(m_waiting, {})) {
            if (Writes(key)) {
                text += IsAccent(SymbolOf(key)) ? QString() : QString(CharacterOf(key));
                rest.start();
            } else if (IsPress(key) && SymbolOf(key) == XK_Return) {
                text += ' ';
            }
        }
        QThread::msleep(Pause);
    }
    return text.simplified();
}

void TKeysInTurn::Begin()
{
    if (queue || !Connection())
        return;
    queue = new TKeyQueue(qApp);
    qApp->installNativeEventFilter(queue);
}

void TKeysInTurn::GiveKeyboardTo(const QWidget *window)
{
    if (!window || !Connection() || !KeyboardOwner())
        return;
    const auto id = xcb_window_t(window->winId());
    xcb_set_input_focus(Connection(), XCB_INPUT_FOCUS_POINTER_ROOT, id, XCB_CURRENT_TIME);
    const union {
        xcb_focus_in_event_t event;
        char sent[32];
    } news = {{XCB_FOCUS_IN, XCB_NOTIFY_DETAIL_NONLINEAR, 0, id, XCB_NOTIFY_MODE_NORMAL, {}}};
    xcb_send_event(Connection(), 0, id, XCB_EVENT_MASK_NO_EVENT, news.sent);
    xcb_flush(Connection());
}

bool TKeysInTurn::HaveText()
{
    return queue && queue->HaveText();
}

QString TKeysInTurn::TakeText()
{
    return queue ? queue->TakeText() : QString();
}
