#include "frame/company/alertsettings.h"
#include "frame/company/company.h"
#include "frame/company/doctypes.h"
#include "frame/data/adminlog.h"
#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "frame/forms/colors.h"
#include "frame/links.h"
#include "frame/start/session.h"
#include "frame/users/rights.h"
#include "frame/users/users.h"
#include "mainwindow/adminloglist.h"
#include "mainwindow/alertsdlg.h"
#include "mainwindow/docbar.h"
#include "mainwindow/docpage.h"
#include "mainwindow/linking.h"
#include "mainwindow/mainform.h"
#include "mainwindow/menutree.h"
#include "mainwindow/overviewpage.h"
#include "masterdata/clients/client.h"
#include "masterdata/suppliers/supplier.h"
#include "platform/forms/component.h"
#include "sales/dialogs/escolherdatarecuperacaodocumentosdlg.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "screens/users/grlmutiliz.h"
#include "tests/support/eventually.h"
#include "tests/support/firebirdserver.h"
#include "tests/support/picture.h"
#include "tests/support/screentest.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenuBar>
#include <QTableView>
#include <QTest>

class MainFormTest : public ScreenTest
{
protected:
    MainFormTest()
    {
        QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal));
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
    }

    static void AddInvoice(int number, const QString &client, const QDate &issued, double total, int state)
    {
        ExecSQL(
            "INSERT INTO DOC_CAB_CLI (ID_EMPRESA, CODIGO_TIPO, NUMERO, CLIENTE_NOME, CLIENTE_NIF, DATA_EMISSAO, DATA_VENCIMENTO,"
            " VALOR_TOTAL1, CODIGO_ESTADO, DCC_SRS_ID) VALUES (1, 1, :N, :NOME, '501234560', :EMIS, :VENC, :TOTAL, :ESTADO, 1)",
            {{"N", 2601000000.0 + number},
             {"NOME", client},
             {"EMIS", issued},
             {"VENC", issued.addDays(30)},
             {"TOTAL", total},
             {"ESTADO", state}});
    }

    static const TDocKind &Kind(TDocGroup group, int docType)
    {
        return *std::ranges::find_if(
            DocKinds(), [=](const TDocKind &kind) { return kind.group == group && kind.docType == docType; });
    }
    static TDocPage &ShowInvoices(TMainForm &form)
    {
        form.findChild<TDocBar *>()->Select(&Kind(TDocGroup::Clients, 1));
        return *form.findChild<TDocPage *>();
    }
    static QStringList Numbers(const TDocPage &page)
    {
        page.QueryDocs->RecordCount();
        QStringList numbers;
        for (int row = 0; row < page.DBGridDocs->model()->rowCount(); ++row)
            numbers << page.DBGridDocs->model()->index(row, 1).data().toString();
        return numbers;
    }
};

