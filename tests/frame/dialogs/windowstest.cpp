/*
 * Opens the program's dialogs through the functions that the rest of the program calls, works them
 * with simulated keys and clicks, and checks what comes back. A call that shows a modal dialog
 * returns only once that dialog is closed, so its answer is registered with Answers beforehand; a
 * callback may register more answers for the questions that its own clicks raise. Where an outside
 * program is needed, a small shell script in a temporary folder takes its place by coming first in
 * PATH. Environment changes reach the whole process and are therefore put back.
 */
#include "frame/dialogs/acquireimage.h"
#include "frame/dialogs/filechooser.h"
#include "frame/dialogs/memoeditor.h"
#include "frame/dialogs/showaddress.h"
#include "frame/forms/progress.h"
#include "tests/support/answers.h"
#include "tests/support/cupsserver.h"
#include "tests/support/eventually.h"
#include "tests/support/picture.h"
#include "tests/support/silentshare.h"

#include <gtest/gtest.h>

#include <QFileDialog>
#include <QScopeGuard>
#include <QSettings>
#include <QTemporaryDir>
#include <QTest>

TEST(Progress, UserStopsTheOperation)
{
    Answers answers;
    answers.Expect("Documentos", [&](QWidget *window) {
        SavePicture(window, "progress");
        // The question comes up while the key is being handled, so its answer has to be registered
        // before the key is sent. "Não" must leave the window as it was.
        answers.Expect("Confirma cancelar operação?", "Não");
        QTest::keyClick(window, Qt::Key_Escape);
        EXPECT_TRUE(window->isVisible());
        answers.Expect("Confirma cancelar operação?", "Sim");
        QTest::mouseClick(window->findChild<QPushButton *>("btFech"), Qt::LeftButton);
        // Saying yes does not end the operation by itself. The window says that it is cancelling
        // and takes no second click, and the loop below stops when it next asks Cancelled().
        EXPECT_EQ(window->windowTitle(), "A Cancelar...");
        EXPECT_FALSE(window->findChild<QPushButton *>("btFech")->isEnabled());
    });
    int steps = 0;
    {
        TProgress progress("Documentos", "Linhas", TProgress::CanCancel);
        // The upper bound makes a cancel that never arrives fail the test instead of hanging it.
        // The position passed to Step runs from 1 to 99, then 0, and begins again.
        while (!progress.Cancelled() && steps < 1000000)
            progress.Step(++steps % 100);
    }
    EXPECT_LT(steps, 1000000);
}

TEST(Progress, AnOperationInsideAnotherGivesTheWindowBack)
{
    const Answers answers;
    // Looks the window up afresh at each use, as it is gone once the outer operation ends. The
    // cast gives both returns the same type, which the lambda's deduced return type requires.
    const auto window = [] {
        for (QWidget *widget : QApplication::topLevelWidgets()) {
            if (auto *progress = qobject_cast<TGrlEstProc *>(widget))
                return progress;
        }
        return static_cast<TGrlEstProc *>(nullptr);
    };
    {
        TProgress outer("Cópia", "Tabelas", TProgress::CanCancel);
        {
            // Made without a second caption and without CanCancel, so the second group and the
            // button have to disappear while it runs, though the outer operation has both.
            TProgress inner("Ficheiro");
            EXPECT_EQ(window()->lbOp1->text(), "Ficheiro");
            EXPECT_FALSE(window()->gOp2->isVisible());
            EXPECT_FALSE(window()->btFech->isVisible());
            // Nobody is asked about what cannot be stopped.
            QTest::keyClick(window(), Qt::Key_Escape);
        }
        // The inner operation has ended with its scope, and the caption, second group and button
        // of the outer one must be back.
        EXPECT_EQ(window()->lbOp1->text(), "Cópia");
        EXPECT_TRUE(window()->gOp2->isVisible());
        EXPECT_TRUE(window()->btFech->isVisible());
        window()->close();
        EXPECT_TRUE(window()->isVisible()) << "only the operation closes it";
    }
    EXPECT_EQ(window(), nullptr);
}

