/*
 * Overwrites personal data in a scratch copy of the database, with statements built from two
 * tables of names: one says which columns get a substitute or an empty text, the other which
 * tables lose all their rows. AnonymiseDatabase runs the updates first and the deletions after
 * them. It changes whatever connection it is given, so the caller must pass the copy and not the
 * business database.
 */
#include "backup/runs/anonymise.h"

namespace {

// Each table named here gets one UPDATE without a WHERE, so the listed columns must exist in all
// tables of the entry. At least one of the two column texts must be filled, or the SET clause
// would be empty.
struct TBlanking
{
    QStringList tables;
    QString replaced;  // assignments
    QString blanked;   // columns
};

// Begins with a space because it is appended to other column names, and stands above Blankings
// because that is initialised from it.
const QString Contacts =
    " CONTACTO CONT_TEL CONT_TELE CONT_FAX EMAIL URL NIB TELEFONE TELEFONE2 TELEMOVEL FAX OBSERVACOES";

// Substitutes are built from the row's own code, so client 12 is 'Cliente 12' both in CLIENTES and
// on the documents.
const TBlanking Blankings[] = {
    {{"CLIENTES"},
     "CONTRIBUINTE = '999999990', NOME = 'Cliente ' || CODIGO_CLIENTE",
     "MORADA LOCALIDADE CODIGO_POSTAL MORADA_ENT LOCAL_ENT CPOSTAL_ENT" + Contacts},
    {{"DOC_CAB_CLI", "DOC_CAB_CLI_AV"},
     "CLIENTE_NIF = '999999990', CLIENTE_NOME = 'Cliente ' || CODIGO_CLIENTE",
     "DCC_MORADA_FAT DCC_LOCAL_FAT DCC_CPOSTAL_FAT MORADA_ENT LOCAL_ENT CPOSTAL_ENT DCC_MORADA_CAR DCC_LOCAL_CAR"
     " DCC_CPOSTAL_CAR VEICULO CHEQUEBANCO CHEQUENUMERO VOSSAREF DCC_ANUL_REASON OBSERV"},
    {{"CLI_LOCAIS_ENTREGA"},
     {},
     "CLE_NOME CLE_MORADA CLE_LOCALIDADE CLE_CODIGO_POSTAL CLE_CONTACTO CLE_CONT_TEL CLE_CONT_TELE"},
    {{"FORNECEDORES"},
     "CONTRIBUINTE = '999999990', NOME = 'Fornecedor ' || CODIGO_FORNECEDOR",
     "MORADA LOCALIDADE CODIGO_POSTAL LOCENTR_MORADA LOCENTR_LOCALIDADE LOCENTR_CODIGO_POSTAL" + Contacts},
    {{"DOC_CAB_FORN"}, {}, "MORADA_ENT LOCAL_ENT CPOSTAL_ENT NOSSA_REFERENCIA DESCR_PAGAM OBSERV"},
    {{"OBRAS", "OBRAS_REGISTOS"}, {}, "DESCRICAO"},
    {{"PROJECTOS"}, {}, "PRJ_DESCR_ABREV PRJ_DESCR"},
    {{"USERS"},
     "NOME = 'Utilizador ' || CODIGO_UTILIZADOR, LOGIN = IIF(LOGIN = 'zor', LOGIN, '#' || CODIGO_UTILIZADOR),"
     " FOTOGRAFIA = NULL, USR_RECOV_TYPE = 0",
     "MORADA LOCALIDADE CODIGO_POSTAL TELEFONE PASSWD USR_RECOV_QST USR_RECOV_ANS"},
    {{"FABRICANTES"},
     {},
     "FAB_TEL FAB_TELEM FAB_FAX FAB_EMAIL FAB_CONT1_NOME FAB_CONT1_TEL FAB_CONT1_TELEM FAB_CONT1_FAX FAB_CONT2_NOME"
     " FAB_CONT2_TEL FAB_CONT2_TELEM FAB_CONT2_FAX FAB_OUTROS"},
    {{"VENDEDORES"}, "DESCRICAO = 'Vendedor ' || CODIGO_VENDEDOR", {}},
    {{"EMP_LOCAIS_CARGA"}, {}, "ELC_CONTACTO ELC_CONT_TEL ELC_CONT_TELEM"},
    {{"MOVIMENTOS"}, {}, "MOV_DESCRICAO MOV_REFERENCIA MOV_OBSERV"},
    // Conditions by which somebody looked for a client.
    {{"CONFIGEDICCONS"},
     "CECON_DE = IIF(CECON_CFGEDID < 0, CECON_DE, ''), CECON_A = IIF(CECON_CFGEDID < 0, CECON_A, '')",
     {}},
    {{"EMPRESA"}, "ENVDIR_SENHA = NULL", {}},
    // Their texts name people, and repeat what the tax authority said of them.
    {{"LOG_ADM"}, {}, "DESCRICAO"},
    {{"LOG_ENV"}, "LEV_LOG_ERR = NULL", {}},
    {{"ZOR"}, "APLICACAO = APLICACAO || ' - Suporte'", {}},
};

constexpr const char *Emptied[] = {
    "CHAVES_SUPERVISOR", "CHAVES_SELO",      "CLI_CONTACTOS",    "FORN_CONTACTOS", "DOC_CAB_CLI_EXTRA",
    "DOC_DUMP_CLI_HIST", "DOC_CAB_CLI_HIST", "DOC_DUMP_CLI_TMP", "NUM_SERIE_TMP",  "DOC_CAB_CLI_TMP",
    "APP_SUPPORT",       "LOG_DATAPROT",     "ANNEXES",          "AUX_LISTAGENS",
};

}  // namespace

void AnonymiseDatabase(TDatabase &copy)
{
    for (const TBlanking &blanking : Blankings) {
        QStringList assignments;
        // For EMP_LOCAIS_CARGA this gives ELC_CONTACTO = '', ELC_CONT_TEL = '', ELC_CONT_TELEM =
        // ''. Where no column is blanked, skipping empty parts avoids an assignment without a
        // column name.
        for (const QString &column : blanking.blanked.split(' ', Qt::SkipEmptyParts))
            assignments << column + " = ''";
        if (!blanking.replaced.isEmpty())
            assignments << blanking.replaced;
        for (const QString &table : blanking.tables)
            copy.Execute("UPDATE " + table + " SET " + assignments.join(", "));
    }
    for (const QString table : Emptied)
        copy.Execute("DELETE FROM " + table);
    // The accounts and tokens of the e-invoicing platforms.
    for (const QString table : {"APP_PROPS", "APP_PROPS_HUGE"})
        copy.Execute("DELETE FROM " + table + " WHERE PROPNAME STARTING 'Saphety' OR PROPNAME STARTING 'Multicert'");
}
