#include "certification/lastdocs.h"

#include "certification/lostnumbers.h"
#include "certification/seal.h"
#include "frame/company/numbering.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"

static constexpr qsizetype LongestText = 4000;

// "seal;series,number,hash;..."
TLastDocs::TLastDocs(int docType) : m_docType(docType)
{
    const QString stored =
        ReadValue("SELECT ULTIMOS FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO",
                  {{"TIPO", docType}})
            .toString();
    if (stored.isEmpty())
        return;
    for (const QString &doc : stored.section(';', 1).split(';', Qt::SkipEmptyParts)) {
        const qint64 number = doc.section(',', 1, 1).toLongLong();
        m_docs[{number / NumbersInSeries, doc.section(',', 0, 0).toInt()}] = {number, doc.section(',', 2)};
    }
    m_genuine = IsSealOf(stored.section(';', 0, 0), Text());
    if (!m_genuine)
        m_docs.clear();
}

QString TLastDocs::Text() const
{
    QString text = "ULTIMOS " + QString::number(m_docType);
    for (const auto &[run, doc] : m_docs)
        text += QString(";%1,%2,%3").arg(run.second).arg(doc.number).arg(doc.hash);
    return text;
}

// Enough to tell two signatures apart.
static QString Beginning(const QString &hash)
{
    return hash.left(8);
}

TSeriesEnd TLastDocs::Compare(int series, qint64 number, const QString &hash) const
{
    const auto noted = m_docs.find({number / NumbersInSeries, series});
    if (noted == m_docs.end())
        return m_genuine && number % NumbersInSeries == 0 ? TSeriesEnd::AsLeft : TSeriesEnd::Unknown;
    const auto &[last, signature] = noted->second;
    if (last == number && signature == Beginning(hash))
        return TSeriesEnd::AsLeft;
    return last > number ? TSeriesEnd::Cut : TSeriesEnd::Unknown;
}

qint64 TLastDocs::LastIssued(int series, qint64 number) const
{
    const auto noted = m_docs.find({number / NumbersInSeries, series});
    return noted == m_docs.end() ? 0 : noted->second.number;
}

void TLastDocs::Note(int series, qint64 number, const QString &hash)
{
    // The row has to stay small, or each document would write another page. No number of an earlier year is given out.
    const qint64 oldest = number / NumbersInSeries / 100 - 1;
    std::erase_if(m_docs, [oldest](const auto &noted) { return noted.first.first / 100 < oldest; });
    m_docs[{number / NumbersInSeries, series}] = {number, Beginning(hash)};
}

void TLastDocs::Forget()
{
    m_docs.clear();
}

void TLastDocs::Store() const
{
    TLastDocs fitting = *this;
    QString text = fitting.Text();
    constexpr qsizetype SealLength = 100;
    while (text.size() + SealLength > LongestText) {
        fitting.m_docs.erase(fitting.m_docs.begin());
        text = fitting.Text();
    }
    ExecSQL(
        "UPDATE TIPOS_DOCUMENTO SET ULTIMOS = :ULTIMOS WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO",
        {{"ULTIMOS", m_docs.empty() ? QString() : SealOf(text) + text.mid(text.indexOf(';'))}, {"TIPO", m_docType}});
}

namespace {

struct TEnd
{
    int company = 0;
    int series = 0;
    qint64 number = 0;
    QString hash = {};
};
using TEnds = std::map<int, std::vector<TEnd>>;  // by document type

}  // namespace

// A statement for each series and year, since a till may be far from its server.
static TEnds ReadEnds()
{
    TEnds ends;
    const int thisYear = ServerNow().date().year() % 100;
    for (const TRow &series : ReadRows("SELECT SRS_ID, SRS_ID_EMPRESA, SRS_CODIGO FROM DOC_SERIES")) {
        for (const int year : {thisYear - 1, thisYear}) {
            const qint64 first = (year * 100 + series.Text("SRS_CODIGO").toInt()) * NumbersInSeries;
            const TEnd none{series.Int("SRS_ID_EMPRESA"), series.Int("SRS_ID"), first};
            ForEachRow(
                "SELECT U.TIPO, D.NUMERO, D.HASH FROM (SELECT T.CODIGO_TIPO AS TIPO,"
                " (SELECT FIRST 1 X.CODIGO_DOCUMENTO FROM DOC_CAB_CLI X WHERE X.ID_EMPRESA = :EMPRESA"
                " AND X.CODIGO_TIPO = T.CODIGO_TIPO AND X.DCC_SRS_ID = :SERIE"
                " AND X.NUMERO BETWEEN :PRIMEIRO AND :ULTIMO PLAN (X ORDER DOC_CAB_CLI_IDX4)"
                " ORDER BY X.NUMERO DESC) AS DOC"
                " FROM TIPOS_DOCUMENTO T WHERE T.ID_EMPRESA = -1) U"
                " LEFT JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = U.DOC",
                {{"EMPRESA", none.company},
                 {"SERIE", none.series},
                 {"PRIMEIRO", first},
                 {"ULTIMO", first + NumbersInSeries - 1}},
                [&](const TRow &last) {
                    TEnd &end = ends[last.Int("TIPO")].emplace_back(none);
                    if (!last.IsNull("NUMERO")) {
                        end.number = last.Large("NUMERO");
                        end.hash = last.Text("HASH");
                    }
                });
        }
    }
    return ends;
}

std::vector<TCutSeries> FindCutSeries()
{
    // Notes and documents of the same moment, though other tills go on selling.
    const TSnapshot snapshot;
    std::vector<TCutSeries> found;
    for (const auto &[docType, ends] : ReadEnds()) {
        const TLastDocs noted(docType);
        for (const TEnd &end : ends) {
            const TSeriesEnd state = noted.Compare(end.series, end.number, end.hash);
            if (state == TSeriesEnd::AsLeft)
                continue;
            const qint64 issued = state == TSeriesEnd::Cut ? noted.LastIssued(end.series, end.number) : 0;
            const QString lost = LostNumberSetting("DOC_CAB_CLI", end.company, docType, end.number);
            if (issued == 0 || GetAppProp(lost, AppPropOwner::Everybody).prop1.toLongLong() < issued)
                found.push_back({end.company, end.series, docType, end.number, issued});
        }
    }
    return found;
}

void AcceptLastDocs()
{
    TTransaction transaction;
    ForEachRow("SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 ORDER BY CODIGO_TIPO", {},
               [](const TRow &type) { LockDocTypeForNumbering(type.Int("CODIGO_TIPO")); });
    for (const auto &[docType, ends] : ReadEnds()) {
        TLastDocs docs(docType);
        docs.Forget();
        for (const TEnd &end : ends) {
            if (end.number % NumbersInSeries != 0)
                docs.Note(end.series, end.number, end.hash);
        }
        docs.Store();
    }
    transaction.Commit();
}
