/*
 * Drives the preview window of a 200-row list as a user would, and checks what it shows, exports,
 * mails, prints and copies. The fixture builds the list and hands it to the window; InPreview
 * registers a test's work as the answer to the preview, opens it and gives back the path of the
 * exported file. Dialogs open inside the click that causes them, so their answers have to be
 * registered first, nested ones included. The locale and PATH belong to the whole process, so they
 * are put back after use.
 */
#include "frame/data/appprops.h"
#include "platform/database/memorydataset.h"
#include "platform/files/wholefile.h"
#include "printing/preview/grlimpres.h"
#include "printing/preview/previewpages.h"
#include "printing/preview/printersetupdlg.h"
#include "tests/support/answers.h"
#include "tests/support/cupsserver.h"
#include "tests/support/mailprogram.h"
#include "tests/support/picture.h"
#include "tests/support/testdatabase.h"
#include "tests/support/typing.h"

#include <gtest/gtest.h>

#include <QClipboard>
#include <QMenu>
#include <QProcess>
#include <QTest>

// Members are destroyed from the last to the first, so the window goes before the rows that its
// report points at.
class PreviewTest : public testing::Test
{
protected:
    PreviewTest()
    {
        QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
        rows.Open();
        // Odd rows are from Évora and even ones from Faro, a hundred each, and VALOR is 12.5 times
        // the row number. The tests count on these figures and on the page breaks they lead to, so
        // another number of rows changes the expected totals.
        for (int i = 1; i <= 200; ++i)
            rows.AppendRow({"Cliente " + QString::number(i), i % 2 ? "Évora" : "Faro", i * 12.5});
        rows.First();
        window.InitRep();
        window.QuickRepEdicao->dataSet = &rows;
        window.qrTitulo->text = "Clientes";
        window.qr2Titulo->text = "Por número";
        double x = 8;
        for (const char *field : {"NOME", "LOCALIDADE", "VALOR"}) {
            auto *caption = window.bCabCol->Add<TReportText>();
            auto *value = window.bDetalhe->Add<TReportField>();
            caption->text = value->field = field;
            caption->left = value->left = x;
            caption->width = value->width = 200;
            // field is a plain char pointer; the QString makes this compare characters and not
            // addresses.
            caption->alignment = value->alignment = field == QString("VALOR") ? Qt::AlignRight : Qt::AlignLeft;
            x += 210;
        }
    }
    ~PreviewTest() override { QLocale::setDefault(QLocale::C); }

    // Works in the preview while it is open, then closes it. Answers the exported file.
    QString InPreview(const std::function<void()> &work, const TExportOptions &exports = {})
    {
        // work may be captured by reference because SetQuickRep returns only after the preview has
        // closed. An ASSERT that fails inside work leaves just work, so the Escape is still sent
        // and the window does not stay open.
        answers.Expect("Pré-visualização", [&](QWidget *shown) {
            EXPECT_EQ(shown, &window);
            work();
            QTest::keyClick(&window, Qt::Key_Escape);
        });
        return window.SetQuickRep(*window.QuickRepEdicao, exports);
    }

    TTestDatabase database;
    Answers answers;
    TMemoryDataSet rows{{{.name = "NOME", .size = 60},
                         {.name = "LOCALIDADE", .size = 60},
                         {.name = "VALOR", .type = TFieldType::Float, .displayFormat = "#,##0.00"}}};
    TGrlImpres window;
};

TEST_F(PreviewTest, WalksThroughThePages)
{
    InPreview([&] {
        ASSERT_EQ(window.lbTotal->text(), "de 4");
        SavePicture(&window, "preview");
        QTest::keyClick(&window, Qt::Key_PageDown, Qt::ControlModifier);
        EXPECT_EQ(window.sePag->value(), 2);
        QTest::mouseClick(window.tbUltima, Qt::LeftButton);
        EXPECT_EQ(window.sePag->value(), 4);
        // The other direction: here the number is set, and the pages have to follow.
        window.sePag->setValue(3);
        EXPECT_EQ(window.Paginas->CurrentPage(), 3);
        window.Paginas->setFocus();
        QTest::keyClick(window.Paginas, Qt::Key_Home);
        EXPECT_EQ(window.sePag->value(), 1);
    });
}

