/*
 * Tests RunPosting, which runs a step in a transaction with the numbering and articles it names
 * locked, and repeats it after some failures. The tests cover what a refusal or an error leaves
 * behind, misuse, the wait for another workstation, and three processes on the same rows. A
 * posting that went through returns an empty verdict, so EXPECT_FALSE means success here.
 */
#include "documents/posting.h"
#include "frame/company/doctypes.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"
#include "tests/support/firebirdserver.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QProgressDialog>
#include <QTimer>

// Numbers an account entry and takes one of each article, the later key first.
static TVerdict Post()
{
    // The fixture adds articles 1 and 2 only; 0 and 99 show that a key without an article does no
    // harm.
    return RunPosting({.numbering = {ClientType::DebitEntry}, .articles = {0, 1, 2, 99}}, [](const QDateTime &) {
        InsertRow("DOC_CAB_CLI", {{"ID_EMPRESA", 1},
                                  {"CODIGO_TIPO", ClientType::DebitEntry},
                                  {"NUMERO", NextYearNumber(TNumbered::ClientDocs, ClientType::DebitEntry, 2026)}});
        ExecSQL("UPDATE ARTIGOS SET STOCK_EXISTENTE = STOCK_EXISTENTE - 1 ORDER BY ID_ARTIGO DESC");
        return TVerdict();
    });
}

class PostingTest : public testing::Test
{
protected:
    PostingTest()
    {
        // The members are built before this body runs, so the database is there for the inserts.
        // Stock is left out of the rows, and the tests count on it starting at 0.
        SetCurrentCompanyId(1);
        for (const int key : {1, 2})
            InsertRow("ARTIGOS", {{"ID_ARTIGO", key},
                                  {"ID_EMPRESA", 1},
                                  {"CODIGO_ARTIGO", key},
                                  {"REFERENCIA", key},
                                  {"DESCRICAO", "Prego"},
                                  {"DESCRICAO_ABREVIADA", "Prego"}});
    }

    static int Stock() { return ReadValue("SELECT STOCK_EXISTENTE FROM ARTIGOS WHERE ID_ARTIGO = 1").toInt(); }

    // Runs the step once the program tells the user that it waits.
    void WhenWaiting(const std::function<void(QProgressDialog &)> &step)
    {
        // Without this, a step from an earlier call would run again beside the new one.
        look.disconnect();
        // The posting blocks its caller while the dialog is up, so the step has to come from a
        // timer, which looks every 20 ms. It must be set up before the posting starts.
        QObject::connect(&look, &QTimer::timeout, [this, step] {
            if (auto *wait = qobject_cast<QProgressDialog *>(QApplication::activeModalWidget())) {
                // Stopped before the step, so that the step runs once even if it lets events
                // through.
                look.stop();
                step(*wait);
            }
        });
        look.start(20);
    }

    TTestDatabase database;
    QTimer look;
};

TEST_F(PostingTest, KeepsTheCopyOnlyWhenItIsCommitted)
{
    int tries = 0;
    int value = 0;
    const auto post = [&](const std::function<TVerdict()> &ending) {
        tries = 0;
        // The step works on a copy of value, which replaces the original only after the commit.
        return RunPosting({.articles = {1}}, value, [&](int &copy, const QDateTime &) {
            ++tries;
            ++copy;
            ExecSQL("UPDATE ARTIGOS SET STOCK_EXISTENTE = STOCK_EXISTENTE + 1 WHERE ID_ARTIGO = 1");
            return ending();
        });
    };
    EXPECT_EQ(post([] { return TRefusal{"Não"}; }).value().text, "Não");
    // A duplicate key is tried four times in all before the error gets out; a lost connection is
    // not tried again.
    for (const auto &[kind, expected] :
         {std::pair(EDatabaseError::DuplicateKey, 4), std::pair(EDatabaseError::ConnectionLost, 1)}) {
        EXPECT_THROW(post([kind]() -> TVerdict { throw EDatabaseError(kind, ""); }), EDatabaseError);
        EXPECT_EQ(tries, expected);
    }
    // The step only ever adds to both, so a sum of 0 proves that neither the copy nor the stock
    // was kept.
    EXPECT_EQ(value + Stock(), 0);

    // Two lock conflicts, then success on the third try. The results are 1 and not 3 because each
    // try starts from a fresh copy and a rolled back table.
    EXPECT_FALSE(post([&] { return tries < 3 ? throw EDatabaseError(EDatabaseError::LockConflict, "") : TVerdict(); }));
    EXPECT_EQ(value, 1);
    EXPECT_EQ(Stock(), 1);
}

