/*
 * Serves HTTP on the loopback address from within the test's own event loop. Each connection
 * gathers its bytes until the header and the announced body are there, gets the function's answer
 * and is closed, so it carries one request. Page() builds such an answer with its Content-Length.
 */
#pragma once

#include <QRegularExpression>
#include <QTcpServer>
#include <QTcpSocket>
#include <QUrl>

#include <functional>
#include <memory>

// Answers each request by a function of what was asked.
class TWebServer
{
public:
    using Answer = std::function<QByteArray(const QByteArray &request)>;

    // Takes over the server it is given; with a QSslServer the same code speaks TLS.
    explicit TWebServer(const Answer &answer, QTcpServer *server = new QTcpServer) : m_server(server)
    {
        // Without a port given the system picks a free one, which Url() then asks for.
        m_server->listen(QHostAddress::LocalHost);
        QObject::connect(m_server.get(), &QTcpServer::pendingConnectionAvailable, m_server.get(), [this, answer] {
            QTcpSocket *socket = m_server->nextPendingConnection();
            QObject::connect(socket, &QTcpSocket::readyRead, socket, [socket, answer] {
                // A request may come in several pieces, so what came before is kept as a property
                // of its socket.
                const QByteArray request = socket->property("request").toByteArray() + socket->readAll();
                socket->setProperty("request", request);
                // Without the blank line indexOf gives -1 and this becomes 3, which the check for
                // less than 4 below takes for an unfinished header.
                const qsizetype body = request.indexOf("\r\n\r\n") + 4;
                const QRegularExpressionMatch length =
                    QRegularExpression("content-length: (\\d+)", QRegularExpression::CaseInsensitiveOption)
                        .match(request);
                // Without a Content-Length the captured text is empty and counts as 0, so a GET is
                // answered as soon as its header ends.
                if (body < 4 || request.size() - body < length.captured(1).toLongLong())
                    return;
                socket->write(answer(request));
                socket->disconnectFromHost();
            });
        });
    }
    QUrl Url(const QString &path = "/", const QString &scheme = "http") const
    {
        return QUrl(scheme + "://127.0.0.1:" + QString::number(m_server->serverPort()) + path);
    }

private:
    std::unique_ptr<QTcpServer> m_server;
};

inline QByteArray Page(const QByteArray &status, const QByteArray &body, const QByteArray &headers = {})
{
    return "HTTP/1.1 " + status + "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n" + headers + "\r\n"
           + body;
}
