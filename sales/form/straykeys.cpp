#include "sales/form/straykeys.h"

#include "platform/forms/keys.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QScopedValueRollback>
#include <QTabBar>

static constexpr int LongestPause = 35;  // of a scanner between two keys, in milliseconds

TStrayKeys::TStrayKeys(QWidget *form, std::function<bool()> goToLines)
    : QObject(form), m_form(form), m_goToLines(std::move(goToLines))
{
    m_rest.setSingleShot(true);
    m_rest.setInterval(LongestPause);
    connect(&m_rest, &QTimer::timeout, this, [this] { PassOn(m_list); });
    for (QWidget *control : form->findChildren<QWidget *>()) {
        const auto *list = qobject_cast<QComboBox *>(control);
        if ((list && !list->isEditable()) || qobject_cast<QAbstractButton *>(control)
            || qobject_cast<QTabBar *>(control))
            control->installEventFilter(this);
        if (list && !list->isEditable())
            list->view()->installEventFilter(this);
    }
}

bool TStrayKeys::eventFilter(QObject *control, QEvent *event)
{
    const bool isPress = event->type() == QEvent::KeyPress;
    if (m_passing || (!isPress && event->type() != QEvent::KeyRelease))
        return false;
    const auto *key = static_cast<QKeyEvent *>(event);
    const bool types = isPress && !key->text().isEmpty() && key->text().at(0).isPrint() && key->key() != Qt::Key_Space
                       && !(HeldKeys(key) & ~Qt::ShiftModifier);
    if (qobject_cast<QComboBox *>(control) || qobject_cast<QAbstractItemView *>(control))
        return HoldForList(control, key, types);
    if (!types || !m_goToLines())
        return false;
    m_held.emplace_back(key->clone());
    PassOn(nullptr);
    return true;
}

// A scanner lets go of each key, and presses the next one sooner than fingers can.
bool TStrayKeys::HoldForList(QObject *list, const QKeyEvent *key, bool types)
{
    // A scanner holds Shift for its capitals, and lets go of it in between.
    if (key->key() == Qt::Key_Shift || key->key() == Qt::Key_CapsLock)
        return false;
    // Keys that another program makes up may have no time.
    if (key->timestamp() == 0 || (m_held.empty() && !types))
        return false;
    const bool follows = !m_held.empty() && m_held.back()->type() == QEvent::KeyRelease
                         && key->timestamp() - m_held.front()->timestamp() <= LongestPause;
    m_held.emplace_back(key->clone());
    m_list = list;
    if (m_held.size() == 1)
        m_rest.start();
    else if (key->type() == QEvent::KeyPress)
        PassOn(types && follows && LeaveLists() ? nullptr : list);
    return true;
}

bool TStrayKeys::LeaveLists()
{
    // An open list would keep the keyboard.
    if (QWidget *open = QApplication::activePopupWidget())
        open->close();
    return m_goToLines();
}

// To the control, or to where the cursor is by now.
void TStrayKeys::PassOn(QObject *control)
{
    m_rest.stop();
    const QScopedValueRollback passing(m_passing, true);
    for (const auto &key : std::exchange(m_held, {})) {
        if (QObject *target = control ? control : m_form->focusWidget())
            QCoreApplication::sendEvent(target, key.get());
    }
}
