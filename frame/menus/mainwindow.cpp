/*
 * Keeps the pointer by which the program finds its main window, and looks up menu items through
 * it.
 */
#include "frame/menus/mainwindow.h"

#include <QAction>
#include <QMenuBar>

static TMainWindow *currentWindow = nullptr;

TMainWindow::TMainWindow()
{
    currentWindow = this;
}

TMainWindow::~TMainWindow()
{
    // A window made later has taken the pointer over, and must keep it when the older one goes.
    if (currentWindow == this)
        currentWindow = nullptr;
}

TMainWindow *TMainWindow::Current()
{
    return currentWindow;
}

QAction *MainMenuItem(const QString &name)
{
    return currentWindow ? currentWindow->MainMenu()->findChild<QAction *>(name) : nullptr;
}

bool MenuItemEnabled(const QString &name)
{
    const QAction *item = MainMenuItem(name);
    return item && item->isEnabled();
}
