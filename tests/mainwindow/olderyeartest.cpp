/*
 * Plays a year of business, takes the database back to an earlier structure, then starts the
 * program on it and checks that the conversion changes none of the figures. The fixture's
 * constructor plays the year and ages the data. The test writes the figures to a text, scripts the
 * dialogs in the order they must come, opens the session and writes the figures again. Both texts
 * must be equal, and the audits of books and signatures must find nothing.
 */
#include "frame/company/company.h"
#include "frame/links.h"
#include "frame/login/passwddlg.h"
#include "frame/start/connection.h"
#include "frame/start/session.h"
#include "frame/start/version.h"
#include "mainwindow/mainform.h"
#include "mainwindow/opening.h"
#include "platform/system/installation.h"
#include "tests/support/answers.h"
#include "tests/year/audit.h"
#include "tests/year/figures.h"
#include "tests/year/yearwork.h"

#include <gtest/gtest.h>

#include <QTest>

// A year of a business in the data of the version before this one, to which the program has been updated overnight.
class OlderYear : public testing::Test
{
protected:
    OlderYear()
    {
        qputenv("MERCALO_DATA", data.path().toUtf8());
        PlayYear(3, 60);
        for (const char *statement : {"UPDATE ZOR SET VERSAOBD = 206", "ALTER TABLE DOC_CAB_CLI_TMP DROP NUM_CONTRATO",
                                      "ALTER TABLE TIPOS_DOCUMENTO DROP ULTIMOS"})
            ExecSQL(statement);
    }
    ~OlderYear() override
    {
        // Clock, links and user belong to the process, not to the fixture, and would reach the
        // next test. The body of a destructor runs before the members go, so the database is
        // disconnected before its temporary folder is deleted.
        SetServerClock({});
        Links() = {};
        SetCurrentUser(0);
        TDatabase::Main().Disconnect();
        qunsetenv("MERCALO_DATA");
    }

    static std::string Figures()
    {
        // Set on every call, because the test puts the user back to 0 in between.
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
        LoadCompany(1);
        char *text = nullptr;
        size_t size = 0;
        std::FILE *file = open_memstream(&text, &size);
        WriteFigures(file);
        std::fclose(file);
        // With open_memstream, text and size hold good only after a flush or fclose, and the
        // buffer is the caller's to free.
        std::string figures(text, size);
        std::free(text);
        return figures;
    }
    static void ExpectLogin(Answers &answers)
    {
        answers.Expect("Utilizador", [](QWidget *window) {
            auto *login = static_cast<TPasswordDlg *>(window);
            login->edUtilizador->setText("zor");
            login->edPalavraPasse->setText(TYearShop::Password);
            QTest::mouseClick(login->btEntrar, Qt::LeftButton);
        });
    }

    QTemporaryDir data;
};

TEST_F(OlderYear, OpensWithItsFiguresAndGoesOn)
{
    const std::string before = Figures();
    // Two empty texts would be equal too, so the comparison at the end needs a text of some
    // length.
    EXPECT_GT(before.size(), 10'000u);
    SetCurrentUser(0);
    // This workstation is new: the keys, without which no seal is renewed, come with a supervisor's login.
    ASSERT_TRUE(QDir(KeyFolder()).removeRecursively());

    TMainForm form;
    Answers answers;
    ExpectLogin(answers);
    answers.Expect("Converter agora?", "Sim");
    ExpectLogin(answers);
    answers.Expect("Por favor efetue a configuração de cópias de segurança.");
    answers.Expect("Criar cópia de segurança", "Fechar");
    ASSERT_TRUE(ConnectDatabase() && OpenSession(form));
    EXPECT_EQ(ReadValue("SELECT VERSAOBD FROM ZOR"), ProgramVersion);
    EXPECT_TRUE(Figures() == before);
    EXPECT_EQ((AuditBooks() + AuditSignatures()).join('\n').toStdString(), "");
}
