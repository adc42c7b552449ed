#include "printing/templates.h"

static TTemplateEngine &Engine()
{
    static TTemplateEngine engine;
    return engine;
}

void AnnounceTemplates(const TTemplateEngine &engine)
{
    Engine() = engine;
}

bool HasTemplates()
{
    return Engine().design && Engine().print;
}

void AddTemplateField(TTemplateFields &fields, const QString &caption, const QString &kind, int fieldId, int size)
{
    fields << TTemplateField{caption, kind.toUpper(), fieldId, size};
}

void ExecCfgDoc(const TTemplateDesign &design)
{
    if (Engine().design)
        Engine().design(design);
}

int PrintTemplateOpt(const TTemplatePrint &print)
{
    return Engine().print ? Engine().print(print) : 0;
}
