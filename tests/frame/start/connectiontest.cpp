/*
 * Tests the way from a workstation's stored settings to an open database: making one at the first
 * start, choosing between a copied folder and its original, reading stored passwords, and dealing
 * with a silent server or an interrupted replacement. The Connection fixture gives a test an empty
 * data folder through MERCALO_DATA. Questions are answered by Answers, which must be told before
 * the call that asks them. The remaining tests compare version numbers, check the version of the
 * data, and split a location into server and path.
 */
#include "frame/data/sql.h"
#include "frame/start/connection.h"
#include "frame/start/databaselocationdlg.h"
#include "frame/start/version.h"
#include "platform/system/settings.h"
#include "platform/text/cipher.h"
#include "platform/text/text1252.h"
#include "tests/support/answers.h"
#include "tests/support/firebirdserver.h"
#include "tests/support/picture.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QProcess>
#include <QTemporaryDir>

class Connection : public testing::Test
{
protected:
    Connection() { qputenv("MERCALO_DATA", data.path().toUtf8()); }
    ~Connection() override
    {
        TDatabase::Main().Disconnect();
        qunsetenv("MERCALO_DATA");
    }

    QTemporaryDir data;
    Answers answers;
};

TEST_F(Connection, FirstStartMakesADatabaseAndLaterOnesKeepIt)
{
    ASSERT_TRUE(ConnectDatabase());
    EXPECT_TRUE(CheckDBVersion(ProgramVersion));
    EXPECT_EQ(GetFldVal("ZOR", "", "VERSAOBD").toInt(), ProgramVersion);
    // In Firebird 1 stands for synchronous writes: changed pages go to the disk and do not linger
    // in the system's cache, which matters when the power fails.
    EXPECT_EQ(GetFldVal("MON$DATABASE", "", "MON$FORCED_WRITES").toInt(), 1);
    // Leaves the user marked as working, as a session that was cut off would. LogOutTheCutOff may
    // clear the mark because no other workstation is connected.
    ExecSQL("UPDATE USERS SET NOME = 'Ana', UTILIZACAO = 'S'");
    TDatabase::Main().Disconnect();
    ASSERT_TRUE(ConnectDatabase());
    LogOutTheCutOff();
    EXPECT_EQ(GetFldVal("USERS", "", "NOME").toString(), "Ana");
    EXPECT_EQ(GetFldVal("USERS", "", "UTILIZACAO").toString(), "N") << "nobody else is connected";

    const QString path = GetDatabasePath();
    TDatabase::Main().Disconnect();
    ASSERT_TRUE(QFile::remove(path));
    answers.Expect("A base de dados não foi encontrada", "Não");
    EXPECT_FALSE(ConnectDatabase());
    EXPECT_FALSE(QFile::exists(path)) << "lost data are not replaced by an empty database";
}

// Its database can be told by who works in it.
static void MakeShop(const QString &folder, const QString &user)
{
    // Stays set after the return, so whatever follows works in this folder. A folder without a
    // database gets a new one; in a copied folder the user of the copied database is renamed.
    qputenv("MERCALO_DATA", folder.toUtf8());
    ASSERT_TRUE(ConnectDatabase());
    ExecSQL("UPDATE USERS SET NOME = :NAME", {{"NAME", user}});
    TDatabase::Main().Disconnect();
}

static QString WhoWorksHere()
{
    // An empty name means that no connection came about. Disconnecting afterwards makes the next
    // call a complete start.
    const QString user = ConnectDatabase() ? GetFldVal("USERS", "", "NOME").toString() : QString();
    TDatabase::Main().Disconnect();
    return user;
}

static void CopyFolder(const QString &from, const QString &to)
{
    // The "/." copies what is in the folder, hidden files included, and not the folder itself,
    // which would end up one level too deep.
    EXPECT_EQ(QProcess::execute("cp", {"-a", from + "/.", to}), 0);
}

