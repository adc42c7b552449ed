#include "backup/loss/settlement.h"

#include "backup/log/backuplog.h"
#include "backup/loss/loss.h"
#include "backup/loss/vanished.h"
#include "certification/lostnumbers.h"
#include "certification/series.h"
#include "documents/serieschoice.h"
#include "frame/data/adminlog.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"

namespace {

struct TSuspended
{
    struct TSeries
    {
        int company = 0;
        QString companyName = {};
        QString code = {};
    };
    std::vector<TSeries> series = {};

    bool Has(int company, const QString &code) const
    {
        return std::ranges::any_of(series,
                                   [&](const TSeries &one) { return one.company == company && one.code == code; });
    }
    QString Word(const char *ofOne, const char *ofSeveral) const { return series.size() == 1 ? ofOne : ofSeveral; }
    // "séries 01, 03 (A); 01 (B)", by company
    QString Named() const
    {
        QMap<QString, QStringList> byCompany;
        for (const TSeries &one : series)
            byCompany[one.companyName] << one.code;
        QStringList parts;
        for (const auto &[company, codes] : byCompany.asKeyValueRange())
            parts << codes.join(", ") + " (" + company + ')';
        return Word("série ", "séries ") + parts.join("; ");
    }
};

}  // namespace

static TSuspended SuspendedSeries()
{
    TSuspended suspended;
    ForEachRow(
        "SELECT SRS_ID_EMPRESA, NOME, SRS_CODIGO FROM DOC_SERIES JOIN EMPRESA ON ID_EMPRESA = SRS_ID_EMPRESA"
        " WHERE SRS_ACTIVO = :SUSPENSA ORDER BY SRS_CODIGO",
        {{"SUSPENSA", SeriesState::Suspended}}, [&suspended](const TRow &row) {
            suspended.series.push_back({row.Int("SRS_ID_EMPRESA"), row.Text("NOME"), row.Text("SRS_CODIGO")});
        });
    return suspended;
}

static QString WhatWent(const TLossRecord &loss)
{
    const TPendingLoss &last = loss.pending.front();
    const QString repair = "na reparação de " + loss.repaired.toString("dd-MM-yyyy 'às' HH:mm");
    const bool isCertain = std::ranges::any_of(
        loss.pending, [](const TPendingLoss &one) { return one.Recoverable() > 0 || one.repeatsNumbers; });
    return (last.byRepair ? (isCertain ? "Perderam-se dados " : "Podem ter-se perdido dados ") + repair
            : last.vanished
                ? QString("Na base de dados há documentos apagados, alterados fora do programa ou por confirmar")
                : QString("Foi restaurada uma cópia de segurança"))
           + ":\r" + LossList(loss.Findings());
}

// What is known of the loss stays pending until no series is suspended any more.
static void Settle(const TLossRecord &loss, const TSuspended &decided, const QString &seriesState,
                   const QString &logText)
{
    TTransaction transaction;
    for (const auto &[company, name, code] : decided.series) {
        if (seriesState == SeriesState::Inactive)
            CloseSeriesForYear(company, code);
        ExecSQL(
            "UPDATE DOC_SERIES SET SRS_ACTIVO = :ESTADO WHERE SRS_ID_EMPRESA = :EMPRESA AND SRS_CODIGO = :CODIGO"
            " AND SRS_ACTIVO = :SUSPENSA",
            {{"ESTADO", seriesState}, {"EMPRESA", company}, {"CODIGO", code}, {"SUSPENSA", SeriesState::Suspended}});
    }
    if (SuspendedSeries().series.empty()) {
        TLossRecord settled = loss;
        settled.pending.clear();
        WriteLossRecord(TDatabase::Main(), settled);
    }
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
    Settle(loss, series, SeriesState::Inactive, "Inativação por perda de documentos: " + series.Named());
    ask.Tell(series.Word("A série foi inativada.", "As séries foram inativadas.")
                 + " Para continuar a emitir, criar uma série nova e registá-la na AT, em " + SeriesMenu
                 + ".\r\rO seu tipo deve ser o da série que substitui. O seu código não pode ter sido usado este ano,"
                 + " nem por uma série que se tenha perdido.\r\rCriar depois uma cópia de segurança: as anteriores"
                 + " não sabem que números se perderam.",
             TAsk::Tone::Information);
    return true;
}

static bool ReopenSeries(const TLossRecord &loss, const TSuspended &series, TAsk &ask)
{
    if (!ask.Confirm("Sem documentos posteriores, nenhum número se repete. Reativar a " + series.Named()
                         + ", para continuar a emitir nela?",
                     TAsk::Preset::No))
        return false;
    Settle(loss, series, SeriesState::Active, "Reativação, sem documentos posteriores: " + series.Named());
    return true;
}

