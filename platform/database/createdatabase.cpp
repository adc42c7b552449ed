#include "platform/database/createdatabase.h"

#include "platform/database/sqlscript.h"
#include "platform/files/moveover.h"
#include "platform/files/outputfile.h"

#include <QDir>
#include <QFile>

static void CreateWhole(const TDatabaseLogin &login)
{
    Q_INIT_RESOURCE(schema);
    TDatabase database;
    database.Create(login);
    try {
        // Of what a server has not written through, nobody knows when it reaches the disk.
        if (!TDatabase::IsRemotePath(login.database))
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

void CreateDatabase(const TDatabaseLogin &login)
{
    if (TDatabase::IsRemotePath(login.database)) {
        CreateWhole(login);
        return;
    }
    if (QFile::exists(login.database))
        throw EDatabaseError(EDatabaseError::InUse, "O ficheiro já existe:\r" + login.database);
    // A start that a power cut has stopped leaves nothing that the next one takes for a database.
    TDatabaseLogin unfinished = login;
    unfinished.database += ".novo";
    QFile::remove(unfinished.database);
    CreateWhole(unfinished);
    if (!MoveOver(unfinished.database, login.database))
        throw EDatabaseError(EDatabaseError::NoPermission, SaveFailure(login.database, errno));
}
