#include "backup/loss/vanished.h"

#include "backup/ground/catalog.h"
#include "backup/log/lacking.h"
#include "backup/loss/comparison.h"
#include "backup/loss/numbergaps.h"
#include "backup/upgrade/conversion.h"
#include "backup/upgrade/mainelsewhere.h"
#include "certification/keysetup.h"
#include "certification/keyvault.h"
#include "certification/lastdocs.h"
#include "certification/lostnumbers.h"
#include "certification/seal.h"
#include "certification/series.h"
#include "documents/posting.h"
#include "frame/company/doctypes.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"
#include "frame/forms/progress.h"
#include "frame/values/text.h"
#include "platform/database/apartwork.h"
#include "platform/database/damage.h"
#include "platform/database/firebirdservices.h"

// Without its key nobody can tell, nor issue anything.
static bool HasSealKey()
{
    const QString id = WorkstationSealKey().id;
    return !id.isEmpty() && id == DatabaseSealId();
}

static QString Finding(const TCutSeries &cut, const QString &seriesCode)
{
    const QString type = SeriesTypeName(cut.docType);
    if (cut.issued == 0)
        return (cut.changed ? "Alterado fora do programa" : "Por confirmar")
               + (": o último documento da série " + seriesCode) + ", " + type
               + (cut.last % NumbersInSeries == 0 ? QString() : ' ' + FormatDocNumber(cut.last));
    return MissingRange(type, cut.last + 1, cut.issued);
}

static bool HasLost(const TCutSeries &cut, const TNumberedDoc &doc)
{
    const qint64 last = cut.issued > 0 ? cut.issued : (cut.last / NumbersInSeries + 1) * NumbersInSeries - 1;
    return doc.table == "DOC_CAB_CLI" && doc.company == cut.company && doc.type == cut.docType && doc.number > cut.last
           && doc.number <= last;
}

// The keys of what is missing at the end of the series, or every backup, repair and restore would miss it anew. The
// backup log names those that a backup had; of the others their lines are left. What else the log misses stays damage.
static QList<int> LostDocs(const std::vector<TCutSeries> &cuts)
{
    TDatabase &business = TDatabase::Main();
    TLacking lacking;
    const QString failure = WriteBackupHistory([&](TBackupLog &log) {
        lacking = WhatIsLacking(log, business, TDepth::Documents, business);
        std::ranges::copy(log.DocsByKey(lacking.record, lacking.docs, business), std::back_inserter(lacking.others));
    });
    if (!failure.isEmpty())
        return {};
    QList<int> docs;
    for (const TNumberedDoc &doc : lacking.others) {
        if (std::ranges::any_of(cuts, [&doc](const TCutSeries &cut) { return HasLost(cut, doc); }))
            docs << doc.key;
    }
    const QSet<int> settled = DeletedKeys(business)["DOC_CAB_CLI"];
    for (const TRow &line : ReadRows("SELECT DISTINCT L.CODIGO_DOCUMENTO FROM DOC_DUMP_CLI L LEFT JOIN DOC_CAB_CLI D"
                                     " ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO WHERE D.CODIGO_DOCUMENTO IS NULL")) {
        if (const int doc = line.Int("CODIGO_DOCUMENTO"); !lacking.docs.contains(doc) && !settled.contains(doc))
            docs << doc;
    }
    return docs;
}

static TLoss LossOf(const std::vector<TCutSeries> &cuts)
{
    TLoss loss{{.vanished = true}};
    const int thisYear = ServerNow().date().year() % 100;
    for (const TCutSeries &cut : cuts) {
        const TRow series =
            ReadRow("SELECT SRS_CODIGO, SRS_DESCR, SRS_TIPO, SRS_ACTIVO FROM DOC_SERIES WHERE SRS_ID = :SERIE",
                    {{"SERIE", cut.series}})
                .value();
        const QString code = series.Text("SRS_CODIGO");
        loss.findings << Finding(cut, code);
        loss.ends << cut.doc;
        // No number returns where the last document is there, though changed; nor does one of an earlier year, once it
        // is known.
        const bool mayReturn = !cut.changed && (cut.issued == 0 || cut.issued / NumbersInSeries / 100 == thisYear);
        if (mayReturn && series.Text("SRS_ACTIVO") == SeriesState::Active)
            loss.series.push_back(
                {cut.company, code, series.Text("SRS_DESCR"), series.Int("SRS_TIPO"), SeriesState::Suspended});
        if (cut.issued > 0)
            loss.lastNumbers[LostNumberSetting("DOC_CAB_CLI", cut.company, cut.docType, cut.issued)] = cut.issued;
    }
    loss.findings.removeDuplicates();
    return loss;
}

