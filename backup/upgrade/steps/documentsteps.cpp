/*
 * Conversion steps that bring documents, their lines and their series from older versions to the
 * present rules, mostly with SQL on the main database. Each step is a function of its own, and
 * some build on others: the states are turned into situations before they are closed, and closing
 * imported documents needs the mark set there. The steps for clients and for unloading dates work
 * row by row, because their comparison or parsing is done in memory.
 */
#include "backup/upgrade/steps/documentsteps.h"

#include "backup/upgrade/conversionrun.h"
#include "backup/upgrade/tablecopy.h"
#include "certification/taxrules.h"
#include "frame/company/doctypes.h"

namespace Upgrade {

using namespace ClientType;

// Goes behind IN and NOT IN in three steps below, so a type added here changes which documents are
// joined to their lines, keep their stock flags and get them back.
static const QString Composing =
    SQLList({ComposedArticle, ComposedComponents, DecomposedArticle, DecomposedComponents});

void FillRegistrationDates(TConversionRun &run)
{
    // A document without an issue date has nothing to copy and keeps its NULL.
    const QString missing = "DATA_REGISTO IS NULL AND DATA_EMISSAO IS NOT NULL";
    run.UpdateDocs("DATA_REGISTO = DATA_EMISSAO", missing);
    for (const QString table : {"DOC_CAB_CLI_HIST", "DOC_CAB_FORN"})
        ExecSQL("UPDATE " + table + " SET DATA_REGISTO = DATA_EMISSAO WHERE " + missing);
}

void AddDocTypes(TConversionRun &)
{
    GiveDocTypesToCompanies(TDatabase::Main());
}

void AddCashVatSeries(TConversionRun &run)
{
    // Each company that has series gets one more, under the first free code from 50 to 99. With 50
    // and 51 taken it is 52; with all of them taken the company gets none.
    constexpr int FirstCode = 50;
    constexpr int LastCode = 99;
    if (!run.HadTable("DOC_SERIES"))
        return;
    for (const TRow &company : ReadRows("SELECT ID_EMPRESA FROM EMPRESA"
                                        " WHERE ID_EMPRESA IN (SELECT SRS_ID_EMPRESA FROM DOC_SERIES)")) {
        for (int code = FirstCode; code <= LastCode; ++code) {
            TParams series{{"SRS_ID_EMPRESA", company.Int("ID_EMPRESA")}, {"SRS_CODIGO", QString::number(code)}};
            if (RowExists(
                    "SELECT 1 FROM DOC_SERIES WHERE SRS_ID_EMPRESA = :SRS_ID_EMPRESA AND SRS_CODIGO = :SRS_CODIGO",
                    series))
                continue;
            // Added only now, since the query above knows just the company and the code.
            series.Add({{"SRS_DESCR", "IVA de caixa"}, {"SRS_TIPO", SeriesKind::CashVAT}});
            InsertRow("DOC_SERIES", series);
            break;
        }
    }
}

// States that are gone. All but one said where a document stood in the workshop.
constexpr int FormerImported = 7;
// The name becomes the description of the situation, and an existing situation is found by it.
// Another spelling would add a second one beside it.
constexpr std::pair<int, const char *> FormerStates[] = {
    {2, "Adiado"},    {8, "Em processam."},  {9, "A aguardar"},       {10, "A reparar"},
    {11, "Reparado"}, {12, "No fornecedor"}, {13, "Contact. cliente"}};

// Has to run before CloseDocsInFormerStates, which overwrites the state codes that are read here.
// A situation is made once for each company and name: the first run over state 10 inserts "A
// reparar" if the company lacks it, and all its documents in that state get the same SIT_ID.
void TurnStatesIntoSituations(TConversionRun &)
{
    for (const auto &[state, name] : FormerStates) {
        for (const TRow &company : ReadRows("SELECT DISTINCT ID_EMPRESA FROM DOC_CAB_CLI WHERE CODIGO_ESTADO = :ESTADO",
                                            {{"ESTADO", state}})) {
            const TParams situation{{"SIT_ID_EMPRESA", company.Int("ID_EMPRESA")}, {"SIT_DESCR", name}};
            const QVariant known = ReadValue(
                "SELECT SIT_ID FROM SITUACOES WHERE SIT_ID_EMPRESA = :SIT_ID_EMPRESA AND SIT_DESCR = :SIT_DESCR",
                situation);
            ExecSQL(
                "UPDATE DOC_CAB_CLI SET DCC_SIT_ID = :SITUACAO WHERE ID_EMPRESA = :EMPRESA AND CODIGO_ESTADO = :ESTADO",
                {{"SITUACAO", known.isNull() ? InsertRow("SITUACOES", situation, "SIT_ID") : known.toInt()},
                 {"EMPRESA", company.Int("ID_EMPRESA")},
                 {"ESTADO", state}});
        }
    }
    // This state becomes a mark instead of a situation. CloseImportedDocs goes by the mark, as the
    // code itself is lost when the state is closed.
    ExecSQL("UPDATE DOC_CAB_CLI SET DCC_IMPORTED = 'S' WHERE CODIGO_ESTADO = :ESTADO", {{"ESTADO", FormerImported}});
}

void CloseDocsInFormerStates(TConversionRun &)
{
    // These are the codes of FormerStates together with FormerImported: 2, 7 and 8 to 13.
    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = :FECHADO WHERE CODIGO_ESTADO = 2 OR CODIGO_ESTADO BETWEEN 7 AND 13",
            {{"FECHADO", DocState::Closed}});
}

