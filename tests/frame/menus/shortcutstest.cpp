/*
 * Tests the shortcut bar and the editor in which a user picks its buttons. The editor writes each
 * change to the database at once, so the tests read the shortcuts back from there while it is
 * still open; the main window reloads its bar once the editor has closed.
 */
#include "frame/data/sql.h"
#include "frame/menus/grlbotoes.h"
#include "frame/menus/shortcutbar.h"
#include "frame/start/session.h"
#include "tests/frame/fakemainwindow.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"
#include "tests/support/testdatabase.h"

#include <QTest>
#include <QToolButton>

#include <gtest/gtest.h>

struct ShortcutsTest : testing::Test
{
    TTestDatabase database;
    Answers answers;
    FakeMainWindow window;

    ShortcutsTest()
    {
        SetCurrentUser(1);
        // Removes whatever user 1 starts with, so that counts and positions begin from an empty
        // bar.
        DeleteShortcuts(UserShortcuts(1));
    }
    ~ShortcutsTest() override { SetCurrentUser(0); }

    static QStringList Chosen()
    {
        QStringList names;
        for (const TShortcut &shortcut : UserShortcuts(1))
            names << shortcut.description;
        return names;
    }
};

TEST_F(ShortcutsTest, EditorStoresEveryChange)
{
    answers.Expect("Personalização da barra de atalhos", [](QWidget *widget) {
        auto *editor = dynamic_cast<TGrlBotoes *>(widget);
        editor->btInserirTodos->click();
        EXPECT_EQ(UserShortcuts(1).size(), 4) << "the caller's limit";
        EXPECT_FALSE(editor->btInserir->isEnabled());
        SavePicture(editor, "shortcuts");
        const QStringList before = Chosen();

        editor->lstSelecionados->setCurrentRow(0);
        EXPECT_FALSE(editor->btSubir->isEnabled());
        editor->btDescer->click();
        EXPECT_EQ(Chosen(), (QStringList{before[1], before[0], before[2], before[3]}));
        EXPECT_EQ(editor->lstSelecionados->currentRow(), 1);

        // The selection followed the moved shortcut to row 1, so this deletes before[0] and leaves
        // the other three in order.
        editor->btApagar->click();
        EXPECT_EQ(Chosen(), (QStringList{before[1], before[2], before[3]}));
        editor->btFechar->click();
    });
    ExecShortcutBarDlg(-1, 4);
    EXPECT_EQ(window.barReloads, 1);
    for (const TShortcut &shortcut : UserShortcuts(1))
        EXPECT_EQ(shortcut.pictureId, shortcut.code) << "the picture comes with the copy, moved or not";
}

TEST_F(ShortcutsTest, BarBreaksIntoTwoRowsAndOpensTheScreen)
{
    TShortcutBar bar;
    bar.Reload();
    EXPECT_TRUE(bar.isHidden());
    // Fills the bar to its limit, so that it fits one row at 1900 pixels but not at 1000.
    AddShortcuts(1, FreeShortcuts(1).mid(0, MaxShortcuts));
    bar.Reload();
    bar.resize(1900, bar.height());
    const int oneRow = bar.height();
    bar.resize(1000, bar.height());
    SavePicture(&bar, "shortcutbar");
    EXPECT_GT(bar.height(), oneRow);
    // Widening must also undo the second row.
    bar.resize(1900, bar.height());
    EXPECT_EQ(bar.height(), oneRow);

    for (auto *button : bar.findChildren<QToolButton *>()) {
        if (button->toolTip() == "Clientes")
            button->click();
    }
    EXPECT_EQ(window.opened, QStringList("Clientes1"));
}
