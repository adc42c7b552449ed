#include "backup/loss/comparison.h"

#include "backup/datachecks.h"
#include "backup/log/backuplog.h"
#include "backup/loss/numbergaps.h"
#include "backup/loss/olddata.h"
#include "backup/upgrade/tablecopy.h"
#include "certification/lostnumbers.h"
#include "certification/series.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/appprops.h"
#include "platform/database/apartwork.h"
#include "platform/database/firebirdservices.h"

#include <map>

static const QString LostClientDocs = "Documentos de clientes perdidos: ";
static const QString LinesMissing = "Sem linhas: ";
static const QString UnknownDocs = "Não é possível saber que documentos foram emitidos depois da cópia restaurada.";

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

static QStringList MissingRuns(const QString &type, const QList<qint64> &numbers)
{
    QStringList runs;
    for (qsizetype first = 0, next = 1; next <= numbers.size(); ++next) {
        if (next < numbers.size() && numbers[next] <= numbers[next - 1] + 1)
            continue;
        runs << MissingRange(type, numbers[first], numbers[next - 1]);
        first = next;
    }
    return runs;
}

static const QString TypeName =
    "(SELECT MAX(DESCRICAO) FROM TIPOS_DOCUMENTO T WHERE T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO) AS TIPO";

// Some damage the engine reads over without a word. Then the lines tell of their document.
static bool HasLines(TDatabase &data, int doc)
{
    return data.Row("SELECT 1 FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", doc}}).has_value();
}

// Damage to a key can have made the last one so high that nobody could wait for a look at each.
static QSet<int> DocsOfLines(TDatabase &data, int after, int upTo)
{
    QSet<int> docs;
    data.Rows(
        "SELECT DISTINCT CODIGO_DOCUMENTO FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO > :DEPOIS AND CODIGO_DOCUMENTO <= :ATE",
        {{"DEPOIS", after}, {"ATE", upTo}},
        [&docs](const auto &, const QVariantList &row) { return docs << row[0].toInt(), true; });
    return docs;
}

static QList<int> Sorted(const QSet<int> &keys)
{
    QList<int> sorted = keys.values();
    std::ranges::sort(sorted);
    return sorted;
}

static bool HasDoc(TDatabase &data, int doc)
{
    return data.Row("SELECT 1 FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", doc}}).has_value();
}

// A key may also have gone to a posting that was undone.
static bool HadDoc(TOldData &old, int doc)
{
    const auto rows = old.Rows("SELECT NUMERO FROM DOC_CAB_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", doc}});
    return !rows || !rows->empty();
}

// What is asked of old data that may end whoever reads them. The less, the likelier is an answer.
enum TAsked { Everything, NothingByIndex, Nothing };

using TCompare = TLoss (*)(const TDatabaseLogin &old, const TDatabaseLogin &current, const QList<int> &knownLost,
                           TAsked asked);

static QDataStream &operator<<(QDataStream &stream, const TDatabaseLogin &login)
{
    return stream << login.database << login.user;
}

static QDataStream &operator>>(QDataStream &stream, TDatabaseLogin &login)
{
    return stream >> login.database >> login.user;
}

static QByteArray Packed(const TLoss &loss)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << loss.findings << loss.docs << loss.firstDocs << loss.otherNames << loss.otherDocs << loss.otherKeys
           << loss.rows << loss.byRepair << loss.vanished << loss.unknown << loss.unread << loss.anySeries
           << loss.repeatsNumbers << loss.lastNumbers << loss.lastKey << loss.hasIdleKeys << loss.earlierFindings
           << loss.earlierDocs << loss.earlierOthers << loss.earlierUnknown << loss.earlierPartlyBack;
    for (const TSeriesState &series : loss.series)
        stream << series.company << series.code << series.description << series.kind << series.state;
    return bytes;
}

