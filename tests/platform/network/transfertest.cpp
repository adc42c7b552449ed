/*
 * Runs SendHttp and UploadFtp against servers started by the tests and checks what arrives there,
 * what comes back and which kind of error is thrown. The handler of a web server gets the raw
 * request and returns the raw answer, mostly built by Page. KindOf turns a thrown ETransferError
 * into its kind, so that failures can be compared like values.
 */
#include "platform/network/ftp.h"
#include "platform/network/http.h"
#include "tests/support/ftpserver.h"
#include "tests/support/webserver.h"

#include <gtest/gtest.h>

#include <QSslServer>
#include <QTemporaryDir>

namespace {

// Other exceptions pass through to the test. If nothing is thrown, the failure is already recorded
// and Other is returned just to have a value, so a test that expects Other does not pass by
// accident.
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
    // Declared before the server, whose handler writes to it by reference, and so destroyed after
    // it.
    QByteArray last;
    const TWebServer server([&last](const QByteArray &request) {
        last = request;
        if (request.startsWith("GET /velho"))
            return Page("302 Found", {}, "Location: /novo\r\n");
        return request.startsWith("GET /falta") ? Page("404 Not Found", "nada")
                                                : Page("200 OK", "olá", "X-Nota: sim\r\n");
    });
    const THttpAnswer moved = SendHttp({.url = server.Url("/velho")});
    // The 302 is followed: /novo matches neither special path of the handler, so its 200 with
    // "olá" is what the caller sees.
    EXPECT_TRUE(moved.Ok());
    EXPECT_EQ(moved.body, "olá");
    EXPECT_EQ(moved.Header("X-Nota"), "sim");
    // A 404 is an answer with a status and not an exception.
    EXPECT_EQ(SendHttp({.url = server.Url("/falta")}).status, 404);

    SendHttp({.url = server.Url(), .method = "PUT", .headers = {{"Content-Type", "application/json"}}, .body = "{}"});
    EXPECT_TRUE(last.startsWith("PUT / HTTP/1.1")) << last.constData();
    // The blank line ends the headers, so the two bytes of the body must be the very last of the
    // request.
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

    // Here the connection is made but brings no answer, which must count as NoConnection just like
    // a refused one.
    const TWebServer silent([](const QByteArray &) { return QByteArray(); });
    EXPECT_EQ(KindOf([&] { SendHttp({.url = silent.Url()}); }), E::NoConnection);

    // Large enough that the progress callback sees 1000 bytes or more and returns false, which
    // cancels the transfer.
    const TWebServer large([](const QByteArray &) { return Page("200 OK", QByteArray(5'000'000, 'x')); });
    EXPECT_EQ(KindOf([&] { SendHttp({.url = large.Url()}, [](qint64 done, qint64) { return done < 1000; }); }),
              E::Cancelled);
    // One byte less than the body of 5,000,000, so the limit is passed by the smallest possible
    // amount.
    EXPECT_EQ(KindOf([&] { SendHttp({.url = large.Url(), .largestAnswer = 4'999'999}); }), E::Other);
}

TEST(Http, OnlyATrustedCertificateIsAccepted)
{
    TTestCertificate certificate;
    const TWebServer server([](const QByteArray &) { return Page("200 OK", "segredo"); }, certificate.NewServer());
    // Must come before Trust(): the same server with the same certificate is accepted afterwards.
    EXPECT_EQ(KindOf([&] { SendHttp({.url = server.Url("/", "https")}); }), ETransferError::Certificate);
    certificate.Trust();
    EXPECT_EQ(SendHttp({.url = server.Url("/", "https")}).body, "segredo");
}

TEST(Ftp, FilesArriveWhole)
{
    const TFtpServer server(false);
    const QTemporaryDir local;
    const QByteArray content(300'000, 'z');
    QFile file(local.filePath("catálogo.zip"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
    file.close();
    UploadFtp(server.login, file.fileName(), "dados.zip");
    // The whole folder is compared, so a leftover under another name would be noticed too.
    EXPECT_EQ(QDir(server.remote.path()).entryList(QDir::Files), QStringList("dados.zip"));
    QFile copy(server.remote.filePath("dados.zip"));
    ASSERT_TRUE(copy.open(QFile::ReadOnly));
    EXPECT_EQ(copy.readAll(), content);
}

TEST(Ftp, SecureLoginNeedsATrustedServer)
{
    for (const bool tls : {false, true}) {
        SCOPED_TRACE(tls);
        const TFtpServer server(tls);
        const auto upload = [&server](const TFtpLogin &login) {
            // The certificate file serves as something that exists to be sent; the login is to
            // fail before its content matters.
            return KindOf([&] { UploadFtp(login, server.certificate.CertificateFile(), "x"); });
        };
        TFtpLogin login = server.login;
        login.password = "outra";
        EXPECT_EQ(upload(login), ETransferError::Login) << "TLS is used as it comes";
        login.secure = true;
        // With secure set, a server without TLS is refused as such, and one with TLS fails on its
        // certificate before the wrong password can be answered with Login.
        EXPECT_EQ(upload(login), tls ? ETransferError::Certificate : ETransferError::NoTls);
    }
}
