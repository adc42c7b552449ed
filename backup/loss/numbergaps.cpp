#include "backup/loss/numbergaps.h"

#include "backup/ground/catalog.h"
#include "certification/lostnumbers.h"
#include "certification/seal.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"

QString NumberRange(const QString &type, qint64 from, qint64 to)
{
    return type + ' ' + FormatDocNumber(from) + (from == to ? QString() : " a " + FormatDocNumber(to));
}

static const QString Missing = "Falta: ";

QString MissingRange(const QString &type, qint64 from, qint64 to)
{
    return Missing + NumberRange(type, from, to);
}

QString TNumberGap::Finding() const
{
    return Missing + docs;
}

std::vector<TNumberGap> FindNumberGaps(TDatabase &data)
{
    std::vector<TNumberGap> gaps;
    // A document that only denies its series is there.
    const QString ofSeries =
        " OVER (PARTITION BY ID_EMPRESA, CODIGO_TIPO, FLOOR(NUMERO / 1000000) ORDER BY NUMERO) AS ";
    for (const TRow &gap :
         ReadRowsOf(data,
                    "SELECT T.DESCRICAO, ANTERIOR + 1 AS DE, NUMERO - 1 AS ATE, ANTES, CODIGO_DOCUMENTO"
                    " FROM (SELECT CODIGO_TIPO, NUMERO, DCC_SRS_ID, CODIGO_DOCUMENTO,"
                    " LAG(NUMERO, 1, FLOOR(NUMERO / 1000000) * 1000000)"
                        + ofSeries + "ANTERIOR, LAG(CODIGO_DOCUMENTO, 1, 0)" + ofSeries
                        + "ANTES FROM DOC_CAB_CLI WHERE NUMERO + 0 > 0) D LEFT JOIN TIPOS_DOCUMENTO T"
                        + " ON T.ID_EMPRESA = -1 AND T.CODIGO_TIPO = D.CODIGO_TIPO"
                        + " WHERE DCC_SRS_ID + 0 > 0 AND NUMERO > ANTERIOR + 1"))
        gaps.push_back({gap.Int("ANTES"), gap.Int("CODIGO_DOCUMENTO"),
                        NumberRange(gap.Text("DESCRICAO"), gap.Large("DE"), gap.Large("ATE"))});
    return gaps;
}

// Among the tables of DeletedKeys.
static const QString ToldGaps = "FALTAS_CONHECIDAS";

// One number for both neighbours: where what lies between two known gaps is gone too, each of these is known.
static int MarkOf(const TNumberGap &gap)
{
    constexpr quint32 Spread = 2'654'435'761;
    return int(quint32(gap.before) * Spread ^ quint32(gap.after));
}

std::vector<TNumberGap> NewNumberGaps()
{
    const TKeysByTable deleted = DeletedKeys(TDatabase::Main());
    std::vector<TNumberGap> gaps = FindNumberGaps(TDatabase::Main());
    std::erase_if(gaps, [docs = deleted["DOC_CAB_CLI"], told = deleted[ToldGaps]](const TNumberGap &gap) {
        return IsOlderThanSeals(gap.after) || told.contains(MarkOf(gap))
               || std::ranges::any_of(docs, [&gap](int doc) { return doc > gap.before && doc < gap.after; });
    });
    return gaps;
}

void SettleNumberGaps(TDatabase &data)
{
    QList<int> marks;
    for (const TNumberGap &gap : FindNumberGaps(data))
        marks << MarkOf(gap);
    AddDeletedKeys(data, ToldGaps, marks);
}
