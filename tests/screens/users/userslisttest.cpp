/*
 * Works in the users list and its card as someone at the screen would, then checks the stored
 * users, their withheld rights and their logins. SetUp signs on as user 1 and adds ana, so a test
 * starts with two users, the other one being zor, the supervisor. Open shows the list, runs the
 * test's steps in it and closes it again. Answers are queued before the click that needs them, and
 * those for messages from a card before the list button that opens the card.
 */
#include "frame/data/sql.h"
#include "frame/login/login.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "screens/users/grlmutiliz.h"
#include "screens/users/userslist.h"
#include "tests/frame/fakemainwindow.h"
#include "tests/support/picture.h"
#include "tests/support/screentest.h"

#include <QTest>

class UsersList : public ScreenTest
{
protected:
    void SetUp() override
    {
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
        // The two withheld rights are there to be traced later: saving the card must leave 199
        // alone, and a copied user must get both.
        ana = AddUser(
            {.companyId = 1, .name = "Ana D'Orey", .town = "Coimbra", .login = "ana", .withheldRights = {-3, 199}},
            "segredo");
    }
    // The current user outlives the test, so it is reset here.
    void TearDown() override { SetCurrentUser(0); }

    // Opens the list and works in it.
    void Open(std::function<void(TGrlEdicao &)> work)
    {
        // The handler keeps its own copy of the steps, as it is called later, from within
        // ShowUsersList.
        answers.Expect("Utilizadores", [work](QWidget *window) {
            auto &list = static_cast<TGrlEdicao &>(*window);
            work(list);
            list.close();
        });
        // The list calls this to ask whether a user is on documents. With onDocuments at -1 no
        // user is, and the counter shows when the question was asked.
        ShowUsersList([this](int code) {
            ++searches;
            return code == onDocuments;
        });
    }

    FakeMainWindow mainWindow;
    int ana = 0;
    int onDocuments = -1;
    int searches = 0;  // through all documents
};

TEST_F(UsersList, NewUserIsStoredOnSaveOnly)
{
    Open([this](TGrlEdicao &list) {
        SavePicture(&list, "userslist");
        answers.Expect("Utilizadores [Novo]", [](QWidget *window) {
            auto *card = static_cast<TGrlMUtiliz *>(window);
            // Opening the card stores nothing: there are still the two users from SetUp.
            EXPECT_EQ(GetCountVal("USERS", "*", "").toInt(), 2);
            QTest::keyClicks(card->eNome, "Rui Pinto");
            QTest::keyClicks(card->eUtiliz, "ana");
            // Refused, because ana already has this login.
            card->btGuardar->click();
            card->eUtiliz->setText("rui");
            // Refused for lack of a password, and the focus goes to the field that needs it.
            card->btGuardar->click();
            EXPECT_EQ(card->focusWidget(), card->eSenha);
            card->eSenha->setText("chave");
            card->eConfSenha->setText("chave");
            EXPECT_TRUE(card->lbCurta->isVisible());
            SavePicture(card, "usercard-short-password");
            // "chave" has 5 characters, fewer than the 8 asked for. The question is answered with
            // "Não", so the card stays open and nothing is stored.
            card->btGuardar->click();
            EXPECT_EQ(card->focusWidget(), card->eSenha);
            // A new card starts with the supervisor box ticked, so this click takes the tick away.
            // The same short password is then stored without a question.
            card->chkSuperv->click();
            EXPECT_FALSE(card->lbCurta->isVisible()) << "it guards no keys";
            card->btGuardar->click();
        });
        // These three belong to the first three attempts to save, in that order. They must be
        // queued before the click on btNovo, which returns only when the card is closed.
        answers.Expect("\"Login\" já existe");
        answers.Expect("O campo \"Password\" é obrigatório");
        answers.Expect("menos de 8 caracteres", "Não");
        list.btNovo->click();
        EXPECT_EQ(list.QueryEdicao->Value("LOGIN").toString(), "rui") << "the list stands on the new user";
    });
    EXPECT_EQ(CheckLogin("rui", "chave").answer, TLoginCheck::Accepted);
    EXPECT_EQ(GetFldVal("USERS", "LOGIN = 'rui'", "USR_REDEF_PASSWD").toString(), "1");
}

