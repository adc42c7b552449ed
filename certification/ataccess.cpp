/*
 * Prepares what a call to the tax authority needs: the company's credentials, read from its
 * EMPRESA row, and a lock that keeps a second workstation out. Missing settings are not thrown but
 * gathered as text in the credentials, while a held lock comes back as null.
 */
#include "certification/ataccess.h"

#include "certification/storedsecret.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "platform/system/installation.h"

QString EncipherATPassword(const QString &password)
{
    return EncipherSecret(password, PassPhrase::TaxAuthority);
}

TATCredentials ObterCredenciaisAT()
{
    const auto company =
        TDatabase::Main().Row("SELECT CONTRIBUINTE, ENVDIR_SUBUTIL, ENVDIR_SENHA FROM EMPRESA WHERE ID_EMPRESA = :ID",
                              {{"ID", CurrentCompanyId()}});
    TATCredentials credentials;
    if (company) {
        credentials.taxNumber = company->at(0).toString().removeIf([](QChar c) { return c < u'0' || c > u'9'; });
        // The digits of "PT 999 999 990" and a sub-user of "1" give "999999990/0001".
        credentials.user = credentials.taxNumber + '/' + company->at(1).toString().rightJustified(4, '0').right(4);
        credentials.password = DecipherSecret(company->at(2).toString(), PassPhrase::TaxAuthority);
    }
    const QString panel = " do \"Envio direto\" no painel \"InterNet\"";
    QString missing;
    if (credentials.taxNumber.size() < 9)
        missing += "\r\r• \"NIF\"";
    // An empty sub-user was padded to "0000" and counts as missing. Without a company row all
    // three fields are empty, so all three are listed.
    if (credentials.user.section('/', 1).toInt() <= 0)
        missing += "\r\r• \"Utilizador\"" + panel;
    if (credentials.password.isEmpty())
        missing += "\r\r• \"Senha\"" + panel;
    if (!missing.isEmpty())
        credentials.problem = "Indicar em \"Diversos\\Configurar empresa\":" + missing;
    return credentials;
}

std::unique_ptr<TRowLock> BloquearComunicacao(const QString &name, int owner)
{
    const QString row = " WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME = :NAME";
    TParams params{{"OWNER", owner}, {"NAME", name}};
    // Only the lock itself changes the row: any other update would wait for the workstation that holds it.
    if (!RowExists("SELECT 1 FROM APP_PROPS" + row, params))
        InsertRow("APP_PROPS", {{"CODIGO_UTILIZADOR", owner}, {"PROPNAME", name}});
    params.Set("SINCE", ServerNow().toString("dd-MM-yyyy HH:mm:ss"));
    try {
        // Two who came at once may have made a row each; it takes all.
        auto lock = std::make_unique<TRowLock>();
        // A conflict means that another holds the row, and gives null. If no row was updated there
        // is nothing to hold, and the error at the end is thrown.
        if (lock->Lock("UPDATE APP_PROPS SET PROP1 = :SINCE" + row, params) > 0)
            return lock;
    } catch (const EDatabaseError &error) {
        if (error.GetKind() == EDatabaseError::LockConflict)
            return nullptr;
        throw;
    }
    throw EDatabaseError(EDatabaseError::Other, "Erro ao preparar a operação. Impossível continuar.");
}