// The moment at which each was registered. Where two data have gone on apart, one key may be that of two documents.
static QMap<int, QDateTime> RegisteredWhere(const QString &condition)
{
    QMap<int, QDateTime> docs;
    ForEachRow(
        "SELECT CODIGO_DOCUMENTO, DATA_REGISTO FROM DOC_CAB_CLI WHERE " + condition, {},
        [&docs](const TRow &doc) { docs[doc.Int("CODIGO_DOCUMENTO")] = doc.Value("DATA_REGISTO").toDateTime(); });
    return docs;
}

// Whoever has changed a document may have changed its number and series too, and taken its seal away. Then its type
// tells that it had one.
static QList<int> AllChanged(const TStepProgress &progress)
{
    constexpr qsizetype AtOnce = 5000;
    const QList<int> docs =
        RegisteredWhere("DCC_CHK <> '' OR (DCC_SRS_ID + 0 > 0 AND NUMERO + 0 > 0) OR CODIGO_TIPO NOT IN "
                        + SQLList(ClientType::Unsealed))
            .keys();
    QList<int> changed;
    for (qsizetype i = 0; i < docs.size(); i += AtOnce) {
        changed += FindChangedDocs(docs.mid(i, AtOnce)).values();
        if (!progress(int(100 * i / docs.size())))
            throw EDatabaseError(EDatabaseError::Cancelled, "Operação cancelada.");
    }
    std::ranges::sort(changed);
    return changed;
}

static QStringList FirstNames(const QList<int> &docs, TDatabase &data)
{
    constexpr qsizetype MostNamed = 12;
    return DocNames(data, docs.first(std::min(docs.size(), MostNamed)));
}

TDocsFromOutside::TDocsFromOutside(const TDatabaseLogin &restored, const TStepProgress &progress) : m_restored(restored)
{
    const TMainElsewhere there(restored);
    m_keyId = DatabaseSealId();
    m_checked = HasSealKey();
    m_unsealed = RegisteredWhere("COALESCE(DCC_CHK, '') = ''");
    if (!m_checked)
        return;
    m_changed = AllChanged(progress);
    for (const TNumberGap &gap : NewNumberGaps())
        m_missing << gap.docs;
}

namespace {

struct TKnownDocs
{
    QString keyId = {};  // under which they are sealed, where this workstation has it
    QStringList missing = {};
    QList<int> changed = {};  // of the given ones
    QList<int> sealed = {};   // of the others
};

}  // namespace

static TKnownDocs ReadKnownDocs(const TDatabaseLogin &present, const QList<int> &changed,
                                const QMap<int, QDateTime> &unsealed)
{
    const TMainElsewhere there(present);
    if (!HasColumn(TDatabase::Main(), "DOC_CAB_CLI", "DCC_CHK") || !HasSealKey())
        return {};
    QMap<int, QDateTime> sealed = RegisteredWhere("DCC_CHK <> ''");
    TKnownDocs known{.keyId = sealed.isEmpty() ? QString() : DatabaseSealId()};
    sealed.removeIf(
        [&unsealed](const auto &doc) { return !unsealed.contains(doc.key()) || unsealed[doc.key()] != doc.value(); });
    known.sealed = sealed.keys();
    // They may come from a backup like this one, which nobody has accepted yet.
    if (std::ranges::any_of(ReadLossRecord().pending, &TPendingLoss::vanished))
        return known;
    known.changed = FindChangedDocs(changed).values();
    for (const TNumberGap &gap : FindNumberGaps(TDatabase::Main()))
        known.missing << gap.docs;
    return known;
}

