/*
 * Notes under seal where the series of each document type end, and finds out whether the documents
 * still end there. A TLastDocs checks the seal as it is built, then compares or notes in memory;
 * nothing reaches the database before Store. ReadEnds tells how the documents really end:
 * FindCutSeries holds the notes against that, and AcceptLastDocs writes them anew from it. The
 * functions at the end keep a digest of the same ends in the workstation's settings, for data
 * without sealed notes.
 */
#include "certification/lastdocs.h"

#include "certification/keys.h"
#include "certification/lostnumbers.h"
#include "certification/seal.h"
#include "frame/company/numbering.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "platform/system/settings.h"

#include <QCryptographicHash>

static const QString RememberedSetting = "UltimosDocumentos";
// In data whose last documents nobody could note: the newest one of then.
static const QString UnnotedSetting = "UltimoPorAnotar";
// The key of the seals under which this workstation has met such notes.
static const QString MetSetting = "UltimosDocumentosDe";

// "seal;series,number,hash;...", with ",1" after the hash of a known change, or with the seal of what was put away in
// the second place.
TLastDocs::TLastDocs(int docType)
    : TLastDocs(docType, ReadValue("SELECT ULTIMOS FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO",
                                   {{"TIPO", docType}})
                             .toString())
{
}

TLastDocs::TLastDocs(int docType, const QString &column) : m_docType(docType)
{
    QStringList stored = column.split(';', Qt::SkipEmptyParts);
    if (stored.isEmpty())
        return;
    const QString seal = stored.takeFirst();
    // The title with the type is part of the sealed text, so notes copied from the row of another
    // type do not pass. An empty column never gets here: it counts as genuine, with nothing noted.
    m_genuine = IsSealOf(seal, (QStringList{Title()} + stored).join(';'));
    if (!m_genuine)
        return;
    // Entries contain commas and a seal does not, which tells whether the second place holds the
    // seal of what was put away.
    if (!stored.isEmpty() && !stored.first().contains(','))
        m_putAwaySeal = stored.takeFirst();
    m_recent = Read(stored);
    if (m_putAwaySeal.isEmpty())
        return;
    const QString putAway = GetAppPropHuge(PutAwayName(), AppPropOwner::Everybody);
    // The seal comes from the row, not from the setting, so an older text put back into the
    // setting fails here. Then the recent notes go as well, and Compare finds no series as it was
    // left.
    m_genuine = IsSealOf(m_putAwaySeal, PutAwayName() + ';' + putAway);
    if (m_genuine)
        m_putAway = Read(putAway.split(';', Qt::SkipEmptyParts));
    else
        m_recent.clear();
}

TLastDocs::TDocs TLastDocs::Read(const QStringList &entries)
{
    TDocs docs;
    for (const QString &doc : entries) {
        const qint64 number = doc.section(',', 1, 1).toLongLong();
        // The key is worked out from the number and not stored. Dividing by NumbersInSeries drops
        // the running number and leaves year and series code, so each year of a series has an
        // entry of its own.
        docs[{number / NumbersInSeries, doc.section(',', 0, 0).toInt()}] = {number, doc.section(',', 2, 2),
                                                                            doc.section(',', 3) == "1"};
    }
    return docs;
}

QStringList TLastDocs::Entries(const TDocs &docs)
{
    QStringList entries;
    for (const auto &[run, doc] : docs)
        entries << QString("%1,%2,%3").arg(run.second).arg(doc.number).arg(doc.hash) + (doc.knownChange ? ",1" : "");
    return entries;
}

QString TLastDocs::Title() const
{
    return "ULTIMOS " + QString::number(m_docType);
}

QString TLastDocs::PutAwayName() const
{
    return "UltimosDocumentos/" + QString::number(m_docType);
}

// Enough to tell two signatures apart.
static QString Beginning(const QString &hash)
{
    return hash.left(8);
}

