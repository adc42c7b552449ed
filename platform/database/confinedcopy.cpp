/*
 * Restores a backup into a temporary database by running gbak as a process confined to one folder.
 * The constructor works in a fixed order: it makes the folder, writes the engine's settings there,
 * restores, and turns what the tool said into a kind of error. Restore answers an empty text for
 * success, and the later steps rest on that. The folder goes with the object, and the database
 * with it.
 */
#include "platform/database/confinedcopy.h"

#include "platform/database/firebirdclient.h"
#include "platform/system/installation.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QStandardPaths>
#include <QStorageInfo>

#include <csignal>

#include <sys/prctl.h>
#include <sys/statvfs.h>

// 1 MiB: with less left after a failed restore, the disk is taken for the cause.
constexpr qint64 FullDisk = 1 << 20;

// Gives -1 for a folder on no valid volume, which is below any room asked for.
static qint64 RoomIn(const QString &folder)
{
    return QStorageInfo(folder).bytesAvailable();
}

// A backup of 10 MiB asks for 32 + 3 * 10 = 62 MiB, its structure alone for 32.
static qint64 RoomFor(TConfinedCopy::TContent content, const QString &fileName)
{
    // The structure of a database, the engine's files beside it, and something to spare.
    constexpr qint64 Least = 32 << 20;
    // A backup has no indexes.
    return content == TConfinedCopy::Structure ? Least : Least + 3 * QFileInfo(fileName).size();
}

// The engine also loads a library from there, which some computers forbid for temporary files.
static bool Serves(const QString &folder, qint64 room)
{
    struct statvfs disk;
    return RoomIn(folder) >= room && statvfs(QFile::encodeName(folder).constData(), &disk) == 0
           && (disk.f_flag & ST_NOEXEC) == 0;
}

static bool TellsOfFullDisk(const QString &refusal)
{
    return refusal.contains("No space left") || refusal.contains("Disk quota") || refusal.contains("File too large");
}

static QString NewFolder(const QString &place, qint64 room)
{
    // The data folder is taken only if it serves and the given place does not. If neither does,
    // the given place stays, and the restore shows whether the room is enough.
    return (Serves(place, room) || !Serves(DataFolder(), room) ? place : DataFolder()) + "/mercalo-copia-XXXXXX";
}

void TConfinedCopy::RequireRoom(bool done) const
{
    if (!done)
        throw EDatabaseError(EDatabaseError::DiskFull,
                             "Não há espaço para examinar a cópia de segurança em:\r"
                                 + (m_folder.isValid() ? QFileInfo(m_folder.path()).path() : QDir::tempPath()));
}

TConfinedCopy::TConfinedCopy(TContent content, const QString &fileName, const TServiceReport &report,
                             const QString &place)
    : m_content(content), m_folder(NewFolder(place, RoomFor(content, fileName)))
{
    RequireRoom(m_folder.isValid());
    // Must come before the first restore, whose process reads these settings.
    LimitEngine();
    QString refusal = Restore(fileName, report);
    // Old backups may name texts in another character set than they hold.
    if (refusal.contains("malformed string", Qt::CaseInsensitive)
        || refusal.contains("transliterat", Qt::CaseInsensitive))
        refusal = Restore(fileName, report, {"-fix_fss_metadata", "WIN1252", "-fix_fss_data", "WIN1252"});
    if (refusal.contains("not allowed by server configuration"))
        throw EDatabaseError(
            EDatabaseError::NoPermission,
            "O ficheiro escreveria noutros ficheiros do computador. Não foi feito pelo programa, ou foi"
            " alterado por alguém.",
            refusal);
    // On a full disk the engine may also end without a word.
    RequireRoom(refusal.isEmpty() || (RoomIn(m_folder.path()) >= FullDisk && !TellsOfFullDisk(refusal)));
    if (!refusal.isEmpty())
        throw EDatabaseError(EDatabaseError::Damaged, "O ficheiro não é uma cópia de segurança ou está danificado.",
                             refusal);
}

// An engine of its own, with its settings.
void TConfinedCopy::LimitEngine() const
{
    RequireRoom(
        MakeEngineHome(m_folder.path(), "ExternalFileAccess = None\nUdfAccess = None\nDatabaseAccess = Restrict "
                                            + QFile::encodeName(m_folder.path()) + '\n'));
}

QString TConfinedCopy::Restore(const QString &fileName, const TServiceReport &report, const QStringList &options) const
{
    const QString tool = QStandardPaths::findExecutable("gbak");
    if (tool.isEmpty())
        throw EDatabaseError(EDatabaseError::NotFound,
                             "Falta neste computador o programa que examina cópias de segurança: gbak.");
    QFile file(fileName);
    if (!file.open(QFile::ReadOnly))
        throw EDatabaseError(EDatabaseError::NotFound, "Não foi possível ler a cópia de segurança:\r" + fileName);
    // A first attempt may have left part of a database, and -create refuses a file that exists.
    QFile::remove(Login().database);

    QProcess process;
    // The engine finds its settings through FIREBIRD; the other two variables keep its lock and
    // temporary files in the same folder.
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const char *name : {"FIREBIRD", "FIREBIRD_LOCK", "FIREBIRD_TMP"})
        environment.insert(name, m_folder.path());
    process.setProcessEnvironment(environment);
    // No file of the user's has a name from there.
    process.setWorkingDirectory("/");
    process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    process.setProcessChannelMode(QProcess::MergedChannels);
    // The backup comes through stdin, so the tool need not open it by name. With -kill it creates
    // no shadow files.
    process.start(tool, QStringList{"-create", "-kill", "-user", Login().user}
                            + (m_content == Structure ? QStringList("-meta_data") : QStringList()) + options
                            + QStringList{"stdin", Login().database});
    if (!process.waitForStarted(-1))
        throw EDatabaseError(
            EDatabaseError::NotFound,
            "Não foi possível iniciar o programa que examina cópias de segurança: " + process.errorString());
    while (process.state() != QProcess::NotRunning) {
        // The next piece of 1 MiB is read only when the last one is written, so a large backup
        // does not pile up in memory. Closing the channel tells the tool that the input has ended.
        if (process.bytesToWrite() == 0)
            file.atEnd() ? process.closeWriteChannel() : void(process.write(file.read(1 << 20)));
        file.atEnd() ? process.waitForFinished(50) : process.waitForBytesWritten(50);
        QCoreApplication::processEvents();
        // Counts what was read: 5 of 20 MiB give 99 * 5 / 20 = 24. It stays below 100 while the
        // tool still works, and the divisor of at least 1 covers an empty file.
        if (report && !report(int(99 * file.pos() / std::max<qint64>(file.size(), 1)))) {
            process.kill();
            process.waitForFinished();
            throw EDatabaseError(EDatabaseError::Cancelled, "Operação cancelada.");
        }
    }
    // The prefix keeps a failure from looking like success when the tool ends without a word.
    const bool restored = process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0;
    return restored ? QString() : "gbak: " + QString::fromUtf8(process.readAll());
}
