#include "platform/database/firebirdservices.h"

#include "platform/database/apartwork.h"
#include "platform/database/damage.h"
#include "platform/database/filepages.h"
#include "platform/database/firebirdclient.h"
#include "platform/database/serverreach.h"
#include "platform/files/outputfile.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QFileInfo>
#include <QProcess>
#include <QStandardPaths>
#include <QTimer>

#include <csignal>

#include <sys/prctl.h>

using Firebird::IXpbBuilder;

namespace {

using TReceive = std::function<void(const QByteArray &data)>;
using TSend = std::function<QByteArray(int wanted)>;

QString ServerOf(const QString &database)
{
    return TDatabase::IsRemotePath(database) ? database.section(':', 0, 0) + ":" : QString();
}

QString PathOf(const QString &database)
{
    return TDatabase::IsRemotePath(database) ? database.section(':', 1) : database;
}

class TService
{
public:
    explicit TService(const TDatabaseLogin &login)
    {
        TParamBlock block(IXpbBuilder::SPB_ATTACH);
        block.Add(isc_spb_user_name, login.user);
        const QString server = ServerOf(login.database);
        if (!server.isEmpty()) {
            block.Add(isc_spb_password, login.password);
            block.Add(isc_spb_connect_timeout, AnswerSeconds);
            block.Add(isc_spb_config, QString(ServerRules));
        }
        TStatus status;
        m_service = FirebirdMaster()->getDispatcher()->attachServiceManager(
            &status, (server + "service_mgr").toUtf8().constData(), block.Length(), block.Data());
        if (status.Failed())
            m_service = nullptr;
        status.Check();
    }
    ~TService()
    {
        TStatus status;
        m_service->detach(&status);
        if (status.Failed())
            m_service->release();
    }
    TService(const TService &) = delete;
    TService &operator=(const TService &) = delete;

    // Runs the work to its end, while what it writes and reads passes through the callbacks. The one that
    // receives is also called with nothing, at least once a second.
    void Run(TParamBlock &work, const TReceive &receive, const TSend &send = {})
    {
        TStatus status;
        m_service->start(&status, work.Length(), work.Data());
        status.Check();
        Follow(receive, send);
    }

    // The same for work that has been started.
    void Follow(const TReceive &receive, const TSend &send = {})
    {
        int wanted = 0;
        QByteArray items;
        const char ask[] = {isc_info_svc_stdin, isc_info_svc_line};
        const QByteArray wishes = send ? QByteArray(ask, 2) : QByteArray(1, char(isc_info_svc_to_eof));
        bool running = true;
        while (running) {
            // A second without news comes back, so that the windows stay alive.
            items = QByteArray("\x40\x04\x00\x01\x00\x00\x00", 7);
            static_assert(isc_info_svc_timeout == 0x40);
            if (wanted > 0) {
                const QByteArray data = send(std::min(wanted, 32000));
                items += char(isc_info_svc_line);
                items += char(data.size() & 0xFF);
                items += char(data.size() >> 8);
                items += data;
            }
            running = Query(items, wishes, receive, wanted);
            receive({});
            QCoreApplication::processEvents();
        }
    }

private:
    // False when the work has ended.
    bool Query(const QByteArray &send, const QByteArray &ask, const TReceive &receive, int &wanted)
    {
        std::vector<unsigned char> buffer(65000);
        TStatus status;
        m_service->query(&status, unsigned(send.size()), reinterpret_cast<const unsigned char *>(send.constData()),
                         unsigned(ask.size()), reinterpret_cast<const unsigned char *>(ask.constData()),
                         unsigned(buffer.size()), buffer.data());
        status.Check();
        wanted = 0;
        bool more = false;
        const unsigned char *at = buffer.data();
        while (*at != isc_info_end) {
            const unsigned char item = *at++;
            switch (item) {
            case isc_info_svc_stdin:
                wanted = at[0] | at[1] << 8 | at[2] << 16 | at[3] << 24;
                more = more || wanted > 0;
                at += 4;
                break;
            case isc_info_truncated:
            case isc_info_svc_timeout:
            case isc_info_data_not_ready: more = true; break;
            default: {
                const int length = at[0] | at[1] << 8;
                if (length > 0) {
                    receive(QByteArray(reinterpret_cast<const char *>(at) + 2, length));
                    more = true;
                }
                at += 2 + length;
            }
            }
        }
        return more;
    }

