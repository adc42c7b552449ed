/*
 * Takes the program from a data folder to its window, and tries the checks on the way one by one.
 * The Opening tests begin with an empty folder and go through first start, logging off, a second
 * workstation on a shared server, and conversion without keys. Their helpers queue answers for the
 * dialogs, and some handlers queue further answers for what their own clicks bring up. The
 * OpeningChecks tests skip the start: they spoil a test database with SQL and call CheckData or
 * CompleteCompany directly.
 */
#include "backup/grlbackrestib.h"
#include "certification/keys.h"
#include "certification/seal.h"
#include "frame/company/company.h"
#include "frame/data/sql.h"
#include "frame/forms/virtualkeyboard.h"
#include "frame/login/grlloginsetdlg.h"
#include "frame/login/passwddlg.h"
#include "frame/start/connection.h"
#include "frame/start/session.h"
#include "frame/start/version.h"
#include "mainwindow/docbar.h"
#include "mainwindow/mainform.h"
#include "mainwindow/opening.h"
#include "masterdata/company/configuracaoempresadlg.h"
#include "platform/system/settings.h"
#include "screens/list/grledicao.h"
#include "tests/support/answers.h"
#include "tests/support/firebirdserver.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QComboBox>
#include <QLineEdit>
#include <QTest>

// The program on a data folder of its own, from the start to the window.
class Opening : public testing::Test
{
protected:
    Opening() { qputenv("MERCALO_DATA", data.path().toUtf8()); }
    ~Opening() override
    {
        // Later tests have other databases, which know nothing of it.
        CloseUserSession();
        SetCurrentUser(0);
        TDatabase::Main().Disconnect();
        qunsetenv("MERCALO_DATA");
    }

    void ExpectCompanyForm()
    {
        answers.Expect("Bem-vindo", [](QWidget *window) {
            auto *form = static_cast<TConfiguracaoEmpresaDlg *>(window);
            QTest::keyClicks(form->FNome, "Loja Nova");
            QTest::keyClicks(form->FContribuinte, "500000000");
            form->EspFiscal->setCurrentIndex(0);
            QTest::mouseClick(form->btGuardar, Qt::LeftButton);
        });
    }
    // Covers the whole chain that follows the choice of a password: the question about a missing
    // security question, then the backup settings. Those answers are queued inside the handler,
    // ahead of the click on btOk that sets them off.
    void ExpectNewPassword()
    {
        answers.Expect("Password", [this](QWidget *window) {
            auto *dialog = static_cast<TGrlLoginSetDlg *>(window);
            QTest::keyClicks(dialog->edPassW, "segredo1");
            QTest::keyClicks(dialog->edPassConf, "segredo1");
            answers.Expect("Confirma não indicar uma pergunta", "Sim");
            ExpectBackupSettings();
            QTest::mouseClick(dialog->btOk, Qt::LeftButton);
        });
    }
    void ExpectBackupSettings()
    {
        answers.Expect("Por favor efetue a configuração de cópias de segurança.");
        answers.Expect("Criar cópia de segurança", [this](QWidget *window) {
            auto *backup = static_cast<TGrlBackRestIB *>(window);
            // The backups go into the folder that also holds the data, which is why the warning
            // about the same disk is expected next.
            backup->SetPath(data.path());
            answers.Expect("no mesmo disco", "Sim");
            answers.Expect("Configuração guardada.");
            QTest::mouseClick(backup->btGuardar, Qt::LeftButton);
            QTest::mouseClick(backup->btFechar, Qt::LeftButton);
        });
    }

    QTemporaryDir data;
    Answers answers;
};

