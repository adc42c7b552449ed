#include "platform/forms/scanguard.h"

#include "platform/forms/keys.h"

#include <QApplication>
#include <QWidget>

namespace {

class TScanGuard : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress)
            return false;
        const auto *key = static_cast<QKeyEvent *>(event);
        // A reader types a code without a rest. A person reads before he answers.
        constexpr quint64 LongestPause = 500;  // in milliseconds
        m_scanning = m_scanning && key->timestamp() - m_typedAt <= LongestPause;
        if (IsEnter(key) && std::exchange(m_scanning, false)) {
            QApplication::beep();
            return true;
        }
        const bool types = !key->text().isEmpty() && key->text().at(0).isPrint()
                           && !(HeldKeys(key) & (Qt::ControlModifier | Qt::AltModifier));
        if (!types || (key->key() == Qt::Key_Space && !m_scanning))
            return false;
        m_scanning = true;
        m_typedAt = key->timestamp();
        return true;
    }

private:
    bool m_scanning = false;
    quint64 m_typedAt = 0;
};

}  // namespace

void IgnoreScans(QWidget *window)
{
    auto *guard = new TScanGuard(window);
    window->installEventFilter(guard);
    for (QWidget *control : window->findChildren<QWidget *>())
        control->installEventFilter(guard);
}
