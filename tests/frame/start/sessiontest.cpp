/*
 * Tests a user's session from entry to end. OpenUserSession and MarkUserLoggedIn begin it, and the
 * user's row in USERS records it with UTILIZACAO 'S' and the time of entry. CheckSessionActive has
 * to tell from that row whether the session goes on, so the tests change the row to play a
 * supervisor or another workstation. Later tests let RunSession and SessionTimerTick end a session
 * while dialogs or work are open. The last ones cover the administration log and stored settings.
 */
#include "frame/data/adminlog.h"
#include "frame/data/appprops.h"
#include "frame/data/rows.h"
#include "frame/data/sql.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "frame/start/sessiontimer.h"
#include "tests/support/answers.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QProgressBar>
#include <QTest>
#include <QTimer>

class Session : public testing::Test
{
protected:
    void SetUp() override { SetCurrentUser(1); }
    void TearDown() override { SetCurrentUser(0); }

    static void Enter()
    {
        EXPECT_TRUE(OpenUserSession(1));
        MarkUserLoggedIn("Entrou na Aplicação.");
    }
    static QString InUse() { return GetFldVal("USERS", "CODIGO_UTILIZADOR = 1", "UTILIZACAO").toString(); }

    TTestDatabase database;
};

TEST_F(Session, UserNameFallsBackToLoginAndCode)
{
    EXPECT_EQ(GetCurrentUserName(), "Supervisor");
    // With NOME empty the login is used, and for code 7, which yields neither, the code itself
    // becomes the name.
    ExecSQL("UPDATE USERS SET NOME = ''");
    SetCurrentUser(1);
    EXPECT_EQ(GetCurrentUserName(), "zor");
    SetCurrentUser(7);
    EXPECT_EQ(GetCurrentUserName(), "Utiliz. 7");
}

TEST_F(Session, EndsWithTheUserOrASupervisor)
{
    EXPECT_TRUE(CheckSessionActive()) << "nobody has logged in here";
    Enter();
    EXPECT_TRUE(CheckSessionActive());
    MarkUserLoggedOut("Saiu da Aplicação.");
    EXPECT_EQ(InUse(), "N");
    // The context variable lives as long as the connection, which stays open after the user has
    // left. If it kept his code, other workstations would go on counting him as present.
    EXPECT_TRUE(TDatabase::Main()
                    .Row("SELECT RDB$GET_CONTEXT('USER_SESSION', 'USER_CODE') FROM RDB$DATABASE")
                    ->first()
                    .isNull())
        << "nobody waits for a workstation that the user has left";

    Enter();
    // What a supervisor does when he ends a session, seen from this workstation. The next check
    // notices it and writes the reason to the log.
    ExecSQL("UPDATE USERS SET UTILIZACAO = 'N'");
    EXPECT_FALSE(CheckSessionActive());
    EXPECT_EQ(GetFldVal("LOG_ADM", "CODIGO_CATEGORIA = 102", "DESCRICAO").toString(),
              "Ligação Terminada Pelo Supervisor");
}

TEST_F(Session, IsNotTheLaterOneOfTheSameUser)
{
    Enter();
    // The user enters at another workstation.
    ExecSQL("UPDATE USERS SET UTILIZACAO = 'S', DATA_ULTIMA_ENTRADA = DATA_ULTIMA_ENTRADA + 0.001");
    // The row still says 'S', but its entry is now 0.001 days, about 86 seconds, later than this
    // session's. So the mark alone does not decide; the time has to match as well.
    EXPECT_FALSE(CheckSessionActive());
    MarkUserLoggedOut("Saiu da Aplicação.");
    EXPECT_EQ(InUse(), "S") << "the later session goes on";
}

