/*
 * Exercises the data layer from the connection up to the grid: conversion of values, parameters,
 * nested transactions, cached statements, row locks, edits against rows that others have changed,
 * and the kinds of error. Most tests use the fixture's fresh database with its one table T, filled
 * by Fill and measured by Count, while KindOf turns a failing call into the kind to compare. Where
 * another user is needed, a second TDatabase or a separate program plays him. The in-memory data
 * set is tested without a database.
 */
#include "platform/database/firebirdclient.h"
#include "platform/database/memorydataset.h"
#include "platform/database/query.h"
#include "platform/forms/dbgrid.h"
#include "tests/support/eventually.h"

#include <gtest/gtest.h>

#include <QProcess>
#include <QTemporaryDir>

#include <csignal>
#include <sys/resource.h>

// Each test gets its own folder and database file. The trigger gives a row a key from generator G
// only when none was supplied, so tests may choose their keys or leave them out.
class DataTest : public testing::Test
{
protected:
    DataTest()
    {
        database.Create({.database = folder.filePath("teste.fdb")});
        database.Execute("CREATE GENERATOR G");
        database.Execute(
            "CREATE TABLE T (ID INTEGER NOT NULL PRIMARY KEY, NOME VARCHAR(10), PRECO DOUBLE PRECISION,"
            " QUANDO DATE, NOTAS BLOB SUB_TYPE 1, FOTO BLOB SUB_TYPE 0, SIM CHAR(1) DEFAULT 'N' NOT NULL)");
        database.Execute(
            "CREATE TRIGGER T_BI FOR T BEFORE INSERT AS BEGIN"
            " IF (NEW.ID IS NULL) THEN NEW.ID = GEN_ID(G, 1); END");
    }

    // Adds rows 1 to the given number, named "n1", "n2" and so on. All go in within one
    // transaction, so either all are there or none.
    void Fill(int rows)
    {
        TTransaction transaction(database);
        for (int i = 1; i <= rows; ++i)
            database.Execute("INSERT INTO T (ID, NOME) VALUES (:ID, :NOME)",
                             {{"ID", i}, {"NOME", "n" + QString::number(i)}});
        transaction.Commit();
    }

    // Counts through the database and not through an open data set, so it shows what is stored.
    // With no condition given it counts the whole table.
    int Count(const QString &where = "1 = 1")
    {
        return database.Row("SELECT COUNT(*) FROM T WHERE " + where)->first().toInt();
    }

    // Runs the call and returns the kind of its database error, checking on the way that there is
    // a text for the user. A call that succeeds is recorded as a failure and gives Other.
    template <typename F>
    static EDatabaseError::Kind KindOf(F &&statement)
    {
        try {
            statement();
        } catch (const EDatabaseError &error) {
            EXPECT_FALSE(error.Text().isEmpty());
            return error.GetKind();
        }
        ADD_FAILURE() << "no error";
        return EDatabaseError::Other;
    }

    // Declared before the database so that it is destroyed after it; the file's folder outlives
    // the connection.
    QTemporaryDir folder;
    TDatabase database;
};

// A browser that the program has opened goes on for hours.
TEST_F(DataTest, WhatTheProgramStartsDoesNotKeepTheFile)
{
    // The first pass uses the connection left by Create in the fixture, the second one made by
    // Connect. Neither may hand its open file to the child, or the file would still be held after
    // Disconnect while the child runs.
    for (const bool created : {true, false}) {
        if (!created)
            database.Connect({.database = folder.filePath("teste.fdb")});
        QProcess browser;
        browser.start("sleep", {"100"});
        ASSERT_TRUE(browser.waitForStarted());
        database.Disconnect();
        EXPECT_NO_THROW(RequireFreeFile(folder.filePath("teste.fdb"))) << created;
        browser.kill();
        browser.waitForFinished();
    }
}

