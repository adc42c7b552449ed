#include "platform/forms/scanguard.h"

#include "platform/forms/keys.h"
#include "platform/forms/keysinturn.h"
#include "platform/forms/scannerkeys.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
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

// The nearest that waits for codes, in this window or in those below it. Failing that, one that has waited: its form
// may still name what came too late.
static TScanInbox *NearestInbox(const QWidget *window)
{
    TScanInbox *late = nullptr;
    for (const QWidget *at = window; at; at = at->window()->parentWidget()) {
        if (TScanInbox *inbox = InboxOf(at->window()))
            return inbox;
        if (!late)
            late = at->window()->findChild<TScanInbox *>();
    }
    return late;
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
        if (key->timestamp() - m_typedAt > quint64(TScannerKeys::LongestRest))
            m_typed.clear();
        if (IsEnter(key) && !m_typed.isEmpty()) {
            // Of a code that was read with a rest in its midst, the end alone may be another article.
            HandDown(m_window, m_typed, m_typed == m_scanner.Code());
            m_typed.clear();
            return true;
        }
        if (!TypesText(key) || (key->key() == Qt::Key_Space && m_typed.isEmpty()))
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

}  // namespace

void PressAtOnce(QWidget *form)
{
    auto *presser = new TPressAtOnce(form);
    for (QAbstractButton *button : form->findChildren<QAbstractButton *>()) {
        if (!button->isCheckable())
            button->installEventFilter(presser);
    }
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
    if (TScanInbox *inbox = NearestInbox(window))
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
    if ((modal && modal != m_control->window()) || TKeysInTurn::atWork == m_control->window())
        return;
    if (m_codes.size() == 1)
        m_waiting.stop();
    if (const auto [text, scanned] = m_codes.takeFirst(); WantsScans())
        m_take(text, scanned);
    else
        QApplication::beep();
}