static TLoss Unpacked(const QByteArray &bytes)
{
    TLoss loss;
    QDataStream stream(bytes);
    stream >> loss.findings >> loss.docs >> loss.firstDocs >> loss.otherNames >> loss.otherDocs >> loss.otherKeys
        >> loss.rows >> loss.byRepair >> loss.vanished >> loss.unknown >> loss.unread >> loss.anySeries
        >> loss.repeatsNumbers >> loss.lastNumbers >> loss.lastKey >> loss.hasIdleKeys >> loss.earlierFindings
        >> loss.earlierDocs >> loss.earlierOthers >> loss.earlierUnknown >> loss.earlierPartlyBack;
    while (!stream.atEnd()) {
        TSeriesState &series = loss.series.emplace_back();
        stream >> series.company >> series.code >> series.description >> series.kind >> series.state;
    }
    return loss;
}

static TApartWork::TBody Work(TCompare compare)
{
    return [compare](const QByteArray &order, const TApartWork::TReport &) {
        QDataStream stream(order);
        TDatabaseLogin old, current;
        QList<int> knownLost;
        TAsked asked = Everything;
        stream >> old >> current >> knownLost >> asked;
        return Packed(compare(old, current, knownLost, asked));
    };
}

static TLoss CompareApart(const TApartWork &work, const TDatabaseLogin &old, const TDatabaseLogin &current,
                          const QList<int> &knownLost = {}, TAsked asked = Everything)
{
    QByteArray order;
    QDataStream stream(&order, QIODevice::WriteOnly);
    stream << old << current << knownLost << asked;
    return Unpacked(work.Run(order));
}

// Restore

namespace {

// Numbers that count on from one another.
struct TNumberRun
{
    int type;
    int company;
    int series;
    qint64 prefix;

    auto operator<=>(const TNumberRun &) const = default;
};
struct TNumberRange
{
    qint64 from;
    qint64 to;
};
using TNumberRanges = std::map<TNumberRun, TNumberRange>;

class TRestoreComparison
{
public:
    TRestoreComparison(const TDatabaseLogin &present, const TDatabaseLogin &restored) : m_present(present)
    {
        m_copy.Connect(restored);
        m_newest = NewestDoc(m_copy);
    }

    TLoss Compare()
    {
        const auto lastKey = m_present.Try(LastKey);
        m_loss.lastKey = lastKey.value_or(0);
        m_loss.unread = !lastKey;
        // Data that never came as far as the copy are not those from which it was made.
        m_loss.unknown = !lastKey || *lastKey < m_newest;
        CountUnreadDocs(FindClientDocs());
        if (!m_loss.docs.isEmpty())
            m_loss.findings << LostClientDocs + QString::number(m_loss.docs.size());
        NameFirstDocs();
        for (const auto &[run, range] : m_lost)
            Lose("DOC_CAB_CLI", run, range);
        FindOtherDocs("DOC_CAB_FORN", "CODIGO_TIPO");
        FindOtherDocs("OBRAS", QString::number(ClientType::WorkSheet));
        CarryNumbersOver();
        m_loss.unknown |= !WithdrawSeries();
        m_loss.anySeries |= m_loss.unknown;
        if (m_loss.unknown || m_loss.earlierUnknown)
            m_loss.findings << UnknownDocs;
        return m_loss;
    }

private:
    // Of two rows with one key. Type and number may have been changed since, behind the program's back.
    static bool IsSameDoc(const QVariantList &one, const QVariantList &other)
    {
        const QDateTime registered = one[4].toDateTime();
        const bool toTheSecond = registered.isValid() && registered.time() != QTime(0, 0);
        return (toTheSecond && registered == other[4].toDateTime()) || one.first(5) == other.first(5);
    }

    // Damage to a few bytes can give a document another key. Its signature, or where it has none the moment, tells it
    // from another with its number in data that have gone on apart.
    bool HasUnderOtherKey(const QVariantList &doc)
    {
        const auto copied = m_copy.Row(
            "SELECT DATA_REGISTO, HASH FROM DOC_CAB_CLI WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO"
            " AND NUMERO = :NUMERO AND DCC_SRS_ID = :SERIE",
            {{"EMPRESA", doc[2]}, {"TIPO", doc[1]}, {"NUMERO", doc[3]}, {"SERIE", doc[5]}});
        if (!copied)
            return false;
        const QString signature = doc[6].toString();
        return signature == copied->at(1).toString() && (!signature.isEmpty() || doc[4] == copied->at(0));
    }

