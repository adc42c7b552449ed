/*
 * Filters a menu's key presses: a letter or digit that no entry has underlined makes the next
 * visible, enabled entry beginning with it the active one, without triggering it. The menu owns
 * the filter.
 */
#include "platform/forms/menuletters.h"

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
        if (event->type() != QEvent::KeyPress)
            return false;
        auto *menu = static_cast<QMenu *>(object);
        const QString letter = static_cast<QKeyEvent *>(event)->text();
        const QList<QAction *> entries = menu->actions();
        const auto underlines = [&letter](const QAction *entry) {
            return QKeySequence::mnemonic(entry->text()) == QKeySequence("Alt+" + letter);
        };
        // The arrow keys that WalkTo sends pass through this filter too; having no text, they
        // leave here and reach the menu.
        if (letter.size() != 1 || !letter[0].isLetterOrNumber() || std::ranges::any_of(entries, underlines))
            return false;
        // It is -1 when no entry is active, so the first step looks at entry 0.
        const qsizetype current = entries.indexOf(menu->activeAction());
        for (qsizetype step = 1; step <= entries.size(); ++step) {
            const QAction *entry = entries[(current + step) % entries.size()];
            if (entry->isVisible() && entry->isEnabled() && entry->text().startsWith(letter, Qt::CaseInsensitive)) {
                WalkTo(menu, entry);
                return true;
            }
        }
        // The menu doesn't get the key, and the sender sees that it was of no use.
        event->ignore();
        return true;
    }

private:
    // With the arrow key, which leaves a submenu closed.
    static void WalkTo(QMenu *menu, const QAction *entry)
    {
        // The count ends the walk if the arrow never reaches the entry.
        for (qsizetype steps = menu->actions().size(); steps > 0 && menu->activeAction() != entry; --steps) {
            QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
            QApplication::sendEvent(menu, &down);
        }
    }
};

}  // namespace

void GoByLetters(QMenu *menu)
{
    menu->installEventFilter(new TLetterKeys(menu));
}
