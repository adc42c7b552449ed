// The database as a file. A server has no call to copy, rename or delete one, but it writes a shadow wherever it is
// told to, and overwrites anything with a new database.

#include "platform/database/firebirdservices.h"

#include "platform/database/damage.h"
#include "platform/database/firebirdclient.h"
#include "platform/files/moveover.h"
#include "platform/files/outputfile.h"

#include <QFile>

static const QString CopyShadow = "77";
// While a database is being replaced on a server, its old data lie beside it and bear this mark. They are the valid
// ones for as long as they do.
static const QString FormerSuffix = "_Ant";
static const QString FormerMark = "valid until replaced";

static bool IsRemote(const TDatabaseLogin &login)
{
    return TDatabase::IsRemotePath(login.database);
}

static TDatabaseLogin Former(const TDatabaseLogin &login)
{
    return {login.database + FormerSuffix, login.user, login.password};
}

static bool HasOthers(TDatabase &database)
{
    return database.Row("SELECT COUNT(*) FROM MON$ATTACHMENTS WHERE MON$SYSTEM_FLAG = 0")->first().toInt() > 1;
}

[[noreturn]] static void RefuseInUse()
{
    throw EDatabaseError(EDatabaseError::InUse, "A base de dados está a ser usada.");
}

// A copy that was broken off leaves its shadow, which would go on writing to that file and be deleted with the
// database.
static void ReleaseShadow(TDatabase &database)
{
    if (database.Row("SELECT 1 FROM RDB$FILES WHERE RDB$SHADOW_NUMBER = " + CopyShadow))
        database.Execute("DROP SHADOW " + CopyShadow + " PRESERVE FILE");
}

static void Overwrite(const TDatabaseLogin &login)
{
    TParamBlock block(Firebird::IXpbBuilder::DPB);
    AddLogin(block, login);
    block.Add(isc_dpb_overwrite, 1);
    TStatus status;
    Firebird::IAttachment *attachment = FirebirdMaster()->getDispatcher()->createDatabase(
        &status, login.database.toUtf8().constData(), block.Length(), block.Data());
    status.Check();
    attachment->dropDatabase(&status);
    if (status.Failed())
        attachment->release();
    status.Check();
}

void TFirebirdServices::Remove() const
{
    // Some damage ends whoever opens a file of this computer.
    if (!IsRemote(m_login)) {
        if (QFile::exists(m_login.database))
            RequireFreeFile(m_login.database);
        QFile::remove(m_login.database);
        return;
    }
    try {
        TDatabase database;
        database.Connect(m_login);
        if (HasOthers(database))
            RefuseInUse();
        ReleaseShadow(database);
        if (!database.Drop())
            RefuseInUse();
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::NotFound)
            return;
        if (!IsOfTheData(error) && !IsUnfinished(error))
            throw;
        Overwrite(m_login);
    }
}

// The server holds the new file until the last connection to the source has ended.
static void WriteShadow(const TDatabaseLogin &from, const TDatabaseLogin &target)
{
    TDatabase source;
    source.Connect(from);
    ReleaseShadow(source);
    // The server makes no new shadow while the connection lasts that released the old one.
    source.Connect(from);
    // What somebody wrote after the copy would be lost when that takes the database's place.
    source.SetSessionValue(ExclusiveSession, "1");
    TFirebirdServices(target).Remove();
    source.Execute("CREATE SHADOW " + CopyShadow + " '" + target.database.section(':', 1).replace('\'', "''") + "'");
    // The engine gives up a shadow that it cannot write, and says nothing.
    if (!source.Row("SELECT 1 FROM RDB$FILES WHERE RDB$SHADOW_NUMBER = " + CopyShadow))
        throw EDatabaseError(EDatabaseError::DiskFull, "Não há espaço livre no disco da base de dados.");
    ReleaseShadow(source);
}

void TFirebirdServices::CopyTo(const TDatabaseLogin &target) const
{
    if (IsRemote(m_login)) {
        WriteShadow(m_login, target);
        TFirebirdServices(target).ActivateCopy();
        return;
    }
    TFirebirdServices(target).Remove();
    // It may be the only one left of what is replaced next.
    if (!QFile::copy(m_login.database, target.database) || !ReachDisk(target.database))
        throw EDatabaseError(EDatabaseError::DiskFull, SaveFailure(target.database, errno));
    ReachDisk(QFileInfo(target.database).absolutePath());
}

