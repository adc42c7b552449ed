/*
 * Switches a window between its usual height and that of the screen with one button, whose picture
 * and hint follow the state. The state lives in the click handler alone: a usualHeight of 0 means
 * not expanded.
 */
#include "frame/forms/expandbutton.h"

#include "frame/forms/glyphs.h"

#include <QAbstractButton>
#include <QScreen>

static void ShowExpanded(QAbstractButton *button, bool expanded)
{
    LoadResGlyph(button, expanded ? "up" : "down");
    button->setToolTip(expanded ? "Comprimir lista" : "Expandir lista");
}

void SetUpExpandButton(QAbstractButton *button)
{
    ShowExpanded(button, false);
    QObject::connect(button, &QAbstractButton::clicked, button, [button, usualHeight = 0]() mutable {
        QWidget *window = button->window();
        const QRect room = window->screen()->availableGeometry();
        const int frame = window->frameGeometry().height() - window->height();
        const bool expand = usualHeight == 0;
        const int height = expand ? room.height() - frame : usualHeight;
        usualHeight = expand ? window->height() : 0;
        window->resize(window->width(), height);
        // With 1040 of room and a frame of 40, expanding gives a height of 1000 at the top; going
        // back to 600 leaves 400 free and puts the window 200 below it.
        window->move(window->x(), room.top() + (room.height() - height - frame) / 2);
        ShowExpanded(button, expand);
    });
}
