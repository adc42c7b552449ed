#pragma once

#include "platform/network/ftp.h"
#include "tests/support/tls.h"

#include <QProcess>

// A real FTP server on the loopback address. With TLS it insists on it, for the login and for the data.
class TFtpServer
{
public:
    explicit TFtpServer(bool tls);
    ~TFtpServer();

    QTemporaryDir remote;
    TTestCertificate certificate;
    TFtpLogin login{.host = "127.0.0.1", .user = "loja", .password = "p@ss"};

private:
    QProcess m_process;
};