TEST_F(MainFormTest, ListsAndFindsDocuments)
{
    const QDate today = QDate::currentDate();
    AddInvoice(1, "Construções do Vouga, S.A.", today.addYears(-2), 100, 3);
    AddInvoice(2, "Oliveira & Filhos, Lda.", today.addDays(-40), 200, 1);
    AddInvoice(3, "Oliveira & Filhos, Lda.", today, 400, 6);
    AddInvoice(4, "Sousa", today, 800, 1);
    TMainForm form;
    form.ShowForUser();
    TDocPage &page = ShowInvoices(form);
    EXPECT_EQ(Numbers(page), (QStringList{"2601/000004", "2601/000003", "2601/000002", "2601/000001"}))
        << "newest first";
    ASSERT_EVENTUALLY(page.lbTotais->text().startsWith("4 documentos"));
    EXPECT_TRUE(page.lbTotais->text().contains("1\u00a0100"))
        << "without the cancelled one: " << page.lbTotais->text().toStdString();
    EXPECT_TRUE(page.lbTotais->text().endsWith("sem 1 anulado"));

    const struct
    {
        const char *typed;
        QStringList numbers;
    } searches[] = {{"vouga", {"2601/000001"}},
                    {"2601/000002", {"2601/000002"}},
                    {"4", {"2601/000004"}},
                    {"zzz", {}},
                    {"construcoes", {"2601/000001"}},
                    {"FT 2601/3", {"2601/000003"}},
                    {"1 2601/000001", {"2601/000001"}},
                    {"NIF PT501234560", {"2601/000004", "2601/000003", "2601/000002", "2601/000001"}},
                    {"Sousa", {"2601/000004"}},
                    {"501 234 560", {"2601/000004", "2601/000003", "2601/000002", "2601/000001"}},
                    {"Oliveira & Filhos, Lda.", {"2601/000003", "2601/000002"}},
                    {"vouga s.a.", {"2601/000001"}},
                    {"200,00", {"2601/000002"}},
                    {"200", {"2601/000002"}},
                    {"800,0", {"2601/000004"}},
                    {"em aberto", {"2601/000004", "2601/000002"}},
                    {"anulado", {"2601/000003"}}};
    for (const auto &search : searches) {
        SCOPED_TRACE(search.typed);
        page.DBGridDocs->setFocus();
        // Typing in the list begins another search.
        QTest::keyClicks(page.DBGridDocs, QString(search.typed).left(1));
        QTest::keyClicks(page.Procura, QString(search.typed).mid(1));
        ASSERT_EVENTUALLY(Numbers(page) == search.numbers);
    }
    page.Procura->setText(today.addDays(-40).toString("d/M/yyyy"));
    ASSERT_EVENTUALLY(Numbers(page) == QStringList("2601/000002"));
    // What is only due then is not meant.
    const QDate due = today.addMonths(3);
    ExecSQL("UPDATE DOC_CAB_CLI SET DATA_VENCIMENTO = :DIA WHERE NUMERO = 2601000001", {{"DIA", due}});
    for (const char *named : {"MM/yyyy", "dd/MM/yyyy"}) {
        page.Procura->setText(due.toString(named));
        ASSERT_EVENTUALLY(Numbers(page).isEmpty());
    }
    page.Procura->setFocus();
    QTest::keyClick(page.Procura, Qt::Key_Down);
    EXPECT_EQ(form.focusWidget(), page.DBGridDocs);
    page.Procura->setText("Čapek");
    ASSERT_EVENTUALLY(Numbers(page).isEmpty());
    page.Procura->setFocus();
    QTest::keyClick(page.Procura, Qt::Key_Escape);
    ASSERT_EVENTUALLY(Numbers(page).size() == 4);
    EXPECT_EQ(form.focusWidget(), page.DBGridDocs);
    page.Procura->setFocus();
    QTest::keyClicks(page.Procura, "200");
    QTest::keyClick(page.Procura, Qt::Key_Return);
    EXPECT_EQ(form.focusWidget(), page.DBGridDocs);
    EXPECT_EQ(Numbers(page), QStringList("2601/000002"));
    // Another one has been issued over what was found.
    page.Refresh(ReadValue("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_CLI WHERE NUMERO = 2601000004").toInt());
    EXPECT_EQ(Numbers(page).size(), 4);
    EXPECT_EQ(page.DBGridDocs->currentIndex().row(), 0);
    page.SituacaoCombo->setCurrentIndex(page.SituacaoCombo->findData(1));
    Q_EMIT page.SituacaoCombo->activated(0);
    EXPECT_EQ(Numbers(page), (QStringList{"2601/000004", "2601/000002"}));
    page.PeriodoCombo->setCurrentText("Este mês");
    Q_EMIT page.PeriodoCombo->activated(0);
    EXPECT_EQ(Numbers(page), QStringList{"2601/000004"});
    SavePicture(&form, "mainform-docs");
}

TEST_F(MainFormTest, ADocumentIsBegunBeforeTheNextKey)
{
    TMainForm form;
    form.ShowForUser();
    TDocPage &page = ShowInvoices(form);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    int begun = 0;
    page.SetCommands({.create = [&begun] { ++begun; }});
    QTest::keyClick(form.windowHandle(), Qt::Key_N, Qt::AltModifier);
    EXPECT_EQ(begun, 1);
}

TEST_F(MainFormTest, ConditionsFindWhatTheListShows)
{
    const QDate today = QDate::currentDate();
    AddInvoice(1, "Sousa", today, 1000, 1);
    AddInvoice(2, "Sousa", today, 20, 3);
    AddInvoice(3, "Sousa", today, 30, 1);
    ExecSQL("INSERT INTO SITUACOES (SIT_ID, SIT_ID_EMPRESA, SIT_DESCR) VALUES (900, 1, 'Por conferir')");
    ExecSQL("UPDATE DOC_CAB_CLI SET DCC_SIT_ID = 900 WHERE NUMERO = 2601000002");
    ExecSQL("UPDATE DOC_CAB_CLI SET DCC_IMPORTED = 'S' WHERE NUMERO = 2601000003");
    TMainForm form;
    form.ShowForUser();
    TDocPage &page = ShowInvoices(form);
    const struct
    {
        const char *column;
        const char *typed;
        const char *number;
        const char *conditions;
    } cases[] = {{"SIT_DESCR", "por conferir", "2601/000002", "Situação: por conferir"},
                 {"IMPORTED", "Sim", "2601/000003", "Importado: Sim"},
                 {"VALOR_TOTAL1", "1.000", "2601/000001", "Total: 1\u00a0000,00"},
                 {"NUMERO", "FT 2601/2", "2601/000002", "Número: 2601/000002"}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.column);
        answers.Expect("Faturas [Consulta]", [&c](QWidget *window) {
            auto *conditions = static_cast<TGrlConsulta *>(window);
            conditions->tbLimpar->click();
            conditions->chkInterv->setChecked(false);
            QWidget *editor = conditions->FromEditor(c.column);
            editor->setFocus();
            QTest::keyClicks(editor, c.typed);
            SavePicture(conditions, "mainform-conditions");
            conditions->tbAplicar->click();
        });
        page.btConsulta->click();
        EXPECT_EQ(Numbers(page), QStringList(c.number));
        EXPECT_TRUE(page.btTodos->text().startsWith(c.conditions)) << page.btTodos->text().toStdString();
    }
    page.btTodos->click();
    EXPECT_EQ(Numbers(page).size(), 3);
    EXPECT_TRUE(page.btTodos->isHidden());
}

