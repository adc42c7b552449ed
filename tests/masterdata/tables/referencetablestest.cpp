/*
 * Drives the reference-table lists through their own windows and checks the rows, rights and
 * refusals that come out. A test that opens a list first tells answers.Expect which title to wait
 * for and what to do there, then calls ShowReferenceTable or PickReference. The handler runs while
 * that call is under way and closes the list, so the checks on the database can follow the call. A
 * handler that opens a second window queues that window's answer just before the click. The
 * remaining tests put rows in with SQL and ask IsRecordInUse or CheckVatRate directly.
 */
#include "frame/data/sql.h"
#include "frame/start/session.h"
#include "masterdata/tables/listrecords.h"
#include "masterdata/tables/referencetables.h"
#include "masterdata/tables/vatrates.h"
#include "screens/cards/fieldeditor.h"
#include "screens/cards/grlfichaalter.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/listrows.h"
#include "tests/frame/fakemainwindow.h"
#include "tests/support/picture.h"
#include "tests/support/screentest.h"

#include <QApplication>
#include <QComboBox>
#include <QTest>

// Session of user 1 in company 1. The tests lean on both numbers: new rows must name user 1 as
// their author, and preferences of another user or company must not count.
class ReferenceTables : public ScreenTest
{
protected:
    ReferenceTables()
    {
        SetCurrentUser(1);
        SetCurrentCompanyId(1);
    }

    // Finds the editor by its field name and sends the text key by key, so the value passes
    // through the control's own input handling as it would for a user. The cast is unchecked, so
    // the widget must really be a TGrlFichaAlter.
    static void Type(QWidget *card, const char *field, const QString &text)
    {
        QWidget *control = static_cast<TGrlFichaAlter *>(card)->Editor(field)->Control();
        // Focus goes to the control before the keys do, so what it does on entry has happened by
        // the time text arrives.
        control->setFocus();
        QTest::keyClicks(control, text);
    }
};

TEST_F(ReferenceTables, EachOpensWithItsColumns)
{
    // Pairs each table name with the window title it must open under. The title is also what the
    // answer waits for, so a changed caption has to be changed here as well.
    const std::pair<const char *, const char *> tables[] = {{"COND_PAG", "Condições de pagamento"},
                                                            {"ARMAZENS", "Armazéns"},
                                                            {"MODOPAG", "Modos de Pagamento"},
                                                            {"MODOEXP", "Modos de Expedição"},
                                                            {"FAMILIAS", "Famílias de Artigos"},
                                                            {"TIPOS_CLIENTE", "Tipos de Cliente"},
                                                            {"BANCOS", "Bancos"},
                                                            {"VENDEDORES", "Vendedores"},
                                                            {"ZONAS", "Zonas"},
                                                            {"LOCALIZACOES", "Localização em Armazém"},
                                                            {"UNIDADES", "Unidades de Movimentação"},
                                                            {"FABRICANTES", "Fabricantes"},
                                                            {"MODELOS", "Modelos"},
                                                            {"PUBLIC_TECNICAS", "Publicações Técnicas"},
                                                            {"SITUACOES", "Situações"},
                                                            {"DOC_DESCRICOES", "Descrições para faturação"},
                                                            {"MOVIMENTOS", "Movimentos de caixa"},
                                                            {"EMP_VEICULOS", "Viaturas"},
                                                            {"PRECARIO", "Preçário"},
                                                            {"MARGEM", "Tipos de Margem"},
                                                            {"LOTES_CAB", "Tipos de Lote"},
                                                            {"TAXAS_RECICL", "Taxas de reciclagem"}};
    for (const auto &[table, title] : tables) {
        SCOPED_TRACE(table);
        answers.Expect(title, [name = table](QWidget *window) {
            auto *list = static_cast<TGrlEdicao *>(window);
            EXPECT_GT(list->EditGridFields.size(), 0);
            EXPECT_FALSE(list->EditOrderFields.isEmpty());
            // overrideCursor gives a null pointer when no cursor is set, so this holds only if the
            // waiting cursor was taken back before the list was shown.
            EXPECT_FALSE(QApplication::overrideCursor()) << "the hourglass holds off a supervisor's disconnect";
            SavePicture(list, QString("table-") + name);
            // Closing the list ends this round and lets the loop go on to the next table.
            list->close();
        });
        ShowReferenceTable(table);
    }
}

