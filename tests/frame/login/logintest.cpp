/*
 * Tests how users get in and what they may do: the login dialog, the quick login with tiles,
 * password change, recovery and expiry, and a supervisor's approval. The blocking call runs the
 * dialog while the handler given to Answers types into it; messages raised by those clicks are met
 * by the expectations registered after it, so these stand in the order in which the windows
 * appear. Results are read from the current user and company, which are state of the whole
 * process, and from the test database.
 */
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "frame/login/authorisation.h"
#include "frame/login/entrance.h"
#include "frame/login/grlloginsetdlg.h"
#include "frame/login/passwddlg.h"
#include "frame/login/password.h"
#include "frame/login/passwqdlg.h"
#include "frame/login/validadepasswordfrm.h"
#include "frame/start/session.h"
#include "frame/users/users.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"
#include "tests/support/testdatabase.h"
#include "tests/support/workstations.h"

#include <gtest/gtest.h>

#include <QTest>

// Gives each test a fresh database with three people who may enter: Ana, an ordinary user; Rui, a
// supervisor; and the built-in user 1, also a supervisor, whose password becomes "mestre".
class Login : public testing::Test
{
protected:
    void SetUp() override
    {
        // The tests wait for the login dialog by this name.
        QApplication::setApplicationDisplayName("Mercalo");
        QApplication::setApplicationVersion("4.3.2.1");
        ana = AddUser({.companyId = 1, .name = "Ana D'Orey", .login = "ana"}, "segredo");
        AddUser({.companyId = 1, .name = "Rui Sousa Pinto", .login = "rui", .supervisor = true}, "chave");
        ChangePassword(1, "mestre", {}, "");
    }
    // The session and the current user outlive the fixture, so they are reset here, while the
    // database member still exists; otherwise the next test would start with somebody logged in.
    void TearDown() override
    {
        CloseUserSession();
        SetCurrentUser(0);
    }

    TTestDatabase database;
    Answers answers;
    int ana = 0;
};

TEST_F(Login, EntersByKeyboardAlone)
{
    TPasswordDlg dialog;
    answers.Expect("Mercalo", [&](QWidget *) {
        SavePicture(&dialog, "login", 2);
        QTest::keyClicks(dialog.edUtilizador, "ana");
        // The first Enter only moves on to the password; the one pressed there submits.
        QTest::keyClick(dialog.edUtilizador, Qt::Key_Return);
        EXPECT_EQ(dialog.focusWidget(), dialog.edPalavraPasse);
        QTest::keyClicks(dialog.edPalavraPasse, "segredo");
        QTest::keyClick(dialog.edPalavraPasse, Qt::Key_Return);
    });
    EXPECT_TRUE(dialog.Exec());
    EXPECT_EQ(CurrentUserCode(), ana);
    EXPECT_EQ(CurrentCompanyId(), 1);
}

TEST_F(Login, ConnectsAgainAfterTheServerWasAway)
{
    TPasswordDlg dialog;
    answers.Expect("Mercalo", [&](QWidget *) {
        // The connection drops after the dialog has opened, so looking up the user has to restore
        // it without showing a message.
        TDatabase::Main().Disconnect();
        QTest::keyClicks(dialog.edUtilizador, "ana");
        QTest::keyClick(dialog.edUtilizador, Qt::Key_Return);
        QTest::keyClicks(dialog.edPalavraPasse, "segredo");
        QTest::keyClick(dialog.edPalavraPasse, Qt::Key_Return);
    });
    EXPECT_TRUE(dialog.Exec());
    EXPECT_EQ(CurrentUserCode(), ana);
}

TEST_F(Login, ThirdRefusalEndsTheDialog)
{
    TPasswordDlg dialog;
    answers.Expect("Mercalo", [&](QWidget *) {
        // An empty login counts as a refusal too: this click and the two with "errada" make the
        // three that end the dialog.
        dialog.btEntrar->click();
        QTest::keyClicks(dialog.edUtilizador, "ana");
        QTest::keyClicks(dialog.edPalavraPasse, "errada");
        dialog.btEntrar->click();
        EXPECT_EQ(dialog.edPalavraPasse->selectedText(), "errada") << "the next entry replaces it";
        dialog.btEntrar->click();
    });
    answers.Expect("Tem de escrever o \"Login\" do utilizador.");
    answers.Expect("\"Login\" de utilizador ou \"Password\" invalido(a).");
    answers.Expect("\"Login\" de utilizador ou \"Password\" invalido(a).");
    EXPECT_FALSE(dialog.Exec());
    EXPECT_EQ(CurrentUserCode(), 0);
}

