#include "platform/forms/scanguard.h"

#include "platform/forms/keys.h"
#include "platform/forms/scannerkeys.h"
#include "platform/forms/timerpause.h"

#include <QAbstractButton>
#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QThread>
#include <QWidget>

#include <algorithm>
#include <utility>

static TScanInbox *InboxOf(const QWidget *window)
{
    for (TScanInbox *inbox : window->findChildren<TScanInbox *>()) {
        if (inbox->WantsScans())
            return inbox;
    }
    return nullptr;
}

// The nearest that waits for codes in the windows below this one.
static TScanInbox *InboxBelow(const QWidget *window)
{
    for (const QWidget *below = window->window()->parentWidget(); below; below = below->window()->parentWidget()) {
        if (TScanInbox *inbox = InboxOf(below->window()))
            return inbox;
    }
    return nullptr;
}

namespace {

class TScanGuard : public QObject
{
public:
    explicit TScanGuard(QWidget *window) : QObject(window), m_window(window) {}

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease)
            return false;
        const auto *key = static_cast<QKeyEvent *>(event);
        m_scanner.Take(key);
        if (event->type() == QEvent::KeyRelease)
            return false;
        // A reader types a code without a rest. A person reads before he answers.
        constexpr quint64 LongestPause = 500;  // in milliseconds
        if (key->timestamp() - m_typedAt > LongestPause)
            m_typed.clear();
        if (IsEnter(key) && !m_typed.isEmpty()) {
            // Of a code that was read with a rest in its midst, the end alone may be another article.
            HandDown(m_window, m_typed, m_typed == m_scanner.Code());
            m_typed.clear();
            return true;
        }
        const bool types = !key->text().isEmpty() && key->text().at(0).isPrint()
                           && !(HeldKeys(key) & (Qt::ControlModifier | Qt::AltModifier));
        if (!types || (key->key() == Qt::Key_Space && m_typed.isEmpty()))
            return false;
        m_typed += key->text();
        m_typedAt = key->timestamp();
        return true;
    }

private:
    const QWidget *m_window;
    TScannerKeys m_scanner;
    QString m_typed;
    quint64 m_typedAt = 0;
};

class TPressAtOnce : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *control, QEvent *event) override
    {
        if (event->type() != QEvent::Shortcut || static_cast<QShortcutEvent *>(event)->isAmbiguous())
            return false;
        static_cast<QAbstractButton *>(control)->click();
        return true;
    }
};

// Keeps all input from the windows.
class TInputCatch : public QObject
{
public:
    TInputCatch() { qApp->installEventFilter(this); }

    bool eventFilter(QObject *, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::KeyPress:
        case QEvent::KeyRelease: Take(static_cast<QKeyEvent *>(event)); return true;
        case QEvent::ShortcutOverride:
        case QEvent::Shortcut:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick: return true;
        case QEvent::Close: event->ignore(); return true;
        default: return false;
        }
    }

    bool IsAmidCode() const { return !m_text.isEmpty() && m_sinceKey.elapsed() < TScannerKeys::LongestHitch; }
    // Each with whether it was scanned. A key without its Enter is none.
    QList<std::pair<QString, bool>> Codes() const
    {
        return m_text.size() < 2 ? m_codes : m_codes + QList{std::pair(m_text, false)};
    }

private:
    void Take(const QKeyEvent *key)
    {
        m_scanner.Take(key);
        if (key->type() == QEvent::KeyRelease)
            return;
        m_sinceKey.start();
        if (!key->text().isEmpty() && key->text().at(0).isPrint() && !(HeldKeys(key) & ~Qt::ShiftModifier))
            m_text += key->text();
        else if ((IsEnter(key) || key->key() == Qt::Key_Tab) && !m_text.isEmpty()) {
            m_codes << std::pair(m_text, m_text == m_scanner.Code());
            m_text.clear();
        }
    }

    TScannerKeys m_scanner;
    QList<std::pair<QString, bool>> m_codes;
    QString m_text;
    QElapsedTimer m_sinceKey;
};

}  // namespace

void PressAtOnce(QWidget *form)
{
    auto *presser = new TPressAtOnce(form);
    for (QAbstractButton *button : form->findChildren<QAbstractButton *>()) {
        if (!button->isCheckable())
            button->installEventFilter(presser);
    }
}

static QList<std::pair<QString, bool>> CodesTypedMeanwhile()
{
    constexpr int Pause = 5;  // between two looks, in milliseconds
    const TTimerPause timersWait;
    const TInputCatch input;
    QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
    while (input.IsAmidCode()) {
        QThread::msleep(Pause);
        QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
    }
    return input.Codes();
}

QStringList TakeTypedMeanwhile(const QWidget *window)
{
    QStringList texts = TScanInbox::TakeCodes(window);
    for (const auto &[text, scanned] : CodesTypedMeanwhile())
        texts << text;
    return texts;
}

void KeepTypedMeanwhile(const QWidget *window)
{
    TScanInbox *inbox = window ? InboxOf(window) : nullptr;
    if (!inbox)
        return;
    for (const auto &[text, scanned] : CodesTypedMeanwhile())
        inbox->Keep(text, scanned);
}

void HandScansDown(QWidget *window)
{
    auto *guard = new TScanGuard(window);
    window->installEventFilter(guard);
    for (QWidget *control : window->findChildren<QWidget *>())
        control->installEventFilter(guard);
}

void HandDown(const QWidget *window, const QString &text, bool scanned)
{
    if (TScanInbox *inbox = InboxBelow(window))
        inbox->Keep(text, scanned);
    else
        QApplication::beep();
}

TScanInbox::TScanInbox(QWidget *control, std::function<bool()> wants, TTake take)
    : QObject(control), m_control(control), m_wants(std::move(wants)), m_take(std::move(take))
{
    constexpr int Pause = 50;  // between two looks, in milliseconds
    m_waiting.setInterval(Pause);
    connect(&m_waiting, &QTimer::timeout, this, &TScanInbox::HandOver);
}

TScanInbox::~TScanInbox()
{
    if (!m_codes.isEmpty())
        QApplication::beep();
}

bool TScanInbox::HasCodes(const QWidget *window)
{
    return window && std::ranges::any_of(window->findChildren<TScanInbox *>(), [](const TScanInbox *inbox) {
               return !inbox->m_codes.isEmpty();
           });
}

QStringList TScanInbox::TakeCodes(const QWidget *window)
{
    QStringList texts;
    for (TScanInbox *inbox : window ? window->findChildren<TScanInbox *>() : QList<TScanInbox *>()) {
        inbox->m_waiting.stop();
        for (const auto &[text, scanned] : std::exchange(inbox->m_codes, {}))
            texts << text;
    }
    return texts;
}

bool TScanInbox::WantsScans() const
{
    return m_control->isVisible() && m_wants();
}

void TScanInbox::Keep(const QString &text, bool scanned)
{
    m_codes << std::pair(text, scanned);
    m_waiting.start();
}

void TScanInbox::HandOver()
{
    const QWidget *modal = QApplication::activeModalWidget();
    if (modal && modal != m_control->window())
        return;
    if (m_codes.size() == 1)
        m_waiting.stop();
    if (const auto [text, scanned] = m_codes.takeFirst(); WantsScans())
        m_take(text, scanned);
    else
        QApplication::beep();
}