    Firebird::IService *m_service = nullptr;
};

}  // namespace

static void Tell(const TServiceReport &report, qint64 percent)
{
    if (report && !report(int(std::min<qint64>(percent, 99))))
        throw EDatabaseError(EDatabaseError::Cancelled, "Operação cancelada.");
}

// A backup has no indexes and no room to spare.
static qint64 ExpectedBackupSize(TDatabase &database)
{
    return database.Row("SELECT MON$PAGES * MON$PAGE_SIZE * 0.8 FROM MON$DATABASE")->first().toLongLong() + 1;
}

// Services open the database by connections of their own, which lack the limits of the program's. Most run none of its
// code. What they would run is another tool's, or a stranger's.

// Whoever removes an old row computes its indexes, and may call a routine for that.
static bool HasIndexesWithRoutines(TDatabase &database)
{
    enum { View = 1, ComputedColumn = 3, Procedure = 5, ComputedIndex = 6, Function = 15, Package = 18 };
    return database
        .Row(QString("SELECT FIRST 1 1 FROM RDB$DEPENDENCIES WHERE RDB$DEPENDENT_TYPE IN (%1, %2, %3)"
                     " AND RDB$DEPENDED_ON_TYPE IN (%4, %5, %6)")
                 .arg(View)
                 .arg(ComputedColumn)
                 .arg(ComputedIndex)
                 .arg(Procedure)
                 .arg(Function)
                 .arg(Package))
        .has_value();
}

bool HasDatabaseTriggers(TDatabase &database)
{
    return database
        .Row(
            "SELECT FIRST 1 1 FROM RDB$TRIGGERS WHERE RDB$RELATION_NAME IS NULL AND COALESCE(RDB$SYSTEM_FLAG, 0) = 0"
            " AND COALESCE(RDB$TRIGGER_INACTIVE, 0) = 0")
        .has_value();
}

static void BackUp(const TDatabaseLogin &login, const QString &fileName, const TServiceReport &report,
                   bool collectGarbage)
{
    TParamBlock work(IXpbBuilder::SPB_START);
    work.Add(isc_action_svc_backup);
    work.Add(isc_spb_dbname, PathOf(login.database));
    work.Add(isc_spb_bkp_file, QStringLiteral("stdout"));
    qint64 expected = 0;
    {
        TDatabase database;
        database.Connect(login);
        expected = ExpectedBackupSize(database);
        collectGarbage = collectGarbage && !HasIndexesWithRoutines(database);
    }
    work.Add(isc_spb_options,
             int(isc_spb_bkp_no_triggers) | (collectGarbage ? 0 : int(isc_spb_bkp_no_garbage_collect)));
    try {
        TOutputFile file(fileName);
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
        TService(login).Run(work, [&](const QByteArray &data) {
            file.write(data);
            file.Check();
            Tell(report, 100 * file.pos() / expected);
        });
        if (report)
            report(100);
        file.Commit();
    } catch (const EOutputError &error) {
        throw EDatabaseError(EDatabaseError::DiskFull, error.Text());
    }
}

// A service of the engine, and the file that it writes or reads. The usual way a backup collects garbage, and a restore
// builds the keys.
static QByteArray FileOrder(const TDatabaseLogin &login, const QString &fileName, bool usual = true)
{
    QByteArray order;
    QDataStream stream(&order, QIODevice::WriteOnly);
    stream << login.database << login.user << fileName << usual;
    return order;
}

template <class Serve>
static auto FileWork(Serve serve)
{
    return [serve](const QByteArray &order, const TServiceReport &report) {
        TDatabaseLogin login;
        QString fileName;
        bool usual = true;
        QDataStream stream(order);
        stream >> login.database >> login.user >> fileName >> usual;
        serve(login, fileName, report, usual);
        return QByteArray();
    };
}

static const TApartWork BackupApart("backup", FileWork(BackUp));

void TFirebirdServices::RethrowServerEnd(const TDatabaseLogin &login, const EDatabaseError &error)
{
    if (error.GetKind() != EDatabaseError::ConnectionLost || !TDatabase::IsRemotePath(login.database)
        || !HasServerEnded(login.database))
        throw error;
    throw EDatabaseError(EDatabaseError::ConnectionLost,
                         "O servidor da base de dados terminou ao ler os dados, que podem estar danificados. No"
                         " computador que os tem, abrir o programa com \"./run --alone\" e usar \"Reparar dados\".",
                         error.Detail());
}

