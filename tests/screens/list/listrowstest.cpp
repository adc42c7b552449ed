/*
 * Runs TListRows against a real database: a table of 1000 numbered rows is made anew for each test
 * and read in pages through Open(). The tests move, search, insert and delete by row number, and
 * compare what the rows hold with what the table holds. Several of them turn on what identifies a
 * row, be it the table's key, a given one or none. The last test leaves TListRows aside and asks
 * TListSelect for sums.
 */
#include "frame/data/sql.h"
#include "screens/list/listrows.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QTest>

class ListRowsTest : public testing::Test
{
protected:
    ListRowsTest()
    {
        ExecSQL("CREATE TABLE T (ID INTEGER NOT NULL PRIMARY KEY, NOME VARCHAR(20), PAI INTEGER)");
        TTransaction transaction;
        // NOME goes round from n0 to n9, so each name has 100 rows. PAI is half the ID, rounded
        // down: 2 and 3 share parent 1, and ID 1 gets 0, which no row has.
        for (int i = 1; i <= 1000; ++i)
            ExecSQL("INSERT INTO T VALUES (:ID, :NAME, :PARENT)",
                    {{"ID", i}, {"NAME", "n" + QString::number(i % 10)}, {"PARENT", i / 2}});
        transaction.Commit();
    }

    void Open(TListRows &rows, const QString &sql = {}, const QStringList &order = {"ID"})
    {
        TListSelect select;
        select.SetSource("T", sql);
        select.order = order;
        rows.SetSelect(select, "T", {});
        rows.Open();
    }

    TTestDatabase database;
};

TEST_F(ListRowsTest, RowsKeepTheirPlaceWhileOthersWork)
{
    TListRows rows;
    Open(rows);
    EXPECT_LT(rows.FetchedCount(), 200);
    EXPECT_TRUE(QTest::qWaitFor([&] { return rows.Count() == 1000; }));

    TDatabase other;
    other.Connect(database.Login());
    other.Execute("INSERT INTO T VALUES (0, 'novo', 0)");
    other.Execute("DELETE FROM T WHERE ID = 500");
    // Rows count from 0, so 499 is ID 500. The new ID 0 would push all rows down by one if places
    // were counted afresh.
    rows.SetRow(499);
    EXPECT_TRUE(rows.Value("ID").isNull()) << "the deleted row";
    EXPECT_FALSE(rows.Reread());
    rows.Next();
    EXPECT_EQ(rows.Value("ID").toInt(), 501);
    rows.Last();
    EXPECT_EQ(rows.Value("ID").toInt(), 1000);
}

TEST_F(ListRowsTest, RowsWithoutAKeyOfTheirOwnAreAllThere)
{
    // IDs 2 to 1000 have a parent that exists, which gives 999 pairs. In the left join only F.ID 1
    // finds a T (ID 1000), and the other 999 rows have an empty key.
    const struct
    {
        const char *name;
        QString sql;
        int count;
    } cases[] = {
        {"a join repeats the key", "SELECT T.* FROM T JOIN T F ON F.PAI = T.ID", 999},
        {"a join leaves it empty", "SELECT T.*, F.ID AS FID FROM T F LEFT JOIN T ON T.ID = F.ID + 999", 1000},
        {"a group has none", "SELECT NOME, COUNT(*) FROM T GROUP BY NOME", 10},
        {"a union has none", "SELECT NOME FROM T UNION ALL SELECT NOME FROM T", 2000},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TListRows rows;
        Open(rows, c.sql, {"NOME"});
        EXPECT_EQ(rows.RecordCount(), c.count);
    }
}

TEST_F(ListRowsTest, FindsTheNextOneAcrossPages)
{
    TListRows rows;
    Open(rows, {}, {"NOME", "ID DESC"});
    ASSERT_TRUE(rows.Find("NOME", "N7"));
    EXPECT_EQ(rows.Value("ID").toInt(), 997);
    ASSERT_TRUE(rows.Find("NOME", "n7", true));
    EXPECT_EQ(rows.Value("ID").toInt(), 987);
    // Without the third argument the search begins at the top: going on from 987 it would meet 507
    // before 500.
    ASSERT_TRUE(rows.Find("ID", "50"));
    EXPECT_EQ(rows.Value("ID").toInt(), 500);
    ASSERT_TRUE(rows.Find("ID", "50", true));
    EXPECT_EQ(rows.Value("ID").toInt(), 50);
    EXPECT_FALSE(rows.Find("NOME", "x"));
    EXPECT_EQ(rows.Value("ID").toInt(), 50);
}

