/*
 * Converts an older database into a new one and, after an update of the program, puts the result
 * in the place of the business's data. RunUpdateCopy turns database errors into messages around
 * BringUpdateCopyIn, which obtains exclusive mode, has RunConversion fill a scratch database, puts
 * that in place and only then moves the update's copy away. Convert works in this process when
 * either database is remote, and otherwise sends an order through ConversionApart to
 * ConvertAsOrdered. Order and answer are bare QDataStream fields, so the writing and the reading
 * side have to change together.
 */
#include "backup/upgrade/updatecopy.h"

#include "backup/ground/scratchdatabase.h"
#include "backup/log/backuplog.h"
#include "backup/upgrade/conversionrun.h"
#include "backup/upgrade/copychecks.h"
#include "certification/keys.h"
#include "frame/start/session.h"
#include "platform/database/apartwork.h"
#include "platform/database/damage.h"
#include "platform/database/firebirdservices.h"

#include <QCoreApplication>
#include <QIODevice>
#include <QRegularExpression>

namespace {

using TProgress = std::function<bool(const QString &stage, int total, int current)>;

// When there is a problem, nothing was converted and the report is empty.
struct TConverted
{
    std::optional<TDataProblem> problem = {};
    TConversionReport report = {};
};

}  // namespace

static TConverted CheckAndConvert(TDatabase &copy, const TDatabaseLogin &converted, TRepeatedRows repeated,
                                  const TConversionProgress &progress)
{
    // With LeaveOut the check is passed over entirely, not only its part about repeated rows.
    if (const auto problem = repeated == TRepeatedRows::Refuse ? CheckRestoredData(copy) : std::nullopt)
        return {.problem = problem};
    return {.report = ConvertDataAfterUpgrade(copy, converted, progress)};
}

// Carries out in the other process what ConvertApart has ordered, and answers with the problem, if
// there is one, and the report.
static QByteArray ConvertAsOrdered(const QByteArray &order, const TApartWork::TReport &report)
{
    QString program, version, older, converted;
    int user = 0, company = 0;
    TRepeatedRows repeated = TRepeatedRows::Refuse;
    QDataStream orders(order);
    // The same fields in the same order as ConvertApart writes them.
    orders >> program >> version >> user >> company >> older >> converted >> repeated;
    // The name, version, user and company of the ordering process are taken over before the
    // conversion starts, so that it runs as if it were done there.
    QCoreApplication::setApplicationName(program);
    QCoreApplication::setApplicationVersion(version);
    SetCurrentUser(user);
    SetCurrentCompanyId(company);
    TDatabase copy;
    copy.Connect({.database = older});
    const auto progress = [&report](const QString &, int total, int) {
        // Only the percentage crosses to the ordering process, and at most 99. A false answer
        // means that the user cancelled, and the exception carries that out of the conversion.
        if (!report(std::min(total, 99)))
            throw EDatabaseError(EDatabaseError::Cancelled, "Operação cancelada.");
    };
    const TConverted result = CheckAndConvert(copy, {.database = converted}, repeated, progress);
    QByteArray answer;
    QDataStream stream(&answer, QIODevice::WriteOnly);
    // A blank problem is written when there is none, so that the answer has the same fields in
    // both cases. The flag before it tells whether it counts.
    const TDataProblem problem = result.problem.value_or(TDataProblem{});
    stream << result.problem.has_value() << problem.code << problem.text << result.report.failures
           << result.report.notices;
    return answer;
}

static const TApartWork ConversionApart("convert", ConvertAsOrdered);

static TConverted ConvertApart(const QString &older, const QString &converted, TRepeatedRows repeated,
                               const TApartWork::TReport &report)
{
    QByteArray order;
    QDataStream orders(&order, QIODevice::WriteOnly);
    orders << QCoreApplication::applicationName() << QCoreApplication::applicationVersion() << CurrentUserCode()
           << CurrentCompanyId() << older << converted << repeated;
    TConverted result;
    bool refused = false;
    TDataProblem problem;
    const QByteArray answer = ConversionApart.Run(order, report);
    QDataStream stream(answer);
    stream >> refused >> problem.code >> problem.text >> result.report.failures >> result.report.notices;
    // Without the flag the problem just read is blank and must not pass for a refusal.
    if (refused)
        result.problem = problem;
    return result;
}

