/*
 * Guards the reference tables: it stamps changed records with the user and finds out whether a
 * record is still named elsewhere before it is deleted. AllReferences() maps each guarded table to
 * the columns that can hold its key, and IsRecordInUse searches them, with extra rules for
 * clients, suppliers and price lists. Inside a transaction CheckListRecordInUse also takes locks
 * and searches a second time, so that documents being posted meanwhile are taken into account.
 */
#include "masterdata/tables/listrecords.h"

#include "documents/posting.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "masterdata/tables/vatrates.h"
#include "screens/list/listrows.h"

int ValidateListRecord(TGrlEdicao &list, const QString &table, QVariantList &values)
{
    const bool inserting = list.GetEditStat(0).toBool();
    // VAT rates are checked on inserting and on changing alike, so this stands before the early
    // return for new records. Any result but 0 ends the validation and is passed on.
    if (table == "IVAS") {
        if (const int refused = ValidateVatRate(list, values, inserting))
            return refused;
    }
    if (inserting)
        return 0;
    // values holds entries for the editable fields only, so position must not advance for the
    // others. With the fields A (editable), B (not editable) and X_EDIT_USER_ID (editable), the
    // user goes into values[1], not values[2].
    int position = 0;
    for (const TEditField &field : std::as_const(list.EditFields)) {
        if (!field.Editable())
            continue;
        if (field.name.endsWith("_EDIT_USER_ID"))
            values[position] = CurrentUserCode();
        ++position;
    }
    return 0;
}