// A server does it in a process of its own anyway.
void TFirebirdServices::Backup(const QString &fileName, const TServiceReport &report, bool collectGarbage) const
{
    if (TDatabase::IsRemotePath(m_login.database)) {
        NamingItsEnd(m_login, [&] { BackUp(m_login, fileName, report, collectGarbage); });
        return;
    }
    const TFileLoan loan(m_login.database);
    BackupApart.Run(FileOrder(m_login, fileName, collectGarbage), report);
}

static void OpenTables(const TDatabaseLogin &login, const QString &, const TServiceReport &, bool)
{
    TDatabase database;
    database.Connect(login);
    QStringList tables;
    database.Rows("SELECT TRIM(RDB$RELATION_NAME) FROM RDB$RELATIONS WHERE RDB$SYSTEM_FLAG = 0", {},
                  [&tables](const auto &, const QVariantList &row) { return tables << row[0].toString(), true; });
    for (const QString &table : std::as_const(tables))
        database.Row("SELECT FIRST 1 1 FROM " + table);
}

static const TApartWork OpeningApart("open", FileWork(OpenTables));

void TFirebirdServices::TryOpening() const
{
    OpeningApart.Run(FileOrder(m_login, {}));
}

static const TApartWork ConnectionApart("connect",
                                        FileWork([](const TDatabaseLogin &login, const QString &,
                                                    const TServiceReport &, bool) { TDatabase().Connect(login); }));

void TFirebirdServices::TryConnecting() const
{
    ConnectionApart.Run(FileOrder(m_login, {}));
}

static void RestoreInto(const TDatabaseLogin &login, const QString &fileName, const TServiceReport &report,
                        bool withKeys, bool repairTexts)
{
    QFile file(fileName);
    if (!file.open(QFile::ReadOnly))
        throw EDatabaseError(EDatabaseError::NotFound, "Não foi possível ler a cópia de segurança:\r" + fileName);
    TParamBlock work(IXpbBuilder::SPB_START);
    work.Add(isc_action_svc_restore);
    work.Add(isc_spb_dbname, PathOf(login.database));
    work.Add(isc_spb_bkp_file, QStringLiteral("stdin"));
    work.Add(isc_spb_options, int(isc_spb_res_create | isc_spb_res_no_shadow)
                                  | (withKeys ? 0 : isc_spb_res_deactivate_idx | isc_spb_res_no_validity));
    work.Add(isc_spb_res_page_size, DatabasePageSize);
    work.Add(isc_spb_res_buffers, DatabaseBuffers);
    if (repairTexts) {
        work.Add(isc_spb_res_fix_fss_data, QStringLiteral("WIN1252"));
        work.Add(isc_spb_res_fix_fss_metadata, QStringLiteral("WIN1252"));
    }
    // The indexes are built when the file has been read, and take about as long. The engine could tell of each, but
    // then it waits to be heard at every line.
    QElapsedTimer elapsed;
    elapsed.start();
    qint64 reading = 0;
    const auto follow = [&](const QByteArray &) {
        const qint64 building = elapsed.elapsed() - reading;
        Tell(report, file.atEnd() ? 60 + 40 * building / (building + reading / 2 + 1) : 60 * file.pos() / file.size());
    };
    TService(login).Run(work, follow, [&](int wanted) {
        reading = elapsed.elapsed();
        return file.read(wanted);
    });
}

static void RemoveUnfinished(const TFirebirdServices &database)
{
    // A restore that was broken off holds its file for some moments more.
    for (QDeadlineTimer patience(5000); !patience.hasExpired(); QThread::msleep(50)) {
        try {
            database.Remove();
            return;
        } catch (const EDatabaseError &error) {
            if (error.GetKind() != EDatabaseError::InUse)
                return;
        }
    }
}

