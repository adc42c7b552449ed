#include "printing/templates.h"

static std::function<void(const TTemplateDesign &design)> announced;

void AnnounceTemplates(const std::function<void(const TTemplateDesign &design)> &designer)
{
    announced = designer;
}

bool HasTemplates()
{
    return bool(announced);
}

void AddTemplateField(TTemplateFields &fields, const QString &caption, const QString &kind, int fieldId, int size)
{
    fields << TTemplateField{caption, kind.toUpper(), fieldId, size};
}

void ExecCfgDoc(const TTemplateDesign &design)
{
    if (announced)
        announced(design);
}