TEST_F(Login, WaitShowsOnTheButton)
{
    // Three failures outside the dialog are enough to make Ana wait, so the delay belongs to the
    // user and not to one dialog. Even the right password is then held back.
    for (int i = 0; i < 3; ++i)
        CheckLogin("ana", "errada");
    TPasswordDlg dialog;
    answers.Expect("Mercalo", [&](QWidget *) {
        QTest::keyClicks(dialog.edUtilizador, "ana");
        QTest::keyClicks(dialog.edPalavraPasse, "segredo");
        dialog.btEntrar->click();
        EXPECT_FALSE(dialog.btEntrar->isEnabled());
        EXPECT_TRUE(dialog.btEntrar->text().startsWith("Aguarde"));
        // The extra letter makes it a different login, which frees the button at once.
        QTest::keyClicks(dialog.edUtilizador, "x");
        EXPECT_TRUE(dialog.btEntrar->isEnabled()) << "another user does not wait";
        dialog.btCancelar->click();
    });
    answers.Expect("Voltar a tentar dentro de");
    EXPECT_FALSE(dialog.Exec());
}

TEST_F(Login, SessionThatIsLeftOpenStaysOpen)
{
    // Marks the users as already in a session, which brings up the question about ending the
    // earlier one.
    ExecSQL("UPDATE USERS SET UTILIZACAO = 'S'");
    const struct
    {
        const char *answer;
        bool enters;
    } cases[] = {{"Não", false}, {"Sim", true}};
    // "Não" has to come first: it must leave the date of the last entry null, and "Sim" fills it
    // in.
    for (const auto &c : cases) {
        SCOPED_TRACE(c.answer);
        TPasswordDlg dialog;
        answers.Expect("Mercalo", [&](QWidget *) {
            QTest::keyClicks(dialog.edUtilizador, "ana");
            QTest::keyClicks(dialog.edPalavraPasse, "segredo");
            dialog.btEntrar->click();
        });
        answers.Expect("Desligar a sessão anterior?", c.answer);
        EXPECT_EQ(dialog.Exec(), c.enters);
        EXPECT_EQ(CurrentUserCode(), c.enters ? ana : 0);
        EXPECT_EQ(GetFldVal("USERS", "LOGIN = 'ana'", "DATA_ULTIMA_ENTRADA").isNull(), !c.enters);
    }
}

// Runs in a process of its own, started by the next test.
TEST(Till, DISABLED_Enters)
{
    ConnectWorkstation();
    // The outer function ignores the order's text and hands back the action to be raced. A session
    // that does not open is reported as "pergunta".
    ObeyOrders([](const QString &) { return [] { return OpenUserSession(1) ? "entra" : "pergunta"; }; });
}

TEST(Tills, AskTheSecondOfTwoWhoEnterAsTheSameUserAtOnce)
{
    const TTestDatabase database;
    TTwoWorkstations tills(database.Path(), "Till.DISABLED_Enters");
    // A race may go well by chance, so it is run 20 times. Each round first frees the session
    // again, or both tills would find it taken.
    for (int i = 0; i < 20; ++i) {
        ExecSQL("UPDATE USERS SET UTILIZACAO = 'N', DATA_ULTIMA_ENTRADA = NULL");
        EXPECT_EQ(tills.Race("", ""), "entra|pergunta");
    }
}

TEST_F(Login, NewUserChoosesAPassword)
{
    // This flag makes a change of password due, so the right password leads to "Definir Password"
    // before the login is complete.
    ExecSQL("UPDATE USERS SET USR_REDEF_PASSWD = '1' WHERE LOGIN = 'ana'");
    TPasswordDlg dialog;
    answers.Expect("Mercalo", [&](QWidget *) {
        QTest::keyClicks(dialog.edUtilizador, "ana");
        QTest::keyClicks(dialog.edPalavraPasse, "segredo");
        dialog.btEntrar->click();
    });
    answers.Expect("Definir Password", [](QWidget *window) {
        auto *set = qobject_cast<TGrlLoginSetDlg *>(window);
        SavePicture(set, "loginset", 2);
        QTest::keyClicks(set->edPassW, "segredo");
        QTest::keyClicks(set->edPassConf, "segredo");
        // This choice lets the user write a question of his own, which is later read back word for
        // word.
        set->rbQuestion[7]->click();
        QTest::keyClicks(set->edQuestion, "Nome do gato?");
        // Three clicks on OK: the first is refused because the answer is empty, the second because
        // the new password equals the old one, and the third stores "outro".
        set->btOk->click();
        QTest::keyClicks(set->edAnswer, "Bolota");
        set->btOk->click();
        set->edPassW->setText("outro");
        set->edPassConf->setText("outro");
        set->btOk->click();
    });
    answers.Expect("Valor obrigatório em \"Resposta\"");
    answers.Expect("Password não pode ser igual a anterior.");
    EXPECT_TRUE(dialog.Exec());
    EXPECT_TRUE(IsPasswordOf(ana, "outro"));
    EXPECT_EQ(ReadRecoveryQuestion(ana).Text(), "Nome do gato?");
    EXPECT_FALSE(IsPasswordChangeDue());
}

