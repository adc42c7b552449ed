/*
 * Appends a field to a list, its kind in upper case.
 */
#include "printing/templates.h"

void AddTemplateField(TTemplateFields &fields, const QString &caption, const QString &kind, int fieldId, int size)
{
    fields << TTemplateField{caption, kind.toUpper(), fieldId, size};
}
