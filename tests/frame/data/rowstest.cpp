/*
 * Checks the functions that read and change rows, along with transactions, locks and snapshots,
 * against a small table T. The fixture's second connection, other, plays another workstation, so
 * that conflicts and visibility can be seen from both sides. Transactions that are not committed
 * are undone when their scope ends, and several tests count rows afterwards to prove it.
 */
#include "frame/data/adminlog.h"
#include "frame/data/rows.h"
#include "platform/forms/form.h"
#include "tests/support/screentest.h"

#include <gtest/gtest-spi.h>

#include <cmath>

class RowsTest : public ScreenTest
{
protected:
    RowsTest()
    {
        ExecSQL("CREATE TABLE T (ID INTEGER, NOME VARCHAR(20), VALOR DOUBLE PRECISION, ATIVO CHAR(1), DIA DATE)");
        // Row 1 has a value in each column but DIA, where an empty date is stored as null; row 2
        // has nothing but its ID.
        InsertRow("T", {{"ID", 1}, {"NOME", "Ana"}, {"VALOR", 12.5L}, {"ATIVO", true}, {"DIA", QDate()}});
        InsertRow("T", {{"ID", 2}});
        other.Connect(database.Login());
    }

    static int Count() { return ReadValue("SELECT COUNT(*) FROM T").toInt(); }

    TDatabase other;
};

TEST_F(RowsTest, TellNoRowFromAFailure)
{
    const auto row = ReadRow("SELECT * FROM T WHERE ID = :ID", {{"ID", 1}});
    ASSERT_TRUE(row);
    EXPECT_EQ(row->Number("VALOR"), 12.5L);
    EXPECT_TRUE(row->Flag("ATIVO"));
    EXPECT_TRUE(row->IsNull("DIA"));
    EXPECT_THROW(row->Text("NADA"), EDatabaseError);
    EXPECT_FALSE(ReadRow("SELECT * FROM T WHERE ID = 9"));
    // A statement that changes no row returns nothing, just like a query that finds none; only
    // real errors throw.
    EXPECT_FALSE(ReadRow("UPDATE T SET VALOR = 1 WHERE ID = 9 RETURNING ID"));
    EXPECT_THROW(ReadRow("SELECT * FROM NADA"), EDatabaseError);
    EXPECT_THROW(InsertRow("T", {{"VALOR", std::nan("")}}), EDatabaseError);
}

TEST_F(RowsTest, AVisitMayRunItsOwnStatementAgain)
{
    const QString sql = "SELECT ID FROM T WHERE ID > :ID";
    int pairs = 0;
    // Two rows are visited and each visit reads two, hence 4. The SQL is the same on purpose: a
    // prepared statement shared by both would disturb the outer loop.
    ForEachRow(sql, {{"ID", 0}}, [&](const TRow &) { pairs += int(ReadRows(sql, {{"ID", 0}}).size()); });
    EXPECT_EQ(pairs, 4);
}

TEST_F(RowsTest, ChangeOneRowOrNone)
{
    // With ID 2 there twice, the update must throw and leave both rows unchanged.
    InsertRow("T", {{"ID", 2}});
    EXPECT_THROW(UpdateRow("T", {{"ID", 2}}, {{"NOME", "Rui"}}), EDatabaseError);
    EXPECT_THROW(DeleteRow("T", {{"ID", 9}}), EDatabaseError);
    EXPECT_FALSE(RowExists("SELECT 1 FROM T WHERE NOME = 'Rui'"));
}