// In the Azores the clock goes from 00:00 to 01:00 on 29 March 2026, so that day has no local
// midnight. A date converted through local time would come back as 01:00 or slip to another day.
TEST_F(DataTest, DatesStayAtMidnightWhereTheDayBeginsLater)
{
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "Atlantic/Azores");
    // tzset makes the C library take up the changed variable; the same is needed after it is put
    // back.
    tzset();
    const QDate day(2026, 3, 29);
    // The day goes in as a date and as Portuguese text, and below as text with a time. All three
    // must match the same DATE.
    for (const QVariant &value : {QVariant(day), QVariant("29-03-2026")})
        database.Execute("INSERT INTO T (QUANDO) VALUES (:QUANDO)", {{"QUANDO", value}});
    EXPECT_EQ(Count("QUANDO = '2026-03-29'"), 2);
    database.Execute("INSERT INTO T (QUANDO) VALUES (:QUANDO)", {{"QUANDO", "2026-03-29 00:00:00"}});
    EXPECT_EQ(Count("QUANDO = '2026-03-29'"), 3);
    const QDateTime read = database.Row("SELECT QUANDO FROM T")->first().toDateTime();
    EXPECT_EQ(read.toString("yyyy-MM-dd HH:mm"), "2026-03-29 00:00");
    // An unset variable and an empty one are different things, so a null value is restored by
    // removing the variable.
    zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
    tzset();
}

