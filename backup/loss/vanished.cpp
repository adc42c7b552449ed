#include "backup/loss/vanished.h"

#include "backup/log/backuplog.h"
#include "backup/loss/comparison.h"
#include "backup/loss/numbergaps.h"
#include "backup/runs/anonymise.h"
#include "backup/upgrade/catalog.h"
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
#include "frame/data/adminlog.h"
#include "frame/data/appprops.h"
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

// The keys of what is missing at the end of the series, or every backup, repair and restore would miss it anew. The
// backup log names those that a backup had; of the others their lines are left. What else the log misses stays damage.
static QList<int> LostDocs(const std::vector<TCutSeries> &cuts, const TLossRecord &settled)
{
    QList<int> missing, docs;
    const QString failure = WriteBackupHistory([&](TBackupLog &log) {
        TDatabase &business = TDatabase::Main();
        const int record = log.RecordOf(business);
        missing = log.MissingIn(business, record, settled).docs;
        for (const TCutSeries &cut : cuts) {
            const qint64 end = (cut.last / NumbersInSeries + 1) * NumbersInSeries;
            docs += log.DocsOf(record, cut.docType, SeriesTypeName(cut.docType), cut.last + 1,
                               cut.issued > 0 ? cut.issued : end - 1);
        }
    });
    if (!failure.isEmpty())
        return {};
    docs.removeIf([&missing](int doc) { return !missing.contains(doc); });
    for (const TRow &line : ReadRows("SELECT DISTINCT L.CODIGO_DOCUMENTO FROM DOC_DUMP_CLI L LEFT JOIN DOC_CAB_CLI D"
                                     " ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO WHERE D.CODIGO_DOCUMENTO IS NULL")) {
        if (const int doc = line.Int("CODIGO_DOCUMENTO"); !missing.contains(doc) && !settled.droppedDocs.contains(doc))
            docs << doc;
    }
    return docs;
}

