/*
 * Creates a database and fills it by running the schema scripts from the program's resources in
 * the order of their names; an exception on the way drops it and goes on to the caller.
 */
#include "platform/createdatabase.h"

#include "platform/sqlscript.h"

#include <QDir>
#include <QFile>

void CreateDatabase(const TDatabaseLogin &login)
{
    Q_INIT_RESOURCE(schema);
    TDatabase database;
    database.Create(login);
    try {
        // Off while the scripts run, and on again only after the last one.
        TDatabase::SetForcedWrites(login, false);
        const QDir schema(":/schema");
        for (const QString &name : schema.entryList({"*.sql"}, QDir::Files, QDir::Name)) {
            QFile file(schema.filePath(name));
            if (!file.open(QIODevice::ReadOnly))
                qFatal("The resource %s cannot be read.", qPrintable(name));
            RunSqlScript(database, QString::fromUtf8(file.readAll()));
        }
        TDatabase::SetForcedWrites(login, true);
    } catch (...) {
        database.Drop();
        throw;
    }
}