TEST_F(PostingTest, RefusesMisuseAndAFullYear)
{
    // A number may be asked for only inside a posting; outside one it is a programming error and
    // throws.
    EXPECT_THROW(NextYearNumber(TNumbered::WorkSheets, ClientType::WorkSheet, 2026), std::logic_error);
    EXPECT_FALSE(Post());
    // The year is followed by six digits, so this is the last number of 2026 and the next request
    // must come back empty.
    ExecSQL("UPDATE DOC_CAB_CLI SET NUMERO = 2026999999");
    EXPECT_FALSE(RunPosting({.numbering = {ClientType::DebitEntry}}, [](const QDateTime &) {
        EXPECT_FALSE(NextYearNumber(TNumbered::ClientDocs, ClientType::DebitEntry, 2026));
        // Another year has its own count, and with nothing in it yet the first number is the given
        // 15.
        EXPECT_EQ(NextYearNumber(TNumbered::ClientDocs, ClientType::DebitEntry, 2027, 15), 2027000015);
        // Postings do not nest.
        EXPECT_THROW(Post(), std::logic_error);
        return TVerdict();
    }));
}

TEST_F(PostingTest, WaitsForAnotherWorkstationAndNamesIt)
{
    // A second connection plays the other workstation; its session label is the name that the
    // waiting user reads.
    TDatabase other;
    other.Connect(database.Login());
    other.SetSessionLabel("Ana Sousa");
    TRowLock held(other);

    held.Lock("SELECT 1 FROM ARTIGOS WHERE ID_ARTIGO = 2 WITH LOCK");
    WhenWaiting([](QProgressDialog &wait) { wait.cancel(); });
    // Cancelling the wait refuses the posting with an empty text, as the user needs no message
    // about it.
    EXPECT_EQ(Post().value().text, "");

    held.Lock("SELECT 1 FROM TIPOS_DOCUMENTO WHERE CODIGO_TIPO = 92 WITH LOCK");
    WhenWaiting([&](QProgressDialog &wait) {
        EXPECT_TRUE(wait.labelText().startsWith("Ana Sousa está a numerar"));
        // Releasing the row from within the wait lets the posting go on by itself.
        held.Release();
    });
    EXPECT_FALSE(Post());
    // Only the second posting took a piece; the cancelled one left the stock alone.
    EXPECT_EQ(Stock(), -1);
}

static const char ServerVariable[] = "POSTING_DATABASE";
static constexpr int PostingsEach = 100;

// Run only by the processes that the test below starts, with the login in the environment.
TEST(PostingWorkstation, DISABLED_Posts)
{
    const QStringList login = qEnvironmentVariable(ServerVariable).split('\n');
    TDatabase::Main().Connect({.database = login[0], .password = login[1]});
    SetCurrentCompanyId(1);
    for (int i = 0; i < PostingsEach; ++i) {
        ASSERT_FALSE(Post());
        // Without a number, so that only the article's own lock keeps it from the others.
        ASSERT_FALSE(RunPosting({.articles = {1}}, [](const QDateTime &) {
            ExecSQL("UPDATE ARTIGOS SET STOCK_EXISTENTE = STOCK_EXISTENTE - 1 WHERE ID_ARTIGO = 1");
            return TVerdict();
        }));
    }
}

TEST_F(PostingTest, ThreeWorkstationsOnTheSameRows)
{
    TFirebirdServer server;
    TDatabase::Main().Disconnect();
    ASSERT_TRUE(QFile::copy(database.Path(), server.FilePath("dados.fdb")));
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(ServerVariable, server.Login().database + "\n" + server.Login().password);
    std::array<QProcess, 3> workstations;
    for (QProcess &workstation : workstations) {
        workstation.setProcessEnvironment(environment);
        workstation.start(QCoreApplication::applicationFilePath(),
                          {"--gtest_also_run_disabled_tests", "--gtest_filter=PostingWorkstation.*"});
    }
    for (QProcess &workstation : workstations) {
        ASSERT_TRUE(workstation.waitForFinished(200'000));
        EXPECT_EQ(workstation.exitCode(), 0) << workstation.readAll().toStdString();
    }

    TDatabase::Main().Connect(server.Login());
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM DOC_CAB_CLI").toInt(), 3 * PostingsEach);
    // 3 * 100 postings from an empty year end at 2026000300, which with the same count leaves no
    // room for a number that was skipped.
    EXPECT_EQ(LastYearNumber(TNumbered::ClientDocs, ClientType::DebitEntry, 2026), 2026000000 + 3 * PostingsEach);
    // Each round takes article 1 twice, once in Post and once alone: 3 * 100 * 2 = 600 pieces. An
    // update lost between processes would leave more.
    EXPECT_EQ(Stock(), -6 * PostingsEach);
    TDatabase::Main().Disconnect();
}