static const TApartWork KnownDocsApart("known-docs", [](const QByteArray &order, const TApartWork::TReport &) {
    QDataStream in(order);
    TDatabaseLogin present;
    QList<int> changed;
    QMap<int, QDateTime> unsealed;
    in >> present.database >> present.user >> changed >> unsealed;
    const TKnownDocs known = ReadKnownDocs(present, changed, unsealed);
    QByteArray answer;
    QDataStream out(&answer, QIODevice::WriteOnly);
    out << known.keyId << known.missing << known.changed << known.sealed;
    return answer;
});

static TKnownDocs ReadKnownDocsApart(const TDatabaseLogin &present, const QList<int> &changed,
                                     const QMap<int, QDateTime> &unsealed)
{
    if (TDatabase::IsRemotePath(present.database))
        return TFirebirdServices::NamingItsEnd(present, [&] { return ReadKnownDocs(present, changed, unsealed); });
    QByteArray order;
    QDataStream out(&order, QIODevice::WriteOnly);
    out << present.database << present.user << changed << unsealed;
    const QByteArray answer = KnownDocsApart.Run(order);
    QDataStream in(answer);
    TKnownDocs known;
    in >> known.keyId >> known.missing >> known.changed >> known.sealed;
    return known;
}

void TDocsFromOutside::CompareWith(const TDatabaseLogin &present)
{
    TKnownDocs known;
    try {
        known = ReadKnownDocsApart(present, m_changed, m_unsealed);
    } catch (const EDatabaseError &error) {
        // What cannot be read is not known.
        if (!IsOfTheData(error))
            throw;
        qWarning("The present documents cannot be compared: %s", qPrintable(error.Detail()));
    }
    m_otherKey = !m_keyId.isEmpty() && !known.keyId.isEmpty() && m_keyId != known.keyId;
    m_missing.removeIf([&known](const QString &docs) { return known.missing.contains(docs); });
    QSet<int> changed(m_changed.begin(), m_changed.end());
    changed.subtract({known.changed.begin(), known.changed.end()});
    changed.unite({known.sealed.begin(), known.sealed.end()});
    m_changed = changed.values();
    std::ranges::sort(m_changed);
}

QString TDocsFromOutside::Changed() const
{
    TDatabase data;
    data.Connect(m_restored);
    return WithRest(FirstNames(m_changed, data), m_changed.size());
}

static const QString UncheckedMark = "SelosPorConferir";

void LeaveUnchecked(const TDatabaseLogin &restored)
{
    TDatabase data;
    data.Connect(restored);
    WriteSetting(data, UncheckedMark, {.prop1 = "S"});
}

// But for those that a finding on the end of their series names.
static QStringList ChangedByStrangers(const std::vector<TCutSeries> &cuts)
{
    // A minute for half a million documents. Nobody can wave it away: where the program is ended, the next login begins
    // anew.
    TProgress window("A conferir os documentos da cópia de segurança restaurada...");
    QList<int> docs = AllChanged([&window](int percent) { return window.Step(percent), true; });
    for (const TCutSeries &cut : cuts) {
        if (cut.issued == 0)
            docs.removeOne(cut.doc);
    }
    const QStringList first = FirstNames(docs, TDatabase::Main());
    QStringList findings;
    for (const QString &doc : first)
        findings << "Alterado fora do programa: " + doc;
    if (const qsizetype more = docs.size() - first.size(); more > 0)
        findings << "Alterados fora do programa: mais " + QString::number(more) + " documentos";
    return findings;
}

// A document may also have lost its lines to damage, which is told by the repair.
static std::vector<TCutSeries> CutSeriesAfterRepair()
{
    std::vector<TCutSeries> cuts = FindCutSeries();
    std::erase_if(cuts, [](const TCutSeries &cut) { return cut.changed; });
    return cuts;
}

