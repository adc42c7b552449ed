/*
 * Covers how a database comes into being: splitting the script into statements, creating the file
 * or the database on a server, restoring it with the usual settings, and what the schema's own
 * triggers and procedures do. The schema tests work on TDatabase::Main once a TTestDatabase
 * exists. Several tests need outside programs: gbak and gfix for the backups, and bwrap to show a
 * folder as read-only.
 */
#include "platform/database/createdatabase.h"
#include "platform/database/firebirdservices.h"
#include "platform/database/sqlscript.h"
#include "platform/files/outputfile.h"
#include "tests/support/firebirdserver.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <csignal>
#include <sys/resource.h>

// A semicolon separates statements only outside quotes and comments. Empty pieces vanish, comments
// before a statement are dropped, and those inside one are kept. SET TERM changes the terminator,
// is accepted in any case, and is not itself returned as a statement.
TEST(SqlScript, SplitsAtTheTerminatorOnly)
{
    const struct
    {
        const char *name;
        const char *script;
        QStringList statements;
    } cases[] = {
        {"nothing", "  ;\n ; ", {}},
        {"last one without terminator", "A; B", {"A", "B"}},
        {"quoted", "A 'x;''y;'; B \"--;\" ;", {"A 'x;''y;'", "B \"--;\""}},
        {"comments before a statement go, others stay",
         "-- one; two\n/* ; */ A /* ; */ 1 -- ;\n; -- end",
         {"A /* ; */ 1 -- ;"}},
        {"an apostrophe in a comment", "-- it's\nA; B", {"A", "B"}},
        {"other terminator", "SET TERM ^ ;\nBEGIN A; END^ set term ; ^ B; C", {"BEGIN A; END", "B", "C"}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(SplitSqlScript(c.script), c.statements);
    }
}

TEST(CreateDatabase, NeverTouchesAFileThatExists)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("dados.fdb");
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("outra coisa");
    file.close();
    // The existing file is not a database at all, and still the call must fail and leave its bytes
    // as they were.
    EXPECT_THROW(CreateDatabase({.database = path}), EDatabaseError);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "outra coisa");
}

TEST(CreateDatabase, LeavesNothingBehindWhenTheDiskIsFull)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("dados.fdb");
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    // Files may grow to 2,000,000 bytes, which lets the creation begin and then fail midway. The
    // hard limit stays as it was, so the soft one can be put back.
    const rlimit small{2'000'000, usual.rlim_max};
    // Without this the signal's default action would end the test program when the limit is
    // reached, and no exception would be seen.
    signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_THROW(CreateDatabase({.database = path}), EDatabaseError);
    setrlimit(RLIMIT_FSIZE, &usual);
    // The half-made file must be removed, or the next attempt would be refused because a file
    // already exists.
    EXPECT_FALSE(QFile::exists(path));
    // The next try is not in the way of the first.
    CreateDatabase({.database = path});
    EXPECT_TRUE(QFile::exists(path));
}

TEST(CreateDatabase, OnAServer)
{
    TFirebirdServer server;
    const TDatabaseLogin login = server.Login("loja.fdb");
    CreateDatabase(login);
    TDatabase database;
    database.Connect(login);
    EXPECT_EQ(database.Row("SELECT ID FROM ZOR")->first(), 1);
    database.Disconnect();
    // On a server, too, a second creation must not replace the first database.
    EXPECT_THROW(CreateDatabase(login), EDatabaseError);
}

// Reads sweep interval, page size and number of cached pages, in that order. It connects through
// TDatabase, so whatever connecting changes is already included.
static QVariantList Properties(const TDatabaseLogin &login)
{
    TDatabase database;
    database.Connect(login);
    return *database.Row("SELECT MON$SWEEP_INTERVAL, MON$PAGE_SIZE, MON$PAGE_BUFFERS FROM MON$DATABASE");
}

// ASSERT_EQ works only in a function that returns void, and it leaves just this function: after a
// failed tool the calling test goes on.
static void RunTool(const QString &tool, const QStringList &arguments)
{
    ASSERT_EQ(QProcess::execute(tool, QStringList{"-user", "SYSDBA"} + arguments), 0);
}

