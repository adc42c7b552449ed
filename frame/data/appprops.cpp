/*
 * Reads and writes settings in two tables: APP_PROPS holds four texts for each, APP_PROPS_HUGE a
 * single long one. Every access finds its row by the owner and name that Key supplies, and both
 * setters share Store. Should a setting have several rows, readers and Store alike take the one
 * with the lowest ID, so what was stored is what is read back.
 */
#include "frame/data/appprops.h"

#include "frame/data/sql.h"
#include "frame/start/session.h"

static QVariantMap Key(const QString &name, int owner)
{
    // CurrentUser (-1) is replaced by the code of the current user; Everybody (0) and
    // WorkstationJobs (-2) go into the column as they are.
    return {{"OWNER", owner == AppPropOwner::CurrentUser ? CurrentUserCode() : owner}, {"NAME", name}};
}

// Changes the setting's first row, or makes it.
static bool Store(const QString &table, QVariantMap values, const QString &name, int owner)
{
    // Taken before the key joins the values, so that OWNER and NAME do not turn up among the
    // columns to be set.
    const QStringList columns = values.keys();
    values.insert(Key(name, owner));
    QStringList changes;
    for (const QString &column : columns)
        changes << column + " = :" + column;
    try {
        TTransaction transaction;
        const qint64 changed =
            ExecSQLCounted("UPDATE " + table + " SET " + changes.join(", ")
                               + " WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME = :NAME ORDER BY ID ROWS 1",
                           values);
        // No row was there to change. For the column PROP the text becomes "(CODIGO_UTILIZADOR,
        // PROPNAME, PROP) VALUES (:OWNER, :NAME, :PROP)".
        if (changed == 0)
            ExecSQL("INSERT INTO " + table + " (CODIGO_UTILIZADOR, PROPNAME, " + columns.join(", ")
                        + ") VALUES (:OWNER, :NAME, :" + columns.join(", :") + ")",
                    values);
        transaction.Commit();
        return true;
    } catch (const EDatabaseError &error) {
        // A database error ends here as a warning and the answer false; other exceptions pass on
        // to the caller.
        qWarning("The setting %s was not stored: %s (%s)", qPrintable(name), error.what(), qPrintable(error.Detail()));
        return false;
    }
}

TAppProps GetAppProp(const QString &name, int owner)
{
    const auto row = TDatabase::Main().Row(
        "SELECT PROP1, PROP2, PROP3, PROP4 FROM APP_PROPS"
        " WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME = :NAME ORDER BY ID ROWS 1",
        Key(name, owner));
    if (!row)
        return {};
    return {row->at(0).toString(), row->at(1).toString(), row->at(2).toString(), row->at(3).toString()};
}

bool SetAppProp(const QString &name, const TAppProps &props, int owner)
{
    return Store("APP_PROPS",
                 {{"PROP1", props.prop1}, {"PROP2", props.prop2}, {"PROP3", props.prop3}, {"PROP4", props.prop4}}, name,
                 owner);
}

QString GetAppPropHuge(const QString &name, int owner)
{
    const auto row = TDatabase::Main().Row(
        "SELECT PROP FROM APP_PROPS_HUGE"
        " WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME = :NAME ORDER BY ID ROWS 1",
        Key(name, owner));
    return row ? row->first().toString() : QString();
}

bool SetAppPropHuge(const QString &name, const QString &value, int owner)
{
    return Store("APP_PROPS_HUGE", {{"PROP", value}}, name, owner);
}
