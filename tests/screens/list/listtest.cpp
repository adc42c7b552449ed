/*
 * Drives the list window as a user would, with clicks and keys, and then checks the window, its
 * rows and the table behind them. Dialogs and messages are met by Answers: a test queues the
 * expected title or text, with what to do there, before it sets off the action that opens the
 * window. Handlers queue further answers for what they open themselves. The tests named Conditions
 * work on TGrlConsulta without a list, and read back its description or the parameters of its
 * condition.
 */
#include "frame/data/sql.h"
#include "frame/forms/grlmessage.h"
#include "frame/start/session.h"
#include "printing/preview/grlimpres.h"
#include "screens/cards/fieldeditor.h"
#include "screens/cards/grlfichaalter.h"
#include "screens/cards/grlfichas.h"
#include "screens/cards/lookupbox.h"
#include "screens/list/grlcfgedicao.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"
#include "tests/support/testdatabase.h"
#include "tests/support/typing.h"

#include <gtest/gtest.h>

#include <QDesktopServices>
#include <QFileDialog>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QTemporaryDir>
#include <QTest>
#include <QTextBrowser>
#include <QTreeWidget>

// Sets up five sellers whose order by name differs from that of their codes: V2 Álvaro, V5 Ana, V3
// beatriz, V4 Carlos, V1 Zulmira. Row numbers 0 to 4 in the tests mean these places, as long as
// the list is sorted upwards by DESCRICAO and hides nobody.
class ListTest : public testing::Test
{
protected:
    ListTest()
    {
        SetCurrentCompanyId(1);
        ExecSQL("DELETE FROM VENDEDORES");
        const char *const names[] = {"Zulmira Água", "Álvaro Sá", "beatriz Lopes", "Carlos d'Almeida", "Ana Antunes"};
        int code = 0;
        for (const char *name : names) {
            // The counter goes up before it is used, so the names get V1 to V5 in the order of the
            // array. VND_ATIVO is left to the table, whose own value passes the condition that
            // Configure() sets.
            ExecSQL("INSERT INTO VENDEDORES (ID_EMPRESA, CODIGO, DESCRICAO) VALUES (1, :CODE, :NAME)",
                    {{"CODE", QString("V%1").arg(++code)}, {"NAME", name}});
        }
    }

    // The reference table as the program configures it.
    void Configure(TGrlEdicao &list, Cfg::Flags flags = Cfg::KeepOpen)
    {
        list.SetEditCfg(
            {.table = "Vendedores",
             .orderFields = {4},
             .sql = "SELECT VENDEDORES.*, ZONAS.DESCRICAO AS ZDESCRICAO FROM VENDEDORES"
                    " LEFT JOIN ZONAS ON ZONAS.CODIGO_ZONA = VENDEDORES.CODIGO_ZONA WHERE VENDEDORES.ID_EMPRESA = 1",
             .title = "Vendedores",
             .flags = flags});
        list.SetEditFld({.fieldName = "ID_EMPRESA", .flags = Fld::Hidden | Fld::Key | Fld::Unique});
        // Names no field and goes to the one added just before, so it has to stay right behind
        // ID_EMPRESA. The same holds for the default and the condition of VND_ATIVO below.
        list.SetEditFldEvents({.defaultValue = "1"});
        list.SetEditFld({.fieldName = "CODIGO_VENDEDOR", .flags = Fld::Hidden | Fld::ReadOnly});
        list.SetEditFld({.fieldName = "CODIGO",
                         .caption = "Código",
                         .flags = Fld::Required | Fld::Unique | Fld::UpperCase,
                         .width = 10});
        list.SetEditFld({.fieldName = "DESCRICAO", .caption = "Nome", .flags = Fld::Required | Fld::Stretch});
        list.SetEditFld({.fieldName = "VND_ATIVO",
                         .caption = "Ativo",
                         .flags = Fld::NotInNew,
                         .width = 1,
                         .displayFormat = YesNoWords});
        list.SetEditFldEvents({.defaultValue = "S"});
        // Lets the list open with a condition already set: VND_ATIVO from S to S, which btTodos
        // shows as "Ativo: Sim".
        list.SetEditFldCond(-1, "S", "S");
    }

    // Gives the names in the order of the rows, without moving the current one. RecordCount() is
    // called first and its result dropped, because the loop goes only as far as rows have been
    // fetched.
    QStringList Names(const TGrlEdicao &list)
    {
        QStringList names;
        list.QueryEdicao->RecordCount();
        for (int row = 0; row < list.QueryEdicao->FetchedCount(); ++row)
            names << list.QueryEdicao->ValueAt(row, list.QueryEdicao->FieldIndex("DESCRICAO")).toString();
        return names;
    }

    // Replaces the value of a field in an edit card: Ctrl+A selects what is there, so the typed
    // text takes its place instead of joining it. The cast is unchecked, so the window has to be a
    // TGrlFichaAlter; the card to read is another class.
    static void Type(QWidget *card, const char *field, const QString &text)
    {
        QWidget *control = static_cast<TGrlFichaAlter *>(card)->Editor(field)->Control();
        control->setFocus();
        QTest::keyClick(control, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClicks(control, text);
    }

    // Declared before the answers, so it is made before them and destroyed after them. It also
    // exists before the constructor's body deletes and inserts rows.
    TTestDatabase database;
    Answers answers;
};

TEST_F(ListTest, SortsAsPeopleReadAndFiltersAsConfigured)
{
    ExecSQL("UPDATE VENDEDORES SET VND_ATIVO = 'N' WHERE CODIGO = 'V5'");
    TGrlEdicao list;
    Configure(list);
    list.show();
    // The small b of beatriz and the accent of Álvaro do not push them behind the others, as a
    // comparison of bytes would. Ana is missing because V5 no longer meets the condition on
    // VND_ATIVO.
    EXPECT_EQ(Names(list), QStringList({"Álvaro Sá", "beatriz Lopes", "Carlos d'Almeida", "Zulmira Água"}));
    // The rows can be there before their count is, so the text is waited for.
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.CountText() == "4 Reg."; }));
    SavePicture(&list, "list");
}

TEST_F(ListTest, NewRecordIsTypedSavedAndCurrent)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    // Has to be queued before the click: the statement after the click already reads the row that
    // the card has saved.
    answers.Expect("Vendedores [Novo]", [](QWidget *card) {
        SavePicture(card, "card");
        Type(card, "CODIGO", "v9");
        Type(card, "DESCRICAO", "Nuno");
        QTest::keyClick(card->focusWidget(), Qt::Key_Return);
    });
    QTest::mouseClick(list.btNovo, Qt::LeftButton);
    const auto row =
        TDatabase::Main().Row("SELECT CODIGO, VND_ATIVO, ID_EMPRESA FROM VENDEDORES WHERE DESCRICAO = 'Nuno'");
    ASSERT_TRUE(row);
    // The code was typed as v9 and is stored in capitals. S and 1 were not typed at all but come
    // from the default values in Configure().
    EXPECT_EQ(*row, (QVariantList{"V9", "S", 1}));
    EXPECT_EQ(list.QueryEdicao->Value("DESCRICAO").toString(), "Nuno");
    // CODIGO_VENDEDOR was neither typed nor given a default, so a number above 0 shows that the
    // list has read back what the database put there.
    EXPECT_GT(list.QueryEdicao->Value("CODIGO_VENDEDOR").toInt(), 0);
}

TEST_F(ListTest, ACardTakesWhatIsTypedRightAfterItsKey)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&list));
    answers.Expect("Vendedores [Novo]", [](QWidget *card) { card->close(); });
    // The key goes to the window's handle and not to a chosen widget, so the window itself has to
    // find the button that it belongs to. This needs an active window, hence the wait above.
    QTest::keyClick(list.windowHandle(), Qt::Key_N, Qt::AltModifier);
    EXPECT_EQ(answers.Heard().size(), 1);
}

TEST_F(ListTest, CardNamesTheValueThatIsMissing)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    answers.Expect("Vendedores [Novo]", [this](QWidget *window) {
        auto *card = static_cast<TGrlFichaAlter *>(window);
        Type(card, "CODIGO", "V9");
        // Queued inside the handler, since the message comes up while the card is still open. Each
        // refusal leaves the card open with the focus on the field at fault, which is what the
        // checks after the two clicks look for.
        answers.Expect("Valor Incorreto/Obrigatório em \"Nome\"");
        QTest::mouseClick(card->btGuardar, Qt::LeftButton);
        EXPECT_EQ(card->focusWidget(), card->Editor("DESCRICAO")->Control());
        // Typed in small letters, v2 becomes V2, which Álvaro has. The name is filled in as well,
        // so that the duplicate key is the one thing left to refuse.
        Type(card, "CODIGO", "v2");
        Type(card, "DESCRICAO", "Outro");
        answers.Expect("Erro ao Inserir o Registo. Chave Duplicada. (Código)");
        QTest::mouseClick(card->btGuardar, Qt::LeftButton);
        EXPECT_EQ(card->focusWidget(), card->Editor("CODIGO")->Control());
        answers.Expect("Sair sem guardar as alterações?", "Sim");
        QTest::mouseClick(card->btFech, Qt::LeftButton);
    });
    QTest::mouseClick(list.btNovo, Qt::LeftButton);
    // Five as before: neither of the two refused attempts has left a row behind.
    EXPECT_EQ(GetCountVal("VENDEDORES", "*", "").toInt(), 5);
}

