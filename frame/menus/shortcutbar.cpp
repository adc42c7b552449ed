/*
 * Shows the current user's shortcuts as buttons that share the width of the bar. Reload replaces
 * all buttons with what the database holds, and PlaceButtons sets their places, widths and
 * captions, again after each resize. A click finds the menu item by the shortcut's code and passes
 * it to the main window.
 */
#include "frame/menus/shortcutbar.h"

#include "frame/menus/mainwindow.h"
#include "frame/menus/shortcuts.h"
#include "frame/start/session.h"
#include "platform/database/database.h"
#include "platform/forms/component.h"

#include <QToolButton>

static constexpr int ButtonWidth = 155;
static constexpr int WidestButton = 260;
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
    if (TDatabase::Main().Connected()) {
        for (const TShortcut &shortcut : UserShortcuts(CurrentUserCode())) {
            auto *button = new QToolButton(this);
            button->setObjectName("btBarPanel" + QString::number(m_buttons.size() + 1));
            button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
            button->setIcon(shortcut.Icon());
            button->setToolTip(shortcut.description);
            button->setCursor(Qt::PointingHandCursor);
            SetTag(button, shortcut.code);
            connect(button, &QToolButton::clicked, this,
                    [code = shortcut.code] { TMainWindow::Current()->ClickMenuItem(ShortcutMenuItem(code)); });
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
    const int count = int(m_buttons.size());
    // Ten buttons need 3 + 10 * 158 = 1583 pixels to stand in one row; below that they take two.
    const int rows = Gap + count * (ButtonWidth + Gap) <= width() ? 1 : 2;
    // Rounded up, so that seven buttons in two rows make (7 + 2 - 1) / 2 = 4 columns, filled with
    // four and three.
    const int columns = (count + rows - 1) / rows;
    // Captions are shown as far as there is room.
    const int buttonWidth = std::min(WidestButton, (width() - Gap) / columns - Gap);
    const int height = m_buttons.first()->sizeHint().height();
    for (int i = 0; i < count; ++i) {
        QAbstractButton *button = m_buttons[i];
        button->setGeometry(Gap + i % columns * (buttonWidth + Gap), Gap + i / columns * (height + Gap), buttonWidth,
                            height);
        // Cut from the tooltip, which holds the whole description, so a caption grows again when
        // the bar gets wider.
        button->setText(button->fontMetrics().elidedText(button->toolTip(), Qt::ElideRight, buttonWidth - 36));
    }
    // May bring another resizeEvent, but the height follows from the width and the buttons alone,
    // so the second pass changes nothing.
    setFixedHeight(Gap + rows * (height + Gap));
}

void TShortcutBar::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    PlaceButtons();
}
