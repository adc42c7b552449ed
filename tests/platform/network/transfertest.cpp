#include "platform/network/ftp.h"
#include "platform/network/http.h"
#include "tests/support/webserver.h"

#include <gtest/gtest.h>

#include <QSslKey>
#include <QSslServer>
#include <QTemporaryDir>

namespace {

// A certificate that nobody vouches for, as c.pem and its key as k.pem.
void MakeCertificate(const QTemporaryDir &folder)
{
    QProcess openssl;
    openssl.start("openssl", {"req", "-x509", "-newkey", "rsa:2048", "-nodes", "-subj", "/CN=127.0.0.1", "-keyout",
                              folder.filePath("k.pem"), "-out", folder.filePath("c.pem")});
    openssl.waitForFinished();
}

ETransferError::Kind KindOf(const std::function<void()> &work)
{
    try {
        work();
    } catch (const ETransferError &error) {
        return error.GetKind();
    }
    ADD_FAILURE() << "no error";
    return ETransferError::Other;
}

}  // namespace

TEST(Http, SendsWhatIsAskedAndAnswersWhateverTheStatus)
{
    QByteArray last;
    const TWebServer server([&last](const QByteArray &request) {
        last = request;
        if (request.startsWith("GET /velho"))
            return Page("302 Found", {}, "Location: /novo\r\n");
        return request.startsWith("GET /falta") ? Page("404 Not Found", "nada")
                                                : Page("200 OK", "olá", "X-Nota: sim\r\n");
    });
    const THttpAnswer moved = SendHttp({.url = server.Url("/velho")});
    EXPECT_TRUE(moved.Ok());
    EXPECT_EQ(moved.body, "olá");
    EXPECT_EQ(moved.Header("X-Nota"), "sim");
    EXPECT_EQ(SendHttp({.url = server.Url("/falta")}).status, 404);

    SendHttp({.url = server.Url(), .method = "PUT", .headers = {{"Content-Type", "application/json"}}, .body = "{}"});
    EXPECT_TRUE(last.startsWith("PUT / HTTP/1.1")) << last.constData();
    EXPECT_TRUE(last.endsWith("\r\n\r\n{}"));

    SendHttp({.url = server.Url(),
              .method = "POST",
              .parts = {{"json", "{}"}, {"ficheiro", "dados", "Açor.pdf", "application/pdf"}}});
    EXPECT_TRUE(last.startsWith("POST"));
    EXPECT_TRUE(last.contains("name=\"json\"\r\n\r\n{}")) << last.constData();
    EXPECT_TRUE(last.contains("filename=\"Açor.pdf\"\r\nContent-Type: application/pdf\r\n\r\ndados"));
}

TEST(Http, FailuresAreToldApart)
{
    using E = ETransferError;
    EXPECT_EQ(KindOf([] { SendHttp({.url = QUrl("http://127.0.0.1:1/")}); }), E::NoConnection);
    EXPECT_EQ(KindOf([] { SendHttp({.url = QUrl("file:///etc/passwd")}); }), E::Other);

    const TWebServer silent([](const QByteArray &) { return QByteArray(); });
    EXPECT_EQ(KindOf([&] { SendHttp({.url = silent.Url()}); }), E::NoConnection);

    const TWebServer large([](const QByteArray &) { return Page("200 OK", QByteArray(5'000'000, 'x')); });
    EXPECT_EQ(KindOf([&] { SendHttp({.url = large.Url()}, [](qint64 done, qint64) { return done < 1000; }); }),
              E::Cancelled);
}

TEST(Http, StrangersCertificateIsRefused)
{
    QTemporaryDir folder;
    MakeCertificate(folder);
    QFile key(folder.filePath("k.pem"));
    ASSERT_TRUE(key.open(QFile::ReadOnly));
    QSslConfiguration configuration = QSslConfiguration::defaultConfiguration();
    configuration.setLocalCertificate(QSslCertificate::fromPath(folder.filePath("c.pem")).value(0));
    configuration.setPrivateKey(QSslKey(&key, QSsl::Rsa));
    auto *tls = new QSslServer;
    tls->setSslConfiguration(configuration);
    const TWebServer server([](const QByteArray &) { return Page("200 OK", "segredo"); }, tls);
    EXPECT_EQ(KindOf([&] { SendHttp({.url = server.Url("/", "https")}); }), ETransferError::Certificate);
}

namespace {

class TFtpServer
{
public:
    explicit TFtpServer(bool tls)
    {
        MakeCertificate(local);
        QTcpServer probe;
        probe.listen(QHostAddress::LocalHost);
        login = {.host = "127.0.0.1", .port = probe.serverPort(), .user = "loja", .password = "p@ss"};
        probe.close();
        m_process.setStandardErrorFile(QProcess::nullDevice());
        m_process.start("/usr/bin/python3", {"-c", Script, tls ? "TLS_FTPHandler" : "FTPHandler",
                                             QString::number(login.port), remote.path(), local.path()});
        QTcpSocket socket;
        do {
            if (m_process.waitForFinished(20))
                qFatal("The FTP server ended.");
            socket.connectToHost(login.host, quint16(login.port));
        } while (!socket.waitForConnected(500));
    }
    ~TFtpServer()
    {
        m_process.kill();
        m_process.waitForFinished();
    }

    QTemporaryDir remote;
    QTemporaryDir local;
    TFtpLogin login;

private:
    static constexpr char Script[] = R"(
import sys
from pyftpdlib import authorizers, handlers, servers
handler = getattr(handlers, sys.argv[1])
handler.authorizer = authorizers.DummyAuthorizer()
handler.authorizer.add_user('loja', 'p@ss', sys.argv[3], perm='elradfmw')
if sys.argv[1] == 'TLS_FTPHandler':
    handler.certfile, handler.keyfile = sys.argv[4] + '/c.pem', sys.argv[4] + '/k.pem'
    handler.tls_control_required = True
servers.FTPServer(('127.0.0.1', int(sys.argv[2])), handler).serve_forever()
)";

    QProcess m_process;
};

}  // namespace

TEST(Ftp, FilesArriveWhole)
{
    const TFtpServer server(false);
    const QByteArray content(300'000, 'z');
    QFile file(server.local.filePath("catálogo.zip"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
    file.close();
    UploadFtp(server.login, file.fileName(), "dados.zip");
    EXPECT_EQ(QDir(server.remote.path()).entryList(QDir::Files), QStringList("dados.zip"));
    const QString back = server.local.filePath("volta.zip");
    DownloadFtp(server.login, "dados.zip", back);
    QFile copy(back);
    ASSERT_TRUE(copy.open(QFile::ReadOnly));
    EXPECT_EQ(copy.readAll(), content);

    const QString missing = server.local.filePath("falta.zip");
    EXPECT_EQ(KindOf([&] { DownloadFtp(server.login, "falta.zip", missing); }), ETransferError::NotFound);
    EXPECT_FALSE(QFile::exists(missing));
}

TEST(Ftp, SecureLoginNeedsATrustedServer)
{
    for (const bool tls : {false, true}) {
        SCOPED_TRACE(tls);
        const TFtpServer server(tls);
        const auto upload = [&server](const TFtpLogin &login) {
            return KindOf([&] { UploadFtp(login, server.local.filePath("c.pem"), "x"); });
        };
        TFtpLogin login = server.login;
        login.password = "outra";
        EXPECT_EQ(upload(login), ETransferError::Login) << "TLS is used as it comes";
        login.secure = true;
        EXPECT_EQ(upload(login), ETransferError::Certificate);
    }
}
