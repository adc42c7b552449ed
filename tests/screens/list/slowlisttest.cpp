/*
 * Runs a deliberately endless query through a list and checks that the user can stop it and carry
 * on. One routine holds the whole scenario, and the two tests run it against the main database and
 * against one created on a server. The table starts empty, is filled once the first list is open,
 * and is cut down at the end so that the same list can be read again.
 */
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "tests/support/answers.h"
#include "tests/support/eventually.h"
#include "tests/support/firebirdserver.h"
#include "tests/support/picture.h"
#include "tests/support/testdatabase.h"

#include <gtest/gtest.h>

#include <QTest>

static constexpr char Waiting[] = "A ler os dados";

// A list that stands at once while LENTO is empty, and would take days with its thousand rows.
static void Configure(TGrlEdicao &list)
{
    // COUNT goes through n^4 combinations: none for an empty table, 10^12 for 1000 rows. The
    // result is one row in either case.
    list.SetEditCfg({.table = "LENTO",
                     .sql = "SELECT COUNT(*) AS N FROM LENTO A, LENTO B, LENTO C, LENTO D",
                     .title = "Lento",
                     .flags = Cfg::ViewOnly | Cfg::KeepOpen});
    list.SetEditFld({.fieldName = "N", .caption = "Número"});
}

static void AddRows(TDatabase &database)
{
    database.Execute(
        "EXECUTE BLOCK AS DECLARE I INTEGER = 0; BEGIN WHILE (I < 1000) DO BEGIN I = I + 1;"
        " INSERT INTO LENTO VALUES (:I); END END");
}

class SlowList : public testing::Test
{
protected:
    void ExpectToBeStoppedAndGoOn(TDatabase &source)
    {
        source.Execute("CREATE TABLE LENTO (ID INTEGER)");
        TGrlEdicao open(source);
        Configure(open);
        open.show();
        AddRows(source);

        int timerReads = 0;
        QTimer reading;
        // With a zero interval this runs whenever the event loop is free, and only reads that
        // return a row are counted.
        reading.callOnTimeout([&] { timerReads += source.Row("SELECT 1 FROM RDB$DATABASE").has_value(); });
        reading.start(0);
        answers.Expect(Waiting, "Cancelar");
        open.btRelerClick();
        EXPECT_FALSE(open.QueryEdicao->Active());
        EXPECT_FALSE(open.btImprim->isEnabled()) << "no rows must not be printed as if there were none";
        SavePicture(&open, "list-not-read");
        ASSERT_EVENTUALLY(timerReads > 0);

        TGrlEdicao another(source);
        Configure(another);
        answers.Expect(Waiting, [](QWidget *window) {
            SavePicture(window, "list-waiting");
            QTest::keyClick(window, Qt::Key_Escape);
        });
        EXPECT_EQ(another.ShowModal(), mrCancel);

        // IDs run from 1 to 1000, so two rows stay and the count is 2^4 = 16.
        source.Execute("DELETE FROM LENTO WHERE ID > 2");
        open.btRelerClick();
        EXPECT_EQ(open.QueryEdicao->Value("N").toInt(), 16);
    }

    TTestDatabase database;
    Answers answers;
};

TEST_F(SlowList, IsStoppedByTheUser)
{
    ExpectToBeStoppedAndGoOn(TDatabase::Main());
}

TEST_F(SlowList, IsStoppedOnAServer)
{
    // Declared before the database so that it is destroyed after it.
    TFirebirdServer server;
    TDatabase remote;
    remote.Create(server.Login());
    ExpectToBeStoppedAndGoOn(remote);
}
