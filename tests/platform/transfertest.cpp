/*
 * Runs the HTTP and FTP clients against servers on the loopback address and checks both what
 * travels over the wire and how failures are reported. The HTTP tests answer from a callback that
 * sees the raw request, while the FTP test starts a Python server as a separate process and waits
 * until it accepts connections. Failures come as a thrown ETransferError, which KindOf reduces to
 * its kind for comparison.
 */
#include "platform/ftp.h"
#include "platform/http.h"
#include "tests/support/webserver.h"

#include <gtest/gtest.h>

#include <QSslKey>
#include <QSslServer>
#include <QTemporaryDir>

namespace {

ETransferError::Kind KindOf(const std::function<void()> &work)
{
    try {
        work();
    } catch (const ETransferError &error) {
        return error.GetKind();
    }
    // Other is itself an expected result in one test, so a call that throws nothing has to be
    // recorded as a failure here and not merely answered with Other.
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
        return request.startsWith("GET /falta") ? Page("404 Not Found", "nada") : Page("200 OK", "olá", "X-Nota: sim\r\n");
    });
    // The first request gets a 302 that points to /novo, which matches neither special path and so
    // gets the 200 page. Seeing that page's body and header proves that the redirect was followed.
    const THttpAnswer moved = SendHttp({.url = server.Url("/velho")});
    EXPECT_TRUE(moved.Ok());
    EXPECT_EQ(moved.body, "olá");
    EXPECT_EQ(moved.Header("X-Nota"), "sim");
    EXPECT_EQ(SendHttp({.url = server.Url("/falta")}).status, 404);

    SendHttp({.url = server.Url(), .method = "PUT", .headers = {{"Content-Type", "application/json"}}, .body = "{}"});
    EXPECT_TRUE(last.startsWith("PUT / HTTP/1.1")) << last.constData();
    EXPECT_TRUE(last.endsWith("\r\n\r\n{}"));

    SendHttp({.url = server.Url(), .method = "POST", .parts = {{"json", "{}"}, {"ficheiro", "dados", "Açor.pdf", "application/pdf"}}});
    EXPECT_TRUE(last.startsWith("POST"));
    EXPECT_TRUE(last.contains("name=\"json\"\r\n\r\n{}")) << last.constData();
    EXPECT_TRUE(last.contains("filename=\"Açor.pdf\"\r\nContent-Type: application/pdf\r\n\r\ndados"));
}

TEST(Http, FailuresAreToldApart)
{
    using E = ETransferError;
    EXPECT_EQ(KindOf([] { SendHttp({.url = QUrl("http://127.0.0.1:1/")}); }), E::NoConnection);
    EXPECT_EQ(KindOf([] { SendHttp({.url = QUrl("file:///etc/passwd")}); }), E::Other);

    const TWebServer silent([](const QByteArray &) {
        return QByteArray();
    });
    EXPECT_EQ(KindOf([&] { SendHttp({.url = silent.Url()}); }), E::NoConnection);

    const TWebServer large([](const QByteArray &) { return Page("200 OK", QByteArray(5'000'000, 'x')); });
    // The callback returns false once 1000 bytes or more have arrived, which cancels the transfer.
    // The body of 5,000,000 bytes leaves plenty to come at that moment.
    EXPECT_EQ(KindOf([&] { SendHttp({.url = large.Url()}, [](qint64 done, qint64) { return done < 1000; }); }), E::Cancelled);
}

TEST(Http, StrangersCertificateIsRefused)
{
    QTemporaryDir folder;
    QProcess openssl;
    openssl.start("openssl", {"req", "-x509", "-newkey", "rsa:2048", "-nodes", "-subj", "/CN=127.0.0.1", "-keyout",
                              folder.filePath("k.pem"), "-out", folder.filePath("c.pem")});
    openssl.waitForFinished();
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

TEST(Ftp, FilesArriveWhole)
{
    QTemporaryDir remote;
    QTemporaryDir local;
    QTcpServer probe;
    // Listening without a port number lets the system pick a free one. The probe must be closed
    // before the FTP server starts, as that server binds the same port.
    probe.listen(QHostAddress::LocalHost);
    const TFtpLogin login{.host = "127.0.0.1", .port = probe.serverPort(), .user = "loja", .password = "p@ss"};
    probe.close();
    QProcess server;
    server.setStandardErrorFile(QProcess::nullDevice());
    server.start("/usr/bin/python3", {"-m", "pyftpdlib", "-i", login.host, "-p", QString::number(login.port), "-w", "-d",
                                      remote.path(), "-u", login.user, "-P", login.password});
    QTcpSocket socket;
    // Each round first gives the process 20 ms to end, so a server that fails to start stops the
    // test instead of leaving it to loop forever.
    do {
        ASSERT_FALSE(server.waitForFinished(20)) << "the server ended";
        socket.connectToHost(login.host, quint16(login.port));
    } while (!socket.waitForConnected(500));

    const QByteArray content(300'000, 'z');
    QFile file(local.filePath("catálogo.zip"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
    file.close();
    UploadFtp(login, file.fileName(), "dados.zip");
    // Comparing the whole listing also shows that the upload leaves no second file behind, such as
    // one under a temporary name.
    EXPECT_EQ(QDir(remote.path()).entryList(QDir::Files), QStringList("dados.zip"));
    DownloadFtp(login, "dados.zip", local.filePath("volta.zip"));
    QFile back(local.filePath("volta.zip"));
    ASSERT_TRUE(back.open(QFile::ReadOnly));
    EXPECT_EQ(back.readAll(), content);

    EXPECT_EQ(KindOf([&] { DownloadFtp(login, "falta.zip", local.filePath("falta.zip")); }), ETransferError::NotFound);
    EXPECT_FALSE(QFile::exists(local.filePath("falta.zip")));
    TFtpLogin stranger = login;
    // Only the password differs from the login that has just worked, so nothing else can explain
    // the refusal.
    stranger.password = "outra";
    EXPECT_EQ(KindOf([&] { UploadFtp(stranger, file.fileName(), "x.zip"); }), ETransferError::Login);
    server.kill();
    server.waitForFinished();
}