TEST_F(PreviewTest, SearchGoesFromMatchToMatch)
{
    InPreview([&] {
        QTest::keyClick(&window, Qt::Key_F, Qt::ControlModifier);
        // Without the accent and the capital it still has to find "Évora", which is in the 100 odd
        // rows.
        QTest::keyClicks(window.eProcurar, "evora");
        EXPECT_EQ(window.lbProcurar->text(), "1 de 100");
        window.eProcurar->setText("cliente 199");
        EXPECT_EQ(window.lbProcurar->text(), "1 de 1");
        EXPECT_EQ(window.sePag->value(), 4);
        // This matches inside a word, and each number from 1 to 200 that starts with 1: the 1
        // itself, 10 to 19 and 100 to 199, so 1 + 10 + 100 = 111.
        window.eProcurar->setText("liente 1");
        QTest::keyClick(&window, Qt::Key_F3);
        QTest::keyClick(&window, Qt::Key_F3);
        QTest::keyClick(&window, Qt::Key_F3, Qt::ShiftModifier);
        EXPECT_EQ(window.lbProcurar->text().section(' ', 1), "de 111");
        SavePicture(&window, "preview-search");
        window.eProcurar->setText("xyz");
        EXPECT_EQ(window.lbProcurar->text(), "Não encontrado");
    });
}

TEST_F(PreviewTest, ZoomKeepsThePlace)
{
    InPreview([&] {
        window.Paginas->GoToPage(3);
        window.Paginas->SetZoom(2);
        EXPECT_EQ(window.sePag->value(), 3);
        EXPECT_EQ(window.lstZoom->currentText(), "200 %");
        window.Paginas->SetFit(TPreviewPages::Fit::Page);
        EXPECT_EQ(window.sePag->value(), 3);
        window.tbMiniaturas->click();
        QTest::qWait(50);
        SavePicture(&window, "preview-pages");
    });
}

TEST_F(PreviewTest, NoKeyExportsWhatTheUserMayNotExport)
{
    // Qt matches shortcuts against the active window, so the test waits for that before it sends
    // the keys. No answer is registered for "Exportar", as Ctrl+S must not open it.
    answers.Expect("Pré-visualização", [this](QWidget *) {
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        QTest::keyClick(&window, Qt::Key_S, Qt::ControlModifier);
        QTest::keyClick(&window, Qt::Key_Escape);
    });
    window.SetQuickRep(*window.QuickRepEdicao, {.allowed = false});
}

TEST_F(PreviewTest, ExportsWhatIsShown)
{
    QTemporaryDir folder;
    const QString file = folder.filePath("saida.pdf");
    const auto save = [&] {
        answers.Expect("Exportar", [&](QWidget *shown) {
            SavePicture(shown, "export");
            auto *dialog = qobject_cast<TGrlExport *>(shown);
            EXPECT_EQ(QFileInfo(dialog->eFicheiro->text()).fileName(), "Clientes do ano.pdf");
            // There is no folder "nada", so the first click ends in a message and the dialog stays
            // open for the second try.
            dialog->eFicheiro->setText(folder.filePath("nada/saida.pdf"));
            answers.Expect("não existe");
            dialog->btExportar->click();
            dialog->eFicheiro->setText(file);
            dialog->btExportar->click();
        });
        window.tbExport->click();
    };
    EXPECT_EQ(InPreview(save, {.title = "Clientes do ano"}), file);
    QProcess reader;
    reader.start("pdfinfo", {file});
    reader.waitForFinished();
    EXPECT_TRUE(reader.readAllStandardOutput().contains("Clientes do ano"));
}

TEST_F(PreviewTest, ANameIsEnoughToExport)
{
    const QTemporaryDir folder;
    ASSERT_TRUE(SetAppProp("Export2PdfPath", {.prop1 = folder.path()}));
    const QString file = InPreview([&] {
        answers.Expect("Exportar", [&](QWidget *shown) {
            auto *dialog = qobject_cast<TGrlExport *>(shown);
            dialog->eFicheiro->clear();
            answers.Expect("Indique o nome do ficheiro.");
            dialog->btExportar->click();
            dialog->lstFormato->setCurrentIndex(int(TExportFormat::Text));
            // The ".05" must not pass for an extension: the name keeps it and gets ".txt" from the
            // chosen format.
            dialog->eFicheiro->setText("vendas 2024.05");
            dialog->btExportar->click();
        });
        window.tbExport->click();
    });
    EXPECT_EQ(file, folder.filePath("vendas 2024.05.txt"));
    EXPECT_TRUE(QFile::exists(file));
}

