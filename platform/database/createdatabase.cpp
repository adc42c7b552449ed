/*
 * Makes a new database from the schema scripts and refuses a name that is taken. It works under a
 * provisional name and moves the finished file to its own name last, so an interrupted run leaves
 * nothing under the final one. Only an alias on a server is created directly.
 */
#include "platform/database/createdatabase.h"

#include "platform/database/firebirdservices.h"
#include "platform/database/sqlscript.h"

#include <QDir>
#include <QFile>

QStringList SchemaScripts()
{
    Q_INIT_RESOURCE(schema);
    QStringList scripts;
    const QDir schema(":/schema");
    for (const QString &name : schema.entryList({"*.sql"}, QDir::Files, QDir::Name)) {
        QFile file(schema.filePath(name));
        if (!file.open(QIODevice::ReadOnly))
            qFatal("The resource %s cannot be read.", qPrintable(name));
        scripts << QString::fromUtf8(file.readAll());
    }
    return scripts;
}

static void CreateWhole(const TDatabaseLogin &login)
{
    TDatabase database;
    database.Create(login);
    try {
        TDatabase::SetForcedWrites(login, false);
        for (const QString &script : SchemaScripts())
            RunSqlScript(database, script);
        TDatabase::SetForcedWrites(login, true);
    } catch (...) {
        database.Drop();
        throw;
    }
}

static bool Exists(const TDatabaseLogin &login)
{
    using E = EDatabaseError;
    if (!TDatabase::IsRemotePath(login.database))
        return QFile::exists(login.database);
    // On a server a connection has to tell. An error other than NotFound means that something is
    // there, but a lost connection or a refused login settles nothing and goes to the caller.
    try {
        TDatabase().Connect(login);
        return true;
    } catch (const E &error) {
        if (error.GetKind() == E::ConnectionLost || error.GetKind() == E::Login)
            throw;
        return error.GetKind() != E::NotFound;
    }
}

void CreateDatabase(const TDatabaseLogin &login)
{
    if (Exists(login))
        throw EDatabaseError(EDatabaseError::InUse, "O ficheiro já existe:\r" + login.database);
    // Nothing can stand beside an alias.
    if (TDatabase::IsRemotePath(login.database)
        && !login.database.section(':', 1).contains(QRegularExpression(R"([/\\])"))) {
        // "server:shop" has no slash after the colon and is made directly; "server:/data/shop.fdb"
        // goes the way below.
        CreateWhole(login);
        return;
    }
    // A start that a power cut has stopped leaves nothing that the next one takes for a database.
    const TDatabaseLogin unfinished{login.database + ".novo", login.user, login.password};
    const TFirebirdServices file(unfinished);
    // Clears what an earlier run may have left under the provisional name.
    file.Remove();
    CreateWhole(unfinished);
    file.MoveTo(login);
}