// What a sweep does after a kill is shown by tests/killed.
TEST(Databases, AreNeverSweptAndHavePagesThatADiskWritesWhole)
{
    TFirebirdServer server;
    const QString local = server.FilePath("loja.fdb"), older = server.FilePath("antiga.fdb");
    const QString backup = server.FilePath("antiga.fbk");
    // No automatic sweep, pages of 4096 bytes and 8192 of them cached, which is 32 MB.
    const QVariantList usual{0, 4096, 8192};
    CreateDatabase({.database = local});
    EXPECT_EQ(Properties({.database = local}), usual);

    RunTool("gbak", {"-backup", local, backup});
    // Builds a database with other settings: pages four times as large and a quarter as many
    // cached, again 32 MB.
    RunTool("gbak", {"-create", "-page_size", "16384", "-buffers", "2048", backup, older});
    RunTool("gfix", {"-housekeeping", "20000", older});
    ASSERT_TRUE(QFile::remove(backup));
    // Backed up again after gfix, and before anything connects to the file through TDatabase, so
    // the backup is taken while the interval is still 20000.
    RunTool("gbak", {"-backup", older, backup});
    // Only the connection made by Properties lies between gfix and this result, so connecting
    // turns the interval from 20000 to 0. Page size and cache stay as they were.
    EXPECT_EQ(Properties({.database = older}), QVariantList({0, 16384, 2048}));

    // Restoring, to a plain file and through a server, must give the usual values whatever the
    // backup was made with.
    for (const TDatabaseLogin &login : {TDatabaseLogin{server.FilePath("nova.fdb")}, server.Login("restaurada.fdb")}) {
        SCOPED_TRACE(login.database.toStdString());
        TFirebirdServices(login).Restore(backup);
        EXPECT_EQ(Properties(login), usual);
    }
}

TEST(Schema, GivesKeysDefaultsAndPrices)
{
    TTestDatabase file;
    TDatabase &database = TDatabase::Main();
    EXPECT_EQ(database.Row("SELECT NAC_DESCR FROM LIVRO_NACION WHERE ID_NACION = 182")->first(), "Portugal");
    EXPECT_EQ(database.Row("SELECT DESCRICAO FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = 1 AND CODIGO_TIPO = 4")->first(),
              "Nota de Crédito");

    // ACTIVO is passed as NULL on purpose: the database turns it into 'S' and hands out the key,
    // both read back by RETURNING.
    const auto article = database.Row(
        "INSERT INTO ARTIGOS (ID_EMPRESA, CODIGO_ARTIGO, DESCRICAO_ABREVIADA, REFERENCIA, ACTIVO)"
        " VALUES (1, 1, 'Martelo', 'M1', NULL) RETURNING ID_ARTIGO, ACTIVO");
    EXPECT_EQ(article->at(1), "S");
    // Counts the article's price rows. One exists right after the insert, and a new price list
    // adds one for the article already there, so the count goes from 1 to 2.
    const auto prices = [&] {
        return database.Row("SELECT COUNT(*) FROM PRECARIOS WHERE CODIGO_PRECO = " + article->at(0).toString())
            ->first()
            .toInt();
    };
    EXPECT_EQ(prices(), 1);
    database.Execute("INSERT INTO PRECARIO (ID_EMPRESA, PRECO_DESCRICAO) VALUES (1, 'Revenda')");
    EXPECT_EQ(prices(), 2);

    // Ten digits, and the same number once only.
    const QString header =
        "INSERT INTO DOC_CAB_CLI (ID_EMPRESA, CODIGO_TIPO, DCC_SRS_ID, NUMERO, DATA_EMISSAO)"
        " VALUES (1, 1, 1, 9901000001, '2026-01-05')";
    database.Execute(header);
    // 9901000001 does not fit into 32 bits, hence toLongLong.
    EXPECT_EQ(database.Row("SELECT NUMERO FROM DOC_CAB_CLI")->first().toLongLong(), 9901000001);
    EXPECT_THROW(database.Execute(header), EDatabaseError);
}

