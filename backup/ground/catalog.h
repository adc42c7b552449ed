#pragma once

#include "frame/data/appprops.h"
#include "frame/data/rows.h"

#include <QMap>
#include <QSet>

// What a database says of its own structure.

std::vector<TRow> ReadRowsOf(TDatabase &database, const QString &sql, const TParams &params = {});
// The first column of each row.
QStringList ReadNames(TDatabase &database, const QString &sql, const TParams &params = {});
QSet<int> ReadKeys(TDatabase &database, const QString &sql, const TParams &params = {});

// Without the views.
QStringList TableNames(TDatabase &database);
QStringList GeneratorNames(TDatabase &database);

struct TTableColumn
{
    QString name;
    int length = 0;  // of a text; 0 for all others
    bool required = false;
    QString defaultValue = {};  // as SQL
};
// Those that can be written, in the table's order. None when there is no such table.
std::vector<TTableColumn> TableColumns(TDatabase &database, const QString &table);
bool HasColumn(TDatabase &database, const QString &table, const QString &column);

// One text for each column, working index and generator, which differs when they differ.
QSet<QString> StructureOf(TDatabase &database);
// By name, whatever the engine runs by itself: triggers, routines, views, computed and default values, checks. As it is
// run, since the text that is kept beside it can say anything.
QMap<QString, QByteArray> CodeOf(TDatabase &database);

int DataVersion(TDatabase &database);

// What is read, or that where the data are damaged.
template <class TRead>
auto UnlessDamaged(TRead read, std::invoke_result_t<TRead> otherwise)
{
    try {
        return read();
    } catch (const EDatabaseError &error) {
        if (error.GetKind() != EDatabaseError::Damaged)
            throw;
        return otherwise;
    }
}

// Its settings for everybody. Failures raise EDatabaseError.
TAppProps ReadSetting(TDatabase &database, const QString &name);
void WriteSetting(TDatabase &database, const QString &name, const TAppProps &value);
