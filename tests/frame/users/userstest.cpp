/*
 * Checks how users are written, changed, deleted and let in, and how their passwords are stored.
 * Each test of the fixture has a test database of its own, in which user 1, with the login "zor",
 * is the only supervisor and has no password. The fixture makes that user the current one; tests
 * of rights and deletion switch to another, because the answers depend on who is current. Results
 * are largely read back from the tables, so that a change that was refused or undone shows there
 * too.
 */
#include "frame/data/sql.h"
#include "frame/login/login.h"
#include "frame/login/password.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "frame/users/users.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <thread>

class Users : public testing::Test
{
protected:
    void SetUp() override { SetCurrentUser(1); }
    void TearDown() override { SetCurrentUser(0); }

    // The apostrophe in the name would break a statement into which it was pasted as it is.
    static TUser Ana() { return {.companyId = 1, .name = "Ana D'Orey", .login = "ana"}; }
    static QString Stored(int code, const QString &column)
    {
        return GetFldVal("USERS", "CODIGO_UTILIZADOR = " + QString::number(code), column).toString();
    }

    TTestDatabase database;
};

TEST(Password, MatchesOnlyItself)
{
    // Puts a stored entry together from the password exactly as given. HashSecret would not do for
    // the rows of an older card: its result matches with or without the blanks around the
    // password, while there the blanks belong to the key.
    const auto withBlanks = [](const QString &password) {
        const TPasswordKey hash = NewPasswordKey(password);
        return "$scrypt$" + hash.recipe + '$' + hash.key.toBase64();
    };
    // Equal texts match only where the stored one is in clear, as with "antiga". For a text in the
    // form of a hash they must not, or the content of the column would itself serve as a password.
    const struct
    {
        const char *name;
        const char *entry;
        QString stored;
        bool matches;
    } cases[] = {
        {"its hash", "Pão quente", HashSecret("Pão quente"), true},
        {"another case", "pão quente", HashSecret("Pão quente"), false},
        {"with blanks around it", " Pão quente ", HashSecret("Pão quente"), true},
        {"set with blanks around it", "Pão quente", HashSecret("Pão quente "), true},
        {"stored with them by an older card", "chave ", withBlanks("chave "), true},
        {"nothing but blanks, from an older card", "  ", withBlanks("  "), true},
        {"no entry against a hash", "", HashSecret("x"), false},
        {"no entry where none is stored", "", "", true},
        {"any entry where none is stored", "x", "", false},
        {"in clear, from older data", "antiga", "antiga", true},
        {"the hash itself, typed in", "$scrypt$15$AA==$AA==", "$scrypt$15$AA==$AA==", false},
        {"a damaged hash", "x", "$scrypt$99", false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(SecretMatches(c.entry, c.stored), c.matches);
    }
    EXPECT_NE(HashSecret("igual"), HashSecret("igual")) << "each has a salt of its own";
    // The euro sign takes three bytes in UTF-8, so this password has 90 bytes; what is stored must
    // stay short all the same.
    EXPECT_LT(HashSecret(QString(30, QChar(0x20ac))).size(), 255);
}

TEST_F(Users, AreWrittenWithTheirRights)
{
    // A shortcut of user 0 serves as the pattern: AddUser gives the new user a copy, recognised
    // below by its picture 12.
    ExecSQL("INSERT INTO ATALHOS (CODIGO_ATALHO, CODIGO_USER, DESCRICAO, PIC_ID) VALUES (3, 0, 'Artigos', 12)");
    TUser ana = Ana();
    ana.withheldMenuItems = {"Compras1"};
    // A negative number withholds the browse right at that place: -3 turns the third digit of
    // "1101111" into 0. A positive one is asked for with HasOtherRight. What is not listed is
    // granted, as 400 shows.
    ana.withheldRights = {-3, 199};
    ana.code = AddUser(ana, "segredo");
    EXPECT_TRUE(SecretMatches("segredo", Stored(ana.code, "PASSWD")));
    EXPECT_EQ(GetFldVal("ATALHOS", "CODIGO_USER = " + QString::number(ana.code), "PIC_ID").toInt(), 12);
    SetCurrentUser(ana.code);
    EXPECT_EQ(GetBrowseRights(), "1101111");
    EXPECT_FALSE(HasOtherRight(199));
    EXPECT_TRUE(HasOtherRight(400));

    // One right that cannot be written undoes the whole change: the old rights stay.
    const TUser before = ReadUser(ana.code);
    TUser changed = before;
    changed.name = "Ana";
    // The repeated right is what makes the writing fail, and the new name has to be undone with
    // it.
    changed.withheldRights = {-1, -1};
    EXPECT_THROW(ChangeUser(before, changed, ""), EDatabaseError);
    EXPECT_EQ(ReadUser(ana.code).withheldRights, (QList<int>{-3, 199}));
    EXPECT_EQ(Stored(ana.code, "NOME"), "Ana D'Orey");
}

TEST_F(Users, NeitherGainNorLoseRightsThatCannotBeRead)
{
    // The current user is still set, but nothing can be read. Neither yes nor no would be true
    // then, so each question has to throw.
    TDatabase::Main().Disconnect();
    EXPECT_THROW(GetBrowseRights(), EDatabaseError);
    EXPECT_THROW(HasOtherRight(400), EDatabaseError);
    EXPECT_THROW(IsSupervisor(1), EDatabaseError);
}

TEST_F(Users, KeepWhatSomeoneElseHasChanged)
{
    const int code = AddUser(Ana(), "segredo");
    const TUser before = ReadUser(code);
    ExecSQL("UPDATE USERS SET TELEFONE = '239 000 000', NOME = 'Ana Sousa' WHERE CODIGO_UTILIZADOR = "
            + QString::number(code));
    TUser changed = before;
    // Only the town differs from before, so only it may be written. The telephone in changed is
    // still the old one and must not replace the newer number in the table.
    changed.town = "Coimbra";
    ChangeUser(before, changed, "");
    EXPECT_EQ(Stored(code, "TELEFONE"), "239 000 000");
    EXPECT_EQ(Stored(code, "LOCALIDADE"), "Coimbra");
    EXPECT_TRUE(SecretMatches("segredo", Stored(code, "PASSWD"))) << "an empty password means unchanged";
    // The name is now "Ana D'Orey" in before, "Ana Sousa" in the table and "Ana Maria" in changed.
    // Writing it would silently lose the change made in between.
    changed.name = "Ana Maria";
    EXPECT_THROW(ChangeUser(before, changed, ""), EDatabaseError);
    EXPECT_EQ(Stored(code, "NOME"), "Ana Sousa");
}

TEST_F(Users, AreRefusedWithAReason)
{
    AddUser(Ana(), "segredo");
    TUser first = ReadUser(1);
    TUser noSupervisor = first;
    noSupervisor.supervisor = false;
    TUser taken = first;
    taken.login = "ana";
    // Blanks around a password do not count: two blanks are no password at all, and "x " confirms
    // "x". The last column names the control to which the refusal belongs and is empty where none
    // is expected.
    const struct
    {
        const char *name;
        TUser user;
        QString password;
        QString confirmation;
        const char *control;
    } cases[] = {
        {"no login", TUser{}, "x", "x", "eUtiliz"},
        {"a login of another user, new", Ana(), "x", "x", "eUtiliz"},
        {"a login of another user, changed", taken, "x", "x", "eUtiliz"},
        {"new without a password", TUser{.login = "rui"}, "", "", "eSenha"},
        {"nothing but blanks", TUser{.login = "rui"}, "  ", "  ", "eSenha"},
        {"a confirmation with a blank more", TUser{.login = "rui"}, "x", "x ", ""},
        {"another confirmation", TUser{.login = "rui"}, "x", "y", "eConfSenha"},
        {"the last supervisor", noSupervisor, "x", "x", "chkSuperv"},
        {"nothing wrong", TUser{.login = "rui"}, "x", "x", ""},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const auto refusal = CheckUser(c.user, c.password, c.confirmation, true);
        // A null QString equals an empty text, so a user without a refusal fits the rows with an
        // empty control.
        EXPECT_EQ(refusal ? refusal->control : QString(), c.control);
    }
}

TEST_F(Users, AlwaysIncludeASupervisorWhoCanEnter)
{
    const int ana = AddUser(Ana(), "x");
    EXPECT_FALSE(DeleteUser(0)) << "what belongs to everybody";
    EXPECT_FALSE(DeleteUser(1)) << "the current user";
    // With ana as the current user, that reason no longer protects user 1, and only the lack of
    // another supervisor is left to refuse the deletion.
    SetCurrentUser(ana);
    EXPECT_FALSE(DeleteUser(1)) << "the last supervisor";
    TUser rui{.login = "rui", .supervisor = true, .barred = true};
    AddUser(rui, "x");
    EXPECT_FALSE(DeleteUser(1)) << "the other supervisor is barred";
    // The barred rui stays in the table, so the supervisor who may enter needs another login.
    rui.login = "rita";
    rui.barred = false;
    AddUser(rui, "x");
    EXPECT_TRUE(DeleteUser(1));
    EXPECT_EQ(GetCountVal("USERS", "*", "CODIGO_UTILIZADOR = 1").toInt(), 0);
}

TEST_F(Users, TwoSupervisorsCannotBeTakenAwayAtOnce)
{
    const int ana = AddUser(Ana(), "x");
    const int rui = AddUser({.login = "rui", .supervisor = true}, "x");
    SetCurrentUser(ana);
    // A second connection plays the other workstation. It bars rui while this one deletes user 1;
    // if both succeeded, no supervisor could enter any more.
    TDatabase other;
    other.Connect(TDatabase::Main().Login());
    TTransaction barring(other);
    other.Execute("UPDATE USERS SET INIBIDO = 'S' WHERE CODIGO_UTILIZADOR = :CODE", {{"CODE", rui}});
    // The commit comes 300 ms later from a thread, so that DeleteUser meets the change while it is
    // still uncommitted.
    std::thread otherWorkstation([&barring] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        barring.Commit();
    });
    // An ASSERT here would return on failure before the join, and destroying a thread that was not
    // joined ends the whole program.
    EXPECT_THROW(DeleteUser(1), EDatabaseError);
    otherWorkstation.join();
    EXPECT_EQ(GetCountVal("USERS", "*", "CODIGO_UTILIZADOR = 1").toInt(), 1);
}

