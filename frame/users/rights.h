#pragma once

#include <QSet>
#include <QString>

// What a user may do. The database holds what is withheld (USERSMENU: items of the main menu by component name,
// USERSOUTROS: rights by number); a user without rows may do everything. Rows that cannot be read raise EDatabaseError:
// a broken connection neither grants a right nor takes one away.

// Rights on every list window, as positions of GetBrowseRights. USERSOUTROS holds them as negative numbers.
namespace BrowseRight {
enum { New = 1, Edit, Delete, ConfigureView, Export, PrintMaps, DesignMaps, Count = DesignMaps };
}

// How the Tag of a main-menu item restricts it; any other value follows the user's rows.
namespace MenuTag {
constexpr int Free = 1;  // with its sub-items: for everybody, never listed
constexpr int SupervisorsOnly = 2;
constexpr int Off = -1;
}  // namespace MenuTag

// Enables and disables the items of the main menu for the current user.
void ApplyMenuRights();
// A '1' or '0' for each BrowseRight.
QString GetBrowseRights();
// The rights of LISTA_USERSOUTROS that the current user lacks.
QSet<int> WithheldRights();
inline bool HasOtherRight(int id)
{
    return !WithheldRights().contains(id);
}
bool IsSupervisor(int userCode);