static void Restore(const TDatabaseLogin &login, const QString &fileName, const TServiceReport &report, bool withKeys)
{
    const TFirebirdServices database(login);
    try {
        try {
            RestoreInto(login, fileName, report, withKeys, false);
        } catch (const EDatabaseError &error) {
            // Old backups may name texts in another character set than they hold.
            if (!error.Detail().contains("malformed string", Qt::CaseInsensitive)
                && !error.Detail().contains("transliterat", Qt::CaseInsensitive))
                throw;
            RemoveUnfinished(database);
            RestoreInto(login, fileName, report, withKeys, true);
        }
    } catch (const EDatabaseError &error) {
        RemoveUnfinished(database);
        // Nobody else is there: the service has tripped over an index that it could not build.
        if (error.GetKind() == EDatabaseError::LockConflict)
            throw EDatabaseError(EDatabaseError::DuplicateKey, "Há registos repetidos.", error.Detail());
        if (error.GetKind() != EDatabaseError::Other)
            throw;
        throw EDatabaseError(EDatabaseError::Damaged, "O ficheiro não é uma cópia de segurança ou está danificado.",
                             error.Detail());
    }
}

static const TApartWork RestoreApart("restore", FileWork(Restore));

void TFirebirdServices::Restore(const QString &fileName, const TServiceReport &report) const
{
    Restore(fileName, report, true);
}

std::optional<EDatabaseError> TFirebirdServices::RestoreAllRows(const QString &fileName,
                                                                const TServiceReport &report) const
{
    try {
        Restore(fileName, report, true);
        return {};
    } catch (const EDatabaseError &error) {
        if (!IsRefusedByKeys(error))
            throw;
        Restore(fileName, report, false);
        return error;
    }
}

void TFirebirdServices::Restore(const QString &fileName, const TServiceReport &report, bool withKeys) const
{
    Remove();
    if (TDatabase::IsRemotePath(m_login.database)) {
        ::Restore(m_login, fileName, report, withKeys);
        return;
    }
    // What is read is a backup, and not the business's data.
    const TDamageIn data(TDamageIn::Others);
    auto unfinished = qScopeGuard([this] { QFile::remove(m_login.database); });
    RestoreApart.Run(FileOrder(m_login, fileName, withKeys), report);
    unfinished.dismiss();
}

void TFirebirdServices::ActivateCopy() const
{
    TParamBlock work(IXpbBuilder::SPB_START);
    work.Add(isc_action_svc_properties);
    work.Add(isc_spb_dbname, PathOf(m_login.database));
    work.Add(isc_spb_options, int(isc_spb_prp_activate));
    TService(m_login).Run(work, [](const QByteArray &) {});
}

namespace {

struct TErrorCount
{
    unsigned char item;
    const char *inTool;
    const char *place;
};
constexpr TErrorCount ErrorCounts[] = {
    {isc_info_record_errors, "record level", "registos"},
    {isc_info_bpage_errors, "blob page", "campos longos"},
    {isc_info_dpage_errors, "data page", "páginas de dados"},
    {isc_info_ipage_errors, "index page", "índices"},
    {isc_info_ppage_errors, "pointer page", "páginas de apontadores"},
    {isc_info_tpage_errors, "transaction page", "transações"},
    {isc_info_page_errors, "database page", "páginas da base de dados"},
};

QString Finding(const TErrorCount &error, const QString &count)
{
    return QString("Erros em %1: %2").arg(error.place, count);
}

}  // namespace

// The service's own summary cannot be relied on: it writes the lines into its status while the program is already
// taking that away, so that on a busy machine some are lost. A connection that validates is told all the numbers at
// once.
static QStringList CountErrors(const TDatabaseLogin &login)
{
    TParamBlock block(IXpbBuilder::DPB);
    AddLogin(block, login);
    block.Add(isc_dpb_verify, isc_dpb_pages | isc_dpb_records | isc_dpb_no_update);
    TStatus status;
    Firebird::IAttachment *attachment = FirebirdMaster()->getDispatcher()->attachDatabase(
        &status, login.database.toUtf8().constData(), block.Length(), block.Data());
    status.Check();
    const auto detach = qScopeGuard([attachment] {
        TStatus ending;
        attachment->detach(&ending);
        if (ending.Failed())
            attachment->release();
    });
    QStringList findings;
    for (const TErrorCount &error : ErrorCounts) {
        unsigned char answer[16] = {};
        attachment->getInfo(&status, 1, &error.item, sizeof answer, answer);
        status.Check();
        if (const qint32 count = qFromLittleEndian<qint32>(answer + 3); answer[0] == error.item && count > 0)
            findings << Finding(error, QString::number(count));
    }
    return findings;
}

