#include "frame/users/users.h"

#include "frame/data/sql.h"
#include "frame/links.h"
#include "frame/login/logintries.h"
#include "frame/login/password.h"
#include "frame/start/session.h"

static const QString NoSupervisorLeft = "Tem de existir pelo menos um supervisor que possa entrar na aplicação.";

TUser ReadUser(int code)
{
    TUser user{.code = code};
    const QVariantMap key{{"CODE", code}};
    if (code != 0) {
        const auto row = TDatabase::Main().Row(
            "SELECT ID_EMPRESA, NOME, MORADA, LOCALIDADE, CODIGO_POSTAL, TELEFONE, LOGIN,"
            " SUPERVISIONA, INIBIDO, USR_REDEF_PASSWD, FOTOGRAFIA"
            " FROM USERS WHERE CODIGO_UTILIZADOR = :CODE",
            key);
        if (!row)
            throw EDatabaseError(EDatabaseError::RecordChanged, "Este utilizador já não existe.");
        user.companyId = row->at(0).toInt();
        user.name = row->at(1).toString();
        user.address = row->at(2).toString();
        user.town = row->at(3).toString();
        user.postalCode = row->at(4).toString();
        user.phone = row->at(5).toString();
        user.login = row->at(6).toString();
        user.supervisor = row->at(7).toString() == "S";
        user.barred = row->at(8).toString() == "S";
        user.mustChangePassword = row->at(9).toString() == "1";
        user.photo = row->at(10).toByteArray();
    }
    TQuery rows;
    rows.Open("SELECT UMNNOMEMENUITEM FROM USERSMENU WHERE UMNCODUTILIZ = :CODE ORDER BY UMNNOMEMENUITEM", key);
    for (; !rows.Eof(); rows.Next())
        user.withheldMenuItems << rows.Value(0).toString();
    rows.Open("SELECT UOUTLUOUTID FROM USERSOUTROS WHERE UOUTCODUTILIZ = :CODE ORDER BY UOUTLUOUTID", key);
    for (; !rows.Eof(); rows.Next())
        user.withheldRights << rows.Value(0).toInt();
    return user;
}

std::optional<TRefusal> CheckUser(const TUser &user, const QString &password, const QString &confirmation,
                                  bool passwordRequired)
{
    if (user.login.trimmed().isEmpty())
        return TRefusal{"O campo \"Login\" é obrigatório", "eUtiliz"};
    const auto taken =
        TDatabase::Main().Row("SELECT CODIGO_UTILIZADOR FROM USERS WHERE LOGIN = :LOGIN AND CODIGO_UTILIZADOR <> :CODE",
                              {{"LOGIN", user.login.trimmed()}, {"CODE", user.code}});
    if (taken)
        return TRefusal{"\"Login\" já existe", "eUtiliz"};
    if (!password.isEmpty() && password.trimmed().isEmpty())
        return TRefusal{"A password não pode ter só espaços.", "eSenha"};
    if (passwordRequired && password.isEmpty()) {
        const auto stored =
            TDatabase::Main().Row("SELECT PASSWD FROM USERS WHERE CODIGO_UTILIZADOR = :CODE", {{"CODE", user.code}});
        if (!stored || stored->first().toString().isEmpty())
            return TRefusal{"O campo \"Password\" é obrigatório", "eSenha"};
    }
    if (ReadingsOf(password).first() != ReadingsOf(confirmation).first())
        return TRefusal{"Escrever novamente a \"Password\" em \"Confirmar\"", "eConfSenha"};
    if (user.code != 0 && (!user.supervisor || user.barred) && IsLastSupervisor(user.code))
        return TRefusal{NoSupervisorLeft, "chkSuperv"};
    return {};
}

static void WriteRights(int code, const TUser &user)
{
    const QVariantMap key{{"CODE", code}};
    ExecSQL("DELETE FROM USERSMENU WHERE UMNCODUTILIZ = :CODE", key);
    for (const QString &item : user.withheldMenuItems)
        ExecSQL("INSERT INTO USERSMENU (UMNCODUTILIZ, UMNNOMEMENUITEM) VALUES (:CODE, :ITEM)",
                {{"CODE", code}, {"ITEM", item}});
    ExecSQL("DELETE FROM USERSOUTROS WHERE UOUTCODUTILIZ = :CODE", key);
    for (int right : user.withheldRights)
        ExecSQL("INSERT INTO USERSOUTROS (UOUTCODUTILIZ, UOUTLUOUTID) VALUES (:CODE, :USER_RIGHT)",
                {{"CODE", code}, {"USER_RIGHT", right}});
}

