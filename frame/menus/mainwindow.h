#pragma once

#include <QString>

class QAction;
class QMenuBar;
class QPixmap;
class QWidget;

// What screens ask of the program's main window. Values of the company and document numbers need no window: they are
// in frame/company/company.h and frame/company/numbering.h.
class TMainWindow
{
public:
    TMainWindow();
    virtual ~TMainWindow();

    // Null in tests and unattended runs.
    static TMainWindow *Current();

    virtual QWidget *Window() = 0;
    virtual QMenuBar *MainMenu() = 0;
    // Opens the screen behind a main-menu item by the item's component name; false when there is none or the user
    // has no right to it.
    virtual bool ClickMenuItem(const QString &name) = 0;
    // What the document list shows and has selected.
    struct TSelection
    {
        int docType = 0;               // 0 while the overview stands
        bool keptWithClients = false;  // in DOC_CAB_CLI, as supplier orders are too; else in DOC_CAB_FORN
        int docCode = 0;               // 0 = none
        int party = 0;                 // its client or supplier
    };
    virtual TSelection Selection() const = 0;
    // Reads the document list again after a screen changed documents.
    virtual void RefreshDocs() = 0;
    // Lays out the shortcut bar of the current user again.
    virtual void Carrega_Botao() = 0;
    // Ends the program in order.
    virtual void CloseProgram() = 0;
};

// The main-menu item of that component name; null when there is no main window or no such item.
QAction *MainMenuItem(const QString &name);
bool MenuItemEnabled(const QString &name);
