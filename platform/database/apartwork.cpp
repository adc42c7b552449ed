#include "platform/database/apartwork.h"

#include "platform/database/damage.h"
#include "platform/database/databaseerror.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QFile>
#include <QMap>
#include <QProcess>
#include <QScopeGuard>
#include <QSet>
#include <QStorageInfo>
#include <QTimer>

#include <csignal>

#include <ibase.h>
#include <poll.h>
#include <sys/prctl.h>
#include <unistd.h>

static const QString Switch = "--apart";

static bool answersSwitch = false;

enum TMessage : quint8 { Progress, Result, Failure };

static QMap<QString, TApartWork::TBody> &Works()
{
    static QMap<QString, TApartWork::TBody> works;
    return works;
}

TApartWork::TApartWork(const char *name, const TBody &body) : m_name(name)
{
    Works()[name] = body;
}

static EDatabaseError Stopped()
{
    return {EDatabaseError::Cancelled, "Operação cancelada."};
}

// What the system tells of a process or a thread, behind its name, which may hold anything.
static QByteArrayList FieldsOf(const QString &path)
{
    QFile stat(path);
    const QByteArray line = stat.open(QFile::ReadOnly) ? stat.readAll() : QByteArray();
    return line.mid(line.lastIndexOf(')') + 2).split(' ');
}

bool WaitsForDisk(qint64 process)
{
    const QDir threads(QString("/proc/%1/task").arg(process));
    return std::ranges::any_of(threads.entryList(QDir::Dirs | QDir::NoDotAndDotDot), [&threads](const QString &thread) {
        return FieldsOf(threads.filePath(thread) + "/stat").first() == "D";
    });
}

namespace {

// Sees whether the process still gets anywhere: an engine that waits for itself uses no processor. Nor does one that
// waits for a disk, which may be another than that of the data, and says nothing of them.
class TPulse
{
public:
    explicit TPulse(qint64 process) : m_process(process) { m_patience = Patience(); }

