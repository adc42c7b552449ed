/*
 * Tests the favourites menu, which lists the commands that a user clicks most. Clicks are counted
 * in memory, whether made in the main menu or in the favourites; SaveMenuFavorites writes the
 * counts to the database, and BuildMenuFavorites loads those of the current user. A change of user
 * therefore has to save first, then switch, then build.
 */
#include "frame/data/sql.h"
#include "frame/menus/menufavorites.h"
#include "frame/start/session.h"
#include "tests/frame/fakemainwindow.h"
#include "tests/support/answers.h"
#include "tests/support/picture.h"
#include "tests/support/testdatabase.h"

#include <QSpinBox>
#include <QTest>

#include <gtest/gtest.h>

struct FavoritesTest : testing::Test
{
    TTestDatabase database;
    Answers answers;
    FakeMainWindow window;

    // The window member already exists here, so there is a main menu to build into; the user is
    // set first because the counts belong to him.
    FavoritesTest()
    {
        SetCurrentUser(1);
        BuildMenuFavorites();
    }
    ~FavoritesTest() override { SetCurrentUser(0); }

    QMenu *Menu() { return window.MainMenu()->findChild<QMenu *>("MenuFavorites"); }
    QStringList Shown()
    {
        // The menu is filled when it is about to show. It is never opened here, so the signal is
        // sent by hand.
        Q_EMIT Menu()->aboutToShow();
        QStringList texts;
        for (const QAction *item : Menu()->actions())
            texts << item->text();
        return texts;
    }
};

TEST_F(FavoritesTest, MostUsedFirstForEachUser)
{
    window.ClickMenuItem("Clientes1");
    window.ClickMenuItem("Vendas1");
    window.ClickMenuItem("Vendas1");
    EXPECT_EQ(Shown(), (QStringList{"Vendas: Mapas", "Clientes: Tabelas"}));

    // Clientes goes from 1 click to 2 and draws level with Vendas. It then leads the list, so the
    // next click on the first entry makes it 3 to 2.
    Menu()->actions().last()->trigger();
    Shown();
    Menu()->actions().first()->trigger();
    EXPECT_EQ(window.opened, (QStringList{"Clientes1", "Vendas1", "Vendas1", "Clientes1", "Clientes1"}));
    EXPECT_EQ(Shown().first(), "Clientes: Tabelas") << "a click in the menu counts as well";

    SaveMenuFavorites();
    SetCurrentUser(2);
    BuildMenuFavorites();
    EXPECT_FALSE(Menu()->actions().contains(MainMenuItem("Vendas1")));
    EXPECT_FALSE(Shown().contains("Vendas: Mapas"));
    SetCurrentUser(1);
    BuildMenuFavorites();
    EXPECT_EQ(Shown(), (QStringList{"Clientes: Tabelas", "Vendas: Mapas"}));

    // A disabled command drops out of the list, though its clicks were counted.
    MainMenuItem("Clientes1")->setEnabled(false);
    EXPECT_EQ(Shown(), QStringList("Vendas: Mapas")) << "a right that was withdrawn";
}

TEST_F(FavoritesTest, ManyCommandsTakeSeveralSettings)
{
    QMenu *menu = window.MainMenu()->addMenu("Muitos");
    QStringList names;
    // Sixty names of about 25 characters come to some 1500, too much for one setting, so the list
    // has to be spread over several rows and joined again.
    for (int i = 0; i < 60; ++i) {
        names << QString("UmComandoDeNomeComprido%1").arg(i);
        menu->addAction(names.last())->setObjectName(names.last());
    }
    BuildMenuFavorites();
    for (const QString &name : names)
        window.ClickMenuItem(name);
    SaveMenuFavorites();
    EXPECT_GT(GetCountVal("APP_PROPS", "*", "PROPNAME = 'SetMenuFavorites'").toInt(), 2);
    BuildMenuFavorites();
    EXPECT_EQ(Shown().size(), 10);
    window.ClickMenuItem(names.last());
    // Its saved click and the new one make 2 against 1 for the others. Had the saved one been
    // lost, it would not stand out.
    EXPECT_EQ(Shown().first(), names.last() + ": Muitos") << "its first click was kept";
}

TEST_F(FavoritesTest, LostConnectionLetsTheUserLeave)
{
    window.ClickMenuItem("Clientes1");
    TDatabase::Main().Disconnect();
    // An error that escaped here would stop the user on his way out.
    EXPECT_NO_THROW(SaveMenuFavorites());
}

TEST_F(FavoritesTest, DialogChoosesHowMany)
{
    window.ClickMenuItem("Clientes1");
    answers.Expect("Nº de Itens", [](QWidget *dialog) {
        SavePicture(dialog, "favorites");
        // Zero entries hide the whole menu; the 5 set further down brings it back.
        dialog->findChild<QSpinBox *>("NumItens")->setValue(0);
        dialog->findChild<QPushButton *>("btGuard")->click();
    });
    ExecMenuFavoritesDlg();
    EXPECT_FALSE(Menu()->menuAction()->isVisible());

    answers.Expect("Nº de Itens", [](QWidget *dialog) {
        dialog->findChild<QPushButton *>("btLimpar")->click();
        dialog->findChild<QSpinBox *>("NumItens")->setValue(5);
        dialog->findChild<QPushButton *>("btGuard")->click();
    });
    answers.Expect("Confirma limpar lista de favoritos?", "Sim");
    ExecMenuFavoritesDlg();
    EXPECT_TRUE(Menu()->menuAction()->isVisible());
    EXPECT_FALSE(Shown().contains("Clientes: Tabelas"));
}