void CloseImportedDocs(TConversionRun &)
{
    // Invoices and simplified invoices keep their state, and a cancelled document stays cancelled.
    ExecSQL(
        "UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = :FECHADO WHERE DCC_IMPORTED = 'S' AND CODIGO_ESTADO <> :ANULADO"
        " AND CODIGO_TIPO NOT IN "
            + SQLList({Invoice, SimplifiedInvoice}),
        {{"FECHADO", DocState::Closed}, {"ANULADO", DocState::Cancelled}});
}

// One version called those cancelled that were closed.
void ReviveWorkSheets(TConversionRun &)
{
    // A line points to its work sheet by the negative code: sheet 25 is looked for as DOC_ASS =
    // -25. One line in a document that is not cancelled makes the sheet 'Importado'. TRIM keeps
    // 'Fechada' from being padded with blanks to the length of 'Importado', as the literals are
    // CHAR.
    ExecSQL(
        "UPDATE OBRAS O SET SITUACAO = IIF(EXISTS("
        "SELECT 1 FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
        " WHERE L.DOC_ASS = -O.CODIGO_FOLHA_OBRA AND D.CODIGO_ESTADO <> :ANULADO), 'Importado', TRIM('Fechada'))"
        " WHERE SITUACAO = 'Anulada'",
        {{"ANULADO", DocState::Cancelled}});
    ExecSQL("UPDATE OBRAS SET SITUACAO_ANTERIOR = '' WHERE SITUACAO_ANTERIOR = 'Anulada'");
}