TEST_F(MainFormTest, ASearchThatFindsYearsOfDocumentsListsThemToTheEnd)
{
    ExecSQL(
        "EXECUTE BLOCK AS DECLARE N INTEGER = 1; BEGIN WHILE (N <= 3000) DO BEGIN"
        " INSERT INTO DOC_CAB_CLI (ID_EMPRESA, CODIGO_TIPO, NUMERO, CLIENTE_NOME, DATA_EMISSAO, VALOR_TOTAL1, CODIGO_ESTADO, DCC_SRS_ID)"
        " VALUES (1, 1, 1001000000 + :N, IIF(MOD(:N, 10) = 1, 'Sousa', 'Silva'), CAST('2010-01-01' AS TIMESTAMP) + :N, 1, 1, 1);"
        " N = N + 1; END END");
    TMainForm form;
    form.ShowForUser();
    EXPECT_EQ(form.Selection().docType, 0);
    TDocPage &page = ShowInvoices(form);
    for (const auto &[name, count, oldest] : {std::tuple{"sousa", 300, 1}, {"silva", 2700, 2}}) {
        SCOPED_TRACE(name);
        page.Procura->setText(name);
        ASSERT_EVENTUALLY(page.lbTotais->text().startsWith(QLocale().toString(count) + " documentos"));
        QTest::keyClick(page.DBGridDocs, Qt::Key_End, Qt::ControlModifier);
        EXPECT_EQ(page.DBGridDocs->currentIndex().row(), count - 1);
        EXPECT_EQ(page.SelectedDoc().number, 1001000000 + oldest);
    }
    EXPECT_EQ(form.Selection().docType, 1);
    EXPECT_EQ(form.Selection().docCode, page.SelectedDoc().code);
}

TEST_F(MainFormTest, ANumberOrATaxNumberIsFoundBeforeTheMonthsAreSearched)
{
    const QDate today = QDate::currentDate();
    AddInvoice(7, "Sousa", today.addYears(-3), 100, 1);
    AddInvoice(8, "Sousa, sem ficha", today, 100, 1);
    ExecSQL(
        "INSERT INTO CLIENTES (CODIGO_CLIENTE, ID_EMPRESA, NUMERO, NOME, CONTRIBUINTE) VALUES (900, 1, 900, 'Sousa', '501234560')");
    ExecSQL("INSERT INTO DOC_SERIES (SRS_ID, SRS_ID_EMPRESA, SRS_CODIGO, SRS_DESCR) VALUES (900, 1, '42', 'Feiras')");
    const QString prefix = today.addYears(-3).toString("yy") + "42";
    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_CLIENTE = 900, NUMERO = :N WHERE CLIENTE_NOME = 'Sousa'",
            {{"N", (prefix + "000007").toDouble()}});
    const struct
    {
        QString text;
        int state;
        int atOnce;
        int inTheEnd;
    } cases[] = {{prefix + "/7", 0, 1, 1},
                 {"7", 0, 1, 1},
                 {"PT 501 234 560", 0, 1, 2},
                 {"7", DocState::Settled, 0, 0},
                 {"8,50", 0, 0, 0}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text.toStdString());
        TDocScan scan({.kind = &Kind(TDocGroup::Clients, 1), .company = 1, .state = c.state, .text = c.text});
        EXPECT_EQ(scan.Codes().value().size(), c.atOnce);
        while (scan.Step()) {
        }
        EXPECT_EQ(scan.Codes().value().size(), c.inTheEnd);
        EXPECT_EQ(scan.Count(), c.inTheEnd);
    }
    EXPECT_EQ(TDocScan({.kind = &Kind(TDocGroup::Suppliers, 1), .company = 1, .text = "7"}).Codes().value().size(), 0);
}

