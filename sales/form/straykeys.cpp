#include "sales/form/straykeys.h"

#include "platform/forms/keys.h"
#include "platform/forms/scanguard.h"
#include "platform/forms/scannerkeys.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QScopedValueRollback>
#include <QTabBar>

static constexpr int LongestPause = 50;  // of a scanner between two keys, in milliseconds

TStrayKeys::TStrayKeys(QWidget *form, std::function<bool()> goToLines)
    : QObject(form), m_form(form), m_goToLines(std::move(goToLines))
{
    m_rest.setSingleShot(true);
    m_rest.setInterval(LongestPause);
    connect(&m_rest, &QTimer::timeout, this, &TStrayKeys::GiveToList);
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
    else if (key->type() == QEvent::KeyPress) {
        const bool isScan = types && follows && LeaveLists();
        if (isScan)
            TakeFromList();
        PassOn(isScan ? nullptr : list);
    }
    return true;
}

void TStrayKeys::GiveToList()
{
    m_given.clear();
    for (const auto &key : m_held)
        m_given.emplace_back(key->clone());
    const auto *list = qobject_cast<QComboBox *>(m_list);
    m_choice = list ? list->currentIndex() : -1;
    PassOn(m_list);
}

// A scanner that rested after its first character: that one belongs to the others.
void TStrayKeys::TakeFromList()
{
    auto given = std::exchange(m_given, {});
    if (given.empty() || m_held.front()->timestamp() - given.front()->timestamp() > quint64(TScannerKeys::LongestHitch))
        return;
    auto *list = qobject_cast<QComboBox *>(m_list);
    if (list && list->currentIndex() != m_choice) {
        list->setCurrentIndex(m_choice);
        Q_EMIT list->activated(m_choice);
    }
    std::ranges::move(m_held, std::back_inserter(given));
    m_held = std::move(given);
}

bool TStrayKeys::LeaveLists()
{
    if (const QWidget *modal = QApplication::activeModalWidget(); modal && modal != m_form->window())
        return false;
    // An open list would keep the keyboard.
    if (QWidget *open = QApplication::activePopupWidget())
        open->close();
    return m_goToLines();
}

// To the control, or to where the cursor is by now.
void TStrayKeys::PassOn(QObject *control)
{
    m_rest.stop();
    const auto held = std::exchange(m_held, {});
    // What a question has overtaken must not change the sale under it.
    if (const QWidget *modal = QApplication::activeModalWidget(); modal && modal != m_form->window()) {
        QString text;
        for (const auto &key : held)
            text += key->type() == QEvent::KeyPress ? key->text() : QString();
        HandDown(modal, text, false);
        return;
    }
    const QScopedValueRollback passing(m_passing, true);
    for (const auto &key : held) {
        if (QObject *target = control ? control : m_form->focusWidget())
            QCoreApplication::sendEvent(target, key.get());
    }
}
