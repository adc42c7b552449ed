#include "frame/data/appprops.h"
#include "frame/data/sql.h"
#include "frame/dialogs/seleccaodlg.h"
#include "frame/links.h"
#include "frame/start/session.h"

#include "tests/support/answers.h"
#include "tests/support/picture.h"
#include "tests/support/testdatabase.h"
#include "tests/support/typing.h"

#include <QTest>

#include <gtest/gtest.h>

struct SelectionTest : testing::Test
{
    TTestDatabase database;
    Answers answers;

    SelectionTest()
    {
        SetCurrentCompanyId(1);
        SetCurrentUser(1);
    }

    static int AddClient(int number, const QString &name, const char *active = "S")
    {
        const auto row = TDatabase::Main().Row(
            "INSERT INTO CLIENTES (ID_EMPRESA, NUMERO, NOME, CONTRIBUINTE, CLI_ATIVO)"
            " VALUES (1, :NUMBER, :NAME, :NIF, :ACTIVE) RETURNING CODIGO_CLIENTE",
            {{"NUMBER", number}, {"NAME", name}, {"NIF", 500000000 + number}, {"ACTIVE", active}});
        return row->first().toInt();
    }

    static int AddArticle(int number, const QString &reference, const QString &description, int composed = 0)
    {
        const auto row = TDatabase::Main().Row(
            "INSERT INTO ARTIGOS (ID_EMPRESA, CODIGO_ARTIGO, REFERENCIA, REFERENCIA_COD_BARRAS, DESCRICAO,"
            " DESCRICAO_ABREVIADA, TIPO_COMPOSTO, CODIGO_ARMAZEM)"
            " VALUES (1, :NUMBER, :REFERENCE, :BARCODE, :DESCRIPTION, 'x', :COMPOSED, 1) RETURNING ID_ARTIGO",
            {{"NUMBER", number},
             {"REFERENCE", reference},
             {"BARCODE", QString::number(5600000000000 + number)},
             {"DESCRIPTION", description},
             {"COMPOSED", composed}});
        return row->first().toInt();
    }

    static void AddDocument(double number, const char *date, int type = 1, const char *imported = "N", int state = 1)
    {
        ExecSQL(
            "INSERT INTO DOC_CAB_CLI (ID_EMPRESA, CODIGO_TIPO, NUMERO, DATA_EMISSAO, CODIGO_CLIENTE, CLIENTE_NOME,"
            " VALOR_TOTAL1, DCC_IMPORTED, CODIGO_ESTADO, DCC_SRS_ID)"
            " VALUES (1, :TYPE, :NUMBER, :DATE, 7, 'Padaria Central', 1234.5, :IMPORTED, :STATE, 1)",
            {{"TYPE", type},
             {"NUMBER", number},
             {"DATE", QDateTime(QDate::fromString(date, "yyyy-MM-dd"), QTime(0, 0))},
             {"IMPORTED", imported},
             {"STATE", state}});
    }

    static QStringList Column(TSeleccaoDlg &dialog, const QString &field)
    {
        QStringList values;
        for (int row = 0; row < dialog.QuerySel->RecordCount(); ++row)
            values << dialog.QuerySel->ValueAt(row, dialog.QuerySel->FieldIndex(field)).toString();
        return values;
    }
};

// What a search finds, without the window.
static QStringList Found(const TSelectionQuery &selection, const char *field)
{
    QStringList values;
    for (const TRow &row : ReadRows(selection.SQL()))
        values << row.Text(field);
    return values;
}

