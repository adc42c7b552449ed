/*
 * Opens a second query with the list's conditions and order, restricted to the fields in use, and
 * copies the display formats to it.
 */
#include "screens/list/listreader.h"

#include "frame/forms/readwait.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"

std::unique_ptr<TQuery> ReadListRows(const TGrlEdicao &list)
{
    QStringList names;
    for (const QList<int> *numbers : {&list.EditGridFields, &list.EditTotalsSelected, &list.EditOrderFields}) {
        for (const int number : *numbers)
            names << list.EditField(number).name;
    }
    // A field may be shown, totalled and ordered by at once, but is selected once.
    names.removeDuplicates();
    const TListSelect &select = list.QueryEdicao->GetSelect();
    auto rows = std::make_unique<TQuery>(list.QueryEdicao->Source());
    const TReadWait wait;
    rows->Open(select.Column(names.join(", ")), select.where.params);
    // The new query knows nothing of the formats set on the list's fields.
    for (const QString &name : names) {
        const TField &shown = list.QueryEdicao->FieldByName(name);
        TField &field = rows->FieldByName(name);
        field.displayFormat = shown.displayFormat;
        field.alignment = shown.alignment;
    }
    return rows;
}
