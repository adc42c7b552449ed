#include "backup/loss/comparison.h"

#include "backup/ground/catalog.h"
#include "backup/ground/datachecks.h"
#include "backup/log/givenup.h"
#include "backup/log/lacking.h"
#include "backup/loss/numbergaps.h"
#include "backup/upgrade/tablecopy.h"
#include "certification/lostnumbers.h"
#include "certification/series.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "platform/database/apartwork.h"
#include "platform/database/damage.h"
#include "platform/database/firebirdservices.h"

#include <map>

static const QString LostClientDocs = "Documentos de clientes perdidos: ";
static const QString LinesMissing = "Sem linhas: ";
static const QString UnknownDocs = "Não é possível saber que documentos foram emitidos depois da cópia restaurada.";

namespace {

// Data that are about to be replaced, read as far as they can be.
class TOldData
{
public:
    explicit TOldData(const TDatabaseLogin &login) : m_login(login) {}

    // Nothing where the file is gone or the reading meets damage. Other failures raise EDatabaseError.
    template <class Read>
    auto Try(Read read) -> std::optional<std::invoke_result_t<Read, TDatabase &>>
    {
        try {
            if (!m_data.Connected())
                m_data.Connect(m_login);
            return read(m_data);
        } catch (const EDatabaseError &error) {
            if (!IsOfTheData(error) && error.GetKind() != EDatabaseError::NotFound)
                throw;
            m_data.Disconnect();
            return {};
        }
    }
    std::optional<std::vector<TRow>> Rows(const QString &sql, const TParams &params = {})
    {
        return Try([&](TDatabase &data) { return ReadRowsOf(data, sql, params); });
    }

private:
    TDatabaseLogin m_login;
    TDatabase m_data;
};

}  // namespace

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

static QStringList MissingRuns(const std::vector<TNumberedDoc> &docs, TDatabase &data)
{
    QMap<QString, QList<qint64>> numbersByType;
    for (const TNumberedDoc &doc : docs)
        numbersByType[TBackupLog::TypeName(doc, data)] << doc.number;
    QStringList runs;
    for (auto [type, numbers] : numbersByType.asKeyValueRange()) {
        std::ranges::sort(numbers);
        for (qsizetype first = 0, next = 1; next <= numbers.size(); ++next) {
            if (next < numbers.size() && numbers[next] <= numbers[next - 1] + 1)
                continue;
            runs << MissingRange(type, numbers[first], numbers[next - 1]);
            first = next;
        }
    }
    return runs;
}

// Some damage the engine reads over without a word. Then the lines tell of their document.
static bool HasLines(TDatabase &data, int doc)
{
    return data.Row("SELECT 1 FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", doc}}).has_value();
}

// Damage to a key can have made the last one so high that nobody could wait for a look at each.
static QSet<int> DocsOfLines(TDatabase &data, int after, int upTo)
{
    return ReadKeys(
        data,
        "SELECT DISTINCT CODIGO_DOCUMENTO FROM DOC_DUMP_CLI WHERE CODIGO_DOCUMENTO > :DEPOIS AND CODIGO_DOCUMENTO <= :ATE",
        {{"DEPOIS", after}, {"ATE", upTo}});
}

static QList<int> Sorted(const QSet<int> &keys)
{
    QList<int> sorted = keys.values();
    std::ranges::sort(sorted);
    return sorted;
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

static auto Fields(auto &loss)
{
    return std::tie(loss.findings, loss.docs, loss.others, loss.unknown, loss.byRepair, loss.repeatsNumbers, loss.rows,
                    loss.firstDocs, loss.otherNames, loss.otherDocs, loss.unread, loss.anySeries, loss.lastNumbers,
                    loss.lastKey, loss.hasIdleKeys, loss.earlier.findings, loss.earlier.others, loss.earlier.unknown,
                    loss.partlyBack);
}

static QByteArray Packed(const TLoss &loss)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    std::apply([&stream](const auto &...field) { (stream << ... << field); }, Fields(loss));
    for (const TSeriesState &series : loss.series)
        stream << series.company << series.code << series.description << series.kind << series.state;
    return bytes;
}