// Where damage breaks a step off, the engine that ran it keeps the file open, and neither repairs it then nor opens the
// one that takes its place. Run as a program of its own, it takes all that along at its end.
static QStringList RepairApart(const TDatabaseLogin &login, TFirebirdServices::RepairStep step,
                               const TServiceReport &report)
{
    static const QStringList options[] = {{"-validate", "-full", "-no_update"},
                                          {"-validate", "-ignore"},
                                          {"-validate", "-full"},
                                          {"-sweep", "-ignore"},
                                          {"-mend", "-ignore"}};
    // By its environment the tool knows the engine and the folder of its locks. After a power cut it comes first.
    FirebirdMaster();
    const QString tool = QStandardPaths::findExecutable("gfix");
    if (tool.isEmpty())
        throw EDatabaseError(EDatabaseError::NotFound, "Falta neste computador o programa que repara os dados: gfix.");

    QProcess process;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    // It reads the names of files by its locale.
    environment.insert("LC_ALL", "C.UTF-8");
    process.setProcessEnvironment(environment);
    process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    QEventLoop wait;
    // On some damage it turns in a circle. A slow disk reads more than a megabyte a second.
    const QDeadlineTimer patience(60'000 + QFileInfo(login.database).size() / 1000);
    bool cancelled = false;
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, &process, [&] {
        cancelled = report && !report(0);
        if (cancelled || patience.hasExpired())
            process.kill();
    });
    watch.start(200);
    QObject::connect(&process, &QProcess::finished, &wait, &QEventLoop::quit);
    QObject::connect(&process, &QProcess::errorOccurred, &wait, &QEventLoop::quit);
    process.start(tool, options[step] + QStringList{"-user", login.user, login.database});
    if (process.state() != QProcess::NotRunning)
        wait.exec();

    // The whole program may have been told to end.
    if (cancelled || process.state() != QProcess::NotRunning)
        throw EDatabaseError(EDatabaseError::Cancelled, "Operação cancelada.");
    const QString output = QString::fromUtf8(process.readAllStandardOutput());
    QStringList findings;
    for (const TErrorCount &error : ErrorCounts) {
        const QRegularExpression line(QString("Number of %1 errors\\s*: (\\d+)").arg(error.inTool));
        if (const auto match = line.match(output); match.hasMatch())
            findings << Finding(error, match.captured(1));
    }
    const bool ended = process.error() == QProcess::UnknownError && process.exitStatus() == QProcess::NormalExit;
    if (!ended)
        RequireRoomForEngine();
    // Beside the tool, the system too writes its complaints to the error output. They say nothing of the data.
    if (!ended || process.exitCode() != 0)
        throw EDatabaseError(EDatabaseError::Damaged, "Os danos não deixam a verificação chegar ao fim.",
                             QString::fromUtf8(process.readAllStandardError()));
    return findings;
}

QStringList TFirebirdServices::RunRepairStep(RepairStep step) const
{
    constexpr int Options[] = {
        isc_spb_rpr_check_db | isc_spb_rpr_validate_db | isc_spb_rpr_full,
        isc_spb_rpr_ignore_checksum | isc_spb_rpr_validate_db,
        isc_spb_rpr_kill_shadows | isc_spb_rpr_validate_db | isc_spb_rpr_full,
        isc_spb_rpr_ignore_checksum | isc_spb_rpr_sweep_db,
        isc_spb_rpr_ignore_checksum | isc_spb_rpr_mend_db,
    };
    TParamBlock work(IXpbBuilder::SPB_START);
    work.Add(isc_action_svc_repair);
    work.Add(isc_spb_dbname, PathOf(m_login.database));
    work.Add(isc_spb_options, Options[step]);
    bool found = false;
    TService service(m_login);
    const auto ignore = [](const QByteArray &) {};
    // Findings come as errors, the first of them before the service has let go of the database.
    for (bool ended = false; !ended;) {
        try {
            found ? service.Follow(ignore) : service.Run(work, ignore);
            ended = true;
        } catch (const EDatabaseError &error) {
            if (error.GetKind() != EDatabaseError::Other
                || (!found && !error.Detail().contains("Summary of validation")))
                throw;
            found = true;
        }
    }
    return found ? CountErrors(m_login) : QStringList();
}