TEST_F(Login, ASupervisorIsAskedWhetherAShortPasswordStays)
{
    answers.Expect("Definir Password", [](QWidget *window) {
        auto *set = qobject_cast<TGrlLoginSetDlg *>(window);
        // Each password meets its own messages. "por engano" is given up at the first warning.
        // "curta" passes the missing question with "Sim" and is turned back by "Não" at the
        // length, having 5 characters where 8 are wanted. "bem comprida" needs only the question
        // confirmed and is stored.
        for (const char *password : {"por engano", "curta", "bem comprida"}) {
            set->edPassW->setText(password);
            set->edPassConf->setText(password);
            EXPECT_EQ(set->lbCurta->isVisible(), password == QString("curta"));
            set->btOk->click();
        }
    });
    answers.Expect("Se for o único supervisor, não volta a entrar.");  // Enter goes back
    answers.Expect("Confirma não indicar uma pergunta", "Sim");
    answers.Expect("menos de 8 caracteres", "Não");
    answers.Expect("Confirma não indicar uma pergunta", "Sim");
    EXPECT_TRUE(ExecLoginSetDlg(1));
    EXPECT_TRUE(IsPasswordOf(1, "bem comprida"));
}

TEST_F(Login, ForgottenPasswordIsRecovered)
{
    ChangePassword(ana, "segredo", {.type = 5}, "12-AB-34");
    TPasswordDlg dialog;
    answers.Expect("Mercalo", [&](QWidget *) {
        QTest::keyClicks(dialog.edUtilizador, "ana");
        QTest::keyClick(dialog.edUtilizador, Qt::Key_Return);
        EXPECT_TRUE(dialog.lbRecover->isVisible());
        dialog.lbRecover->click();
    });
    answers.Expect("Qual é a matrícula do seu veículo?", [](QWidget *window) {
        // The answer is compared with its capitals: "12-ab-34" is refused, and the question comes
        // up again for the second attempt.
        QTest::keyClicks(window->findChild<QLineEdit *>("eEdit"), "12-ab-34");
        QTest::keyClick(window, Qt::Key_Return);
    });
    answers.Expect("Resposta incorreta");
    answers.Expect("Qual é a matrícula do seu veículo?", [](QWidget *window) {
        QTest::keyClicks(window->findChild<QLineEdit *>("eEdit"), "12-AB-34");
        QTest::keyClick(window, Qt::Key_Return);
    });
    answers.Expect("Definir Password", [](QWidget *window) {
        auto *set = qobject_cast<TGrlLoginSetDlg *>(window);
        set->edPassW->setText("nova");
        set->edPassConf->setText("nova");
        set->btOk->click();
    });
    // Recovery also logs the user in: setting the new password is enough, and it is not asked for
    // again.
    EXPECT_TRUE(dialog.Exec());
    EXPECT_EQ(CurrentUserCode(), ana);
    EXPECT_TRUE(IsPasswordOf(ana, "nova"));

    // A stored type outside the known range reads as no question at all, instead of failing.
    ExecSQL("UPDATE USERS SET USR_RECOV_TYPE = 9");
    EXPECT_EQ(ReadRecoveryQuestion(ana), TRecoveryQuestion()) << "a question that this program does not know";
}

