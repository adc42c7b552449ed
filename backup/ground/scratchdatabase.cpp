/*
 * Names, clears and removes the databases that lie beside the business database under its name
 * with an ending. BesideDatabase finds the real path, which the others extend. TScratchDatabase
 * removes its file when it begins and again when it ends, and RemoveScratchDatabases catches what
 * killed runs have left, so it must not run while one of them is at work.
 */
#include "backup/ground/scratchdatabase.h"

#include "frame/data/rows.h"
#include "frame/start/connection.h"
#include "platform/database/firebirdservices.h"

#include <QFile>

TDatabaseLogin BesideDatabase(const QString &suffix)
{
    TDatabaseLogin login = TDatabase::Main().Login();
    // A server may know the database by an alias. It tells the name as its file system has it.
    if (TDatabase::Main().IsRemote())
        login.database = GetServerName() + ':'
                         + QString::fromUtf8(ReadValue("SELECT CAST(RDB$GET_CONTEXT('SYSTEM', 'DB_NAME')"
                                                       " AS VARCHAR(255) CHARACTER SET OCTETS) FROM RDB$DATABASE")
                                                 .toByteArray());
    // On a server the path was asked as plain bytes and read as UTF-8, so that no character set
    // conversion can alter a folder's name.
    login.database += suffix;
    return login;
}

TDatabaseLogin KeptDatabase(TDatabaseLogin login)
{
    // The time, to the second, gives each kept copy a name of its own.
    login.database += "_Antes" + ServerNow().toString("yyyyMMdd_HHmmss");
    return login;
}

void RemoveScratchDatabases()
{
    using namespace Scratch;
    const bool remote = TDatabase::Main().IsRemote();
    QStringList suffixes{Trial, Anonymised, Restored, Converted, Repaired};
    // On a server another workstation may be at a rescue, which the business database knows nothing of.
    if (!remote)
        suffixes << StandIn << QString(StandIn) + Restored << QString(StandIn) + Converted;
    // Asked once for all endings, since on a server each call costs a query.
    const TDatabaseLogin business = BesideDatabase({});
    for (const QString &suffix : suffixes) {
        const TDatabaseLogin left{business.database + suffix, business.user, business.password};
        // A file on a server cannot be looked up from here, so its removal is attempted in any
        // case.
        if (remote || QFile::exists(left.database))
            TFirebirdServices(left).Remove();
    }
}

TScratchDatabase::TScratchDatabase(const TDatabaseLogin &beside, const QString &suffix) : m_login(beside)
{
    m_login.database += suffix;
    // An error here leaves the constructor, so no object exists whose database still holds another
    // run's data.
    TFirebirdServices(m_login).Remove();
}

TScratchDatabase::~TScratchDatabase()
{
    try {
        // No exception may leave a destructor, or the program would end. The constructor of the
        // next run for this name tries the removal again.
        TFirebirdServices(m_login).Remove();
    } catch (const EDatabaseError &error) {
        qWarning("%s stays until the next run: %s", qPrintable(m_login.database), error.what());
    }
}
