/*
 * Judges whether business data are whole: repeated keys, tables that have run empty, documents
 * without their lines, print templates that share a number. CheckDataIntegrity works on the
 * business database and relies on its unique indexes where they are on, while CheckRestoredData
 * reads a copy of an older version and leaves out what that version did not have yet. Both walk
 * through the same list of checks. The search for documents without lines starts behind the last
 * one known to be whole and widens only when it finds something. Index care and the switching off
 * of templates are the two parts that write, both to the business database.
 */
#include "backup/ground/datachecks.h"

#include "backup/ground/catalog.h"
#include "certification/lostnumbers.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "frame/values/text.h"

namespace {

// One combination of columns that must be unique in a table, with the number and text that are
// reported when it repeats.
struct TIntegrityCheck
{
    int code;
    QString text;
    QString uniqueIndex;  // while it works there is nothing to look for
    QString table;
    QString columns;  // whose combination must not repeat
};

const std::vector<TIntegrityCheck> &IntegrityChecks()
{
    // The codes must stay in ascending order: CheckRestoredData takes the first failure for the
    // one with the lowest code, and fits the exemption check, 112, into the gap between 111 and
    // 113.
    static const std::vector<TIntegrityCheck> checks{
        {102, "Documento de cliente duplicado.", "DOC_CAB_CLI_UQ1", "DOC_CAB_CLI",
         "ID_EMPRESA, CODIGO_TIPO, NUMERO, DCC_SRS_ID, EXTRACT(YEAR FROM DATA_EMISSAO)"},
        {103, "Documento de cliente duplicado.", "DOC_CAB_CLI_IDX1", "DOC_CAB_CLI", "CODIGO_DOCUMENTO"},
        {104, "Artigo duplicado.", "ARTIGOS_UQ1", "ARTIGOS", "ID_EMPRESA, CODIGO_ARTIGO"},
        {105, "Artigo duplicado.", "ARTIGOS_PK", "ARTIGOS", "ID_ARTIGO"},
        {106, "Cliente duplicado.", "CLIENTES_UQ1", "CLIENTES", "ID_EMPRESA, NUMERO"},
        {107, "Cliente duplicado.", "CLIENTES0", "CLIENTES", "CODIGO_CLIENTE"},
        {108, "Fornecedor duplicado.", "FORNECEDORES_UQ1", "FORNECEDORES", "ID_EMPRESA, NUMERO"},
        {109, "Fornecedor duplicado.", "FORNECEDORES_IDX1", "FORNECEDORES", "CODIGO_FORNECEDOR"},
        {110, "IVA duplicado.", "IVAS_UQ1", "IVAS", "ID_EMPRESA, IVA_CODE"},
        {111, "IVA duplicado.", "IVAS_PK", "IVAS", "IVA_ID"},
        {113, "Documento de fornecedor duplicado.", "DOC_CAB_FORN_UQ1", "DOC_CAB_FORN",
         "ID_EMPRESA, CODIGO_TIPO, NUMERO"},
        {114, "Documento de fornecedor duplicado.", "DOC_CAB_FORN_IDX1", "DOC_CAB_FORN", "CODIGO_DOCUMENTO"},
    };
    return checks;
}

bool HasRow(const QString &sql)
{
    return TDatabase::Main().Row(sql).has_value();
}

QString Repeated(const QString &table, const QString &columns)
{
    // For IVAS and IVA_ID this gives "SELECT FIRST 1 1 FROM IVAS GROUP BY IVA_ID HAVING COUNT(*) >
    // 1". It has a row as soon as one combination occurs twice, and says nothing of which. GROUP
    // BY puts nulls into one group, so they count as equal.
    return "SELECT FIRST 1 1 FROM " + table + " GROUP BY " + columns + " HAVING COUNT(*) > 1";
}

// Must be the code of the IVA_CODE entry in the list above, which FailsInCopy recognises by it.
constexpr int RepeatedVatCode = 110;

// Only what a version did not have yet is left unchecked: any other failure to read raises.
bool FailsInCopy(TDatabase &copy, int version, const TIntegrityCheck &check)
{
    // From these versions on the column is taken for granted and not looked up. If it is missing
    // there after all, the statement raises instead of passing the check.
    constexpr int SurelyHasVatRates = 148;
    constexpr int SurelyHasSeries = 163;
    // The conversion numbers such codes.
    if (check.code == RepeatedVatCode
        || (check.table == "IVAS" && version < SurelyHasVatRates && !HasColumn(copy, "IVAS", "IVA_ID")))
        return false;
    // The name goes together with its comma and blank, so "NUMERO, DCC_SRS_ID, EXTRACT(...)"
    // becomes "NUMERO, EXTRACT(...)" and remains a valid GROUP BY list. Checks that do not name
    // the column keep their text.
    QString columns = check.columns;
    if (version < SurelyHasSeries && !HasColumn(copy, "DOC_CAB_CLI", "DCC_SRS_ID"))
        columns.remove("DCC_SRS_ID, ");
    return copy.Row(Repeated(check.table, columns)).has_value();
}

bool HasInvalidExemptionCode(TDatabase &copy, int version)
{
    // Up to here the conversion gives the codes that are missing.
    constexpr int SurelyHasCodes = 152;
    if (version < SurelyHasCodes && !HasColumn(copy, "IVAS", "IVA_TXT_IVAISE_COD"))
        return false;
    // A rate of zero needs a code of M and two digits, after which anything may follow: "M07"
    // passes, "M7" is reported. A null code is not reported in any version, since the comparison
    // with it is unknown. An empty one is reported from version 152 on.
    return copy
        .Row(QString("SELECT 1 FROM IVAS WHERE IVA_TAX = 0 AND IVA_TXT_IVAISE_COD NOT SIMILAR TO 'M[0-9]{2}%'")
             + (version < SurelyHasCodes ? " AND IVA_TXT_IVAISE_COD <> ''" : ""))
        .has_value();
}

}  // namespace