    // From the newest back, until both have had the same for long: a till may have taken its key before the backup's
    // newest and committed after the backup began. False when damage came first.
    bool FindClientDocs()
    {
        constexpr int EnoughInCommon = 200;
        const QString select =
            "SELECT CODIGO_DOCUMENTO, CODIGO_TIPO, ID_EMPRESA, NUMERO, DATA_REGISTO, DCC_SRS_ID, HASH FROM DOC_CAB_CLI";
        int inCommon = 0;
        const auto compare = [&](const auto &, const QVariantList &doc) {
            const auto copied = m_copy.Row(select + " WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", doc[0]}});
            if (copied && IsSameDoc(*copied, doc))
                return ++inCommon < EnoughInCommon;
            if (HasUnderOtherKey(doc)) {
                m_rekeyed << doc[0].toInt();
                return true;
            }
            inCommon = 0;
            // Another document under the same key: the two have gone on apart from an older backup.
            m_loss.unknown |= copied.has_value();
            m_loss.docs << doc[0].toInt();
            const qint64 number = doc[3].toLongLong();
            m_newestFirst.emplace_back(doc[1].toInt(), number);
            const TNumberRun run{doc[1].toInt(), doc[2].toInt(), doc[5].toInt(), number / NumbersInSeries};
            TNumberRange &range = m_lost.try_emplace(run, number, number).first->second;
            range = {std::min(range.from, number), std::max(range.to, number)};
            return true;
        };
        const auto read = m_present.Try([&](TDatabase &data) {
            // Not by an index, which may be damaged and say nothing.
            data.Rows(select + " ORDER BY CODIGO_DOCUMENTO + 0 DESC", {}, compare);
            return true;
        });
        return read || inCommon > 0;
    }

    void NameFirstDocs()
    {
        constexpr int MostNamed = 12;
        for (const auto &[type, number] : m_newestFirst | std::views::reverse | std::views::take(MostNamed))
            m_loss.firstDocs << TypeOf(type) + ' ' + FormatDocNumber(number);
    }

    QString TypeOf(int type)
    {
        return ReadNames(m_copy, "SELECT DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO",
                         {{"TIPO", type}})
            .value(0);
    }

    void CountUnreadDocs(bool headersRead)
    {
        QSet<int> accounted(m_loss.docs.begin(), m_loss.docs.end());
        accounted.unite(m_rekeyed);
        for (const int doc : EarlierLoss().value_or(TLossRecord()).droppedDocs)
            accounted << doc;
        const auto ofLines =
            headersRead ? m_present.Try([this](TDatabase &data) { return DocsOfLines(data, m_newest, m_loss.lastKey); })
                        : std::nullopt;
        QSet<int> unread = ofLines.value_or(QSet<int>()).subtract(accounted);
        for (int doc = m_newest + 1; !ofLines && doc <= m_loss.lastKey; ++doc) {
            const auto hasLines = [doc](TDatabase &data) { return HasLines(data, doc); };
            if (!accounted.contains(doc)
                && (headersRead ? m_present.Try(hasLines).value_or(false) : HadDoc(m_present, doc)))
                unread << doc;
        }
        const auto isLater = [this](int doc) { return doc > m_newest && doc <= m_loss.lastKey; };
        const auto known = std::ranges::count_if(accounted, isLater) + unread.size();
        m_loss.hasIdleKeys = m_loss.lastKey - m_newest > known;
        m_loss.docs += Sorted(unread);
        if (!unread.isEmpty())
            m_loss.anySeries = m_loss.repeatsNumbers = true;
    }

    static TNumberRanges Ranges(TDatabase &data, const QString &table, const QString &type)
    {
        TNumberRanges ranges;
        for (const TRow &row :
             ReadRowsOf(data, "SELECT TIPO, ID_EMPRESA, MIN(NUMERO) AS DE, MAX(NUMERO) AS ATE FROM (SELECT " + type
                                  + " AS TIPO, ID_EMPRESA, NUMERO FROM " + table
                                  + ") GROUP BY FLOOR(NUMERO / 1000000), TIPO, ID_EMPRESA")) {
            const TNumberRange range{row.Large("DE"), row.Large("ATE")};
            ranges[{row.Int("TIPO"), row.Int("ID_EMPRESA"), 0, range.to / NumbersInSeries}] = range;
        }
        return ranges;
    }

    void FindOtherDocs(const QString &table, const QString &type)
    {
        TNumberRanges copied = Ranges(m_copy, table, type);
        const auto present = m_present.Try([&](TDatabase &data) { return Ranges(data, table, type); });
        for (const auto &[run, range] : present.value_or(TNumberRanges())) {
            if (range.to <= copied[run].to)
                continue;
            m_loss.otherDocs = true;
            Lose(table, run, {std::max(range.from, copied[run].to + 1), range.to});
        }
    }

    void Lose(const QString &table, const TNumberRun &run, const TNumberRange &range)
    {
        const QString type = TypeOf(run.type) + (table == "DOC_CAB_FORN" ? " (compras)" : "");
        m_loss.findings << MissingRange(type, range.from, range.to);
        if (table != "DOC_CAB_CLI")
            m_loss.otherNames << NumberRange(type, range.from, range.to);
        KeepHighest(LostNumberSetting(table, run.company, run.type, range.to), range.to);
    }

    void KeepHighest(const QString &setting, qint64 number)
    {
        m_loss.lastNumbers[setting] = std::max(m_loss.lastNumbers.value(setting), number);
    }

    void CarryNumbersOver()
    {
        const auto settings = m_present.Rows(
            "SELECT PROPNAME, PROP1 FROM APP_PROPS WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME STARTING :NAME",
            {{"OWNER", AppPropOwner::Everybody}, {"NAME", LostNumberSettings}});
        for (const TRow &setting : settings.value_or(std::vector<TRow>()))
            KeepHighest(setting.Text("PROPNAME"), setting.Large("PROP1"));
    }

    std::optional<TLossRecord> EarlierLoss()
    {
        return m_present.Try([](TDatabase &data) { return ReadLossRecord(data); });
    }

    bool LacksDocsOf(const TPendingLoss &loss)
    {
        return loss.unknown || !std::ranges::all_of(loss.docs, [this](int doc) { return HasDoc(m_copy, doc); });
    }

    // One that the copy remembers too stays pending in it by itself.
    std::vector<TPendingLoss> StillLost(const TLossRecord &earlier)
    {
        const std::vector<TPendingLoss> own = ReadLossRecord(m_copy).pending;
        std::vector<TPendingLoss> lost;
        for (const TPendingLoss &loss : earlier.pending) {
            const bool isBack = !LacksDocsOf(loss) && LackedOf(m_copy, loss.others).isEmpty();
            if (!isBack && std::ranges::find(own, loss) == own.end())
                lost.push_back(loss);
        }
        return lost;
    }

    // Besides those of the lost documents: a restore must not open what an earlier loss has closed, nor settle one
    // whose documents it does not bring back. False when the present data do not tell.
    bool WithdrawSeries()
    {
        const auto earlier = EarlierLoss();
        const auto all = m_present.Rows(
            "SELECT SRS_ID, SRS_ID_EMPRESA, SRS_CODIGO, SRS_DESCR, SRS_TIPO, SRS_ACTIVO FROM DOC_SERIES");
        const std::vector<TPendingLoss> stillLost = StillLost(earlier.value_or(TLossRecord()));
        const bool lacksDocs = std::ranges::any_of(stillLost, [this](const auto &loss) { return LacksDocsOf(loss); });
        for (const TRow &series : all.value_or(std::vector<TRow>())) {
            const QString state = series.Text("SRS_ACTIVO");
            const bool inactive = state == SeriesState::Inactive;
            const bool loses = std::ranges::any_of(
                m_lost, [&series](const auto &lost) { return lost.first.series == series.Int("SRS_ID"); });
            if (inactive || loses || (state == SeriesState::Suspended && lacksDocs))
                m_loss.series.push_back({series.Int("SRS_ID_EMPRESA"), series.Text("SRS_CODIGO"),
                                         series.Text("SRS_DESCR"), series.Int("SRS_TIPO"),
                                         inactive ? SeriesState::Inactive : SeriesState::Suspended});
        }
        for (const TPendingLoss &loss : stillLost) {
            m_loss.repeatsNumbers |= loss.repeatsNumbers && LacksDocsOf(loss);
            m_loss.earlierUnknown |= loss.unknown;
            QMap<QString, QList<int>> keys = loss.others;
            keys["DOC_CAB_CLI"] << loss.docs;
            QMap<QString, QList<int>> lacked = LackedOf(m_copy, keys);
            keys.removeIf([](const auto &ofTable) { return ofTable.value().isEmpty(); });
            m_loss.earlierPartlyBack |= !loss.unknown && lacked != keys;
            // What nobody knows is no reason to look for another copy.
            if (loss.unknown && !lacked.isEmpty())
                m_loss.earlierFindings << loss.findings;
            m_loss.earlierDocs << lacked.take("DOC_CAB_CLI");
            for (const auto &[table, ofTable] : lacked.asKeyValueRange())
                m_loss.earlierOthers[table] += ofTable;
        }
        for (const TPendingLoss &loss : stillLost) {
            if (!loss.unknown && !m_loss.earlierPartlyBack)
                m_loss.earlierFindings << loss.findings;
        }
        m_loss.earlierFindings.removeAll(UnknownDocs);
        return earlier && all;
    }

    TOldData m_present;
    TDatabase m_copy;
    int m_newest = 0;
    QSet<int> m_rekeyed;                                // that the copy has under their old keys
    TNumberRanges m_lost;                               // of client documents
    std::vector<std::pair<int, qint64>> m_newestFirst;  // the same, one by one: type and number
    TLoss m_loss;
};

}  // namespace