namespace {

// One guarded table, the column that is its key, and the places where that key can turn up.
struct TReferences
{
    QString table;
    QString key;
    QStringList columns;  // "TABLE.COLUMN" that may name the key
};

const std::vector<TReferences> &AllReferences()
{
    // A table missing here counts as never in use, so a new column that names a record has to be
    // added. PRECARIO needs its row although it lists no columns: without it IsRecordInUse would
    // return before reaching the special tests for price lists. The list is built once and never
    // changes, so pointers into it stay valid.
    static const std::vector<TReferences> references{
        {"CLIENTES", "CODIGO_CLIENTE", {"OBRAS.CODIGO_CLIENTE"}},
        {"FORNECEDORES", "CODIGO_FORNECEDOR", {"ARTIGOS.CODIGO_FORNECEDOR", "DOC_CAB_FORN.CODIGO_FORNECEDOR"}},
        {"ARTIGOS",
         "ID_ARTIGO",
         {"OBRAS_REGISTOS.ID_ARTIGO", "DOC_DUMP_CLI.ID_ARTIGO", "DOC_DUMP_FORN.ID_ARTIGO", "LOTES_DUMP.ID_ARTIGO",
          "DOC_DUMP_CLI_AV.ID_ARTIGO", "DOC_DUMP_CLI_TMP.ID_ARTIGO", "COMPOSTO.ID_ARTIGO"}},
        {"IVAS", "IVA_ID", {"ARTIGOS.ART_IVA_ID", "TAXAS_RECICL.TXR_IVA_ID", "EMPRESA.TAXA_IVA"}},
        {"LOTES_CAB", "ID_LOTES", {"LOTES_DESC.ID_LOTE", "LOTES_DUMP.ID_LOTE"}},
        {"LOTES_DESC", "ID_LOTE", {"LOTES_DUMP.ID_LOTE"}},
        {"FAMILIAS", "CODIGO_FAMILIA", {"ARTIGOS.CODIGO_FAMILIA"}},
        {"UNIDADES", "ID_UNIDADE", {"ARTIGOS.CODIGO_UNIDADE", "ARTIGOS.CODIGO_UNIDADE2"}},
        {"ZONAS", "CODIGO_ZONA", {"VENDEDORES.CODIGO_ZONA"}},
        {"VENDEDORES",
         "CODIGO_VENDEDOR",
         {"CLIENTES.CODIGO_VENDEDOR", "DOC_CAB_CLI.CODIGO_VENDEDOR", "DOC_CAB_CLI_AV.CODIGO_VENDEDOR"}},
        {"ARMAZENS",
         "CODIGO_ARMAZEM",
         {"LOCALIZACOES.CODIGO_ARMAZEM", "ARTIGOS.CODIGO_ARMAZEM", "LOTES_DUMP.LOTE_ARMAZEM"}},
        {"LOCALIZACOES", "CODIGO_LOCALIZACAO", {"ARTIGOS.CODIGO_LOCALIZACAO", "LOTES_DUMP.LOTE_LOCALIZACAO"}},
        {"PRECARIO", "ID_PRECO", {}},  // see IsPaidByClients
        {"TIPOS_CLIENTE", "CODIGO_TIPO", {"CLIENTES.TIPO"}},
        {"COND_PAG",
         "CODIGO_COND_PAG",
         {"CLIENTES.CODIGO_COND_PAG", "FORNECEDORES.CODIGO_COND_PAG", "DOC_CAB_CLI.CODIGO_COND_PAG",
          "DOC_CAB_FORN.CODIGO_COND_PAG", "DOC_CAB_CLI_AV.CODIGO_COND_PAG"}},
        {"MODOPAG",
         "CODIGO_MODO_PAG",
         {"CLIENTES.CODIGO_MODO_PAG", "FORNECEDORES.CODIGO_MODO_PAG", "DOC_CAB_CLI.CODIGO_MODO_PAG",
          "DOC_CAB_FORN.CODIGO_MODO_PAG", "DOC_CAB_CLI_AV.CODIGO_MODO_PAG", "MOVIMENTOS.CODIGO_MODO_PAG"}},
        {"MODOEXP",
         "CODIGO_MODO_EXP",
         {"CLIENTES.CODIGO_MODO_EXP", "FORNECEDORES.CODIGO_MODO_EXP", "DOC_CAB_CLI.CODIGO_MODO_EXP",
          "DOC_CAB_FORN.CODIGO_MODO_EXP", "DOC_CAB_CLI_AV.CODIGO_MODO_EXP"}},
        {"PROJECTOS",
         "PRJ_ID",
         {"DOC_CAB_CLI.PRJ_ID", "DOC_CAB_FORN.PRJ_ID", "DOC_CAB_CLI_AV.PRJ_ID", "DOC_CAB_CLI_TMP.PRJ_ID"}},
        {"SITUACOES", "SIT_ID", {"DOC_CAB_CLI.DCC_SIT_ID", "DOC_CAB_FORN.DCF_SIT_ID"}},
        {"USERS",
         "CODIGO_UTILIZADOR",
         {"DOC_CAB_CLI.CODIGO_UTILIZADOR", "DOC_CAB_CLI.DCC_USER_ANUL", "DOC_CAB_FORN.CODIGO_VENDEDOR",
          "OBRAS.ID_UTILIZADOR"}},
        {"FABRICANTES", "FAB_ID", {"ARTIGOS.FAB_ID", "MODELOS.MOD_FAB_ID"}},
        {"MODELOS", "MOD_ID", {"ARTIGOS.MOD_ID"}},
        {"PUBLIC_TECNICAS", "ID_PUBLIC_TECNICAS", {"ARTIGOS_PUBLIC_TECNICAS.ID_PUBLIC_TECNICAS"}},
        {"MARGEM", "ID_MARGEM", {"ARTIGOS.ID_MARGEM"}},
        {"TAXAS_RECICL",
         "TXR_ID",
         {"DOC_DUMP_CLI.DD_TXR_ID", "DOC_DUMP_CLI_AV.DD_TXR_ID", "DOC_DUMP_CLI_HIST.DD_TXR_ID",
          "DOC_DUMP_FORN.DD_TXR_ID", "ARTIGOS.ART_ER_TXR_ID", "ARTIGOS.ART_EV_TXR_ID"}},
    };
    return references;
}

const TReferences *ReferencesTo(const QString &table)
{
    for (const TReferences &references : AllReferences())
        if (references.table == table)
            return &references;
    // Callers take null to mean that nothing restricts deleting from this table.
    return nullptr;
}

// Orders to suppliers are kept with the clients' documents, the supplier's code standing where a client's would.
bool IsOnSalesSide(int party, bool supplier)
{
    // Client 7 and supplier 7 share the column CODIGO_CLIENTE, and only the document type tells
    // them apart: "=" finds orders to the supplier, "<>" the client's documents. Adding 0 keeps
    // Firebird from using an index on CODIGO_TIPO for this condition.
    const QString condition =
        QString(" WHERE CODIGO_CLIENTE = :CHAVE AND CODIGO_TIPO + 0 %1 :TIPO").arg(supplier ? "=" : "<>");
    for (const QString table : {"DOC_CAB_CLI", "DOC_CAB_CLI_AV", "DOC_CAB_CLI_TMP"}) {
        if (RowExists("SELECT FIRST 1 1 FROM " + table + condition,
                      {{"CHAVE", party}, {"TIPO", ClientType::SupplierOrder}}))
            return true;
    }
    return false;
}

// An article keeps the list's key after it has left the clearance or the campaign.
bool HoldsSpecialPrices(int priceList)
{
    return RowExists(
        "SELECT FIRST 1 1 FROM ARTIGOS WHERE (ARTIGO_SALDO = 'S' AND PRECO_SALDO = :CHAVE)"
        " OR (ARTIGO_CAMPANHA = 'S' AND PRECO_CAMPANHA = :CHAVE)",
        {{"CHAVE", priceList}});
}

}  // namespace