const TLastDocs::TDoc *TLastDocs::Find(int series, qint64 number) const
{
    // The recent notes come first: after a new document the same series may still have an older
    // entry among those put away.
    for (const TDocs *docs : {&m_recent, &m_putAway}) {
        if (const auto noted = docs->find({number / NumbersInSeries, series}); noted != docs->end())
            return &noted->second;
    }
    return nullptr;
}

TSeriesEnd TLastDocs::Compare(int series, qint64 number, const QString &hash) const
{
    const TDoc *noted = Find(series, number);
    // A year from before the notes has none. Nobody can take out a single one, which their seal covers, but all.
    if (!noted)
        return {.asLeft = m_genuine && (number % NumbersInSeries == 0 || !m_recent.empty() || !m_putAway.empty())};
    if (noted->number == number && noted->hash == Beginning(hash))
        return {.asLeft = true, .knownChange = noted->knownChange};
    // Noted 12 while the last one there is 10: documents up to 12 were issued and are gone. Noted
    // 10 while 12 is there, or the same number with another signature: the notes do not fit, and
    // how far the series went is unknown, hence 0.
    return {.issued = noted->number > number ? noted->number : 0};
}

void TLastDocs::Note(int series, qint64 number, const QString &hash, bool knownChange)
{
    m_recent[{number / NumbersInSeries, series}] = {number, Beginning(hash), knownChange};
}

void TLastDocs::Forget()
{
    // m_genuine stays as it is, but Store does not ask for it: after this the row gets a new seal
    // even if the old one did not hold.
    m_recent.clear();
    m_putAway.clear();
    m_putAwaySeal.clear();
}

void TLastDocs::PutAway()
{
    // merge() takes over only entries whose key is not there yet, so recent notes win over older
    // ones of the same series and year. What it leaves behind in m_putAway is dropped by the next
    // line.
    m_recent.merge(m_putAway);
    m_putAway = std::exchange(m_recent, {});
    const QString entries = Entries(m_putAway).join(';');
    m_putAwaySeal = SealOf(PutAwayName() + ';' + entries);
    if (!SetAppPropHuge(PutAwayName(), entries, AppPropOwner::Everybody))
        throw EDatabaseError(EDatabaseError::Other, "Não foi possível registar os últimos documentos das séries.");
}

void TLastDocs::Store()
{
    // A longer row leaves the page of the other types, which costs each document six page writes.
    constexpr qsizetype Longest = 300, SealLength = 100;
    const auto entries = [this] {
        return (m_putAwaySeal.isEmpty() ? QStringList() : QStringList{m_putAwaySeal}) + Entries(m_recent);
    };
    QStringList stored = entries();
    // The row's own seal is added only further down, so its length is allowed for here: 200
    // characters of entries still fit, 201 are put away. After that only the seal of the setting
    // remains in the row.
    if (stored.join(';').size() + SealLength > Longest) {
        PutAway();
        stored = entries();
    }
    // This must join the same parts in the same order as the constructor does to check them. With
    // nothing to note the column becomes empty, without a seal.
    if (!stored.isEmpty())
        stored.prepend(SealOf((QStringList{Title()} + stored).join(';')));
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET ULTIMOS = :ULTIMOS WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO",
            {{"ULTIMOS", stored.join(';')}, {"TIPO", m_docType}});
}

namespace {

struct TEnd
{
    int company = 0;
    int series = 0;
    qint64 number = 0;
    QString hash = {};
    int doc = 0;
};
using TEnds = std::map<int, std::vector<TEnd>>;  // by document type

}  // namespace