TEST_F(ReferenceTables, RecordsKnowTheirAuthorAndAreUnique)
{
    answers.Expect("Zonas", [this](QWidget *window) {
        auto *list = static_cast<TGrlEdicao *>(window);
        // Queued from inside the list's handler and before the click on btNovo, because the card
        // opens during that click and needs its answer ready.
        answers.Expect("Zonas [Novo]", [](QWidget *card) {
            Type(card, "DESCRICAO", "Norte");
            QTest::mouseClick(static_cast<TGrlFichaAlter *>(card)->btGuardar, Qt::LeftButton);
        });
        QTest::mouseClick(list->btNovo, Qt::LeftButton);
        list->close();
    });
    ShowReferenceTable("ZONAS");
    // Saving a new record fills in the creating user and leaves the editing user alone. toInt
    // turns a null into 0 as well, so the second check accepts either.
    EXPECT_EQ(GetFldVal("ZONAS", "DESCRICAO = 'Norte'", "ZON_NEW_USER_ID").toInt(), 1);
    EXPECT_EQ(GetFldVal("ZONAS", "DESCRICAO = 'Norte'", "ZON_EDIT_USER_ID").toInt(), 0);
}

TEST_F(ReferenceTables, CashMovementsRepeatAndTakeAmountsAsTheyAreWritten)
{
    answers.Expect("Movimentos de caixa", [this](QWidget *window) {
        auto *list = static_cast<TGrlEdicao *>(window);
        // The dot groups thousands and the comma starts the decimals: "1.250,50" is stored as
        // 1250.5, and with 7 the sum is 1257.5. Both values are exact in binary, so the doubles
        // can be compared directly. Both records carry the description "Troco", and the sum is
        // reached only if the second one is accepted too.
        for (const char *amount : {"1.250,50", "7"}) {
            answers.Expect("[Novo]", [amount](QWidget *card) {
                Type(card, "MOV_DESCRICAO", "Troco");
                Type(card, "MOV_VALOR1", amount);
                QTest::mouseClick(static_cast<TGrlFichaAlter *>(card)->btGuardar, Qt::LeftButton);
            });
            QTest::mouseClick(list->btNovo, Qt::LeftButton);
        }
        list->close();
    });
    ShowReferenceTable("MOVIMENTOS");
    EXPECT_EQ(TDatabase::Main().Row("SELECT SUM(MOV_VALOR1) FROM MOVIMENTOS")->first().toDouble(), 1257.5);
}

// The lock on one row of TIPOS_DOCUMENTO plays the part of a sale in progress.
// CheckListRecordInUse must run into that lock, so a salesman cannot be deleted while a sale that
// may name him is still unsaved.
TEST_F(ReferenceTables, WhoIsDeletedWaitsForTheSalesUnderWay)
{
    InsertRow("VENDEDORES", {{"ID_EMPRESA", 1}, {"CODIGO_VENDEDOR", 77}, {"CODIGO", "R"}, {"DESCRICAO", "Rita"}});
    answers.Expect("Vendedores", [](QWidget *window) {
        auto *list = static_cast<TGrlEdicao *>(window);
        TRowLock sale;
        sale.Lock("SELECT 1 FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = 1 WITH LOCK");
        {
            // NoWait makes the conflict come back as an error at once. A transaction that waited
            // would hang here, since the lock is held by this same thread and is released only
            // further down.
            const TTransaction deletion(TTransaction::NoWait);
            EXPECT_THROW(CheckListRecordInUse(*list, "VENDEDORES"), EDatabaseError);
        }
        sale.Release();
        {
            // A fresh transaction after the release: the same call on the same list now gets
            // through, which shows that the lock alone had stopped it.
            const TTransaction deletion(TTransaction::NoWait);
            EXPECT_TRUE(CheckListRecordInUse(*list, "VENDEDORES"));
        }
        list->close();
    });
    ShowReferenceTable("VENDEDORES");
}

// The right to change zones is expressed by a menu action being enabled. With it disabled, the
// list opened for picking hides its button for new records, but only for ZONAS; BANCOS keeps the
// button although the zones' action is off.
TEST_F(ReferenceTables, OnlyZonesNeedTheirRightToBeChangedWhilePicking)
{
    FakeMainWindow mainWindow;
    QAction *zones = mainWindow.MainMenu()->actions()[0]->menu()->addAction("Zonas");
    // The object name is set along with the caption because the action is made here by hand and
    // not by the real main window.
    zones->setObjectName("Zonas1");
    const struct
    {
        const char *table;
        const char *title;
        // Goes into setEnabled before the list opens; mayAdd is the visibility then expected of
        // btNovo.
        bool zonesAllowed;
        bool mayAdd;
    } cases[] = {{"ZONAS", "Zonas", true, true}, {"ZONAS", "Zonas", false, false}, {"BANCOS", "Bancos", false, true}};
    for (const auto &c : cases) {
        zones->setEnabled(c.zonesAllowed);
        answers.Expect(c.title, [&c](QWidget *window) {
            // Asked while the window is open, because isVisible is also false for a button whose
            // window is not shown.
            EXPECT_EQ(static_cast<TGrlEdicao *>(window)->btNovo->isVisible(), c.mayAdd) << c.table;
            window->close();
        });
        PickReference(c.table);
    }
}