TEST_F(Users, UnfinishedOneOfAnOlderVersionIsDeleted)
{
    const int ana = AddUser(Ana(), "x");
    const int unfinished = AddUser({.login = "__________", .supervisor = true, .withheldRights = {-1}}, "");
    DeleteUnfinishedUser();
    EXPECT_EQ(GetCountVal("USERS", "*", "CODIGO_UTILIZADOR IN (1, " + QString::number(ana) + ")").toInt(), 2);
    // Together with the count above, this shows that the unfinished user went and nobody else.
    EXPECT_EQ(GetCountVal("USERS", "*", "").toInt(), 2);
    EXPECT_EQ(GetCountVal("USERSOUTROS", "*", "UOUTCODUTILIZ = " + QString::number(unfinished)).toInt(), 0);
}

TEST_F(Users, EnterWithTheirPassword)
{
    const int ana = AddUser(Ana(), "segredo");
    TUser barred = Ana();
    barred.login = "inibida";
    barred.barred = true;
    AddUser(barred, "x");
    SetCurrentUser(0);
    // Being barred is told only to those who know the password: "inibida" with "y" is merely
    // Wrong. The login with quotes would find a user if it were pasted into the condition.
    const struct
    {
        const char *name;
        const char *login;
        const char *password;
        TLoginCheck::Answer answer;
    } cases[] = {
        {"the right one", "ana", "segredo", TLoginCheck::Accepted},
        {"a wrong one", "ana", "Segredo", TLoginCheck::Wrong},
        {"nobody", "eva' OR '1'='1", "x", TLoginCheck::Wrong},
        {"barred", "inibida", "x", TLoginCheck::Barred},
        {"barred, wrong password", "inibida", "y", TLoginCheck::Wrong},
        {"none stored, none typed", "zor", "", TLoginCheck::Accepted},
        {"none stored, one typed", "zor", "x", TLoginCheck::Wrong},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(CheckLogin(c.login, c.password).answer, c.answer);
    }
    // Of the tries above only "Segredo" was a wrong password for ana, and it is logged under her
    // code with the name of the machine.
    EXPECT_EQ(GetFldVal("LOG_ADM", "CODIGO_UTILIZADOR = " + QString::number(ana), "DESCRICAO").toString(),
              "Entrada recusada: password errada (" + QSysInfo::machineHostName() + ")");
}

