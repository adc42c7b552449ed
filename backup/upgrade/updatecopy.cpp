#include "backup/upgrade/updatecopy.h"

#include "backup/log/backuplog.h"
#include "backup/runs/copychecks.h"
#include "backup/runs/exclusivemode.h"
#include "backup/runs/scratchdatabase.h"
#include "backup/upgrade/conversionrun.h"
#include "certification/keys.h"
#include "platform/database/firebirdservices.h"

#include <QRegularExpression>

std::optional<TConversionReport> RunConversion(TDatabase &copy, const TDatabaseLogin &converted, const TRunContext &run,
                                               int from, int to)
{
    if (const auto problem = CheckRestoredData(copy)) {
        LogConversion("Erro ao restaurar a Cópia de segurança: " + problem->text);
        run.ask.Tell(RestoredDataRefusal(*problem));
        return {};
    }
    const auto progress = [&](const QString &stage, int total, int current) {
        if (run.show && !run.show(stage, from + (to - from) * total / 100, current))
            throw EDatabaseError(EDatabaseError::Cancelled, "Operação cancelada.");
    };
    const TConversionReport report = ConvertDataAfterUpgrade(copy, converted, progress);
    return AcceptConversion(report, run.ask) ? std::optional(report) : std::nullopt;
}

TDatabaseLogin DataBeforeUpdate()
{
    static const QRegularExpression extension(R"(\.[^./\\:]*$)");
    const TDatabaseLogin business = BesideDatabase({});
    TDatabaseLogin kept = business;
    kept.database = kept.database.remove(extension) + ".fdbBak";
    // Somebody may have gone back to the data that were kept here.
    return kept.database == business.database ? KeptDatabase(business) : kept;
}

// It must not stay under its name: the next start would put it in place of all the work done since.
static void SetAside(const TDatabaseLogin &update, bool allArrived)
{
    try {
        TFirebirdServices(update).MoveTo(DataBeforeUpdate());
    } catch (const EDatabaseError &error) {
        if (!allArrived)
            throw;
        qWarning("The data of before the update were not kept: %s", qPrintable(error.Detail()));
        LogConversion("Os dados anteriores à atualização não foram guardados: " + error.Text());
        TFirebirdServices(update).Remove();
    }
}

static TRunEnd BringUpdateCopyIn(const TRunContext &run)
{
    TExclusiveMode exclusive;
    if (!exclusive.Obtain(run))
        return TRunEnd::GivenUp;
    const TDatabaseLogin update = BesideDatabase("Upd");
    TDatabase copy;
    copy.Connect(update);
    if (const auto refusal = RefuseForeignCopy(copy)) {
        LogConversion(refusal->logText);
        run.ask.Tell(refusal->text, TAsk::Tone::Error);
        return TRunEnd::GivenUp;
    }
    const TScratchDatabase converted(Scratch::Converted);
    const auto report = RunConversion(copy, converted.Login(), run, 0, 90);
    if (!report)
        return TRunEnd::GivenUp;
    copy.Disconnect();
    run.Step("A substituir os dados...", 90, 100);
    exclusive.PutInPlace(converted.Login());
    ForgetKeys();
    SetAside(update, report->failures.isEmpty());
    LogConversion("Cópia de segurança, da atualização, restaurada");
    RecordUpdateRestore();
    return TRunEnd::Done;
}

TRunEnd RunUpdateCopy(const TRunContext &run)
{
    try {
        return BringUpdateCopyIn(run);
    } catch (const EDatabaseError &error) {
        if (error.GetKind() != EDatabaseError::Cancelled) {
            const QString failed = "Erro ao restaurar a Cópia de segurança, da atualização";
            qWarning("The update's copy was not restored: %s", qPrintable(error.Detail()));
            LogConversion(failed);
            run.ask.Tell(failed + "\r\r" + error.Text(), TAsk::Tone::Error);
        }
        return TRunEnd::GivenUp;
    }
}