TEST_F(ListTest, EditKeepsWhatOthersChangeMeanwhile)
{
    TDatabase other;
    other.Connect(database.Login());
    TGrlEdicao list;
    Configure(list);
    list.show();
    ASSERT_TRUE(list.QueryEdicao->Locate({"CODIGO"}, {"V4"}));

    // Another column: both changes stay.
    answers.Expect("Vendedores [Editar]", [&](QWidget *card) {
        // The change comes from a second connection while the card is open, so the card still
        // holds the old zone when it saves. Writing back the whole row would undo the 7.
        other.Execute("UPDATE VENDEDORES SET CODIGO_ZONA = 7 WHERE CODIGO = 'V4'");
        Type(card, "DESCRICAO", "Carlos d'Orey");
        QTest::mouseClick(static_cast<TGrlFichaAlter *>(card)->btGuardar, Qt::LeftButton);
    });
    QTest::keyClick(list.DBGridEdicao, Qt::Key_Return);
    EXPECT_EQ(*TDatabase::Main().Row("SELECT DESCRICAO, CODIGO_ZONA FROM VENDEDORES WHERE CODIGO = 'V4'"),
              (QVariantList{"Carlos d'Orey", 7}));
    // The list shows the zone that the other connection wrote, so the row has been read again
    // after saving.
    EXPECT_EQ(list.QueryEdicao->Value("CODIGO_ZONA").toInt(), 7);

    // The same column: nobody is overwritten.
    answers.Expect("Vendedores [Editar]", [&](QWidget *window) {
        auto *card = static_cast<TGrlFichaAlter *>(window);
        // Now both change DESCRICAO. The card began with "Carlos d'Orey", finds "Carla" in the
        // table and refuses to write "Carlota".
        other.Execute("UPDATE VENDEDORES SET DESCRICAO = 'Carla' WHERE CODIGO = 'V4'");
        Type(card, "DESCRICAO", "Carlota");
        answers.Expect("(Registo alterado ou eliminado por outro utilizador)");
        QTest::mouseClick(card->btGuardar, Qt::LeftButton);
        answers.Expect("Sair sem guardar as alterações?", "Sim");
        QTest::mouseClick(card->btFech, Qt::LeftButton);
    });
    QTest::mouseClick(list.btEditar, Qt::LeftButton);
    // The card was left without saving, and yet the list shows the other user's name instead of
    // the one it had before.
    EXPECT_EQ(list.QueryEdicao->Value("DESCRICAO").toString(), "Carla");
}

TEST_F(ListTest, ValidationMayChangeOrRefuseValues)
{
    TGrlEdicao list;
    Configure(list);
    int answer = 0;
    // The values come in the order of the fields without CODIGO_VENDEDOR, so index 2 is DESCRICAO.
    // They are passed by reference, and what the handler puts there is what gets written: "Zé" is
    // stored as "Zé!". The table's name arrives in capitals, although it was configured as
    // "Vendedores".
    list.SetEditEvents({.onValidate = [&](TGrlEdicao &window, const QString &table, QVariantList &values) {
        EXPECT_EQ(table, "VENDEDORES");
        EXPECT_TRUE(window.GetEditStat(0).toBool() == false);
        values[2] = values[2].toString() + "!";
        return answer;
    }});
    list.show();
    list.QueryEdicao->Locate({"CODIGO"}, {"V1"});
    EXPECT_EQ(list.EditUpd({1, "V1", "Zé", "S"}), 0);
    EXPECT_EQ(list.QueryEdicao->Value("DESCRICAO").toString(), "Zé!");
    // The handler returns this variable by reference, so the test can change the verdict between
    // calls. 0 lets the values through, and 2 makes EditUpd() return -3 whatever the values are.
    answer = 2;
    EXPECT_EQ(list.EditUpd({1, "V1", "Zeca", "S"}), -3);
    // A positive result is the place of the wrong value, from 1: CODIGO is the second. The empty
    // code is noticed before the handler is asked, or the result would be -3 here too.
    EXPECT_EQ(list.EditUpd({1, "", "Zeca", "S"}), 2);
    // Still the value of the first call, so neither refused call has written anything.
    EXPECT_EQ(GetFldVal("VENDEDORES", "CODIGO = 'V1'", "DESCRICAO").toString(), "Zé!");
}

TEST_F(ListTest, KnowsTheOrderOfMarkingAndRefusesWhatIsTooLong)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    // Space turns the mark around: row 2 is marked and unmarked, and row 0 is marked, unmarked and
    // marked again. That leaves 3, 1, 0, with row 0 last because its latest marking counts.
    // SetRow() is needed each time, as Space also moves on to the next row.
    for (const int row : {3, 0, 2, 1, 0, 2, 0}) {
        list.QueryEdicao->SetRow(row);
        QTest::keyClick(list.DBGridEdicao, Qt::Key_Space);
    }
    EXPECT_EQ(list.MarkedRowsInOrder(), (QList<int>{3, 1, 0}));
    EXPECT_EQ(list.DBGridEdicao->model()->index(0, 2).data(), "Sim");
    // DESCRICAO is the third value, and 300 characters are more than it holds, so its place is
    // returned.
    EXPECT_EQ(list.EditIns({1, "V9", QString(300, 'x'), "S"}), 3);
}

TEST_F(ListTest, WhatIsFoundJoinsTheMarkedRows)
{
    TGrlEdicao list;
    Configure(list, Cfg::KeepOpen | Cfg::Select);
    // Everything up to the choice happens in this handler, because ShowModal() below returns only
    // when the window closes. The marks can still be read from the list after that.
    answers.Expect("Vendedores", [&list](QWidget *window) {
        const auto *marks = list.findChild<QLabel *>("lbMarcados");
        // Two spaces mark two rows, since the current row moves down after each.
        TypeInto(window, "  ");
        EXPECT_EQ(marks->text(), "2 Sel.");
        QHeaderView *header = list.DBGridEdicao->horizontalHeader();
        // Column 1 is DESCRICAO, by which the list is sorted already, so the click turns the order
        // around and Zulmira comes first. The 20 pixels keep the click away from the edge, where
        // it would drag the width of the column.
        QTest::mouseClick(header->viewport(), Qt::LeftButton, {}, {header->sectionViewportPosition(1) + 20, 8});
        EXPECT_EQ(marks->text(), "") << "the rows stand in another order, and none is marked";
        TypeInto(window, " ");
        list.btRelerClick();
        EXPECT_EQ(marks->text(), "");
        // Goes back to the first row, V1 in the reversed order, so that it is known which one the
        // next space marks.
        list.QueryEdicao->First();
        TypeInto(window, " ");
        EXPECT_EQ(marks->text(), "1 Sel.");
        // Return after a typed word marks the row that was found and leaves the window open. V5
        // and V4 thus join V1, which was marked with a space.
        for (const auto &[found, marked] : {std::pair{"ana\n", "2 Sel."}, {"carlos\n", "3 Sel."}}) {
            TypeInto(window, found);
            ASSERT_TRUE(list.isVisible());
            EXPECT_EQ(marks->text(), marked);
        }
        // With nothing typed before it, Return makes the choice and closes the window with mrOk.
        TypeInto(window, "\n");
    });
    ASSERT_EQ(list.ShowModal(), mrOk);
    QStringList codes;
    for (const int row : list.MarkedRowsInOrder())
        codes << list.QueryEdicao->ValueAt(row, list.QueryEdicao->FieldIndex("CODIGO")).toString();
    // In the order of marking. By their places in the reversed list V4 would come before V5.
    EXPECT_EQ(codes, (QStringList{"V1", "V5", "V4"}));
}

TEST_F(ListTest, OfDaysThatMayLieAheadTheOneThatWasFoundIsLeft)
{
    // A fixed clock of 8 July 2027 settles what a day without a month can mean. The guard puts the
    // real clock back even where an ASSERT leaves the test early.
    SetServerClock([] { return QDateTime({2027, 7, 8}, {9, 0}); });
    const auto restored = qScopeGuard([] { SetServerClock({}); });
    for (const auto &[id, due] : {std::pair{1, QDate(2027, 6, 20)}, {2, QDate(2027, 8, 3)}})
        InsertRow("ANNEXES",
                  {{"ANX_ID", id}, {"ID_EMPRESA", 1}, {"ANX_REL_GROUP", "x"}, {"ANX_REL_ID", 1}, {"ANX_DATE", due}});
    TGrlEdicao list;
    list.SetEditCfg({.table = "ANNEXES", .orderFields = {1}, .sql = "SELECT ANX_DATE FROM ANNEXES"});
    list.SetEditFld({.fieldName = "ANX_DATE", .caption = "Vencimento", .flags = Fld::Ahead});
    list.show();
    // Only the day is typed. The 20th that lies ahead is 20 July, for which there is no row, so
    // the one of 20 June has to be found although it is past.
    list.findChild<QLineEdit *>("eLocalizar")->insert("20");
    list.btLocalizar->click();
    ASSERT_EQ(list.QueryEdicao->RecordCount(), 1);
    EXPECT_EQ(list.QueryEdicao->Value("ANX_DATE").toDate(), QDate(2027, 6, 20));
}