// The engine forgets the connection of a validation that an error has broken off, and then counts it as another user.
// Those of workstations have a character set.
static void EndForgottenValidation(const TDatabaseLogin &login)
{
    try {
        TDatabase database;
        database.Connect(login);
        database.Execute("DELETE FROM MON$ATTACHMENTS WHERE MON$SYSTEM_FLAG = 0 AND MON$CHARACTER_SET_ID = 0");
    } catch (const EDatabaseError &error) {
        qWarning("The validation may still be connected: %s", qPrintable(error.Detail()));
    }
}

// A page of rubbish that claims to be enciphered, or a row that points behind the end of the file.
static bool IsBrokenOff(const EDatabaseError &error)
{
    return error.Detail().contains("appears encrypted") || error.Detail().contains("size is less than expected");
}

QStringList TFirebirdServices::Repair(RepairStep step, const TServiceReport &report) const
{
    if (!TDatabase::IsRemotePath(m_login.database)) {
        // The words of the engine's tool do not tell damage from a file that is gone or in use.
        RequireFreeFile(m_login.database);
        const TFilePages pages(m_login.database);
        if (step != Check)
            pages.Mend();
        else if (const QStringList damage = pages.Damage(); !damage.isEmpty())
            return damage;
        return RepairApart(m_login, step, report);
    }
    try {
        return RunRepairStep(step);
    } catch (const EDatabaseError &error) {
        if (IsBrokenOff(error))
            EndForgottenValidation(m_login);
        throw;
    }
}

QStringList TFirebirdServices::CheckInUse(const TServiceReport &report) const
{
    TDatabase database;
    database.Connect(m_login);
    const bool runsCode = HasDatabaseTriggers(database);
    database.Disconnect();
    if (runsCode)
        throw EDatabaseError(EDatabaseError::InUse,
                             "A base de dados tem código que não é do programa, e só pode ser verificada quando ninguém"
                             " a usa.");
    TParamBlock work(IXpbBuilder::SPB_START);
    work.Add(isc_action_svc_validate);
    work.Add(isc_spb_dbname, PathOf(m_login.database));
    // A posting lasts less, and a run that sends or invoices more than anybody wants to wait.
    constexpr int LockSeconds = 3;
    work.Add(isc_spb_val_lock_timeout, LockSeconds);
    QByteArray output;
    TService(m_login).Run(work, [&](const QByteArray &data) {
        output += data;
        Tell(report, 0);
    });
    // The engine counts a table that somebody is writing to as one with an error.
    static const QRegularExpression table(
        R"((relation lock failed\s+\S+\s+)?Relation \d+ \((\w+)\) : (\d+) ERRORS found)");
    QStringList findings, held;
    for (auto found = table.globalMatch(QString::fromUtf8(output)); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        if (match.hasCaptured(1))
            held << match.captured(2);
        else
            findings << "Erros em " + match.captured(2) + ": " + match.captured(3);
    }
    if (findings.isEmpty() && !held.isEmpty())
        throw EDatabaseError(EDatabaseError::InUse, "Outros postos estão a escrever nos dados.", held.join(", "));
    return findings;
}

std::optional<qint64> TFirebirdServices::CountByIndexes(const QString &table) const
{
    TParamBlock work(IXpbBuilder::SPB_START);
    work.Add(isc_action_svc_db_stats);
    work.Add(isc_spb_dbname, PathOf(m_login.database));
    work.Add(isc_spb_options, int(isc_spb_sts_idx_pages));
    work.Add(isc_spb_sts_table, table);
    QByteArray output;
    TService(m_login).Run(work, [&output](const QByteArray &data) { output += data; });
    // Each has an entry for every row, and some more for what rows had before.
    static const QRegularExpression entries(R"(nodes: (\d+))");
    std::optional<qint64> rows;
    for (auto index = entries.globalMatch(QString::fromUtf8(output)); index.hasNext();) {
        const qint64 count = index.next().captured(1).toLongLong();
        rows = std::min(rows.value_or(count), count);
    }
    return rows;
}

bool TFirebirdServices::IsBeyondRepair(const EDatabaseError &failure) const
{
    return TDatabase::IsRemotePath(m_login.database) && IsBrokenOff(failure);
}
