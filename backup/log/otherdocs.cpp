/*
 * Records in the backup log which numbered documents besides the certified ones a business has,
 * and later finds those that are gone. RecordOtherDocs and RecordAbsent write one row of
 * LOG_HST_OTHERS for each table, with count, sum and highest key beside a packed list.
 * MissingOtherDocs compares the figures first and unpacks the list only if they differ.
 * LostParties and LostLines work the other way round: they find what is absent now and subtract
 * what the record already listed as absent.
 */
#include "backup/log/otherdocs.h"

#include "backup/ground/catalog.h"
#include "frame/company/doctypes.h"

#include <QIODevice>
#include <QSet>

// RecordDocs inserts without naming the columns, so their order here is part of its statement. The
// trigger removes the rows of both detail tables along with their record. SET TERM makes ^ end a
// statement for a while, because the trigger's body has semicolons of its own.
const char OtherDocsSchema[] = R"(
    CREATE TABLE LOG_HST_OTHERS (HSTO_HST_ID INTEGER, HSTO_TABLE VARCHAR(31), HSTO_COUNT INTEGER,
        HSTO_SUM DOUBLE PRECISION, HSTO_NEWEST INTEGER, HSTO_DOCS BLOB SUB_TYPE 0);
    SET TERM ^ ;
    CREATE OR ALTER TRIGGER LOG_HST_DEL FOR LOG_HST BEFORE DELETE AS
        BEGIN
            DELETE FROM LOG_HST_DET WHERE HSTD_HST_ID = OLD.HST_ID;
            DELETE FROM LOG_HST_OTHERS WHERE HSTO_HST_ID = OLD.HST_ID;
        END^
    SET TERM ; ^
)";

// NumberedTables puts this right after NOT IN, so the text has to come with its brackets. The
// types listed here are thereby left out of what RecordOtherDocs writes.
QString CertifiedTypes()
{
    using namespace ClientType;
    return SQLList({Invoice, DebitNote, CreditNote, SimplifiedInvoice, TransportGuide, DeliveryGuide, ReturnNote,
                    ConsignmentGuide});
}

namespace {

// type is an SQL expression: a column, or a constant for OBRAS, whose rows all count as one type.
// The + 0 in the condition keeps Firebird from using an index on that column.
struct TNumberedTable
{
    QString name;
    QString key;
    QString type;
    QString condition = "NUMERO + 0 > 0";

    QString From(const char *what) const { return QString("SELECT %1 FROM %2 WHERE ").arg(what, name) + condition; }
};

const std::vector<TNumberedTable> &NumberedTables()
{
    // Import expenses are made anew by each calculation.
    static const std::vector<TNumberedTable> tables{
        {"DOC_CAB_CLI", "CODIGO_DOCUMENTO", "CODIGO_TIPO",
         QString("NUMERO + 0 > 0 AND CODIGO_TIPO + 0 <> %1 AND CODIGO_TIPO + 0 NOT IN ").arg(ClientType::ImportExpense)
             + CertifiedTypes()},
        {"DOC_CAB_FORN", "CODIGO_DOCUMENTO", "CODIGO_TIPO"},
        {"OBRAS", "CODIGO_FOLHA_OBRA", QString::number(ClientType::WorkSheet)}};
    return tables;
}

// Who is named where. An order to a supplier names him in the place of a client.
struct TNaming
{
    QString table;
    QString key;
    QString select;
};

const std::vector<TNaming> &Namings()
{
    // %1 stays open for the comparison: <> selects the documents that name clients, = the orders
    // to suppliers, whose CODIGO_CLIENTE is then looked up in FORNECEDORES.
    const QString clientDocs = "SELECT DISTINCT CODIGO_CLIENTE + 0 FROM DOC_CAB_CLI WHERE CODIGO_TIPO + 0 %1 "
                               + QString::number(ClientType::SupplierOrder);
    static const std::vector<TNaming> namings{
        {"CLIENTES", "CODIGO_CLIENTE", clientDocs.arg("<>")},
        {"FORNECEDORES", "CODIGO_FORNECEDOR",
         clientDocs.arg("=") + " UNION SELECT DISTINCT CODIGO_FORNECEDOR + 0 FROM DOC_CAB_FORN"},
        {"ARTIGOS", "ID_ARTIGO",
         "SELECT DISTINCT ID_ARTIGO + 0 FROM DOC_DUMP_CLI UNION SELECT DISTINCT ID_ARTIGO + 0 FROM DOC_DUMP_FORN"}};
    return namings;
}

}  // namespace

static std::vector<TNumberedDoc> ReadDocs(const TNumberedTable &table, TDatabase &data)
{
    std::vector<TNumberedDoc> docs;
    data.Rows(QString("SELECT %1, ID_EMPRESA, %2, NUMERO FROM %3 WHERE %4")
                  .arg(table.key, table.type, table.name, table.condition),
              {}, [&](const auto &, const QVariantList &row) {
                  docs.push_back({table.name, row[0].toInt(), row[1].toInt(), row[2].toInt(), row[3].toLongLong()});
                  return true;
              });
    return docs;
}