// The preferences of another company have no effect on this one's lists, and those of a user outlive him.
bool IsPaidByClients(int priceList)
{
    // Clients are searched in every company, preferences only in the current one. Preferences
    // under user 0 count without a matching row in USERS; any others need a user who still exists.
    return RowExists("SELECT FIRST 1 1 FROM CLIENTES WHERE CODIGO_PRECARIO = :CHAVE", {{"CHAVE", priceList}})
           || RowExists(
               "SELECT FIRST 1 1 FROM PREF_FACT P WHERE P.ID_EMPRESA = :EMPRESA AND P.CLI_PRECARIO = :CHAVE"
               " AND (P.CODIGO_UTILIZADOR = 0 OR P.CODIGO_UTILIZADOR IN (SELECT U.CODIGO_UTILIZADOR FROM USERS U))",
               {{"EMPRESA", CurrentCompanyId()}, {"CHAVE", priceList}});
}

bool IsRecordInUse(const QString &table, int key)
{
    const TReferences *references = ReferencesTo(table);
    if (!references)
        return false;
    // The column list cannot express these cases, because the document type has to be tested along
    // with the code.
    if ((table == "CLIENTES" || table == "FORNECEDORES") && IsOnSalesSide(key, table == "FORNECEDORES"))
        return true;
    if (table == "PRECARIO" && (HoldsSpecialPrices(key) || IsPaidByClients(key)))
        return true;
    // Columns of one table stand together: where none has an index, it is read through once.
    QMap<QString, QStringList> conditions;
    // The part before the dot is the table. For UNIDADES both columns belong to ARTIGOS, which
    // gives one query: ARTIGOS.CODIGO_UNIDADE = :CHAVE OR ARTIGOS.CODIGO_UNIDADE2 = :CHAVE.
    for (const QString &column : references->columns)
        conditions[column.section('.', 0, 0)] << column + " = :CHAVE";
    // Stops at the first table with a match. For PRECARIO the map is empty and the answer is
    // false.
    for (const auto &[referring, named] : conditions.asKeyValueRange()) {
        if (RowExists("SELECT FIRST 1 1 FROM " + referring + " WHERE " + named.join(" OR "), {{"CHAVE", key}}))
            return true;
    }
    return false;
}

// Every till would wait for the others if its sales locked their salesman. So they only look whether he is there, and
// whoever deletes him waits until those under way have ended.
static void AwaitPostingsThatMayName(const QString &table)
{
    // Postings take no lock on records of these tables, so locking the row alone would not hold
    // the deletion back. Taking the numbering locks makes it wait for them.
    if (IsOnlyLookedAt(table))
        LockAllNumbering();
}

// The answer is the reverse of IsRecordInUse: true means that the record may be deleted.
bool CheckListRecordInUse(TGrlEdicao &list, const QString &table)
{
    const TReferences *references = ReferencesTo(table);
    if (!references)
        return true;
    const int key = list.QueryEdicao->Value(references->key).toInt();
    // Row locks last until the transaction ends, so they are taken only inside one. Outside it the
    // single search at the end decides.
    if (TDatabase::Main().InTransaction()) {
        // Most are, and then nobody has to wait.
        if (IsRecordInUse(table, key))
            return false;
        AwaitPostingsThatMayName(table);
        // The others that name the record hold its lock.
        LockRow(table, references->key, key);
    }
    // This search has to follow the locks: a posting that ended during the wait may have named a
    // record that was still free at the first look.
    return !IsRecordInUse(table, key);
}