static TLoss CompareRestored(const TDatabaseLogin &present, const TDatabaseLogin &restored, const QList<int> &, TAsked)
{
    return TRestoreComparison(present, restored).Compare();
}

static const TApartWork RestoredApart("loss-by-restoring", Work(CompareRestored));

TLoss LossByRestoring(const TDatabaseLogin &present, const TDatabaseLogin &restored)
{
    if (TDatabase::IsRemotePath(present.database))
        return TFirebirdServices::NamingItsEnd(present,
                                               [&] { return CompareRestored(present, restored, {}, Everything); });
    try {
        return CompareApart(RestoredApart, present, restored);
    } catch (const EDatabaseError &error) {
        if (error.GetKind() != EDatabaseError::Damaged)
            throw;
        // The restored data have just been made, so it is the present ones that cannot be read.
        return {.findings = {UnknownDocs}, .unknown = true, .unread = true, .anySeries = true};
    }
}

void DoubtForgottenDocs(TLoss &loss)
{
    if (loss.unknown || !loss.hasIdleKeys)
        return;
    loss.unknown = loss.anySeries = true;
    loss.findings << UnknownDocs;
}

// Lost lines are remembered by their document, which is lost itself where the backup does not have it either.
static QStringList NamesWithoutLines(const TDatabaseLogin &restored, const QList<int> &docs)
{
    TDatabase data;
    data.Connect(restored);
    QStringList names;
    for (const int key : docs) {
        for (const TRow &doc :
             ReadRowsOf(data, "SELECT " + TypeName + ", NUMERO FROM DOC_CAB_CLI D WHERE CODIGO_DOCUMENTO = :DOC",
                        {{"DOC", key}}))
            names << LinesMissing + doc.Text("TIPO") + ' ' + FormatDocNumber(doc.Large("NUMERO"));
    }
    return names;
}