TEST_F(Users, OldClearPasswordIsReplacedByItsHash)
{
    // Only user 1 exists, so no condition is needed. The first login compares with the clear text
    // and replaces it; the second has to match the hash.
    ExecSQL("UPDATE USERS SET PASSWD = 'antiga'");
    EXPECT_EQ(CheckLogin("zor", "antiga").answer, TLoginCheck::Accepted);
    EXPECT_TRUE(IsHashed(Stored(1, "PASSWD")));
    EXPECT_EQ(CheckLogin("zor", "antiga").answer, TLoginCheck::Accepted);
}

TEST_F(Users, WrongPasswordsCountThoughTheWorkAroundThemIsUndone)
{
    AddUser(Ana(), "segredo");
    {
        // Never committed, so it is rolled back at the end of the block. The count and the log
        // survive only if CheckLogin writes them outside this transaction.
        const TTransaction undone;
        EXPECT_EQ(CheckLogin("ana", "x").answer, TLoginCheck::Wrong);
        EXPECT_EQ(CheckLogin("ana", "y").answer, TLoginCheck::Wrong);
    }
    EXPECT_EQ(GetFldVal("APP_PROPS", "PROPNAME = 'TentativasLogin'", "PROP1").toInt(), 2);
    EXPECT_EQ(GetCountVal("LOG_ADM", "*", "DESCRICAO CONTAINING 'password errada'").toInt(), 2);
}