TEST_F(PreviewTest, PagesCanBeSavedWithoutTheServer)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("saida.pdf");
    const QString exported = InPreview([&] {
        // The connection is cut with the preview already open, so the export has to manage with
        // the pages laid out before.
        TDatabase::Main().Disconnect();
        answers.Expect("Exportar", [&](QWidget *shown) {
            auto *dialog = qobject_cast<TGrlExport *>(shown);
            dialog->eFicheiro->setText(file);
            dialog->btExportar->click();
        });
        window.tbExport->click();
    });
    EXPECT_EQ(exported, file);
    EXPECT_TRUE(QFile::exists(file));
}

TEST_F(PreviewTest, TitlesNeverOverlap)
{
    // The title becomes 135 characters long (5 × 27), and what stands below has to make room for
    // all of it.
    window.qrTitulo->text = QString("Documentos por regularizar ").repeated(5);
    InPreview([&] {
        std::vector<TReportLine> lines = window.Paginas->Pages()->Lines(0);
        const auto find = [&](const QString &text) {
            // Searching from the back gives the last line with the text: for a title broken over
            // several lines, the one that the next title must clear.
            return std::find_if(lines.rbegin(), lines.rend(),
                                [&](const auto &line) { return line.text.contains(text); });
        };
        const auto title = find("regularizar");
        const auto second = find("Por número");
        const auto caption = find("LOCALIDADE");
        // The iterators are dereferenced below, so a text that was not found has to stop the test
        // here.
        ASSERT_TRUE(title != lines.rend() && second != lines.rend() && caption != lines.rend());
        EXPECT_GE(second->extent.top(), title->extent.bottom() - 0.1);
        EXPECT_GE(caption->extent.top(), second->extent.bottom() - 0.1);
    });
}

TEST_F(PreviewTest, PrintsThePagesAskedFor)
{
    const CupsServer server;
    EXPECT_EQ(window.CurPrinterName(), QString("Imprimir em ") + CupsServer::Printer);
    InPreview([&] {
        window.Paginas->GoToPage(2);
        answers.Expect("Imprimir", [&](QWidget *shown) {
            SavePicture(shown, "print");
            auto *dialog = qobject_cast<TPrinterSetupDlg *>(shown);
            dialog->spCopias->setValue(3);
            dialog->rbAtual->setChecked(true);
            dialog->btOk->click();
        });
        window.tbImprim->menu()->actions().first()->trigger();
        EXPECT_TRUE(window.lbEstado->text().contains(CupsServer::Printer));
    });
    EXPECT_TRUE(window.Printed());
    EXPECT_EQ(window.QuickRepEdicao->printer.copies, 1) << "the next list is printed once";
    EXPECT_EQ(server.Job().copies, 3);
    // The line break keeps "/Type /Pages", the node of the page tree, out of the count. One page
    // with three copies shows that the copies are a setting of the job and are not repeated in the
    // document.
    EXPECT_EQ(server.Job().document.count("/Type /Page\n"), 1);
}

TEST_F(PreviewTest, AsksForAPrinterOnceWhereTheSystemHasNoDefault)
{
    const CupsServer server;
    ASSERT_TRUE(server.AddPrinter("Balcao", true));
    InPreview([&] {
        answers.Expect("Configurar impressora", [](QWidget *shown) {
            SavePicture(shown, "whichprinter");
            auto *dialog = qobject_cast<TPrinterSetupDlg *>(shown);
            EXPECT_EQ(dialog->lstImpressora->currentText(), "");
            dialog->lstImpressora->setCurrentText(CupsServer::Printer);
            dialog->btOk->click();
        });
        window.tbImprim->click();
        // No second dialog is expected: this click has to use the printer chosen at the first one,
        // and Job(2) below asks for the job it made.
        window.tbImprim->click();
    });
    EXPECT_TRUE(window.Printed());
    server.Job(2);
}

TEST_F(PreviewTest, EnterPrintsOnceUnlessAScannerPressesIt)
{
    const CupsServer server;
    InPreview([&] {
        // A scanner types a code and ends it with Enter. That Enter must not print; the code is
        // reported in lbEstado instead, here together with the next one.
        TypeInto(&window, "1001\n");
        EXPECT_FALSE(window.Printed());
        TypeInto(&window, "A12\n");
        ASSERT_EVENTUALLY(window.lbEstado->text() == "Não lançado: \"1001\", \"A12\"");
        // An Enter with no characters before it counts as the user's, and prints.
        TypeInto(&window, "\n\n");
        EXPECT_TRUE(window.Printed());
    });
    EXPECT_EQ(server.Job().copies, 1);
}