TEST_F(MainFormTest, ADocumentIsFoundByItsStateAndItsSituation)
{
    const QDate today = QDate::currentDate();
    AddInvoice(1, "Sousa", today, 100, 1);
    AddInvoice(2, "Silva", today, 100, 1);
    for (const auto &[party, situation] : {std::pair{"Sousa", "Em cobrança"}, {"Silva", "OK"}}) {
        const int id = InsertRow("SITUACOES", {{"SIT_ID_EMPRESA", 1}, {"SIT_DESCR", situation}}, "SIT_ID");
        UpdateRow("DOC_CAB_CLI", {{"CLIENTE_NOME", party}}, {{"DCC_SIT_ID", id}});
    }
    for (const auto &[text, found] :
         {std::pair{"Em cobrança", 1}, {"COBRANCA", 1}, {"ok", 1}, {"co", 0}, {"Em aberto", 2}}) {
        SCOPED_TRACE(text);
        TDocScan scan({.kind = &Kind(TDocGroup::Clients, 1), .company = 1, .text = text});
        while (scan.Step()) {
        }
        EXPECT_EQ(scan.Count(), found);
    }
}

TEST_F(MainFormTest, ListKeepsItsDocumentAndFollowsTheSettings)
{
    const QDate today = QDate::currentDate();
    AddInvoice(1, "Sousa", today.addYears(-2), 100, 1);
    AddInvoice(2, "Sousa", today, 100, 1);
    TMainForm form;
    form.ShowForUser();
    TDocPage &page = ShowInvoices(form);
    AddInvoice(3, "Sousa", today, 100, 1);
    form.RefreshDocs();
    EXPECT_EQ(page.SelectedDoc().number, 2601000002) << "not the one that stands in its place now";

    ASSERT_TRUE(SetAppProp("DOCS_3M", {.prop1 = "1"}, AppPropOwner::Everybody));
    form.Carrega_InfoBase();
    EXPECT_EQ(Numbers(page), (QStringList{"2601/000003", "2601/000002"}));
    page.PeriodoCombo->setCurrentIndex(0);
    form.Carrega_InfoBase();
    EXPECT_EQ(Numbers(page).size(), 3) << "the user's choice holds";
}

TEST_F(MainFormTest, WhatWasJustIssuedIsSelectedOrNothing)
{
    const QDate today = QDate::currentDate(), lastYear(today.year() - 1, 12, 1);
    for (int number = 1; number <= 150; ++number)
        AddInvoice(number, "Silva", lastYear, 100, DocState::Open);
    const auto issue = [](int number, const QDate &day) {
        AddInvoice(number, "Sousa", day, 100, DocState::Open);
        return ReadValue("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI").toInt();
    };
    TMainForm form;
    form.ShowForUser();
    TDocPage &page = ShowInvoices(form);
    const auto choose = [](QComboBox *list, const char *entry) {
        list->setCurrentText(entry);
        Q_EMIT list->activated(list->currentIndex());
    };
    choose(page.PeriodoCombo, "Ano passado");
    page.Refresh(issue(201, lastYear.addMonths(-9)));
    EXPECT_EQ(page.PeriodoCombo->currentText(), "Ano passado") << "it has that one, far below";
    EXPECT_EQ(page.SelectedDoc().code, 0);

    page.Refresh(issue(202, today));
    EXPECT_EQ(page.PeriodoCombo->currentText(), "Todas as datas");
    EXPECT_EQ(page.SelectedDoc().number, 2601000202);

    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = :LIQUIDADO WHERE NUMERO = 2601000202",
            {{"LIQUIDADO", int(DocState::Settled)}});
    choose(page.SituacaoCombo, "Liquidado");
    ASSERT_EQ(page.SelectedDoc().number, 2601000202);
    page.Refresh(issue(203, today));
    EXPECT_EQ(page.SelectedDoc().code, 0);
    EXPECT_FALSE(page.BTRecibo->isEnabled()) << "it would be another client's";
    page.Refresh();
    EXPECT_EQ(page.SelectedDoc().code, 0);
}

TEST_F(MainFormTest, WithheldRightsGreyWhatTheyName)
{
    ExecSQL("UPDATE USERS SET SUPERVISIONA = 'N' WHERE CODIGO_UTILIZADOR = 1");
    ExecSQL("INSERT INTO USERSMENU (UMNCODUTILIZ, UMNNOMEMENUITEM) VALUES (1, 'Bancos1')");
    ExecSQL("INSERT INTO USERSOUTROS (UOUTCODUTILIZ, UOUTLUOUTID) VALUES (1, 104)");
    TMainForm form;
    form.ShowForUser();
    EXPECT_FALSE(MenuItemEnabled("Bancos1"));
    EXPECT_TRUE(MenuItemEnabled("Zonas1"));
    EXPECT_FALSE(MenuItemEnabled("FechoPOS1")) << "for supervisors";
    EXPECT_TRUE(MenuItemEnabled("Terminarsesso1")) << "everybody may leave";
    EXPECT_FALSE(FindMenuItem(form.MainMenu(), "AnliseAnual1")->isVisible());
    answers.Expect("Utilizador sem acesso á opção de menu.");
    EXPECT_FALSE(form.ClickMenuItem("Bancos1"));

    const auto *kinds = form.findChild<QListWidget *>("opBarKinds");
    const auto enabled = [&](const QString &caption) {
        return bool(kinds->findItems(caption, Qt::MatchExactly).value(0)->flags() & Qt::ItemIsEnabled);
    };
    EXPECT_TRUE(enabled("Faturas"));
    EXPECT_FALSE(enabled("Notas de crédito"));
    EXPECT_TRUE(kinds->findItems("Talões de venda", Qt::MatchExactly).isEmpty())
        << "closed by law, and this company has none";
}