TEST_F(UsersList, CardWithholdsWhatIsNotTicked)
{
    // The tag has to be set before the card is opened, as the card shows the menu items with their
    // rights.
    SetTag(MainMenuItem("Vendas1"), MenuTag::SupervisorsOnly);
    Open([this](TGrlEdicao &list) {
        list.QueryEdicao->Locate({"LOGIN"}, {"ana"});
        answers.Expect("Utilizadores [Editar]", [](QWidget *window) {
            auto *card = static_cast<TGrlMUtiliz *>(window);
            SavePicture(card, "usercard");
            card->ftcAcessos->setCurrentIndex(1);
            SavePicture(card, "usercard-lists");
            // This is Artigos1, as the stored result shows; the item for supervisors below is
            // Vendas1.
            card->MenuAcess->topLevelItem(0)->child(1)->setCheckState(0, Qt::Unchecked);
            const QTreeWidgetItem *forSupervisors = card->MenuAcess->topLevelItem(1)->child(0);
            // Ana is no supervisor, so the first click makes her one and ticks the item, and the
            // second takes both back.
            card->chkSuperv->click();
            EXPECT_EQ(forSupervisors->checkState(0), Qt::Checked);
            card->chkSuperv->click();
            EXPECT_EQ(forSupervisors->checkState(0), Qt::Unchecked);
            card->eMorada->setPlainText(QString(150, 'R'));
            EXPECT_EQ(card->eMorada->toPlainText().size(), 100) << "no more than is stored";
            // Row n of this list stands for right -(n + 1). Ticking row 2 gives back -3, and
            // clearing row 5 withholds -6 and with it -7, so that -7, -6 and 199 remain withheld.
            card->lstTabRel->item(2)->setCheckState(Qt::Checked);
            card->lstTabRel->item(5)->setCheckState(Qt::Unchecked);
            card->btGuardar->click();
        });
        list.btEditar->click();
    });
    const TUser user = ReadUser(ana);
    EXPECT_EQ(user.withheldMenuItems, (QStringList{"Artigos1", "Vendas1"}))
        << "what is for supervisors is withheld from others";
    EXPECT_EQ(user.withheldRights, (QList<int>{-7, -6, 199})) << "designing maps needs printing them";
    EXPECT_EQ(CheckLogin("ana", "segredo").answer, TLoginCheck::Accepted) << "the password was left as it was";

    // Changes the session to ana, so that the menu is checked with the rights just stored.
    SetCurrentUser(ana);
    ApplyMenuRights();
    EXPECT_FALSE(MenuItemEnabled("Artigos1"));
    EXPECT_FALSE(MenuItemEnabled("Vendas1"));
    EXPECT_TRUE(MenuItemEnabled("Clientes1"));
}

TEST_F(UsersList, WhatASupervisorAlwaysMayDoIsNotTakenFromHim)
{
    Open([this](TGrlEdicao &list) {
        answers.Expect("Utilizadores [Novo]", [](QWidget *window) {
            auto *card = static_cast<TGrlMUtiliz *>(window);
            card->ftcAcessos->setCurrentIndex(2);
            QListWidgetItem *right =
                card->lstOutros->findItems("Autorizar operações restritas", Qt::MatchExactly).at(0);
            // A real mouse click is needed, since setCheckState would change the item even where
            // the user cannot. The point lies half a row height from the left edge, on the check
            // box, and the row must be scrolled into view to be hit.
            const auto click = [card, right] {
                card->lstOutros->scrollToItem(right);
                const QRect row = card->lstOutros->visualItemRect(right);
                QTest::mouseClick(card->lstOutros->viewport(), Qt::LeftButton, {},
                                  {row.left() + row.height() / 2, row.center().y()});
            };
            // The card is that of a supervisor at this point, so the click changes nothing.
            click();
            EXPECT_EQ(right->checkState(), Qt::Checked);
            EXPECT_EQ(right->toolTip(), "Um supervisor tem sempre este direito.");
            SavePicture(card, "usercard-supervisor");
            card->chkSuperv->click();
            // The same click now clears the box, because the user is no longer a supervisor.
            click();
            EXPECT_EQ(right->checkState(), Qt::Unchecked);
            EXPECT_EQ(right->toolTip(), "");
            card->close();
        });
        list.btNovo->click();
    });
}