TEST_F(ListTest, AFixedConditionMayNameTheTablesOfItsSelect)
{
    const QString select = "SELECT V.CODIGO, V.DESCRICAO NOME FROM VENDEDORES V";
    // The condition has to land in the right place of each select. The first names an output
    // column and the second has an ORDER BY to stay clear of. In the third the OR needs brackets,
    // or V1 would come too and make two rows; its quoted ") where" is mere text. In the union both
    // halves need the condition: 2 + 2 rows, where one half alone would give 2 + 5.
    const struct
    {
        QString sql;
        const char *condition;
        int rows;
    } cases[] = {
        {select, "NOME STARTING WITH 'Ana'", 1},
        {select + " ORDER BY 1", "V.CODIGO > 'V3'", 2},
        {select + " WHERE V.CODIGO = 'V1' OR V.CODIGO IN (SELECT 'V4' FROM RDB$DATABASE WHERE ') where' > '')",
         "V.CODIGO > 'V3'", 1},
        {select + " GROUP BY 1, 2 UNION ALL " + select, "V.CODIGO > 'V3'", 4},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.sql.toStdString());
        TGrlEdicao list;
        list.SetEditCfg({.table = "VENDEDORES", .sql = c.sql, .fixedWhere = c.condition});
        list.SetEditFld({.fieldName = "NOME"});
        list.show();
        EXPECT_EQ(list.QueryEdicao->RecordCount(), c.rows);
    }
}

TEST_F(ListTest, ListsASecondDatabase)
{
    QTemporaryDir folder;
    // Disconnected while its file is copied, so that the copy is made of a database nobody is
    // writing to.
    TDatabase::Main().Disconnect();
    ASSERT_TRUE(QFile::copy(database.Path(), folder.filePath("other.fdb")));
    TDatabase::Main().Connect(database.Login());
    // Deleted after the copy was made, so the sellers are now in the second database alone. Any
    // name in the list must come from there.
    ExecSQL("DELETE FROM VENDEDORES");
    TDatabase other;
    other.Connect({.database = folder.filePath("other.fdb")});
    TGrlEdicao list(other);
    Configure(list);
    list.show();
    EXPECT_EQ(list.EditIns({1, "V9", "Rui", "S"}), 0);
    answers.Expect("Chave Duplicada");
    // V1 is there in the copy and not in the main database, so -1 also shows where the key was
    // checked.
    EXPECT_EQ(list.EditIns({1, "V1", "Rita", "S"}), -1);
    list.btRelerClick();
    EXPECT_EQ(Names(list).size(), 6);
    EXPECT_TRUE(list.QueryEdicao->Find("DESCRICAO", "rui"));
    // The main database is still empty: the accepted insert went into the copy.
    EXPECT_EQ(GetCountVal("VENDEDORES", "*", "").toInt(), 0);
}

TEST_F(ListTest, TotalsAreOfAllRowsHoweverTheyAreRead)
{
    // More rows than the first fetch brings, so a total of the fetched rows alone would be too
    // small.
    ExecSQL(
        "INSERT INTO VENDEDORES (ID_EMPRESA, CODIGO) SELECT FIRST 300 1, ROW_NUMBER() OVER () FROM RDB$RELATION_FIELDS");
    const auto sumNow = [] { return ReadValue("SELECT SUM(CODIGO_VENDEDOR) FROM VENDEDORES").toInt(); };
    // The first round lists the plain column, the second a computed one of the same name, which
    // makes the list read its rows in another way. The sum is taken anew in each round, because
    // the first leaves a row behind.
    for (const bool paged : {true, false}) {
        SCOPED_TRACE(paged);
        const int sum = sumNow();
        TGrlEdicao list;
        list.SetEditCfg(
            {.table = "VENDEDORES",
             .sql = QString("SELECT CODIGO_VENDEDOR%1 FROM VENDEDORES").arg(paged ? "" : " + 0 AS CODIGO_VENDEDOR"),
             .title = "Soma"});
        list.SetEditFld({.fieldName = "CODIGO_VENDEDOR"});
        list.show();
        EXPECT_LT(list.QueryEdicao->FetchedCount(), 300);
        // Asked for twice, before and after RecordCount(), as the total must not depend on how
        // many rows have been fetched so far.
        EXPECT_EQ(list.Totals({1})[0].toInt(), sum);
        EXPECT_GT(list.QueryEdicao->RecordCount(), 300);
        EXPECT_EQ(list.Totals({1})[0].toInt(), sum);
        // Added behind the list's back. The codes differ between the rounds, as the row from the
        // first is still there in the second.
        ExecSQL("INSERT INTO VENDEDORES (ID_EMPRESA, CODIGO) VALUES (1, :CODIGO)", {{"CODIGO", paged ? "A" : "B"}});
        // The paged list asks the database again and counts the new row. The other adds up the
        // rows that it has already read, and so keeps the old sum.
        EXPECT_EQ(list.Totals({1})[0].toInt(), paged ? sumNow() : sum) << "to add up pages, all would be read again";
    }
}

TEST_F(ListTest, DeletesTheMarkedRowsThatMayGo)
{
    TGrlEdicao list;
    Configure(list);
    // Returning false keeps a row. The handler reads the code from the current row, so the list
    // has to make each marked row current before asking.
    list.SetEditEvents(
        {.onDelete = [](TGrlEdicao &window, const QString &) { return window.QueryEdicao->Value("CODIGO") != "V3"; }});
    list.show();
    // Ana (V5), Álvaro (V2), beatriz (V3) stand first.
    for (int i = 0; i < 3; ++i)
        QTest::keyClick(list.DBGridEdicao, Qt::Key_Space);
    // These rows are V2, V5 and V3. The first two go and V3 is refused, which brings up the second
    // message and leaves three rows.
    EXPECT_EQ(list.MarkedRows(), (QList<int>{0, 1, 2}));
    answers.Expect("3 registos marcados", "Sim");
    answers.Expect("Em uso noutra tabela.");
    QTest::mouseClick(list.btEliminar, Qt::LeftButton);
    EXPECT_EQ(Names(list), QStringList({"beatriz Lopes", "Carlos d'Almeida", "Zulmira Água"}));
    EXPECT_EQ(GetCountVal("VENDEDORES", "*", "").toInt(), 3);
    // The mark of the refused row goes as well: the rows have moved up, so the old numbers would
    // point at others.
    EXPECT_TRUE(list.MarkedRows().isEmpty());
}

TEST_F(ListTest, TypingFindsWithoutAccents)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&list));
    QTest::keyClicks(list.DBGridEdicao, "z");
    EXPECT_EQ(list.QueryEdicao->Value("CODIGO"), "V1");
    auto *find = list.findChild<QLineEdit *>("eLocalizar");
    ASSERT_EQ(list.focusWidget(), find);
    // Ends the search for "z" so that the next letter begins a new one; "za" would find nobody.
    QTest::keyClick(find, Qt::Key_Escape);
    QTest::keyClicks(list.DBGridEdicao, "a");
    // A plain "a" finds Álvaro, the first row, and F3 goes on to Ana.
    EXPECT_EQ(list.QueryEdicao->Value("CODIGO"), "V2");
    QTest::keyClick(find, Qt::Key_F3);
    EXPECT_EQ(list.QueryEdicao->Value("CODIGO"), "V5");
}

TEST_F(ListTest, EverythingThatHasTheWordIsReached)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&list));
    auto *find = list.findChild<QLineEdit *>("eLocalizar");
    const auto current = [&list] { return list.QueryEdicao->Value("CODIGO").toString(); };
    QTest::keyClicks(find, "a");
    QStringList reached{current()};
    // More presses than there are rows. A press that finds nothing more leaves the current row as
    // it is, so it adds no entry, whereas a search that went round would bring rows a second time.
    for (int key = 0; key < 20; ++key) {
        QTest::keyClick(find, Qt::Key_F3);
        if (current() != reached.last())
            reached << current();
    }
    // The five names all hold an a somewhere, as in Zulmira and beatriz, so those that merely
    // contain it are reached too. removeDuplicates() returns how many entries it took out.
    EXPECT_EQ(reached.size(), 5);
    EXPECT_EQ(reached.removeDuplicates(), 0);
    QTest::keyClick(find, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(find, "lopes");
    EXPECT_EQ(current(), "V3");
    QTest::keyClick(find, Qt::Key_Return);
    EXPECT_EQ(list.focusWidget(), list.DBGridEdicao) << "a card was not asked for";
    // Also where the user's own conditions take a star for a star.
    list.EditConsulta->SetConsInit({}, {}, false, true, false);
    // Lopes is the second word of the name, so a search for beginnings alone would leave the list
    // empty.
    list.btLocalizar->click();
    EXPECT_EQ(Names(list), QStringList("beatriz Lopes"));
}

TEST_F(ListTest, AsksAgainForTheColumnThatTheUserWasIn)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    // Column 1 is DESCRICAO, and so the question is for "Nome". Nothing stands in the search
    // field, which is why the button has to ask.
    list.DBGridEdicao->setCurrentIndex(list.DBGridEdicao->Model()->index(2, 1));
    // The first word empties the list, and the column must still be remembered for the next
    // question. "Zul" finds a beginning and "*lopes*" a word further on.
    for (const auto &[typed, found] : {std::pair{"Xavier", 0}, {"Zul", 1}, {"*lopes*", 1}}) {
        answers.Expect("Localizar Nome", [typed](QWidget *window) {
            auto *question = static_cast<TGrlMessage *>(window);
            question->eEdit->setText(typed);
            question->btOk->click();
        });
        list.btLocalizar->click();
        EXPECT_EQ(Names(list).size(), found) << typed;
    }
}

TEST_F(ListTest, TitleSortsAndTurnsAround)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    // Column 0 is CODIGO, field 3. The first click sorts by it upwards, which puts Zulmira (V1)
    // first, and the second turns it round to -3, which puts her last. As elsewhere, the 20 pixels
    // avoid the edge between two titles.
    const auto click = [&list](int column, Qt::KeyboardModifiers modifiers = {}) {
        QHeaderView *header = list.DBGridEdicao->horizontalHeader();
        QTest::mouseClick(header->viewport(), Qt::LeftButton, modifiers,
                          QPoint(header->sectionViewportPosition(column) + 20, 8));
    };
    click(0);
    EXPECT_EQ(list.EditOrderFields, (QList<int>{3}));
    EXPECT_EQ(Names(list).first(), "Zulmira Água");
    click(0);
    EXPECT_EQ(list.EditOrderFields, (QList<int>{-3}));
    EXPECT_EQ(Names(list).last(), "Zulmira Água");
}