TEST_F(MainFormTest, ARightThatIsTakenAwayCountsAtTheNextDocument)
{
    ExecSQL("UPDATE USERS SET SUPERVISIONA = 'N' WHERE CODIGO_UTILIZADOR = 1");
    TMainForm form;
    form.ShowForUser();
    for (const TDocGroup group : {TDocGroup::Clients, TDocGroup::Suppliers}) {
        const TDocKind &invoices = Kind(group, 1);
        form.findChild<TDocBar *>()->Select(&invoices);
        ExecSQL("INSERT INTO USERSOUTROS (UOUTCODUTILIZ, UOUTLUOUTID) VALUES (1, :RIGHT)", {{"RIGHT", invoices.right}});
        answers.Expect("Sem acesso a estes documentos.");
        form.findChild<TDocPage *>()->BTNova->click();
        for (const TMenuEntry &entry : DocMenuTree()) {
            if (!entry.command)
                continue;
            SCOPED_TRACE(entry.name.toStdString());
            answers.Expect("Sem acesso a estes documentos.");
            form.findChild<QAction *>(entry.name)->trigger();
        }
        answers.Expect("Sem acesso a estes documentos.");
        EXPECT_TRUE(form.ClickMenuItem("Impressaoemserie1"));
    }
}

TEST_F(MainFormTest, LettersWalkThroughAMenu)
{
    TMainForm form;
    form.ShowForUser();
    auto *menu = form.menuBar()->findChild<QMenu *>("Artigos2");
    menu->popup({});
    for (const auto &[letter, entry] : {std::pair{Qt::Key_F, "Famílias de artigos"},
                                        {Qt::Key_F, "Fabricantes"},
                                        {Qt::Key_L, "Lotes"},
                                        {Qt::Key_L, "Localizações"},
                                        {Qt::Key_Y, "Localizações"}}) {
        QTest::keyClick(menu, letter);
        EXPECT_EQ(menu->activeAction()->text(), entry);
    }
    menu->close();
}

TEST_F(MainFormTest, WhoMayNotOpenTheOverviewDoesNotSeeItAfterTheLoginEither)
{
    AddInvoice(1, "Sousa", QDate::currentDate().addDays(-60), 100, 1);
    ExecSQL("INSERT INTO USERSMENU (UMNCODUTILIZ, UMNNOMEMENUITEM) VALUES (1, 'Pontodesituacao1')");
    ExecSQL("INSERT INTO USERSOUTROS (UOUTCODUTILIZ, UOUTLUOUTID) VALUES (1, 100)");
    TMainForm form;
    form.ShowForUser();
    EXPECT_EQ(form.Selection().docType, ClientType::DeliveryGuide) << "the first that this user may see";
    form.ShowStatusOverview();
    const auto *overview = form.findChild<TOverviewPage *>();
    const auto shows = [&](const QString &text) {
        return std::ranges::any_of(overview->findChildren<QLabel *>(),
                                   [&](const QLabel *label) { return label->isVisible() && label->text() == text; });
    };
    ASSERT_EVENTUALLY(shows("Sem acesso ao ponto de situação."));
    EXPECT_TRUE(overview->findChildren<QPushButton *>("CardLine").isEmpty());
    EXPECT_FALSE(form.findChild<QPushButton *>("opBarOverview")->isEnabled());
    SavePicture(&form, "mainform-nooverview");
}

TEST_F(MainFormTest, ALostServerLeavesNoDocumentsUnderAnotherHeading)
{
    AddInvoice(1, "Sousa", QDate::currentDate(), 100, 1);
    ExecSQL(
        "INSERT INTO DOC_CAB_CLI (ID_EMPRESA, CODIGO_TIPO, NUMERO, DATA_EMISSAO, CODIGO_ESTADO, DCC_SRS_ID)"
        " VALUES (1, 7, 2601000007, 'TODAY', 1, 1)");
    TDatabase::Main().Disconnect();
    TFirebirdServer server;
    ASSERT_TRUE(QFile::copy(database.Path(), server.FilePath("dados.fdb")));
    TDatabase::Main().Connect(server.Login());
    TMainForm form;
    form.ShowForUser();
    TDocPage &page = ShowInvoices(form);
    ASSERT_EQ(Numbers(page), QStringList("2601/000001"));

    server.Kill();
    EXPECT_THROW(form.findChild<TDocBar *>()->Select(&Kind(TDocGroup::Clients, 7)), EDatabaseError);
    EXPECT_EQ(page.lbTipoDoc->text(), "Guias de transporte");
    EXPECT_EQ(Numbers(page), QStringList());
    EXPECT_FALSE(page.BTConsultar->isEnabled());
    SavePicture(&form, "mainform-lost");
    server.Restart();
    page.Refresh();
    EXPECT_EQ(Numbers(page), QStringList("2601/000007"));

    server.Restart();
    ShowInvoices(form);
    EXPECT_EQ(Numbers(page), QStringList("2601/000001")) << "a server that is back is not worth a message";
    page.Close();
    TDatabase::Main().Disconnect();
}