void AddEarlierLoss(TLoss &loss, const TDatabaseLogin &restored)
{
    if (loss.earlierPartlyBack) {
        QMap<QString, QList<int>> unnamed = loss.earlierOthers;
        unnamed["DOC_CAB_CLI"] << loss.earlierDocs;
        const QStringList withoutLines = NamesWithoutLines(restored, unnamed.take("DOC_DUMP_CLI"));
        QMap<QString, QList<qint64>> numbers;
        WriteBackupHistory([&](TBackupLog &log) {
            TDatabase data;
            data.Connect(restored);
            numbers = log.TakeNumbersOf(unnamed, data);
        });
        for (const auto &[type, ofType] : numbers.asKeyValueRange())
            loss.earlierFindings << MissingRuns(type, ofType);
        for (const auto &[table, keys] : unnamed.asKeyValueRange()) {
            if (!keys.isEmpty())
                loss.earlierFindings << QString("Faltam %1: %2.").arg(RowsOf(table)).arg(keys.size());
        }
        loss.earlierFindings << withoutLines;
    }
    if (!loss.earlierFindings.isEmpty())
        loss.findings
            << (loss.earlierPartlyBack
                    ? "Uma perda anterior estava por resolver, e esta cópia só desfaz uma parte dela. O resto:"
                    : "Uma perda anterior estava por resolver, e esta cópia não a desfaz. Era esta:")
            << loss.earlierFindings;
    loss.findings.removeDuplicates();
}

