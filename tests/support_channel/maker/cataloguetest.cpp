/*
 * Tests the catalogue's export from its window to the files on a local FTP server. Configure()
 * points the settings to that server, Send() presses the window's button and names the message
 * that must follow, and the tests then look into the server's folder. They cover the content of
 * the archive, a certificate that nobody vouches for, and sending without TLS.
 */
#include "platform/files/archive.h"
#include "platform/files/pictures.h"
#include "platform/system/settings.h"
#include "support/maker/export2webdlg.h"
#include "tests/sales/business.h"
#include "tests/support/browser.h"
#include "tests/support/ftpserver.h"
#include "tests/support/picture.h"

#include <QSettings>
#include <QTest>

namespace {

class CatalogueTest : public BusinessTest
{
protected:
    void Configure(const TFtpServer &server)
    {
        // The server's port differs from run to run, so the contacts file is written anew for each
        // test.
        QSettings contacts(dataFolder.filePath("Contactos.dat"), QSettings::IniFormat);
        contacts.setValue("Contactos/WebNovadados", "127.0.0.1:" + QString::number(server.login.port));
        contacts.setValue("Contactos/WebNovacmd", "https://example.org/cmd?f=");
        EXPECT_TRUE(SetWorkstationSetting("Catalogo/Conta", "loja7"));
        EXPECT_TRUE(SetWorkstationSetting("Catalogo/Utilizador", server.login.user));
        EXPECT_TRUE(SetWorkstationSetting("Catalogo/Senha", server.login.password));
    }

    void Send(const QString &outcome)
    {
        // Both expectations stand before what sets them off: the one for the window before
        // SendCatalogue(), the one for the message before the click.
        answers.Expect("e  \"Ativos\"?", [this, outcome](QWidget *window) {
            SavePicture(window, "catalogue");
            answers.Expect(outcome);
            QTest::mouseClick(static_cast<TExport2Web *>(window)->tbExp, Qt::LeftButton);
        });
        SendCatalogue(nullptr);
    }

    // The sorted rows as another reader understands them, with "|" between their values.
    static QStringList ReadCsv(const QByteArray &content)
    {
        QProcess python;
        // Python's csv module judges the file independently of the program's own code. With strict
        // it fails on bad quoting, and newline='' leaves line breaks within quotes to the csv
        // reader. Sorting makes the order of the rows irrelevant.
        python.start("/usr/bin/python3",
                     {"-c",
                      "import csv, io, sys\n"
                      "text = io.TextIOWrapper(sys.stdin.buffer, 'cp1252', newline='')\n"
                      "for row in sorted(csv.reader(text, delimiter=';', strict=True)): print('|'.join(row))"});
        python.write(content);
        // Python reads to the end of its input and would wait for ever without this.
        python.closeWriteChannel();
        python.waitForFinished(-1);
        return QString::fromUtf8(python.readAllStandardOutput()).split('\n', Qt::SkipEmptyParts);
    }

    TBrowser browser;
};

}  // namespace

TEST_F(CatalogueTest, ArrivesOverTlsAsACsvReaderReadsIt)
{
    TFtpServer server(true);
    server.certificate.Trust();
    Configure(server);
    QImage picture(20, 10, QImage::Format_RGB32);
    picture.fill(Qt::red);
    // Quotes and semicolons within a value must be quoted in the file, or the row falls apart into
    // other columns.
    SetCompany({{"LOGO", WritePicture(picture, "PNG")}, {"NOME", "Ferragens \"O Prego\"; Lda"}});
    const auto change = [](int article, const TParams &columns) {
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}}, columns);
    };
    // Both kinds of line end must arrive as <br>, and the sum as "1200,3", with a decimal comma.
    change(hammer, {{"DESCRICAO", "Martelo 12\"; aço"},
                    {"OBSERVACOES", "um\r\ndois\ntrês"},
                    {"STOCK_EXISTENTE", 1200.1 + 0.2},
                    {"FOTOGRAFIA", WritePicture(picture, "PNG")}});
    // A photograph that cannot be read is named in the message, but does not stop the export: the
    // article keeps its row and merely has no 2.jpg in the archive.
    change(bread, {{"FOTOGRAFIA", QByteArray("no picture")}});
    // Either of these two flags, when off, keeps an article out: of the four changed here,
    // articles 1 and 2 alone are expected in artigos.csv.
    change(wine, {{"DIZUDODEVE", false}});
    change(repair, {{"ACTIVO", false}});

    Send("que não se conseguem ler: PAO.");
    // The address from Configure() with the account's name at its end.
    EXPECT_EQ(browser.opened, QStringList("https://example.org/cmd?f=loja7"));
    const QString zip = server.remote.filePath("loja7.zip");
    EXPECT_EQ(ArchiveNames(zip), QStringList({"logotipo.jpg", "empresa.csv", "1.jpg", "artigos.csv"}));
    EXPECT_EQ(PictureSuffix(ReadArchiveFile(zip, "1.jpg")), "jpg");
    const QStringList company = ReadCsv(ReadArchiveFile(zip, "empresa.csv")).value(0).split('|');
    EXPECT_EQ(company.size(), 13);
    EXPECT_EQ(company.value(1), "Ferragens \"O Prego\"; Lda");
    EXPECT_EQ(ReadCsv(ReadArchiveFile(zip, "artigos.csv")).join('\n').toStdString(),
              "1|un||Martelo 12\"; aço|MARTELO|N|N|1200,3|um<br>dois<br>três|10\n"
              "2|un||Pão de mistura|PAO|N|N|100||2");

    // With no article left the export still succeeds, and the archive of the same name now holds
    // an empty artigos.csv.
    ExecSQL("UPDATE ARTIGOS SET DIZUDODEVE = 'N'");
    Send("Exportação concluída.");
    EXPECT_EQ(ReadArchiveFile(zip, "artigos.csv"), "");
}

TEST_F(CatalogueTest, AServerThatIsNotTrustedIsNoReasonToSendInTheOpen)
{
    // Trust() is not called here, so the TLS connection must fail, and not even a part of a file
    // may arrive.
    const TFtpServer server(true);
    Configure(server);
    Send("data deste computador.\n\nSe o erro se repetir");
    EXPECT_TRUE(QDir(server.remote.path()).isEmpty());
}

TEST_F(CatalogueTest, NothingGoesInTheOpenUnlessTheSettingsSaySo)
{
    const TFtpServer server(false);
    Configure(server);
    // The message has to name the setting that allows it; the second half of the test sets just
    // that one.
    Send("indique SemTLS=1");
    EXPECT_TRUE(QDir(server.remote.path()).isEmpty());
    EXPECT_TRUE(browser.opened.isEmpty());

    ASSERT_TRUE(SetWorkstationSetting("Catalogo/SemTLS", "1"));
    Send("Exportação concluída.");
    EXPECT_TRUE(QFile::exists(server.remote.filePath("loja7.zip")));

    // The account names the archive, as in loja7.zip, so a name with a path in it must be refused.
    // Send() does not fit here: the message comes in place of the export window.
    ASSERT_TRUE(SetWorkstationSetting("Catalogo/Conta", "../outra"));
    answers.Expect("o nome da conta");
    SendCatalogue(nullptr);
}