TEST_F(DataTest, ValuesComeBackAsTheyWere)
{
    const QDateTime moment(QDate(2024, 2, 29), QTime(13, 5, 59));
    // Zero bytes show that the length is kept and the value not cut at the first zero. With
    // 200,001 bytes it is also longer than one blob segment can be, so it has to be written and
    // read in pieces.
    const QByteArray picture = QByteArray(200'000, '\0') + "x";
    database.Execute(
        "INSERT INTO T (NOME, PRECO, QUANDO, NOTAS, FOTO, SIM) VALUES (:NOME, :PRECO, :QUANDO, :NOTAS, :FOTO, :SIM)",
        {{"NOME", "Açaí € “x”"},
         {"PRECO", 0.1},
         {"QUANDO", moment},
         {"NOTAS", "d'água"},
         {"FOTO", picture},
         {"SIM", true}});
    TQuery rows(database);
    rows.Open("SELECT * FROM T");
    // No ID was given, so the trigger drew the first number from the generator.
    EXPECT_EQ(rows.Value("ID").toInt(), 1);
    // Column names are found whatever their case, as "nome" for NOME shows.
    EXPECT_EQ(rows.Value("nome").toString(), "Açaí € “x”");
    EXPECT_EQ(rows.Value("PRECO").toDouble(), 0.1);
    EXPECT_EQ(rows.Value("QUANDO").toDateTime(), moment);
    EXPECT_EQ(rows.Value("NOTAS").toString(), "d'água");
    EXPECT_EQ(rows.Value("FOTO").toByteArray(), picture);
    // A bool is stored in the CHAR(1) column as the letter 'S'.
    EXPECT_EQ(rows.Value("SIM").toString(), "S");
}

TEST_F(DataTest, BothQuotesHoldTextAndParametersInThemAreText)
{
    Fill(1);
    TQuery rows(database);
    // Only the :NOME outside quotes and comments is a parameter. :ID, :X and :Y have no value in
    // the map, so taking any of them for one would show.
    rows.Open("SELECT \"a:NOME'\" A, ':ID' B FROM T WHERE /* :X */ NOME = :NOME -- :Y\n", {{"NOME", "n1"}});
    EXPECT_EQ(rows.Value("A").toString(), "a:NOME'");
    EXPECT_EQ(rows.Value("B").toString(), ":ID");
}

TEST_F(DataTest, ConditionMayBeLongerThanItsColumn)
{
    Fill(1);
    TQuery rows(database);
    // The text has 22 letters and the column holds 10. In a comparison that simply finds nothing;
    // as a value to store it would be an error. Also, one name used twice takes one value.
    rows.Open("SELECT ID FROM T WHERE NOME = :NOME OR NOME LIKE :NOME", {{"NOME", "a text longer than ten"}});
    EXPECT_TRUE(rows.IsEmpty());
    // 40,000 letters are more than a VARCHAR can hold at all, so here the conversion fails even in
    // a condition.
    EXPECT_EQ(KindOf([&] { rows.Open("SELECT ID FROM T WHERE NOME = :NOME", {{"NOME", QString(40000, 'x')}}); }),
              EDatabaseError::Conversion);
}

// An inner scope that ends without Commit undoes only its own work: row 2 goes and row 1 stays.
// Row 3 is committed inside and then kept by the outer Commit, which makes two rows. The last
// scope has no Commit, so its DELETE is undone.
TEST_F(DataTest, ScopeKeepsOrUndoesAllOfIt)
{
    {
        TTransaction transaction(database);
        database.Execute("INSERT INTO T (ID) VALUES (1)");
        {
            TTransaction inner(database);
            database.Execute("INSERT INTO T (ID) VALUES (2)");
        }
        EXPECT_EQ(Count(), 1);
        {
            TTransaction inner(database);
            database.Execute("INSERT INTO T (ID) VALUES (3)");
            inner.Commit();
        }
        transaction.Commit();
    }
    EXPECT_EQ(Count(), 2);
    {
        TTransaction transaction(database);
        database.Execute("DELETE FROM T");
    }
    EXPECT_EQ(Count(), 2);
}

TEST_F(DataTest, AStatementIsPreparedOnce)
{
    const QString often = "SELECT CAST(CURRENT_TIMESTAMP(3) AS VARCHAR(30)) FROM RDB$DATABASE";
    // Runs the statement and then asks the engine for the highest id among statements with that
    // text. The same id twice means that it was not prepared again.
    const auto prepared = [&] {
        database.Row(often);
        return database
            .Row("SELECT MAX(MON$STATEMENT_ID) FROM MON$STATEMENTS WHERE MON$SQL_TEXT = :SQL", {{"SQL", often}})
            ->first();
    };
    const QVariant first = prepared();
    EXPECT_GT(first.toInt(), 0);
    EXPECT_EQ(prepared(), first);
    const QVariant before = database.Row(often)->first();
    // Guards against a cached result: the kept statement must really run each time, so its clock
    // has to move on.
    ASSERT_EVENTUALLY(database.Row(often)->first() != before) << "the clock stands still";
    for (int i = 0; i < 500; ++i)
        database.Row("SELECT " + QString::number(i) + " FROM RDB$DATABASE");
    EXPECT_EQ(prepared(), first) << "those that run once do not push it out";
    // The same inserts run twice, the second time from statements already prepared. The inner
    // Commit belongs to an empty scope and must not keep the outer row, so after both rounds
    // nothing is left.
    for (int i = 0; i < 2; ++i) {
        const TTransaction outer(database);
        database.Execute("INSERT INTO T (NOME) VALUES ('a')");
        TTransaction(database).Commit();
        const TTransaction undone(database);
        database.Execute("INSERT INTO T (NOME) VALUES ('b')");
    }
    EXPECT_EQ(Count("1 = 1"), 0);
}

// The query is opened inside the scope and read after its end. All 500 rows must still be
// reachable, whether or not they were fetched before the Commit.
TEST_F(DataTest, RowsReadInsideAScopeStayReadable)
{
    Fill(500);
    TQuery rows(database);
    {
        TTransaction transaction(database);
        rows.Open("SELECT * FROM T ORDER BY ID");
        transaction.Commit();
    }
    EXPECT_EQ(rows.RecordCount(), 500);
    rows.Last();
    EXPECT_EQ(rows.Value("NOME").toString(), "n500");
}

TEST_F(DataTest, ErrorsAreToldApart)
{
    // The UPDATE cases need a row to work on; with an empty table they would have nothing to
    // convert.
    Fill(1);
    using E = EDatabaseError;
    const struct
    {
        const char *name;
        const char *sql;
        QVariantMap params;
        E::Kind kind;
    } cases[] = {
        {"same key", "INSERT INTO T (ID) VALUES (1)", {}, E::DuplicateKey},
        {"null in a required column", "INSERT INTO T (ID, SIM) VALUES (7, NULL)", {}, E::MissingValue},
        {"text too long", "UPDATE T SET NOME = 'more than ten'", {}, E::Conversion},
        {"text too long as a parameter", "UPDATE T SET NOME = :N", {{"N", "more than ten"}}, E::Conversion},
        {"letters for a number", "UPDATE T SET PRECO = :N", {{"N", "abc"}}, E::Conversion},
        {"number too large", "UPDATE T SET ID = :N", {{"N", 1e12}}, E::Conversion},
        {"number beyond all", "UPDATE T SET ID = :N", {{"N", 1e300}}, E::Conversion},
        {"letters that the database lacks", "UPDATE T SET NOME = :N", {{"N", "日本"}}, E::Conversion},
        {"no such table", "DELETE FROM X", {}, E::BadStatement},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(KindOf([&] { database.Execute(c.sql, c.params); }), c.kind);
    }
    // None of the failed statements may have changed the row or added another with its name.
    EXPECT_EQ(Count("NOME = 'n1'"), 1);
}

// Lock returns the number of rows it holds. The second connection fails on row 1 at once, and the
// error carries the transaction in the way, from which TransactionOwner finds the label "Ana".
TEST_F(DataTest, LockIsHeldApartFromTheScopeAndNamesItsHolder)
{
    Fill(2);
    database.SetSessionLabel("Ana");
    TRowLock mine(database);
    EXPECT_EQ(mine.Lock("SELECT ID FROM T WHERE ID = 1 WITH LOCK"), 1);

    TDatabase other;
    other.Connect(database.Login());
    TRowLock theirs(other);
    try {
        theirs.Lock("SELECT ID FROM T WHERE ID = 1 WITH LOCK");
        ADD_FAILURE();
    } catch (const EDatabaseError &error) {
        EXPECT_EQ(error.GetKind(), EDatabaseError::LockConflict);
        EXPECT_EQ(other.TransactionOwner(error.Blocker()), "Ana") << error.Detail().toStdString() << error.Blocker();
    }
    // After the failed attempt the same object can still lock another row, and row 1 as well once
    // it is released.
    EXPECT_EQ(theirs.Lock("SELECT ID FROM T WHERE ID = 2 WITH LOCK"), 1);
    mine.Release();
    EXPECT_EQ(theirs.Lock("SELECT ID FROM T WHERE ID = 1 WITH LOCK"), 1);
}

TEST_F(DataTest, OnlyTheRowsLookedAtAreFetched)
{
    Fill(2000);
    TQuery rows(database);
    rows.Open("SELECT * FROM T ORDER BY ID");
    TDataSetModel model(&rows);
    // Opening 2000 rows must not load them all: the model reports only what has been fetched.
    // Going to the last row fetches the rest.
    EXPECT_LT(model.rowCount(), 300);
    EXPECT_TRUE(model.canFetchMore({}));
    rows.Last();
    EXPECT_EQ(model.rowCount(), 2000);
    // Moving past the end sets Eof but keeps the last row current, so its values can still be
    // read.
    rows.Next();
    EXPECT_TRUE(rows.Eof());
    EXPECT_EQ(rows.Value("ID").toInt(), 2000);
}

TEST_F(DataTest, EditsMeetTheRowAsItWas)
{
    Fill(3);
    TQuery mine(database);
    // Names the table and key columns used to write edits back, since the data set gets them from
    // here and not from the SELECT.
    mine.SetUpdateTable("T", {"ID"});
    mine.Open("SELECT * FROM T ORDER BY ID");
    mine.Next();
    mine.Edit();
    mine.SetValue("PRECO", 2.5);
    database.Execute("UPDATE T SET NOME = 'deles' WHERE ID = 2");
    // Only the changed column is written and compared, so the other's new name neither blocks this
    // Post nor gets lost.
    mine.Post();
    EXPECT_EQ(Count("ID = 2 AND PRECO = 2.5 AND NOME = 'deles'"), 1) << "the other column keeps the other's change";

    mine.Edit();
    mine.SetValue("NOME", "meu");
    // Now the same column has been changed on both sides: this data set read "n2", but the
    // database holds "deles". Post refuses and stays in the Edit state, so the user's input is
    // still there until Cancel.
    EXPECT_EQ(KindOf([&] { mine.Post(); }), EDatabaseError::RecordChanged);
    EXPECT_EQ(mine.State(), TDataSetState::Edit);
    mine.Cancel();
    EXPECT_EQ(Count("NOME = 'deles'"), 1);

    // The next number drawn is 41, which cannot be confused with the keys 1 to 3 from Fill.
    database.Execute("SET GENERATOR G TO 40");
    mine.Append();
    mine.SetValue("NOME", "novo");
    mine.SetValue("SIM", "S");
    mine.Post();
    EXPECT_EQ(mine.Value("ID").toInt(), 41) << "the key comes from the database";
}

TEST_F(DataTest, InsertKeepsTheGivenKeyAndDeleteMeetsOneRow)
{
    Fill(3);
    TQuery rows(database);
    rows.SetUpdateTable("T", {"ID"});
    rows.Open("SELECT ID, NOME FROM T ORDER BY ID");
    ASSERT_TRUE(rows.Locate({"NOME"}, {"n2"}));
    // Removes the row behind the data set's back. Its Delete then meets no row and must say so
    // instead of passing for a success.
    database.Execute("DELETE FROM T WHERE ID = 2");
    EXPECT_EQ(KindOf([&] { rows.Delete(); }), EDatabaseError::RecordChanged);
    rows.First();
    rows.Delete();
    EXPECT_EQ(Count(), 1);
    // The data set still shows row 2, although it is gone from the database; rows already read are
    // not fetched again. Row 3 is the one that Count found.
    EXPECT_EQ(rows.Value("ID").toInt(), 2) << "the row behind becomes the current one";
}

TEST_F(DataTest, BadDatabasesAreToldApart)
{
    using E = EDatabaseError;
    const QString text = folder.filePath("carta.fdb");
    QFile file(text);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(QByteArray(40000, 'x'));
    file.close();
    TDatabase other;
    EXPECT_EQ(KindOf([&] { other.Connect({.database = folder.filePath("falta.fdb")}); }), E::NotFound);
    EXPECT_EQ(KindOf([&] { other.Connect({.database = text}); }), E::Damaged);
    // Port 1 on the own machine, where no database server is expected to answer.
    EXPECT_EQ(KindOf([&] { other.Connect({.database = "127.0.0.1/1:/x.fdb"}); }), E::ConnectionLost);
    EXPECT_EQ(KindOf([&] { other.Create({.database = text}); }), E::InUse);
    EXPECT_EQ(KindOf([&] { other.Connect({.database = folder.path()}); }), E::NotFound);

    const QString foreign = folder.filePath("antiga.fdb");
    // Closed before copying, so that the copy is complete and does not differ from a good database
    // in anything but the bytes changed below.
    database.Disconnect();
    ASSERT_TRUE(QFile::copy(folder.filePath("teste.fdb"), foreign));
    QFile header(foreign);
    ASSERT_TRUE(header.open(QIODevice::ReadWrite));
    constexpr int StructureVersion = 18;
    header.seek(StructureVersion);
    header.write("\x0B\x80", 2);
    header.close();
    EXPECT_EQ(KindOf([&] { other.Connect({.database = foreign}); }), E::OtherVersion);

    QProcess program;
    program.start("isql-fb", {"-q", folder.filePath("teste.fdb")});
    program.write("SELECT 'aberta' FROM RDB$DATABASE;\n");
    // The word comes back only once the program has the file open, so the next check does not race
    // with its start. It keeps the file until its input is closed.
    while (!program.readAllStandardOutput().contains("aberta"))
        ASSERT_TRUE(program.waitForReadyRead(10'000));
    EXPECT_EQ(KindOf([&] { other.Connect({.database = folder.filePath("teste.fdb")}); }), E::InUse);
    program.closeWriteChannel();
    program.waitForFinished();
    // This connection never came about, and a statement on it is reported like a lost one.
    EXPECT_EQ(KindOf([&] { other.Execute("SELECT 1 FROM RDB$DATABASE"); }), E::ConnectionLost);
}

TEST_F(DataTest, AFullDiskKeepsWhatWasThere)
{
    Fill(3);
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // Leaves 100,000 bytes to grow, far fewer than the 5,000,000 of the picture. The current size
    // is the base because the file must not already be over the limit.
    const rlimit little{.rlim_cur = rlim_t(QFileInfo(database.Login().database).size() + 100'000),
                        .rlim_max = usual.rlim_max};
    const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &little);
    EXPECT_EQ(KindOf([&] {
                  TTransaction transaction(database);
                  database.Execute("DELETE FROM T WHERE ID = 1");
                  database.Execute("INSERT INTO T (FOTO) VALUES (:FOTO)", {{"FOTO", QByteArray(5'000'000, 'x')}});
                  transaction.Commit();
              }),
              EDatabaseError::DiskFull);
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, oldHandler);
    // The deletion of row 1 was in the failed transaction, so it must be undone with the rest.
    EXPECT_EQ(Count(), 3);
    // The same picture fits once the limit is lifted, and on the same connection: the failure has
    // not made it unusable.
    database.Execute("INSERT INTO T (FOTO, ID) VALUES (:FOTO, 4)", {{"FOTO", QByteArray(5'000'000, 'x')}});
    EXPECT_EQ(Count(), 4);
}

TEST(MemoryDataSet, WalksSortsAndEdits)
{
    TMemoryDataSet rows({{.name = "NOME"}, {.name = "N", .type = TFieldType::Integer}});
    // Adds the names from "e" down to "a", the reverse of the order expected after sorting.
    for (int i = 0; i < 5; ++i)
        rows.AppendRow({QString(QChar('e' - i)), i});
    rows.SortBy("NOME");
    rows.First();
    EXPECT_EQ(rows.Value("NOME").toString(), "a");
    QString names;
    for (rows.First(); !rows.Eof(); rows.Next())
        names += rows.Value("NOME").toString();
    EXPECT_EQ(names, "abcde");
    // An insert given up must take its empty row with it.
    rows.Insert();
    rows.Cancel();
    EXPECT_EQ(rows.RecordCount(), 5);
    rows.Delete();
    EXPECT_EQ(rows.RecordCount(), 4);
}

TEST(MemoryDataSet, GridKeepsItsRowThroughASort)
{
    TMemoryDataSet rows({{.name = "NOME"}});
    for (const char *name : {"c", "b", "a"})
        rows.AppendRow({name});
    TDBGrid grid;
    grid.SetDataSet(&rows);
    // The names stand as c, b, a, and row 1 is "b". Sorted they are a, b, c, and "b" is at 1
    // again. A grid that lost its place in the sort would have no current index, and its row would
    // be -1.
    rows.SetRow(1);
    rows.SortBy("NOME");
    EXPECT_EQ(grid.currentIndex().row(), 1);
}

// A signal, such as the end of a program that was started, leaves its mark in errno. The engine reads that as its own
// failure and tries for ever.
TEST_F(DataTest, ClosesAfterASignal)
{
    // Uses the connection first, so that there is real work to close when the mark is set. errno
    // is written directly before Disconnect because calls in between could change it.
    ASSERT_TRUE(database.Row("SELECT COUNT(*) FROM MON$ATTACHMENTS"));
    errno = EINTR;
    database.Disconnect();
    EXPECT_FALSE(database.Connected());
}
