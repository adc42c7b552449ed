/*
 * Opens the lists that belong to one client or supplier and logs exports of personal data.
 * SetUpPartyDetails turns a description of a table into a query limited to one owner, a set of
 * columns, and defaults that tie new rows to that owner. ShowContacts describes its table this way
 * and then runs the list through ShowPersonalData, while annexes go to their own list.
 */
#include "masterdata/parties/partydetails.h"

#include "frame/start/session.h"
#include "masterdata/tables/annexes.h"
#include "masterdata/tables/listrecords.h"
#include "printing/preview/grlimpres.h"

#include <QScopeGuard>

// Whether anything was exported is asked once, after the list has closed. The entry stands for
// many people, so it carries the name "<Vários>" and no code of its own.
int ShowPersonalData(TGrlEdicao &list, const TPartyKind &kind)
{
    const int result = list.ShowModal();
    if (list.WasExported()) {
        TParty many;
        many.name = "<Vários>";
        LogCardAccess(kind, many, TPartyAccess::ListExported);
    }
    return result;
}

// Expects a field that the list already has, so it can be called only after the list's columns are
// set up.
void SetFieldDefault(TGrlEdicao &list, const QString &field, int value)
{
    std::ranges::find(list.EditFields, field, &TEditField::name)->defaultValue = value;
}

void SetUpPartyDetails(TGrlEdicao &list, const TPartyKind &kind, int code, const QString &description,
                       const TPartyDetails &details, Cfg::Flags flags)
{
    const QString &table = details.table;
    // The extra columns and joins are glued on as they are, so joinedColumns has to begin with a
    // comma and joins with a space. For code 7 the condition ends in "= 7".
    const QString sql = "SELECT " + table + ".*" + details.joinedColumns + AuditNames() + " FROM " + table
                        + details.joins + AuditJoins(table, details.prefix) + " WHERE " + table + "." + kind.key + " = "
                        + QString::number(code);
    // Just NotInGrid keeps a column out. At least one must remain, because the first is also
    // passed on by itself below.
    QStringList shown;
    for (const TCardColumn &column : details.columns)
        if (!(column.field.flags & Fld::NotInGrid))
            shown << column.field.fieldName;
    // The owner's column is hidden but can't be left out: SetFieldDefault looks it up below, to
    // give new rows the code that makes them appear in this query.
    const TCardColumn owner{{.fieldName = kind.key, .flags = details.ownerFlags | Fld::Hidden}};
    SetUpCardList(list,
                  {.table = table,
                   .sql = sql,
                   .title = details.title,
                   .subTitle = kind.noun + ": " + description,
                   .flags = flags | Cfg::KeepOpen},
                  QList{owner} + details.columns + AuditColumns(details.prefix), shown.first(), shown);
    SetFieldDefault(list, kind.key, code);
    SetFieldDefault(list, details.prefix + "_NEW_USER_ID", CurrentUserCode());
    list.SetEditEvents({.onDelete = CheckListRecordInUse, .onValidate = ValidateListRecord});
}

void ShowContacts(const TPartyKind &kind, int code, const QString &description, bool readOnly, QWidget *owner)
{
    const QString &prefix = kind.contactsPrefix;
    // Layouts are kept by the title, so the two lists must not have the same.
    const QString title = &kind == &ClientKind() ? "Contactos" : "Contactos ";
    const TPartyDetails contacts{.table = kind.contactsTable,
                                 .prefix = prefix,
                                 .title = title,
                                 .columns = {{{prefix + "_NOME", "Nome", Fld::Stretch, 25}},
                                             {{prefix + "_CARGO", "Cargo", {}, 15}},
                                             {{prefix + "_TELEFONE", "Telefone"}},
                                             {{prefix + "_TELEMOV", "Telemóvel"}},
                                             {{prefix + "_FAX", "Fax"}},
                                             {{prefix + "_EMAIL", "e-mail", {}, 25}},
                                             {{prefix + "_ID", {}, Fld::Hidden | Fld::ReadOnly | Fld::Key}}}};
    // Declared before the list, so it stays in force until the list is gone.
    const TLandscapeLists landscape;
    TGrlEdicao list(owner);
    // Without the right to edit, the list is opened for viewing only; SetUpPartyDetails adds
    // KeepOpen in both cases.
    SetUpPartyDetails(list, kind, code, description, contacts, readOnly ? Cfg::ViewOnly : Cfg::Flags());
    ShowPersonalData(list, kind);
}

void ShowPartyAnnexes(const TPartyKind &kind, int code, const QString &description, bool readOnly)
{
    ShowAnnexes("Tab" + kind.table, code, kind.noun + ": " + description, readOnly);
}
