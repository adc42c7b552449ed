/*
 * Gives each TTestDatabase its own copy of a template database and connects TDatabase::Main() to
 * it. The template lies beside the test program and is made once for each schema, under a lock
 * that all test programs share. Its name comes from a hash of the schema scripts and the page
 * size, so a changed schema gets a new template and the old file is no longer found. The copies
 * lie in memory where the system allows it.
 */
#include "tests/support/testdatabase.h"

#include "platform/database/createdatabase.h"
#include "platform/database/firebirdclient.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDeadlineTimer>
#include <QDir>
#include <QThread>

#include <csignal>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

// Of what this program makes: it may be older than the sources.
static QString SchemaHash()
{
    QCryptographicHash hash(QCryptographicHash::Sha1);
    hash.addData((SchemaScripts().join('\n') + QString::number(DatabasePageSize)).toUtf8());
    return hash.result().toHex().left(16);
}

static const char *const CopyPrefix = "mercalo-test-";

static QDir CopyFolder()
{
    static const QDir folder = [] {
        const QDir memory("/dev/shm");
        const QDir found = QFileInfo(memory.path()).isWritable() ? memory : QDir::temp();
        // What a test that crashed has left behind.
        for (const QString &name : found.entryList({QString(CopyPrefix) + "*"}, QDir::Files)) {
            // The process id is the third part of the name: "mercalo-test-4711-3.fdb" gives 4711.
            // What is no number gives 0, which kill would take for the whole process group, hence
            // the check for more than 0.
            const int process = name.section('-', 2, 2).toInt();
            // Signal 0 sends nothing and just looks for the process. A live process of another
            // user gives EPERM, not ESRCH, and its file stays.
            if (process > 0 && kill(process, 0) != 0 && errno == ESRCH)
                QFile::remove(found.filePath(name));
        }
        return found;
    }();
    return folder;
}

static void MakeTemplate(const QString &path)
{
    // Made in memory: a disk would wait for each table.
    const QString work = CopyFolder().filePath(CopyPrefix + QString::number(getpid()) + "-new.fdb");
    CreateDatabase({.database = work});
    TDatabase database;
    database.Connect({.database = work});
    database.Execute(
        "UPDATE EMPRESA SET NOME = 'Ferragens do Mondego, Lda.', CONTRIBUINTE = '500000000', ESP_FISCAL = 1,"
        " MORADA = 'Rua da Sofia, 12', LOCALIDADE = 'Coimbra', COD_POSTAL = '3000-389 Coimbra'"
        " WHERE ID_EMPRESA = 1");
    database.Disconnect();
    // QFile::copy does not overwrite, so a leftover of an interrupted run has to go first. The
    // rename comes last because Template() takes a file of the final name for a complete one,
    // without asking for the lock.
    QFile::remove(path + ".new");
    if (!QFile::copy(work, path + ".new") || !QFile::rename(path + ".new", path))
        qFatal("%s cannot be written.", qPrintable(path));
    QFile::remove(work);
}

// The test programs run side by side: the first one makes the template, the others wait for it.
static QString Template()
{
    static const QString path = [] {
        const QDir folder(QCoreApplication::applicationDirPath() + "/database");
        const QString file = folder.filePath(SchemaHash() + ".fdb");
        if (QFile::exists(file))
            return file;
        folder.mkpath(".");
        // The system frees this lock with its process, however that ends.
        const int lock =
            open(QFile::encodeName(folder.filePath("lock")).constData(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
        const QDeadlineTimer patience(std::chrono::minutes(4));
        // Tried every 20 ms instead of waiting inside flock, so that the four minutes can run out.
        // If the lock file could not be opened, flock fails too and the first round ends the
        // program.
        while (flock(lock, LOCK_EX | LOCK_NB) != 0) {
            if (lock < 0 || patience.hasExpired())
                qFatal("%s cannot be locked.", qPrintable(folder.path()));
            QThread::msleep(20);
        }
        // Looked for again under the lock: whoever had it before may have made the template
        // meanwhile.
        if (!QFile::exists(file))
            MakeTemplate(file);
        close(lock);
        return file;
    }();
    return path;
}

TTestDatabase::TTestDatabase()
{
    static int count = 0;
    // The process id keeps programs that run side by side apart, the count the tests within one
    // program.
    m_path = CopyFolder().filePath(QString("%1%2-%3.fdb").arg(CopyPrefix).arg(getpid()).arg(++count));
    if (!QFile::copy(Template(), m_path))
        qFatal("%s cannot be written.", qPrintable(m_path));
    TDatabase::Main().Connect(Login());
}

TTestDatabase::~TTestDatabase()
{
    TDatabase::Main().Disconnect();
    QFile::remove(m_path);
}
