/*
 * Reads, checks, writes and deletes users together with the menu items and rights withheld from
 * them. The caller reads a user with ReadUser, has the edited copy judged by CheckUser, and passes
 * it to AddUser or ChangeUser, the latter with the copy as first read. Each write runs in one
 * transaction, and an exception on the way leaves before the commit. Changes and deletions also
 * guard that one supervisor who is not barred remains: a check up front answers the user, and a
 * second one under a lock covers other workstations.
 */
#include "frame/users/users.h"

#include "frame/data/rows.h"
#include "frame/links.h"
#include "frame/login/logintries.h"
#include "frame/login/password.h"
#include "frame/start/session.h"

static const QString NoSupervisorLeft = "Tem de existir pelo menos um supervisor que possa entrar na aplicação.";

TUser ReadUser(int code)
{
    TUser user{.code = code};
    const TParams key{{"CODE", code}};
    // The template has no row in USERS to read: it consists of the defaults of TUser and the
    // rights stored under code 0.
    if (code != 0) {
        const auto row = ReadRow(
            "SELECT ID_EMPRESA, NOME, MORADA, LOCALIDADE, CODIGO_POSTAL, TELEFONE, LOGIN,"
            " SUPERVISIONA, INIBIDO, USR_REDEF_PASSWD, FOTOGRAFIA"
            " FROM USERS WHERE CODIGO_UTILIZADOR = :CODE",
            key);
        if (!row)
            throw EDatabaseError(EDatabaseError::RecordChanged, "Este utilizador já não existe.");
        user.companyId = row->Int("ID_EMPRESA");
        user.name = row->Text("NOME");
        user.address = row->Text("MORADA");
        user.town = row->Text("LOCALIDADE");
        user.postalCode = row->Text("CODIGO_POSTAL");
        user.phone = row->Text("TELEFONE");
        user.login = row->Text("LOGIN");
        user.supervisor = row->Flag("SUPERVISIONA");
        user.barred = row->Flag("INIBIDO");
        user.mustChangePassword = row->Text("USR_REDEF_PASSWD") == "1";
        user.photo = row->Bytes("FOTOGRAFIA");
    }
    // Both lists are read in a fixed order because ChangeUser compares them as lists, where
    // another order would count as a change.
    for (const TRow &item :
         ReadRows("SELECT UMNNOMEMENUITEM FROM USERSMENU WHERE UMNCODUTILIZ = :CODE ORDER BY UMNNOMEMENUITEM", key))
        user.withheldMenuItems << item.Text("UMNNOMEMENUITEM");
    for (const TRow &right :
         ReadRows("SELECT UOUTLUOUTID FROM USERSOUTROS WHERE UOUTCODUTILIZ = :CODE ORDER BY UOUTLUOUTID", key))
        user.withheldRights << right.Int("UOUTLUOUTID");
    return user;
}

std::optional<TRefusal> CheckUser(const TUser &user, const QString &password, const QString &confirmation,
                                  bool passwordRequired)
{
    if (user.login.trimmed().isEmpty())
        return TRefusal{"O campo \"Login\" é obrigatório", "eUtiliz"};
    // The login is trimmed here just as ColumnsOf trims it for storing, so the comparison is with
    // what would be written. Excluding the user's own code lets a login stay as it is.
    if (RowExists("SELECT 1 FROM USERS WHERE LOGIN = :LOGIN AND CODIGO_UTILIZADOR <> :CODE",
                  {{"LOGIN", user.login.trimmed()}, {"CODE", user.code}}))
        return TRefusal{"\"Login\" já existe", "eUtiliz"};
    if (!password.isEmpty() && password.trimmed().isEmpty())
        return TRefusal{"A password não pode ter só espaços.", "eSenha"};
    // An empty password is refused only if none is stored either; otherwise it means that the old
    // one stays.
    if (passwordRequired && password.isEmpty()
        && ReadValue("SELECT PASSWD FROM USERS WHERE CODIGO_UTILIZADOR = :CODE", {{"CODE", user.code}})
               .toString()
               .isEmpty())
        return TRefusal{"O campo \"Password\" é obrigatório", "eSenha"};
    if (ReadingsOf(password).first() != ReadingsOf(confirmation).first())
        return TRefusal{"Escrever novamente a \"Password\" em \"Confirmar\"", "eConfSenha"};
    // Only a change that takes away the ability to supervise matters, and a user not stored yet
    // cannot be the last one. ChangeUser checks again, since another workstation may act in
    // between.
    if (user.code != 0 && (!user.supervisor || user.barred) && IsLastSupervisor(user.code))
        return TRefusal{NoSupervisorLeft, "chkSuperv"};
    return {};
}

