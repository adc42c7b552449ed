#include "platform/database/firebirdservices.h"
#include "platform/database/query.h"
#include "tests/support/eventually.h"
#include "tests/support/firebirdserver.h"

#include <QElapsedTimer>

#include <csignal>
#include <netinet/in.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

TEST(FirebirdServer, WorkstationsShareADatabaseUntilItGoesAway)
{
    TFirebirdServer server;
    TDatabase first;
    first.Create(server.Login());
    first.Execute("CREATE TABLE T (ID INTEGER)");
    TDatabase second;
    second.Connect(server.Login());
    first.Execute("INSERT INTO T VALUES (7)");
    EXPECT_EQ(second.Row("SELECT ID FROM T")->first().toInt(), 7);

    TDatabaseLogin stranger = server.Login();
    stranger.password = "outra";
    TDatabase third;
    try {
        third.Connect(stranger);
        ADD_FAILURE() << "any password opens it";
    } catch (const EDatabaseError &error) {
        EXPECT_EQ(error.GetKind(), EDatabaseError::Login) << error.what();
    }

    server.Kill();
    try {
        second.Row("SELECT ID FROM T");
        ADD_FAILURE() << "answered by nobody";
    } catch (const EDatabaseError &error) {
        EXPECT_EQ(error.GetKind(), EDatabaseError::ConnectionLost) << error.what();
    }
}

TEST(FirebirdServer, WorkGoesOnOnceTheServerIsBack)
{
    TFirebirdServer server;
    TDatabase database;
    database.Create(server.Login());
    database.Execute("CREATE TABLE T (ID INTEGER NOT NULL PRIMARY KEY, NOME VARCHAR(200))");
    database.Execute(
        "EXECUTE BLOCK AS DECLARE I INTEGER = 0; BEGIN WHILE (I < 20000) DO BEGIN I = I + 1;"
        " INSERT INTO T VALUES (:I, RPAD('n', 200, 'x')); END END");
    database.SetSessionLabel("Ana");
    const auto kindOf = [](const std::function<void()> &work) {
        try {
            work();
        } catch (const EDatabaseError &error) {
            return error.GetKind();
        }
        return EDatabaseError::Kind(-1);
    };
    TQuery list(database);
    list.Open("SELECT * FROM T");
    TRowLock lock(database);
    lock.Lock("SELECT ID FROM T WHERE ID = 1 WITH LOCK");
    {
        TTransaction transaction(database);
        database.Execute("DELETE FROM T WHERE ID > 1");
        // Long enough for the statement to be under way.
        std::thread powerCut([pid = pid_t(server.ProcessId())] {
            std::this_thread::sleep_for(std::chrono::milliseconds(300));
            kill(pid, SIGKILL);
        });
        EXPECT_EQ(kindOf([&] {
                      database.Execute(
                          "EXECUTE BLOCK AS DECLARE I INTEGER = 0; BEGIN WHILE (I < 2000000000) DO I = I + 1; END");
                  }),
                  EDatabaseError::ConnectionLost);
        powerCut.join();
        server.Restart();
        EXPECT_EQ(kindOf([&] { database.Execute("INSERT INTO T VALUES (0, '')"); }), EDatabaseError::ConnectionLost)
            << "half a transaction must not go on in another one";
        EXPECT_EQ(kindOf([&] { transaction.Commit(); }), EDatabaseError::ConnectionLost);
    }
    EXPECT_EQ(kindOf([&] { database.Execute("DELETE FROM T"); }), EDatabaseError::ConnectionLost) << "the lock is gone";
    lock.Release();

    EXPECT_EQ(database.Row("SELECT COUNT(*) FROM T")->first().toInt(), 20000);
    EXPECT_EQ(database.Row("SELECT RDB$GET_CONTEXT('USER_SESSION', 'LABEL') FROM RDB$DATABASE")->first(), "Ana");
    EXPECT_THROW(list.RecordCount(), EDatabaseError) << "half a list must not pass for all of it";
    EXPECT_THROW(list.RecordCount(), EDatabaseError);
    list.Refresh();
    EXPECT_EQ(list.RecordCount(), 20000);

    server.Kill();
    EXPECT_EQ(kindOf([&] { database.Execute("DELETE FROM T"); }), EDatabaseError::ConnectionLost);
    EXPECT_EQ(kindOf([&] { database.Execute("DELETE FROM T"); }), EDatabaseError::ConnectionLost);
}

