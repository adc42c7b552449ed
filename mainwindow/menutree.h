#pragma once

#include <QString>

#include <functional>
#include <span>

class QAction;
class QMenu;
class QMenuBar;
class TMainForm;

// What a menu item does. It gets its own component name, because one report dispatcher serves many items.
using TMenuCommand = std::function<void(TMainForm &form, const QString &item)>;

struct TMenuEntry
{
    enum Option {
        Hidden = 1,
        Checkable = 2,
        Unrestricted = 4,  // never withheld from a user
        SupervisorsOnly = 8
    };

    int depth;  // 0 = in the menu bar
    QString caption;
    QString name = {};          // rights, favourites, shortcuts and reports know the item by it
    TMenuCommand command = {};  // none = the report of that name
    int options = 0;
};

// The main menu, in the order in which it is read.
std::span<const TMenuEntry> MainMenuTree();
// Of the document list's context menu.
std::span<const TMenuEntry> DocMenuTree();

// Fills a menu bar or a context menu. An entry with neither a command nor a report does nothing.
void BuildMenu(QMenuBar *bar, std::span<const TMenuEntry> tree, TMainForm &form);
void BuildMenu(QMenu *menu, std::span<const TMenuEntry> tree, TMainForm &form);