TEST_F(ListTest, DraggedColumnsAreThereTheNextTime)
{
    SetCurrentUser(1);
    {
        TGrlEdicao list;
        Configure(list);
        list.show();
        // Moves "Nome" to the front. The width is set before events are processed, while column 0
        // still means "Código"; after that the list has taken over the new order, as
        // EditGridFields shows.
        list.DBGridEdicao->horizontalHeader()->moveSection(1, 0);
        list.DBGridEdicao->setColumnWidth(0, 234);
        QCoreApplication::processEvents();
        EXPECT_EQ(list.EditGridFields, (QList<int>{4, 3, 5}));
        list.close();
    }
    TGrlEdicao list;
    Configure(list);
    list.show();
    EXPECT_EQ(list.EditGridFields, (QList<int>{4, 3, 5}));
    // "Código" now stands second, and its width has gone with it to column 1.
    EXPECT_EQ(list.DBGridEdicao->columnWidth(1), 234);
}

TEST_F(ListTest, NamesStayReadableBesideFiguresInASmallWindow)
{
    ExecSQL("DELETE FROM VENDEDORES");
    // The two names differ in their last character alone, so a name cut at its end would no longer
    // tell one from the other.
    for (const QString number : {"1", "2"})
        ExecSQL("INSERT INTO VENDEDORES (ID_EMPRESA, CODIGO, DESCRICAO) VALUES (1, :CODE, :NAME)",
                {{"CODE", number}, {"NAME", "Armazéns do Norte n.º " + number}});
    // Builds a list of three text columns, with the name in column 2, followed by a chosen number
    // of amounts from column 3 on. ApplyShape() fits the columns to the 1024 pixels at once, so
    // the widths can be measured straight after it.
    const auto show = [](TGrlEdicao &list, int figures) {
        QString sql = "SELECT CODIGO_VENDEDOR, CAST('Fatura' AS VARCHAR(30)) AS TIPO, '' AS REFER, DESCRICAO";
        for (int i = 0; i < figures; ++i)
            sql += QString(", CAST(12345.67 AS DOUBLE PRECISION) AS V%1").arg(i);
        list.SetEditCfg({.table = "VENDEDORES",
                         .sql = sql + " FROM VENDEDORES",
                         .title = "Vendas",
                         .flags = Cfg::ViewOnly | Cfg::KeepOpen});
        list.SetEditFld({.fieldName = "TIPO", .caption = "Tipo de documento", .width = 20});
        list.SetEditFldEvents({.lookup = "SELECT 1 AS COD, 'Nota de Crédito' AS DESCR FROM RDB$DATABASE UNION"
                                         " SELECT 2, 'Nota de Débito' FROM RDB$DATABASE",
                               .keyField = "COD",
                               .displayField = "DESCR"});
        list.SetEditFld({.fieldName = "REFER", .caption = "Referência", .width = 12});
        list.SetEditFld({.fieldName = "DESCRICAO", .caption = "Fornecedor", .flags = Fld::Stretch, .width = 40});
        // The flags are left empty here; 12 is the width, and the last value the format of the
        // amount.
        for (int i = 0; i < figures; ++i)
            list.SetEditFld({QString("V%1").arg(i), "Total s/IVA", {}, 12, "#,##0.00 €"});
        list.show();
        list.resize(1024, 700);
        list.ApplyShape();
    };
    const auto holds = [](const TGrlEdicao &list, int column, const QString &text) {
        return list.DBGridEdicao->columnWidth(column) >= list.DBGridEdicao->WidthFor(text);
    };
    TGrlEdicao list;
    show(list, 7);
    // Seven amounts leave room for the whole name. With one more, below, the name may lose its end
    // but not "Armazéns do Norte".
    EXPECT_TRUE(holds(list, 2, "Armazéns do Norte n.º 1"));
    EXPECT_TRUE(holds(list, 0, "Nota de C…")) << "what tells a credit from a debit";
    TGrlEdicao crowded;
    show(crowded, 8);
    EXPECT_TRUE(holds(crowded, 2, "Armazéns do Norte"));
    // The eight amounts are columns 3 to 10. Unlike a name they must be whole, as a cut figure
    // reads as another figure.
    for (int column = 3; column < 11; ++column)
        EXPECT_TRUE(holds(crowded, column, "12 345,67 €"));
    EXPECT_TRUE(crowded.DBGridEdicao->Model()->Column(2).endsTell) << "one warehouse from the other";
    // The columns together fit into the visible part, so nothing has to be scrolled sideways.
    EXPECT_LE(crowded.DBGridEdicao->horizontalHeader()->length(), crowded.DBGridEdicao->viewport()->width());
}

TEST_F(ListTest, ALongNameOverTheListIsTextAndKeepsItInTheScreen)
{
    TGrlEdicao list;
    // Looks like HTML and is more than 240 characters long. As rich text the label would interpret
    // the tags, and a label that insisted on its full width would make the window wider than a
    // screen of 1024 pixels.
    const QString name = "<img src=\"file:///etc/hostname\"><b>Zé</b> " + QString("e Companhia ").repeated(20);
    list.SetEditCfg({.table = "VENDEDORES", .title = "Vendas", .subTitle = name});
    const auto *shown = list.findChild<QLabel *>("lb2Cab");
    EXPECT_EQ(shown->textFormat(), Qt::PlainText);
    EXPECT_LE(list.minimumSizeHint().width(), 1024);
}

TEST(ListCaptions, GiveWayWithoutBeingCut)
{
    const QFontMetrics metrics{QFont()};
    // Joins the lines with a slash, so "Total/s/IVA" means two lines, "Total" and "s/IVA"; the
    // second slash belongs to the caption. The room is given as a text whose width is measured in
    // the same font, which keeps the test free of pixel counts.
    const auto lines = [&metrics](const QString &caption, const QString &room) {
        return CaptionLines(caption, metrics, metrics.horizontalAdvance(room)).join('/');
    };
    EXPECT_EQ(lines("Total s/IVA", "Total s/IVA"), "Total s/IVA");
    EXPECT_EQ(lines("Total s/IVA", "s/IVA."), "Total/s/IVA");
    EXPECT_EQ(lines("Quantidade", "Quantidade"), "Quantidade");
    // A single word has no space to break at, so it gives way to a short form instead of being cut
    // to "Quant".
    EXPECT_EQ(lines("Quantidade", "Quant"), "Qtd.");
}

TEST_F(ListTest, LayoutBringsBackColumnsOrderAndConditions)
{
    SetCurrentUser(1);
    TGrlEdicao list;
    Configure(list);
    list.show();
    // Opens the layout dialog and hands it to the given function. The answers are passed in, since
    // the lambda itself holds nothing but the list.
    const auto configure = [&list](const std::function<void(TGrlCfgEdicao &)> &work, Answers &windows) {
        windows.Expect("Configuração da Visualização",
                       [work](QWidget *window) { work(*static_cast<TGrlCfgEdicao *>(window)); });
        QTest::mouseClick(list.btConfig, Qt::LeftButton, {}, QPoint(20, 12));
    };
    configure(
        [this](TGrlCfgEdicao &dialog) {
            SavePicture(&dialog, "layouts");
            QTest::keyClick(dialog.lstColDest, Qt::Key_Space);                  // without "Código"
            dialog.lstOrdDest->topLevelItem(0)->setCheckState(1, Qt::Checked);  // names downwards
            dialog.cbConfig->setFocus();
            // The apostrophe in the name would end a quoted text in SQL if the name were pasted
            // into a statement.
            dialog.cbConfig->setEditText("D'Ouro");
            answers.Expect("Guardar também as condições de consulta?", "Sim");
            QTest::mouseClick(dialog.btGuardar, Qt::LeftButton);
            QTest::mouseClick(dialog.btFech, Qt::LeftButton);
        },
        answers);
    // The layout was saved and the dialog closed without applying it, so the list still has its
    // three columns.
    EXPECT_EQ(list.EditGridFields, (QList<int>{3, 4, 5}));

    // A condition on a field that is gone must not take the others with it.
    ExecSQL(
        "INSERT INTO CONFIGEDICCONS (CECON_ID, CECON_CFGEDID, CECON_CAMPO, CECON_DE)"
        " SELECT 0, CFGEDID, 'ANTIGO', 'x' FROM CONFIGEDIC WHERE CFGEDDESCR = 'D''Ouro'");
    // The stored condition is changed from S to N, and two sellers with it. If the layout's
    // conditions were ignored, the list would show the other three, which are still S.
    ExecSQL("UPDATE CONFIGEDICCONS SET CECON_DE = 'N', CECON_A = 'N' WHERE CECON_CAMPO = 'VND_ATIVO'");
    ExecSQL("UPDATE VENDEDORES SET VND_ATIVO = 'N' WHERE CODIGO IN ('V1', 'V2')");
    configure(
        [](TGrlCfgEdicao &dialog) {
            dialog.cbConfig->setCurrentIndex(dialog.cbConfig->findText("D'Ouro"));
            // setCurrentIndex() does not emit activated(), which Qt keeps for choices made by the
            // user, so the test emits it itself.
            Q_EMIT dialog.cbConfig->activated(dialog.cbConfig->currentIndex());
            QTest::mouseClick(dialog.btAplicar, Qt::LeftButton);
        },
        answers);
    EXPECT_EQ(list.EditGridFields, (QList<int>{4, 5}));
    // Zulmira comes before Álvaro because the layout also brings back the downward order.
    EXPECT_EQ(Names(list), QStringList({"Zulmira Água", "Álvaro Sá"}));
    EXPECT_EQ(list.EditLayoutName, "D'Ouro");
    EXPECT_EQ(LayoutNames(list), QStringList({"<Última>", "D'Ouro"}));
}