TEST_F(PreviewTest, PlusAndMinusZoomUnlessTheyBelongToAScan)
{
    const CupsServer server;
    InPreview([&] {
        const QString before = window.lstZoom->currentText();
        // A lone + could also be the start of a scan, so the zoom may change a little later, and
        // the test waits for it.
        TypeAtPace(&window, "+", 0, 60);
        ASSERT_EVENTUALLY(window.lstZoom->currentText() != before);
        const QString larger = window.lstZoom->currentText();
        EXPECT_GT(larger.section(' ', 0, 0).toInt(), 0) << larger.toStdString();
        TypeAtPace(&window, "++--", 90, 60);
        ASSERT_EVENTUALLY(window.lstZoom->currentText() == larger);

        // Signs inside a code, and below at its start, must leave the zoom alone.
        ScanInto(&window, "A-12+7");
        EXPECT_EQ(window.lstZoom->currentText(), larger);
        ScanInto(&window, "+351");
        ASSERT_EVENTUALLY(window.lbEstado->text() == "Não lançado: \"A-12+7\", \"+351\"");
        EXPECT_FALSE(window.Printed());
        // At this slow pace the minus and the Enter are separate keys, so the Enter prints and
        // does not end a scan.
        TypeAtPace(&window, "-\n", 200, 60);
        EXPECT_TRUE(window.Printed());
    });
}

TEST_F(PreviewTest, SendsThePdfToTheMailProgram)
{
    const MailProgram mail;
    const auto send = [this] { window.tbEmail->click(); };
    EXPECT_NE(InPreview(send, {.title = "Fatura n.º 1/2024, D'Avó", .mailTo = "ana@example.com"}), "");
    const QStringList arguments = mail.Asked();
    EXPECT_TRUE(arguments.contains("Fatura n.º 1/2024, D'Avó"));
    EXPECT_FALSE(arguments.contains("--body")) << "which xdg-email refuses without a text";
    EXPECT_TRUE(arguments.contains("ana@example.com"));
    const QString attached = arguments.value(arguments.indexOf("--attach") + 1);
    EXPECT_GT(QFileInfo(attached).size(), 1000) << attached.toStdString();
    // The title as an argument stays as it was, but in the file name the slash becomes a hyphen,
    // the comma goes and the straight apostrophe turns into a curly one.
    EXPECT_EQ(QFileInfo(attached).fileName(), "Fatura n.º 1-2024 D’Avó.pdf");

    const auto refused = [&](const char *reason) {
        // This lambda runs after refused has returned, so it keeps reason and send by copy.
        return [=, this] {
            answers.Expect(reason);
            send();
        };
    };
    InPreview(refused("na ficha do cliente ou do fornecedor, em \"Consentimentos\""),
              {.mailTo = "<sem consentimento>"});
    EXPECT_EQ(mail.Asked(), QStringList());

    const QByteArray path = qgetenv("PATH");
    // With this PATH xdg-email is not found, so nothing is sent and the answer has to be empty.
    qputenv("PATH", "/");
    EXPECT_EQ(InPreview(refused("Pode guardar o ficheiro")), "")
        << "an original that did not leave would count as printed";
    qputenv("PATH", path);
}

TEST_F(PreviewTest, WhileTheMailProgramOpensAnOriginalIsNotSentAgain)
{
    const QTemporaryDir folder;
    const QString orders = folder.filePath("pedidos");
    const QByteArray path = qgetenv("PATH");
    // The folder comes first, so the xdg-email written below is found before one of the system,
    // while sleep is still found in the rest.
    qputenv("PATH", folder.path().toUtf8() + ":" + path);
    const struct
    {
        const char *name;
        int exitCode;
    } cases[] = {{"the message opens", 0}, {"there is no mail program", 3}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        QFile program(folder.filePath("xdg-email"));
        ASSERT_TRUE(program.open(QIODevice::WriteOnly));
        // Each start adds a line break to orders, so the file counts the starts: "\n" is one,
        // "\n\n" would be two. The sleep keeps the program running while the second click arrives.
        program.write("#!/bin/sh\necho >> " + orders.toUtf8() + "\nsleep 1\nexit " + QByteArray::number(c.exitCode));
        program.close();
        program.setPermissions(QFile::ExeOwner | QFile::ReadOwner | QFile::WriteOwner);
        // Left over from the previous case, this file would let the timer click before the program
        // has started.
        QFile::remove(orders);

        const QString sent = InPreview([&] {
            QTimer impatience;
            // The timer can fire only while tbEmail->click() below runs an event loop. Once orders
            // exists the program has started, and the second click falls into the wait for it.
            QObject::connect(&impatience, &QTimer::timeout, [&] {
                if (!QFile::exists(orders))
                    return;
                impatience.stop();
                // The user looks at another window, and comes back to click again.
                Q_EMIT qGuiApp->applicationStateChanged(Qt::ApplicationInactive);
                // Sent to the window at the button's place, the click takes a real one's way
                // through Qt instead of calling the button directly.
                QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {},
                                  window.tbEmail->mapTo(&window, window.tbEmail->rect().center()));
            });
            impatience.start(50);
            if (c.exitCode != 0)
                answers.Expect("Não foi possível abrir o programa de e-mail.");
            window.tbEmail->click();
        });
        EXPECT_EQ(ReadWholeFile(orders), "\n");
        EXPECT_EQ(sent.isEmpty(), c.exitCode != 0);
    }
    qputenv("PATH", path);
}