// Replaces all rows instead of comparing them. It has to run inside the caller's transaction: if
// an insert failed after the deletes had been committed, the user would have rights that were
// meant to be withheld.
static void WriteRights(int code, const TUser &user)
{
    const TParams key{{"CODE", code}};
    ExecSQL("DELETE FROM USERSMENU WHERE UMNCODUTILIZ = :CODE", key);
    for (const QString &item : user.withheldMenuItems)
        InsertRow("USERSMENU", {{"UMNCODUTILIZ", code}, {"UMNNOMEMENUITEM", item}});
    ExecSQL("DELETE FROM USERSOUTROS WHERE UOUTCODUTILIZ = :CODE", key);
    for (int right : user.withheldRights)
        InsertRow("USERSOUTROS", {{"UOUTCODUTILIZ", code}, {"UOUTLUOUTID", right}});
}

// Two workstations that each take a supervisor away must not leave none: the second one waits here for the first.
static void LockSupervisors()
{
    // The locks last until the transaction ends, so this needs an open one and must come before
    // the change it protects.
    ReadRows("SELECT CODIGO_UTILIZADOR FROM USERS WHERE SUPERVISIONA = 'S' WITH LOCK");
}

// Runs after the change and before the commit, so it sees the state that is about to become final.
static void RequireSupervisor()
{
    if (!RowExists("SELECT 1 FROM USERS WHERE SUPERVISIONA = 'S' AND INIBIDO <> 'S'"))
        throw EDatabaseError(EDatabaseError::RecordChanged, NoSupervisorLeft);
}

// The columns that ChangeUser compares one by one. All values are texts, flags included, because
// its condition compares each column with '' in place of null. Photo and password are added
// separately by the callers.
static TParams ColumnsOf(const TUser &user)
{
    return {{"NOME", user.name},
            {"MORADA", user.address},
            {"LOCALIDADE", user.town},
            {"CODIGO_POSTAL", user.postalCode},
            {"TELEFONE", user.phone},
            {"LOGIN", user.login.trimmed()},
            {"SUPERVISIONA", user.supervisor ? "S" : "N"},
            {"INIBIDO", user.barred ? "S" : "N"},
            {"USR_REDEF_PASSWD", user.mustChangePassword ? "1" : "0"}};
}

static QVariant Photo(const TUser &user)
{
    // No photo is stored as a null that still carries the binary type, not as an empty value.
    return user.photo.isEmpty() ? QVariant(QMetaType(QMetaType::QByteArray)) : QVariant(user.photo);
}

int AddUser(const TUser &user, const QString &password, int shortcutsFrom)
{
    TParams columns = ColumnsOf(user);
    columns.Add({{"ID_EMPRESA", user.companyId},
                 {"FOTOGRAFIA", Photo(user)},
                 {"PASSWD", HashSecret(password)},
                 {"USR_PASSWD_DATE", ServerNow()},
                 {"USR_NEW_USER_ID", CurrentUserCode()}});

    TTransaction transaction;
    const int code = InsertRow("USERS", columns, "CODIGO_UTILIZADOR");
    // Copies the shortcuts within the database. Only integers are joined into the statement, so
    // nothing needs quoting.
    ExecSQL(
        "INSERT INTO ATALHOS (CODIGO_ATALHO, CODIGO_USER, LOGOTIPO, DESCRICAO, PIC_ID)"
        " SELECT CODIGO_ATALHO, "
        + QString::number(code) + ", LOGOTIPO, DESCRICAO, PIC_ID FROM ATALHOS"
        + " WHERE CODIGO_USER = " + QString::number(shortcutsFrom) + " ORDER BY ID");
    WriteRights(code, user);
    // Told before the commit, so that an exception from the receiver also keeps the user from
    // being stored.
    if (Links().passwordKnown)
        Links().passwordKnown(code, password);
    transaction.Commit();
    return code;
}