TEST_F(ListTest, LayoutDialogStartsWithWhatTheListShows)
{
    SetCurrentUser(1);
    TGrlEdicao list;
    Configure(list);
    list.show();
    list.DBGridEdicao->horizontalHeader()->moveSection(1, 0);
    // The list takes over the dragged order while events are processed; the dialog opened below
    // has to show "Nome" first.
    QCoreApplication::processEvents();
    list.EditLayoutName.clear();  // as after the columns were dragged another day
    const struct
    {
        const char *name;
        bool apply;
    } openings[] = {{"columns dragged", true}, {"print options changed", false}};
    // The two rounds depend on each other. The first finds the box unticked, ticks it and applies.
    // The second has to find it ticked, which shows that the option was kept although the layout
    // has no name.
    for (const auto &opening : openings) {
        SCOPED_TRACE(opening.name);
        answers.Expect("Configuração da Visualização", [&](QWidget *window) {
            auto *dialog = static_cast<TGrlCfgEdicao *>(window);
            EXPECT_EQ(dialog->cbConfig->currentText(), "<Indefinida>");
            EXPECT_EQ(dialog->lstColDest->item(0)->text(), "Nome");
            EXPECT_EQ(dialog->ckbSepDet->isChecked(), !opening.apply);
            dialog->ckbSepDet->setChecked(true);
            QTest::mouseClick(opening.apply ? dialog->btAplicar : dialog->btFech, Qt::LeftButton);
        });
        QTest::mouseClick(list.btConfig, Qt::LeftButton, {}, QPoint(20, 12));
    }
}

TEST_F(ListTest, AClickInTheLayoutDialogTicksWhatIsUnderIt)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    answers.Expect("Configuração da Visualização", [](QWidget *window) {
        auto *dialog = static_cast<TGrlCfgEdicao *>(window);
        ASSERT_TRUE(QTest::qWaitForWindowActive(dialog));
        dialog->cbConfig->setFocus();
        QListWidget *columns = dialog->lstColDest;
        // Too low for all the lines, so the list has to be scrolled. Events are processed before
        // scrolling and measuring, or the rectangle of the last line could still be that of the
        // old height.
        columns->setMaximumHeight(70);
        QCoreApplication::processEvents();
        columns->scrollToBottom();
        const int last = columns->count() - 1;
        const QString caption = columns->item(last)->text();
        const QRect row = columns->visualItemRect(columns->item(last));
        // Twelve pixels from the left lies the tick box. The focus was put elsewhere before, so
        // the click also has to bring it here, and must not scroll or tick another line on the
        // way.
        QTest::mouseClick(columns->viewport(), Qt::LeftButton, {}, {row.left() + 12, row.center().y()});
        EXPECT_EQ(columns->item(last)->text(), caption);
        EXPECT_EQ(columns->item(last)->checkState(), Qt::Unchecked);
        EXPECT_EQ(columns->item(0)->checkState(), Qt::Checked);

        // Its group and its direction go with a field of the order, and bring it back.
        QTreeWidgetItem *order = dialog->lstOrdDest->topLevelItem(0);
        // Box 0 says that a field is used, box 1 that it runs downwards, and box 2 that it makes a
        // group. Taking away box 0 clears box 2, and ticking box 1 of the next field ticks its box
        // 0.
        order->setCheckState(2, Qt::Checked);
        order->setCheckState(0, Qt::Unchecked);
        EXPECT_EQ(order->checkState(2), Qt::Unchecked);
        dialog->lstOrdDest->topLevelItem(1)->setCheckState(1, Qt::Checked);
        EXPECT_EQ(dialog->lstOrdDest->topLevelItem(1)->checkState(0), Qt::Checked);
        QTest::mouseClick(dialog->btAplicar, Qt::LeftButton);
    });
    QTest::mouseClick(list.btConfig, Qt::LeftButton, {}, QPoint(20, 12));
    // One field is left, the second, and it is negative because only its direction was ticked.
    ASSERT_EQ(list.EditOrderFields.size(), 1);
    EXPECT_LT(list.EditOrderFields.first(), 0);
}

