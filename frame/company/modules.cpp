/*
 * Turns the four texts of one setting, shared by all users, into a set of modules.
 */
#include "frame/company/modules.h"

#include "frame/data/appprops.h"

QSet<TModule> ModulesInUse()
{
    const TAppProps modules = GetAppProp("CFG_MODULOS", AppPropOwner::Everybody);
    const QString settings[] = {modules.prop1, modules.prop2, modules.prop3, modules.prop4};
    QSet<TModule> inUse;
    // The place in the list is the module's value in TModule, so prop1 decides on Projects and
    // prop4 on SupplierTemplates; another order there would give stored settings another meaning.
    for (int module = 0; module < int(std::size(settings)); ++module) {
        if (settings[module] != "0")
            inUse << TModule(module);
    }
    return inUse;
}
