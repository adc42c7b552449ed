/*
 * Keeps the seal key in the database, locked under keys derived from supervisors' passwords, and
 * brings it back to workstations that lack it. ExchangeKeysWith runs with a password known to be
 * right and either fetches the key, stores it or, when neither is possible, leaves the supervisor
 * in waiting. KeepKeysForWaitingSupervisor finishes that last case once the workstation has a key.
 */
#include "certification/supervisorkeys.h"

#include "certification/keysetup.h"
#include "frame/data/rows.h"
#include "frame/login/password.h"
#include "frame/start/session.h"
#include "platform/text/secretbox.h"

namespace {

struct THolder
{
    int userCode = 0;
    TPasswordKey passwordKey;
};

// The password itself is not kept while the supervisor is asked whether the keys are lost.
std::optional<THolder> waiting;

}  // namespace

static void Keep(const THolder &holder, const TSealKey &key)
{
    // The recipe is stored beside the locked phrase because KeysUnder needs it to derive the same
    // key from the password again.
    ExecSQL(
        "UPDATE OR INSERT INTO CHAVES_SUPERVISOR (CODIGO_UTILIZADOR, CS_ID, CSU_DERIVACAO, CSU_CHAVE)"
        " VALUES (:CODIGO, :ID, :DERIVACAO, :CHAVE)",
        {{"CODIGO", holder.userCode},
         {"ID", key.id},
         {"DERIVACAO", holder.passwordKey.recipe},
         {"CHAVE", LockSecret(holder.passwordKey.key, key.phrase)}});
}

// By their ids. What lies under another password of the user stays there: it may be the last copy.
static QMap<QString, TSealKey> KeysUnder(int userCode, const QString &password)
{
    QMap<QString, TSealKey> keys;
    for (const TRow &row :
         ReadRows("SELECT CSU_DERIVACAO, CAST(CSU_CHAVE AS VARCHAR(8000) CHARACTER SET OCTETS) AS CSU_CHAVE"
                  " FROM CHAVES_SUPERVISOR WHERE CODIGO_UTILIZADOR = :CODIGO",
                  {{"CODIGO", userCode}})) {
        for (const QString &reading : ReadingsOf(password)) {
            // A reading that does not fit yields nothing and the next is tried; the first that
            // opens the row ends the search.
            if (const auto phrase =
                    UnlockSecret(PasswordKey(reading, row.Text("CSU_DERIVACAO")), row.Bytes("CSU_CHAVE"))) {
                const TSealKey key = TSealKey::Of(*phrase);
                keys.insert(key.id, key);
                break;
            }
        }
    }
    return keys;
}

void ExchangeKeysWith(int userCode, const QString &typed)
{
    // Each call starts over, so a supervisor from an earlier login does not stay in waiting.
    waiting.reset();
    // Of an older one that is nothing but blanks, these are all that guards the key.
    const QString password = typed.trimmed().isEmpty() ? typed : ReadingsOf(typed).first();
    if (password.isEmpty()
        || !RowExists("SELECT 1 FROM USERS WHERE CODIGO_UTILIZADOR = :CODIGO AND SUPERVISIONA = 'S' AND INIBIDO <> 'S'",
                      {{"CODIGO", userCode}}))
        return;
    const QString wanted = DatabaseSealId();
    QMap<QString, TSealKey> keys = KeysUnder(userCode, typed);
    if (WorkstationSealKey().id != wanted && keys.contains(wanted))
        TakeSealKey(keys[wanted]);
    // Read again, since TakeSealKey may just have replaced it.
    const TSealKey own = WorkstationSealKey();
    if (own.id.isEmpty() || own.id != wanted) {
        waiting = {userCode, NewPasswordKey(password)};
        return;
    }
    // Nothing removed means that this password opens no copy of the current key, so one is stored.
    // What remains in the map are earlier keys.
    if (keys.remove(wanted) == 0)
        Keep({userCode, NewPasswordKey(password)}, own);
    for (const TSealKey &earlier : std::as_const(keys))
        KeepEarlierSealKey(earlier);
}

void KeepKeysForWaitingSupervisor()
{
    // Someone else may have logged in meanwhile; then nothing is stored.
    if (waiting && waiting->userCode == CurrentUserCode())
        Keep(*waiting, WorkstationSealKey());
    waiting.reset();
}

QStringList KeyHolders()
{
    QStringList names;
    for (const TRow &row : ReadRows("SELECT U.NOME, U.LOGIN FROM CHAVES_SUPERVISOR C"
                                    " JOIN USERS U ON U.CODIGO_UTILIZADOR = C.CODIGO_UTILIZADOR"
                                    " WHERE C.CS_ID = :ID AND C.CODIGO_UTILIZADOR <> :CODIGO ORDER BY U.NOME",
                                    {{"ID", DatabaseSealId()}, {"CODIGO", CurrentUserCode()}}))
        names << row.Text(row.Text("NOME").isEmpty() ? "LOGIN" : "NOME");
    return names;
}