// Repair

// By table: how many rows it has lost, or nothing where nobody can tell.
using TLostRows = QMap<QString, std::optional<qint64>>;

// A page that keeps the old rows from being counted may have held only texts. Then the indexes tell.
static TLostRows TablesThatLostRows(TOldData &old, const TDatabaseLogin &damaged, TDatabase &repaired, bool byIndex)
{
    TLostRows tables;
    const QStringList whole = TablesThatComeBack();
    for (const QString &table : TableNames(repaired)) {
        if (whole.contains(table))
            continue;
        const auto count = [&table](TDatabase &data) { return qint64(Number(data, "SELECT COUNT(*) FROM " + table)); };
        std::optional<qint64> before = old.Try(count);
        if (!before && byIndex)
            before =
                old.Try([&](TDatabase &) { return TFirebirdServices(damaged).CountByIndexes(table); }).value_or(before);
        // The damage may have hidden some that are back.
        const qint64 after = count(repaired);
        if (!before || *before > after)
            tables[table] = before ? std::optional(*before - after) : std::nullopt;
    }
    return tables;
}

// What a backup would bring back, as TLoss counts it.
static int WorthOf(const QString &table, const std::optional<qint64> &lostRows)
{
    static const QStringList cards{"ARTIGOS", "CLIENTES", "FORNECEDORES"};
    if (!lostRows || table == "DOC_CAB_CLI")
        return 0;
    return cards.contains(table) ? int(*lostRows) : 1;
}

static QList<int> DroppedDocs(TOldData &old, TDatabase &repaired, int lastKey, bool headersWent)
{
    QSet<int> accounted;
    repaired.Rows("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI", {},
                  [&accounted](const auto &, const QVariantList &row) { return accounted << row[0].toInt(), true; });
    for (const int doc : ReadLossRecord(repaired).droppedDocs)
        accounted << doc;
    QSet<int> dropped = DocsOfLines(repaired, 0, lastKey);
    dropped.subtract(accounted);
    for (int doc = 1; headersWent && doc <= lastKey; ++doc) {
        if (!accounted.contains(doc) && !dropped.contains(doc) && HadDoc(old, doc))
            dropped << doc;
    }
    return Sorted(dropped);
}

// A document that gathers others has their lines, until it is cancelled.
static QStringList DocsWithoutLines(TDatabase &data, const QString &side, std::initializer_list<int> typesWithNone)
{
    const auto rows = ReadRowsOf(
        data, QString("SELECT %2, NUMERO, CODIGO_DOCUMENTO FROM DOC_CAB_%1 D WHERE CODIGO_TIPO NOT IN %3"
                      " AND CODIGO_ESTADO <> %4"
                      " AND NOT EXISTS(SELECT 1 FROM DOC_DUMP_%1 L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO)")
                  .arg(side, TypeName, SQLList(typesWithNone), QString::number(DocState::Cancelled)));
    if (rows.empty())
        return {};
    // At once, for the lines have no index by it.
    QSet<int> gathering;
    for (const TRow &row : ReadRowsOf(
             data, "SELECT DISTINCT CODIGO_DOC_ASSOC AS DOC FROM DOC_DUMP_" + side + " WHERE CODIGO_DOC_ASSOC > 0"))
        gathering << row.Int("DOC");
    QStringList docs;
    for (const TRow &doc : rows) {
        if (!gathering.contains(doc.Int("CODIGO_DOCUMENTO")))
            docs << (side == "CLI" ? LinesMissing : "Sem linhas, de fornecedor: ") + doc.Text("TIPO") + ' '
                        + FormatDocNumber(doc.Large("NUMERO"));
    }
    return docs;
}