// A statement for each series, since a till may be far from its server.
static TEnds ReadEnds(int year = ServerNow().date().year())
{
    TEnds ends;
    const int thisYear = year % 100;
    for (const TRow &series : ReadRows("SELECT SRS_ID, SRS_ID_EMPRESA, SRS_CODIGO FROM DOC_SERIES")) {
        const auto firstOf = [&series](int digits) {
            // With year 25 and series code 3 this is 2503 times NumbersInSeries. It is the number
            // before the first document, with a running number of 0.
            return (digits * 100 + series.Text("SRS_CODIGO").toInt()) * NumbersInSeries;
        };
        // The inner query walks the index downwards to the highest number of each type and year.
        // The outer join keeps types without a document, which have to be compared too, since all
        // of theirs may be gone.
        ForEachRow(
            "SELECT U.TIPO, U.PRIMEIRO, D.NUMERO, D.HASH, D.CODIGO_DOCUMENTO FROM (SELECT T.CODIGO_TIPO AS TIPO,"
            " A.PRIMEIRO, (SELECT FIRST 1 X.CODIGO_DOCUMENTO FROM DOC_CAB_CLI X WHERE X.ID_EMPRESA = :EMPRESA"
            " AND X.CODIGO_TIPO = T.CODIGO_TIPO AND X.DCC_SRS_ID = :SERIE"
            " AND X.NUMERO BETWEEN A.PRIMEIRO AND A.PRIMEIRO + :OUTROS PLAN (X ORDER DOC_CAB_CLI_IDX4)"
            " ORDER BY X.NUMERO DESC) AS DOC FROM TIPOS_DOCUMENTO T CROSS JOIN"
            " (SELECT CAST(:ANTERIOR AS DOUBLE PRECISION) AS PRIMEIRO FROM RDB$DATABASE"
            " UNION ALL SELECT CAST(:ATUAL AS DOUBLE PRECISION) FROM RDB$DATABASE) A WHERE T.ID_EMPRESA = -1) U"
            " LEFT JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = U.DOC ORDER BY U.PRIMEIRO",
            {{"EMPRESA", series.Int("SRS_ID_EMPRESA")},
             {"SERIE", series.Int("SRS_ID")},
             {"ANTERIOR", firstOf(thisYear - 1)},
             {"ATUAL", firstOf(thisYear)},
             {"OUTROS", NumbersInSeries - 1}},
            [&](const TRow &last) {
                // Starts as a series without documents: the number before the first, no signature
                // and 0 as the document. A document that was found replaces all three.
                TEnd &end = ends[last.Int("TIPO")].emplace_back(
                    TEnd{series.Int("SRS_ID_EMPRESA"), series.Int("SRS_ID"), last.Large("PRIMEIRO")});
                if (!last.IsNull("NUMERO")) {
                    end.number = last.Large("NUMERO");
                    end.hash = last.Text("HASH");
                    end.doc = last.Int("CODIGO_DOCUMENTO");
                }
            });
    }
    return ends;
}

// Number and signature stay as they were when somebody changes an amount. The seal tells.
static QSet<int> ChangedAmong(const TEnds &ends)
{
    QList<int> docs;
    for (const auto &[docType, its] : ends) {
        for (const TEnd &end : its) {
            if (end.doc > 0)
                docs << end.doc;
        }
    }
    return FindChangedDocs(docs);
}

std::vector<TCutSeries> FindCutSeries()
{
    // Notes and documents of the same moment, though other tills go on selling.
    const TSnapshot snapshot;
    std::vector<TCutSeries> found;
    const TEnds all = ReadEnds();
    const QSet<int> changed = ChangedAmong(all);
    std::map<int, QString> notes;
    ForEachRow("SELECT CODIGO_TIPO, ULTIMOS FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1", {},
               [&notes](const TRow &type) { notes[type.Int("CODIGO_TIPO")] = type.Text("ULTIMOS"); });
    for (const auto &[docType, ends] : all) {
        const TLastDocs noted(docType, notes[docType]);
        for (const TEnd &end : ends) {
            const TSeriesEnd state = noted.Compare(end.series, end.number, end.hash);
            // Applies only where number and signature still match the note; otherwise the series
            // is reported for that already. A change that was accepted once is not brought up
            // again.
            const bool isChanged = state.asLeft && !state.knownChange && changed.contains(end.doc);
            const QString lost = LostNumberSetting("DOC_CAB_CLI", end.company, docType, end.number);
            // With 12 issued, a setting of 12 or more means that the loss is known, while 11 still
            // gets it reported. Where nobody knows the last number, the loss cannot count as
            // known.
            const bool isKnown =
                state.issued > 0 && GetAppProp(lost, AppPropOwner::Everybody).prop1.toLongLong() >= state.issued;
            if (isChanged || (!state.asLeft && !isKnown))
                found.push_back({end.company, end.series, docType, end.number, state.issued, isChanged, end.doc});
        }
    }
    return found;
}

