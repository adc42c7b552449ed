/*
 * Settles over a local socket which of several starts keeps running. The constructor first tries
 * to reach an instance that already listens, hands it the activation token as one line and waits
 * for a newline in return. If nobody is there, it listens itself. Later starts then reach it
 * through newConnection, where the token goes into the environment before the handler is called.
 */
#include "platform/system/singleinstance.h"

#include "platform/system/installation.h"

#include <QCryptographicHash>
#include <QFile>
#include <QLocalSocket>
#include <QLockFile>
#include <QStandardPaths>
#include <QWidget>

#include <sys/socket.h>

static QString SocketPath()
{
    const QByteArray key =
        (DataFolder() + qEnvironmentVariable("DISPLAY") + qEnvironmentVariable("WAYLAND_DISPLAY")).toUtf8();
    // Sixteen hex digits keep the path short, as the system limits the length of a socket's path.
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/mercalo-"
           + QString::fromLatin1(QCryptographicHash::hash(key, QCryptographicHash::Sha1).toHex().left(16));
}

static bool HasOldProgram(const QLocalSocket &other)
{
    ucred process{};
    socklen_t size = sizeof process;
    // Linux adds this ending to the link once the running file was removed or replaced. If the
    // process cannot be asked, it counts as current.
    return getsockopt(int(other.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &process, &size) == 0
           && QFile::symLinkTarget(QString("/proc/%1/exe").arg(process.pid)).endsWith(" (deleted)");
}

TSingleInstance::TSingleInstance()
{
    // Of two starts at the same moment, one waits here until the other listens.
    QLockFile door(SocketPath() + ".lock");
    // Held until the constructor returns, by either way out.
    door.lock();
    QLocalSocket first;
    first.connectToServer(SocketPath());
    if (first.waitForConnected(1000)) {
        m_isOutdated = HasOldProgram(first);
        // Under Wayland only the program that the user just started may hand the focus on.
        first.write(qgetenv("XDG_ACTIVATION_TOKEN") + '\n');
        constexpr int LongestWait = 5000;
        m_hasAnswer = first.waitForReadyRead(LongestWait);
        // One that was just ending has gone meanwhile.
        if (m_hasAnswer || first.state() == QLocalSocket::ConnectedState)
            return;
    }
    QLocalServer::removeServer(SocketPath());  // left behind by an instance that broke off
    // Must come before listen, which creates the socket with these rights.
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    m_server.listen(SocketPath());
    QObject::connect(&m_server, &QLocalServer::newConnection, &m_server, [this] {
        QLocalSocket *second = m_server.nextPendingConnection();
        QObject::connect(second, &QLocalSocket::disconnected, second, &QObject::deleteLater);
        const auto hear = [this, second] {
            if (!second->canReadLine())
                return;
            qputenv("XDG_ACTIVATION_TOKEN", second->readLine().trimmed());
            second->write("\n");
            if (m_onSecondStart)
                m_onSecondStart();
        };
        QObject::connect(second, &QLocalSocket::readyRead, second, hear);
        // The line may have arrived before readyRead was connected.
        hear();
    });
}

void BringToFront(QWidget *window)
{
    // Clears just this one bit, so a maximised window comes back maximised.
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
    window->show();
    window->raise();
    window->activateWindow();
}