std::optional<TDataProblem> CheckRestoredData(TDatabase &copy)
{
    const TDataProblem invalidExemption{112, "Código de isenção de IVA inválido."};
    const int version = DataVersion(copy);
    // The search ends at the first failure, so the later tables are not read. An error in a
    // statement leaves the function as an exception and is not taken for a failed check.
    const auto failed = std::ranges::find_if(
        IntegrityChecks(), [&](const TIntegrityCheck &check) { return FailsInCopy(copy, version, check); });
    const bool found = failed != IntegrityChecks().end();
    // This check has its turn at 112. After a failure at 106 it is not even made, because 106
    // comes first. After one at 113 it is, and an invalid code is then reported in its place.
    if ((!found || failed->code > invalidExemption.code) && HasInvalidExemptionCode(copy, version))
        return invalidExemption;
    return found ? std::optional(TDataProblem{failed->code, failed->text}) : std::nullopt;
}

// GEN_ID with 0 reads the generator without advancing it. With the generator at 500 and a document
// 501, the next supplier document would be given 501 again. This is asked first, because no unique
// index shows it until that document is saved.
std::optional<TDataProblem> CheckDataIntegrity()
{
    // A supplier document would get a code that exists.
    if (HasRow("SELECT FIRST 1 1 FROM DOC_CAB_FORN WHERE CODIGO_DOCUMENTO > GEN_ID(GEN_DOC_CAB_FORN, 0)"))
        return TDataProblem{0, "Gerador de documentos de fornecedor inválido."};

    QStringList working;
    TQuery indexes;
    // The names are trimmed in the statement, since they are compared with the unpadded ones of
    // the checks.
    indexes.Open(
        "SELECT TRIM(RDB$INDEX_NAME) FROM RDB$INDICES WHERE RDB$UNIQUE_FLAG = 1 AND COALESCE(RDB$INDEX_INACTIVE, 0) = 0");
    for (; !indexes.Eof(); indexes.Next())
        working << indexes.Value(0).toString();
    // An index that works has already refused every repetition, so its table is not read. With all
    // of them on, the whole loop costs one look into the catalogue.
    for (const TIntegrityCheck &check : IntegrityChecks())
        if (!working.contains(check.uniqueIndex) && HasRow(Repeated(check.table, check.columns)))
            return TDataProblem{check.code, check.text};
    return {};
}

QString RowsOf(const QString &table)
{
    static const QMap<QString, QString> words{{"ARTIGOS", "artigos"},
                                              {"CLIENTES", "clientes"},
                                              {"DOC_CAB_CLI", "documentos de clientes"},
                                              {"DOC_CAB_FORN", "documentos de fornecedores"},
                                              {"DOC_DUMP_CLI", "linhas de documentos de clientes"},
                                              {"DOC_DUMP_FORN", "linhas de documentos de fornecedores"},
                                              {"DOC_SERIES", "séries"},
                                              {"EMPRESA", "empresas"},
                                              {"FORNECEDORES", "fornecedores"},
                                              {"LOG_ADM", "entradas do log administrativo"},
                                              {"USERS", "utilizadores"}};
    // A table without a word of its own is still named, as "registos da tabela" and its name, so
    // new tables need no entry here.
    return words.value(table, "registos da tabela " + table);
}