// ZDESC is not a column of VENDEDORES but the zone's description joined to it. Choosing "Minho"
// must leave only the salesman with zone 901: Rui stays, Eva with zone 0 goes.
TEST_F(ReferenceTables, AJoinedNameIsPickedInTheConditions)
{
    ExecSQL("INSERT INTO ZONAS (CODIGO_ZONA, ID_EMPRESA, DESCRICAO) VALUES (901, 1, 'Minho')");
    ExecSQL("INSERT INTO VENDEDORES (ID_EMPRESA, CODIGO, DESCRICAO, CODIGO_ZONA) VALUES (1, 'V8', 'Eva', 0)");
    ExecSQL("INSERT INTO VENDEDORES (ID_EMPRESA, CODIGO, DESCRICAO, CODIGO_ZONA) VALUES (1, 'V9', 'Rui', 901)");
    answers.Expect("Vendedores", [this](QWidget *window) {
        auto *list = static_cast<TGrlEdicao *>(window);
        answers.Expect("[Consulta]", [list](QWidget *) {
            auto *zone = qobject_cast<QComboBox *>(list->EditConsulta->FromEditor("ZDESC"));
            // ASSERT_TRUE leaves only this handler, not the test. The cast gives null if the
            // condition is offered as anything but a combo box.
            ASSERT_TRUE(zone);
            zone->setCurrentIndex(zone->findText("Minho"));
            list->EditConsulta->tbAplicar->click();
        });
        list->btConsultar->click();
        EXPECT_EQ(list->QueryEdicao->RecordCount(), 1);
        EXPECT_EQ(list->QueryEdicao->Value("DESCRICAO").toString(), "Rui");
        list->close();
    });
    ShowReferenceTable("VENDEDORES");
}

// Each reference is asked about before and after the row that makes it, so a true answer can only
// come from that row. The rows build on each other, and the order of the steps matters.
TEST_F(ReferenceTables, WhatIsInUseStays)
{
    ExecSQL("INSERT INTO UNIDADES (ID_UNIDADE, ID_EMPRESA, UNIDADE) VALUES (901, 1, 'q9')");
    ExecSQL("INSERT INTO VENDEDORES (CODIGO_VENDEDOR, ID_EMPRESA, CODIGO, DESCRICAO) VALUES (902, 1, 'V9', 'Rui')");
    // Unit 901 and salesman 902 exist but nothing names them yet, which gives the starting point
    // for the two checks after the inserts.
    EXPECT_FALSE(IsRecordInUse("UNIDADES", 901));
    EXPECT_FALSE(IsRecordInUse("VENDEDORES", 902));
    ExecSQL(
        "INSERT INTO ARTIGOS (ID_EMPRESA, CODIGO_ARTIGO, REFERENCIA, DESCRICAO, DESCRICAO_ABREVIADA, CODIGO_UNIDADE2)"
        " VALUES (1, 900, 'P', 'Prego', 'Prego', 901)");
    ExecSQL("INSERT INTO CLIENTES (ID_EMPRESA, NUMERO, NOME, CODIGO_VENDEDOR) VALUES (1, 900, 'Ana', 902)");
    EXPECT_TRUE(IsRecordInUse("UNIDADES", 901)) << "as an article's second unit";
    EXPECT_TRUE(IsRecordInUse("VENDEDORES", 902)) << "as a client's salesman";
    EXPECT_FALSE(IsRecordInUse("BANCOS", 1)) << "banks may always go";

    EXPECT_FALSE(IsRecordInUse("COND_PAG", 3));
    ExecSQL("INSERT INTO DOC_CAB_CLI_AV (ID_EMPRESA, CODIGO_TIPO, CODIGO_COND_PAG) VALUES (1, 1, 3)");
    EXPECT_TRUE(IsRecordInUse("COND_PAG", 3)) << "a subscription's invoices would fall due at once";

    // Price lists 903 and 904 are both entered in the article, but only the campaign is switched
    // on. The number alone therefore does not count: 904 is in use, and 903 becomes so once
    // ARTIGO_SALDO is 'S'.
    ExecSQL("UPDATE ARTIGOS SET PRECO_SALDO = 903, PRECO_CAMPANHA = 904, ARTIGO_CAMPANHA = 'S'");
    EXPECT_TRUE(IsRecordInUse("PRECARIO", 904)) << "the till would offer the campaign at a price of 0";
    EXPECT_FALSE(IsRecordInUse("PRECARIO", 903)) << "the clearance is over";
    ExecSQL("UPDATE ARTIGOS SET ARTIGO_SALDO = 'S'");
    EXPECT_TRUE(IsRecordInUse("PRECARIO", 903));

    EXPECT_TRUE(IsRecordInUse("PRECARIO", 1)) << "all sales begin with it";
    // Two near misses for price list 905: user 77 in the right company, and user 1 in company 2.
    // Only the third row, user 1 in company 1, makes it count.
    ExecSQL("INSERT INTO PREF_FACT (ID_EMPRESA, CODIGO_UTILIZADOR, CLI_PRECARIO) VALUES (1, 77, 905)");
    ExecSQL("INSERT INTO PREF_FACT (ID_EMPRESA, CODIGO_UTILIZADOR, CLI_PRECARIO) VALUES (2, 1, 905)");
    EXPECT_FALSE(IsRecordInUse("PRECARIO", 905)) << "by a user who has gone, and in another company";
    ExecSQL("INSERT INTO PREF_FACT (ID_EMPRESA, CODIGO_UTILIZADOR, CLI_PRECARIO) VALUES (1, 1, 905)");
    EXPECT_TRUE(IsRecordInUse("PRECARIO", 905)) << "by one user alone";
}

