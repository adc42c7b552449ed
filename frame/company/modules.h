#pragma once

// Parts of the program that a business may do without. All are in use until the setting CFG_MODULOS says otherwise.
enum class TModule { Projects, Margins, Consignments, SupplierTemplates };
bool ModuleInUse(TModule module);