TEST_F(ListTest, ConditionsAreValuesNotStatements)
{
    TGrlEdicao list;
    Configure(list);
    list.show();
    // "*al*" finds Álvaro and d'Almeida, so accents and capitals do not count. The quoted
    // statement and the percent sign have to find nobody: read as SQL or as a pattern, either
    // could find them all. With intervals on, "b" alone gives beatriz and not also Carlos and
    // Zulmira, who sort behind it.
    const struct
    {
        const char *name;
        const char *field;
        const char *from;
        bool interval;
        QStringList codes;
    } cases[] = {
        {"anything behind a star", "DESCRICAO", "*al*", false, {"V2", "V4"}},
        {"without accents", "DESCRICAO", "alvaro sa", false, {"V2"}},
        {"an apostrophe is text", "DESCRICAO", "Carlos d'Almeida", false, {"V4"}},
        {"a statement is text", "DESCRICAO", "x' OR '1' = '1", false, {}},
        {"a percent sign is itself", "DESCRICAO", "%*", false, {}},
        {"a beginning, and not from there on", "DESCRICAO", "b", true, {"V3"}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        answers.Expect("Vendedores [Consulta]", [&c](QWidget *window) {
            auto *dialog = static_cast<TGrlConsulta *>(window);
            // Clears what the list or the case before has left, so each case stands for its own
            // condition.
            QTest::mouseClick(dialog->tbLimpar, Qt::LeftButton);
            dialog->chkInterv->setChecked(c.interval);
            QTest::keyClicks(dialog->FromEditor(c.field), c.from);
            SavePicture(dialog, "conditions");
            QTest::mouseClick(dialog->tbAplicar, Qt::LeftButton);
        });
        QTest::mouseClick(list.btConsultar, Qt::LeftButton);
        QStringList codes;
        for (list.QueryEdicao->First(); !list.QueryEdicao->Eof(); list.QueryEdicao->Next())
            codes << list.QueryEdicao->Value("CODIGO").toString();
        // The rows come in the order of names; the expected codes are written in that of the
        // codes.
        codes.sort();
        EXPECT_EQ(codes, c.codes);
    }
}

TEST_F(ListTest, CardToReadFollowsTheRows)
{
    ExecSQL("UPDATE VENDEDORES SET DESCRICAO = 'ana@exemplo.pt' WHERE CODIGO = 'V5'");
    // Line breaks in a stored name, to see whether the card gives the label enough height.
    ExecSQL("UPDATE VENDEDORES SET DESCRICAO = :LINES WHERE CODIGO = 'V1'", {{"LINES", "Zulmira\r\nda\r\nÁgua"}});
    TGrlEdicao list;
    Configure(list);
    list.show();
    answers.Expect("Vendedores [Ficha]", [](QWidget *window) {
        auto *card = static_cast<TGrlFichas *>(window);
        EXPECT_EQ(card->Value("DESCRICAO")->text(), "Álvaro Sá");
        // Álvaro is the first row, so there is none before him. At the last row, tbRegS is
        // disabled in the same way.
        EXPECT_FALSE(card->tbRegA->isEnabled());
        QTest::mouseClick(card->tbRegS, Qt::LeftButton);
        // The next row is V5, whose name is now a mail address, and the card turns it into a link.
        EXPECT_TRUE(card->Value("DESCRICAO")->text().contains("<a href"));
        SavePicture(card, "readcard");
        QTest::mouseClick(card->tbUReg, Qt::LeftButton);
        EXPECT_EQ(card->Value("CODIGO")->text(), "V1");
        // The label gets its new height when the layout runs, so events come before measuring.
        QCoreApplication::processEvents();
        const QLabel *name = card->Value("DESCRICAO");
        EXPECT_EQ(name->height(), name->heightForWidth(name->width())) << "all three lines";
        EXPECT_FALSE(card->tbRegS->isEnabled());
        QTest::mouseClick(card->tbFech, Qt::LeftButton);
    });
    QTest::mouseClick(list.btFicha, Qt::LeftButton);
    // Moving in the card has moved the list too, and it stays there after the card is closed.
    EXPECT_EQ(list.QueryEdicao->Value("CODIGO"), "V1");
}

TEST_F(ListTest, FileInACardOpensOnceItIsSaved)
{
    // The field holds the contents, a bar and the path. The contents have a bar of their own, so
    // the name begins behind the last one: "a|b" is the file and "notas.txt" its name.
    ExecSQL(
        "INSERT INTO ANNEXES (ANX_ID, ID_EMPRESA, ANX_REL_GROUP, ANX_REL_ID, ANX_FILE) VALUES (1, 1, 'Teste', 1, :FILE)",
        {{"FILE", QByteArray("a|b|C:\\pasta\\notas.txt")}});
    QTemporaryDir folder;
    QTextBrowser browser;
    // Sends file addresses to the browser object, so nothing is opened outside the test and the
    // address can be checked afterwards.
    QDesktopServices::setUrlHandler("file", &browser, "setSource");
    TGrlEdicao list;
    list.SetEditCfg({.table = "ANNEXES", .title = "Anexos", .flags = Cfg::KeepOpen});
    list.SetEditFld({.fieldName = "ANX_FILE", .caption = "Ficheiro", .flags = Fld::FileData});
    list.show();
    answers.Expect("Anexos [Ficha]", [&](QWidget *window) {
        QLabel *file = static_cast<TGrlFichas *>(window)->Value("ANX_FILE");
        EXPECT_TRUE(file->text().contains(">notas.txt<"));
        answers.Expect("Guardar Como", [&folder](QWidget *chooser) {
            static_cast<QFileDialog *>(chooser)->selectFile(folder.filePath("notas.txt"));
            // QFileDialog::accept() is protected, whereas the same function can be called through
            // QDialog.
            static_cast<QDialog *>(chooser)->accept();
        });
        Q_EMIT file->linkActivated("saveandopen");
        QTest::mouseClick(static_cast<TGrlFichas *>(window)->tbFech, Qt::LeftButton);
    });
    QTest::mouseClick(list.btFicha, Qt::LeftButton);
    // Taken off before the ASSERT below, which may leave the test early.
    QDesktopServices::unsetUrlHandler("file");
    QFile saved(folder.filePath("notas.txt"));
    ASSERT_TRUE(saved.open(QIODevice::ReadOnly));
    EXPECT_EQ(saved.readAll(), "a|b");
    EXPECT_EQ(browser.source().toLocalFile(), saved.fileName());
}

TEST_F(ListTest, ExportsTheMarkedRowsOrAll)
{
    QTemporaryDir folder;
    TGrlEdicao list;
    Configure(list);
    list.show();
    // Runs one export and returns the bytes of the file. The name is chosen without an ending and
    // the list adds ".csv". The title tells which rows are meant: "Exportar" for all, "Exportar
    // marcados" once some are marked.
    const auto exportTo = [&](const QString &name, const QString &title) {
        answers.Expect(title, [&folder, name](QWidget *window) {
            auto *chooser = static_cast<QFileDialog *>(window);
            chooser->selectFile(folder.filePath(name));
            static_cast<QDialog *>(chooser)->accept();
        });
        answers.Expect("Exportação concluída para:");
        list.Oper_ExportarDados->trigger();
        QFile file(folder.filePath(name + ".csv"));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    };
    // One line for each seller, so there is no line with titles.
    EXPECT_EQ(exportTo("todos", "Exportar").count("\r\n"), 5);
    // Space marks Álvaro and moves on to Ana. The Down key skips her, and the second space marks
    // beatriz.
    QTest::keyClick(list.DBGridEdicao, Qt::Key_Space);
    QTest::keyClick(list.DBGridEdicao, Qt::Key_Down);
    QTest::keyClick(list.DBGridEdicao, Qt::Key_Space);
    // Á and á are the single bytes c1 and e1, as in Windows-1252, where UTF-8 would need two for
    // each. The escapes end at the next character that is no hexadecimal digit, so an a to f right
    // behind one would be swallowed.
    EXPECT_EQ(exportTo("vendedores", "Exportar marcados"),
              "\"V2\";\"\xc1lvaro S\xe1\";\"Sim\"\r\n\"V3\";\"beatriz Lopes\";\"Sim\"\r\n");
}

TEST_F(ListTest, FilterIsNamedAndDroppedWithAClick)
{
    ExecSQL("UPDATE VENDEDORES SET VND_ATIVO = 'N' WHERE CODIGO = 'V1'");
    TGrlEdicao list;
    Configure(list);
    list.show();
    EXPECT_EQ(list.btTodos->text(), "Ativo: Sim");
    // The first letter goes to the grid and moves the focus to the search field, and the second is
    // sent to wherever the focus is by then. Together they make "al".
    QTest::keyClicks(list.DBGridEdicao, "a");
    QTest::keyClicks(list.focusWidget(), "l");
    QTest::mouseClick(list.btLocalizar, Qt::LeftButton);
    EXPECT_EQ(Names(list), QStringList({"Álvaro Sá"}));
    SavePicture(&list, "filtered");
    // "sá álvaro" finds "Álvaro Sá", so the words may stand in another order, and the button shows
    // the stars of that wider search. An ampersand is doubled, because a single one would
    // underline the next letter of the button.
    for (const auto &[typed, condition, found] :
         {std::tuple{"sá álvaro", "Nome: *sá álvaro*", 1}, {"Sá & Filhos", "Nome: Sá && Filhos*", 0}}) {
        list.findChild<QLineEdit *>("eLocalizar")->insert(typed);
        QTest::mouseClick(list.btLocalizar, Qt::LeftButton);
        EXPECT_TRUE(list.btTodos->text().startsWith(condition)) << qPrintable(list.btTodos->text());
        EXPECT_EQ(Names(list).size(), found);
    }
    // The first click drops what was sought and leaves the configured condition. The second drops
    // that too, so V1 appears as the fifth and the button hides.
    QTest::mouseClick(list.btTodos, Qt::LeftButton);
    EXPECT_EQ(list.btTodos->text(), "Ativo: Sim") << "only what was sought in vain goes";
    QTest::mouseClick(list.btTodos, Qt::LeftButton);
    EXPECT_EQ(Names(list).size(), 5);
    EXPECT_TRUE(list.btTodos->isHidden());
}

TEST_F(ListTest, AnEmptyTableSaysHowToBegin)
{
    // The table looks empty for two reasons. In the first round the condition hides the rows, so
    // the text names it; in the second there are no rows at all, so it points to the button. The
    // deletion has to come last, as the update needs rows.
    for (const auto &[change, text] : {std::pair{"UPDATE VENDEDORES SET VND_ATIVO = 'N'", "condições:\nAtivo: Sim"},
                                       {"DELETE FROM VENDEDORES", "\"Novo\" cria o primeiro"}}) {
        ExecSQL(change);
        TGrlEdicao list;
        Configure(list);
        list.show();
        EXPECT_TRUE(list.DBGridEdicao->EmptyText().contains(text)) << qPrintable(list.DBGridEdicao->EmptyText());
    }
}

TEST_F(ListTest, ConditionsMayComeBeforeAnyData)
{
    auto *cancelled = new TGrlEdicao;
    Configure(*cancelled, Cfg::AskFirst);
    // Closing the question for conditions ends the whole list: ShowModal() returns mrCancel
    // without the list having been answered.
    answers.Expect("Vendedores [Consulta]", "Fechar");
    EXPECT_EQ(cancelled->ShowModal(), mrCancel);

    TGrlEdicao list;
    Configure(list, Cfg::AskFirst | Cfg::KeepOpen | Cfg::Select);
    // Four windows follow one another: the conditions, a new record started from there, the
    // conditions again, and at last the list. Each answer is queued beforehand, because they all
    // happen within the one ShowModal().
    answers.Expect("Vendedores [Consulta]", "Novo");
    answers.Expect("Vendedores [Novo]", [](QWidget *card) {
        Type(card, "CODIGO", "V6");
        Type(card, "DESCRICAO", "Ivo");
        QTest::keyClick(card->focusWidget(), Qt::Key_Return);
    });
    answers.Expect("Vendedores [Consulta]", [](QWidget *window) {
        auto *dialog = static_cast<TGrlConsulta *>(window);
        EXPECT_FALSE(dialog->btNovo->isHidden());
        QTest::keyClicks(dialog->FromEditor("CODIGO"), "V5");
        // Ctrl+Return applies the conditions from within a field. V5 alone is left, so Return in
        // the list chooses Ana.
        QTest::keyClick(dialog->focusWidget(), Qt::Key_Return, Qt::ControlModifier);
    });
    answers.Expect("Vendedores", [](QWidget *window) {
        QTest::keyClick(static_cast<TGrlEdicao *>(window)->DBGridEdicao, Qt::Key_Return);
    });
    EXPECT_EQ(list.ShowModal(), mrOk);
    EXPECT_EQ(list.QueryEdicao->Value("DESCRICAO"), "Ana Antunes");
    // Six with Ivo, who was saved before the list had shown any row.
    EXPECT_EQ(GetCountVal("VENDEDORES", "*", "").toInt(), 6);
}

TEST_F(ListTest, AScannerChoosesNothing)
{
    TGrlEdicao list;
    Configure(list, Cfg::KeepOpen | Cfg::Select);
    answers.Expect("Vendedores", [&](QWidget *) {
        // A scanner types its digits and a Return in one go. Whether the grid or the button for
        // choosing has the focus, that Return must not choose a row. The single Return afterwards,
        // with no digits before it, does.
        for (QWidget *focused : QWidgetList{list.DBGridEdicao, list.btSelec}) {
            focused->setFocus();
            TypeInto(&list, "5601234567892\n");
            ASSERT_TRUE(list.isVisible()) << qPrintable(focused->objectName());
        }
        TypeInto(&list, "\n");
    });
    EXPECT_EQ(list.ShowModal(), mrOk);
}

TEST_F(ListTest, PictureStaysAsItIsUnlessItIsChanged)
{
    // Nothing that this program could decode.
    const QByteArray foreign = "\x01\x02 foreign picture";
    // The space behind \x02 in the picture's bytes matters: it ends the escape, which would
    // otherwise take in the f of "foreign".
    ExecSQL(
        "INSERT INTO ANNEXES (ANX_ID, ID_EMPRESA, ANX_REL_GROUP, ANX_REL_ID, ANX_DESCR, ANX_IMG, ANX_FILE)"
        " VALUES (1, 1, 'Teste', 1, 'Planta', :PICTURE, :FILE)",
        {{"PICTURE", foreign}, {"FILE", QByteArray("texto|C:\\pasta\\notas.txt")}});
    TGrlEdicao list;
    list.SetEditCfg({.table = "ANNEXES", .title = "Anexos", .flags = Cfg::KeepOpen});
    list.SetEditFld({.fieldName = "ANX_ID", .flags = Fld::Hidden | Fld::Key | Fld::ReadOnly});
    list.SetEditFld({.fieldName = "ANX_DATE", .caption = "Data", .width = 10});
    list.SetEditFld({.fieldName = "ANX_DESCR", .caption = "Descrição", .flags = Fld::Required | Fld::Stretch});
    list.SetEditFld({.fieldName = "ANX_IMG", .caption = "Imagem"});
    list.SetEditFld({.fieldName = "ANX_FILE", .caption = "Ficheiro", .flags = Fld::FileData});
    list.show();
    SavePicture(&list, "annexes");
    answers.Expect("Anexos [Editar]", [](QWidget *window) {
        SavePicture(window, "annexcard");
        Type(window, "ANX_DESCR", "Planta nova");
        // Read with the day first and the short year in this century: 1 March 2024.
        Type(window, "ANX_DATE", "1/3/24");
        QTest::mouseClick(static_cast<TGrlFichaAlter *>(window)->btGuardar, Qt::LeftButton);
    });
    QTest::mouseClick(list.btEditar, Qt::LeftButton);
    const auto row = TDatabase::Main().Row("SELECT ANX_DESCR, ANX_IMG, ANX_DATE FROM ANNEXES");
    // The picture was on the card, but since it was not touched its bytes come back exactly. The
    // date has a time of midnight, as the column yields a QDateTime.
    EXPECT_EQ(*row, (QVariantList{"Planta nova", foreign, QDateTime(QDate(2024, 3, 1), QTime(0, 0))}));
}

TEST(FieldEditor, KeepsLongTextsAndColoursWithinBounds)
{
    TEditField text;
    text.type = TFieldType::Memo;
    text.size = 10;
    TFieldEditor notes(text);
    notes.SetValue("12345678");
    // Eight of ten characters are taken, so two more fit: a and b go in at the start, where the
    // cursor stands, and c and d are dropped without pushing out what was there.
    QTest::keyClicks(notes.Control(), "abcd");
    EXPECT_EQ(notes.Value(), "ab12345678");

    TEditField color;
    color.flags = Fld::Color;
    TFieldEditor colors(color);
    // What was stored comes back letter for letter, be it empty, a name or a number; merely
    // opening a card must not rewrite a colour.
    for (const char *stored : {"", "clRed", "$00102030"}) {
        colors.SetValue(stored);
        EXPECT_EQ(colors.Value(), stored);
    }
    QTest::keyClicks(colors.Control(), "Azul");
    EXPECT_EQ(colors.Value(), "clNavy") << "the first that starts so";
}

TEST_F(ListTest, AllFieldsOfACardBeginAtTheLeft)
{
    TEditField list, code, day;
    list.keyField = "COD";
    list.displayField = "DESCR";
    list.lookup = "SELECT 1 AS COD, 'Loja' AS DESCR FROM RDB$DATABASE";
    code.size = 10;
    day.type = TFieldType::Date;
    // A choice from a select, a plain text and a date get different controls. At 800 pixels there
    // is room to spare, which must lie on the right of each.
    for (const TEditField &field : {list, code, day}) {
        TFieldEditor editor(field);
        editor.resize(800, 40);
        editor.show();
        EXPECT_EQ(editor.Control()->x(), 0) << editor.Control()->metaObject()->className();
    }
}

TEST_F(ListTest, PrintsACardForEachMarkedRow)
{
    // Made before the list prints, so the preview is shown in this object and the handler can use
    // it directly.
    TGrlImpres preview;
    TGrlEdicao list;
    Configure(list);
    list.show();
    QTest::keyClick(list.DBGridEdicao, Qt::Key_Space);
    QTest::keyClick(list.DBGridEdicao, Qt::Key_Space);
    answers.Expect("Confirma imprimir fichas marcadas?", "Sim");
    answers.Expect("Pré-visualização", [&preview](QWidget *) {
        // One page for each of the two marked rows. Each space had moved on by one, so they are
        // rows 0 and 1, and printing leaves them marked.
        EXPECT_EQ(preview.sePag->maximum(), 2);
        SavePicture(&preview, "printed-cards");
        QTest::mouseClick(preview.tbFech, Qt::LeftButton);
    });
    list.Imp_Fichas->trigger();
    EXPECT_EQ(list.MarkedRows(), (QList<int>{0, 1}));
}

TEST_F(ListTest, SeveralRecordsInARow)
{
    TGrlEdicao list;
    Configure(list);
    int inserted = 0;
    // Counts calls that report a written record. Two records are saved from one card and the
    // result is 1, so the call comes once for the card and not for each record.
    list.SetEditEvents({.onAfterNew = [&inserted](bool written) { inserted += written; }});
    list.show();
    answers.Expect("Vendedores [Novo]", [](QWidget *window) {
        auto *card = static_cast<TGrlFichaAlter *>(window);
        // Keeps the card open after saving. It empties its fields, and so both values are typed
        // again for X2.
        card->chkVariasIntrod->setChecked(true);
        for (const char *code : {"X1", "X2"}) {
            Type(card, "CODIGO", code);
            Type(card, "DESCRICAO", "Mais um");
            QTest::mouseClick(card->btGuardar, Qt::LeftButton);
            EXPECT_TRUE(card->Editor("CODIGO")->Value().toString().isEmpty());
        }
        QTest::mouseClick(card->btFech, Qt::LeftButton);
    });
    QTest::mouseClick(list.btNovo, Qt::LeftButton);
    EXPECT_EQ(inserted, 1);
    EXPECT_EQ(GetCountVal("VENDEDORES", "*", "DESCRICAO = 'Mais um'").toInt(), 2);
    EXPECT_EQ(list.CountText(), "7 Reg.");
}

TEST(Conditions, SayWhatWasUnderstood)
{
    // Amounts are written as in Portugal, with a comma for the decimals. The guard sets the
    // default back to C for the tests that follow.
    QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
    const auto restored = qScopeGuard([] { QLocale::setDefault(QLocale::C); });
    TGrlConsulta conditions;
    conditions.SetCons(
        {{{.name = "QUANDO", .type = TFieldType::DateTime, .caption = "Quando"}},
         {{.name = "VALOR", .type = TFieldType::Float, .caption = "Valor", .displayFormat = "#,##0.00 €"}},
         {{.name = "ATIVO", .caption = "Ativo", .displayFormat = YesNoWords}}},
        "Teste");
    // The values belong to QUANDO, VALOR and ATIVO in that order. "25.000" is 25 thousand, as the
    // dot groups digits, and the result has a no-break space there. The same month on both sides
    // is one month, but as an end "3.2024" means 31 March. "ontem" is no date and drops out alone,
    // without taking the 7 with it.
    const struct
    {
        const char *name;
        QVariantList from;
        QVariantList to;
        bool interval;
        const char *description;
    } cases[] = {
        {"a day", {"12 3 2024"}, {}, false, "Quando: 12-03-2024"},
        {"no end without intervals", {}, {"12-3-2024"}, false, ""},
        {"in the column's own form", {"", "25.000"}, {}, true, "Valor: desde 25\u00a0000,00 €"},
        {"from and to", {"", "10,5"}, {"", "20"}, true, "Valor: 10,50 € a 20,00 €"},
        {"a month", {"3.2024"}, {"3.2024"}, true, "Quando: 03-2024"},
        {"a day to a month", {"1-3-2024"}, {"3.2024"}, true, "Quando: 01-03-2024 a 31-03-2024"},
        {"the code that a layout has kept", {"", "", "S"}, {"", "", "S"}, true, "Ativo: Sim"},
        {"what is no date is dropped", {"ontem", "7"}, {}, false, "Valor: 7,00 €"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const QVariantList none(3, QString());
        // Some cases give fewer than three values. Three empty ones first make sure that nothing
        // of the case before remains in the other fields.
        conditions.SetConsInit(none, none, true, c.interval, false);
        conditions.SetConsInit(c.from, c.to, true, c.interval, false);
        EXPECT_EQ(conditions.Description(), c.description);
    }
}

TEST(Conditions, OpenOnTheFirstThatIsFilled)
{
    TGrlConsulta conditions;
    conditions.SetCons({{{.name = "A"}}, {{.name = "B"}}, {{.name = "C"}}}, "Teste");
    // The rounds build on each other: C stays filled when B is added, so the last one shows that
    // the first filled field wins and not the latest.
    for (const auto &[filled, focused] : {std::pair{"", "A"}, {"C", "C"}, {"B", "B"}}) {
        if (*filled)
            conditions.SetFldConsInit(filled, "x", {});
        conditions.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&conditions));
        EXPECT_EQ(conditions.focusWidget(), conditions.FromEditor(focused)) << focused;
        conditions.close();
    }
}

