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
        if (IsEnter(key) && std::exchange(m_scanning, false)) {
            QApplication::beep();
            return true;
        }
        const bool types = !key->text().isEmpty() && key->text().at(0).isPrint()
                           && !(HeldKeys(key) & (Qt::ControlModifier | Qt::AltModifier));
        if (!types || (key->key() == Qt::Key_Space && !m_scanning))
            return false;
        m_scanning = true;
        return true;
    }

private:
    bool m_scanning = false;
};

}  // namespace

void IgnoreScans(QWidget *window)
{
    auto *guard = new TScanGuard(window);
    window->installEventFilter(guard);
    for (QWidget *control : window->findChildren<QWidget *>())
        control->installEventFilter(guard);
}