TEST_F(MainFormTest, TheNextUserFindsRecoveryOff)
{
    TMainForm form;
    form.ShowForUser();
    form.ClickMenuItem("mnuRecuperacaoDocs");
    ASSERT_TRUE(RecoveryModeOn());
    SetCurrentUser(AddUser({.companyId = 1, .login = "caixa", .withheldMenuItems = {"mnuRecuperacaoDocs"}}, "x"));
    form.ShowForUser();
    EXPECT_FALSE(RecoveryModeOn());
}

TEST_F(MainFormTest, StaffOfOneCompanyDoNotReachAnother)
{
    ExecSQL(
        "INSERT INTO EMPRESA (ID_EMPRESA, NOME, MASK1, TXT_UNID_MOEDA1, TXT_DEC_MOEDA1, MASKPR, MASK2)"
        " VALUES (2, 'Outra', '0', 'E', 'C', '0', '0')");
    const std::pair<TUser, bool> cases[] = {{{.companyId = 1, .login = "caixa"}, false},
                                            {{.companyId = TUser::AllCompanies, .login = "contas"}, true},
                                            {{.companyId = 1, .login = "gerente", .supervisor = true}, true}};
    TMainForm form;
    for (const auto &[user, mayChange] : cases) {
        SetCurrentUser(AddUser(user, "x"));
        form.ShowForUser();
        EXPECT_EQ(MenuItemEnabled("Mudardeempresa1"), mayChange) << qPrintable(user.login);
    }
}

TEST_F(MainFormTest, UserCardListsWhatCanBeOpenedAndItsRightsHoldAtOnce)
{
    TMainForm form;
    form.ShowForUser();
    answers.Expect("Utilizadores", [this](QWidget *list) {
        answers.Expect("Utilizadores [Editar]", [](QWidget *window) {
            auto &card = static_cast<TGrlMUtiliz &>(*window);
            EXPECT_EQ(card.MenuAcess->findItems("Análise de Compras", Qt::MatchRecursive).size(), 1);
            EXPECT_EQ(card.MenuAcess->findItems("Análise Anual", Qt::MatchRecursive).size(), 0);
            card.lstOutros->findItems("Documentos: Orçamento", Qt::MatchExactly).at(0)->setCheckState(Qt::Unchecked);
            card.eSenha->setText("segredo1");
            card.eConfSenha->setText("segredo1");
            card.btGuardar->click();
        });
        static_cast<TGrlEdicao *>(list)->btEditar->click();
        list->close();
    });
    form.ClickMenuItem("Utilizadores1");
    const auto *kinds = form.findChild<QListWidget *>("opBarKinds");
    EXPECT_FALSE(kinds->findItems("Orçamentos", Qt::MatchExactly).at(0)->flags() & Qt::ItemIsEnabled);
}

TEST_F(MainFormTest, TheWarningOfMinimumStockIsSwitchedWithTheAlerts)
{
    for (const bool wanted : {false, true}) {
        TAlertsDlg dialog(nullptr);
        dialog.show();
        SavePicture(&dialog, "alerts");
        dialog.chkStockMinimo->click();
        dialog.btGuardar->click();
        EXPECT_EQ(GetAlertSettings().value(MinimumStockWarning) != "0", wanted);
    }
}

TEST_F(MainFormTest, OverviewCountsWhatIsDue)
{
    const QDate today = QDate::currentDate();
    AddInvoice(1, "Sousa", today.addDays(-60), 100, 1);
    AddInvoice(2, "Sousa", today.addDays(-30), 50, 4);
    AddInvoice(3, "Sousa", today.addDays(-60), 900, 3);
    TMainForm form;
    form.ShowForUser();
    const auto line = [&](const QString &start) {
        for (const QPushButton *button : form.findChild<TOverviewPage *>()->findChildren<QPushButton *>("CardLine"))
            if (button->accessibleName().startsWith(start))
                return button->accessibleName();
        return QString();
    };
    ASSERT_EVENTUALLY(line("Documentos pendentes hoje").simplified() == "Documentos pendentes hoje 150,00 € 2");
    EXPECT_EQ(line("Documentos vencidos até hoje").simplified(), "Documentos vencidos até hoje 150,00 € 2");
    EXPECT_EQ(line("Documentos vencidos hoje").simplified(), "Documentos vencidos hoje 50,00 € 1");
    SavePicture(&form, "mainform-overview");

    // More was credited than is owed.
    AddInvoice(4, "Sousa", today, 400, 1);
    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_TIPO = 4 WHERE VALOR_TOTAL1 = 400");
    form.findChild<TOverviewPage *>()->Reload();
    ASSERT_EVENTUALLY(line("Documentos pendentes hoje").simplified() == "Documentos pendentes hoje -250,00 € 3");
}