TEST_F(Login, PasswordExpires)
{
    // A password is due once its age exceeds the validity: with 30 days, day 30 still passes and
    // day 31 does not. Zero means that it never expires. A validity of 5000 is already due at 731
    // days, so the period is capped below what was asked for.
    const struct
    {
        const char *name;
        int validity;
        int age;
        bool due;
    } cases[] = {{"on its last day", 30, 30, false},
                 {"a day older", 30, 31, true},
                 {"for ever", 0, 5000, false},
                 {"longest", 5000, 731, true}};
    SetCurrentUser(ana);
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_TRUE(SetPasswordValidity(c.validity));
        // Taking a number from a timestamp goes back that many days.
        ExecSQL("UPDATE USERS SET USR_PASSWD_DATE = CURRENT_TIMESTAMP(0) - " + QString::number(c.age));
        EXPECT_EQ(IsPasswordChangeDue(), c.due);
    }
    // Without a date the password is not due, but the check itself writes one, so that the period
    // starts to run from then.
    ExecSQL("UPDATE USERS SET USR_PASSWD_DATE = NULL");
    EXPECT_FALSE(IsPasswordChangeDue());
    EXPECT_FALSE(GetFldVal("USERS", "LOGIN = 'ana'", "USR_PASSWD_DATE").isNull());
}

TEST_F(Login, PickingATileEnters)
{
    ChangePassword(ana, "segredo", {.type = 1}, "Zé");
    TPassWQDlg dialog(false, false);
    answers.Expect("Mercalo", [&](QWidget *) {
        // Up and Down must end on Ana's tile, since the password typed below is hers.
        QTest::keyClick(&dialog, Qt::Key_Up);
        QTest::keyClick(&dialog, Qt::Key_Down);
        QTest::keyClick(&dialog, Qt::Key_Return);
        SavePicture(&dialog, "quicklogin");
        // Enter with nothing typed is refused and leaves the dialog open for the real password.
        QTest::keyClick(dialog.ePassW, Qt::Key_Return);
        QTest::keyClicks(dialog.ePassW, "segredo");
        QTest::keyClick(dialog.ePassW, Qt::Key_Return);
    });
    answers.Expect("\"Password\" invalida.");
    EXPECT_TRUE(dialog.Exec());
    EXPECT_EQ(CurrentUserCode(), ana);
}

TEST_F(Login, TabGoesToThePasswordAndAmongManyTheSelectedTileIsSeenWhole)
{
    // With the three of the fixture this makes 15 tiles, so the list has to scroll to keep the
    // selected one in view.
    for (int i = 0; i < 12; ++i)
        AddUser({.companyId = 1, .name = "Caixa " + QString::number(i), .login = "caixa" + QString::number(i)},
                "chave");
    TPassWQDlg dialog(false, false);
    answers.Expect("Mercalo", [&](QWidget *) {
        EXPECT_TRUE(QTest::qWaitForWindowActive(&dialog));
        // True only if the selected tile is visible over its full area; a tile cut off at the
        // edge, or no selection, gives false.
        const auto isSeen = [&dialog] {
            for (const QFrame *tile : dialog.sbUsers->findChildren<QFrame *>("tile")) {
                if (tile->property("selected").toBool())
                    return tile->visibleRegion().boundingRect() == tile->rect();
            }
            return false;
        };
        const auto users = UsersWhoMayEnter(false);
        // Tab must keep the selection while it moves the focus, and Down in the password field
        // moves on by one tile. So the index and the selected tile advance together, and the loop
        // stops with "Caixa 7" selected.
        for (size_t i = 0; i < users.size(); ++i) {
            EXPECT_TRUE(isSeen()) << i;
            QTest::keyClick(&dialog, Qt::Key_Tab);
            EXPECT_TRUE(dialog.ePassW->hasFocus() && isSeen()) << i;
            if (users[i].user.login == "caixa7")
                break;
            QTest::keyClick(dialog.ePassW, Qt::Key_Down);
        }
        // Some go on with Tab before they confirm.
        QTest::keyClicks(dialog.ePassW, "chave");
        QTest::keyClick(&dialog, Qt::Key_Tab);
        // The focus has left the password by now, so Enter must work from wherever Tab has put it.
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
    });
    EXPECT_TRUE(dialog.Exec());
    EXPECT_EQ(GetCurrentUserName(), "Caixa 7");
}

TEST_F(Login, OnlySupervisorsApprove)
{
    EXPECT_EQ(UsersWhoMayEnter(false).size(), 3u);
    const auto supervisors = UsersWhoMayEnter(true);
    ASSERT_EQ(supervisors.size(), 2u);
    EXPECT_EQ(supervisors.front().user.login, "rui");
}

