/*
 * Tests what surrounds the start of the program: the warning about a missing printer, the splash
 * window, the about box and the clearing of temporary folders. The fixture supplies a data folder
 * and the name and version that the about box shows. A separate test with its own database covers
 * the check for documents that have lost their lines.
 */
#include "frame/company/documentchecks.h"
#include "frame/data/sql.h"
#include "frame/forms/progress.h"
#include "frame/start/grlsplashdlg.h"
#include "frame/start/startup.h"
#include "frame/start/version.h"
#include "platform/system/installation.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QTest>

class Startup : public testing::Test
{
protected:
    Startup()
    {
        qputenv("MERCALO_DATA", data.path().toUtf8());
        QApplication::setApplicationDisplayName("Mercalo");
        QApplication::setApplicationVersion("4.3.2.1");
    }
    ~Startup() override { qunsetenv("MERCALO_DATA"); }

    QTemporaryDir data;
    Answers answers;
};

TEST_F(Startup, TellsOnceThatThereIsNoPrinter)
{
    // Points the printing system to a server that does not answer, so no printer is found. One
    // answer is prepared for two calls: the second must stay silent.
    qputenv("CUPS_SERVER", "127.0.0.1:1");
    answers.Expect("impressora instalada");
    WarnWithoutPrinter();
    WarnWithoutPrinter();
    qunsetenv("CUPS_SERVER");
}

TEST_F(Startup, SplashMakesRoomForTheFirstWindow)
{
    ShowSplash();
    // The pointer becomes null if the splash is deleted, so the last line accepts a hidden splash
    // as well as a deleted one.
    const QPointer<QWidget> splash = QApplication::topLevelWidgets().value(0);
    ASSERT_TRUE(splash && splash->isVisible());
    SavePicture(splash, "splash", 2);
    QWidget window;
    window.show();
    EXPECT_FALSE(splash && splash->isVisible());
}

// Some desktops give it the focus.
TEST_F(Startup, WhatTheSplashOwnsOutlivesIt)
{
    ShowSplash();
    ASSERT_TRUE(QApplication::activeWindow());
    // Opened while the splash is the active window and may become its owner. The progress window
    // must still be there after the wait, in which the splash can go.
    TProgress progress("A verificar os dados...");
    QTest::qWait(1);
    progress.Step(50);
    EXPECT_EQ(QApplication::activeWindow()->windowTitle(), "Processo");
}

TEST_F(Startup, AboutBoxNamesProgramVersionAndMaker)
{
    // The about box takes the contact details from this file, so it is written and closed before
    // the box is made.
    QFile contacts(data.filePath("Contactos.dat"));
    ASSERT_TRUE(contacts.open(QFile::WriteOnly));
    contacts.write("[Contactos]\nTelef=239 000 000\nWeb=www.orvik.example\nMorada=Rua Direita, 3\n");
    contacts.close();
    const TTestDatabase database;
    TGrlSplashDlg about("Licenciado a Ferragens do Mondego, Lda.");
    about.show();
    SavePicture(&about, "about", 2);
    const QString text = Answers::TextOf(&about);
    const QString version = "Versão 4.3.2.1 - " + QString::number(ProgramVersion);
    for (const QString &part : QStringList{"Mercalo", version, "239 000 000", "www.orvik.example", "Licenciado a"})
        EXPECT_TRUE(text.contains(part)) << part.toStdString() << " is not in " << text.toStdString();
}

TEST(SessionTempDir, IsOneFolderOfThisRun)
{
    EXPECT_TRUE(QDir(GetSessionTempDir()).exists());
    EXPECT_EQ(GetSessionTempDir(), GetSessionTempDir());
}

TEST(DocumentChecks, LostLinesAreNoticed)
{
    // Checked by the compiler: the limit itself, ten thousand million, is already too much, and
    // one cent less is allowed.
    static_assert(IsBelowAmountLimit(9999999999.99L) && !IsBelowAmountLimit(1e10L));
    const TTestDatabase database;
    const auto add = [](int code, const char *date, int version) {
        ExecSQL(
            "INSERT INTO DOC_CAB_CLI (CODIGO_DOCUMENTO, DATA_EMISSAO, DCC_APP_VER, ID_EMPRESA, CODIGO_TIPO)"
            " VALUES (:CODE, :DATE, :VERSION, 1, 1)",
            {{"CODE", code}, {"DATE", date}, {"VERSION", version}});
    };
    // None of the three documents has lines, but only 901 counts as having lost them. 902 is dated
    // too early and 903 was written by an older program version, 143; asking for 901 under 92
    // instead of 1 finds nothing either.
    add(901, "2024-01-02", ProgramVersion);
    add(902, "2018-12-31", ProgramVersion);
    add(903, "2024-01-02", 143);
    EXPECT_TRUE(DocHasNoLines(1, 901));
    EXPECT_FALSE(DocHasNoLines(92, 901));
    EXPECT_FALSE(DocHasNoLines(1, 902));
    EXPECT_FALSE(DocHasNoLines(1, 903));
    EXPECT_FALSE(DocHasNoLines(1, 999)) << "there is no such document";
}

TEST_F(Startup, ClearsTheTemporaryFolderOfAKilledRunOnly)
{
    const QString own = GetSessionTempDir() + "/copia";
    // The six random characters follow the name of this run's folder without a slash, so the new
    // folder lies beside it and looks like that of another run, whose process no longer exists.
    const QTemporaryDir killed(GetSessionTempDir() + "XXXXXX");
    for (const QString &folder : {own, killed.filePath("copia")})
        ASSERT_TRUE(QDir().mkdir(folder));
    AppStartup(true);
    EXPECT_FALSE(QFile::exists(killed.path()));
    EXPECT_TRUE(QFile::exists(own));
}
