/*
 * Sets up and runs a Firebird server with its own folder, port and users. The constructor writes
 * the settings, Prepare creates the user database with isql-fb, and only then does Start run the
 * server and wait until it takes connections. Port, settings and environment are fixed once, which
 * lets Restart kill the process and start it again on the same files. Failed preparations and a
 * server that ends during the start stop the whole test process through qFatal.
 */
#include "tests/support/firebirdserver.h"

#include "platform/database/firebirdclient.h"

#include <QStandardPaths>
#include <QTcpServer>
#include <QTcpSocket>

#include <csignal>
#include <sys/prctl.h>

static const char Password[] = "masterkey";

static int FreePort()
{
    QTcpServer probe;
    // The system chooses a free port. The probe closes on return, which leaves the port to the
    // server.
    probe.listen(QHostAddress::LocalHost);
    return probe.serverPort();
}

TFirebirdServer::TFirebirdServer()
{
    m_port = FreePort();
    const QString settings = "RemoteServicePort = " + QString::number(m_port) + "\n"
                             + "RemoteBindAddress = 127.0.0.1\nServerMode = Super\nGCPolicy = cooperative\n"
                             + "AuthServer = Srp\nUserManager = Srp\nSecurityDatabase = " + FilePath("utilizadores.fdb")
                             + "\n";
    if (!MakeEngineHome(m_folder.path(), settings.toUtf8()))
        qFatal("No server can live in %s.", qPrintable(m_folder.path()));
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    // Prepare passes the same environment to isql-fb, so the tool and the server work with the
    // same settings and user database.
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
    // The users are made by the engine itself, before the server holds their file.
    QProcess isql;
    isql.setProcessEnvironment(m_server.processEnvironment());
    isql.start("isql-fb", {"-q", "-user", "SYSDBA"});
    isql.write(("CREATE DATABASE '" + FilePath("utilizadores.fdb") + "';\nCREATE USER SYSDBA PASSWORD '" + Password
                + "';\nCOMMIT;\n")
                   .toUtf8());
    // The end of the input is what makes isql-fb finish; without it the wait below would run out.
    isql.closeWriteChannel();
    if (!isql.waitForFinished() || isql.exitCode() != 0)
        qFatal("isql-fb: %s", isql.readAllStandardError().constData());
}

void TFirebirdServer::Start()
{
    const QString program = QStandardPaths::findExecutable("firebird", {"/usr/lib/firebird/3.0/bin", "/usr/sbin"});
    if (program.isEmpty())
        qFatal("The package firebird3.0-server is missing.");
    m_server.start(program, {"-p", QString::number(m_port)});
    m_server.waitForStarted();
    QTcpSocket socket;
    do {
        // Serves as the pause between two attempts as well: up to five milliseconds, cut short
        // when the server ends.
        if (m_server.waitForFinished(5))
            qFatal("The Firebird server ended by itself.");
        socket.connectToHost(QHostAddress::LocalHost, quint16(m_port));
    } while (!socket.waitForConnected(1000));
}

TFirebirdServer::~TFirebirdServer()
{
    m_server.terminate();
    // A server that does not end within five seconds of being asked is killed, so that none
    // outlives the object.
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
    // The form is host/port:file, so port 3051 gives the host, then /3051: and the full path in
    // the server's folder.
    return {.database = "127.0.0.1/" + QString::number(m_port) + ":" + FilePath(fileName), .password = Password};
}