TEST_F(MainFormTest, OverviewCanBeReadWhereButtonsAreDark)
{
    const auto restored = qScopeGuard([] {
        SetColorSlot(csButton, GetColorSlot(csButton, true));
        ApplyColorScheme();
    });
    SetColorSlot(csButton, 0x0080C0);
    ApplyColorScheme();
    AddInvoice(1, "Sousa", QDate::currentDate().addDays(-60), 100, 1);
    TMainForm form;
    form.ShowForUser();
    ASSERT_EVENTUALLY(form.findChild<QPushButton *>("CardLine"));
    for (const QLabel *label : form.findChild<QPushButton *>("CardLine")->findChildren<QLabel *>())
        EXPECT_LT(qGray(label->palette().color(label->foregroundRole()).rgb()), 128) << label->text().toStdString();
}

// Rows of the table of settings that this connection has read.
static qint64 SettingsRead()
{
    return ReadValue(
               "SELECT R.MON$RECORD_IDX_READS + R.MON$RECORD_SEQ_READS FROM MON$ATTACHMENTS A"
               " JOIN MON$TABLE_STATS T ON T.MON$STAT_ID = A.MON$STAT_ID"
               " JOIN MON$RECORD_STATS R ON R.MON$STAT_ID = T.MON$RECORD_STAT_ID"
               " WHERE A.MON$ATTACHMENT_ID = CURRENT_CONNECTION AND T.MON$TABLE_NAME = 'APP_PROPS'")
        .toLongLong();
}

TEST_F(MainFormTest, OverviewReadsItsSettingsOnce)
{
    ASSERT_TRUE(SetAlertSettings({{"DIAS_7", "3"}}));
    TMainForm form;
    form.ShowForUser();
    auto *overview = form.findChild<TOverviewPage *>();
    const auto isCounted = [overview] {
        return std::ranges::none_of(overview->findChildren<QTimer *>(), &QTimer::isActive);
    };
    ASSERT_EVENTUALLY(isCounted());
    const qint64 before = SettingsRead();
    overview->Reload();
    ASSERT_EVENTUALLY(isCounted());
    EXPECT_GT(SettingsRead(), before);
    EXPECT_LT(SettingsRead(), before + 10);
}

