#include "backup/loss/comparison.h"

#include "backup/loss/olddata.h"
#include "certification/series.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"

static const QString LostClientDocs = "Documentos de clientes perdidos: ";
static const QString SeriesColumns = "SRS_ID_EMPRESA, SRS_CODIGO, SRS_DESCR, SRS_TIPO";

static int Number(TDatabase &data, const QString &select)
{
    return data.Row(select)->first().toInt();
}

static int LastKey(TDatabase &data)
{
    return int(data.NextValue("GEN_DOC_CAB_CLI", 0));
}

static int NewestDoc(TDatabase &data)
{
    return Number(data, "SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI");
}

static QString Missing(const TRow &row)
{
    const QString from = FormatDocNumber(row.Large("DE"));
    const QString to = FormatDocNumber(row.Large("ATE"));
    return "Falta: " + row.Text("TIPO") + ' ' + (from == to ? from : from + " a " + to);
}

static const QString TypeName =
    "(SELECT MAX(DESCRICAO) FROM TIPOS_DOCUMENTO T WHERE T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO) AS TIPO";

static bool HasLines(TDatabase &data, int doc)
{
    return data.Row("SELECT 1 FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", doc}}).has_value();
}

// A key may also have gone to a posting that was undone.
static bool HadDoc(TOldData &old, int doc)
{
    const auto rows = old.Rows("SELECT NUMERO FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", doc}});
    return !rows || !rows->empty();
}

// Restore

static TSeriesState SeriesOf(const TRow &row, const QString &state)
{
    return {row.Int("SRS_ID_EMPRESA"), row.Text("SRS_CODIGO"), row.Text("SRS_DESCR"), row.Int("SRS_TIPO"), state};
}

// False when they cannot be read.
static bool ListLaterDocs(TOldData &present, int newest, TLoss &loss)
{
    const QString later = " WHERE CODIGO_DOCUMENTO > " + QString::number(newest);
    const auto docs = present.Rows("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI" + later);
    const auto ranges = present.Rows(
        "SELECT " + TypeName + ", DE, ATE, " + SeriesColumns + ", SRS_ACTIVO"
        " FROM (SELECT CODIGO_TIPO, DCC_SRS_ID, MIN(NUMERO) AS DE, MAX(NUMERO) AS ATE FROM DOC_CAB_CLI"
        + later + " GROUP BY ID_EMPRESA + 0, CODIGO_TIPO, DCC_SRS_ID, FLOOR(NUMERO / 1000000)) D"
        " LEFT JOIN DOC_SERIES ON SRS_ID = DCC_SRS_ID ORDER BY D.CODIGO_TIPO, DE");
    if (!docs || !ranges)
        return false;
    for (const TRow &doc : *docs)
        loss.docs << doc.Int("CODIGO_DOCUMENTO");
    for (const TRow &range : *ranges) {
        loss.findings << Missing(range);
        if (range.IsNull("SRS_CODIGO") || range.Text("SRS_ACTIVO") == SeriesState::Inactive)
            continue;
        loss.series.push_back(SeriesOf(range, SeriesState::Suspended));
        loss.repeatsNumbers = true;
    }
    return true;
}

static void CountUnreadableDocs(TOldData &present, int newest, TLoss &loss)
{
    for (int doc = newest + 1; doc <= loss.lastKey; ++doc) {
        if (HadDoc(present, doc))
            loss.docs << doc;
    }
    loss.anySeries = loss.repeatsNumbers = !loss.docs.isEmpty();
}

// A restore must not open what an earlier loss has closed, nor settle one whose documents it does not bring back.
static bool CarrySeriesOver(TOldData &present, int newest, TLoss &loss)
{
    const auto earlier = present.Try([](TDatabase &data) { return ReadLossRecord(data); });
    const auto all = present.Rows("SELECT " + SeriesColumns + ", SRS_ACTIVO FROM DOC_SERIES");
    if (!earlier || !all)
        return false;
    const bool stillLost = earlier->IsPending() && earlier->newestDoc > newest;
    for (const TRow &series : *all) {
        const QString state = series.Text("SRS_ACTIVO");
        if (state == SeriesState::Inactive || (state == SeriesState::Suspended && stillLost))
            loss.series.push_back(SeriesOf(series, state));
    }
    if (stillLost) {
        loss.findings << "Uma perda anterior estava por resolver, e esta cópia não a desfaz.";
        loss.repeatsNumbers |= earlier->repeatsNumbers;
        loss.earlierDoc = earlier->newestDoc;
    }
    return true;
}

TLoss LossByRestoring(const TDatabaseLogin &present, const TDatabaseLogin &restored)
{
    TDatabase copy;
    copy.Connect(restored);
    const int newest = NewestDoc(copy);
    TOldData old(present);
    const auto lastKey = old.Try(LastKey);
    TLoss loss{.lastKey = lastKey.value_or(0)};
    // Data that never came as far as the copy are not those from which it was made.
    const bool continues = lastKey && *lastKey >= newest;
    if (continues && !ListLaterDocs(old, newest, loss))
        CountUnreadableDocs(old, newest, loss);
    if (!loss.docs.isEmpty())
        loss.findings.prepend(LostClientDocs + QString::number(loss.docs.size()));
    if (!CarrySeriesOver(old, newest, loss) || !continues) {
        loss.unknown = loss.anySeries = true;
        loss.findings << "Não é possível saber que documentos foram emitidos depois da cópia restaurada.";
    }
    return loss;
}

