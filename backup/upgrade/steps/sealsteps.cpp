/*
 * Carries the seals of client documents, and what depends on them, over from an older database.
 * AdoptKeys settles the keys, MarkUnsealedDocs sets where the unsealed documents end, and
 * KeepLastDocs takes over or rebuilds the record of the last documents. Steps that rewrite rows of
 * DOC_CAB_CLI do so inside run.ChangeDoc, while the side tables are written directly.
 * ReportBrokenSeals turns the codes gathered in the run into a notice, so it belongs after the
 * steps that may add to them.
 */
#include "backup/upgrade/steps/sealsteps.h"

#include "backup/ground/catalog.h"
#include "backup/upgrade/conversionrun.h"
#include "certification/keysetup.h"
#include "certification/lastdocs.h"
#include "certification/seal.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/appprops.h"

namespace Upgrade {

// Below this version MarkUnsealedDocs counts all documents present as unsealed.
constexpr int FirstVersionWithSeals = 172;

void AdoptKeys(TConversionRun &run)
{
    // Asked before SettleKeys, so that the answer is about the database as it arrived, whatever
    // that call does to the table.
    const bool hasKeys = RowExists("SELECT 1 FROM CHAVES_SELO");
    const KeyState state = SettleKeys();
    // A seal of today names its key before a colon.
    if (hasKeys || !RowExists("SELECT 1 FROM DOC_CAB_CLI WHERE DCC_CHK <> '' AND DCC_CHK NOT CONTAINING ':'"))
        return;
    // Reached only when the database came without keys but with seals in the older form. The state
    // decides whether keys are replaced or just the old seals accepted; the notice is the same.
    if (state == KeyState::Missing)
        ReplaceLostKeys();
    else
        AcceptLostSeals();
    run.report.notices
        << "Há documentos com selos de uma versão anterior, que esta não consegue verificar.\r\r"
           "Podem ser usados como os outros. As senhas da AT e das plataformas devem ser indicadas de novo.";
}

void MarkUnsealedDocs(TConversionRun &run)
{
    // Read here because the property is deleted further down, and its form decides the case: "57"
    // survives the trip through toInt() and is left alone, while a text that is no plain number
    // comes back as "0" and differs.
    const QString mark = GetAppProp("LOG_TYPE", AppPropOwner::Everybody).prop1;
    QString last;
    // Without seals the last document of all is the mark. In the next case it is the one before
    // the first seal: if codes run from 1 to 10 and the first seal is on 8, the mark is 7; with no
    // seal at all it is 10. An empty table gives null, hence 0.
    if (run.Version() < FirstVersionWithSeals) {
        last = "SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI";
    } else if (!run.HadTable("CHAVES_SELO") && mark != QString::number(mark.toInt()) && !mark.isEmpty()) {
        // The older mark is enciphered under a key that is gone. It stood where the seals begin.
        last =
            "SELECT COALESCE(MIN(IIF(DCC_CHK <> '', CODIGO_DOCUMENTO, NULL)) - 1, MAX(CODIGO_DOCUMENTO))"
            " FROM DOC_CAB_CLI";
    } else {
        return;
    }
    run.RequireSealKey();
    // The old property goes before the new mark is set, so the delete cannot remove anything that
    // SetLastUnsealedDoc writes.
    ExecSQL("DELETE FROM APP_PROPS WHERE PROPNAME = 'LOG_TYPE'");
    SetLastUnsealedDoc(ReadValue(last).toInt());
}

void RenewEarlySeals(TConversionRun &run)
{
    const QStringList codes = ReadNames(
        TDatabase::Main(), "SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI WHERE DCC_APP_VER IN (88, 89) AND DCC_CHK <> ''");
    for (qsizetype i = 0; i < codes.size(); ++i) {
        // The change is empty on purpose: passing the document through ChangeDoc is all this step
        // needs.
        run.ChangeDoc(codes[i].toInt(), [] {});
        run.Advance(i + 1, codes.size());
    }
}

// The columns of the three addresses of a document, of which older versions had only that of delivery.
static TParams Addresses(const TRow &doc)
{
    using namespace ClientType;
    TParams columns;
    // The target list has one name more than the source: its last column takes the country, which
    // comes as a number and not from the row.
    const auto set = [&](const QStringList &to, const QStringList &from, int country) {
        for (qsizetype i = 0; i < from.size(); ++i)
            columns.insert(to[i], doc.Value(from[i]));
        columns.Set(to.last(), country);
    };
    static const QStringList billing{"DCC_MORADA_FAT", "DCC_LOCAL_FAT", "DCC_CPOSTAL_FAT", "DCC_ID_NACION_FAT"};
    static const QStringList loading{"DCC_MORADA_CAR", "DCC_LOCAL_CAR", "DCC_CPOSTAL_CAR", "DCC_ID_NACION_CAR"};
    static const QStringList delivery{"MORADA_ENT", "LOCAL_ENT", "CPOSTAL_ENT", "DCC_ID_NACION_ENT"};
    static const QStringList ofDoc = delivery.first(3);
    static const QStringList ofParty{"MORADA", "LOCALIDADE", "CODIGO_POSTAL"};
    static const QStringList ofCompany{"MORADA2", "LOCALIDADE2", "COD_POSTAL2"};

    // A party that is not found gives 0 too, and so counts as Portuguese.
    const int country = doc.Int("ID_NACION") == 0 ? Portugal : doc.Int("ID_NACION");
    set(billing, doc.Text("MORADA").isEmpty() ? ofDoc : ofParty, country);
    set(delivery, ofDoc, country);
    const auto type = TClientType(doc.Int("CODIGO_TIPO"));
    // Goods that come in are loaded at the other party's address and delivered to the company, so
    // delivery is set a second time. Other documents load at the company, except the three types
    // below, which move no goods and get no loading columns.
    if (BringsGoodsIn(type) || type == SupplierOrder) {
        set(loading, ofDoc, country);
        set(delivery, ofCompany, Portugal);
    } else if (!IsOneOf(type, {Receipt, CashVATRectification, Compensation})) {
        set(loading, ofCompany, Portugal);
    }
    return columns;
}

// A null billing address marks a row as not yet split, so rows already filled are passed over. The
// condition is appended to the WHERE and must start with AND and use the alias D, or be empty.
static void SplitAddressesOf(TConversionRun &run, const QString &table, const QString &condition)
{
    const QString where = " WHERE D.DCC_MORADA_FAT IS NULL" + condition;
    const qint64 count = ReadValue("SELECT COUNT(*) FROM " + table + " D" + where).toLongLong();
    qint64 done = 0;
    // The "client" of an order to a supplier is that supplier.
    ForEachRow(
        "SELECT D.CODIGO_DOCUMENTO, D.CODIGO_TIPO, D.MORADA_ENT, D.LOCAL_ENT, D.CPOSTAL_ENT,"
        " E.MORADA2, E.LOCALIDADE2, E.COD_POSTAL2, COALESCE(C.MORADA, F.MORADA) AS MORADA,"
        " COALESCE(C.LOCALIDADE, F.LOCALIDADE) AS LOCALIDADE,"
        " COALESCE(C.CODIGO_POSTAL, F.CODIGO_POSTAL) AS CODIGO_POSTAL, COALESCE(C.ID_NACION, F.ID_NACION) AS ID_NACION"
        " FROM "
            + table + " D LEFT JOIN EMPRESA E ON E.ID_EMPRESA = D.ID_EMPRESA"
            + " LEFT JOIN CLIENTES C ON C.CODIGO_CLIENTE = D.CODIGO_CLIENTE AND D.CODIGO_TIPO <> :ENCOMENDA"
            + " LEFT JOIN FORNECEDORES F ON F.CODIGO_FORNECEDOR = D.CODIGO_CLIENTE AND D.CODIGO_TIPO = :ENCOMENDA"
            + where,
        {{"ENCOMENDA", ClientType::SupplierOrder}}, [&](const TRow &doc) {
            const int code = doc.Int("CODIGO_DOCUMENTO");
            const auto write = [&] { UpdateRow(table, {{"CODIGO_DOCUMENTO", code}}, Addresses(doc)); };
            // Only the main table goes through ChangeDoc; the other two are updated directly.
            table == "DOC_CAB_CLI" ? run.ChangeDoc(code, write) : write();
            run.Advance(++done, count);
        });
}

void SplitAddresses(TConversionRun &run)
{
    using namespace ClientType;
    // In Firebird the "+ 0" keeps an index on the type from being used for this condition.
    SplitAddressesOf(run, "DOC_CAB_CLI",
                     " AND (D.CODIGO_TIPO + 0 < " + QString::number(InvoiceReceipt) + " OR D.CODIGO_TIPO + 0 IN "
                         + SQLList({SupplierOrder, CashVATRectification, Compensation, ConsignmentGuide}) + ")");
    SplitAddressesOf(run, "DOC_CAB_CLI_AV", {});
    SplitAddressesOf(run, "DOC_CAB_CLI_TMP", {});
}

void KeepLastDocs(TConversionRun &run)
{
    // A record kept by the older database comes first. Only without that column does the key
    // decide: if this workstation holds the database's key, the present record is accepted,
    // otherwise it is built anew.
    if (HasColumn(run.Older(), "TIPOS_DOCUMENTO", "ULTIMOS")) {
        // The rows of the program's types come with it.
        for (const TRow &type : ReadRowsOf(run.Older(),
                                           "SELECT CODIGO_TIPO, ULTIMOS FROM TIPOS_DOCUMENTO"
                                           " WHERE ID_EMPRESA = -1 AND ULTIMOS <> ''"))
            ExecSQL(
                "UPDATE TIPOS_DOCUMENTO SET ULTIMOS = :ULTIMOS WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :CODIGO_TIPO",
                type.Columns());
    } else if (WorkstationSealKey().id == DatabaseSealId()) {
        AcceptLastDocs();
    } else {
        RememberLastDocs();
    }
}

void ReportBrokenSeals(TConversionRun &run)
{
    // Sorted by code, because a set has no order to rely on. Each code must still have its
    // document, as the row is taken below without a check; a missing type only leaves the name
    // blank.
    QList<int> codes = run.BrokenSeals().values();
    std::ranges::sort(codes);
    QStringList names;
    for (const int code : std::as_const(codes)) {
        const TRow doc = ReadRow(
                             "SELECT T.DESCRICAO, D.NUMERO FROM DOC_CAB_CLI D LEFT JOIN TIPOS_DOCUMENTO T"
                             " ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO WHERE D.CODIGO_DOCUMENTO = :DOC",
                             {{"DOC", code}})
                             .value();
        names << doc.Text("DESCRICAO") + ' ' + FormatDocNumber(doc.Large("NUMERO"));
    }
    run.NoticeOf(names, "Documentos que já estavam diferentes do original, e que não podem ser impressos",
                 "Diferente do original");
}

}  // namespace Upgrade