TEST_F(ListRowsTest, FindsEachOfRowsThatAreSortedAlike)
{
    // Alike for the order, whatever else they hold.
    ExecSQL("UPDATE T SET PAI = 7");
    TListRows rows;
    Open(rows, {}, {"PAI"});
    for (const auto &[typed, count] : {std::pair{"N7", 100}, {"N", 1000}}) {
        int reached = 0;
        // The limit of 2000 ends a search that goes round in circles.
        for (bool found = rows.Find("NOME", typed); found && reached < 2000; found = rows.Find("NOME", typed, true))
            ++reached;
        EXPECT_EQ(reached, count) << typed;
    }
}

TEST_F(ListRowsTest, NewAndDeletedRowsStandWhereTheyWere)
{
    TListRows rows;
    Open(rows);
    rows.SetRow(150);
    rows.Delete();
    // Row 150 was ID 151. Its place passes to 152, and then to the new row, which keeps it in
    // spite of its ID 2000.
    EXPECT_EQ(rows.Value("ID").toInt(), 152);
    rows.Insert();
    rows.SetValue("ID", 2000);
    rows.SetValue("NOME", "novo");
    rows.Post();
    EXPECT_EQ(rows.Row(), 150);
    rows.Next();
    EXPECT_EQ(rows.Value("ID").toInt(), 152);
    EXPECT_EQ(GetCountVal("T", "*", "ID IN (151, 2000)").toInt(), 1);
    EXPECT_EQ(rows.RecordCount(), 1000);
}

TEST_F(ListRowsTest, GivenKeysTellRowsApartWhereTheTableHasNone)
{
    ExecSQL("CREATE TABLE S (CODIGO VARCHAR(10), VALOR DOUBLE PRECISION, NOTA VARCHAR(10))");
    // One key is the beginning of the other and both hold an apostrophe, so a loose comparison or
    // a key pasted into the SQL would show.
    ExecSQL("INSERT INTO S VALUES ('d''A', 0.1, 'a')");
    ExecSQL("INSERT INTO S VALUES ('d''AB', 0.1, 'b')");
    TListSelect select;
    select.SetSource("S");
    TListRows rows;
    rows.SetSelect(select, "S", {});
    rows.SetSelect(select, "S", {"CODIGO"});
    rows.Open();
    EXPECT_EQ(rows.RowKey().sql, "CODIGO = :KEY0");
    rows.Edit();
    rows.SetValue("NOTA", "c");
    rows.Post();
    EXPECT_EQ(GetCountVal("S", "*", "NOTA = 'c'").toInt(), 1);
    rows.Delete();
    EXPECT_EQ(GetFldVal("S", "", "CODIGO").toString(), "d'AB");
}

TEST_F(ListRowsTest, LooksUpOnlyTheColumnsThatAreAskedFor)
{
    ExecSQL("CREATE TABLE S (N INTEGER)");
    for (const int n : {0, 2, 2})
        ExecSQL("INSERT INTO S VALUES (" + QString::number(n) + ")");
    const auto sum = [](const QString &sql, const QString &condition) {
        TListSelect select;
        select.SetSource("L", sql);
        select.where.sql = condition;
        return TDatabase::Main().Row(select.Sums({"SUM(N)"}), {}).value().first().toInt();
    };
    // FALHA fails for N = 0 and must stay out of the sum, while DOBRO is needed by the condition.
    // The text in T holds a comma, a bracket and a FROM that separate nothing.
    const QString columns =
        "N, 'a, (FROM' AS T, (SELECT 1 / S.N FROM RDB$DATABASE) AS FALHA,"
        " COALESCE((SELECT S.N * 2 FROM RDB$DATABASE), 0) AS DOBRO FROM S";
    EXPECT_EQ(sum("SELECT " + columns, "DOBRO IN (0, 4)"), 4) << "nobody divides by zero";
    // X has to stay here: it makes two distinct rows, (1, 0) and (1, 2). Without it they would be
    // one, and the sum 1.
    EXPECT_EQ(sum("SELECT DISTINCT 1 AS N, (SELECT S.N FROM RDB$DATABASE) AS X FROM S", {}), 2);
}
