#include "backup/loss/vanished.h"

#include "backup/loss/loss.h"
#include "certification/keysetup.h"
#include "certification/lastdocs.h"
#include "certification/lostnumbers.h"
#include "certification/series.h"
#include "documents/posting.h"
#include "frame/company/numbering.h"
#include "frame/data/rows.h"

// Without its key nobody can tell, nor issue anything.
static bool HasSealKey()
{
    const QString id = WorkstationSealKey().id;
    return !id.isEmpty() && id == DatabaseSealId();
}

static QString Finding(const TCutSeries &cut, const QString &seriesCode)
{
    const QString type =
        ReadValue("SELECT DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = :TIPO",
                  {{"TIPO", cut.docType}})
            .toString();
    if (cut.issued == 0)
        return "Alterado fora do programa: o último documento da série " + seriesCode + ", " + type;
    return "Falta: " + type + ' ' + FormatDocNumber(cut.last + 1)
           + (cut.issued == cut.last + 1 ? QString() : " a " + FormatDocNumber(cut.issued));
}

static TLoss LossOf(const std::vector<TCutSeries> &cuts)
{
    TLoss loss{.vanished = true};
    for (const TCutSeries &cut : cuts) {
        const TRow series =
            ReadRow("SELECT SRS_CODIGO, SRS_DESCR, SRS_TIPO, SRS_ACTIVO FROM DOC_SERIES WHERE SRS_ID = :SERIE",
                    {{"SERIE", cut.series}})
                .value();
        const QString code = series.Text("SRS_CODIGO");
        loss.findings << Finding(cut, code);
        if (series.Text("SRS_ACTIVO") == SeriesState::Active)
            loss.series.push_back(
                {cut.company, code, series.Text("SRS_DESCR"), series.Int("SRS_TIPO"), SeriesState::Suspended});
        if (cut.issued == 0)
            continue;
        loss.repeatsNumbers = true;
        loss.lastNumbers[LostNumberSetting("DOC_CAB_CLI", cut.company, cut.docType, cut.issued)] = cut.issued;
    }
    loss.findings.removeDuplicates();
    return loss;
}

void EnterVanishedDocs()
{
    if (!HasSealKey())
        return;
    const TLoss loss = LossOf(FindCutSeries());
    const QStringList known = ReadLossRecord().Findings();
    const bool isNew =
        std::ranges::any_of(loss.findings, [&known](const QString &finding) { return !known.contains(finding); });
    if (isNew || !loss.series.empty())
        EnterLoss(TDatabase::Main().Login(), loss, ServerNow());
}

void AcceptVanishedDocs()
{
    if (!HasSealKey())
        return;
    TPostingLocks locks;
    ForEachRow("SELECT CODIGO_TIPO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1", {},
               [&locks](const TRow &type) { locks.numbering.insert(type.Int("CODIGO_TIPO")); });
    // Given up, it comes again at the next start.
    (void)RunPosting(locks, [](const QDateTime &) {
        AcceptLastDocs();
        return TVerdict();
    });
}