TEST_F(Opening, FirstStartAsksForTheCompanyAndAPassword)
{
    TMainForm form;
    ExpectCompanyForm();
    ExpectNewPassword();
    ASSERT_TRUE(form.StartSession());
    EXPECT_TRUE(form.isVisible());
    EXPECT_EQ(Company().name, "Loja Nova");
    // UTILIZACAO is "S" while the user is logged in and must be back to "N" once the form has
    // closed, as checked further down.
    EXPECT_EQ(GetFldVal("USERS", "CODIGO_UTILIZADOR = 1", "UTILIZACAO").toString(), "S");

    form.findChild<TDocBar *>()->Select(&DocKinds()[0]);
    EXPECT_TRUE(SetWorkstationSetting("VirtualKeyBoard", "1"));
    answers.Expect("Utilizador", [](QWidget *window) {
        auto *login = static_cast<TPasswordDlg *>(window);
        // The keyboard may appear only after the login window does. qWaitFor keeps events running
        // until it is found or the wait times out.
        EXPECT_TRUE(QTest::qWaitFor([login] { return login->findChild<TGrlTeclaDlg *>(); }))
            << "a touch screen has no other keyboard";
        login->edUtilizador->setText("zor");
        login->edPalavraPasse->setText("segredo1");
        QTest::mouseClick(login->btEntrar, Qt::LeftButton);
    });
    // The login of the next user comes up within LogOff, so its answer had to be queued before
    // this call.
    form.LogOff();
    EXPECT_TRUE(form.isVisible()) << "the next user's session";
    EXPECT_TRUE(ToggleVirtualKeyboardSetting());

    form.close();
    EXPECT_EQ(GetFldVal("USERS", "CODIGO_UTILIZADOR = 1", "UTILIZACAO").toString(), "N");

    answers.Expect("Utilizador", [](QWidget *window) {
        auto *login = static_cast<TPasswordDlg *>(window);
        login->edUtilizador->setText("zor");
        login->edPalavraPasse->setText("segredo1");
        QTest::mouseClick(login->btEntrar, Qt::LeftButton);
        // The connection is cut after the click but still inside the handler, so the login has
        // been entered when the start finds the database gone.
        TDatabase::Main().Disconnect();
    });
    answers.Expect("Sem ligação à base de dados.");
    EXPECT_FALSE(form.StartSession());
}

TEST_F(Opening, ASecondTillNeedsOnlyTheConnectionAndASupervisor)
{
    // Declared first and so destroyed last: both workstations use the database this server holds.
    const TFirebirdServer server;
    {
        const TTestDatabase business;
        // The test database is closed before its file is copied to the server, and the block then
        // ends its life, so that only the copy is used from here on.
        TDatabase::Main().Disconnect();
        ASSERT_TRUE(QFile::copy(business.Path(), server.FilePath("dados.fdb")));
    }
    // Makes a folder into a workstation. The variable comes first, because the settings written
    // after it have to land in that folder and not in the one used before.
    const auto install = [&server](const QTemporaryDir &folder) {
        qputenv("MERCALO_DATA", folder.path().toUtf8());
        return SetWorkstationSetting("DBPATH", server.Login().database)
               && SetWorkstationSetting("DBDefaultPass", server.Login().password);
    };
    TMainForm form;
    ASSERT_TRUE(install(data));
    ExpectNewPassword();
    ASSERT_TRUE(ConnectDatabase() && OpenSession(form));
    const int doc = InsertRow(
        "DOC_CAB_CLI", {{"ID_EMPRESA", 1}, {"CODIGO_TIPO", 1}, {"NUMERO", 1}, {"DATA_EMISSAO", QDate(2026, 3, 2)}},
        "CODIGO_DOCUMENTO");
    InsertRow("DOC_DUMP_CLI", {{"CODIGO_DOCUMENTO", doc}, {"DESCRICAO", "Martelo"}});
    // Sealed while the first folder is in use, so the second workstation can find the seal intact
    // only with matching keys.
    SealDoc(doc);

    // A new folder with no keys in it. The supervisor's login has to bring them, which the check
    // for assinatura.pem confirms.
    const QTemporaryDir second;
    ASSERT_TRUE(install(second));
    answers.Expect("Utilizador", [](QWidget *window) {
        auto *login = static_cast<TPasswordDlg *>(window);
        login->edUtilizador->setText("zor");
        login->edPalavraPasse->setText("segredo1");
        QTest::mouseClick(login->btEntrar, Qt::LeftButton);
    });
    ASSERT_TRUE(ConnectDatabase() && OpenSession(form));
    EXPECT_TRUE(QFile::exists(second.filePath("chaves/assinatura.pem")));
    EXPECT_EQ(CheckDocSeal(doc), SealState::Intact);
    // The folder and the server are locals and go before the fixture's destructor runs, so the
    // connection is closed here and not left to it.
    TDatabase::Main().Disconnect();
}

TEST_F(Opening, OlderDataAreConvertedEvenIfTheirKeysAreLost)
{
    ASSERT_TRUE(ConnectDatabase());
    // Keys are made first so that there is something to lose. An empty result means there was no
    // complaint.
    ASSERT_EQ(EnsureInstallationKeys(), "");
    ASSERT_TRUE(QDir(data.filePath("chaves")).removeRecursively());
    ExecSQL("UPDATE ZOR SET VERSAOBD = 206");
    ExecSQL("ALTER TABLE TIPOS_DOCUMENTO DROP ULTIMOS");
    TMainForm form;
    // The question about the keys is expected twice, before the conversion and again after it, and
    // the company form and password follow only then.
    answers.Expect("As chaves perderam-se?", "Sim");
    answers.Expect("Converter agora?", "Sim");
    answers.Expect("As chaves perderam-se?", "Sim");
    ExpectCompanyForm();
    ExpectNewPassword();
    ASSERT_TRUE(OpenSession(form));
    EXPECT_EQ(ReadValue("SELECT VERSAOBD FROM ZOR"), ProgramVersion);
}

