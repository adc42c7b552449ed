/*
 * Shows the current user's shortcuts as buttons of one fixed width, in at most two rows. Reload
 * builds them anew from the database, with captions cut once to that width, so PlaceButtons has
 * only to move them when the bar is resized. A click goes through the shortcut's code to the main
 * window's menu item.
 */
#include "frame/shortcutbar.h"

#include "frame/mainwindow.h"
#include "frame/session.h"
#include "frame/shortcuts.h"
#include "platform/component.h"
#include "platform/database.h"

#include <QToolButton>

static constexpr int ButtonWidth = 155;
static constexpr int Gap = 3;

TShortcutBar::TShortcutBar(QWidget *parent) : QWidget(parent)
{
    setObjectName("BarPanel");
    hide();
}

void TShortcutBar::Reload()
{
    qDeleteAll(m_buttons);
    m_buttons.clear();
    // Without a connection nothing is read, and the empty bar hides below.
    if (TDatabase::Main().Connected()) {
        for (const TShortcut &shortcut : UserShortcuts(CurrentUserCode())) {
            auto *button = new QToolButton(this);
            button->setObjectName("btBarPanel" + QString::number(m_buttons.size() + 1));
            button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
            button->setIcon(shortcut.Icon());
            button->setText(fontMetrics().elidedText(shortcut.description, Qt::ElideRight, ButtonWidth - 36));
            button->setToolTip(shortcut.description);
            button->setCursor(Qt::PointingHandCursor);
            SetTag(button, shortcut.code);
            connect(button, &QToolButton::clicked, this, [code = shortcut.code] {
                TMainWindow::Current()->ClickMenuItem(ShortcutMenuItem(code));
            });
            button->show();
            m_buttons << button;
        }
    }
    PlaceButtons();
    setVisible(!m_buttons.isEmpty());
}

void TShortcutBar::PlaceButtons()
{
    if (m_buttons.isEmpty())
        return;
    const int height = m_buttons.first()->sizeHint().height();
    // A width of 800 gives 797 / 158 = 5 buttons. A bar narrower than one button still counts as
    // holding one.
    const int inFirstRow = std::max(1, (width() - Gap) / (ButtonWidth + Gap));
    for (int i = 0; i < m_buttons.size(); ++i) {
        // Whatever finds no place in the first row goes to the second, which does not wrap: with 5
        // in the first, index 7 stands in row 1, column 2.
        const int row = i < inFirstRow ? 0 : 1;
        const int column = i - row * inFirstRow;
        m_buttons[i]->setGeometry(Gap + column * (ButtonWidth + Gap), Gap + row * (height + Gap), ButtonWidth, height);
    }
    // The height follows from the number of rows, so a resize caused by it gives the same result
    // again.
    setFixedHeight(Gap + (m_buttons.size() > inFirstRow ? 2 : 1) * (height + Gap));
}

void TShortcutBar::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    PlaceButtons();
}