static TLoss Unpacked(const QByteArray &bytes)
{
    TLoss loss;
    QDataStream stream(bytes);
    std::apply([&stream](auto &...field) { (stream >> ... >> field); }, Fields(loss));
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
        // Data that never came as far as the copy, or have no document yet, are not those from which it was made.
        m_loss.unknown = !lastKey || *lastKey < m_newest || *lastKey == 0;
        CountUnreadDocs(FindClientDocs());
        if (!m_loss.docs.isEmpty())
            m_loss.findings << LostClientDocs + QString::number(m_loss.docs.size());
        NameFirstDocs();
        for (const auto &[run, range] : m_lost)
            Lose("DOC_CAB_CLI", run, range);
        FindOtherDocs("DOC_CAB_FORN", "CODIGO_TIPO");
        FindOtherDocs("OBRAS", QString::number(ClientType::WorkSheet));
        const auto givenUp = m_present.Try(NumbersGivenUp).value_or(QMap<QString, qint64>());
        for (const auto &[setting, number] : givenUp.asKeyValueRange())
            KeepHighest(setting, number);
        m_loss.unknown |= !WithdrawSeries();
        m_loss.anySeries |= m_loss.unknown;
        if (m_loss.unknown || m_loss.earlier.unknown)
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
            m_loss.firstDocs << TBackupLog::TypeName({.type = type}, m_copy) + ' ' + FormatDocNumber(number);
    }

    void CountUnreadDocs(bool headersRead)
    {
        QSet<int> accounted(m_loss.docs.begin(), m_loss.docs.end());
        accounted.unite(m_rekeyed);
        accounted.unite(m_present.Try(DeletedKeys).value_or(TKeysByTable())["DOC_CAB_CLI"]);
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
        const QString type = TBackupLog::TypeName({.table = table, .type = run.type}, m_copy);
        m_loss.findings << MissingRange(type, range.from, range.to);
        if (table != "DOC_CAB_CLI")
            m_loss.otherNames << NumberRange(type, range.from, range.to);
        KeepHighest(LostNumberSetting(table, run.company, run.type, range.to), range.to);
    }

    void KeepHighest(const QString &setting, qint64 number)
    {
        m_loss.lastNumbers[setting] = std::max(m_loss.lastNumbers.value(setting), number);
    }

    bool LacksDocsOf(const TPendingLoss &loss)
    {
        return loss.unknown || !LackedOf(m_copy, {{"DOC_CAB_CLI", loss.docs}}).isEmpty();
    }

    // One that the copy remembers too stays pending in it by itself.
    std::vector<TPendingLoss> StillLost(const TLossRecord &earlier)
    {
        const std::vector<TPendingLoss> own = ReadLossRecord(m_copy).pending;
        std::vector<TPendingLoss> lost;
        for (const TPendingLoss &loss : earlier.pending) {
            const bool isBack = !loss.unknown && LackedOf(m_copy, loss.Keys()).isEmpty();
            if (!isBack && std::ranges::find(own, loss) == own.end())
                lost.push_back(loss);
        }
        return lost;
    }

    // Besides those of the lost documents: a restore must not open what an earlier loss has closed, nor settle one
    // whose documents it does not bring back. False when the present data do not tell.
    bool WithdrawSeries()
    {
        const auto earlier = m_present.Try(ReadLossRecord);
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
            m_loss.earlier.unknown |= loss.unknown;
            const QMap<QString, QList<int>> lacked = LackedOf(m_copy, loss.Keys());
            m_loss.partlyBack |= !loss.unknown && lacked != loss.Keys();
            // What nobody knows is no reason to look for another copy.
            if (loss.unknown && !lacked.isEmpty())
                m_loss.earlier.findings << loss.findings;
            for (const auto &[table, ofTable] : lacked.asKeyValueRange())
                m_loss.earlier.others[table] += ofTable;
        }
        for (const TPendingLoss &loss : stillLost) {
            if (!loss.unknown && !m_loss.partlyBack)
                m_loss.earlier.findings << loss.findings;
        }
        m_loss.earlier.findings.removeAll(UnknownDocs);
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
        TLoss loss{{.findings = {UnknownDocs}, .unknown = true}};
        loss.unread = loss.anySeries = true;
        return loss;
    }
}

void DoubtForgottenDocs(TLoss &loss)
{
    if (loss.unknown || !loss.hasIdleKeys)
        return;
    loss.unknown = loss.anySeries = true;
    loss.findings << UnknownDocs;
}