static QString Reason(const TSuspended &series)
{
    QStringList lastDocs;
    for (const TLastDocLeft &doc : LastDocsOfSuspended()) {
        if (series.Has(doc.company, doc.series))
            lastDocs << doc.text;
    }
    return "Os números de documentos perdidos não podem voltar a ser usados. Para não os "
           + series.Word("repetir, está suspensa a ", "repetirem, estão suspensas as ") + series.Named() + ".\r\r"
           + (lastDocs.isEmpty() ? QString() : LastDocsTitle + ('\r' + LossList(lastDocs)) + "\r\r");
}

// Enter leads to a question, never to a decision.
static bool SettleInDoubt(const TLossRecord &loss, const TSuspended &series, TAsk &ask)
{
    const bool issuedSince =
        ask.Confirm(Reason(series) + "Foi emitido mais algum documento na " + series.Named()
                        + ", depois dos que ficaram? Conferir com os documentos impressos ou enviados.",
                    TAsk::Preset::No);
    return issuedSince ? CloseSeries(loss, series, {}, ask) : ReopenSeries(loss, series, ask);
}

// Nobody can vouch for a series that would go on with a lost number, which keeps no other closed.
static bool SettleSeries(const TLossRecord &loss, const TSuspended &suspended, TAsk &ask)
{
    if (suspended.series.empty()) {
        Settle(loss, {}, SeriesState::Inactive, "Perda de dados aceite.");
        return true;
    }
    TSuspended repeating, inDoubt;
    for (const auto &series : suspended.series) {
        const bool repeats = loss.RepeatsNumbers() || WouldRepeatNumbers(series.company, series.code);
        (repeats ? repeating : inDoubt).series.push_back(series);
    }
    bool settled = repeating.series.empty() || CloseSeries(loss, repeating, Reason(repeating), ask);
    // What was issued in one closes no other.
    for (const auto &series : inDoubt.series)
        settled = SettleInDoubt(loss, {{series}}, ask) && settled;
    return settled;
}

// What a restore of the last backup from before the loss would give up. Nothing where none is known.
static std::optional<int> DocsSinceBackup(const TLossRecord &loss)
{
    const QDateTime before = loss.pending.front().byRepair ? loss.repaired : ServerNow();
    QDateTime backup;
    WriteBackupHistory([&](TBackupLog &log) { backup = log.LastBackupBefore(before); });
    if (!backup.isValid())
        return {};
    int docs = 0;
    for (const QString table : {"DOC_CAB_CLI", "DOC_CAB_FORN"})
        docs +=
            ReadValue("SELECT COUNT(*) FROM " + table + " WHERE DATA_REGISTO > :COPIA", {{"COPIA", backup}}).toInt();
    return docs;
}

static bool AcceptsData(const TLossRecord &loss, TAsk &ask)
{
    const TPendingLoss &last = loss.pending.front();
    const bool mayHaveBetter = std::ranges::any_of(
        loss.pending, [](const TPendingLoss &one) { return one.byRepair || one.vanished || !one.others.isEmpty(); });
    if (!mayHaveBetter) {
        ask.Tell(WhatWent(loss));
        return true;
    }
    const QString better = last.byRepair   ? "uma cópia de segurança recente, de antes da reparação"
                           : last.vanished ? "uma cópia de segurança recente, de antes disso"
                                           : "outra cópia de segurança sem estas falhas";
    qsizetype recoverable = 0;
    for (const TPendingLoss &one : loss.pending)
        recoverable += one.Recoverable();
    const std::optional<int> givenUp = DocsSinceBackup(loss);
    const bool isWorthIt = recoverable > givenUp.value_or(0);
    const QString advice =
        isWorthIt ? "é melhor responder Não e restaurá-la."
                  : "pode responder Não e restaurá-la, mas "
                        + (givenUp.value_or(0) > 0
                               ? "perdem-se os documentos emitidos depois dela: " + QString::number(*givenUp) + '.'
                               : QString("perde-se o que foi alterado depois dela."));
    return ask.Confirm(
        WhatWent(loss) + "\r\rSe há " + better + ", " + advice + "\r\rContinuar com os dados como ficaram?",
        isWorthIt ? TAsk::Preset::No : TAsk::Preset::Yes);
}

static QString Meanwhile()
{
    const TSuspended series = SuspendedSeries();
    return "O assunto fica por resolver até um supervisor o decidir, ao entrar no programa."
           + (series.series.empty()
                  ? QString()
                  : " Até lá, nenhum posto emite documentos " + series.Word("na ", "nas ") + series.Named() + '.');
}

bool SettleLoss(TAsk &ask, const std::function<bool()> &restore)
{
    EnterVanishedDocs();
    if (const QString notice = TakeNewLogNotice(); !notice.isEmpty())
        ask.Tell(notice);
    const TLossRecord loss = ReadLossRecord();
    if (!loss.IsPending())
        return false;
    if (!IsSupervisor(CurrentUserCode())) {
        ask.Tell(WhatWent(loss) + "\r\r" + Meanwhile());
        return false;
    }
    const bool accepted = AcceptsData(loss, ask);
    if (!accepted && restore())
        return true;
    if (!accepted || !SettleSeries(loss, SuspendedSeries(), ask))
        ask.Tell(Meanwhile());
    return false;
}
