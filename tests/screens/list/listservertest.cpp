/*
 * Scrolls through a list of 5000 rows whose server is killed meanwhile. Painting has to report the
 * loss through ReadFailed and carry on, whereas code that asks for a value gets an exception. The
 * rows must be open before the grid shows them, and counted before the End key can reach the last.
 */
#include "frame/data/sql.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"
#include "tests/support/firebirdserver.h"

#include <gtest/gtest.h>

#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>

// A long list on a server that then goes away while the user scrolls.
TEST(ListOnAServer, SurvivesTheLossOfItsServer)
{
    TFirebirdServer server;
    TDatabase &database = TDatabase::Main();
    database.Create(server.Login());
    ExecSQL("CREATE TABLE T (ID INTEGER NOT NULL PRIMARY KEY, NOME VARCHAR(20))");
    ExecSQL(
        "EXECUTE BLOCK AS DECLARE I INTEGER = 0; BEGIN WHILE (I < 5000) DO BEGIN I = I + 1;"
        " INSERT INTO T VALUES (:I, 'n' || :I); END END");

    TListRows rows;
    TListSelect select;
    select.SetSource("T");
    select.order = {"ID"};
    rows.SetSelect(select, "T", {});
    rows.Open();
    TListGrid grid;
    grid.SetRows(&rows);
    grid.SetColumns({{.fieldNo = 1, .name = "ID", .flags = {}, .width = 100},
                     {.fieldNo = 2, .name = "NOME", .flags = {}, .width = 100}});
    grid.resize(400, 300);
    grid.show();
    ASSERT_TRUE(QTest::qWaitFor([&] { return rows.Count() == 5000; }));
    QTest::keyClick(&grid, Qt::Key_End);
    EXPECT_EQ(rows.Value("NOME").toString(), "n5000");

    QSignalSpy failed(grid.Model(), &TListModel::ReadFailed);
    server.Kill();
    // The grid has stood at the top and at the end; grab() paints the middle at once.
    grid.verticalScrollBar()->setValue(grid.verticalScrollBar()->maximum() / 2);
    grid.grab();
    EXPECT_GT(failed.count(), 0);
    rows.SetRow(2500);
    EXPECT_THROW(rows.Value("NOME"), EDatabaseError) << "who needs the value has to know";
    rows.Close();
    database.Disconnect();
}