TEST_F(Connection, ACopiedDataFolderBringsItsOwnDatabase)
{
    const QTemporaryDir copy;
    MakeShop(data.path(), "Ana");
    CopyFolder(data.path(), copy.path());
    MakeShop(copy.path(), "Rui");
    EXPECT_EQ(WhoWorksHere(), "Rui");
    qputenv("MERCALO_DATA", data.path().toUtf8());
    EXPECT_EQ(WhoWorksHere(), "Ana") << "what is written in the copy does not reach the original";
}

TEST_F(Connection, ACopyWhoseSettingsNameTheOriginalAsksWhichIsMeant)
{
    const QString original = data.filePath("mercalo.fdb");
    MakeShop(data.path(), "Ana");
    const QTemporaryDir copy;
    CopyFolder(data.path(), copy.path());
    MakeShop(copy.path(), "Rui");
    // The working folder is now the copy, which has a database of its own, while its settings name
    // the one in the original folder. Either could be meant. An unattended start cannot ask and so
    // throws.
    ASSERT_TRUE(SetWorkstationSetting("DBPATH", original));
    EXPECT_THROW(ConnectUnattended(), EDatabaseError);
    // Closing the question is no answer: the start fails and nothing is remembered, so the next
    // one asks again. "Não" chooses the original and is remembered.
    answers.Expect("Trabalhar com a desta pasta?", [](QWidget *question) { question->close(); });
    EXPECT_EQ(WhoWorksHere(), "") << "nothing is opened on a guess";
    answers.Expect("Trabalhar com a desta pasta?", "Não");
    EXPECT_EQ(WhoWorksHere(), "Ana");
    EXPECT_EQ(WhoWorksHere(), "Ana") << "asked once";

    // Forgets the answer, so that the choice is open again. With the original moved away the start
    // reports this and takes the database of its own folder, and it stays with that one even after
    // the original is back.
    ASSERT_TRUE(SetWorkstationSetting("DBPATHConfirmado", {}));
    ASSERT_TRUE(QFile::rename(original, data.filePath("antiga.fdb")));
    answers.Expect("que já não existe");
    EXPECT_EQ(WhoWorksHere(), "Rui");
    ASSERT_TRUE(QFile::rename(data.filePath("antiga.fdb"), original));
    EXPECT_EQ(WhoWorksHere(), "Rui");

    // As the program itself wrote it before.
    ASSERT_TRUE(SetWorkstationSetting("DBPATH", copy.filePath("mercalo.fdb")));
    EXPECT_EQ(WhoWorksHere(), "Rui");
    // A full path into the working folder itself is shortened to the file name. Because of this a
    // later copy of the folder finds its own database.
    EXPECT_EQ(WorkstationSetting("DBPATH"), "mercalo.fdb");
    // No program has ever written this by itself.
    ASSERT_TRUE(QFile::rename(original, data.filePath("loja.fdb")));
    ASSERT_TRUE(SetWorkstationSetting("DBPATH", data.filePath("loja.fdb")));
    EXPECT_EQ(WhoWorksHere(), "Ana");
}

// Adds a character of the key and 5 to each byte, modulo 256: 'a' (97) with 'A' (65) gives 167.
// The key repeats without its last character, so 18 characters make a cycle of 17. It needs at
// least two, or the remainder would be taken by zero.
static QString Scramble(const QString &text, const QString &key)
{
    QByteArray bytes = ToAnsi(text);
    for (qsizetype i = 0; i < bytes.size(); ++i)
        bytes[i] = char(uchar(bytes[i]) + uchar(key[i % (key.size() - 1)].toLatin1()) + 5);
    return FromAnsi(bytes);
}