void AddEarlierLoss(TLoss &loss, const TDatabaseLogin &restored)
{
    if (loss.partlyBack) {
        TDatabase data;
        data.Connect(restored);
        QMap<QString, QList<int>> unnamed = loss.earlier.others;
        // Lost lines are remembered by their document, which is lost itself where the backup does not have it either.
        const QStringList withoutLines = DocNames(data, unnamed.take("DOC_DUMP_CLI"));
        WriteBackupHistory(
            [&](TBackupLog &log) { loss.earlier.findings << MissingRuns(log.TakeDocs(unnamed, data), data); });
        for (const auto &[table, keys] : unnamed.asKeyValueRange()) {
            if (!keys.isEmpty())
                loss.earlier.findings << QString("Faltam %1: %2.").arg(RowsOf(table)).arg(keys.size());
        }
        for (const QString &doc : withoutLines)
            loss.earlier.findings << LinesMissing + doc;
    }
    if (!loss.earlier.findings.isEmpty())
        loss.findings
            << (loss.partlyBack
                    ? "Uma perda anterior estava por resolver, e esta cópia só desfaz uma parte dela. O resto:"
                    : "Uma perda anterior estava por resolver, e esta cópia não a desfaz. Era esta:")
            << loss.earlier.findings;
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

static QSet<int> DroppedDocs(TOldData &old, TDatabase &repaired, int lastKey, bool headersWent)
{
    const QSet<int> accounted =
        ReadKeys(repaired, "SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI").unite(DeletedKeys(repaired)["DOC_CAB_CLI"]);
    QSet<int> dropped = DocsOfLines(repaired, 0, lastKey);
    dropped.subtract(accounted);
    for (int doc = 1; headersWent && doc <= lastKey; ++doc) {
        if (!accounted.contains(doc) && !dropped.contains(doc) && HadDoc(old, doc))
            dropped << doc;
    }
    return dropped;
}

// A document that gathers others has their lines, until it is cancelled.
static QStringList DocsWithoutLines(TDatabase &data, const QString &side, std::initializer_list<int> typesWithNone)
{
    QSet<int> docs = ReadKeys(
        data, QString("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_%1 D WHERE CODIGO_TIPO NOT IN %2 AND CODIGO_ESTADO <> %3"
                      " AND NOT EXISTS(SELECT 1 FROM DOC_DUMP_%1 L WHERE L.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO)")
                  .arg(side, SQLList(typesWithNone), QString::number(DocState::Cancelled)));
    // At once, for the lines have no index by it.
    if (!docs.isEmpty())
        docs -= ReadKeys(data, "SELECT DISTINCT CODIGO_DOC_ASSOC FROM DOC_DUMP_" + side);
    QStringList findings;
    for (const QString &name : DocNames(data, Sorted(docs), "DOC_CAB_" + side))
        findings << (side == "CLI" ? LinesMissing : "Sem linhas, de fornecedor: ") + name;
    return findings;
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
    TLoss loss{{.byRepair = true}};
    loss.lastKey = LastKey(data);
    if (asked != Nothing)
        loss.lastKey = std::max(loss.lastKey, old.Try(LastKey).value_or(0));
    loss.docs = Sorted(DroppedDocs(old, data, loss.lastKey, asked == Everything && tables.contains("DOC_CAB_CLI"))
                           .unite({knownLost.begin(), knownLost.end()}));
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

static bool IsBeforeAnother(const TNumberedDoc &doc, TDatabase &data)
{
    return data
        .Row(
            "SELECT FIRST 1 1 FROM DOC_CAB_CLI WHERE ID_EMPRESA = :EMPRESA AND CODIGO_TIPO = :TIPO"
            " AND NUMERO > :NUMERO AND NUMERO <= :ULTIMO",
            {{"EMPRESA", doc.company},
             {"TIPO", doc.type},
             {"NUMERO", doc.number},
             {"ULTIMO", (doc.number / NumbersInSeries + 1) * NumbersInSeries - 1}})
        .has_value();
}

void NameLostFromLog(TLoss &loss, TBackupLog &log, const TDatabaseLogin &repaired)
{
    TDatabase data;
    data.Connect(repaired);
    std::vector<TNumberedDoc> last = log.DocsByKey(log.LastRecord(), loss.docs, data);
    std::erase_if(last, [&data](const TNumberedDoc &doc) { return IsBeforeAnother(doc, data); });
    loss.findings << MissingRuns(last, data);
    // Otherwise the series' own ends have told which of them could repeat one.
    const int thisYear = ServerNow().date().year() % 100;
    if (loss.anySeries)
        loss.repeatsNumbers |= std::ranges::any_of(
            last, [thisYear](const TNumberedDoc &doc) { return doc.number / NumbersInSeries / 100 == thisYear; });
}

void AddLacking(TLoss &loss, TLacking lacking, const TDatabaseLogin &newData)
{
    std::erase_if(lacking.others, [](const TNumberedDoc &doc) {
        return doc.table == "DOC_CAB_CLI" && doc.type != ClientType::SupplierOrder;
    });
    for (const TNumberedDoc &doc : lacking.others) {
        if (doc.table != "DOC_CAB_CLI") {
            loss.otherDocs = true;
            loss.others[doc.table] << doc.key;
        }
        qint64 &last = loss.lastNumbers[LostNumberSetting(doc.table, doc.company, doc.type, doc.number)];
        last = std::max(last, doc.number);
    }
    TDatabase data;
    data.Connect(newData);
    loss.findings << MissingRuns(lacking.others, data);
    for (const auto &[table, keys] : lacking.parties.asKeyValueRange()) {
        loss.findings << QString("Faltam %1 que os documentos indicam: %2.").arg(RowsOf(table)).arg(keys.size());
        loss.others[table] << keys;
        loss.rows = std::max(0, loss.rows - int(keys.size()));
    }
    for (const TDocWithoutLines &doc : lacking.withoutLines) {
        loss.findings << LinesMissing + doc.name;
        loss.others["DOC_DUMP_CLI"] << doc.key;
    }
}
