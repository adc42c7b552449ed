#pragma once

#include <QSet>

// Parts of the program that a business may do without. All are in use until the setting CFG_MODULOS says otherwise.
enum class TModule { Projects, Margins, Consignments, SupplierTemplates };
QSet<TModule> ModulesInUse();
inline bool ModuleInUse(TModule module)
{
    return ModulesInUse().contains(module);
}