// No index finds a tax number whatever its spaces, so the clients are looked up in memory.
void FindClientsOfDocs(TConversionRun &run)
{
    using TClients = QHash<QString, int>;
    // Company and number without spaces, and the trimmed name if wanted: '123 456 789' in company
    // 1 gives '1 123456789'. The company is part of the key, so no document gets the client of
    // another company.
    const auto keyOf = [](const TRow &row, bool withName) {
        const QString key = row.Text("ID_EMPRESA") + ' ' + row.Text("CLIENTE_NIF").remove(' ');
        return withName ? key + ' ' + row.Text("CLIENTE_NOME").trimmed() : key;
    };
    // The first row with a key wins and later ones are ignored. The order of the calls below
    // therefore gives subscriptions precedence over the client file.
    const auto add = [&keyOf](TClients &clients, const QString &columnsAndTable, bool withName) {
        ForEachRow("SELECT ID_EMPRESA, CODIGO_CLIENTE, " + columnsAndTable, {}, [&](const TRow &row) {
            if (!row.IsNull("CODIGO_CLIENTE") && !row.IsNull("CLIENTE_NIF") && !clients.contains(keyOf(row, withName)))
                clients[keyOf(row, withName)] = row.Int("CODIGO_CLIENTE");
        });
    };
    const QString ofSubscriptions = "CLIENTE_NIF, CLIENTE_NOME FROM DOC_CAB_CLI_AV";
    TClients byName;
    TClients byNumber;
    add(byName, ofSubscriptions, true);
    add(byName, "CONTRIBUINTE AS CLIENTE_NIF, NOME AS CLIENTE_NOME FROM CLIENTES", true);
    // The final consumer's is everybody's.
    add(byNumber, ofSubscriptions + " WHERE REPLACE(CLIENTE_NIF, ' ', '') NOT IN ('', '" + FinalConsumerNIF + "')",
        false);

    // The count and the loop share this condition, so that the progress ends at its total.
    const QString docs = " FROM DOC_CAB_CLI WHERE CODIGO_CLIENTE IS NULL AND CLIENTE_NIF IS NOT NULL";
    const qint64 count = ReadValue("SELECT COUNT(*)" + docs).toLongLong();
    qint64 done = 0;
    ForEachRow("SELECT CODIGO_DOCUMENTO, ID_EMPRESA, CLIENTE_NIF, CLIENTE_NOME" + docs, {}, [&](const TRow &doc) {
        const int code = doc.Int("CODIGO_DOCUMENTO");
        // Number and name together are tried first, then the number alone. With neither found the
        // value is -1, and the document stays without a client.
        if (const int client = byName.value(keyOf(doc, true), byNumber.value(keyOf(doc, false), -1)); client >= 0) {
            run.ChangeDoc(
                code, [&] { UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", code}}, {{"CODIGO_CLIENTE", client}}); });
        }
        run.Advance(++done, count);
    });
}

// Their lines were stored under the code before their header's. None of those versions sealed them.
void JoinCompositionsToLines(TConversionRun &)
{
    // A header without lines moves down by one code if that code is free: header 101 becomes 100,
    // where its lines are. The ascending order matters for neighbours: once 101 has moved, 102 can
    // take its place, while the other way round it would find 101 occupied.
    for (const TRow &doc : ReadRows(
             "SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI D WHERE COALESCE(DCC_CHK, '') = '' AND CODIGO_TIPO IN "
             + Composing + " AND NOT EXISTS(SELECT 1 FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO)"
             + " ORDER BY CODIGO_DOCUMENTO")) {
        const int code = doc.Int("CODIGO_DOCUMENTO");
        if (!RowExists("SELECT 1 FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", code - 1}}))
            UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", code}}, {{"CODIGO_DOCUMENTO", code - 1}});
    }
}

void DropScratchBill(TConversionRun &)
{
    for (const QString table : {"DOC_CAB_CLI_TMP", "DOC_DUMP_CLI_TMP"})
        ExecSQL("DELETE FROM " + table + " WHERE CODIGO_DOCUMENTO = -1000");
}

void FillIssueTimes(TConversionRun &)
{
    // Adds the time of day of the registration to the issue date: 14:30:15 is 50400 + 1800 + 15 =
    // 52215 seconds. FLOOR drops the fraction that Firebird gives with the seconds. A NULL in
    // DATA_REGISTO makes the result NULL, so FillRegistrationDates belongs before this step.
    ExecSQL(
        "UPDATE DOC_CAB_CLI SET DCC_DATA_HORA_EMIS = DATEADD(EXTRACT(HOUR FROM DATA_REGISTO) * 3600"
        " + EXTRACT(MINUTE FROM DATA_REGISTO) * 60 + FLOOR(EXTRACT(SECOND FROM DATA_REGISTO)) SECOND TO DATA_EMISSAO)");
    ExecSQL("UPDATE DOC_CAB_FORN SET DCF_DATA_HORA_EMIS = DATA_EMISSAO");
    ExecSQL("UPDATE MOVIMENTOS SET MOV_NEW_DATE = MOV_DATA");
}