QStringList FindEmptiedTables(TDatabase &data)
{
    QStringList tables{"EMPRESA", "USERS", "ZOR"};
    // Series can be missing in sound data as long as no numbered document belongs to one, so
    // DOC_SERIES joins the list only when such a document exists. The "+ 0" keeps the engine from
    // using an index, and the rows themselves are read.
    if (HasColumn(data, "DOC_CAB_CLI", "DCC_SRS_ID")
        && data.Row("SELECT FIRST 1 1 FROM DOC_CAB_CLI WHERE NUMERO + 0 > 0 AND DCC_SRS_ID + 0 > 0"))
        tables << "DOC_SERIES";
    // Each table becomes one column: "SELECT (SELECT FIRST 1 1 FROM EMPRESA), (SELECT FIRST 1 1
    // FROM USERS), ...". RDB$DATABASE has exactly one row, so there is a result to dereference
    // even when all the tables are empty.
    const QVariantList filled =
        *data.Row("SELECT (SELECT FIRST 1 1 FROM " + tables.join("), (SELECT FIRST 1 1 FROM ") + ") FROM RDB$DATABASE");
    QStringList emptied;
    for (qsizetype i = 0; i < tables.size(); ++i) {
        // The columns stand in the order of the table names, and a subquery without a row gives
        // null.
        if (filled[i].isNull())
            emptied << tables[i];
    }
    return emptied;
}

QStringList DocNames(TDatabase &data, const QList<int> &docs, const QString &table)
{
    QStringList names;
    for (const int doc : docs) {
        // A key without a document adds no name, so the result can be shorter than the list of
        // keys. The left join keeps a document whose type is unknown. The table's name becomes
        // part of the statement and must come from the program.
        for (const TRow &row :
             ReadRowsOf(data,
                        "SELECT T.DESCRICAO, D.NUMERO FROM " + table + " D LEFT JOIN TIPOS_DOCUMENTO T"
                            + " ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO WHERE D.CODIGO_DOCUMENTO = :DOC",
                        {{"DOC", doc}}))
            names << row.Text("DESCRICAO") + ' ' + FormatDocNumber(row.Large("NUMERO"));
    }
    return names;
}

std::vector<TDocWithoutLines> FindDocsWithoutLines(TDatabase &data, int lastWholeDoc)
{
    using namespace ClientType;
    std::vector<TDocWithoutLines> docs;
    // Without this column nobody can tell which version issued a document, and the question is
    // answered with none instead of an error.
    if (!HasColumn(data, "DOC_CAB_CLI", "DCC_APP_VER"))
        return docs;
    // Account entries and import expenses have no lines; neither had some documents of the first versions.
    for (const TRow &doc : ReadRowsOf(
             data,
             "SELECT D.CODIGO_DOCUMENTO, D.NUMERO, D.DATA_EMISSAO, (SELECT MAX(T.DESCRICAO) FROM TIPOS_DOCUMENTO T"
             " WHERE T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO) AS TIPO FROM DOC_CAB_CLI D"
             " WHERE D.CODIGO_DOCUMENTO > :ULTIMO AND D.CODIGO_TIPO NOT IN "
                 + SQLList(WithoutLines) + " AND D.DATA_EMISSAO >= '2019-01-01' AND D.DCC_APP_VER > 143"
                 + " AND NOT EXISTS(SELECT 1 FROM DOC_DUMP_CLI L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO)",
             {{"ULTIMO", lastWholeDoc}}))
        docs.push_back({doc.Int("CODIGO_DOCUMENTO"), doc.Text("TIPO") + ' ' + FormatDocNumber(doc.Large("NUMERO")),
                        doc.Date("DATA_EMISSAO")});
    return docs;
}

int LastWholeDoc(TDatabase &data)
{
    // Where the setting was never written this is 0, which lies below every document, so all of
    // them are looked at.
    return ReadSetting(data, WholeDocsMark).prop1.toInt();
}

std::vector<TDocWithoutLines> FindNewDocsWithoutLines(TDatabase &data)
{
    // The first search covers only what came after the mark, which at an ordinary start is little.
    // If it is empty the function ends here, and older losses are not brought up again.
    const int lastWhole = LastWholeDoc(data);
    if (FindDocsWithoutLines(data, lastWhole).empty())
        return {};
    // What has taken their lines may also have taken those of older ones.
    std::vector<TDocWithoutLines> docs = FindDocsWithoutLines(data);
    // The capture reads the keys once, not for each document. Those that DeletedKeys already holds
    // for the lines table are taken out, so the result may be empty although the first search
    // found something.
    std::erase_if(docs, [known = DeletedKeys(data)["DOC_DUMP_CLI"]](const TDocWithoutLines &doc) {
        return known.contains(doc.key);
    });
    return docs;
}

