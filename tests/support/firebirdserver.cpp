#include "tests/support/firebirdserver.h"

#include <QTcpServer>
#include <QTcpSocket>

#include <csignal>
#include <sys/prctl.h>

static const char Program[] = "/usr/sbin/firebird";
static const char Password[] = "masterkey";

static int FreePort()
{
    QTcpServer probe;
    probe.listen(QHostAddress::LocalHost);
    return probe.serverPort();
}

static void WriteFile(const QString &path, const QString &text)
{
    QFile file(path);
    if (!file.open(QFile::WriteOnly) || file.write(text.toUtf8()) < 0)
        qFatal("%s: %s", qPrintable(path), qPrintable(file.errorString()));
}

TFirebirdServer::TFirebirdServer()
{
    const QString installed = "/usr/lib/x86_64-linux-gnu/firebird/3.0/";
    if (!QFile::exists(Program))
        qFatal("The package firebird3.0-server is missing.");
    QFile::link(installed + "plugins", FilePath("plugins"));
    // The server takes no character sets through a link.
    QDir(m_folder.path()).mkdir("intl");
    for (const char *file : {"plugins.conf", "intl/fbintl.conf", "intl/libfbintl.so"})
        QFile::copy(installed + file, FilePath(file));
    WriteFile(FilePath("databases.conf"), {});

    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const char *name : {"FIREBIRD", "FIREBIRD_LOCK", "FIREBIRD_TMP"})
        environment.insert(name, m_folder.path());
    m_server.setProcessEnvironment(environment);
    m_server.setProcessChannelMode(QProcess::ForwardedChannels);
    m_server.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    Prepare();
    Start();
}

void TFirebirdServer::Prepare()
{
    m_port = FreePort();
    WriteFile(FilePath("firebird.conf"), "RemoteServicePort = " + QString::number(m_port) + "\n"
                                             + "RemoteBindAddress = 127.0.0.1\nServerMode = Super\n"
                                             + "GCPolicy = cooperative\nAuthServer = Srp\nUserManager = Srp\n"
                                             + "SecurityDatabase = " + FilePath("utilizadores.fdb") + "\n");

    // The users are made by the engine itself, before the server holds their file.
    QProcess isql;
    isql.setProcessEnvironment(m_server.processEnvironment());
    isql.start("isql-fb", {"-q", "-user", "SYSDBA"});
    isql.write(("CREATE DATABASE '" + FilePath("utilizadores.fdb") + "';\nCREATE USER SYSDBA PASSWORD '" + Password
                + "';\nCOMMIT;\n")
                   .toUtf8());
    isql.closeWriteChannel();
    if (!isql.waitForFinished() || isql.exitCode() != 0)
        qFatal("isql-fb: %s", isql.readAllStandardError().constData());
}

void TFirebirdServer::Start()
{
    m_server.start(Program, {"-p", QString::number(m_port)});
    m_server.waitForStarted();
    QTcpSocket socket;
    do {
        if (m_server.waitForFinished(5))
            qFatal("The Firebird server ended by itself.");
        socket.connectToHost(QHostAddress::LocalHost, quint16(m_port));
    } while (!socket.waitForConnected(1000));
}

TFirebirdServer::~TFirebirdServer()
{
    m_server.terminate();
    if (!m_server.waitForFinished(5000))
        Kill();
}

void TFirebirdServer::Kill()
{
    m_server.kill();
    m_server.waitForFinished();
}

void TFirebirdServer::Restart()
{
    Kill();
    Start();
}

TDatabaseLogin TFirebirdServer::Login(const QString &fileName) const
{
    return {.database = "127.0.0.1/" + QString::number(m_port) + ":" + FilePath(fileName), .password = Password};
}
