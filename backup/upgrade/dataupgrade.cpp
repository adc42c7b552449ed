/*
 * Converts the business data into a scratch database and swaps that in at the end. RunDataUpgrade
 * is the way in and turns a database error into GivenUp. Upgrade goes through question, exclusive
 * access, room, conversion and swap in that order. The older data stay in use until PutInPlace, so
 * the returns before it have no data to put back.
 */
#include "backup/upgrade/dataupgrade.h"

#include "backup/ground/catalog.h"
#include "backup/ground/scratchdatabase.h"
#include "backup/log/backuplog.h"
#include "backup/upgrade/conversionrun.h"
#include "backup/upgrade/exclusivemode.h"
#include "backup/upgrade/updatecopy.h"
#include "certification/keys.h"
#include "frame/start/version.h"
#include "platform/database/firebirdservices.h"

#include <QFileInfo>
#include <QStorageInfo>

static bool WantsUpgrade(int version, const QString &kept, TAsk &ask)
{
    const QString others =
        "\r\rOs outros postos têm de sair do programa, e só voltam a entrar depois de terem também esta versão.";
    return ask.Confirm(
        QString("Os dados são de uma versão anterior do programa (%1), e têm de ser convertidos para esta"
                " (%2). Pode demorar alguns minutos.")
            .arg(version)
            .arg(ProgramVersion)
        + (TDatabase::Main().IsRemote() ? others : QString()) + "\r\rA base de dados anterior fica guardada em:\r"
        + kept + "\r\rConverter agora?");
}

// A server tells nobody how much room it has. It stops when there is none left, and the data stay as they are.
static void RequireRoom(const QString &file)
{
    constexpr qint64 Megabyte = 1 << 20;
    const qint64 size = QFileInfo(file).size();
    // The need is the present size and a quarter more: a file of 4000 MB wants 5000 MB free.
    const qint64 needed = size + size / 4;
    const qint64 room = QStorageInfo(QFileInfo(file).absolutePath()).bytesAvailable();
    // QStorageInfo gives a negative number when it cannot tell, and the conversion then goes on.
    if (room >= 0 && room < needed)
        throw EDatabaseError(EDatabaseError::DiskFull,
                             QString("O disco da base de dados tem %1 MB livres, e são precisos %2 MB.")
                                 .arg(room / Megabyte)
                                 .arg(needed / Megabyte + 1));
}

static TRunEnd Upgrade(const TRunContext &run)
{
    const TDatabaseLogin business = BesideDatabase({});
    const TDatabaseLogin kept = DataBeforeUpdate();
    // Read before the swap, as the log entry at the end names the version that was replaced.
    const int version = DataVersion(TDatabase::Main());
    if (!WantsUpgrade(version, kept.database, run.ask))
        return TRunEnd::GivenUp;
    run.Step("A examinar os dados...", 0, 0);
    TExclusiveMode exclusive;
    if (!exclusive.Obtain(run))
        return TRunEnd::GivenUp;
    if (!TDatabase::Main().IsRemote())
        RequireRoom(business.database);
    const TScratchDatabase converted(Scratch::Converted);
    TDatabase older;
    older.Connect(business);
    if (!RunConversion(older, converted.Login(), exclusive, run, 0, 90))
        return TRunEnd::GivenUp;
    // TExclusiveMode closes the main connection and its own guard, but not this one, which must be
    // gone before the file is replaced.
    older.Disconnect();
    if (!run.Replace(90))
        return TRunEnd::GivenUp;
    // The second name comes before the swap. Afterwards the business login leads to the new data,
    // and KeepAs would keep those.
    exclusive.KeepAs(kept);
    exclusive.PutInPlace(converted.Login());
    ForgetKeys();
    LogConversion(QString("Dados da versão %1 convertidos para a versão %2").arg(version).arg(ProgramVersion));
    RecordUpdateRestore();
    return TRunEnd::Done;
}

TRunEnd RunDataUpgrade(const TRunContext &run)
{
    try {
        return Upgrade(run);
    } catch (const EDatabaseError &error) {
        // A cancelled run ends without a message.
        if (error.GetKind() != EDatabaseError::Cancelled) {
            qWarning("The older data were not converted: %s", qPrintable(error.Detail()));
            run.ask.Tell("Não foi possível converter os dados. Ficaram como estavam.\r\r" + error.Text(),
                         TAsk::Tone::Error);
        }
        return TRunEnd::GivenUp;
    }
}