QString TextOf(const std::vector<TDocWithoutLines> &docs)
{
    // Five names at most are spelled out. WithRest gets the full count as well, so with eight
    // documents it knows that three are not named.
    constexpr size_t Named = 5;
    QStringList names;
    for (const TDocWithoutLines &doc : docs | std::views::take(Named))
        names << doc.name;
    return (docs.size() == 1 ? "Documento que perdeu as suas linhas: " : "Documentos que perderam as suas linhas: ")
           + WithRest(names, qsizetype(docs.size())) + '.';
}

// A conversion leaves an index off when the older data repeat a value that must not. Once the user has changed that, it
// can be built.
static void ReviveIndexes()
{
    // Each index is tried by itself: one whose table still repeats a value stays off and is
    // logged, and the next has its turn.
    for (const QString &name :
         ReadNames(TDatabase::Main(), "SELECT RDB$INDEX_NAME FROM RDB$INDICES WHERE RDB$INDEX_INACTIVE = 1")) {
        try {
            ExecSQL("ALTER INDEX " + name + " ACTIVE");
        } catch (const EDatabaseError &error) {
            qWarning("The index %s stays off: %s", qPrintable(name), qPrintable(error.Detail()));
        }
    }
}

void RefreshIndexStatistics()
{
    const QString setting = "INDICES_MEDIDOS";
    const QString today = QDate::currentDate().toString(Qt::ISODate);
    try {
        // The day is entered before the work begins. Other workstations that start later find it
        // and leave, and a failure further down is not repeated until tomorrow. If the day cannot
        // be entered, nothing is measured.
        if (GetAppProp(setting, AppPropOwner::Everybody).prop1 == today
            || !SetAppProp(setting, {.prop1 = today}, AppPropOwner::Everybody))
            return;
        // Before the names are gathered, so that an index that has just been switched on is
        // measured with the rest.
        ReviveIndexes();
        QStringList names;
        TQuery indexes;
        indexes.Open(
            "SELECT TRIM(RDB$INDEX_NAME) FROM RDB$INDICES WHERE RDB$SYSTEM_FLAG = 0 AND COALESCE(RDB$INDEX_INACTIVE, 0) = 0");
        for (; !indexes.Eof(); indexes.Next())
            names << indexes.Value(0).toString();
        indexes.Close();
        // Together, because each commit waits for the disk.
        TTransaction transaction;
        for (const QString &name : std::as_const(names))
            ExecSQL("SET STATISTICS INDEX " + name);
        transaction.Commit();
    } catch (const EDatabaseError &error) {
        // Only logged, since statistics affect how fast the program works and not whether it can.
        qWarning("Index statistics: %s (%s)", error.what(), qPrintable(error.Detail()));
    }
}

bool DisableInconsistentTemplates()
{
    // Two headers may share a number, or two lines of one template may. The same line number in
    // different templates is no conflict, hence the pair of columns in the second question.
    if (!HasRow(Repeated("CONFIG_IMPR_CAB", "CIC_ID")) && !HasRow(Repeated("CONFIG_IMPR_DET", "CID_ID, CID_CIC_ID")))
        return true;
    // One statement covers both cases and switches off every header with the number concerned, as
    // nothing tells which of them is the right one. The rows stay, so the next call finds them
    // again and also answers false.
    TTransaction transaction;
    ExecSQL(
        "UPDATE CONFIG_IMPR_CAB SET CIC_ACTIVO = 'N' WHERE CIC_ID IN"
        " (SELECT CIC_ID FROM CONFIG_IMPR_CAB GROUP BY CIC_ID HAVING COUNT(*) > 1)"
        " OR CIC_ID IN (SELECT CID_CIC_ID FROM CONFIG_IMPR_DET GROUP BY CID_ID, CID_CIC_ID HAVING COUNT(*) > 1)");
    transaction.Commit();
    return false;
}

bool IsAnonymised(TDatabase &data)
{
    // Both signs are needed. User 12 must be called "#12", and "zor" is the one other name
    // allowed: a single ordinary login among the users makes the answer false.
    return data
        .Row(
            "SELECT 1 FROM ZOR WHERE APLICACAO LIKE '% - Suporte' AND NOT EXISTS(SELECT 1 FROM USERS"
            " WHERE LOGIN <> 'zor' AND LOGIN <> '#' || CODIGO_UTILIZADOR)")
        .has_value();
}
