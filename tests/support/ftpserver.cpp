/*
 * Runs a Python script with pyftpdlib as a child process. The script listens on port 0, prints the
 * port that the system chose and then serves; the constructor waits for that line and stores it,
 * so login is complete once the object exists.
 */
#include "tests/support/ftpserver.h"

static constexpr char Script[] = R"(
import sys
from pyftpdlib import authorizers, handlers, servers
kind, user, password, folder, certificate, key = sys.argv[1:]
handler = getattr(handlers, kind)
handler.authorizer = authorizers.DummyAuthorizer()
handler.authorizer.add_user(user, password, folder, perm='elradfmw')
handler.auth_failed_timeout = 0.01
if kind == 'TLS_FTPHandler':
    handler.certfile, handler.keyfile = certificate, key
    handler.tls_control_required = handler.tls_data_required = True
    # The client may shake hands on the data connection before it says what that is for; this server would hang up.
    readable = handler.dtp_handler.readable
    handler.dtp_handler.readable = lambda data: data._ssl_accepting or readable(data)
server = servers.FTPServer(('127.0.0.1', 0), handler)
print(server.address[1], flush=True)
server.serve_forever()
)";

TFtpServer::TFtpServer(bool tls)
{
    m_process.setStandardErrorFile(QProcess::nullDevice());
    // The order is that in which the script unpacks its arguments. It expects exactly six, so the
    // certificate files are passed without TLS too.
    m_process.start("/usr/bin/python3",
                    {"-c", Script, tls ? "TLS_FTPHandler" : "FTPHandler", login.user, login.password, remote.path(),
                     certificate.CertificateFile(), certificate.KeyFile()});
    while (!m_process.canReadLine()) {
        // Waits without a time limit and fails only when the process has ended or cannot be read.
        if (!m_process.waitForReadyRead(-1))
            qFatal("The FTP server ended.");
    }
    login.port = m_process.readLine().trimmed().toInt();
}

TFtpServer::~TFtpServer()
{
    m_process.kill();
    m_process.waitForFinished();
}