void AcceptLastDocs()
{
    TTransaction transaction;
    // Comes before the reading, so that no document is posted between the ends that are read and
    // the notes that are stored.
    LockAllNumbering();
    const TEnds all = ReadEnds();
    const QSet<int> changed = ChangedAmong(all);
    for (const auto &[docType, ends] : all) {
        TLastDocs docs(docType);
        docs.Forget();
        for (const TEnd &end : ends) {
            // Series without documents get no note, and Compare accepts their running number 0
            // without one. A document found changed is noted as known, which keeps FindCutSeries
            // from reporting it at the next start.
            if (end.number % NumbersInSeries != 0)
                docs.Note(end.series, end.number, end.hash, changed.contains(end.doc));
        }
        docs.Store();
    }
    transaction.Commit();
}

// The documents by which the series of that year and the one before end, in a few letters.
static QString Summary(int year)
{
    QCryptographicHash summary(QCryptographicHash::Sha256);
    for (const auto &[docType, ends] : ReadEnds(year)) {
        for (const TEnd &end : ends) {
            if (end.number % NumbersInSeries != 0)
                summary.addData(
                    QString("%1,%2,%3,%4;").arg(docType).arg(end.series).arg(end.number).arg(end.hash).toUtf8());
        }
    }
    // The year goes in front so that the same two years can be summed up again later, even after a
    // new year has begun.
    return QString::number(year) + ':' + summary.result().toHex();
}

// True only if four things hold: no type has notes, this workstation has not met any under the
// present seal key, it remembers no digest, and no document with a series came after the one in
// UnnotedSetting. With 500 there, a document 501 makes it false. Adding 0 to the column keeps
// Firebird from using an index on it.
bool AreLastDocsNew()
{
    const bool noted = RowExists("SELECT 1 FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND ULTIMOS <> ''");
    const QString key = SealKey().id;
    // Leaves a mark on the workstation. If the notes are deleted from the database later, the mark
    // still tells that there were some, and the data do not pass for new.
    if (noted && WorkstationSetting(MetSetting) != key)
        (void)SetWorkstationSetting(MetSetting, key);
    // Every posting notes its document.
    return !noted && WorkstationSetting(MetSetting) != key && WorkstationSetting(RememberedSetting).isEmpty()
           && !RowExists("SELECT 1 FROM DOC_CAB_CLI WHERE DCC_SRS_ID + 0 > 0 AND CODIGO_DOCUMENTO > :DOC",
                         {{"DOC", GetAppProp(UnnotedSetting, AppPropOwner::Everybody).prop1.toInt()}});
}

void RememberLastDocs()
{
    // Failing that, the start asks about each series.
    (void)SetWorkstationSetting(RememberedSetting, Summary(ServerNow().date().year()));
    (void)SetAppProp(UnnotedSetting, {.prop1 = ReadValue("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI").toString()},
                     AppPropOwner::Everybody);
}

bool AreLastDocsAsRemembered()
{
    const QString remembered = WorkstationSetting(RememberedSetting);
    // The digest is made again for the remembered year, not the present one. Without anything
    // remembered the answer is false, not a match.
    return !remembered.isEmpty() && remembered == Summary(remembered.section(':', 0, 0).toInt());
}

void ForgetRememberedLastDocs()
{
    if (!WorkstationSetting(RememberedSetting).isEmpty())
        (void)SetWorkstationSetting(RememberedSetting, {});
}
