/*
 * Asks a server's TCP port directly, within short limits, and tunes or cuts sockets that this
 * process already holds. RequireServer and HasServerEnded each open a connection of their own,
 * which goes when its QTcpSocket leaves scope. EndSilentConnections finds the others through the
 * process's list of open descriptors and answers one that UseConnection can remember. That memory
 * is kept per thread, so CutUsedConnection must run on the thread that called UseConnection.
 */
#include "platform/database/serverreach.h"

#include "platform/database/databaseerror.h"

#include <QDir>
#include <QNetworkProxy>
#include <QTcpSocket>

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

static constexpr int FirebirdPort = 3050;
static constexpr int ConnectMilliseconds = 3000;
static constexpr int SilentMilliseconds = 20'000;

static QStringList Address(const QString &database)
{
    // "srv/3051:/dados/x.fdb" gives "srv" and "3051". Even an empty text splits into one part, so
    // first() has something to answer.
    return database.section(':', 0, 0).split('/');
}

static quint16 Port(const QString &database)
{
    const int port = Address(database).value(1).toInt();
    return quint16(port == 0 ? FirebirdPort : port);
}

void RequireServer(const QString &database)
{
    QTcpSocket socket;
    socket.setProxy(QNetworkProxy::NoProxy);
    socket.connectToHost(Address(database).first(), Port(database));
    if (!socket.waitForConnected(ConnectMilliseconds))
        throw EDatabaseError(EDatabaseError::ConnectionLost, ServerSilent, socket.errorString());
}

bool HasServerEnded(const QString &database)
{
    // One that crashes still takes connections while the system clears it away.
    for (const QDeadlineTimer end(ConnectMilliseconds); !end.hasExpired(); QThread::msleep(100)) {
        QTcpSocket socket;
        socket.setProxy(QNetworkProxy::NoProxy);
        socket.connectToHost(Address(database).first(), Port(database));
        // Only a refusal answers true. A server that takes the call is asked again after 100 ms,
        // and one that stays silent answers false.
        if (!socket.waitForConnected(ConnectMilliseconds))
            return socket.error() == QTcpSocket::ConnectionRefusedError;
    }
    return false;
}

static bool LeadsTo(int socket, quint16 port)
{
    // The IPv6 structure is the larger, so it has room for either kind.
    sockaddr_in6 peer{};
    socklen_t size = sizeof peer;
    // The port stands at the same place in both kinds of address.
    return getpeername(socket, reinterpret_cast<sockaddr *>(&peer), &size) == 0
           && (peer.sin6_family == AF_INET || peer.sin6_family == AF_INET6) && ntohs(peer.sin6_port) == port;
}

int EndSilentConnections(const QString &database)
{
    // Stays -1 when each connection found already carries the mark below.
    int newest = -1;
    // The client does not tell which sockets are its own.
    for (const QString &name :
         QDir("/proc/self/fd").entryList(QDir::NoDotAndDotDot | QDir::AllEntries | QDir::System)) {
        const int socket = name.toInt();
        if (!LeadsTo(socket, Port(database)))
            continue;
        const auto set = [socket](int level, int option, int value) {
            setsockopt(socket, level, option, &value, sizeof value);
        };
        int known = 0;
        socklen_t size = sizeof known;
        getsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &known, &size);
        // The timeout doubles as a mark: a socket without it has not been through here yet. So it
        // must be read before it is set. Of several new ones, the last in the list is answered.
        if (known != SilentMilliseconds)
            newest = socket;
        set(IPPROTO_TCP, TCP_USER_TIMEOUT, SilentMilliseconds);
        set(IPPROTO_TCP, TCP_KEEPIDLE, 5);
        set(IPPROTO_TCP, TCP_KEEPINTVL, 5);
        set(SOL_SOCKET, SO_KEEPALIVE, 1);
    }
    return newest;
}

static thread_local int usedSocket = -1;

void UseConnection(int socket)
{
    usedSocket = socket;
}

void CutUsedConnection()
{
    // The number is forgotten before the cut, so a second call does nothing. The descriptor itself
    // stays open for its owner to close.
    if (const int socket = std::exchange(usedSocket, -1); socket >= 0)
        shutdown(socket, SHUT_RDWR);
}