static TLoss CompareRepaired(const TDatabaseLogin &damaged, const TDatabaseLogin &repaired, const QList<int> &knownLost,
                             TAsked asked)
{
    using namespace ClientType;
    TDatabase data;
    data.Connect(repaired);
    TOldData old(damaged);
    const TLostRows tables =
        asked == Nothing ? TLostRows() : TablesThatLostRows(old, damaged, data, asked == Everything);
    const QStringList emptied = FindEmptiedTables(data);
    for (const QString &vital : VitalTables) {
        if (tables.contains(vital) || emptied.contains(vital))
            throw EDatabaseError(EDatabaseError::Other,
                                 "A reparação perderia " + RowsOf(vital) + ", e sem isso não se pode trabalhar.");
    }
    TLoss loss{.byRepair = true, .lastKey = LastKey(data)};
    if (asked != Nothing)
        loss.lastKey = std::max(loss.lastKey, old.Try(LastKey).value_or(0));
    loss.docs = DroppedDocs(old, data, loss.lastKey, asked == Everything && tables.contains("DOC_CAB_CLI"));
    for (const int doc : knownLost) {
        if (!std::ranges::binary_search(loss.docs, doc))
            loss.docs.insert(std::ranges::lower_bound(loss.docs, doc), doc);
    }
    QStringList details;
    if (!loss.docs.isEmpty()) {
        loss.anySeries = true;
        loss.findings << LostClientDocs + QString::number(loss.docs.size());
        loss.repeatsNumbers = loss.docs.last() > NewestDoc(data);
        for (const TNumberGap &gap : FindNumberGaps(data))
            details << gap.Finding();
    }
    for (const auto &[table, lostRows] : tables.asKeyValueRange()) {
        loss.rows += WorthOf(table, lostRows);
        if (table != "DOC_CAB_CLI" || loss.docs.isEmpty())
            loss.findings << (lostRows ? "Perderam-se " : "Podem faltar ") + RowsOf(table) + '.';
    }
    if (tables.contains("DOC_DUMP_CLI"))
        details += DocsWithoutLines(data, "CLI", ClientType::WithoutLines);
    if (tables.contains("DOC_DUMP_FORN"))
        details += DocsWithoutLines(data, "FORN", {SupplierType::Payment});
    loss.findings += details;
    if (asked == Nothing)
        loss.findings << "Os dados anteriores não se deixam ler: pode faltar mais do que se encontrou.";
    return loss;
}

static const TApartWork RepairedApart("loss-by-repairing", Work(CompareRepaired));

TLoss LossByRepairing(const TDatabaseLogin &damaged, const TDatabaseLogin &repaired, const QList<int> &knownLost)
{
    if (TDatabase::IsRemotePath(damaged.database))
        return TFirebirdServices::NamingItsEnd(
            damaged, [&] { return CompareRepaired(damaged, repaired, knownLost, Everything); });
    for (const TAsked asked : {Everything, NothingByIndex}) {
        try {
            return CompareApart(RepairedApart, damaged, repaired, knownLost, asked);
        } catch (const EDatabaseError &error) {
            if (error.GetKind() != EDatabaseError::Damaged)
                throw;
            qWarning("The damaged data cannot be asked all: %s", qPrintable(error.Detail()));
        }
    }
    return CompareApart(RepairedApart, damaged, repaired, knownLost, Nothing);
}