TEST(Conditions, AnEntryOfAListMeansItself)
{
    TTestDatabase database;
    TGrlConsulta conditions;
    conditions.SetCons(
        {{{.name = "ATIVO", .caption = "Ativo", .displayFormat = YesNoWords}, ChoicesOfWords(YesNoWords)}}, "Teste");
    // Types a word into the open dialog and applies it. The conditions stay in the object between
    // calls, so each choice replaces the one before.
    const auto choose = [&conditions](const char *word) {
        conditions.show();
        static_cast<QComboBox *>(conditions.FromEditor("ATIVO"))->setEditText(word);
        conditions.tbAplicar->click();
        return conditions.Description();
    };
    EXPECT_EQ(choose("Não"), "Ativo: Não");
    // Sets both ends to S. If the next choice changed only the beginning, the condition would run
    // from N to S and let both words through.
    conditions.SetConsInit({"S"}, {"S"}, true, true, false);
    EXPECT_EQ(choose("Não"), "Ativo: Não") << "the end goes with it";
    EXPECT_EQ(choose("nao"), "Ativo: Não");
    EXPECT_EQ(choose("N*"), "Ativo: N*");
    // A pattern has no end, so its one parameter shows that the end of "Não" has gone.
    EXPECT_EQ(conditions.GetWhereCons().params.size(), 1) << "no end is left of the entry before";
    choose("Não");
    EXPECT_EQ(choose(""), "");
    EXPECT_TRUE(conditions.GetWhereCons().IsEmpty());
}