    bool StandsStill()
    {
        if (!m_nextLook.hasExpired())
            return false;
        m_nextLook.setRemainingTime(1000);
        // The time spent by itself and for it by the system.
        const QByteArrayList fields = FieldsOf(QString("/proc/%1/stat").arg(m_process));
        const QByteArray used = fields.value(11) + ' ' + fields.value(12);
        if (used != std::exchange(m_used, used) || WaitsForDisk(m_process))
            m_patience = Patience();
        return m_patience.hasExpired();
    }

private:
    static QDeadlineTimer Patience() { return QDeadlineTimer(60'000); }

    qint64 m_process;
    QByteArray m_used;
    QDeadlineTimer m_nextLook{0};
    QDeadlineTimer m_patience;
};

}  // namespace

void RequireRoomForEngine()
{
    constexpr qint64 Needed = 4 << 20;
    for (const QString &folder : {QFile::decodeName(qgetenv("FIREBIRD_LOCK")), QDir::tempPath()}) {
        const QStorageInfo disk(folder);
        if (!folder.isEmpty() && disk.isValid() && disk.bytesAvailable() < Needed)
            throw EDatabaseError(
                EDatabaseError::DiskFull,
                "Não há espaço livre para os ficheiros temporários do motor de base de dados, em:\r" + folder);
    }
}

static void Rethrow(QDataStream &message)
{
    int kind = 0;
    QString text, detail;
    message >> kind >> text >> detail;
    if (kind == EDatabaseError::Damaged)
        NoteDamage();
    throw EDatabaseError(EDatabaseError::Kind(kind), text, detail);
}

QByteArray TApartWork::Run(const QByteArray &order, const TReport &report) const
{
    if (report && !report(0))
        throw Stopped();
    if (!answersSwitch)
        return Works().value(m_name)(order, report);
    QProcess process;
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    // Also the right one when an update has replaced the program's file meanwhile.
    process.start("/proc/self/exe", {Switch, m_name});
    if (!process.waitForStarted(-1))
        throw EDatabaseError(EDatabaseError::Other,
                             "Não foi possível iniciar o processo que lê os dados: " + process.errorString());
    // It may hold the file until its very end.
    const auto end = qScopeGuard([&process] {
        if (process.waitForFinished(5000))
            return;
        process.kill();
        process.waitForFinished(-1);
    });
    QDataStream channel(&process);
    channel << order;

    TPulse pulse(process.processId());
    std::optional<QDeadlineTimer> stopping;
    int percent = 0;
    const auto tell = [&] {
        if (stopping || !report || report(percent))
            return;
        // It notices, and clears away what it has begun.
        process.closeWriteChannel();
        stopping = QDeadlineTimer(5000);
    };
    for (bool running = true; running;) {
        process.waitForReadyRead(50);
        running = process.state() != QProcess::NotRunning;
        for (;;) {
            channel.startTransaction();
            quint8 kind = 0;
            QByteArray content;
            channel >> kind >> content;
            if (!channel.commitTransaction())
                break;
            QDataStream message(content);
            if (kind == Result)
                return content;
            if (kind == Failure)
                Rethrow(message);
            message >> percent;
            tell();
        }
        QCoreApplication::processEvents();
        tell();
        if (stopping ? stopping->hasExpired() : percent < 100 && pulse.StandsStill())
            process.kill();
    }
    if (stopping)
        throw Stopped();
    RequireRoomForEngine();
    NoteDamage();
    throw EDatabaseError(EDatabaseError::Damaged,
                         "A base de dados está danificada: o motor de base de dados não conseguiu lê-la até ao fim.",
                         QString("%1 ended with %2").arg(m_name).arg(process.exitCode()));
}

qint64 TApartWork::Start(const QByteArray &order, const std::function<void(const QByteArray &)> &onEnd) const
{
    if (!answersSwitch) {
        onEnd(Works().value(m_name)(order, {}));
        return 0;
    }
    // A process object that is destroyed kills its process. So nobody destroys these when the program ends.
    static auto &started = *new QSet<QProcess *>;
    auto *process = new QProcess;
    started << process;
    process->setProcessChannelMode(QProcess::ForwardedErrorChannel);
    // What ends the program, as a terminal that is closed, is not meant for its work.
    process->setChildProcessModifier([] { setsid(); });
    process->start("/proc/self/exe", {Switch, m_name});
    process->write(Packed(order));
    while (process->bytesToWrite() > 0 && process->waitForBytesWritten(-1)) {
    }
    auto *look = new QTimer(process);
    QObject::connect(look, &QTimer::timeout, process, [process, look, onEnd] {
        if (process->state() != QProcess::NotRunning)
            return;
        look->stop();
        started.remove(process);
        process->deleteLater();
        quint8 kind = Failure;
        QByteArray content;
        Unpack(process->readAll(), kind, content);
        onEnd(kind == Result ? content : QByteArray());
    });
    look->start(100);
    return process->processId();
}

static void Send(QFile &channel, TMessage kind, const QByteArray &content)
{
    QDataStream(&channel) << quint8(kind) << content;
    channel.flush();
}

// Whoever ordered the work has closed the channel, or is gone.
static bool IsAbandoned()
{
    pollfd input{.fd = STDIN_FILENO, .events = POLLIN, .revents = 0};
    return poll(&input, 1, 0) != 0;
}

std::optional<int> DoApartWork(int argc, char **argv)
{
    if (argc != 3 || argv[1] != Switch) {
        answersSwitch = true;
        return {};
    }
    const QCoreApplication application(argc, argv);
    QFile input, output;
    // What libraries print must not get between the messages.
    if (!input.open(STDIN_FILENO, QFile::ReadOnly | QFile::Unbuffered)
        || !output.open(dup(STDOUT_FILENO), QFile::WriteOnly, QFile::AutoCloseHandle)
        || dup2(STDERR_FILENO, STDOUT_FILENO) < 0)
        return 1;
    QByteArray order;
    QDataStream orders(&input);
    orders >> order;
    int last = -1;
    try {
        const QByteArray result = Works().value(argv[2])(order, [&](int percent) {
            if (std::exchange(last, percent) != percent)
                Send(output, Progress, Packed(percent));
            return !IsAbandoned();
        });
        Send(output, Result, result);
    } catch (const EDatabaseError &error) {
        Send(output, Failure, Packed(int(error.GetKind()), error.Text(), error.Detail()));
    }
    output.close();
    // An engine that has met damage may never end in order.
    _exit(0);
}