TEST_F(MainFormTest, AdminLogIsReadAgainUnlessSomebodyUsesIt)
{
    for (int i = 0; i < 3; ++i)
        AdminLog(LogCategory::LogCleared, 0, "Entrada " + QString::number(i));
    answers.Expect("Log administrativo", [](QWidget *window) {
        auto &list = dynamic_cast<TGrlEdicao &>(*window);
        int reads = 0;
        QObject::connect(list.QueryEdicao, &TDataSet::ResetDone, &list, [&reads] { ++reads; });
        const auto timer = list.findChild<QTimer *>("Reler");
        const auto readsAfterAMinute = [&] {
            reads = 0;
            timer->setInterval(1);
            int ticks = 0;
            const auto counting = QObject::connect(timer, &QTimer::timeout, &list, [&ticks] { ++ticks; });
            EXPECT_TRUE(QTest::qWaitFor([&] { return ticks >= 2; }));
            QObject::disconnect(counting);
            timer->setInterval(60'000);
            return reads;
        };
        EXPECT_GT(readsAfterAMinute(), 0);
        auto *find = list.findChild<QLineEdit *>("eLocalizar");
        find->setText("Ent");
        EXPECT_EQ(readsAfterAMinute(), 0);
        find->clear();
        list.Oper_MarcarTodos->trigger();
        EXPECT_EQ(readsAfterAMinute(), 0);
        EXPECT_FALSE(list.MarkedRows().isEmpty());
        list.close();
    });
    ShowAdminLog();
}

TEST_F(MainFormTest, StateOfAnOrderChangesByHand)
{
    ExecSQL(
        "INSERT INTO DOC_CAB_CLI (ID_EMPRESA, CODIGO_TIPO, NUMERO, DATA_EMISSAO, CODIGO_ESTADO, DCC_SRS_ID)"
        " VALUES (1, 14, 2601000001, 'TODAY', 1, 1)");
    AddInvoice(1, "Sousa", QDate::currentDate(), 100, 1);
    TMainForm form;
    form.ShowForUser();
    ShowInvoices(form);
    answers.Expect("Estado do documento não pode ser alterado.");
    form.ChangeDocState();
    form.findChild<TDocBar *>()->Select(&Kind(TDocGroup::Clients, 14));
    answers.Expect("Fechar o documento 2601/000001?", "Sim");
    form.ChangeDocState();
    EXPECT_EQ(GetFldVal("DOC_CAB_CLI", "CODIGO_TIPO = 14", "CODIGO_ESTADO").toInt(), 5);
    EXPECT_EQ(GetCountVal("LOG_ADM", "*", "CODIGO_CATEGORIA = 1").toInt(), 1);
}

TEST_F(MainFormTest, AnOrderThatIsOpenedAgainBringsTheRest)
{
    const int order = InsertRow("DOC_CAB_CLI",
                                {{"ID_EMPRESA", 1},
                                 {"CODIGO_TIPO", 24},
                                 {"NUMERO", 2026000001},
                                 {"DATA_EMISSAO", QDate::currentDate()},
                                 {"CODIGO_ESTADO", 5},
                                 {"DCC_IMPORTED", "S"}},
                                "CODIGO_DOCUMENTO");
    const int purchase =
        InsertRow("DOC_CAB_FORN", {{"ID_EMPRESA", 1}, {"CODIGO_TIPO", 1}, {"DOC_REF", -order}}, "CODIGO_DOCUMENTO");
    const TParams nails{{"DESCRICAO", "Pregos"}, {"PRECO1", 1}};
    for (const auto &[table, doc, quantity] :
         {std::tuple{"DOC_DUMP_CLI", order, 9}, std::tuple{"DOC_DUMP_FORN", purchase, 4}}) {
        TParams line = nails;
        line.Add({{"CODIGO_DOCUMENTO", doc}, {"QUANTIDADE", quantity}});
        InsertRow(table, line);
    }
    TMainForm form;
    form.ShowForUser();
    form.findChild<TDocBar *>()->Select(&Kind(TDocGroup::Suppliers, 24));
    answers.Expect("Voltar a abrir o documento", "Sim");
    form.ChangeDocState();
    EXPECT_EQ(GetFldVal("DOC_CAB_CLI", "CODIGO_TIPO = 24", "DCC_IMPORTED").toString(), "P");
    EXPECT_EQ(GetFldVal("DOC_DUMP_CLI", "QUANTIDADE = 9", "QUANT_IMPORT").toInt(), 4);
}

TEST_F(MainFormTest, NewCompanySeesItsFirstSteps)
{
    TMainForm form;
    form.ShowForUser();
    EXPECT_TRUE(form.findChild<TOverviewPage *>()->findChild<QWidget *>("Steps")->isVisible());
    SavePicture(&form, "mainform-new");
    form.resize(800, 560);
    SavePicture(&form, "mainform-800");
}

TEST_F(MainFormTest, ShowsTheCardOfTheDocumentsClientOrSupplier)
{
    const int client = WriteClient(NewClient());
    const int supplier = WriteSupplier(NewSupplier());
    const struct
    {
        TDocGroup group;
        int docType;
        int party;
        const char *said;
    } cases[] = {{TDocGroup::Clients, 1, client, "Ficha de cliente"},
                 {TDocGroup::Suppliers, 24, supplier, "Ficha de fornecedor"}};
    LinkSubsystems();
    TMainForm form;
    form.ShowForUser();
    for (const auto &c : cases) {
        InsertRow("DOC_CAB_CLI", {{"ID_EMPRESA", 1},
                                  {"CODIGO_TIPO", c.docType},
                                  {"CODIGO_CLIENTE", c.party},
                                  {"DATA_EMISSAO", QDate::currentDate()}});
        form.findChild<TDocBar *>()->Select(&Kind(c.group, c.docType));
        answers.Expect(c.said, &QWidget::close);
        FindMenuItem(&form, "Fichacliente1")->trigger();
    }
    Links() = {};
}

TEST_F(MainFormTest, IsUsedByKeyboardAfterASecondMenuToo)
{
    TMainForm form;
    form.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    auto *overview = form.findChild<QPushButton *>("opBarOverview");
    overview->setFocus();
    const auto press = [&form](Qt::Key key, Qt::KeyboardModifiers with = Qt::NoModifier) {
        QWidget *menu = QApplication::activePopupWidget();
        QTest::keyClick(menu ? menu : &form, key, with);
    };
    press(Qt::Key_T, Qt::AltModifier);
    ASSERT_TRUE(QApplication::activePopupWidget());
    press(Qt::Key_Escape);
    press(Qt::Key_D, Qt::AltModifier);
    ASSERT_TRUE(QApplication::activePopupWidget());
    press(Qt::Key_Escape);
    QTest::keyClick(form.menuBar(), Qt::Key_Escape);
    EXPECT_EQ(QApplication::focusWidget(), overview);
    auto *suppliers = form.findChild<QPushButton *>("opBarSuppliers");
    suppliers->setFocus();
    QTest::keyClick(suppliers, Qt::Key_Return);
    EXPECT_TRUE(suppliers->isChecked());
}