// Repair

static QStringList TablesThatLostRows(TOldData &old, TDatabase &repaired)
{
    QStringList tables = TableNames(repaired);
    tables.removeIf([&](const QString &table) {
        const auto count = [&table](TDatabase &data) { return Number(data, "SELECT COUNT(*) FROM " + table); };
        return old.Try(count) == count(repaired);
    });
    return tables;
}

static QString RowsOf(const QString &table)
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
    return words.value(table, "registos da tabela " + table);
}

// Some damage the engine reads over without a word. Then the lines tell of their document.
static QList<int> DroppedDocs(TOldData &old, TDatabase &repaired, int lastKey, bool headersWent)
{
    QSet<int> accounted;
    repaired.Rows("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI", {},
                  [&accounted](const auto &, const QVariantList &row) { return accounted << row[0].toInt(), true; });
    for (const int doc : ReadLossRecord(repaired).droppedDocs)
        accounted << doc;
    QList<int> docs;
    for (int doc = 1; doc <= lastKey; ++doc) {
        if (!accounted.contains(doc) && (HasLines(repaired, doc) || (headersWent && HadDoc(old, doc))))
            docs << doc;
    }
    return docs;
}

static QStringList NumberGaps(TDatabase &data)
{
    QStringList gaps;
    for (const TRow &gap : ReadRowsOf(
             data, "SELECT " + TypeName
                       + ", ANTERIOR + 1 AS DE, NUMERO - 1 AS ATE FROM (SELECT CODIGO_TIPO, NUMERO, LAG(NUMERO, 1,"
                         " FLOOR(NUMERO / 1000000) * 1000000) OVER (PARTITION BY CODIGO_TIPO, DCC_SRS_ID,"
                         " FLOOR(NUMERO / 1000000) ORDER BY NUMERO) AS ANTERIOR FROM DOC_CAB_CLI"
                         " WHERE DCC_SRS_ID + 0 > 0) D WHERE NUMERO > ANTERIOR + 1"))
        gaps << Missing(gap);
    return gaps;
}

// A document that gathers others has their lines, until it is cancelled.
static QStringList DocsWithoutLines(TDatabase &data, const QString &side, std::initializer_list<int> typesWithNone)
{
    QStringList docs;
    for (const TRow &doc : ReadRowsOf(
             data, QString("SELECT %2, NUMERO FROM DOC_CAB_%1 D WHERE CODIGO_TIPO NOT IN %3 AND CODIGO_ESTADO <> %4"
                           " AND NOT EXISTS(SELECT 1 FROM DOC_DUMP_%1 L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO)"
                           " AND NOT EXISTS(SELECT 1 FROM DOC_DUMP_%1 L WHERE L.CODIGO_DOC_ASSOC = D.CODIGO_DOCUMENTO)")
                       .arg(side, TypeName, SQLList(typesWithNone), QString::number(DocState::Cancelled))))
        docs << (side == "CLI" ? "Sem linhas: " : "Sem linhas, de fornecedor: ") + doc.Text("TIPO") + ' '
                    + FormatDocNumber(doc.Large("NUMERO"));
    return docs;
}

TLoss LossByRepairing(const TDatabaseLogin &damaged, const TDatabaseLogin &repaired)
{
    using namespace ClientType;
    TDatabase data;
    data.Connect(repaired);
    TOldData old(damaged);
    const QStringList tables = TablesThatLostRows(old, data);
    for (const char *vital : {"ZOR", "USERS", "EMPRESA", "DOC_SERIES", "TIPOS_DOCUMENTO"}) {
        if (tables.contains(vital))
            throw EDatabaseError(EDatabaseError::Damaged,
                                 "A reparação perderia " + RowsOf(vital) + ", sem os quais não se pode trabalhar.");
    }
    TLoss loss{.byRepair = true, .lastKey = std::max(LastKey(data), old.Try(LastKey).value_or(0))};
    loss.docs = DroppedDocs(old, data, loss.lastKey, tables.contains("DOC_CAB_CLI"));
    QStringList details;
    if (!loss.docs.isEmpty()) {
        loss.anySeries = true;
        loss.findings << LostClientDocs + QString::number(loss.docs.size());
        loss.repeatsNumbers = loss.docs.last() > NewestDoc(data);
        if (loss.repeatsNumbers)
            loss.findings << "Entre eles estão os últimos que foram emitidos.";
        details = NumberGaps(data);
    }
    for (const QString &table : tables) {
        if (table != "DOC_CAB_CLI" || loss.docs.isEmpty())
            loss.findings << "Perderam-se " + RowsOf(table) + '.';
    }
    if (tables.contains("DOC_DUMP_CLI"))
        details += DocsWithoutLines(data, "CLI", {DebitEntry, CreditEntry, ImportExpense});
    if (tables.contains("DOC_DUMP_FORN"))
        details += DocsWithoutLines(data, "FORN", {SupplierType::Payment});
    loss.findings += details;
    return loss;
}