TEST_F(SelectionTest, FindsClients)
{
    AddClient(1, "José da Silva");
    AddClient(2, "Padaria Central");
    AddClient(20, "D'Ávila & Filhos");
    AddClient(21, "José Fechado", "N");
    const struct
    {
        const char *name;
        TSelectionQuery search;
        QStringList numbers;
    } cases[] = {
        {"all active ones by number", {}, {"1", "2", "20"}},
        {"accents and capitals make no difference", {.field = 1, .text = "jose d"}, {"1"}},
        {"an asterisk stands for anything", {.field = 1, .text = "*central"}, {"2"}},
        {"an apostrophe is a character", {.field = 1, .text = "d'a"}, {"20"}},
        {"a character that no client can have", {.field = 1, .text = "J\u014Dse"}, {"1"}},
        {"blanks search for nothing", {.field = 1, .text = "  "}, {"1", "2", "20"}},
        {"a number is found whole", {.field = 0, .number = "2"}, {"2"}},
        {"zero searches for nothing", {.field = 0, .number = "0"}, {"1", "2", "20"}},
        {"a number that no client can have", {.field = 0, .number = "9999999999"}, {}},
        {"a text that no name can hold", {.field = 1, .text = QString(5000, 'x')}, {}},
        {"tax number", {.field = 2, .text = "50000002"}, {"20"}},
        {"the other way round", {.field = 0, .order = "1 DESC"}, {"20", "2", "1"}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TSelectionQuery search = c.search;
        search.mode = SelMode::Clients;
        search.companyId = 1;
        EXPECT_EQ(Found(search, "NUMERO"), c.numbers);
    }
}

TEST_F(SelectionTest, FindsArticlesAndTheirLots)
{
    AddArticle(1, "A1", "Parafuso");
    const int withLots = AddArticle(2, "A10", "Porca");
    AddArticle(3, "B1", "Menu do dia", 3);
    for (const char *lot : {"L1", "L2"})
        ExecSQL("INSERT INTO LOTES_DUMP (ID_ARTIGO, REFERENCIA_LOTE, LOTE_QTD) VALUES (:ARTICLE, :LOT, 4)",
                {{"ARTICLE", withLots}, {"LOT", lot}});
    const struct
    {
        const char *name;
        TSelectionQuery search;
        QStringList references;
    } cases[] = {
        {"one row for each lot", {.mode = SelMode::Articles}, {"A1", "A10", "A10", "B1"}},
        {"beginning of the reference", {.mode = SelMode::Articles, .text = "a1"}, {"A1", "A10", "A10"}},
        {"whole reference", {.mode = SelMode::Articles, .text = "a1", .match = TSelectionQuery::Whole}, {"A1"}},
        {"barcode", {.mode = SelMode::ArticlesByBarcode, .text = "5600000000003"}, {"5600000000003"}},
        {"lots", {.mode = SelMode::ArticlesByLot, .text = "l"}, {"L1", "L2"}},
        {"stock of a lot", {.mode = SelMode::Articles, .field = 2, .number = "4"}, {"A10", "A10"}},
        {"a stock that no lot can have", {.mode = SelMode::Articles, .field = 2, .number = "-9999999999"}, {}},
        {"a text that no reference can hold",
         {.mode = SelMode::Articles, .text = QString(5000, 'x'), .match = TSelectionQuery::Whole},
         {}},
        {"not what is composed at the sale", {.mode = SelMode::Articles, .simpleArticles = true}, {"A1", "A10", "A10"}},
        {"the caller's condition",
         {.mode = SelMode::Articles, .articleCondition = " AND (ARTIGOS.REFERENCIA = 'B1')"},
         {"B1"}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TSelectionQuery search = c.search;
        search.companyId = 1;
        EXPECT_EQ(Found(search, "REFERENCIA"), c.references);
    }
    EXPECT_EQ(Found({.mode = SelMode::Articles, .companyId = 1, .text = "a10"}, "LOTE_ALL"), QStringList({"L1", "L2"}));
}

TEST_F(SelectionTest, ProposesTheLotThatHasToGoFirst)
{
    const int wine = AddArticle(1, "VINHO", "Vinho");
    const QDate today = ServerNow().date();
    const struct
    {
        const char *name;
        const char *properties;
        int held;
        QDate bestBefore;
    } lots[] = {{"empty", "Lote Firme", 0, {}},
                {"sold out", "Tinto", 0, today.addDays(-40)},
                {"without a date", "Branco", 3, {}},
                {"later", "Tinto", 9, today.addDays(30)},
                {"sooner", "Tinto", 1, today},
                {"nameless", "Lote Firme", 5, {}},
                {"expired", "Tinto", 7, today.addDays(-1)}};
    for (const auto &lot : lots) {
        InsertRow("LOTES_DUMP", {{"ID_ARTIGO", wine},
                                 {"REFERENCIA_LOTE", lot.name},
                                 {"LOTE_ALL", lot.properties},
                                 {"LOTE_QTD", lot.held},
                                 {"LOTE_VAL8", lot.bestBefore}});
    }
    TSelectionQuery search{.mode = SelMode::Articles, .companyId = 1, .text = "vin"};
    const QStringList expected{"sooner Tinto",  "later Tinto",    "without a date Branco", "nameless Lote Firme",
                               "expired Tinto", "sold out Tinto", "empty Lote Firme"};
    EXPECT_EQ(Found(search, "LOTE_ALL"), expected);
    search.order = "2 DESC";
    EXPECT_EQ(Found(search, "LOTE_ALL"), expected);
    AddArticle(2, "AGUA", "Água");
    const TSelectionQuery all{.mode = SelMode::Articles, .companyId = 1};
    EXPECT_EQ(Found(all, "LOTE_ALL"), QStringList("") + expected) << "without a search";
}

TEST_F(SelectionTest, OffersTheOrdersThatASupplierStillHasToDeliver)
{
    constexpr int order = 24;
    AddDocument(2024000001, "2024-01-05", order);
    AddDocument(2024000002, "2024-02-05", order, "S");
    AddDocument(2024000003, "2024-03-05", order, "N", 6);
    AddDocument(2025000001, "2025-01-05", order);
    AddDocument(2025000002, "2025-01-05", 2);
    for (const int supplier : {0, 7, 8}) {
        const TSelectionQuery search{.mode = SelMode::SupplierOrders, .companyId = 1, .supplier = supplier};
        EXPECT_EQ(Found(search, "NUMERO"), supplier == 8 ? QStringList() : QStringList({"2025000001", "2024000001"}));
    }
}

TEST_F(SelectionTest, EveryModeOpensWithItsColumns)
{
    const struct
    {
        int mode;
        QStringList fields;
    } cases[] = {
        {SelMode::Suppliers, {"CODIGO_FORNECEDOR"}},
        {SelMode::ArticlesBySupplier, {"ID_ARTIGO", "ID_LOTES_DUMP"}},
        {SelMode::SupplierOrders, {"CODIGO_DOCUMENTO", "NUMERO", "VOSSAREF"}},
        {SelMode::SupplierDocs, {"CODIGO_DOCUMENTO", "NUMERO", "VOSSAREF"}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.mode);
        TSeleccaoDlg dialog({.mode = c.mode, .text = "x"});
        answers.Expect("Pesquisa:", "Cancelar");
        EXPECT_EQ(dialog.ShowModal(), mrCancel);
        for (const QString &field : c.fields)
            EXPECT_GE(dialog.QuerySel->FieldIndex(field), 0) << qPrintable(field);
    }
}

TEST_F(SelectionTest, TypeArrowsEnter)
{
    for (int i = 1; i <= 300; ++i)
        AddClient(i, i % 3 ? "Café Avenida " + QString::number(i) : "Óptica " + QString::number(i));
    TSeleccaoDlg dialog({.mode = SelMode::Clients});
    answers.Expect("Seleção de Cliente", [&](QWidget *) {
        ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
        SavePicture(&dialog, "selection-clients");
        EXPECT_TRUE(dialog.PesquisaNum->hasFocus());
        dialog.Pesquisa->setFocus();
        QTest::keyClick(dialog.Pesquisa, Qt::Key_Return);
        ASSERT_TRUE(dialog.isVisible()) << "it says what to search by, and chooses nothing";
        EXPECT_TRUE(dialog.PesquisaNum->hasFocus());
        QTest::keyClicks(dialog.PesquisaNum, "o");
        EXPECT_TRUE(dialog.FPesquisa->hasFocus()) << "a letter begins a name";
        QTest::keyClicks(dialog.FPesquisa, "ptica 2");
        ASSERT_TRUE(QTest::qWaitFor([&] { return dialog.QuerySel->Value("NOME") == "Óptica 21"; }));
        QTest::keyClick(dialog.FPesquisa, Qt::Key_Down);
        EXPECT_TRUE(dialog.FPesquisa->hasFocus());
        QTest::keyClick(dialog.FPesquisa, Qt::Key_Return);
    });
    ASSERT_EQ(dialog.ShowModal(), mrOk);
    EXPECT_EQ(dialog.QuerySel->Value("NOME"), "Óptica 24");
    EXPECT_EQ(GetAppProp("LAST_SEL_0").prop1, "1");
}

TEST_F(SelectionTest, EnterSearchesWhatWasJustTyped)
{
    AddClient(1, "Ana");
    AddClient(2, "Anabela");
    AddClient(3, "Bruno");
    const struct
    {
        const char *typed;
        bool chosenAtOnce;
        const char *name;
    } cases[] = {{"br", true, "Bruno"}, {"an", false, "Ana"}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.typed);
        TSeleccaoDlg dialog({.mode = SelMode::Clients, .field = 1, .text = "*"});
        answers.Expect("Seleção de Cliente", [&](QWidget *) {
            ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
            QTest::keyClicks(dialog.DBGridSel, "x");
            EXPECT_TRUE(dialog.FPesquisa->hasFocus()) << "typing in the list goes on in the search";
            dialog.FPesquisa->clear();
            QTest::keyClicks(dialog.FPesquisa, c.typed);
            QTest::keyClick(dialog.FPesquisa, Qt::Key_Return);
            EXPECT_EQ(dialog.isVisible(), !c.chosenAtOnce);
            if (dialog.isVisible())
                QTest::keyClick(dialog.DBGridSel, Qt::Key_Return);
        });
        ASSERT_EQ(dialog.ShowModal(), mrOk);
        EXPECT_EQ(dialog.QuerySel->Value("NOME"), c.name);
    }
}

TEST_F(SelectionTest, AnyFieldFindsAClientByWordNumberOrTaxNumber)
{
    AddClient(7, "Restaurante O Pescador, Lda");
    AddClient(12, "Pastelaria Central");
    AddClient(15, "Käserei Bern AG");
    ExecSQL("UPDATE CLIENTES SET CONTRIBUINTE = '501 964 843' WHERE NUMERO = 12");
    ExecSQL("UPDATE CLIENTES SET CONTRIBUINTE = 'CHE109322551' WHERE NUMERO = 15");
    enum { Number, Name, TaxNumber };
    const struct
    {
        int field;
        const char *typed;
        int listed;
        bool taken;
    } cases[] = {
        {Name, "pesc", 7, true},      {Name, "lda pescador", 7, true},    {Name, "PT 501964843", 12, true},
        {Name, "12", 12, true},       {TaxNumber, "central", 12, true},   {Number, "501 964 843", 12, true},
        {Number, "501", 12, false},   {Name, "talho", 0, false},          {Name, "CHE 109.322.551", 15, true},
        {TaxNumber, "500", 7, false}, {TaxNumber, "501964843", 12, true}, {TaxNumber, "15", 15, true},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.typed);
        ASSERT_TRUE(SetAppProp("LAST_SEL_0", {.prop1 = QString::number(c.field)}));
        TSeleccaoDlg dialog({.mode = SelMode::Clients});
        answers.Expect("Seleção de Cliente", [&](QWidget *) {
            QLineEdit *box = c.field == Number ? dialog.PesquisaNum : dialog.FPesquisa;
            QTest::keyClicks(box, c.typed);
            QTest::keyClick(box, Qt::Key_Return);
            EXPECT_EQ(dialog.FSel->isEnabled(), c.listed != 0);
            if (dialog.isVisible())
                dialog.FCancelar->click();
        });
        EXPECT_EQ(dialog.ShowModal() == mrOk, c.taken);
        EXPECT_EQ(Column(dialog, "NUMERO"), c.listed ? QStringList(QString::number(c.listed)) : QStringList());
    }
}