static qint64 LastOfRun(TDatabase &data, const TBackupLog::TWhose &whose, qint64 number)
{
    const qint64 first = number / NumbersInSeries * NumbersInSeries;
    return data
        .Row(
            "SELECT MAX(NUMERO) FROM DOC_CAB_CLI WHERE NUMERO BETWEEN :PRIMEIRO AND :ULTIMO"
            " AND ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO",
            {{"PRIMEIRO", first},
             {"ULTIMO", first + NumbersInSeries - 1},
             {"EMPRESA", whose.company},
             {"TIPO", whose.type}})
        ->first()
        .toLongLong();
}

void NameLostFromLog(TLoss &loss, TBackupLog &log, const TDatabaseLogin &repaired)
{
    TDatabase data;
    data.Connect(repaired);
    const QSet<int> lost(loss.docs.begin(), loss.docs.end());
    const int thisYear = ServerNow().date().year() % 100;
    const int record = log.LastRecord();
    for (
        const TRow &run : ReadRowsOf(
            log.Database(),
            "SELECT HSTD_CMP_NAME AS EMPRESA, HSTD_DOC_TYPE AS TIPO, MIN(HSTD_DOC_NUM) AS DE, MAX(HSTD_DOC_NUM) AS ATE,"
            " MAX(HSTD_DOC_ID) AS DOC FROM LOG_HST_DET WHERE HSTD_HST_ID = :REGISTO"
            " GROUP BY HSTD_DOC_TYPE, HSTD_CMP_NAME, FLOOR(HSTD_DOC_NUM / 1000000)",
            {{"REGISTO", record}})) {
        const qint64 left =
            lost.contains(run.Int("DOC"))
                ? LastOfRun(data, log.WhoseDocs(record, run.Text("EMPRESA"), run.Text("TIPO"), data), run.Large("ATE"))
                : run.Large("ATE");
        if (left >= run.Large("ATE"))
            continue;
        loss.findings << MissingRange(run.Text("TIPO"), std::max(left + 1, run.Large("DE")), run.Large("ATE"));
        // Otherwise the series' own ends have told which of them could repeat one.
        if (loss.anySeries && run.Large("ATE") / NumbersInSeries / 100 == thisYear)
            loss.repeatsNumbers = true;
    }
}

void AddLossOfOthers(TLoss &loss, const std::vector<TNumberedDoc> &lost, const TDatabaseLogin &repaired)
{
    QMap<QString, QList<qint64>> numbersByName;
    TDatabase data;
    data.Connect(repaired);
    for (const TNumberedDoc &doc : lost) {
        const bool ofClient = doc.table == "DOC_CAB_CLI";
        if (ofClient && doc.type != ClientType::SupplierOrder)
            continue;
        if (!ofClient) {
            loss.otherDocs = true;
            loss.otherKeys[doc.table] << doc.key;
        }
        qint64 &last = loss.lastNumbers[LostNumberSetting(doc.table, doc.company, doc.type, doc.number)];
        last = std::max(last, doc.number);
        numbersByName[TBackupLog::TypeName(doc, data)] << doc.number;
    }
    // They come in the order of their numbers.
    for (const auto &[name, numbers] : numbersByName.asKeyValueRange())
        loss.findings << MissingRuns(name, numbers);
}

void AddLossOfParties(TLoss &loss, const QMap<QString, QList<int>> &lost)
{
    for (const auto &[table, keys] : lost.asKeyValueRange()) {
        loss.findings << QString("Faltam %1 que os documentos indicam: %2.").arg(RowsOf(table)).arg(keys.size());
        loss.otherKeys[table] << keys;
        loss.rows = std::max(0, loss.rows - int(keys.size()));
    }
}

void AddLossOfLines(TLoss &loss, const std::vector<TDocWithoutLines> &docs)
{
    for (const TDocWithoutLines &doc : docs) {
        loss.findings << LinesMissing + doc.name;
        loss.otherKeys["DOC_DUMP_CLI"] << doc.key;
    }
}

void AddLossOfTexts(TLoss &loss, const QMap<QString, int> &emptied)
{
    for (const auto &[table, rows] : emptied.asKeyValueRange())
        loss.findings << QString("Textos ou imagens ilegíveis, que ficaram vazios (se já não o estavam), de %1: %2.")
                             .arg(RowsOf(table))
                             .arg(rows);
}