// The procedure removes the rows of company 1, but those kept under company -1 and the user must
// survive.
TEST(Schema, DeletesACompanyWhole)
{
    TTestDatabase file;
    TDatabase &database = TDatabase::Main();
    database.Execute("EXECUTE PROCEDURE DELETE_EMPRESA(1)");
    EXPECT_EQ(database.Row("SELECT COUNT(*) FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = 1")->first().toInt(), 0);
    EXPECT_GT(database.Row("SELECT COUNT(*) FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1")->first().toInt(), 0);
    EXPECT_EQ(database.Row("SELECT COUNT(*) FROM USERS")->first().toInt(), 1);
}

TEST(Schema, FirstTaxRegionSetsTheRates)
{
    TTestDatabase file;
    TDatabase &database = TDatabase::Main();
    // Puts the company back to having no tax region and no rate, so that the next change of
    // ESP_FISCAL counts as the first.
    database.Execute("UPDATE EMPRESA SET ESP_FISCAL = 0, TAXA_IVA = -1");
    database.Execute("UPDATE IVAS SET IVA_REGION = '' WHERE IVA_TAX = 0");
    // This single update does the work: the database itself picks 22 as the company's rate, moves
    // the rates to PT-MA and sets RED2 to 4. A rate inserted later without a region gets PT-MA
    // too.
    database.Execute("UPDATE EMPRESA SET ESP_FISCAL = 2");
    EXPECT_EQ(database.Row("SELECT I.IVA_TAX FROM EMPRESA E JOIN IVAS I ON I.IVA_ID = E.TAXA_IVA")->first().toInt(),
              22);
    EXPECT_EQ(database.Row("SELECT COUNT(*) FROM IVAS WHERE IVA_REGION = 'PT-MA'")->first().toInt(), 11);
    EXPECT_EQ(database.Row("SELECT IVA_TAX FROM IVAS WHERE IVA_CODE = 'RED2'")->first().toInt(), 4);
    EXPECT_EQ(database
                  .Row("INSERT INTO IVAS (ID_EMPRESA, IVA_CODE, IVA_TAX, IVA_DESCR) VALUES (1, 'X', 1, 'x')"
                       " RETURNING IVA_REGION")
                  ->first(),
              "PT-MA");
}

// Not run by itself. IsToldAsOne starts it in a second process where the folder is read-only, and
// gives it the path in DATABASE.
TEST(ReadOnlyDisk, DISABLED_IsOpened)
{
    const QString path = qEnvironmentVariable("DATABASE");
    // The inner try looks at the error's kind and text and then throws it on, so EXPECT_THROW
    // still sees it. If Connect succeeds, nothing is thrown and the test fails.
    EXPECT_THROW(
        try { TDatabase().Connect({.database = path}); } catch (const EDatabaseError &error) {
            EXPECT_EQ(error.GetKind(), EDatabaseError::NoPermission);
            EXPECT_TRUE(error.Text().contains("só deixa ler")) << error.what();
            throw;
        },
        EDatabaseError);
    EXPECT_TRUE(SaveFailure(path, EROFS).contains("só deixa ler"));
}

// The system leaves a disk like this on which it has met errors. Nobody's permissions are at fault.
TEST(ReadOnlyDisk, IsToldAsOne)
{
    // A trial run. execute also gives a value other than 0 when the program is missing, so the
    // test is skipped in that case as well.
    if (QProcess::execute("bwrap", {"--dev-bind", "/", "/", "true"}) != 0)
        GTEST_SKIP() << "No program can be confined here.";
    const QTemporaryDir disk;
    const QString path = disk.filePath("dados.fdb");
    // Made while the folder can still be written; only the second process sees it as read-only.
    CreateDatabase({.database = path});
    qputenv("DATABASE", path.toUtf8());
    // Starts this same test program inside bwrap, limited to the disabled test. Its exit code is 0
    // only if that test passes.
    EXPECT_EQ(QProcess::execute("bwrap", {"--dev-bind", "/", "/", "--ro-bind", disk.path(), disk.path(),
                                          QCoreApplication::applicationFilePath(), "--gtest_also_run_disabled_tests",
                                          "--gtest_filter=ReadOnlyDisk.DISABLED_IsOpened"}),
              0);
}
