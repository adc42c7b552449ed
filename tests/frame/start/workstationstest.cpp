/*
 * Checks that a session at one workstation can be ended from another. Each test copies the test
 * database to a server and starts this same program again as the second workstation, where
 * Workstation.DISABLED_Other alone runs. The environment carries the login and the task to it; its
 * printed line, its exit code and the shared database carry the outcome back. A session that was
 * ended is noticed by SessionTimerTick, not by the act of disconnecting itself.
 */
#include "frame/data/sql.h"
#include "frame/forms/grlmessage.h"
#include "frame/login/login.h"
#include "frame/login/passwddlg.h"
#include "frame/start/session.h"
#include "frame/start/sessiontimer.h"
#include "frame/users/users.h"
#include "tests/support/answers.h"
#include "tests/support/firebirdserver.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QProcess>
#include <QTest>

static const char DatabaseVariable[] = "TEST_DATABASE";
static const char TaskVariable[] = "TEST_TASK";
static const char Password[] = "chave";

// Takes the steps of a login without its window. False means either that the password was refused
// or that no session could be opened.
static bool LogIn(const QString &login)
{
    const TLoginCheck check = CheckLogin(login, Password);
    if (check.answer != TLoginCheck::Accepted)
        return false;
    BecomeUser(check.user);
    MarkUserLoggedIn("Entrou na Aplicação.");
    return OpenUserSession(check.user.code);
}

// Runs in a process of its own, started by the tests below.
TEST(Workstation, DISABLED_Other)
{
    const QStringList login = qEnvironmentVariable(DatabaseVariable).split('\n');
    TDatabase::Main().Connect({.database = login[0], .password = login[1]});
    const QString task = qEnvironmentVariable(TaskVariable);
    // Any other task, such as "work", goes on below as ana's workstation.
    if (task == "disconnect ana") {
        ASSERT_TRUE(LogIn("chefe"));
        DisconnectUser(GetFldVal("USERS", "LOGIN = 'ana'", "CODIGO_UTILIZADOR").toInt());
        return;
    }
    ASSERT_TRUE(LogIn("ana"));
    Answers answers;
    answers.Expect("A sua ligação foi terminada.");
    puts("logged in");
    // Standard output is a pipe here and so buffered; unflushed, the line would not reach the test
    // that waits for it.
    fflush(stdout);
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, &SessionTimerTick);
    look.start(20);
    RunSession();
}

class Workstations : public testing::Test
{
protected:
    void SetUp() override
    {
        // Closed first, so that the file is not copied while this process is connected to it.
        TDatabase::Main().Disconnect();
        ASSERT_TRUE(QFile::copy(database.Path(), server.FilePath("dados.fdb")));
        TDatabase::Main().Connect(server.Login());
        AddUser({.companyId = 1, .name = "Ana", .login = "ana"}, Password);
        AddUser({.companyId = 1, .name = "Chefe", .login = "chefe", .supervisor = true}, Password);
    }
    void TearDown() override
    {
        SetCurrentUser(0);
        TDatabase::Main().Disconnect();
    }

    void StartOther(const char *task)
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(DatabaseVariable, server.Login().database + "\n" + server.Login().password);
        environment.insert(TaskVariable, task);
        other.setProcessEnvironment(environment);
        // Errors appear among those of the test, while standard output stays readable for the wait
        // and for the message of ExpectOtherEnds.
        other.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        other.start(QCoreApplication::applicationFilePath(),
                    {"--gtest_also_run_disabled_tests", "--gtest_filter=Workstation.DISABLED_Other"});
    }
    void ExpectOtherEnds()
    {
        // waitForFinished returns false for a process that has already ended, hence the look at
        // its state first.
        EXPECT_TRUE(other.state() == QProcess::NotRunning || other.waitForFinished());
        EXPECT_EQ(other.exitCode(), 0) << other.readAllStandardOutput().constData();
    }

    // Destroyed from the last to the first, so the other process goes before the server it uses.
    TTestDatabase database;
    TFirebirdServer server;
    Answers answers;
    QProcess other;
};

TEST_F(Workstations, SupervisorDisconnectsAUserWhoseScreensAreOpen)
{
    ASSERT_TRUE(LogIn("ana"));
    QWidget mainWindow;
    mainWindow.show();
    QDialog card;
    card.setWindowTitle("Cartão");
    answers.Expect("Cartão", [&](QWidget *) {
        {
            // Nothing ends while a document is being written.
            TTransaction transaction;
            StartOther("disconnect ana");
            ExpectOtherEnds();
            SessionTimerTick();
            QTest::qWait(300);
            EXPECT_TRUE(card.isVisible());
        }
        answers.Expect("A sua ligação foi terminada.");
    });
    // Only queued here: the card opens once RunSession handles events.
    QTimer::singleShot(0, &card, &QDialog::exec);
    RunSession();
    EXPECT_FALSE(TDatabase::Main().Connected());
}

TEST_F(Workstations, UserTakesTheOwnSessionOver)
{
    StartOther("work");
    ASSERT_TRUE(other.waitForReadyRead());
    // The heading that gtest prints comes first, so the first output need not be the awaited line.
    while (!other.readAllStandardOutput().contains("logged in"))
        ASSERT_TRUE(other.waitForReadyRead());

    TPasswordDlg dialog;
    answers.Expect("Utilizador", [&](QWidget *) {
        QTest::keyClicks(dialog.edUtilizador, "ana");
        QTest::keyClick(dialog.edUtilizador, Qt::Key_Return);
        QTest::keyClicks(dialog.edPalavraPasse, Password);
        QTest::keyClick(dialog.edPalavraPasse, Qt::Key_Return);
    });
    answers.Expect("Este utilizador já está ligado.\r\rDesligar a sessão anterior?", "Sim");
    EXPECT_TRUE(dialog.Exec());
    MarkUserLoggedIn("Entrou na Aplicação.");
    ExpectOtherEnds();
    // Ending the earlier session of the same user must leave the new one open.
    EXPECT_TRUE(CheckSessionActive());
}