TEST_F(Login, SupervisorAuthorisesOnTheSpot)
{
    SetCurrentUser(ana);
    SetCurrentCompanyId(1);
    EXPECT_TRUE(AuthoriseOperation(true)) << "nothing is withheld from Ana";
    // This row withholds the operation from Ana. Called with true, AuthoriseOperation then just
    // returns false; called with false, it brings up the supervisor's dialog.
    ExecSQL("INSERT INTO USERSOUTROS (UOUTCODUTILIZ, UOUTLUOUTID) VALUES (" + QString::number(ana) + ", 400)");
    EXPECT_FALSE(AuthoriseOperation(true));
    answers.Expect("Supervisor", [](QWidget *window) {
        SavePicture(window, "loginapprove", 2);
        auto *dialog = static_cast<TPasswordDlg *>(window);
        EXPECT_TRUE(dialog->lbOperacao->isVisible());
        EXPECT_TRUE(dialog->lbOperacao->text().contains("Apagar linha"));
        // Ana's password is right, but she is no supervisor, so she is refused and the dialog
        // stays open for Rui.
        for (const auto &[login, password] : {std::pair("ana", "segredo"), std::pair("rui", "chave")}) {
            dialog->edUtilizador->setText(login);
            dialog->edPalavraPasse->setText(password);
            dialog->btEntrar->click();
        }
    });
    answers.Expect("Este utilizador não é supervisor.");
    EXPECT_TRUE(AuthoriseOperation(false, "Apagar linha"));
    // The approval lends Rui's right to one operation. Ana stays the current user in the same
    // company, while the log entry is filed under somebody other than her.
    EXPECT_EQ(CurrentUserCode(), ana);
    EXPECT_EQ(CurrentCompanyId(), 1);
    EXPECT_EQ(GetFldVal("LOG_ADM", "CODIGO_CATEGORIA = 0 AND CODIGO_UTILIZADOR <> " + QString::number(ana), "DESCRICAO")
                  .toString(),
              "Autorização de operação (Apagar linha).");
}

TEST_F(Login, LostConnectionAuthorisesNothing)
{
    ExecSQL("INSERT INTO USERSOUTROS (UOUTCODUTILIZ, UOUTLUOUTID) VALUES (" + QString::number(ana) + ", 400)");
    SetCurrentUser(ana);
    answers.Expect("Supervisor", [](QWidget *dialog) {
        // The connection goes while the dialog is open. Closing it must still come back as a
        // refusal, with Ana as the current user.
        TDatabase::Main().Disconnect();
        dialog->close();
    });
    EXPECT_FALSE(AuthoriseOperation(false));
    EXPECT_EQ(CurrentUserCode(), ana);
}

TEST(ButtonGuard, LetsAHandlerRunOnceAtATime)
{
    QWidget button;
    {
        const TButtonGuard first(&button);
        EXPECT_TRUE(bool(first));
        // The temporary guard is refused and destroyed within this statement. If its destructor
        // released the button, the next guard would be let in although the first still holds it.
        EXPECT_FALSE(bool(TButtonGuard(&button)));
        EXPECT_FALSE(bool(TButtonGuard(&button))) << "the refused one frees nothing";
    }
    EXPECT_TRUE(bool(TButtonGuard(&button)));
}

TEST(FirstLogin, BuiltInUserIsAskedForAPasswordOnlyIfThereIsOne)
{
    const TTestDatabase database;
    // In a new database the built-in user has no password, so both kinds of login enter without
    // asking.
    EXPECT_TRUE(ExecLogin());
    EXPECT_EQ(CurrentUserCode(), 1);
    EXPECT_TRUE(ExecPassWQLogin(false));

    ChangePassword(1, "mestre", {}, "");
    Answers answers;
    answers.Expect("Password", [](QWidget *dialog) {
        QTest::keyClicks(dialog->focusWidget(), "mestre");
        QTest::keyClick(dialog->focusWidget(), Qt::Key_Return);
    });
    EXPECT_TRUE(ExecLogin());
    answers.Expect("Supervisor", [](QWidget *dialog) {
        QTest::keyClicks(dialog->focusWidget(), "mestre");
        QTest::keyClick(dialog->focusWidget(), Qt::Key_Return);
    });
    // With this setting the same ExecLogin call brings up the quick login, expected here as
    // "Supervisor".
    ASSERT_TRUE(SetAppProp("CFG_FLAG_ACCESS", {"1"}, AppPropOwner::Everybody));
    EXPECT_TRUE(ExecLogin()) << "the quick login";
    // There is no fixture to reset the current user after this test.
    SetCurrentUser(0);
}