static TConverted Convert(TDatabase &copy, const TDatabaseLogin &converted, TExclusiveMode &exclusive,
                          TRepeatedRows repeated, const TProgress &progress)
{
    TConverted result;
    // One remote database is enough to keep the work in this process.
    if (copy.IsRemote() || TDatabase::IsRemotePath(converted.database))
        return CheckAndConvert(copy, converted, repeated, [&progress](const QString &stage, int total, int current) {
            if (!progress(stage, total, current))
                throw EDatabaseError(EDatabaseError::Cancelled, "Operação cancelada.");
        });
    copy.Disconnect();
    exclusive.Disconnected([&] {
        // The path still comes from the copy's login, which therefore has to outlast Disconnect.
        // The other process reports a single number, so it serves as both total and current.
        result = ConvertApart(copy.Login().database, converted.database, repeated,
                              [&](int percent) { return progress("A converter os dados...", percent, percent); });
    });
    return result;
}

std::optional<TConversionReport> RunConversion(TDatabase &copy, const TDatabaseLogin &converted,
                                               TExclusiveMode &exclusive, const TRunContext &run, int from, int to,
                                               TRepeatedRows repeated)
{
    // True when the copy is the business database itself and not one beside it.
    const bool ofBusiness = copy.Login().database == BesideDatabase({}).database;
    TConverted result;
    try {
        // Meanwhile the new data pass for the business's.
        const TDamageIn data(TDamageIn::Others);
        result = Convert(copy, converted, exclusive, repeated, [&](const QString &stage, int total, int current) {
            // The conversion's own 0 to 100 is fitted between the two bounds: from 20 to 80, a
            // total of 50 shows as 50. Without a display the work simply goes on.
            return !run.show || run.show(stage, from + (to - from) * total / 100, current);
        });
    } catch (const EDatabaseError &error) {
        // The guard above was destroyed when the exception left the block, so the damage is noted
        // outside its scope. Damage in a copy says nothing about the business's data and is not
        // noted.
        if (ofBusiness && error.GetKind() == EDatabaseError::Damaged)
            NoteDamage();
        throw;
    }
    if (result.problem) {
        LogConversion("Erro ao restaurar a Cópia de segurança: " + result.problem->text);
        run.ask.Tell(RestoredDataRefusal(*result.problem));
        return {};
    }
    return AcceptConversion(result.report, run.ask) ? std::optional(result.report) : std::nullopt;
}

TDatabaseLogin DataBeforeUpdate()
{
    static const QRegularExpression extension(R"(\.[^./\\:]*$)");
    const TDatabaseLogin business = BesideDatabase({});
    TDatabaseLogin kept = business;
    // Only the last extension goes: "C:\dados\firma.fdb" becomes "C:\dados\firma.fdbBak". The
    // expression does not cross a path separator, so the dot in "D:\v1.2\firma" stays.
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
        // Some rows did not arrive, so this copy is the only place that still has them. It must
        // not be removed below.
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
    // Nothing has been opened or changed yet, so giving up here leaves no trace.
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
    // The last tenth of the progress is left for putting the result in place.
    const auto report = RunConversion(copy, converted.Login(), exclusive, run, 0, 90);
    if (!report)
        return TRunEnd::GivenUp;
    // After a conversion in this process the copy is still open, and SetAside has to move its
    // file. After one in the other process it is closed already, and this is a second call.
    copy.Disconnect();
    run.Replace(90);
    // It has to come before SetAside: if it throws, the update's copy still stands under its name.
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
        // Cancelling ends without a message or a log entry. Other database errors are logged and
        // told, and none of them leaves this function.
        if (error.GetKind() != EDatabaseError::Cancelled) {
            const QString failed = "Erro ao restaurar a Cópia de segurança, da atualização";
            qWarning("The update's copy was not restored: %s", qPrintable(error.Detail()));
            LogConversion(failed);
            run.ask.Tell(failed + "\r\r" + error.Text(), TAsk::Tone::Error);
        }
        return TRunEnd::GivenUp;
    }
}