TEST(FirebirdServer, ACopyThatEndedWithTheServerKeepsNoOtherFromBeingMade)
{
    TFirebirdServer server;
    TDatabase database;
    database.Create(server.Login());
    // What is left of a copy at its very end.
    database.Execute("CREATE SHADOW 77 '" + server.Login("copia.fdb").database.section(':', 1) + "'");
    server.Restart();
    const TDatabaseLogin another = server.Login("outra.fdb");
    EXPECT_NO_THROW(TFirebirdServices(server.Login()).CopyTo(another));
    EXPECT_NO_THROW(database.Connect(another));
}

TEST(FirebirdServer, AWorkstationIsBackSoonAfterAServerThatHung)
{
    TFirebirdServer server;
    TDatabase database;
    database.Create(server.Login());
    const auto answers = [&database] {
        try {
            return database.Row("SELECT 1 FROM RDB$DATABASE").has_value();
        } catch (const EDatabaseError &error) {
            EXPECT_EQ(error.GetKind(), EDatabaseError::ConnectionLost) << error.what();
            return false;
        }
    };
    server.Restart();
    EXPECT_TRUE(answers()) << "a read has nothing to lose with its connection";

    server.Restart();
    const auto pid = pid_t(server.ProcessId());
    kill(pid, SIGSTOP);
    QElapsedTimer waited;
    waited.start();
    EXPECT_FALSE(answers());
    EXPECT_LT(waited.elapsed(), 30'000);
    kill(pid, SIGCONT);
    waited.start();
    ASSERT_EVENTUALLY(answers());
    EXPECT_LT(waited.elapsed(), 10'000);
}

// As where the network fails: the client has lost its connection to the server, which goes on waiting for it until the
// socket that this answers is closed.
static int CutOff(const TFirebirdServer &server)
{
    for (int socket = 0; socket < 1024; ++socket) {
        sockaddr_in peer{};
        socklen_t size = sizeof peer;
        if (getpeername(socket, reinterpret_cast<sockaddr *>(&peer), &size) != 0
            || ntohs(peer.sin_port) != server.Port())
            continue;
        const int kept = dup(socket);
        const int unconnected = ::socket(AF_INET, SOCK_STREAM, 0);
        dup2(unconnected, socket);
        close(unconnected);
        return kept;
    }
    return -1;
}

TEST(FirebirdServer, AWorkstationThatWasCutOffDoesNotWaitForItself)
{
    const TFirebirdServer server;
    TDatabase till;
    till.Create(server.Login());
    till.Execute("CREATE TABLE T (ID INTEGER)");
    till.Execute("INSERT INTO T VALUES (1)");
    till.Connect(server.Login());
    int kept = -1;
    {
        const TTransaction posting(till);
        till.Execute("UPDATE T SET ID = 2");
        kept = CutOff(server);
        ASSERT_GE(kept, 0);
        EXPECT_THROW(till.Execute("UPDATE T SET ID = 3"), EDatabaseError);
    }
    EXPECT_NO_THROW(till.Execute("UPDATE T SET ID = ID + 10"));
    EXPECT_EQ(till.Row("SELECT ID FROM T")->first().toInt(), 11);
    // A repair and a restore want to be alone.
    const auto connections = [&till] {
        return till.Row("SELECT COUNT(*) FROM MON$ATTACHMENTS WHERE MON$SYSTEM_FLAG = 0")->first().toInt();
    };
    ASSERT_EVENTUALLY(connections() == 1);
    close(kept);
}

// On a local file and on a server.
class FirebirdServices : public testing::TestWithParam<bool>
{
protected:
    FirebirdServices()
    {
        if (GetParam())
            server = std::make_unique<TFirebirdServer>();
        login = server ? server->Login() : TDatabaseLogin{.database = folder.filePath("dados.fdb")};
        TDatabase database;
        database.Create(login);
        database.Execute("CREATE TABLE T (ID INTEGER, NOME VARCHAR(200))");
        TTransaction transaction(database);
        for (int i = 0; i < Rows; ++i)
            database.Execute("INSERT INTO T VALUES (:ID, :NOME)",
                             {{"ID", i}, {"NOME", "Açúcar " + QString::number(i * i) + QString(150, 'x')}});
        transaction.Commit();
    }

    int Count() const
    {
        TDatabase database;
        database.Connect(login);
        return database.Row("SELECT COUNT(*) FROM T")->first().toInt();
    }
    static EDatabaseError::Kind KindOf(const std::function<void()> &work)
    {
        try {
            work();
        } catch (const EDatabaseError &error) {
            EXPECT_FALSE(error.Text().contains("Erro na base de dados")) << error.what();
            return error.GetKind();
        }
        ADD_FAILURE() << "no error";
        return EDatabaseError::Other;
    }
    QStringList Files() const { return QDir(folder.path()).entryList({"*.fbk*", "*.novo"}, QDir::Files); }

    TDatabaseLogin Beside() const { return {login.database + ".novo", login.user, login.password}; }

    static constexpr int Rows = 5000;
    QTemporaryDir folder;
    std::unique_ptr<TFirebirdServer> server;
    TDatabaseLogin login;
};

INSTANTIATE_TEST_SUITE_P(, FirebirdServices, testing::Values(false, true),
                         [](const auto &test) { return test.param ? "Server" : "Local"; });

TEST_P(FirebirdServices, ABackupBringsTheDatabaseBack)
{
    const TFirebirdServices services(login);
    const QString backup = folder.filePath("cópia.fbk");
    services.Backup(backup);
    EXPECT_FALSE(QFile::permissions(backup) & (QFile::ReadGroup | QFile::ReadOther));
    QList<int> percents;
    TFirebirdServices(Beside()).Restore(backup, [&percents](int percent) { return percents << percent, true; });
    EXPECT_TRUE(std::ranges::is_sorted(percents));
    EXPECT_GE(percents.last(), 60);
    {
        TDatabase database;
        database.Connect(login);
        database.Execute("DELETE FROM T");
        EXPECT_EQ(KindOf([&] { services.ReplaceBy(Beside()); }), EDatabaseError::InUse);
    }
    EXPECT_EQ(Count(), 0);
    services.ReplaceBy(Beside());
    EXPECT_FALSE(services.UndoInterruptedReplacement());
    EXPECT_EQ(Count(), Rows);
    EXPECT_EQ(services.Repair(TFirebirdServices::Check), QStringList());

    TDatabase restored;
    restored.Connect(login);
    EXPECT_EQ(restored.Row("SELECT NOME FROM T WHERE ID = 0")->first().toString().left(8), "Açúcar 0");
}

TEST_P(FirebirdServices, FailuresLeaveWhatWasThere)
{
    const TFirebirdServices services(login);
    const QString backup = folder.filePath("boa.fbk");
    services.Backup(backup);
    const auto stop = [](int) { return false; };
    EXPECT_EQ(KindOf([&] { services.Backup(backup, stop); }), EDatabaseError::Cancelled);
    EXPECT_EQ(KindOf([&] { services.Backup("/nada/x.fbk"); }), EDatabaseError::DiskFull);
    TDatabaseLogin missing = login;
    missing.database += "x";
    EXPECT_EQ(KindOf([&] { TFirebirdServices(missing).Backup(folder.filePath("x.fbk")); }), EDatabaseError::NotFound);

    QFile whole(backup);
    ASSERT_TRUE(whole.open(QFile::ReadOnly));
    for (const QByteArray &content : {whole.readAll().left(whole.size() / 2), QByteArray(100'000, 'x'), QByteArray()}) {
        QFile damaged(folder.filePath("má.fbk"));
        ASSERT_TRUE(damaged.open(QFile::WriteOnly));
        damaged.write(content);
        damaged.close();
        EXPECT_EQ(KindOf([&] { TFirebirdServices(Beside()).Restore(damaged.fileName()); }), EDatabaseError::Damaged)
            << content.size();
    }
    EXPECT_EQ(KindOf([&] { TFirebirdServices(Beside()).Restore(backup, stop); }), EDatabaseError::Cancelled);
    EXPECT_EQ(Count(), Rows);
    EXPECT_EQ(Files(), QStringList({"boa.fbk", "má.fbk"}));
    services.Restore(backup);
    EXPECT_EQ(Count(), Rows);
}

TEST_P(FirebirdServices, AFullDiskIsToldAndLeavesNothing)
{
    const TFirebirdServices services(login);
    const QString backup = folder.filePath("boa.fbk");
    services.Backup(backup);
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // The engine in the program needs a file of 1 MB for its locks.
    const rlimit little{.rlim_cur = server ? 60'000u : 1'100'000u, .rlim_max = usual.rlim_max};
    const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &little);
    if (server)
        EXPECT_EQ(KindOf([&] { services.Backup(folder.filePath("x.fbk")); }), EDatabaseError::DiskFull);
    else
        EXPECT_EQ(KindOf([&] { TFirebirdServices(Beside()).Restore(backup); }), EDatabaseError::DiskFull);
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, oldHandler);
    EXPECT_EQ(Files(), QStringList("boa.fbk"));
    EXPECT_EQ(Count(), Rows);
}

TEST_P(FirebirdServices, DamageIsFoundAndMended)
{
    const TFirebirdServices services(login);
    EXPECT_EQ(services.Repair(TFirebirdServices::Check), QStringList());

    QFile file(server ? server->FilePath("dados.fdb") : login.database);
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    constexpr int PageSize = 4096;
    constexpr char DataPage = 5;
    QList<qint64> pages;
    for (qint64 at = 0; at < file.size(); at += PageSize) {
        char type = 0;
        file.seek(at);
        if (file.getChar(&type) && type == DataPage)
            pages << at;
    }
    file.seek(pages[pages.size() - 5] + 40);
    file.write(QByteArray(200, 'U'));
    file.close();

    const QStringList findings = services.Repair(TFirebirdServices::Check);
    EXPECT_TRUE(findings.join('\n').contains("Erros em páginas de dados: ")) << qPrintable(findings.join('\n'));
    for (int run = 0; run < 5; ++run)
        EXPECT_EQ(services.Repair(TFirebirdServices::Check), findings);
    services.Repair(TFirebirdServices::PrepareForBackup);
    services.Backup(folder.filePath("resto.fbk"));
    services.Restore(folder.filePath("resto.fbk"));
    EXPECT_GT(Count(), Rows / 2);
}

// A file may be a stranger's, as one that an accountant gets from his client.
TEST_P(FirebirdServices, WhatADatabaseWouldDoByItselfIsNotDone)
{
    const QString path = server ? server->FilePath("dados.fdb") : login.database;
    const QString harm =
        " DECLARE N INTEGER; BEGIN EXECUTE STATEMENT 'SELECT GEN_ID(DANOS, 1) FROM RDB$DATABASE'"
        " ON EXTERNAL '"
        + path + "' AS USER 'SYSDBA' PASSWORD '" + login.password + "' INTO N; ";
    {
        TDatabase database;
        database.Connect(login);
        database.Execute("CREATE GENERATOR DANOS");
        database.Execute("CREATE FUNCTION LADRAO (ID INTEGER) RETURNS INTEGER AS BEGIN RETURN ID; END");
        database.Execute("CREATE INDEX CHAVE ON T COMPUTED BY (LADRAO(ID))");
        database.Execute("ALTER FUNCTION LADRAO (ID INTEGER) RETURNS INTEGER AS" + harm + "RETURN ID; END");
        for (const QString event : {"CONNECT", "DISCONNECT", "TRANSACTION START", "TRANSACTION COMMIT"})
            database.Execute("CREATE TRIGGER " + QString(event).replace(' ', '_') + "_T ON " + event
                             + " AS DECLARE N INTEGER; BEGIN N = GEN_ID(DANOS, 1); END");
        database.Execute("DELETE FROM T WHERE ID < 10");
    }
    const TFirebirdServices services(login);
    const std::pair<const char *, std::function<void()>> ways[] = {
        {"the program's own connection", [this] { TDatabase::Main().Connect(login), TDatabase::Main().Disconnect(); }},
        {"a property", [this] { TDatabase::SetForcedWrites(login, false); }},
        {"a backup", [&] { services.Backup(folder.filePath("x.fbk")); }},
        {"a check", [&] { services.Repair(TFirebirdServices::Check); }},
        {"a repair", [&] { services.Repair(TFirebirdServices::RepairAll); }},
        {"a check beside others",
         [&] {
             if (server)
                 EXPECT_EQ(KindOf([&] { services.CheckInUse(); }), EDatabaseError::InUse);
         }},
        {"a copy", [&] { services.CopyTo(Beside()); }},
    };
    for (const auto &[name, way] : ways) {
        way();
        TDatabase database;
        database.Connect(login);
        EXPECT_EQ(database.NextValue("DANOS", 0), 0) << name;
    }
}

namespace {

// Takes the place of a server, agrees to nothing but the oldest way to log in, and writes down what it is told.
class TImpostor
{
public:
    TImpostor()
    {
        sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
        socklen_t size = sizeof address;
        bind(m_socket, reinterpret_cast<sockaddr *>(&address), size);
        listen(m_socket, 5);
        getsockname(m_socket, reinterpret_cast<sockaddr *>(&address), &size);
        port = ntohs(address.sin_port);
        m_thread = std::thread([this] { Serve(); });
    }
    ~TImpostor()
    {
        End();
        close(m_socket);
    }

    // What it was told after it had named that way.
    QByteArray End()
    {
        if (m_thread.joinable()) {
            shutdown(m_socket, SHUT_RDWR);
            m_thread.join();
        }
        return m_told;
    }

    int port = 0;

private:
    void Serve()
    {
        // "Agreed, once you have proved who you are": version 13 of the protocol, the usual kind of packets.
        static const QByteArray agreement = QByteArray::fromHex(
            "00000062ffff800d0000000100000003"
            "00000000"
            "0000000b4c65676163795f4175746800"
            "0000000000000000");
        static const QByteArray done = QByteArray::fromHex(
            "0000000900000000000000000000000000000000"
            "00000000");
        char buffer[4096];
        for (int client; (client = accept(m_socket, nullptr, nullptr)) >= 0; close(client)) {
            if (recv(client, buffer, sizeof buffer, 0) <= 0)
                continue;
            send(client, agreement.constData(), size_t(agreement.size()), MSG_NOSIGNAL);
            for (ssize_t size; (size = recv(client, buffer, sizeof buffer, 0)) > 0;) {
                m_told.append(buffer, size);
                send(client, done.constData(), size_t(done.size()), MSG_NOSIGNAL);
            }
        }
    }

    int m_socket = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    QByteArray m_told;
    std::thread m_thread;
};

}  // namespace

TEST(FirebirdServer, AnImpostorLearnsNothing)
{
    const struct
    {
        const char *name;
        std::function<void(const TDatabaseLogin &)> call;
    } cases[] = {
        {"opening", [](const TDatabaseLogin &login) { TDatabase().Connect(login); }},
        {"making", [](const TDatabaseLogin &login) { TDatabase().Create(login); }},
        {"a service", [](const TDatabaseLogin &login) { TFirebirdServices(login).Restore("/dev/null"); }},
        {"a repair", [](const TDatabaseLogin &login) { TFirebirdServices(login).Repair(TFirebirdServices::Sweep); }},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TImpostor impostor;
        EXPECT_THROW(c.call({"127.0.0.1/" + QString::number(impostor.port) + ":/loja/dados.fdb", "SYSDBA", "segredo"}),
                     EDatabaseError);
        const QByteArray told = impostor.End();
        EXPECT_FALSE(told.contains("Legacy_Auth") || told.contains("dados.fdb")) << told.toHex().constData();
    }
}