TEST_F(Users, WaitLongerAfterEachWrongPassword)
{
    AddUser(Ana(), "segredo");
    // The clock of the database, moved on by moving what it wrote back.
    const auto waitOver = [] { ExecSQL("UPDATE APP_PROPS SET PROP2 = '2020-01-01T00:00:00'"); };
    // Three wrong ones are still answered as Wrong; the wait begins with the try after them.
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(CheckLogin("ana", "x").answer, TLoginCheck::Wrong);
    TLoginCheck check = CheckLogin("ana", "segredo");
    EXPECT_EQ(check.answer, TLoginCheck::TooSoon) << "not even the right one is looked at";
    EXPECT_LE(check.secondsToWait, 5);
    waitOver();
    // The wait is over, so this fourth wrong one is looked at and lengthens the next wait, which
    // the following call reports.
    CheckLogin("ana", "x");
    check = CheckLogin("ana", "x");
    EXPECT_GT(check.secondsToWait, 5);
    EXPECT_EQ(CheckLogin("zor", "").answer, TLoginCheck::Accepted) << "others do not wait";
    waitOver();
    EXPECT_EQ(CheckLogin("ana", "segredo").answer, TLoginCheck::Accepted);
    EXPECT_EQ(CheckLogin("ana", "x").answer, TLoginCheck::Wrong);
    EXPECT_EQ(CheckLogin("ana", "segredo").answer, TLoginCheck::Accepted) << "the count starts again";

    CheckLogin("ana", "x");
    ExecSQL("UPDATE APP_PROPS SET PROP2 = '2099-01-01T00:00:00'");
    EXPECT_EQ(CheckLogin("ana", "segredo").answer, TLoginCheck::Accepted) << "the clock was set back";
}
