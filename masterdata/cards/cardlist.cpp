/*
 * Connects a record list with the card that edits its records, and configures such a list from
 * columns given by name. The events call showCard with a request that carries mode and key, and
 * its answer, the saved key or 0, decides whether the list has something new to show. The audit
 * helpers belong together: AuditColumns names fields that the SELECT has to supply through
 * AuditNames and AuditJoins.
 */
#include "masterdata/cards/cardlist.h"

#include "frame/company/company.h"
#include "masterdata/tables/listrecords.h"
#include "screens/list/listrows.h"

static bool MakeRecord(TGrlEdicao &list, const QString &keyField, const TShowCardFnc &showCard, int copyOf)
{
    const int saved = showCard({.mode = TCardMode::New, .key = copyOf}, &list);
    if (saved != 0) {
        // The list is read again first, because the new row has to be among its rows before
        // GoToKey can find it.
        list.btRelerClick();
        list.QueryEdicao->GoToKey(keyField, saved);
    }
    return saved != 0;
}

QAction *AddRowMenu(TGrlEdicao &list, const QString &caption, const std::function<void()> &onClick)
{
    QAction *entry = list.SetEditMenu(caption, onClick);
    // The state is set each time the menu is about to open, as rows may come and go in between.
    // With entry as the context, the connection ends when the entry is destroyed.
    QObject::connect(list.btOper->menu(), &QMenu::aboutToShow, entry,
                     [&list, entry] { entry->setEnabled(!list.QueryEdicao->IsEmpty()); });
    return entry;
}

void OfferCopy(TGrlEdicao &list, const QString &keyField, const TShowCardFnc &showCard)
{
    // The button is asked once, so the list must be configured before this call. isHidden is used
    // because isVisible would also be false while the window is not yet shown.
    if (list.btNovo->isHidden())
        return;
    AddRowMenu(list, "D&uplicar Registo", [&list, keyField, showCard] {
        MakeRecord(list, keyField, showCard, list.QueryEdicao->Value(keyField).toInt());
    })->setObjectName("Oper_Duplicar");
}

TEditEvents CardEvents(TGrlEdicao &list, const QString &keyField, const TShowCardFnc &showCard)
{
    // Reads the key at the time of the click. The list is held by reference and so must outlive
    // the events.
    const auto current = [&list, keyField] { return list.QueryEdicao->Value(keyField).toInt(); };
    TEditEvents events{.onDelete = CheckListRecordInUse};
    events.onNew = [keyField, showCard](TGrlEdicao &owner, const QString &) {
        return MakeRecord(owner, keyField, showCard, 0);
    };
    events.onEdit = [current, showCard](TGrlEdicao &owner, const QString &) {
        return showCard({.mode = TCardMode::Edit, .key = current()}, &owner) != 0;
    };
    events.onCard = [&list, keyField, current, showCard] {
        // No mode is given, so the default, Consult, applies. Passing the list's own rows lets the
        // card walk them, and the list's current row moves along.
        if (!list.QueryEdicao->IsEmpty())
            showCard({.key = current(), .rows = list.QueryEdicao, .keyField = keyField}, &list);
    };
    return events;
}

QList<TCardColumn> AuditColumns(const QString &prefix)
{
    const Fld::Flags told = Fld::OnlyInGrid;
    return {
        {{prefix + "_NEW_USER_ID", "NEW_USER", Fld::Hidden}}, {{"USER_NEW_NOME", "Criado por", told, 15}},
        {{prefix + "_NEW_DATE", "Criado em", told, 14}},      {{prefix + "_EDIT_USER_ID", "EDIT_USER", Fld::Hidden}},
        {{"USER_EDIT_NOME", "Editado por", told, 15}},        {{prefix + "_EDIT_DATE", "Editado em", told, 14}}};
}

QString AuditNames()
{
    return ", USER_NEW.NOME AS USER_NEW_NOME, USER_EDIT.NOME AS USER_EDIT_NOME";
}

QString AuditJoins(const QString &table, const QString &prefix)
{
    // USERS is joined twice under two aliases, for the maker and the last editor. Left joins keep
    // records that nobody has edited. For "L" and "ARTC" the first condition ends in
    // L.ARTC_NEW_USER_ID.
    return QString(
               " LEFT JOIN USERS USER_NEW ON USER_NEW.CODIGO_UTILIZADOR = %1.%2_NEW_USER_ID"
               " LEFT JOIN USERS USER_EDIT ON USER_EDIT.CODIGO_UTILIZADOR = %1.%2_EDIT_USER_ID")
        .arg(table, prefix);
}

void SetUpCardList(TGrlEdicao &list, TEditCfg cfg, const QList<TCardColumn> &columns, const QString &orderBy,
                   const QStringList &shownAtFirst)
{
    QStringList names;
    for (const TCardColumn &column : columns)
        names << column.field.fieldName;
    // Counts from 1, so that a minus sign can mark a descending order, which 0 could not carry.
    // With columns A, B, C the order "A, -C" becomes 1, -3. Names must match a column exactly, and
    // terms are separated by a comma and one space.
    const auto number = [&names](const QString &name) { return int(names.indexOf(name)) + 1; };
    for (const QString &term : orderBy.split(", "))
        cfg.orderFields << (term.startsWith('-') ? -number(term.mid(1)) : number(term));
    for (const QString &name : shownAtFirst)
        cfg.layoutColumns << number(name);
    cfg.logo = QPixmap::fromImage(Company().logo);
    cfg.headerText = Company().name;
    list.SetEditCfg(cfg);
    for (const TCardColumn &column : columns) {
        list.SetEditFld(column.field);
        // This call names no field, so it has to follow the SetEditFld of its own column directly.
        if (!column.choices.isEmpty())
            list.SetEditFldEvents({.lookup = column.choices, .keyField = "COD", .displayField = "DESCR"});
    }
}
