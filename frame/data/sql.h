#pragma once

#include "frame/data/rows.h"
#include "platform/database/query.h"

// Short reads for screens, and literals for the statements of lists, which are built as text. Business code uses
// rows.h.

// False instead of an exception: for work that must not stop its caller.
bool TryExecSQL(const QString &sql, const TParams &params = {});

// The first value of "SELECT field FROM table WHERE where": null when there is no row or no value, defaultValue (an
// invalid QVariant) when the read failed.
QVariant GetFldVal(const QString &table, const QString &where, const QString &field);
QVariant GetFldValDef(const QString &table, const QString &where, const QString &field, const QVariant &defaultValue);
// This raises EDatabaseError: a failed read must not pass for "none".
QVariant GetCountVal(const QString &table, const QString &field, const QString &where);

// Literals for statements that are built as text; a missing value gives "Null". What is no number or date raises.
QString SQLStr(const QVariant &value);
QString SQLNum(const TSqlValue &value, int decimals);
QString SQLFloat(const TSqlValue &value);
QString SQLDate(const QVariant &value, bool quoted = true);
QString SQLDateTime(const QVariant &value, bool quoted = true);

// Characters that a grid column needs for a field; 0 for what no column shows.
int GetFieldWidth(const TField &field);