TEST(Memo, SavesOnlyWhatWasSaved)
{
    // The text given has 11 characters and typing goes in at its start. With maxLength 12 the X
    // fits and the Y is dropped; with 4 there is no room for the X and the text itself is cut to
    // "Obse". Closing asks only if something was changed.
    const struct
    {
        const char *name;
        TMemoOptions options;
        const char *typed;
        const char *button;
        bool saved;
        QString text;
        QString question = {};
    } cases[] = {
        {"saved", {}, "X", "btGuardar", true, "XObservações"},
        {"closed", {}, "X", "btFech", false, "Observações", "Sair sem guardar as alterações?"},
        {"closed as it was", {}, "", "btFech", false, "Observações"},
        {"without room for more", {.maxLength = 4}, "X", "btGuardar", true, "Obse"},
        {"with room for one", {.maxLength = 12}, "XY", "btGuardar", true, "XObservações"},
        {"only shown", {.editable = false}, "X", "btFech", false, "Observações"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        Answers answers;
        answers.Expect("Observações", [&](QWidget *window) {
            SavePicture(window, QString("memo-") + c.button);
            EXPECT_TRUE(QTest::qWaitForWindowActive(window));
            QTest::keyClicks(window->findChild<QTextEdit *>("eMemo"), c.typed);
            if (!c.question.isEmpty())
                answers.Expect(c.question, "Sim");
            QTest::mouseClick(window->findChild<QPushButton *>(c.button), Qt::LeftButton);
        });
        // Passed by reference: the editor puts the new text here on saving, and has to leave it
        // alone when closed without saving.
        QString text = "Observações";
        EXPECT_EQ(ShowMemoEditor("Observações", text, c.options), c.saved);
        EXPECT_EQ(text, c.text);
    }
}

TEST(Memo, PrintsTheText)
{
    const CupsServer server;
    TGrlEditMemo editor("Observações", "Entregar de manhã", {.editable = false});
    editor.show();
    QTest::mouseClick(editor.btImprim, Qt::LeftButton);
    const CupsServer::TJob job = server.Job();
    EXPECT_TRUE(job.document.startsWith("%PDF"));
    EXPECT_TRUE(job.title.endsWith(" - Observações [Ver]")) << job.title.toStdString();
}

TEST(FileOpener, TellsThatNoProgramOpensAFile)
{
    const QTemporaryDir folder;
    QFile opener(folder.filePath("xdg-open"));
    ASSERT_TRUE(opener.open(QFile::WriteOnly));
    // Exit code 3 for a PDF and 0 for anything else, so the folder counts as opened and only the
    // invoice brings up the message.
    opener.write("#!/bin/sh\ncase \"$1\" in *.pdf) exit 3;; esac\n");
    // Closing writes the script out, and Linux refuses to run a file that is still open for
    // writing.
    opener.close();
    opener.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", folder.path().toUtf8() + ':' + path);
    // A guard, because a failing ASSERT leaves the test early and later tests would inherit the
    // changed PATH.
    const auto restore = qScopeGuard([path] { qputenv("PATH", path); });

    Answers answers;
    const TFileOpener files;
    // The spaces matter: the script looks at its first argument only, and a path split at a space
    // would not end in .pdf there.
    const QString invoice = folder.filePath("fatura nº 1.pdf");
    ASSERT_TRUE(QFile(invoice).open(QFile::WriteOnly));
    ShowAddress(folder.path());
    ShowAddress(invoice);
    answers.Expect("Nenhum programa deste computador abriu:\r" + invoice);
    ASSERT_EVENTUALLY(!answers.Heard().isEmpty());
}

TEST(FileChooser, GivesTheExtensionOfTheFilter)
{
    // An extension is added only if the filter names exactly one. It counts as present in capitals
    // too, while the ".2026" of a name is not taken for it.
    const struct
    {
        const char *path;
        const char *filter;
        const char *result;
    } cases[] = {
        {"/tmp/relatorio", "PDF (*.pdf)", "/tmp/relatorio.pdf"},
        {"/tmp/relatorio.PDF", "PDF (*.pdf)", "/tmp/relatorio.PDF"},
        {"/tmp/vendas.2026", "PDF (*.pdf)", "/tmp/vendas.2026.pdf"},
        {"/tmp/foto", "Imagens (*.jpg *.png)", "/tmp/foto"},
        {"/tmp/nota", "Todos (*.*)", "/tmp/nota"},
        {"/tmp/nota", "", "/tmp/nota"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(WithExtension(c.path, c.filter).toStdString(), c.result);
}

TEST(FileChooser, AsksBeforeItReplacesAFile)
{
    QTemporaryDir folder;
    QFile existing(folder.filePath("vendas.pdf"));
    ASSERT_TRUE(existing.open(QIODevice::WriteOnly));
    // Makes the callback for one appearance of the dialog. It runs after this lambda has returned,
    // so it holds its own copy of the name pointer.
    const auto type = [&](const char *name) {
        return [&folder, name](QWidget *window) {
            auto *dialog = qobject_cast<QFileDialog *>(window);
            ASSERT_NE(dialog, nullptr);
            SavePicture(dialog, "filechooser");
            dialog->findChild<QLineEdit *>("fileNameEdit")->setText(folder.filePath(name));
            QTest::keyClick(dialog, Qt::Key_Return);
        };
    };
    Answers answers;
    // One call goes through the dialog three times: "vendas" becomes the existing vendas.pdf and
    // replacing it is declined, "*.txt" is not accepted as a name, and "vendas:2" loses its colon
    // and ends as vendas2.pdf.
    answers.Expect("Guardar", type("vendas"));
    answers.Expect("\"vendas.pdf\" já existe", "Não");
    answers.Expect("Guardar", type("*.txt"));
    answers.Expect("Guardar", type("vendas:2"));
    EXPECT_EQ(ChooseFileToSave({.filter = "PDF (*.pdf)"}), folder.filePath("vendas2.pdf"));
}

TEST(FileChooser, TakesAPathTypedThroughTheShownFolder)
{
    QTemporaryDir folder;
    QFile existing(folder.filePath("copia.fbk"));
    ASSERT_TRUE(existing.open(QIODevice::WriteOnly));
    Answers answers;
    answers.Expect("Abrir", [&](QWidget *window) {
        auto *name = window->findChild<QLineEdit *>("fileNameEdit");
        window->activateWindow();
        name->setFocus();
        EXPECT_TRUE(QTest::qWaitFor([name] { return name->hasFocus(); }, 60000));
        // Typed key by key rather than set at once, so that the dialog reacts to each part of the
        // path on the way.
        QTest::keyClicks(name, existing.fileName());
        static_cast<QDialog *>(window)->accept();
        // A dialog that refuses the name stays open. Closing it lets ChooseFileToOpen return, so
        // the test fails instead of waiting for ever.
        if (window->isVisible())
            window->close();
    });
    EXPECT_EQ(ChooseFileToOpen({.path = folder.path()}), existing.fileName());
}

TEST(FileChooser, OpensWhileAShareIsSilent)
{
    const QTemporaryDir share, local;
    Answers answers;
    // The next dialog would begin there.
    answers.Expect("Abrir", [](QWidget *window) { static_cast<QDialog *>(window)->accept(); });
    ChooseFolder({.title = "Abrir", .path = share.path()});
    QSettings("QtProject").setValue("FileDialog/shortcuts", QStringList{QUrl::fromLocalFile(share.path()).toString()});
    // Only now, as the steps above still have to reach the folder.
    const TSilentShare silent(share.path());
    for (const QString &path : {QString(), share.path(), share.filePath("copia.fbk"), local.path()}) {
        SCOPED_TRACE(path.toStdString());
        answers.Expect("Abrir", [](QWidget *window) { window->close(); });
        ChooseFileToOpen({.path = path});
        EXPECT_EQ(TSilentShare::TakeStandstills(), 0);
    }
}

TEST(AcquireImage, FromAScannerThatKnowsNoColour)
{
    QTemporaryDir folder;
    QImage page(30, 20, QImage::Format_RGB32);
    page.fill(Qt::red);
    ASSERT_TRUE(page.save(folder.filePath("page.png")));
    QFile scanner(folder.filePath("scanimage"));
    ASSERT_TRUE(scanner.open(QIODevice::WriteOnly));
    // Fails whenever an argument mentions Color, so a picture arrives only if another mode is
    // tried as well. Otherwise it copies page.png from its own folder to the path after
    // "--output-file=", which ${word#*=} cuts out.
    scanner.write(
        "#!/bin/sh\ncase \"$*\" in *Color*) exit 1;; esac\n"
        "for word; do case $word in --output-file=*) cp \"$(dirname \"$0\")/page.png\" \"${word#*=}\";; esac; done\n");
    scanner.close();
    scanner.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    const QByteArray path = qgetenv("PATH");
    // The old PATH stays behind the folder because the script itself needs cp and dirname.
    qputenv("PATH", folder.path().toLocal8Bit() + ":" + path);
    EXPECT_EQ(AcquireImage(PictureSource::Scanner, nullptr).size(), QSize(30, 20));

    scanner.remove();
    // The folder alone, now without the script, so that a scanimage installed on the computer is
    // not found either.
    qputenv("PATH", folder.path().toLocal8Bit());
    Answers answers;
    answers.Expect("O scanner não respondeu.");
    EXPECT_TRUE(AcquireImage(PictureSource::Scanner, nullptr).isNull());
    qputenv("PATH", path);
}