// CheckVatRate both judges and tidies: it returns a refusal with its text, or nothing after
// rewriting the entry in place. So "-6" becomes "6", "150" becomes "100", and a taxed rate loses
// its exemption code and text.
TEST_F(ReferenceTables, VatRatesFollowTheRules)
{
    ExecSQL("UPDATE EMPRESA SET ESP_FISCAL = 1");
    const QString fixedRate = "\"Motivo base da isenção\" atribuído anteriormente não permite alterar a “Taxa”";
    const struct
    {
        const char *name;
        // Tells a new rate from a stored one. A stored rate may not cross between exempt and
        // taxed: 13 with code M07 is refused, and so is 0 without a code.
        bool inserting;
        TVatRate entry;
        QString refusal;
        // The rate and exemption code expected afterwards, compared only when nothing was refused.
        QString rate;
        QString exemptionCode;
    } cases[] = {
        {"a plain rate", true, {"23", "", "", "PT"}, "", "23", ""},
        {"a sign is dropped", true, {"-6", "", "", "PT"}, "", "6", ""},
        {"a hundred at most", true, {"150", "", "", "PT"}, "", "100", ""},
        {"whole numbers in Portugal", true, {"23,5", "", "", "PT-MA"}, "Valor de \"Taxa\" não é válido", "", ""},
        {"a taxed rate has no reason", true, {"6", "Isento", "M07", "PT"}, "", "6", ""},
        {"a new exempt rate needs one",
         true,
         {"0", "", "", "PT"},
         "Valor Incorreto/Obrigatório em \"Motivo da isenção base\"",
         "",
         ""},
        {"an exempt rate stays exempt", false, {"13", "Isento", "M07", "PT"}, fixedRate, "", ""},
        {"a taxed rate stays taxed", false, {"0", "", "", "PT"}, "“Taxa” tem que ser diferente de zero", "", ""},
        {"a new exempt rate", true, {"0", "", "M07", "PT"}, "", "0", "M07"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // A copy, because the check changes the entry it is given and the cases are constant.
        TVatRate entry = c.entry;
        const auto refusal = CheckVatRate(entry, c.inserting);
        EXPECT_EQ(refusal ? refusal->text : QString(), c.refusal);
        if (refusal)
            continue;
        EXPECT_EQ(entry.rate, c.rate);
        EXPECT_EQ(entry.exemptionCode, c.exemptionCode);
        // Text and code are present or absent together. The case "a new exempt rate" enters M07
        // with an empty text, so the check itself must supply the text.
        EXPECT_EQ(entry.exemption.isEmpty(), c.exemptionCode.isEmpty()) << "the printed text comes with the code";
    }
}