TEST_F(PreviewTest, CopiesTextAsRowsAndColumns)
{
    InPreview([&] {
        QTest::keyClick(window.Paginas, Qt::Key_A, Qt::ControlModifier);
        SavePicture(&window, "preview-selection");
        QTest::keyClick(window.Paginas, Qt::Key_C, Qt::ControlModifier);
        // Row 2 in full: tabs between the columns, line breaks around the row, and 2 × 12.5 in the
        // column's format with the Portuguese comma.
        EXPECT_TRUE(QApplication::clipboard()->text().contains("\nCliente 2\tFaro\t25,00\n"));
    });
}

TEST_F(PreviewTest, OnlyASignedFileTakesThePlaceOfAnOlderOne)
{
    QTemporaryDir folder;
    const QString file = folder.filePath("saida.pdf");
    SaveWholeFile(file, "older");
    bool signs = false;
    // Signs by replacing the draft with its first four bytes, "%PDF", and a mark. error is filled
    // in even on success, so the returned value decides. signs is held by reference, which lets
    // the test change the outcome between two clicks.
    const auto sign = [&signs](const QString &draft, QString &error) {
        EXPECT_TRUE(draft.endsWith("/saida.pdf"));
        error = "Sem certificado.";
        if (signs)
            SaveWholeFile(draft, ReadWholeFile(draft).left(4) + " signed");
        return signs;
    };
    const auto save = [&] {
        answers.Expect("Exportar", [&](QWidget *shown) {
            auto *dialog = qobject_cast<TGrlExport *>(shown);
            dialog->eFicheiro->setText(file);
            dialog->chkAbrir->setChecked(false);
            answers.Expect("já existe", "Sim");
            answers.Expect("Sem certificado.");
            dialog->btExportar->click();
            // Replacing the file was already agreed to, but without a signature the older one has
            // to stay as it was and the dialog open.
            EXPECT_EQ(ReadWholeFile(file), "older");
            EXPECT_TRUE(dialog->isVisible());
            signs = true;
            answers.Expect("já existe", "Sim");
            dialog->btExportar->click();
        });
        window.tbExport->click();
    };
    EXPECT_EQ(InPreview(save, {.sign = {.offered = true, .preset = true, .onSign = sign}}), file);
    EXPECT_EQ(ReadWholeFile(file), "%PDF signed");
}

TEST_F(PreviewTest, ANewPaperLaysTheListOutAnew)
{
    InPreview([&] {
        answers.Expect("Configurar impressora", [&](QWidget *shown) {
            SavePicture(shown, "printersetup");
            auto *dialog = qobject_cast<TPrinterSetupDlg *>(shown);
            // The second entry turns the sheet, so fewer rows fit on a page and the list needs 6
            // pages instead of 4.
            dialog->lstOrientacao->setCurrentIndex(1);
            dialog->btOk->click();
        });
        window.tbConfig->click();
        EXPECT_GT(window.Paginas->Pages()->PageSize().width(), window.Paginas->Pages()->PageSize().height());
        EXPECT_EQ(window.lbTotal->text(), "de 6");

        answers.Expect("Configurar impressora", [&](QWidget *shown) {
            auto *dialog = qobject_cast<TPrinterSetupDlg *>(shown);
            // Margins of 100 at the top and at the bottom leave no room on the turned sheet. They
            // are refused after the dialog closes, and the 6 pages and the margin of 10 remain.
            dialog->spTopo->setValue(100);
            dialog->spFundo->setValue(100);
            dialog->btOk->click();
        });
        answers.Expect("não deixam espaço na folha");
        window.tbConfig->click();
        EXPECT_EQ(window.lbTotal->text(), "de 6");
        EXPECT_EQ(window.QuickRepEdicao->page.margins.top(), 10);
    });
}