// Puts only changed columns into the UPDATE and demands their old values in its condition. If the
// phone goes from '1' to '2', the row must still hold '1'; otherwise no row is counted and
// RecordChanged is raised. Two people who change different columns of one user therefore do not
// disturb each other.
void ChangeUser(const TUser &before, const TUser &user, const QString &password)
{
    const TParams oldValues = ColumnsOf(before);
    const TParams newValues = ColumnsOf(user);
    TParams values{{"CODE", user.code}, {"EDITOR", CurrentUserCode()}};
    QStringList changes{"USR_EDIT_USER_ID = :EDITOR", "USR_EDIT_DATE = CURRENT_TIMESTAMP(0)"};
    QString unchanged;
    for (auto column = newValues.cbegin(); column != newValues.cend(); ++column) {
        if (column.value() == oldValues[column.key()])
            continue;
        changes << column.key() + " = :" + column.key();
        values[column.key()] = column.value();
        // Empty texts may be stored as null.
        unchanged += " AND COALESCE(" + column.key() + ", '') = :OLD_" + column.key();
        values["OLD_" + column.key()] = oldValues[column.key()];
    }
    if (user.photo != before.photo) {
        changes << "FOTOGRAFIA = :FOTOGRAFIA";
        values["FOTOGRAFIA"] = Photo(user);
    }
    if (!password.isEmpty()) {
        changes << "PASSWD = :PASSWD"
                << "USR_PASSWD_DATE = CURRENT_TIMESTAMP(0)";
        values["PASSWD"] = HashSecret(password);
    }

    TTransaction transaction;
    const bool supervisorLeaves = before.CanSupervise() && !user.CanSupervise();
    // Taken before the user is read again, so that whatever a competing workstation did to the
    // supervisors is settled first.
    if (supervisorLeaves)
        LockSupervisors();
    const TUser stored = ReadUser(user.code);
    const bool rightsChanged =
        user.withheldMenuItems != before.withheldMenuItems || user.withheldRights != before.withheldRights;
    const bool rightsDiffer =
        stored.withheldMenuItems != before.withheldMenuItems || stored.withheldRights != before.withheldRights;
    // Rights changed elsewhere are a conflict only if they were changed here too; otherwise the
    // stored ones stay. The editor columns are always set, so the UPDATE is complete even when no
    // other column differs, and a count other than 1 means the row no longer matches.
    if ((rightsChanged && rightsDiffer)
        || ExecSQLCounted("UPDATE USERS SET " + changes.join(", ") + " WHERE CODIGO_UTILIZADOR = :CODE" + unchanged,
                          values)
               != 1)
        throw EDatabaseError(EDatabaseError::RecordChanged, "Este utilizador foi entretanto alterado noutro posto.");
    if (rightsChanged)
        WriteRights(user.code, user);
    if (supervisorLeaves)
        RequireSupervisor();
    // Failed attempts belong to the old password and should not count against the new one.
    if (!password.isEmpty())
        ForgetFailedTries(user.code);
    if (Links().passwordKnown)
        Links().passwordKnown(user.code, password);
    transaction.Commit();
}

bool IsLastSupervisor(int code)
{
    const std::vector<TRow> supervisors =
        ReadRows("SELECT CODIGO_UTILIZADOR FROM USERS WHERE SUPERVISIONA = 'S' AND INIBIDO <> 'S'");
    // With no supervisor at all the answer is false for everyone.
    return supervisors.size() == 1 && supervisors.front().Int("CODIGO_UTILIZADOR") == code;
}

bool DeleteUser(int code)
{
    // Code 0 owns what belongs to everybody.
    if (code <= 0 || code == CurrentUserCode() || IsLastSupervisor(code))
        return false;
    const TParams key{{"CODE", code}};
    TTransaction transaction;
    // The check above ran without a lock; two workstations could both have passed it, hence the
    // lock here and RequireSupervisor after the deletes.
    LockSupervisors();
    for (
        const char *statement :
        {"DELETE FROM ATALHOS WHERE CODIGO_USER = :CODE",
         "DELETE FROM CONFIGEDICCONS WHERE CECON_CFGEDID IN (SELECT CFGEDID FROM CONFIGEDIC WHERE CFGEDID_UTILIZADOR = :CODE)",
         "DELETE FROM CONFIGEDIC WHERE CFGEDID_UTILIZADOR = :CODE", "DELETE FROM USERSMENU WHERE UMNCODUTILIZ = :CODE",
         "DELETE FROM USERSOUTROS WHERE UOUTCODUTILIZ = :CODE", "DELETE FROM APP_PROPS WHERE CODIGO_UTILIZADOR = :CODE",
         "DELETE FROM APP_PROPS_HUGE WHERE CODIGO_UTILIZADOR = :CODE",
         "DELETE FROM USERS WHERE CODIGO_UTILIZADOR = :CODE"})
        ExecSQL(statement, key);
    RequireSupervisor();
    transaction.Commit();
    return true;
}

// Recognises the leftover by its placeholder login and a password that is null or empty.
// DeleteUser may still decline, and that is accepted silently.
void DeleteUnfinishedUser()
{
    const QVariant code =
        ReadValue("SELECT CODIGO_UTILIZADOR FROM USERS WHERE LOGIN = '__________' AND COALESCE(PASSWD, '') = ''");
    if (!code.isNull())
        DeleteUser(code.toInt());
}
