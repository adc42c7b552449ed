#include "platform/forms/menuletters.h"

#include "platform/forms/keys.h"
#include "platform/forms/scanguard.h"
#include "platform/forms/scannerkeys.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>

#include <algorithm>

namespace {

class TLetterKeys : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease)
            return false;
        auto *menu = static_cast<QMenu *>(object);
        const auto *key = static_cast<QKeyEvent *>(event);
        // But for the arrow keys below.
        if (key->timestamp() != 0) {
            m_scanner.Take(key);
            if (key->timestamp() - std::exchange(m_keyAt, key->timestamp()) > quint64(TScannerKeys::LongestRest))
                m_typed.clear();
        }
        if (event->type() == QEvent::KeyRelease)
            return false;
        // However slow the scanner: nobody looks for an entry like that.
        const bool isCode = m_typed.size() > 2 && std::ranges::any_of(m_typed, [](QChar c) { return c.isDigit(); });
        if (IsEnter(key) && (isCode || !m_scanner.Code().isEmpty())) {
            // With those that it belongs to.
            for (QWidget *open = menu; open && open->close();)
                open = QApplication::activePopupWidget();
            HandDown(menu, m_typed, m_typed == m_scanner.Code());
            m_typed.clear();
            return true;
        }
        const QString letter = key->text();
        if (letter.size() == 1 && letter[0].isPrint())
            m_typed += letter;
        else if (key->timestamp() != 0 && key->key() != Qt::Key_Shift)
            m_typed.clear();
        const QList<QAction *> entries = menu->actions();
        const auto underlines = [&letter](const QAction *entry) {
            return QKeySequence::mnemonic(entry->text()) == QKeySequence("Alt+" + letter);
        };
        if (letter.size() != 1 || !letter[0].isLetterOrNumber() || std::ranges::any_of(entries, underlines))
            return false;
        const qsizetype current = entries.indexOf(menu->activeAction());
        for (qsizetype step = 1; step <= entries.size(); ++step) {
            const QAction *entry = entries[(current + step) % entries.size()];
            if (entry->isVisible() && entry->isEnabled() && entry->text().startsWith(letter, Qt::CaseInsensitive)) {
                WalkTo(menu, entry);
                break;
            }
        }
        return true;
    }

private:
    // With the arrow key, which leaves a submenu closed.
    static void WalkTo(QMenu *menu, const QAction *entry)
    {
        for (qsizetype steps = menu->actions().size(); steps > 0 && menu->activeAction() != entry; --steps) {
            QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
            QApplication::sendEvent(menu, &down);
        }
    }

    TScannerKeys m_scanner;
    QString m_typed;  // since the last key that is no character
    quint64 m_keyAt = 0;
};

}  // namespace

void GoByLetters(QMenu *menu)
{
    menu->installEventFilter(new TLetterKeys(menu));
}
