/*
 * Prints through a CUPS server started by each test and checks the messages for the user, the
 * order of the jobs and the fate of paper that cannot be handed over. An empty answer from Print
 * means that the job was taken on, otherwise it is the reason why not. What fails after that is
 * told through OnPaperLost and through the callback of the job.
 */
#include "platform/paper/printer.h"
#include "tests/support/cupsserver.h"
#include "tests/support/eventually.h"

#include <gtest/gtest.h>

#include <QTcpServer>
#include <QTemporaryDir>
#include <QTest>

#include <thread>

namespace {

class PrinterTest : public testing::Test
{
protected:
    PrinterTest()
    {
        QFile written(file);
        EXPECT_TRUE(written.open(QFile::WriteOnly) && written.write("%PDF-1.4\n"));
    }
    // The handlers set below hold references to locals of a test, so none may stay for the next
    // one.
    ~PrinterTest() override { OnPaperLost = {}; }

    std::string Print(const QString &printer, const TPrintJob &job = {"Fatura nº 7"}) const
    {
        return PrintPdfFile(file, job, {.name = printer}, {}).toStdString();
    }

    // Must stand before file, whose path is built from it. The written file goes with the folder.
    const QTemporaryDir folder;
    const QString file = folder.filePath("fatura.pdf");
};

}  // namespace

TEST_F(PrinterTest, SaysWhyNothingWouldComeOut)
{
    {
        // Lives in a block of its own, so that the last check of this test runs after it has gone.
        const CupsServer server;
        EXPECT_EQ(DefaultPrinterName(), CupsServer::Printer) << "the only one";
        EXPECT_TRUE(server.AddPrinter("Balcao", true));
        EXPECT_TRUE(server.AddPrinter("Armazem", false, CupsServer::Paused));
        EXPECT_EQ(
            Print("Balcao"),
            "A impressora \"Balcao\" é de talões, e não imprime folhas.\r\rOs talões saem com o botão \"Talão\", que"
            " aparece depois de escolher a impressora de talões em \"Parametrização\".");
        // The same printer that refuses a PDF takes raw text.
        EXPECT_EQ(PrintRawText("Balcao", "Pao", {"Talão"}), "");
        EXPECT_EQ(Print("Armazem"),
                  "A impressora \"Armazem\" está em pausa.\r\rImprimir outra vez depois de a retomar,"
                  " nas definições do computador.");
        EXPECT_EQ(Print("Loja"), "A impressora \"Loja\" não existe.");
        // With one printer that one was the default; with three and none chosen, the name stays
        // empty.
        EXPECT_EQ(DefaultPrinterName(), "") << "not the first of the alphabet";
        EXPECT_EQ(Print(""), "Não há nenhuma impressora pré-definida neste computador.");
        EXPECT_EQ(Print(CupsServer::Printer), "");
        // The raw text was job 1 and this PDF is job 2, fetched while the server is still there.
        server.Job(2);
    }
    // Its address is the system's own again, where none runs.
    if (PrinterNames().isEmpty())
        EXPECT_EQ(Print("Loja"), "O serviço de impressão deste computador (CUPS) não está a funcionar.");
}

TEST_F(PrinterTest, PaperComesInTheOrderInWhichItWasPrinted)
{
    const CupsServer server;
    // An empty printer name goes to the default one. The titles are the numbers the jobs must get.
    for (int copy = 1; copy <= 5; ++copy)
        EXPECT_EQ(Print("", {QString::number(copy)}), "");
    for (int copy = 1; copy <= 5; ++copy)
        EXPECT_EQ(server.Job(copy).title, QString::number(copy));
}

TEST_F(PrinterTest, APrinterThatWakesUpGetsItsPaperAndHoldsUpNoOther)
{
    const CupsServer server;
    auto asleep = std::make_unique<QTcpServer>();
    ASSERT_TRUE(asleep->listen(QHostAddress::LocalHost));
    // Declared after server and asleep, so the thread is joined before either of them is
    // destroyed.
    const std::jthread finding([&server, port = asleep->serverPort()] { server.FindPrinter("Rede", port); });
    ASSERT_EVENTUALLY(PrinterNames().contains("Rede"));
    std::string told;
    OnPaperLost = [&told](const QString &failure) { told = failure.toStdString(); };
    EXPECT_EQ(Print("Rede", {"Para a rede"}), "");
    EXPECT_EQ(Print(CupsServer::Printer, {"Para o escritório"}), "");
    // Printed second but first to arrive: the job for the sleeping printer must not block the
    // queue of another.
    EXPECT_EQ(server.Job(1).title, "Para o escritório");
    // The first one's process has been refused by now.
    QTest::qWait(1000);
    EXPECT_EQ(told, "");
    EXPECT_TRUE(server.AddPrinter("Rede"));
    // The job was kept while its printer could not take it, and arrives without being printed
    // again.
    EXPECT_EQ(server.Job(2).title, "Para a rede");
    // Closes the port before the thread is joined, so that the join need not wait for anything
    // connected to it.
    asleep.reset();
}

TEST_F(PrinterTest, TheProgramGoesOnWhileTheServiceWaitsForAPrinter)
{
    const CupsServer server;
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    // What this process asks is answered; whoever hands the paper over waits.
    qputenv("CUPS_SERVER", "127.0.0.1:" + QByteArray::number(silent.serverPort()));
    QStringList told;
    int lost = 0;
    OnPaperLost = [&told](const QString &failure) { told << failure; };
    // The three calls must return at once with no error, although the service that takes the paper
    // does not answer.
    for (const char *title : {"Fatura nº 7", "Fatura nº 8", "Fatura nº 9"})
        EXPECT_EQ(Print("", {title, [&lost] { ++lost; }}), "");
    ASSERT_TRUE(silent.waitForNewConnection(30'000));
    // A connection without an answer is not yet a failure, so no job may be given up here.
    EXPECT_EQ(lost, 0);

    // Dropping the connection and then the port makes this attempt fail and leaves no place for
    // another.
    silent.nextPendingConnection()->close();
    silent.close();
    ASSERT_EVENTUALLY(!IsPaperUnderWay());
    // Each job reports its loss through its own callback, while the user gets a single message
    // that lists the three.
    EXPECT_EQ(lost, 3);
    ASSERT_EQ(told.size(), 1);
    EXPECT_TRUE(told.first().startsWith(
        "Não foi impresso:\r\r• Fatura nº 7\r• Fatura nº 8\r• Fatura nº 9\r\rA impressora \"Escritorio\" não "))
        << told.first().toStdString();
}