TEST_F(Connection, ReadsPasswordsAsTheyWereStored)
{
    const TTestDatabase local;
    TDatabase::Main().Disconnect();
    TFirebirdServer server;
    ASSERT_TRUE(QFile::copy(local.Path(), server.FilePath("Dados.fdb")));
    const TDatabaseLogin login = server.Login("Dados.fdb");
    EXPECT_TRUE(SetWorkstationSetting("DBPATH", login.database));
    EXPECT_TRUE(SetWorkstationSetting("DBUser", "SYSDBA"));
    EXPECT_TRUE(SetWorkstationSetting("DBKeyPrefix", "ABCDEFG7"));
    // Begins with the DBKeyPrefix stored above, so the two must be changed together.
    const QString key = "ABCDEFG7Rerodarora";
    const struct
    {
        const char *name;
        QString stored;
    } cases[] = {
        {"scrambled", Scramble(login.password, key)},
        {"enciphered", EncryptStr(login.password, key)},
        {"as typed in", login.password},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_TRUE(SetWorkstationSetting("DBPass", c.stored));
        EXPECT_TRUE(ConnectDatabase());
        // However the password was stored before, a successful start must not leave it readable in
        // the settings.
        EXPECT_NE(WorkstationSetting("DBPass"), login.password);
    }
    EXPECT_EQ(GetDatabasePath(), server.FilePath("Dados.fdb"));

    EXPECT_EQ(GetAttachmentCount(), 1) << "the engine's own connections do not count";
    TDatabase other;
    other.Connect(login);
    EXPECT_EQ(GetAttachmentCount(), 2);
    other.Execute("UPDATE USERS SET UTILIZACAO = 'S'");
    // Starts again while the other connection is still open. Unlike at the first start, the mark
    // must stay, since it may belong to that workstation.
    EXPECT_TRUE(ConnectDatabase());
    LogOutTheCutOff();
    EXPECT_EQ(GetFldVal("USERS", "", "UTILIZACAO").toString(), "S") << "the other workstation goes on";

    // The wrong password sets off a chain of three windows, and the answers follow the order in
    // which they appear. The location entered does not exist yet, which leads to the offer to
    // create it.
    EXPECT_TRUE(SetWorkstationSetting("DBPass", "errada"));
    answers.Expect("Erro na ligação à base de dados.", "Sim");
    answers.Expect("Localização da base de dados", [&](QWidget *window) {
        SavePicture(window, "databaselocation", 2);
        auto *dialog = static_cast<TDatabaseLocationDlg *>(window);
        dialog->edDatabase->setText(server.Login("Nova.fdb").database);
        dialog->edPassword->setText(login.password);
        dialog->btOk->click();
    });
    answers.Expect("Criar uma base de dados nova nesta localização?", "Sim");
    EXPECT_TRUE(ConnectDatabase());
    EXPECT_EQ(GetDatabasePath(), server.FilePath("Nova.fdb"));
    EXPECT_TRUE(ConnectDatabase()) << "the location and the password were kept";
    EXPECT_FALSE(WorkstationSetting("DBPass").contains(login.password));
}

TEST_F(Connection, AServerThatStartsLaterIsTriedAgain)
{
    TFirebirdServer server;
    // The temporary object closes its connection at the end of this statement, before the server
    // is killed.
    TDatabase().Create(server.Login());
    EXPECT_TRUE(SetWorkstationSetting("DBPATH", server.Login().database));
    EXPECT_TRUE(SetWorkstationSetting("DBUser", server.Login().user));
    EXPECT_TRUE(SetWorkstationSetting("DBPass", server.Login().password));
    server.Kill();
    answers.Expect("Tentar novamente?", "Não");
    answers.Expect("Indicar outra localização?", "Não");
    EXPECT_FALSE(ConnectDatabase());
    answers.Expect("Tentar novamente?", [&server](QWidget *window) {
        SavePicture(window, "serversilent", 2);
        // The server comes back while the question is still open, so that "Sim" finds it running.
        // Button texts carry a '&' for the keyboard shortcut, which has to go before they are
        // compared.
        server.Restart();
        for (auto *button : window->findChildren<QAbstractButton *>()) {
            if (button->text().remove('&') == "Sim")
                button->click();
        }
    });
    EXPECT_TRUE(ConnectDatabase());
}