static TLoss LossOf(const std::vector<TCutSeries> &cuts)
{
    TLoss loss{.vanished = true};
    const int thisYear = ServerNow().date().year() % 100;
    for (const TCutSeries &cut : cuts) {
        const TRow series =
            ReadRow("SELECT SRS_CODIGO, SRS_DESCR, SRS_TIPO, SRS_ACTIVO FROM DOC_SERIES WHERE SRS_ID = :SERIE",
                    {{"SERIE", cut.series}})
                .value();
        const QString code = series.Text("SRS_CODIGO");
        loss.findings << Finding(cut, code);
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

QString TChangedDocs::Text() const
{
    return WithRest(first, count);
}

static QList<int> DocsWhere(const QString &condition)
{
    QList<int> docs;
    ForEachRow("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI WHERE " + condition + " ORDER BY CODIGO_DOCUMENTO", {},
               [&docs](const TRow &doc) { docs << doc.Int("CODIGO_DOCUMENTO"); });
    return docs;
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
    const QList<int> docs = DocsWhere("DCC_CHK <> '' OR (DCC_SRS_ID + 0 > 0 AND NUMERO + 0 > 0) OR CODIGO_TIPO NOT IN "
                                      + SQLList(ClientType::Unsealed));
    QList<int> changed;
    for (qsizetype i = 0; i < docs.size(); i += AtOnce) {
        changed += FindChangedDocs(docs.mid(i, AtOnce)).values();
        if (!progress(int(100 * i / docs.size())))
            throw EDatabaseError(EDatabaseError::Cancelled, "Operação cancelada.");
    }
    std::ranges::sort(changed);
    return changed;
}

// Nobody has to hear of those of the time before the seals, nor again of what a loss has told: the administrative log
// knows it, or the keys that a repair has dropped.
static std::vector<TNumberGap> NewNumberGaps()
{
    const QList<int> dropped = ReadLossRecord().droppedDocs;
    std::vector<TNumberGap> gaps = FindNumberGaps(TDatabase::Main());
    std::erase_if(gaps, [&dropped](const TNumberGap &gap) {
        return IsOlderThanSeals(gap.after)
               || std::ranges::any_of(dropped, [&gap](int doc) { return doc > gap.before && doc < gap.after; })
               || RowExists("SELECT 1 FROM LOG_ADM WHERE DESCRICAO = :TEXTO",
                            {{"TEXTO", gap.Finding().left(LongestLogText)}});
    });
    return gaps;
}

static TChangedDocs Named(const QList<int> &docs, TDatabase &data)
{
    constexpr qsizetype MostNamed = 12;
    TChangedDocs named{.count = docs.size()};
    for (const int doc : docs.first(std::min(docs.size(), MostNamed))) {
        for (const TRow &row : ReadRowsOf(data,
                                          "SELECT T.DESCRICAO, D.NUMERO FROM DOC_CAB_CLI D LEFT JOIN TIPOS_DOCUMENTO T"
                                          " ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO"
                                          " WHERE D.CODIGO_DOCUMENTO = :DOC",
                                          {{"DOC", doc}}))
            named.first << row.Text("DESCRICAO") + ' ' + FormatDocNumber(row.Large("NUMERO"));
    }
    return named;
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

TChangedDocs TDocsFromOutside::Changed() const
{
    TDatabase data;
    data.Connect(m_restored);
    return Named(m_changed, data);
}

static const TParams UncheckedMark{{"OWNER", AppPropOwner::Everybody}, {"NAME", "SelosPorConferir"}};
static const QString UncheckedRow = " FROM APP_PROPS WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME = :NAME";

void LeaveUnchecked(const TDatabaseLogin &restored)
{
    TDatabase data;
    data.Connect(restored);
    data.Execute(
        "UPDATE OR INSERT INTO APP_PROPS (CODIGO_UTILIZADOR, PROPNAME, PROP1) VALUES (:OWNER, :NAME, 'S')"
        " MATCHING (CODIGO_UTILIZADOR, PROPNAME)",
        UncheckedMark);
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
    const TChangedDocs changed = Named(docs, TDatabase::Main());
    QStringList findings;
    for (const QString &doc : changed.first)
        findings << "Alterado fora do programa: " + doc;
    if (const qsizetype more = changed.count - changed.first.size(); more > 0)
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

// Every posting notes its document. So only converted data can be without notes, until the next one is issued.
static bool HaveIssuedSinceConversion()
{
    return RowExists(
        "SELECT 1 FROM DOC_CAB_CLI WHERE DCC_SRS_ID + 0 > 0 AND DATA_REGISTO > (SELECT COALESCE(MAX(DATA), '1900-01-01')"
        " FROM LOG_ADM WHERE DESCRICAO STARTING '"
        + QString(ConversionLogText) + "')");
}

static TLoss FindVanished(std::vector<TCutSeries> &cuts, const TLossRecord &record)
{
    // Data that were converted before the key came: what they ended with is still there, or another workstation
    // remembers it.
    if (AreLastDocsAsRemembered() || (AreLastDocsNew() && !HaveIssuedSinceConversion())) {
        AcceptVanishedDocs();
        return {.vanished = true};
    }
    ForgetRememberedLastDocs();
    const bool repaired = std::ranges::any_of(record.pending, &TPendingLoss::byRepair);
    cuts = repaired ? CutSeriesAfterRepair() : FindCutSeries();
    // One that came back without its lines is told by the restore.
    std::erase_if(cuts, [lines = record.droppedOthers.value("DOC_DUMP_CLI")](const TCutSeries &cut) {
        return cut.changed && lines.contains(cut.doc);
    });
    return LossOf(cuts);
}

// An older file of the database in its place has nothing that would tell, but the log lies beside it. What was issued
// after the last backup, nobody knows.
static void AddLossByOlderFile(TLoss &loss, const TLossRecord &settled)
{
    TDatabase &business = TDatabase::Main();
    // Nobody needs a log before the first backup.
    if (!TBackupLog::Exists()
        && !RowExists("SELECT 1 FROM APP_PROPS WHERE CODIGO_UTILIZADOR = :OWNER AND PROPNAME = :NAME AND PROP1 > ''",
                      {{"OWNER", AppPropOwner::Everybody}, {"NAME", DocsRecordMark}}))
        return;
    WriteBackupHistory([&](TBackupLog &history) {
        const TBackupLog::TOlderFile older = history.FindOlderFile(business, settled);
        if (older.text.isEmpty())
            return;
        loss.unknown = loss.anySeries = true;
        loss.findings << older.text;
        loss.docs = older.missing.docs;
        loss.lastKey = history.NewestDoc(older.record);
        loss.lastNumbers.insert(older.numbers);
        for (const TNumberedDoc &doc : history.DocsByKey(older.record, older.missing.docs, business)) {
            qint64 &last = loss.lastNumbers[LostNumberSetting(doc.table, doc.company, doc.type, doc.number)];
            last = std::max(last, doc.number);
        }
        AddLossOfOthers(loss, older.missing.others, business.Login());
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
    const bool unchecked = RowExists("SELECT 1" + UncheckedRow, UncheckedMark);
    if (unchecked) {
        for (const TNumberGap &gap : NewNumberGaps())
            loss.findings << gap.Finding();
        loss.findings << ChangedByStrangers(cuts);
    }
    AddLossByOlderFile(loss, record);
    const QStringList known = record.Findings();
    const bool isNew =
        std::ranges::any_of(loss.findings, [&known](const QString &finding) { return !known.contains(finding); });
    if (isNew || !loss.series.empty()) {
        for (const int doc : LostDocs(cuts, record)) {
            if (!loss.docs.contains(doc))
                loss.docs << doc;
        }
        EnterLoss(TDatabase::Main().Login(), loss, ServerNow());
    }
    if (unchecked)
        ExecSQL("DELETE" + UncheckedRow, UncheckedMark);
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