TEST_F(RowsTest, KeepWhatAnotherWorkstationChanged)
{
    // These are the values as a form would show them; the nulls of row 2 must match the empty
    // text, zero and false.
    const TParams before{{"NOME", ""}, {"VALOR", 0.0L}, {"ATIVO", false}};
    other.Execute("UPDATE T SET VALOR = 7 WHERE ID = 2");
    EXPECT_FALSE(UpdateChanged("T", {{"ID", 2}}, before, before));
    // VALOR is the same before and after, so it is not written and the other workstation's 7
    // survives.
    EXPECT_TRUE(UpdateChanged("T", {{"ID", 2}}, before, {{"NOME", "Rui"}, {"VALOR", 0.0L}, {"ATIVO", true}}));
    // Here VALOR does change, but the row holds 7 and not the 0 it was read as, so the update must
    // fail.
    EXPECT_THROW(UpdateChanged("T", {{"ID", 2}}, before, {{"VALOR", 8}}), EDatabaseError);
    EXPECT_TRUE(RowExists("SELECT 1 FROM T WHERE NOME = 'Rui' AND VALOR = 7 AND ATIVO = 'S'"));
}

TEST_F(RowsTest, TellNullFromZeroWhereTheCallerDoes)
{
    const TParams null{{"VALOR", TSqlValue()}};
    const TParams zero{{"VALOR", 0}};
    // Null and zero differ here because the caller passes a real null, so each direction counts as
    // a change.
    EXPECT_TRUE(UpdateChanged("T", {{"ID", 2}}, null, zero));
    EXPECT_TRUE(RowExists("SELECT 1 FROM T WHERE VALOR = 0"));
    EXPECT_TRUE(UpdateChanged("T", {{"ID", 2}}, zero, null));
    EXPECT_FALSE(RowExists("SELECT 1 FROM T WHERE VALOR = 0"));
}

TEST_F(RowsTest, ALockEndsWithTheScopeThatTookIt)
{
    EXPECT_THROW(LockRow("T", "ID", 1), std::logic_error);
    TRowLock rival(other);
    const TTransaction outer;
    {
        // Ends without a commit, which also gives up the lock, so the row must be locked anew in
        // the outer transaction.
        const TTransaction undone;
        LockRow("T", "ID", 1);
    }
    EXPECT_TRUE(LockRow("T", "ID", 1));
    EXPECT_THROW(rival.Lock("SELECT ID FROM T WHERE ID = 1 WITH LOCK"), EDatabaseError);
    EXPECT_FALSE(LockRow("T", "ID", 9));
}

TEST_F(RowsTest, ASnapshotDoesNotSeeLaterCommits)
{
    {
        const TSnapshot snapshot;
        other.Execute("DELETE FROM T");
        // The other connection's delete is committed already, yet the snapshot still counts both
        // rows.
        EXPECT_EQ(Count(), 2);
    }
    EXPECT_EQ(Count(), 0);
}

TEST_F(RowsTest, LogsAndWindowsOutliveAnUndoneTransaction)
{
    {
        const TTransaction undone;
        ExecSQL("DELETE FROM T WHERE ID = 1");
        AdminLogOf(1, LogCategory::Login, 0, "Fica");
        TForm window;
        window.setWindowTitle("Pergunta");
        answers.Expect("Pergunta", [](QWidget *shown) {
            InsertRow("T", {{"ID", 3}});
            shown->close();
        });
        // A modal window inside a transaction is reported as a test failure, which is expected
        // here.
        EXPECT_NONFATAL_FAILURE(window.ShowModal(), "inside a transaction");
    }
    // Row 1 is back and row 3, inserted from the window, has stayed.
    EXPECT_EQ(Count(), 3);
    EXPECT_TRUE(RowExists("SELECT 1 FROM LOG_ADM WHERE DESCRICAO = 'Fica'"));
}

TEST_F(RowsTest, ACommitTooManyOrTooLateIsAnError)
{
    TTransaction twice;
    twice.Commit();
    EXPECT_THROW(twice.Commit(), std::logic_error);

    TTransaction late;
    ExecSQL("DELETE FROM T");
    // Connecting again ends the open transaction, so the delete is lost and the late commit must
    // say so.
    TDatabase::Main().Connect(database.Login());
    EXPECT_THROW(late.Commit(), EDatabaseError);
    EXPECT_EQ(Count(), 2);
}