// Each check on data that fail it: what the user reads, and whether the program goes on.
class OpeningChecks : public testing::Test
{
protected:
    OpeningChecks()
    {
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
        ExecSQL("UPDATE USERS SET PASSWD = 'x'");
    }
    // Members are built before the constructor's body runs, so the statements there already have a
    // database.
    TTestDatabase database;
    Answers answers;
};

TEST_F(OpeningChecks, BrokenDataEndTheStart)
{
    TMainForm form;
    // The untouched data must pass, or the failures below would prove nothing about the rows
    // added.
    EXPECT_TRUE(CheckData(form));
    // Firebird reads 'YESTERDAY' as the day before the current one, so the row keeps its distance
    // from today whenever the test runs.
    ExecSQL(
        "INSERT INTO DOC_CAB_CLI (ID_EMPRESA, CODIGO_TIPO, NUMERO, DATA_EMISSAO, DCC_APP_VER) VALUES (1, 1, 1, 'YESTERDAY', 200)");
    answers.Expect("Continuar?", "Sim");
    EXPECT_TRUE(CheckData(form)) << "a day is no reason to stop";
    // One day back less nine more makes ten. The question whether to go on has by then turned into
    // a refusal; the test does not fix the day on which that happens.
    ExecSQL("UPDATE DOC_CAB_CLI SET DATA_EMISSAO = DATA_EMISSAO - 9");
    answers.Expect("Impossível continuar.");
    EXPECT_FALSE(CheckData(form));
    // The number 500 is given by hand, so the generator has not moved on with it. The old client
    // document is still there, but the answers queued are those for the generator, whose check
    // therefore has to speak first.
    ExecSQL("INSERT INTO DOC_CAB_FORN (CODIGO_DOCUMENTO, ID_EMPRESA, CODIGO_TIPO, NUMERO) VALUES (500, 1, 1, 1)");
    answers.Expect("Gerador de documentos de fornecedor inválido.");
    answers.Expect("Criar cópia de segurança", "Fechar");
    EXPECT_FALSE(CheckData(form));
}

TEST_F(OpeningChecks, CompanyGetsWhatItLacks)
{
    EXPECT_TRUE(CompleteCompany());

    // MIN picks a single row, so one payment method without a type is enough to raise the
    // question.
    ExecSQL("UPDATE MODOPAG SET CODIGO = '' WHERE CODIGO_MODO_PAG = (SELECT MIN(CODIGO_MODO_PAG) FROM MODOPAG)");
    answers.Expect("Detetados modos de pagamento sem tipo", "Não");
    EXPECT_FALSE(CompleteCompany());
    answers.Expect("Detetados modos de pagamento sem tipo", "Sim");
    // "Sim" opens the list of payment methods. The handler mends the row behind it with SQL and
    // closes it, and CompleteCompany must then see the mended data to return true.
    answers.Expect("Modos de Pagamento", [](QWidget *list) {
        ExecSQL("UPDATE MODOPAG SET CODIGO = 'NU' WHERE CODIGO = ''");
        list->close();
    });
    EXPECT_TRUE(CompleteCompany());

    // The same pattern for exempt rates: "Não" ends with false, while "Sim" leads to the list,
    // where X1 becomes M07.
    ExecSQL("UPDATE IVAS SET IVA_TXT_IVAISE_COD = 'X1' WHERE IVA_CODE = 'ISE'");
    answers.Expect("Foram encontradas taxas de IVA isentas inválidas.", "Não");
    EXPECT_FALSE(CompleteCompany());
    answers.Expect("Foram encontradas taxas de IVA isentas inválidas.", "Sim");
    answers.Expect("Taxas de I.V.A.", [](QWidget *list) {
        EXPECT_EQ(static_cast<TGrlEdicao *>(list)->EditTable, "IVAS");
        ExecSQL("UPDATE IVAS SET IVA_TXT_IVAISE_COD = 'M07' WHERE IVA_CODE = 'ISE'");
        list->close();
    });
    EXPECT_TRUE(CompleteCompany());
}