// Column by column, which packs to a tenth.
static QByteArray Packed(const std::vector<TNumberedDoc> &docs)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    for (const auto field : {&TNumberedDoc::key, &TNumberedDoc::company, &TNumberedDoc::type}) {
        // Writes the difference to the document before: keys 100, 101 and 103 become 100, 1 and 2.
        // last starts at 0 again for each column.
        for (int last = 0; const TNumberedDoc &doc : docs)
            stream << doc.*field - std::exchange(last, doc.*field);
    }
    for (const TNumberedDoc &doc : docs)
        stream << doc.number;
    return qCompress(bytes, 1);
}

// The bytes hold neither table nor count, so both must come from the row they were stored in. The
// columns are read in the order in which Packed wrote them, and a change to one needs the same
// change to the other.
static std::vector<TNumberedDoc> Unpacked(const QString &table, qsizetype count, const QByteArray &packed)
{
    std::vector<TNumberedDoc> docs(count, {.table = table});
    const QByteArray bytes = qUncompress(packed);
    QDataStream stream(bytes);
    for (const auto field : {&TNumberedDoc::key, &TNumberedDoc::company, &TNumberedDoc::type}) {
        // Turns the differences back into values: after 101 a stored 2 becomes 103, which is then
        // the base for the next one.
        for (int last = 0; TNumberedDoc & doc : docs) {
            stream >> doc.*field;
            last = doc.*field += last;
        }
    }
    for (TNumberedDoc &doc : docs)
        stream >> doc.number;
    return docs;
}

static void RecordDocs(TDatabase &log, int record, const QString &table, const std::vector<TNumberedDoc> &docs)
{
    // A double holds whole numbers exactly up to 2^53, so below that the sum is the same in
    // whatever order the rows come, and MissingOtherDocs can compare it for equality.
    double sum = 0;
    int newest = 0;
    for (const TNumberedDoc &doc : docs) {
        sum += doc.key;
        newest = std::max(newest, doc.key);
    }
    log.Execute("INSERT INTO LOG_HST_OTHERS VALUES (:RECORD, :TABLE, :COUNT, :SUM, :NEWEST, :DOCS)",
                {{"RECORD", record},
                 {"TABLE", table},
                 {"COUNT", qint64(docs.size())},
                 {"SUM", sum},
                 {"NEWEST", newest},
                 {"DOCS", Packed(docs)}});
}

// A table without documents gets its row too, with count, sum and newest key at 0. Where a record
// has no row, MissingOtherDocs passes over the table.
void RecordOtherDocs(TDatabase &log, int record, TDatabase &business)
{
    for (const TNumberedTable &table : NumberedTables())
        RecordDocs(log, record, table.name, ReadDocs(table, business));
}

// Those whom documents name but who are not in their own table. A table with nobody absent gets no
// entry.
static QMap<QString, QList<int>> AbsentParties(TDatabase &data)
{
    QMap<QString, QList<int>> absent;
    for (const TNaming &naming : Namings()) {
        // The names first: whoever is entered and named meanwhile is there when his table is read.
        const QSet<int> named = ReadKeys(data, naming.select);
        // An index may still list what its table has lost.
        QList<int> lost = (named - ReadKeys(data, "SELECT " + naming.key + " + 0 FROM " + naming.table)).values();
        lost.removeIf([](int key) { return key <= 0; });
        std::ranges::sort(lost);
        if (!lost.isEmpty())
            absent[naming.table] = lost;
    }
    return absent;
}

// Uses the format of the documents for bare keys. Only table and key are set, and only the keys
// are looked at when such a list is read back.
static void RecordKeys(TDatabase &log, int record, const QString &table, const QList<int> &keys)
{
    std::vector<TNumberedDoc> docs;
    for (const int key : keys)
        docs.push_back({.table = table, .key = key});
    RecordDocs(log, record, table, docs);
}

static const QString LinesTable = "DOC_DUMP_CLI";

void RecordAbsent(TDatabase &log, int record, TDatabase &business)
{
    const QMap<QString, QList<int>> absent = AbsentParties(business);
    // An empty list is recorded as well. It tells LostParties that nobody was absent, whereas a
    // missing row would mean that the record does not tell.
    for (const TNaming &naming : Namings())
        RecordKeys(log, record, naming.table, absent.value(naming.table));
    QList<int> docs;
    for (const TDocWithoutLines &doc : FindDocsWithoutLines(business))
        docs << doc.key;
    RecordKeys(log, record, LinesTable, docs);
}

std::optional<std::vector<TNumberedDoc>> RecordedDocs(TDatabase &log, int record, const QString &table)
{
    const auto row =
        log.Row("SELECT HSTO_COUNT, HSTO_DOCS FROM LOG_HST_OTHERS WHERE HSTO_HST_ID = :RECORD AND HSTO_TABLE = :TABLE",
                {{"RECORD", record}, {"TABLE", table}});
    // nullopt means that the record says nothing of this table, an empty list that there was
    // nothing to note.
    return row ? std::optional(Unpacked(table, row->at(0).toLongLong(), row->at(1).toByteArray())) : std::nullopt;
}

