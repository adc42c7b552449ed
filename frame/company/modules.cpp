#include "frame/company/modules.h"

#include "frame/data/appprops.h"

bool ModuleInUse(TModule module)
{
    const TAppProps modules = GetAppProp("CFG_MODULOS", AppPropOwner::Everybody);
    const QString settings[] = {modules.prop1, modules.prop2, modules.prop3, modules.prop4};
    return settings[int(module)] != "0";
}