// Two workstations that each take a supervisor away must not leave none: the second one waits here for the first.
static void LockSupervisors()
{
    TQuery rows;
    rows.Open("SELECT CODIGO_UTILIZADOR FROM USERS WHERE SUPERVISIONA = 'S' WITH LOCK");
    rows.RecordCount();
}

static void RequireSupervisor()
{
    const auto row = TDatabase::Main().Row("SELECT COUNT(*) FROM USERS WHERE SUPERVISIONA = 'S' AND INIBIDO <> 'S'");
    if (row->first().toInt() == 0)
        throw EDatabaseError(EDatabaseError::RecordChanged, NoSupervisorLeft);
}

static QVariantMap ColumnsOf(const TUser &user)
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
    return user.photo.isEmpty() ? QVariant(QMetaType(QMetaType::QByteArray)) : QVariant(user.photo);
}

int AddUser(const TUser &user, const QString &password, int shortcutsFrom)
{
    QVariantMap values = ColumnsOf(user);
    values["ID_EMPRESA"] = user.companyId;
    values["FOTOGRAFIA"] = Photo(user);
    values["PASSWD"] = HashSecret(password);
    values["USR_NEW_USER_ID"] = CurrentUserCode();
    const QStringList columns = values.keys();

    TTransaction transaction;
    const auto row =
        TDatabase::Main().Row("INSERT INTO USERS (" + columns.join(", ") + ", USR_PASSWD_DATE) VALUES (:"
                                  + columns.join(", :") + ", CURRENT_TIMESTAMP(0)) RETURNING CODIGO_UTILIZADOR",
                              values);
    const int code = row->first().toInt();
    ExecSQL("INSERT INTO ATALHOS (CODIGO_ATALHO, CODIGO_USER, LOGOTIPO, DESCRICAO, PIC_ID)"
            " SELECT CODIGO_ATALHO, " + QString::number(code) + ", LOGOTIPO, DESCRICAO, PIC_ID FROM ATALHOS"
            " WHERE CODIGO_USER = " + QString::number(shortcutsFrom) + " ORDER BY ID");
    WriteRights(code, user);
    if (Links().passwordKnown)
        Links().passwordKnown(code, password);
    transaction.Commit();
    return code;
}

void ChangeUser(const TUser &before, const TUser &user, const QString &password)
{
    const QVariantMap oldValues = ColumnsOf(before);
    const QVariantMap newValues = ColumnsOf(user);
    QVariantMap values{{"CODE", user.code}, {"EDITOR", CurrentUserCode()}};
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
    if (supervisorLeaves)
        LockSupervisors();
    const TUser stored = ReadUser(user.code);
    const bool rightsChanged =
        user.withheldMenuItems != before.withheldMenuItems || user.withheldRights != before.withheldRights;
    const bool rightsDiffer =
        stored.withheldMenuItems != before.withheldMenuItems || stored.withheldRights != before.withheldRights;
    if ((rightsChanged && rightsDiffer)
        || ExecSQL("UPDATE USERS SET " + changes.join(", ") + " WHERE CODIGO_UTILIZADOR = :CODE" + unchanged, values)
               != 1)
        throw EDatabaseError(EDatabaseError::RecordChanged, "Este utilizador foi entretanto alterado noutro posto.");
    if (rightsChanged)
        WriteRights(user.code, user);
    if (supervisorLeaves)
        RequireSupervisor();
    if (!password.isEmpty())
        ForgetFailedTries(user.code);
    if (Links().passwordKnown)
        Links().passwordKnown(user.code, password);
    transaction.Commit();
}

bool IsLastSupervisor(int code)
{
    const auto row = TDatabase::Main().Row(
        "SELECT SUM(CASE WHEN CODIGO_UTILIZADOR = :CODE THEN 1 ELSE 0 END), COUNT(*)"
        " FROM USERS WHERE SUPERVISIONA = 'S' AND INIBIDO <> 'S'",
        {{"CODE", code}});
    return row->at(0).toInt() == 1 && row->at(1).toInt() == 1;
}

bool DeleteUser(int code)
{
    // Code 0 owns what belongs to everybody.
    if (code <= 0 || code == CurrentUserCode() || IsLastSupervisor(code))
        return false;
    const QVariantMap key{{"CODE", code}};
    TTransaction transaction;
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

void DeleteUnfinishedUser()
{
    const auto row = TDatabase::Main().Row(
        "SELECT CODIGO_UTILIZADOR FROM USERS WHERE LOGIN = '__________' AND COALESCE(PASSWD, '') = ''");
    if (row)
        DeleteUser(row->first().toInt());
}
