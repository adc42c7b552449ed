#pragma once

#include "masterdata/cards/cardform.h"
#include "screens/list/grledicao.h"

// Lists whose records are made, changed and consulted in a card of their own.

// Shows a card and answers the key of the record that it saved last, 0 for none.
using TShowCardFnc = std::function<int(const TCardRequest &request, QWidget *owner)>;

// The events by which the list's buttons open the card and the list then stands on what was saved. Records that are in
// use are not deleted.
TEditEvents CardEvents(TGrlEdicao &list, const QString &keyField, const TShowCardFnc &showCard);

// Gives those who may make records a menu entry that starts a new one as a copy of the current.
void OfferCopy(TGrlEdicao &list, const QString &keyField, const TShowCardFnc &showCard);

// A field of a list, with the values that its conditions offer: a SELECT of COD and DESCR.
struct TCardColumn
{
    TEditFld field;
    QString choices = {};
};

// Who made and changed a record and when, for a table whose columns for that start with the prefix ("CLI").
QList<TCardColumn> AuditColumns(const QString &prefix);
// What the SELECT needs for them: ", ..." behind its columns, " LEFT JOIN ..." behind its tables.
QString AuditNames();
QString AuditJoins(const QString &table, const QString &prefix);

// Configures the list under the company's name and logo. The order ("A, -B": downwards after a "-") and the fields
// shown at first go by their names; without any, all are shown.
void SetUpCardList(TGrlEdicao &list, TEditCfg cfg, const QList<TCardColumn> &columns, const QString &orderBy,
                   const QStringList &shownAtFirst = {});

// An entry of the operations menu that is grey while the list has no row.
QAction *AddRowMenu(TGrlEdicao &list, const QString &caption, const std::function<void()> &onClick);