void TFirebirdServices::MoveTo(const TDatabaseLogin &target) const
{
    if (IsRemote(m_login)) {
        CopyTo(target);
        Remove();
    } else if (!MoveOver(m_login.database, target.database)) {
        throw EDatabaseError(EDatabaseError::NoPermission, SaveFailure(target.database, errno));
    }
}

static void SetMark(TDatabase &database, const QString &mark)
{
    database.Execute("COMMENT ON DATABASE IS '" + mark + "'");
}

static void DropFormer(TDatabase &former)
{
    SetMark(former, {});
    // Without the mark it is only a file, which the next start deletes.
    former.Drop();
}

static void PutBack(TDatabase &former, const TDatabaseLogin &login)
{
    const TDatabaseLogin source = former.Login();
    former.Disconnect();
    TFirebirdServices(source).CopyTo(login);
    former.Connect(source);
    TDatabase back;
    back.Connect(login);
    SetMark(back, {});
    DropFormer(former);
}

// False where there is no way back to keep: a file of this computer is replaced in one step, and what is missing or
// damaged may go.
static bool KeepFormer(TDatabaseLogin &login)
{
    try {
        if (!IsRemote(login)) {
            RequireFreeFile(login.database);
            return false;
        }
        TDatabase old;
        old.Connect(login);
        if (HasOthers(old))
            RefuseInUse();
        // The name may be an alias, of which a shadow knows nothing.
        login.database = login.database.section(':', 0, 0) + ':'
                         + old.Row("SELECT MON$DATABASE_NAME FROM MON$DATABASE")->first().toString();
        old.Disconnect();
        TFirebirdServices(login).CopyTo(Former(login));
        return true;
    } catch (const EDatabaseError &error) {
        if (error.GetKind() != EDatabaseError::NotFound && error.GetKind() != EDatabaseError::Damaged)
            throw;
        return false;
    }
}

void TFirebirdServices::ReplaceBy(const TDatabaseLogin &other) const
{
    TDatabaseLogin file = m_login;
    if (!KeepFormer(file)) {
        TFirebirdServices(other).MoveTo(file);
        return;
    }
    // This connection tells other workstations that the replacement goes on.
    TDatabase former;
    former.Connect(Former(file));
    SetMark(former, FormerMark);
    try {
        TFirebirdServices(file).Remove();
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::InUse)
            DropFormer(former);
        throw;
    }
    try {
        TFirebirdServices(other).CopyTo(file);
    } catch (const EDatabaseError &) {
        PutBack(former, file);
        throw;
    }
    DropFormer(former);
    TFirebirdServices(other).Remove();
}

// What a copy of the old data has left that was broken off before the database itself was touched.
static void ClearUnfinishedFormer(const TDatabaseLogin &login)
{
    try {
        TDatabase database;
        database.Connect(login);
        if (HasOthers(database))
            return;
        ReleaseShadow(database);
        TFirebirdServices(Former(login)).Remove();
    } catch (const EDatabaseError &error) {
        qWarning("An unfinished copy of the database stays: %s", qPrintable(error.Detail()));
    }
}

bool TFirebirdServices::UndoInterruptedReplacement() const
{
    if (!IsRemote(m_login))
        return false;
    TDatabase former;
    bool marked = false;
    try {
        former.Connect(Former(m_login));
        marked = former.Row("SELECT RDB$DESCRIPTION FROM RDB$DATABASE")->first().toString() == FormerMark;
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::NotFound)
            return false;
        if (error.GetKind() == EDatabaseError::ConnectionLost || error.GetKind() == EDatabaseError::Login)
            throw;
    }
    if (!marked) {
        former.Disconnect();
        ClearUnfinishedFormer(m_login);
        return false;
    }
    if (HasOthers(former))
        throw EDatabaseError(EDatabaseError::InUse, "Restauro de cópia de segurança em curso.");
    PutBack(former, m_login);
    return true;
}