// They were written as the workstation's region had it.
static QDate UnloadingDate(const QString &text)
{
    // A format has to fit the whole text, and with slashes the day is tried first: "5/3/2019" is 5
    // March, while "2019/3/5" fails there and is read by the fourth format.
    for (const char *format : {"d-M-yyyy", "d/M/yyyy", "d.M.yyyy", "yyyy/M/d", "yyyy-M-d"}) {
        if (const QDate date = QDate::fromString(text.trimmed(), format); date.isValid())
            return date;
    }
    return {};
}

void NormalizeUnloadingDates(TConversionRun &)
{
    for (const TRow &row :
         ReadRows("SELECT CODIGO_DOCUMENTO, DATA_DESCARGA FROM DOC_CAB_CLI_EXTRA WHERE DATA_DESCARGA <> ''")) {
        // Text that fits no format is left as it was written. The form written here is one that
        // UnloadingDate reads, so a second run changes nothing.
        if (const QDate date = UnloadingDate(row.Text("DATA_DESCARGA")); date.isValid()) {
            UpdateRow("DOC_CAB_CLI_EXTRA", {{"CODIGO_DOCUMENTO", row.Int("CODIGO_DOCUMENTO")}},
                      {{"DATA_DESCARGA", date.toString("dd-MM-yyyy")}});
        }
    }
}

// The flag of a line was its article's, and the document decided whether anything moved. Composing always did.
void MarkWhatLinesMoved(TConversionRun &run)
{
    if (run.HasPresentRules())
        return;
    // Common to both updates. It clears the flag of lines without an article or a quantity, and of
    // those in documents that moved nothing. The two brackets left open here are closed by each
    // statement below.
    const QString clear =
        " L SET MOVIMENTA_STOCK = 'N' WHERE MOVIMENTA_STOCK <> 'N'"
        " AND (ID_ARTIGO <= 0 OR COALESCE(QUANTIDADE, 0) = 0 OR EXISTS(SELECT 1 FROM ";
    // The + 0 keeps Firebird from using an index on the type. Composing documents are left out, so
    // their lines keep the flag whatever their type's STOCK says.
    ExecSQL("UPDATE DOC_DUMP_CLI" + clear
            + "DOC_CAB_CLI D JOIN TIPOS_DOCUMENTO T ON T.ID_EMPRESA = D.ID_EMPRESA AND T.CODIGO_TIPO = D.CODIGO_TIPO"
            + " WHERE D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO AND T.STOCK <> 'S' AND D.CODIGO_TIPO + 0 NOT IN "
            + Composing + "))");
    ExecSQL("UPDATE DOC_DUMP_FORN" + clear
            + "DOC_CAB_FORN D WHERE D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO AND D.CTRLSTOCK = 'N'))");
}

// The conversions to these versions took the flag from them, and the stock file left them out.
void MarkComposedGoods(TConversionRun &)
{
    // Gives the flag back only where the article itself moves stock and the line has a quantity,
    // so other lines of a composition stay at 'N'.
    ExecSQL(
        "UPDATE DOC_DUMP_CLI L SET MOVIMENTA_STOCK = 'S' WHERE MOVIMENTA_STOCK = 'N' AND COALESCE(QUANTIDADE, 0) <> 0"
        " AND EXISTS(SELECT 1 FROM ARTIGOS A WHERE A.ID_ARTIGO = L.ID_ARTIGO AND A.MOVIMENTA_STOCK = 'S')"
        " AND EXISTS(SELECT 1 FROM DOC_CAB_CLI D WHERE D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO AND D.CODIGO_TIPO + 0 IN "
        + Composing + ')');
}

}  // namespace Upgrade