TEST_F(Session, GoesOnThoughItWasSetFree)
{
    // FreeSessions only clears marks that may be stale, and a living session takes its mark back.
    // DisconnectUser ends a session for good, whether it comes before or after FreeSessions.
    const struct
    {
        const char *name;
        std::function<void()> happens;
        bool goesOn;
    } cases[] = {
        {"the program is started alone on a restarted server", FreeSessions, true},
        {"and once more before this workstation is back", [] { FreeSessions(), FreeSessions(); }, true},
        {"a supervisor ends it afterwards", [] { FreeSessions(), DisconnectUser(1); }, false},
        {"a supervisor has ended it before", [] { DisconnectUser(1), FreeSessions(); }, false},
        {"a restore needs the database for itself",
         [] {
             FreeSessions();
             // MarkOthersLoggedOut spares the current user. Another one must therefore be current
             // for a moment, so that user 1 is among the others.
             SetCurrentUser(2);
             MarkOthersLoggedOut();
             SetCurrentUser(1);
         },
         false},
        {"its own user restores", [] { FreeSessions(), MarkOthersLoggedOut(); }, true},
        {"the user enters at another workstation",
         [] {
             FreeSessions();
             ExecSQL("UPDATE USERS SET UTILIZACAO = 'S', DATA_ULTIMA_ENTRADA = DATA_ULTIMA_ENTRADA + 0.001");
         },
         false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        CloseUserSession();
        ExecSQL("UPDATE USERS SET UTILIZACAO = 'N'");
        Enter();
        // Emptied after the entry, so that the count below covers just what the case brings about:
        // one entry for a session that was ended, none for one that goes on.
        ExecSQL("DELETE FROM LOG_ADM");
        c.happens();
        EXPECT_EQ(CheckSessionActive(), c.goesOn);
        EXPECT_EQ(GetCountVal("LOG_ADM", "*", "").toInt(), c.goesOn ? 0 : 1);
        if (c.goesOn)
            EXPECT_EQ(InUse(), "S");
    }
}

TEST_F(Session, OfAnotherThatWasSetFreeCountsWhileHeIsConnected)
{
    Enter();
    // Ana is in use by her mark alone, without a connection, so FreeSessions makes her vanish from
    // the count. The second connection then carries her code and counts without a mark, until
    // MarkOthersLoggedOut ends that session too.
    const int ana = InsertRow("USERS", {{"LOGIN", "ana"}, {"UTILIZACAO", "S"}}, "CODIGO_UTILIZADOR");
    EXPECT_EQ(OtherSessions(), 1);
    FreeSessions();
    EXPECT_EQ(OtherSessions(), 0);
    TDatabase till;
    till.Connect(TDatabase::Main().Login());
    till.SetSessionValue("USER_CODE", QString::number(ana));
    EXPECT_EQ(OtherSessions(), 1);
    MarkOthersLoggedOut();
    EXPECT_EQ(OtherSessions(), 0);
}

TEST_F(Session, EndsOnceWorkWithoutAWindowIsDone)
{
    Enter();
    ExecSQL("UPDATE USERS SET UTILIZACAO = 'N'");
    Answers answers;
    NameAtSessionEnd("Fatura nº 2601/000007");
    answers.Expect("A sua ligação foi terminada.\n\nÚltimo documento emitido aqui: Fatura nº 2601/000007");
    bool done = false;
    // Runs as soon as RunSession has its event loop. Nothing here ends the inner loop, so it
    // returns only when the end of the session makes it. The database must still take the update
    // then, and is closed by the time RunSession returns.
    QTimer::singleShot(0, [&done] {
        SessionTimerTick();
        QEventLoop mailProgram;
        mailProgram.exec();
        done = TryExecSQL("UPDATE USERS SET TELEFONE = '210000000'");
    });
    RunSession();
    EXPECT_TRUE(done);
    EXPECT_FALSE(TDatabase::Main().Connected());
}

// Only the last message is answered. The questions come and go too quickly to be counted on a busy machine.
static void RunSessionUntilTold()
{
    QWidget mainWindow;
    mainWindow.show();
    bool told = false;
    QTimer reader;
    QObject::connect(&reader, &QTimer::timeout, [&told] {
        // Without a modal window this is null, which the cast passes on, so the timer simply tries
        // again.
        auto *window = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        if (window && Answers::TextOf(window).contains("A sua ligação foi terminada.")) {
            told = true;
            window->accept();
        }
    });
    reader.start(20);
    RunSession();
    EXPECT_TRUE(told);
    EXPECT_FALSE(TDatabase::Main().Connected());
}

class UnsavedCard : public TGrlForm
{
protected:
    bool OnCloseQuery() override
    {
        return ShowGrlMessage("Sair sem guardar?", GrlKind::Confirmation, gbYes | gbNo, {.owner = this}) == mrYes;
    }
};

TEST_F(Session, EndsThoughNobodyAnswersTheQuestionOfAScreen)
{
    Enter();
    ExecSQL("UPDATE USERS SET UTILIZACAO = 'N'");
    UnsavedCard card;
    // Only work under way holds a session, not a form that shows its progress at other times.
    QProgressBar hidden(&card), resting(&card);
    // One bar has a value but is out of sight, the other never got a value. Neither counts as work
    // under way.
    hidden.setValue(100);
    hidden.hide();
    QTimer::singleShot(0, &card, [&card] {
        // Queued before exec, so it fires within the form's own event loop, when the card is
        // already open.
        QTimer::singleShot(0, SessionTimerTick);
        card.exec();
    });
    RunSessionUntilTold();
    EXPECT_FALSE(card.isVisible());
}

TEST_F(Session, EndsOverWorkThatTellsThatItIsDone)
{
    Enter();
    ExecSQL("UPDATE USERS SET UTILIZACAO = 'N'");
    TGrlForm work;
    QProgressBar full(&work);
    // 100 is the default maximum, so the bar tells that the work is finished, although it is still
    // visible.
    full.setValue(100);
    QTimer::singleShot(0, &work, &QDialog::exec);
    // Fires in the event loop of work, and the tick in turn in that of the message. The session
    // thus ends with both open.
    QTimer::singleShot(0, &work, [&work] {
        QTimer::singleShot(0, SessionTimerTick);
        ShowGrlMessage("Cópia de segurança efetuada.");
        work.accept();
    });
    RunSessionUntilTold();
}

TEST_F(Session, OutlivesAFailedRead)
{
    Enter();
    // Without a connection the row cannot be read. That says nothing about the session, so a
    // failing network must not end it.
    TDatabase::Main().Disconnect();
    EXPECT_TRUE(CheckSessionActive());
}

TEST_F(Session, LogKeepsTheFirstHundredCharacters)
{
    // Eight characters twenty times make 160, of which 100 remain. The accented letter shows that
    // characters are counted and not bytes, and the apostrophe that it does not break the
    // statement.
    AdminLog(LogCategory::Settings, 0, QString("D'Ávila ").repeated(20));
    EXPECT_EQ(GetFldVal("LOG_ADM", "", "DESCRICAO").toString(), QString("D'Ávila ").repeated(20).left(100));
    // Without a user nothing is logged, so the count stays at the one entry from above.
    SetCurrentUser(0);
    AdminLog(LogCategory::Settings, 0, "ninguém");
    EXPECT_EQ(GetCountVal("LOG_ADM", "*", "").toInt(), 1);
}

TEST_F(Session, SettingsBelongToTheirOwner)
{
    EXPECT_EQ(GetAppProp("Cor"), TAppProps());
    EXPECT_TRUE(SetAppProp("Cor", {"azul", "O'Neil", "", "\"4\""}));
    EXPECT_TRUE(SetAppProp("Cor", {"verde"}, AppPropOwner::Everybody));
    // User 1 is the current user, so this replaces the first entry instead of adding one. Together
    // with the entry for everybody that makes two rows.
    EXPECT_TRUE(SetAppProp("Cor", {"preto", "O'Neil", "", "\"4\""}, 1));
    EXPECT_EQ(GetAppProp("Cor"), (TAppProps{"preto", "O'Neil", "", "\"4\""}));
    EXPECT_EQ(GetAppProp("Cor", 0).prop1, "verde");
    EXPECT_EQ(GetCountVal("APP_PROPS", "*", "PROPNAME = 'Cor'").toInt(), 2);

    // Seven characters 20000 times make 140000, more than a Firebird VARCHAR can hold. The short
    // text stored first shows that a second write replaces the first.
    const QString large = QString("linha\r\n").repeated(20000);
    EXPECT_TRUE(SetAppPropHuge("Texto", "curto"));
    EXPECT_TRUE(SetAppPropHuge("Texto", large));
    EXPECT_EQ(GetAppPropHuge("Texto"), large);
}

TEST_F(Session, TellsWhenASettingWasNotStored)
{
    // A text that does not fit must be refused as a whole, not cut off and stored.
    EXPECT_FALSE(SetAppProp("Longo", {QString(256, 'x')}));
    EXPECT_EQ(GetCountVal("APP_PROPS", "*", "PROPNAME = 'Longo'").toInt(), 0);
}