TEST_F(UsersList, WhoIsOnDocumentsKeepsTheNameButNotTheLogin)
{
    onDocuments = ana;
    // Types a "2" into the given fields in their order, saves, and returns the stored name and
    // login. The fields are passed as member pointers because the card does not exist until the
    // list opens it.
    const auto typeInto = [this](const std::vector<QLineEdit * TGrlMUtiliz::*> &edits) {
        searches = 0;
        Open([this, edits](TGrlEdicao &list) {
            list.QueryEdicao->Locate({"CODIGO_UTILIZADOR"}, {ana});
            answers.Expect("Utilizadores [Editar]", [this, edits](QWidget *window) {
                auto *card = static_cast<TGrlMUtiliz *>(window);
                EXPECT_EQ(searches, 0) << "the card opens without them";
                for (QLineEdit *TGrlMUtiliz::*edit : edits)
                    QTest::keyClicks(card->*edit, "2");
                card->btGuardar->click();
            });
            list.btEditar->click();
        });
        return ReadUser(ana).name + '/' + ReadUser(ana).login;
    };
    // The name on documents is locked and ignores the key, while the login takes it and becomes
    // ana2.
    EXPECT_EQ(typeInto({&TGrlMUtiliz::eNome, &TGrlMUtiliz::eUtiliz}), "Ana D'Orey/ana2");
    ExecSQL("UPDATE USERS SET NOME = NULL");
    // Without a name it is the login that is locked. It is typed into first here, so a name
    // entered afterwards cannot be what locks it.
    EXPECT_EQ(typeInto({&TGrlMUtiliz::eUtiliz, &TGrlMUtiliz::eNome}), "/ana2") << "documents name the login instead";
    onDocuments = -1;
    // No longer on documents, the user can change the login again, from ana2 to ana22.
    EXPECT_EQ(typeInto({&TGrlMUtiliz::eUtiliz}), "/ana22");
}

TEST_F(UsersList, OnlySupervisorsManageUsers)
{
    SetCurrentUser(ana);
    // No list is expected, just this message: the check comes before anything is opened.
    answers.Expect("Só um supervisor pode gerir os utilizadores.");
    ShowUsersList([](int) { return false; });
}

TEST_F(UsersList, OffersEverythingWhateverTheSupervisorLacksInOtherLists)
{
    // Withholds every one of the browse rights from user 1; they are stored as negative numbers.
    for (int right = 1; right <= BrowseRight::Count; ++right)
        InsertRow("USERSOUTROS", {{"UOUTCODUTILIZ", 1}, {"UOUTLUOUTID", -right}});
    Open([](TGrlEdicao &list) {
        for (const QPushButton *button : {list.btNovo, list.btEditar, list.btEliminar})
            EXPECT_TRUE(button->isVisible());
        EXPECT_EQ(list.btConfig->popupMode(), QToolButton::MenuButtonPopup);
        for (const QAction *entry : {list.Oper_ExportarDados, list.Imp_MapasEtiquetas, list.Cfg_MapasEtiquetas})
            EXPECT_TRUE(entry->isVisible());
    });
}

TEST_F(UsersList, SeveralAreEnteredOneAfterTheOther)
{
    Open([this](TGrlEdicao &list) {
        answers.Expect("Utilizadores [Novo]", [](QWidget *window) {
            auto *card = static_cast<TGrlMUtiliz *>(window);
            SavePicture(card, "usercard-new");
            // With this box ticked the card stays open after saving and is emptied for the next
            // user, which the loop checks before it types.
            card->chkVariasIntrod->click();
            for (const char *login : {"rui", "eva"}) {
                EXPECT_EQ(card->eUtiliz->text(), "");
                card->eUtiliz->setText(login);
                // Nine characters, so no question about a short password comes up.
                card->eSenha->setText("uma chave");
                card->eConfSenha->setText("uma chave");
                card->btGuardar->click();
            }
            card->btFech->click();
        });
        list.btNovo->click();
        // The two from SetUp and the two just entered. The list stands on the last one.
        EXPECT_EQ(list.QueryEdicao->RecordCount(), 4);
        EXPECT_EQ(list.QueryEdicao->Value("LOGIN").toString(), "eva");
    });
}

