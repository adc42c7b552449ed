#include "backup/loss/settlement.h"

#include "backup/loss/loss.h"
#include "backup/loss/vanished.h"
#include "certification/lostnumbers.h"
#include "certification/series.h"
#include "documents/serieschoice.h"
#include "frame/data/adminlog.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"

static const TParams Suspended{{"SUSPENSA", SeriesState::Suspended}};

namespace {

struct TSuspended
{
    qsizetype count = 0;
    QString names = {};  // "01, 03 (A); 01 (B)", by company

    QString Word(const char *ofOne, const char *ofSeveral) const { return count == 1 ? ofOne : ofSeveral; }
    QString Named() const { return Word("série ", "séries ") + names; }
};

}  // namespace

static TSuspended SuspendedSeries()
{
    TSuspended series;
    QMap<QString, QStringList> byCompany;
    for (const TRow &row :
         ReadRows("SELECT NOME, SRS_CODIGO FROM DOC_SERIES JOIN EMPRESA ON ID_EMPRESA = SRS_ID_EMPRESA"
                  " WHERE SRS_ACTIVO = :SUSPENSA ORDER BY SRS_CODIGO",
                  Suspended))
        byCompany[row.Text("NOME")] << row.Text("SRS_CODIGO");
    QStringList parts;
    for (const auto &[company, codes] : byCompany.asKeyValueRange()) {
        parts << codes.join(", ") + " (" + company + ')';
        series.count += codes.size();
    }
    series.names = parts.join("; ");
    return series;
}

static QString WhatWent(const TLossRecord &loss)
{
    const TPendingLoss &last = loss.pending.front();
    return (last.byRepair ? "Perderam-se dados na reparação de " + loss.repaired.toString("dd-MM-yyyy 'às' HH:mm")
            : last.vanished
                ? QString("Há documentos que foram apagados ou alterados na base de dados, fora do programa")
                : QString("Foi restaurada uma cópia de segurança"))
           + ":\r" + LossList(loss.Findings());
}

static void Settle(const TLossRecord &loss, const QString &seriesState, const QString &logText)
{
    TTransaction transaction;
    if (seriesState == SeriesState::Inactive) {
        for (const TRow &series :
             ReadRows("SELECT SRS_ID_EMPRESA, SRS_CODIGO FROM DOC_SERIES WHERE SRS_ACTIVO = :SUSPENSA", Suspended))
            CloseSeriesForYear(series.Int("SRS_ID_EMPRESA"), series.Text("SRS_CODIGO"));
    }
    TParams change = Suspended;
    change.Set("ESTADO", seriesState);
    ExecSQL("UPDATE DOC_SERIES SET SRS_ACTIVO = :ESTADO WHERE SRS_ACTIVO = :SUSPENSA", change);
    TLossRecord settled = loss;
    settled.pending.clear();
    settled.lastDocs.clear();
    WriteLossRecord(TDatabase::Main(), settled);
    transaction.Commit();
    AcceptVanishedDocs();
    AdminLog(loss.pending.front().byRepair ? LogCategory::Repair : LogCategory::Restore, 0, logText);
}

// This and the next are false when the supervisor does not decide.
static bool CloseSeries(const TLossRecord &loss, const TSuspended &series, const QString &reason, TAsk &ask)
{
    if (!ask.Confirm(reason + "Inativar " + series.Word("a ", "as ") + series.Named()
                         + " até ao fim do ano, para continuar numa série nova?",
                     TAsk::Preset::No))
        return false;
    Settle(loss, SeriesState::Inactive, "Inativação por perda de documentos: " + series.Named());
    ask.Tell(series.Word("A série foi inativada.", "As séries foram inativadas.")
                 + " Para continuar a emitir, criar uma série nova e registá-la na AT, em " + SeriesMenu
                 + ".\r\rO seu tipo deve ser o da série que substitui. O seu código não pode ter sido usado este ano,"
                   " nem por uma série que se tenha perdido.\r\rCriar depois uma cópia de segurança: as anteriores"
                   " não sabem que números se perderam.",
             TAsk::Tone::Information);
    return true;
}

static bool ReopenSeries(const TLossRecord &loss, const TSuspended &series, TAsk &ask)
{
    if (!ask.Confirm("Sem documentos posteriores, nenhum número se repete. Reativar " + series.Word("a ", "as ")
                         + series.Named() + ", para continuar a emitir " + series.Word("nela?", "nelas?"),
                     TAsk::Preset::No))
        return false;
    Settle(loss, SeriesState::Active, "Reativação, sem documentos posteriores: " + series.Named());
    return true;
}

static bool SettleSeries(const TLossRecord &loss, const TSuspended &series, TAsk &ask)
{
    if (series.count == 0) {
        Settle(loss, SeriesState::Inactive, "Perda de dados aceite.");
        return true;
    }
    const QString reason =
        "Os números de documentos perdidos não podem voltar a ser usados. Para não os "
        + series.Word("repetir, está suspensa a ", "repetirem, estão suspensas as ") + series.Named() + ".\r\r"
        + (loss.lastDocs.isEmpty() ? QString() : LastDocsTitle + ('\r' + LossList(loss.lastDocs)) + "\r\r");
    if (loss.RepeatsNumbers())
        return CloseSeries(loss, series, reason, ask);
    // Enter leads to a question, never to a decision.
    const bool issuedSince = ask.Confirm(reason + "Foi emitido mais algum documento " + series.Word("na ", "nas ")
                                             + series.Named()
                                             + ", depois dos que ficaram? Conferir com os documentos impressos ou"
                                               " enviados.",
                                         TAsk::Preset::No);
    return issuedSince ? CloseSeries(loss, series, {}, ask) : ReopenSeries(loss, series, ask);
}

static bool AcceptsData(const TLossRecord &loss, TAsk &ask)
{
    if (!loss.pending.front().byRepair) {
        ask.Tell(WhatWent(loss));
        return true;
    }
    return ask.Confirm(WhatWent(loss)
                           + "\r\rSe há uma cópia de segurança recente, de antes da reparação, é melhor responder Não"
                             " e restaurá-la.\r\rContinuar com os dados como ficaram?",
                       TAsk::Preset::No);
}

bool SettleLoss(TAsk &ask, const std::function<bool()> &restore)
{
    EnterVanishedDocs();
    const TLossRecord loss = ReadLossRecord();
    if (!loss.IsPending())
        return false;
    const TSuspended series = SuspendedSeries();
    const QString meanwhile = "O assunto fica por resolver até um supervisor o decidir, ao entrar no programa."
                              + (series.count == 0 ? QString()
                                                   : " Até lá, nenhum posto emite documentos "
                                                         + series.Word("na ", "nas ") + series.Named() + '.');
    if (!IsSupervisor(CurrentUserCode())) {
        ask.Tell(WhatWent(loss) + "\r\r" + meanwhile);
        return false;
    }
    const bool accepted = AcceptsData(loss, ask);
    if (!accepted && restore())
        return true;
    if (!accepted || !SettleSeries(loss, series, ask))
        ask.Tell(meanwhile);
    return false;
}
