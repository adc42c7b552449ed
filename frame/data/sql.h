#pragma once

#include "platform/database/query.h"

// The program's way to its database. Rows answered by OpenSQL stay readable until the next OpenSQL or CloseSQL: read,
// close, then work. A failed statement raises EDatabaseError, except where a function says otherwise.

TQuery *OpenSQL(const QString &sql, const QVariantMap &params = {});
void CloseSQL();
// Answers the number of rows changed.
qint64 ExecSQL(const QString &sql, const QVariantMap &params = {});
// False instead of an exception: for work that must not stop its caller.
bool TryExecSQL(const QString &sql, const QVariantMap &params = {});

// The first value of "SELECT field FROM table WHERE where": null when there is no row or no value, defaultValue (an
// invalid QVariant) when the read failed.
QVariant GetFldVal(const QString &table, const QString &where, const QString &field);
QVariant GetFldValDef(const QString &table, const QString &where, const QString &field, const QVariant &defaultValue);
QVariant GetMaxVal(const QString &table, const QString &field, const QString &where);
QVariant GetSumVal(const QString &table, const QString &field, const QString &where);
QVariant GetCountVal(const QString &table, const QString &field, const QString &where);

// Literals for statements that are built as text; a missing value gives "Null".
QString SQLStr(const QVariant &value);
QString SQLNum(const QVariant &value, int decimals);
QString SQLFloat(const QVariant &value);
QString SQLDate(const QVariant &value, bool quoted = true);
QString SQLDateTime(const QVariant &value, bool quoted = true);

bool TableExists(const QString &name);
// Characters that a grid column needs for a field; 0 for what no column shows.
int GetFieldWidth(const TField &field);
