#pragma once

#include "mainwindow/docbar.h"
#include "screens/list/grlconsulta.h"

#include <QDate>

// What the document list shows: one kind of document, narrowed by what the user chose.
struct TDocListFilter
{
    const TDocKind *kind = nullptr;
    int company = 0;
    int state = 0;  // ESTADOS.CODIGO_ESTADO; 0 = every state
    QDate from = {};
    QDate to = {};
    QString text = {};  // part of a name, tax number, reference or document number
    TCondition condition = {};
};

struct TDocSelect
{
    QString sql;
    QVariantMap params;
};

// The columns for which the user may state conditions.
QList<TConditionField> DocConditionFields(const TDocKind &kind);

// The rows of the list, newest first.
TDocSelect DocListStatement(const TDocListFilter &filter);
// How many documents the list holds, and the sum of those that were not cancelled.
TDocSelect DocTotalsStatement(const TDocListFilter &filter);
// The date of its oldest document.
TDocSelect OldestDocStatement(const TDocListFilter &filter);