static TLoss FindVanished(std::vector<TCutSeries> &cuts, const TLossRecord &record)
{
    // Data that were converted before the key came: what they ended with is still there, or another workstation
    // remembers it.
    if (AreLastDocsAsRemembered() || AreLastDocsNew()) {
        AcceptVanishedDocs();
        return {{.vanished = true}};
    }
    ForgetRememberedLastDocs();
    const bool repaired = std::ranges::any_of(record.pending, &TPendingLoss::byRepair);
    cuts = repaired ? CutSeriesAfterRepair() : FindCutSeries();
    if (cuts.empty())
        return {{.vanished = true}};
    // One that came back without its lines is told by the restore.
    std::erase_if(cuts, [lines = DeletedKeys(TDatabase::Main())["DOC_DUMP_CLI"]](const TCutSeries &cut) {
        return cut.changed && lines.contains(cut.doc);
    });
    return LossOf(cuts);
}

// An older file of the database in its place has nothing that would tell, but the log lies beside it. What was issued
// after the last backup, nobody knows.
static void AddLossByOlderFile(TLoss &loss)
{
    TDatabase &business = TDatabase::Main();
    // Nobody needs a log before the first backup.
    if (ReadSetting(business, DocsRecordMark).prop1.isEmpty() && !TBackupLog::Exists())
        return;
    WriteBackupHistory([&](TBackupLog &history) {
        // Comparing takes longer, and nearly all starts are spared it.
        const TLacking older = history.RecordOf(business).outdated
                                   ? WhatIsLacking(history, business, TDepth::Documents, business)
                                   : TLacking();
        if (older.olderFile.isEmpty())
            return;
        loss.unknown = loss.anySeries = true;
        loss.findings << older.olderFile;
        loss.docs = older.docs;
        loss.lastKey = history.NewestDoc(older.record);
        loss.lastNumbers.insert(older.numbers);
        for (const TNumberedDoc &doc : history.DocsByKey(older.record, older.docs, business)) {
            qint64 &last = loss.lastNumbers[LostNumberSetting(doc.table, doc.company, doc.type, doc.number)];
            last = std::max(last, doc.number);
        }
        AddLacking(loss, older, business.Login());
    });
}

void EnterVanishedDocs()
{
    if (!HasSealKey())
        return;
    if (IsAnonymised(TDatabase::Main())) {
        if (!FindCutSeries().empty())
            AcceptVanishedDocs();
        return;
    }
    const TLossRecord record = ReadLossRecord();
    std::vector<TCutSeries> cuts;
    TLoss loss = FindVanished(cuts, record);
    const auto isKnown = [&record](int end) {
        return std::ranges::any_of(record.pending, [end](const auto &pending) { return pending.ends.contains(end); });
    };
    const qsizetype atEnds = loss.findings.size();
    const bool unchecked = !ReadSetting(TDatabase::Main(), UncheckedMark).prop1.isEmpty();
    if (unchecked) {
        for (const TNumberGap &gap : NewNumberGaps())
            loss.findings << gap.Finding();
        loss.findings << ChangedByStrangers(cuts);
    }
    AddLossByOlderFile(loss);
    if (loss.findings.size() > atEnds || !loss.series.empty() || !std::ranges::all_of(loss.ends, isKnown)) {
        for (const int doc : LostDocs(cuts)) {
            if (!loss.docs.contains(doc))
                loss.docs << doc;
        }
        EnterLoss(TDatabase::Main().Login(), loss, ServerNow());
    }
    if (unchecked) {
        SettleNumberGaps(TDatabase::Main());
        WriteSetting(TDatabase::Main(), UncheckedMark, {});
    }
}

void AcceptVanishedDocs()
{
    if (!HasSealKey())
        return;
    TPostingLocks locks;
    ForEachRow("SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1", {},
               [&locks](const TRow &type) { locks.numbering.insert(type.Int("CODIGO_TIPO")); });
    const TVerdict givenUp = RunPosting(locks, [](const QDateTime &) {
        AcceptLastDocs();
        return TVerdict();
    });
    // Otherwise it comes again at the next start.
    if (!givenUp)
        ForgetRememberedLastDocs();
}

std::optional<TLoss> LossAtSeriesEnds(const TDatabaseLogin &repaired)
{
    const TMainElsewhere there(repaired);
    const bool hasNotes = HasColumn(TDatabase::Main(), "TIPOS_DOCUMENTO", "ULTIMOS");
    return hasNotes && HasSealKey() ? std::optional(LossOf(CutSeriesAfterRepair())) : std::nullopt;
}