TEST_F(Connection, DataThatWereNotWhollyReplacedComeBack)
{
    const TTestDatabase local;
    TDatabase::Main().Disconnect();
    TFirebirdServer server;
    // Only the former data exist, under their set-aside name, and "dados.fdb" is absent: the state
    // in which an interrupted replacement leaves a folder. The database comment written below
    // tells that they still count.
    ASSERT_TRUE(QFile::copy(local.Path(), server.FilePath("dados.fdb_Ant")));
    TDatabase former;
    former.Connect(server.Login("dados.fdb_Ant"));
    former.Execute("COMMENT ON DATABASE IS 'valid until replaced'");
    former.Disconnect();
    const TDatabaseLogin login = server.Login("dados.fdb");
    EXPECT_TRUE(SetWorkstationSetting("DBPATH", login.database) && SetWorkstationSetting("DBUser", login.user)
                && SetWorkstationSetting("DBPass", login.password));
    // Whichever it was: nobody has to look for a restore that was none.
    answers.Expect("Um restauro, uma reparação ou uma atualização dos dados foi interrompida");
    EXPECT_TRUE(ConnectDatabase());
}

TEST_F(Connection, VersionsAreComparedNumberByNumber)
{
    // Parts are compared as numbers: 2.5.10 is above 2.5.9 because 10 > 9, although as text it
    // would come first. A version that lacks a part is below one that has it, as 2.5 against
    // 2.5.2, and a dot at the end changes nothing.
    const struct
    {
        const char *version;
        const char *minimum;
        bool enough;
    } cases[] = {{"2.5.9.27139", "2.5.2.", true}, {"2.5.10", "2.5.9", true},  {"10.0", "9.5", true},
                 {"2.5", "2.5.2", false},         {"3.0.11", "3.0.11", true}, {"???", "1.0", false}};
    for (const auto &c : cases)
        EXPECT_EQ(IsVersionAtLeast(c.version, c.minimum), c.enough) << c.version << " >= " << c.minimum;

    const TTestDatabase database;
    EXPECT_TRUE(CheckFBVersions("2.5.2."));
    answers.Expect("Mínima necessária: 99.0");
    EXPECT_FALSE(CheckFBVersions("99.0"));
    // Data newer than the program, 1000 against 999, are refused, whereas a program at 1001
    // accepts them.
    ExecSQL("UPDATE ZOR SET VERSAOBD = 1000");
    answers.Expect("Versão da Base de Dados (1000) diferente da necessária (999).");
    EXPECT_FALSE(CheckDBVersion(999));
    EXPECT_TRUE(CheckDBVersion(1001)) << "older data are converted";
    // ID 0 tells of a restore that did not finish. It is refused although the version, 1000, is
    // the right one.
    ExecSQL("UPDATE ZOR SET ID = 0");
    answers.Expect("Ocorreu um erro durante o último restauro.");
    EXPECT_FALSE(CheckDBVersion(1000));
}

TEST(DatabasePlace, KeepsItsCase)
{
    // A colon does not always end a server name: in the third case the second colon belongs to the
    // drive, and a location that begins with a slash has no server even if a colon follows. A port
    // after a slash stays with the server.
    const struct
    {
        const char *database;
        const char *server;
        const char *path;
    } cases[] = {
        {"Srv01:/dados/Empresa.fdb", "Srv01", "/dados/Empresa.fdb"},
        {"srv01/3055:/dados/e.fdb", "srv01/3055", "/dados/e.fdb"},
        {"SRV01:D:\\Dados\\E.FDB", "SRV01", "D:\\Dados\\E.FDB"},
        {"/home/ana/e:f.fdb", "", "/home/ana/e:f.fdb"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.database);
        EXPECT_EQ(SplitDatabasePath(c.database).server, c.server);
        EXPECT_EQ(SplitDatabasePath(c.database).path, c.path);
    }
}
