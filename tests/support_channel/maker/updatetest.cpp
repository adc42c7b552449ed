#include "platform/system/settings.h"
#include "support/maker/check_update.h"
#include "tests/support/answers.h"
#include "tests/support/browser.h"
#include "tests/support/tls.h"
#include "tests/support/webserver.h"

#include <gtest/gtest.h>

#include <QSslServer>

namespace {

// The 9 in front is a trap: a reader that takes the first ultima_versao, instead of the one within
// dados, finds the wrong version.
QByteArray Announcement(const QByteArray &version, const QByteArray &file)
{
    return Page("200 OK", "<k><outro><ultima_versao>9</ultima_versao></outro><dados><ultima_versao>" + version
                              + "</ultima_versao><file_upd>" + file + "</file_upd></dados></k>");
}

class UpdateTest : public testing::Test
{
protected:
    UpdateTest()
    {
        qputenv("MERCALO_DATA", dataFolder.path().toUtf8());
        QCoreApplication::setApplicationVersion("1.0.0.20");
        certificate.Trust();
        SetSite(site.Url("/novidades", "https"));
        window.show();
    }
    ~UpdateTest() override { qunsetenv("MERCALO_DATA"); }

    static void SetSite(const QUrl &url)
    {
        EXPECT_TRUE(SetWorkstationSetting("Enderecos/Atualizacoes", url.toString()));
    }

    QByteArray Serve(const QByteArray &request)
    {
        requests << request;
        // The last page stays in the queue and answers all later requests, so a single page is
        // enough for a test with several tries.
        return pages.size() > 1 ? pages.takeFirst() : pages.value(0);
    }

    QTemporaryDir dataFolder;
    TTestCertificate certificate;
    QByteArrayList pages;
    QByteArrayList requests;
    // Stands after the certificate, which its initializer uses, and after the lists that Serve()
    // fills. Members go in reverse order, so the server goes before them.
    TWebServer site{[this](const QByteArray &request) { return Serve(request); }, certificate.NewServer()};
    Answers answers;
    TBrowser browser;
    QWidget window;
};

}  // namespace

TEST_F(UpdateTest, OnlyAWellFormedAnnouncementCounts)
{
    // A bare file name counts from the folder of the announcement: m.zip becomes /novidades/m.zip.
    // An http or file address loses the file but keeps the version, while a version that is none,
    // a broken or huge page, or a 404 yields nothing at all.
    const struct
    {
        const char *name;
        QByteArray page;
        QString version;
        QString file;
    } cases[] = {
        {"an address", Announcement("1.1", "https://example.org/m.zip"), "1.1", "https://example.org/m.zip"},
        {"a name beside it", Announcement(" 1.1 ", "m.zip"), "1.1", site.Url("/novidades/m.zip", "https").toString()},
        {"no file", Announcement("1.1", ""), "1.1", ""},
        {"an open address", Announcement("1.1", "http://example.org/m.zip"), "1.1", ""},
        {"a local file", Announcement("1.1", "file:///etc/passwd"), "1.1", ""},
        {"words for a version", Announcement("2). Ligue 808", "m.zip"), "", ""},
        {"no version", Announcement("", "m.zip"), "", ""},
        {"cut short", Page("200 OK", "<k><dados><ultima_versao>1.1</ultima_versao>"), "", ""},
        {"rubbish", Page("200 OK", "\xff\x01<<"), "", ""},
        {"huge", Announcement("1.1", QByteArray(1'000'000, 'x')), "", ""},
        {"unknown product", Announcement("1.1", "m.zip").replace("200 OK", "404 Not Found"), "", ""},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        pages = {c.page};
        // No result and an empty one count as the same here.
        const TLatestVersion latest = Tcheck_update("1 - M").CheckVersion("K").value_or(TLatestVersion());
        EXPECT_EQ(latest.lastVersion, c.version);
        EXPECT_EQ(latest.fileUpd.toString(), c.file);
    }
    EXPECT_TRUE(requests[0].startsWith("GET /novidades/K.xml "));
    EXPECT_TRUE(requests[0].contains("User-Agent: 1 - M\r\n"));
}

TEST_F(UpdateTest, ANewerVersionIsOfferedAndFetchedByTheBrowser)
{
    // The same version as the running one: no window is expected, and none may come up.
    pages = {Announcement("1.0.0.20", "https://example.org/m.zip")};
    OfferNewVersion(&window);

    pages = {Page("503 Busy", {}), Announcement("1.0.0.100", "https://example.org/m.zip")};
    answers.Expect("Existe uma nova versão (1.0.0.100).", "Não");
    OfferNewVersion(&window);
    EXPECT_TRUE(browser.opened.isEmpty());
    // The announcement is still the last page in the queue, so the refused version is offered
    // again.
    answers.Expect("Atualizar agora?", "Sim");
    OfferNewVersion(&window);
    EXPECT_EQ(browser.opened, QStringList("https://example.org/m.zip"));
}

TEST_F(UpdateTest, GivesUpWithoutAWord)
{
    pages = {Page("500 Error", {})};
    OfferNewVersion(&window);
    // The one page answers each try with an error: after three the search ends, without a window.
    EXPECT_EQ(requests.size(), 3);

    requests.clear();
    pages = {Announcement("2", "m.zip")};
    const TWebServer open([this](const QByteArray &request) { return Serve(request); });
    // Neither an empty address nor one with plain http may be asked: both servers share Serve(),
    // so a request to either would show in the list.
    for (const QUrl &url : {QUrl(), open.Url()}) {
        SetSite(url);
        OfferNewVersion(&window);
    }
    EXPECT_TRUE(requests.isEmpty());

    // Takes connections but never says a word, so the TLS handshake hangs until something else
    // ends the wait.
    QTcpServer silent;
    silent.listen(QHostAddress::LocalHost);
    SetSite(QUrl("https://127.0.0.1:" + QString::number(silent.serverPort())));
    int calls = 0;
    QObject::connect(&silent, &QTcpServer::newConnection, &window, [&] {
        // Hiding the window from within the wait must end it, and a count of 1 shows that no
        // further try follows.
        ++calls;
        window.hide();
    });
    OfferNewVersion(&window);
    EXPECT_EQ(calls, 1) << "closing the window ends the wait";
}