std::vector<TNumberedDoc> MissingOtherDocs(TDatabase &log, int record, TDatabase &data, const TKeysByTable &settled)
{
    std::vector<TNumberedDoc> missing;
    // A backup to be restored may be older than some of them.
    const QStringList present = TableNames(data);
    for (const TNumberedTable &table : NumberedTables()) {
        const auto known = log.Row(
            "SELECT HSTO_COUNT, HSTO_SUM, HSTO_NEWEST FROM LOG_HST_OTHERS WHERE HSTO_HST_ID = :RECORD AND HSTO_TABLE = :TABLE",
            {{"RECORD", record}, {"TABLE", table.name}});
        if (!known || !present.contains(table.name))
            continue;
        // Nearly always that is all there is to read, and no key leaves the engine.
        const QVariantList sums =
            *data.Row(QString("SELECT COUNT(*), SUM(%1 * 1E0) FROM %2 WHERE %1 + 0 <= :NEWEST AND %3")
                          .arg(table.key, table.name, table.condition),
                      {{"NEWEST", known->at(2)}});
        // Keys above the recorded newest one are left out, so documents made since do not matter.
        // Keys 3, 4 and 6 are recorded as count 3 and sum 13; with 4 gone the data give 2 and 9.
        // Without documents SUM is NULL, which reads as 0 and so agrees with a record of none.
        if (sums[0].toLongLong() == known->at(0).toLongLong() && sums[1].toDouble() == known->at(1).toDouble())
            continue;
        // Read without the table's condition, so a document whose type or number changed still
        // counts as present although it altered the sums.
        const QSet<int> accounted =
            ReadKeys(data, "SELECT " + table.key + " FROM " + table.name).unite(settled[table.name]);
        // The row was found above when its sums were read, so recorded is expected to have a
        // value.
        const auto recorded = RecordedDocs(log, record, table.name);
        std::ranges::copy_if(*recorded, std::back_inserter(missing),
                             [&accounted](const TNumberedDoc &doc) { return !accounted.contains(doc.key); });
    }
    std::ranges::sort(missing, {},
                      [](const TNumberedDoc &doc) { return std::tuple(doc.table, doc.company, doc.type, doc.number); });
    return missing;
}

QMap<QString, QList<int>> LostParties(TDatabase &log, int record, TDatabase &data, bool repaired)
{
    // Begins with all who are absent now and takes away those who were absent at the time of the
    // record: with 5 and 9 now and 5 then, only 9 is lost.
    QMap<QString, QList<int>> lost = AbsentParties(data);
    for (const TNaming &naming : Namings()) {
        const auto known = RecordedDocs(log, record, naming.table);
        // Without a list nobody can tell who was absent before. After a repair the absent ones
        // count all the same, otherwise none does.
        if (!known)
            return repaired ? lost : QMap<QString, QList<int>>();
        for (const TNumberedDoc &party : *known)
            lost[naming.table].removeOne(party.key);
    }
    lost.removeIf([](const auto &parties) { return parties.value().isEmpty(); });
    return lost;
}

std::vector<TDocWithoutLines> LostLines(TDatabase &log, int record, TDatabase &data)
{
    const auto known = RecordedDocs(log, record, LinesTable);
    const int lastWhole = LastWholeDoc(data);
    // With a recorded list the search covers all documents, and the filter drops those up to
    // lastWhole that the record already names. Without one it is given lastWhole instead, and must
    // then return only higher keys, because the filter reads known for any key up to lastWhole.
    std::vector<TDocWithoutLines> lost = FindDocsWithoutLines(data, known ? 0 : lastWhole);
    // What stops the start counts, whatever the record knows.
    std::erase_if(lost, [&](const TDocWithoutLines &doc) {
        return doc.key <= lastWhole && std::ranges::find(*known, doc.key, &TNumberedDoc::key) != known->end();
    });
    return lost;
}

// Tables in neither list, such as DOC_DUMP_CLI, are searched by the key of the document they
// belong to.
static QString KeyColumn(const QString &table)
{
    for (const TNumberedTable &numbered : NumberedTables()) {
        if (numbered.name == table)
            return numbered.key;
    }
    for (const TNaming &naming : Namings()) {
        if (naming.table == table)
            return naming.key;
    }
    return "CODIGO_DOCUMENTO";
}

// Looks up the given keys one by one and returns those without a row, in the order given. A table
// that has them all gets no entry. The names of the tables become part of the query's text, so
// they must be real table names.
QMap<QString, QList<int>> LackedOf(TDatabase &data, const QMap<QString, QList<int>> &keysByTable)
{
    QMap<QString, QList<int>> lacked;
    for (const auto &[table, keys] : keysByTable.asKeyValueRange()) {
        const QString find = "SELECT FIRST 1 1 FROM " + table + " WHERE " + KeyColumn(table) + " = :KEY";
        for (const int key : keys) {
            if (!data.Row(find, {{"KEY", key}}))
                lacked[table] << key;
        }
    }
    return lacked;
}