TEST_F(UsersList, MarkedUsersAreDeletedTogether)
{
    AddUser({.companyId = 1, .name = "Rui", .login = "rui"}, "x");
    Open([this](TGrlEdicao &list) {
        list.Oper_MarcarTodos->trigger();
        // One question covers all marked users. Ana and Rui are then deleted, and the message
        // comes for zor, who stays.
        answers.Expect("Confirma Eliminar Registo(s)?", "Sim");
        answers.Expect("Este Utilizador não pode ser eliminado.");
        list.btEliminar->click();
        EXPECT_EQ(list.QueryEdicao->RecordCount(), 1);
    });
    EXPECT_EQ(GetFldVal("USERS", "", "LOGIN").toString(), "zor");
}

TEST_F(UsersList, LastSupervisorStaysOne)
{
    Open([this](TGrlEdicao &list) {
        list.QueryEdicao->Locate({"LOGIN"}, {"zor"});
        answers.Expect("Utilizadores [Editar]", [](QWidget *window) {
            auto *card = static_cast<TGrlMUtiliz *>(window);
            // Zor is the only supervisor, and either box would leave the program without one who
            // can log in.
            EXPECT_FALSE(card->chkSuperv->isEnabled());
            EXPECT_FALSE(card->chkInibido->isEnabled());
            card->close();
        });
        list.btEditar->click();
        // Deleting is refused as well, but only after the question has been confirmed.
        answers.Expect("Confirma Eliminar Registo(s)?", "Sim");
        answers.Expect("Este Utilizador não pode ser eliminado.");
        list.btEliminar->click();
    });
    EXPECT_EQ(GetCountVal("USERS", "*", "").toInt(), 2);
}

TEST_F(UsersList, DeletesDisconnectsAndCopies)
{
    onDocuments = ana;
    // Marks both users as connected, so that the last check can show that zor was left alone.
    ExecSQL("UPDATE USERS SET UTILIZACAO = 'S'");
    Open([this](TGrlEdicao &list) {
        list.QueryEdicao->Locate({"LOGIN"}, {"ana"});
        list.btReDef3->click();
        EXPECT_EQ(list.QueryEdicao->Value("UTILIZACAO").toString(), "N");
        answers.Expect("Utilizadores [Ficha]", [](QWidget *window) {
            SavePicture(window, "usercard-view");
            auto *card = static_cast<TGrlMUtiliz *>(window);
            // The card opens on ana, the first in the list, so there is no way further back; on
            // zor, the last, there is none further on.
            EXPECT_FALSE(card->tbPReg->isEnabled());
            card->tbUReg->click();
            EXPECT_EQ(card->eUtiliz->text(), "zor");
            EXPECT_FALSE(card->tbRegS->isEnabled());
            card->tbPReg->click();
            EXPECT_EQ(card->eUtiliz->text(), "ana");
            card->close();
        });
        list.btFicha->click();

        answers.Expect("Utilizadores [Novo]", [](QWidget *window) {
            auto *card = static_cast<TGrlMUtiliz *>(window);
            card->eUtiliz->setText("eva");
            card->eSenha->setText("x");
            card->eConfSenha->setText("x");
            card->btGuardar->click();
        });
        // Opens a new card that takes over the rights of the user the list stands on, which is
        // still ana.
        list.btReDef1->click();
        // After saving, the list stands on the copy, so its number can be read from the current
        // row.
        const int eva = list.QueryEdicao->Value("CODIGO_UTILIZADOR").toInt();
        EXPECT_EQ(ReadUser(eva).withheldRights, (QList<int>{-3, 199})) << "the rights of the copied user";

        answers.Expect("Confirma Eliminar Registo(s)?", "Sim");
        list.btEliminar->click();
        // The withheld rights have rows of their own, which must go together with the user.
        EXPECT_EQ(GetCountVal("USERSOUTROS", "*", "UOUTCODUTILIZ = " + QString::number(eva)).toInt(), 0);

        list.QueryEdicao->Locate({"LOGIN"}, {"ana"});
        answers.Expect("Confirma Eliminar Registo(s)?", "Sim");
        // Ana is on documents through onDocuments, so she is refused even after the confirmation,
        // and two users remain.
        answers.Expect("Em uso noutra tabela.");
        list.btEliminar->click();
    });
    EXPECT_EQ(GetCountVal("USERS", "*", "").toInt(), 2);
    EXPECT_EQ(GetFldVal("USERS", "LOGIN = 'zor'", "UTILIZACAO").toString(), "S")
        << "only the chosen user was disconnected";
}
