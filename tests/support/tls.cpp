/*
 * Has the openssl program write a self-signed certificate and its key into a temporary folder, and
 * sets up TLS servers that show it. Clients refuse it until Trust() names it in SSL_CERT_FILE,
 * where OpenSSL looks for its authorities.
 */
#include "tests/support/tls.h"

#include <QProcess>
#include <QSslKey>
#include <QSslServer>

TTestCertificate::TTestCertificate()
{
    QProcess openssl;
    // Without -nodes the key would want a passphrase, which NewServer() does not give. Clients
    // compare the address they call with subjectAltName.
    openssl.start("openssl", {"req", "-x509", "-newkey", "rsa:2048", "-nodes", "-subj", "/CN=127.0.0.1", "-addext",
                              "subjectAltName=IP:127.0.0.1", "-keyout", KeyFile(), "-out", CertificateFile()});
    if (!openssl.waitForFinished(-1) || openssl.exitCode() != 0)
        qFatal("openssl made no certificate.");
}

TTestCertificate::~TTestCertificate()
{
    // A value that came from outside stays if Trust() was not called.
    if (m_trusted)
        qunsetenv("SSL_CERT_FILE");
}

void TTestCertificate::Trust()
{
    m_trusted = qputenv("SSL_CERT_FILE", QFile::encodeName(CertificateFile()));
}

QSslServer *TTestCertificate::NewServer() const
{
    QFile key(KeyFile());
    key.open(QFile::ReadOnly);
    QSslConfiguration configuration = QSslConfiguration::defaultConfiguration();
    configuration.setLocalCertificate(QSslCertificate::fromPath(CertificateFile()).value(0));
    configuration.setPrivateKey(QSslKey(&key, QSsl::Rsa));
    configuration.setPeerVerifyMode(QSslSocket::VerifyNone);
    auto *server = new QSslServer;
    server->setSslConfiguration(configuration);
    return server;
}