TEST(Conditions, FindingSomethingLeavesThePeriod)
{
    TGrlConsulta conditions;
    conditions.SetCons({{{.name = "QUANDO", .type = TFieldType::Date, .caption = "Quando"}},
                        {{.name = "NOME", .type = TFieldType::String, .caption = "Nome"}}},
                       "Teste");
    conditions.SetConsInit({"01-01-2025", ""}, {"31-12-2025", ""}, true, true, false);
    for (const char *typed : {"azeite*", "*mel*"}) {
        EXPECT_TRUE(conditions.Filter("NOME", typed, true));
        EXPECT_EQ(conditions.Description(), "Quando: 01-01-2025 a 31-12-2025  ·  Nome: " + QString(typed));
        // Two parameters for the period and one for the text. The second round replaces the text
        // of the first, or there would be four.
        EXPECT_EQ(conditions.GetWhereCons().params.size(), 3) << "the text is asked for once";
    }
}

TEST(Conditions, ATextBeginsAnIntervalOnlyWithAnEnd)
{
    TGrlConsulta conditions;
    conditions.SetCons({{{.name = "NOME", .caption = "Nome"}}}, "Teste");
    ASSERT_TRUE(conditions.Filter("NOME", "azeite*", true));
    // A null pointer leaves the field as it stands, while an empty text clears it, and each case
    // goes on from the one before. So "Pensão" stays through five cases: alone it means a
    // beginning, with "Quinta" it opens an interval, and once patterns are switched off it means
    // everything from there on. The order of the cases must not change.
    const struct
    {
        const char *name;
        const char *from;
        const char *to;
        bool wildcard;
        const char *description;
    } cases[] = {
        {"alone, in the place of a sought one", "Pensão", nullptr, true, "Nome: Pensão*"},
        {"as it was", nullptr, nullptr, true, "Nome: Pensão*"},
        {"with an end since then", nullptr, "Quinta", true, "Nome: Pensão a Quinta"},
        {"without it again", nullptr, "", true, "Nome: Pensão*"},
        {"without patterns since then", nullptr, nullptr, false, "Nome: desde Pensão"},
        {"with an end at once", "A", "C", true, "Nome: A a C"},
        {"the same from and to", "Bar", "Bar", true, "Nome: Bar"},
        {"a pattern", "*bar*", "", true, "Nome: *bar*"},
        {"where a star is a star", "Pensão", "", false, "Nome: desde Pensão"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        conditions.show();
        if (c.from)
            static_cast<QLineEdit *>(conditions.FromEditor("NOME"))->setText(c.from);
        // The editor of an end is named with an A before the name of its field, here "ANOME".
        if (c.to)
            conditions.findChild<QLineEdit *>("ANOME")->setText(c.to);
        conditions.chkAsteris->setChecked(c.wildcard);
        conditions.tbAplicar->click();
        EXPECT_EQ(conditions.Description(), c.description);
    }
}

TEST(Conditions, AnAmountInThePlaceOfASoughtOneBeginsAnInterval)
{
    TGrlConsulta conditions;
    conditions.SetCons({{{.name = "VALOR", .type = TFieldType::Float, .caption = "Valor", .displayFormat = "0"}}},
                       "Teste");
    conditions.SetConsInit({""}, {""}, true, true, false);
    // The search leaves a pattern in the field. "301*" replaces it by another pattern, but a plain
    // 200 begins an interval, where a text in its place would become a beginning with a star.
    ASSERT_TRUE(conditions.Filter("VALOR", "288*", true));
    for (const auto &[typed, description] : {std::pair{"301*", "Valor: 301*"}, {"200", "Valor: desde 200"}}) {
        conditions.show();
        static_cast<QLineEdit *>(conditions.FromEditor("VALOR"))->setText(typed);
        conditions.tbAplicar->click();
        EXPECT_EQ(conditions.Description(), description);
    }
}

TEST(Conditions, PutReversedDatesInOrder)
{
    TGrlConsulta conditions;
    conditions.SetCons({{{.name = "QUANDO", .type = TFieldType::Date, .caption = "Quando"}}}, "Teste");
    // Given either way round, the dates come out the same after applying.
    for (const auto &[from, to] : {std::pair{"01-04-2024", "12-03-2024"}, {"12-03-2024", "01-04-2024"}}) {
        conditions.SetConsInit({from}, {to}, true, true, false);
        conditions.show();
        conditions.tbAplicar->click();
        EXPECT_EQ(conditions.Description(), "Quando: 12-03-2024 a 01-04-2024") << from;
    }
    // A month ends on its last day.
    for (const auto &[from, to, understood] : {std::tuple{"20-11-2025", "11-2025", "20-11-2025 a 30-11-2025"},
                                               {"11-2025", "20-11-2025", "01-11-2025 a 20-11-2025"},
                                               {"02-2024", "01-2024", "01-01-2024 a 29-02-2024"}}) {
        // Whether a month means its first or its last day depends on the side where it ends up. In
        // the last case the months change places first, so January gives the 1st and February the
        // 29th of a leap year.
        conditions.SetConsInit({from}, {to}, true, true, false);
        conditions.show();
        conditions.tbAplicar->click();
        EXPECT_EQ(conditions.Description(), QString("Quando: ") + understood);
    }
}

TEST(Conditions, AnIntervalOfShortDatesEndsAfterItHasBegun)
{
    // The clock stands at 16 August 2027, and the years below follow from it.
    SetServerClock([] { return QDateTime({2027, 8, 16}, {9, 0}); });
    TGrlConsulta conditions;
    conditions.SetCons({{{.name = "QUANDO", .type = TFieldType::Date, .caption = "Quando"}}}, "Teste");
    // A beginning looks back: 1-12 would still lie ahead in 2027, so it is 2026. The end follows
    // the beginning and not the clock, so 31-12 is in 2027 after 1-1, but in 2026 after 1-12. A
    // day alone stays in the current month, even if it is still to come.
    for (const auto &[typed, understood] : {std::pair{"1-1\n31-12\n", "01-01-2027 a 31-12-2027"},
                                            {"1-12\n31-12\n", "01-12-2026 a 31-12-2026"},
                                            {"20\n30\n", "20-08-2027 a 30-08-2027"},
                                            {"janeiro\ndezembro\n", "01-01-2027 a 31-12-2027"}}) {
        conditions.SetConsInit({""}, {""}, true, true, false);
        conditions.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&conditions));
        conditions.FromEditor("QUANDO")->setFocus();
        TypeInto(&conditions, typed);
        QTest::mouseClick(conditions.tbAplicar, Qt::LeftButton);
        EXPECT_EQ(conditions.Description(), QString("Quando: ") + understood);
    }

    // The end first, in the place of another.
    SetServerClock([] { return QDateTime({2027, 1, 8}, {9, 0}); });
    // The clock now stands early in January, so months typed without a year easily belong to the
    // year before.
    conditions.SetConsInit({"01-01-2027"}, {"31-01-2027"}, true, true, false);
    conditions.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&conditions));
    auto *end = conditions.findChild<QLineEdit *>("AQUANDO");
    end->setFocus();
    end->selectAll();
    // Typed while the beginning is still 01-01-2027. Once that becomes 1-9, which is September
    // 2026, the end must come out as October 2026, whatever year it had at first.
    TypeInto(&conditions, "outubro");
    conditions.FromEditor("QUANDO")->setFocus();
    static_cast<QLineEdit *>(conditions.FromEditor("QUANDO"))->selectAll();
    TypeInto(&conditions, "1-9\n");
    QTest::mouseClick(conditions.tbAplicar, Qt::LeftButton);
    EXPECT_EQ(conditions.Description(), "Quando: 01-09-2026 a 31-10-2026");
    SetServerClock({});
}

TEST(Conditions, NameTheDayOnWhichTheAzoresSkipMidnight)
{
    // The zone is changed for the whole process, so the old value is kept. A null array means that
    // the variable was not set, and it is then removed again instead of being set to nothing.
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "Atlantic/Azores");
    // Makes the C library read TZ again; the same is needed after the old value is back.
    tzset();
    TGrlConsulta conditions;
    conditions.SetCons({{{.name = "QUANDO", .type = TFieldType::DateTime, .caption = "Quando"}}}, "Teste");
    // On 29 March 2026 clocks in the Azores go from midnight straight to one o'clock. The end is
    // the midnight after its day, so the 28th as an end and the 29th as a beginning both give that
    // missing hour. The dates stay reversed here because the dialog is not applied.
    conditions.SetConsInit({"29-3-2026"}, {"28-3-2026"}, true, true, false);
    QStringList limits;
    for (const QVariant &limit : conditions.GetWhereCons().params)
        limits << limit.toDateTime().toString("dd-MM-yyyy HH:mm");
    zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
    tzset();
    // Checked after the zone is restored. Both limits must read 00:00 and not have moved to 01:00.
    EXPECT_EQ(limits, (QStringList{"29-03-2026 00:00", "29-03-2026 00:00"}));
}
