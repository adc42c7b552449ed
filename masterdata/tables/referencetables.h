#pragma once

#include "screens/list/grledicao.h"

// The company's small tables: what clients, suppliers, articles and documents are classified by. Each is a list window
// described by data.

struct TReferenceColumn
{
    TEditFld field;
    TEditFldEvents events = {};
    bool shownAtFirst = true;
};

struct TReferenceTable
{
    QString table;
    QString prefix;    // of the columns that tell who made and changed a record, and whether it is in use
    QString menuItem;  // the right to it
    QString title;
    QString key;
    QString orderBy;  // "A" or "A, B", in the order of the columns
    QList<TReferenceColumn> columns;
    QString companyColumn = "ID_EMPRESA";
    QString activeCaption = "Ativa";  // empty = records have no such mark
    QString joinedColumns = {};       // ", X.Y AS Z"
    QString joins = {};
};

void ShowReferenceTable(const QString &table);
// Lets the user choose a record. Answers its key, 0 for none.
int PickReference(const QString &table);

// The names in a table of the company as COD and DESCR, for the conditions on a column that shows such names.
QString NamesOf(const QString &table, const QString &name, const QString &condition,
                const QString &companyColumn = "ID_EMPRESA");

// Makes the list ready to be shown. The condition narrows its rows (" AND ...").
void SetUpCompanyList(TGrlEdicao &list, const TReferenceTable &description, Cfg::Flags flags = {},
                      const QString &condition = {});