TEST_F(SelectionTest, AnArticleIsFoundByTheWordsOfItsDescription)
{
    AddArticle(1, "V10", "Verniz acrílico mate 8 L");
    AddArticle(2, "V20", "Mate em folhas");
    AddArticle(3, "C30", "Chá mate em saquetas");
    ExecSQL("UPDATE ARTIGOS SET STOCK_EXISTENTE = 12 WHERE REFERENCIA = 'C30'");
    enum { Reference, Description, BatchStock, Stock };
    const struct
    {
        const char *name;
        int field;
        const char *typed;
        QStringList references;
        bool taken;
    } cases[] = {
        {"words with others between them", Reference, "verniz mate", {"V10"}, true},
        {"in any order", Description, "mate acrilico", {"V10"}, true},
        {"what begins so comes alone", Description, "mate", {"V20"}, true},
        {"else what has the text", Description, "mate em s", {"C30"}, true},
        {"else what has its words", Description, "em mate", {"C30", "V20"}, false},
        {"a mistyped reference is no word", Reference, "8", {}, false},
        {"a number may be the reference of another", Description, "8", {"V10"}, false},
        {"a stock tells no article from another", Stock, "12", {"C30"}, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        ASSERT_TRUE(SetAppProp("LAST_SEL_1", {.prop1 = QString::number(c.field)}));
        TSeleccaoDlg dialog({.mode = SelMode::Articles});
        dialog.DBGridSel->SetMultiSelect(true);
        answers.Expect("Seleção de Artigo", [&](QWidget *) {
            QLineEdit *box = c.field == Stock ? dialog.PesquisaNum : dialog.FPesquisa;
            QTest::keyClicks(box, c.typed);
            QTest::keyClick(box, Qt::Key_Return);
            if (dialog.isVisible())
                dialog.FCancelar->click();
        });
        EXPECT_EQ(dialog.ShowModal() == mrOk, c.taken);
        EXPECT_EQ(Column(dialog, "REFERENCIA"), c.references);
    }
}

TEST_F(SelectionTest, WhatIsPastedWhereANumberIsAskedForIsSearched)
{
    AddClient(7, "Restaurante O Pescador, Lda");
    AddClient(12, "Pastelaria Central");
    ExecSQL("UPDATE CLIENTES SET CONTRIBUINTE = '501964843' WHERE NUMERO = 12");
    for (const char *pasted : {"Pastelaria Central", "501 964 843", "NIF PT 501 964 843"}) {
        SCOPED_TRACE(pasted);
        ASSERT_TRUE(SetAppProp("LAST_SEL_0", {.prop1 = "0"}));
        TSeleccaoDlg dialog({.mode = SelMode::Clients});
        answers.Expect("Pesquisa:", [&](QWidget *) {
            ASSERT_TRUE(dialog.PesquisaNum->isVisible());
            dialog.PesquisaNum->insert(pasted);
            ASSERT_TRUE(QTest::qWaitFor([&] { return Column(dialog, "NUMERO") == QStringList("12"); }));
            dialog.FCancelar->click();
        });
        EXPECT_EQ(dialog.ShowModal(), mrCancel);
    }
}

TEST_F(SelectionTest, ScannerChoosesNoDocument)
{
    AddDocument(2024000001, "2024-01-05", 24);
    TSeleccaoDlg dialog({.mode = SelMode::SupplierOrders});
    answers.Expect("Pesquisa:", [&](QWidget *) {
        ScanInto(&dialog, "5601234567892");
        ASSERT_TRUE(dialog.isVisible());
        QTest::keyClick(dialog.DBGridSel, Qt::Key_Return);
    });
    EXPECT_EQ(dialog.ShowModal(), mrOk);
}

TEST_F(SelectionTest, AScanTakesThePlaceOfWhatWasSoughtBefore)
{
    AddArticle(1, "A-10", "Parafuso");
    AddArticle(2, "A-11", "Porca");
    const int wanted = AddArticle(3, "B-12", "Anilha");
    for (const char *before : {"nada", "A-1"}) {
        TSeleccaoDlg dialog({.mode = SelMode::Articles, .text = before});
        answers.Expect("Seleção de Artigo", [&](QWidget *) {
            ScanInto(&dialog, "X-99");
            ASSERT_TRUE(dialog.isVisible());
            EXPECT_EQ(dialog.FPesquisa->text(), "X-99");
            ScanInto(&dialog, "B-12");
        });
        EXPECT_EQ(dialog.ShowModal(), mrOk);
        EXPECT_EQ(dialog.QuerySel->Value("ID_ARTIGO"), wanted);
    }
}

TEST_F(SelectionTest, StartsOnTheCurrentClient)
{
    AddClient(1, "A");
    const int second = AddClient(2, "B");
    for (const int start : {second, 9999}) {
        TSeleccaoDlg dialog({.mode = SelMode::Clients});
        dialog.StartAt(start);
        answers.Expect("Seleção de Cliente", "Selecionar");
        ASSERT_EQ(dialog.ShowModal(), mrOk);
        EXPECT_EQ(dialog.QuerySel->Value("NOME"), start == second ? "B" : "A");
    }
}

TEST_F(SelectionTest, TakesTheOnlyMatchByItself)
{
    const int a1 = AddArticle(1, "A1", "Parafuso");
    AddArticle(2, "A10", "Porca");
    TSeleccaoDlg found({.mode = SelMode::Articles, .text = "a1"});
    EXPECT_EQ(found.ShowModal(), mrOk);
    EXPECT_EQ(found.QuerySel->Value("ID_ARTIGO"), a1);

    TSeleccaoDlg several({.mode = SelMode::Articles, .text = "a1"});
    several.DBGridSel->SetMultiSelect(true);
    answers.Expect("Seleção de Artigo", [&](QWidget *) {
        SavePicture(&several, "selection-articles");
        several.MnMarcarTodos->trigger();
        QTest::keyClick(several.DBGridSel, Qt::Key_Return);
    });
    ASSERT_EQ(several.ShowModal(), mrOk);
    QStringList references;
    several.ForEachSelected([&] { references << several.QuerySel->Value("REFERENCIA").toString(); });
    EXPECT_EQ(references, (QStringList{"A1", "A10"}));
}

TEST_F(SelectionTest, BeginningOfAReferenceOffersArticlesButTakesNone)
{
    AddArticle(1, "A10", "Porca");
    TSeleccaoDlg dialog({.mode = SelMode::Articles, .text = "a1"});
    answers.Expect("Seleção de Artigo", "Cancelar");
    EXPECT_EQ(dialog.ShowModal(), mrCancel);
    EXPECT_EQ(dialog.QuerySel->Value("REFERENCIA"), "A10");
}

TEST_F(SelectionTest, LostConnectionIsNoMissingArticle)
{
    AddArticle(1, "A1", "Parafuso");
    TSeleccaoDlg dialog({.mode = SelMode::Articles});
    answers.Expect("Seleção de Artigo", [&](QWidget *) {
        QTest::keyClicks(dialog.FPesquisa, "a");
        TDatabase::Main().Disconnect();
        dialog.FSel->click();
        EXPECT_TRUE(dialog.isVisible());
        dialog.FCancelar->click();
    });
    answers.Expect("");
    EXPECT_EQ(dialog.ShowModal(), mrCancel);
    EXPECT_FALSE(answers.Heard().last().contains("Artigo não encontrado."));
}

TEST_F(SelectionTest, MissingArticleIsTold)
{
    TSeleccaoDlg dialog({.mode = SelMode::Articles, .text = "nada"});
    answers.Expect("Seleção de Artigo", "Selecionar");
    answers.Expect("Artigo não encontrado.");
    EXPECT_EQ(dialog.ShowModal(), mrCancel);
}

TEST_F(SelectionTest, DocumentsAreSortedByTheirHeadings)
{
    for (int i = 1; i <= 5; ++i)
        AddDocument(2024000000 + i, "2024-01-05", 24);
    TSeleccaoDlg dialog({.mode = SelMode::SupplierOrders});
    dialog.setWindowTitle("Importação de documentos [Encomendas]");
    answers.Expect("Importação de documentos [Encomendas]", [&](QWidget *) {
        Q_EMIT dialog.DBGridSel->TitleClicked(0);
        EXPECT_EQ(dialog.QuerySel->Value("NUMERO").toDouble(), 2024000005);
        Q_EMIT dialog.DBGridSel->TitleClicked(0);
        EXPECT_EQ(dialog.QuerySel->Value("NUMERO").toDouble(), 2024000001);
        SavePicture(&dialog, "selection-documents");
        dialog.FSel->click();
    });
    EXPECT_EQ(dialog.ShowModal(), mrOk);
}

TEST_F(SelectionTest, CardButtonOpensTheCardOfTheRow)
{
    const int code = AddClient(1, "A");
    int shown = 0;
    EXPECT_TRUE(TSeleccaoDlg({.mode = SelMode::Clients}).FFicha->isHidden());
    Links().showCard = [&](TCard, int key, QWidget *) { shown = key; };
    TSeleccaoDlg dialog({.mode = SelMode::Clients});
    answers.Expect("Seleção de Cliente", [&](QWidget *) {
        dialog.FFicha->click();
        dialog.FCancelar->click();
    });
    dialog.ShowModal();
    Links() = {};
    EXPECT_EQ(shown, code);
}
