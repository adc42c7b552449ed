/*
 * Drives the article, label, margin, recycling tax and batch lists the way a user would, and
 * compares what the grid and the database hold afterwards. A test first stores its rows, then
 * registers in answers what is to happen in the windows it expects, and then calls the Show
 * function that opens them. Handlers nest like the windows do: the one for a card is registered
 * inside the handler of its list, before the button that opens the card is clicked. What is
 * checked after the Show call is what remains once the list is closed.
 */
#include "masterdata/articles/batches.h"
#include "masterdata/articles/card/fichaartigodlg.h"
#include "masterdata/articles/composition.h"
#include "masterdata/articles/lists/articlelabels.h"
#include "masterdata/articles/lists/articleslist.h"
#include "masterdata/articles/lists/batchlists.h"
#include "masterdata/articles/lists/margins.h"
#include "masterdata/tables/listrecords.h"
#include "masterdata/tables/referencetables.h"
#include "printing/defaults/labellayouts.h"
#include "printing/settings/preferences.h"
#include "printing/templates.h"
#include "screens/cards/fieldeditor.h"
#include "screens/cards/grlfichaalter.h"
#include "screens/list/listrows.h"
#include "tests/masterdata/articles/articlefixture.h"
#include "tests/masterdata/cancelprogress.h"
#include "tests/support/eventually.h"
#include "tests/support/picture.h"

#include <QTest>

class ArticleLists : public ArticleTest
{
protected:
    // The cast is unchecked, so TWindow must be the real class of the window with this title. The
    // work is copied into the handler because it runs later, when the window opens. A window that
    // the work leaves open is closed here; one that closed itself, as a card may after saving, is
    // left alone.
    template <class TWindow>
    void ExpectWindow(const QString &title, const std::function<void(TWindow &)> &work)
    {
        answers.Expect(title, [work](QWidget *window) {
            work(static_cast<TWindow &>(*window));
            if (window->isVisible())
                window->close();
        });
    }
    // Ctrl+A selects what the field holds, so the typed text replaces it instead of being added to
    // it.
    static void Type(TGrlFichaAlter &card, const char *field, const QString &text)
    {
        QWidget *control = card.Editor(field)->Control();
        control->setFocus();
        QTest::keyClick(control, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClicks(control, text);
    }
};

TEST_F(ArticleLists, TheListOpensOnTheArticleThatWasFound)
{
    AddArticle("PARTE");
    // The wanted article is the middle one of three, so a list that simply stands on its first or
    // last row does not pass.
    const int found = AddArticle("PREGO");
    AddArticle("TINTA");
    ExpectWindow<TGrlEdicao>("Artigos", [found](TGrlEdicao &list) {
        ASSERT_EVENTUALLY(list.QueryEdicao->Value("ID_ARTIGO").toInt() == found);
    });
    ShowArticlesListAt(found);
}

TEST_F(ArticleLists, AnArticleIsDeletedOnceTheSalesUnderWayHaveEnded)
{
    AddArticle("PARTE");
    ExpectWindow<TGrlEdicao>("Artigos", [](TGrlEdicao &list) {
        // The sale holds a lock on the document type row until the handler ends. The deletion's
        // transaction does not wait for locks, so the check that precedes a deletion fails at once
        // with a database error instead of hanging.
        TRowLock sale;
        sale.Lock("SELECT 1 FROM TIPOS_DOCUMENTO WHERE ID_EMPRESA = -1 AND CODIGO_TIPO = 1 WITH LOCK");
        const TTransaction deletion(TTransaction::NoWait);
        EXPECT_THROW(CheckListRecordInUse(list, "ARTIGOS"), EDatabaseError);
    });
    ShowArticlesList();
}

TEST_F(ArticleLists, ArticlesAreMadeChangedAndDeletedWhileUnused)
{
    const int part = AddArticle("PARTE");
    const int kit = AddArticle("KIT", [](TArticle &article) { article.composite = TComposite::BeforeSale; });
    // SaveComposition returns a refusal when it does not save, so false means that the part is now
    // a component of the kit.
    ASSERT_FALSE(SaveComposition(kit, {{part, 1}}));
    AddArticle("VELHO", [](TArticle &article) { article.active = false; });
    ExpectWindow<TGrlEdicao>("Artigos", [&](TGrlEdicao &list) {
        TListRows &rows = *list.QueryEdicao;
        // Three articles are stored, but the inactive one is not listed when the window opens.
        EXPECT_EQ(rows.RecordCount(), 2);
        EXPECT_EQ(rows.Value("TXIVA"), "23% (NOR) ");
        ExpectWindow<TFichaArtigoDlg>("Ficha de artigo", [](TFichaArtigoDlg &card) {
            QTest::keyClicks(card.Referencia, "NOVO");
            QTest::keyClicks(card.Descricao_abreviada, "Novo");
            card.btGuardar->click();
        });
        list.btNovo->click();
        EXPECT_EQ(rows.Value("REFERENCIA"), "NOVO") << "although the card was closed after its first press";
        ExpectWindow<TFichaArtigoDlg>("Ficha de artigo", [](TFichaArtigoDlg &card) {
            QTest::keyClicks(card.Referencia_CodBarras, "560");
            card.btGuardar->click();
        });
        list.btEditar->click();
        EXPECT_EQ(rows.Value("REFERENCIA_COD_BARRAS"), "560");
        SavePicture(&list, "articles");

        // The first row is the part. The kit contains it, so the deletion is refused even after
        // the question is answered with yes.
        rows.First();
        answers.Expect("Eliminar", "Sim");
        answers.Expect("Em uso noutra tabela.");
        list.btEliminar->click();
        // The kit has to go first: with it goes the composition that uses the part, and then the
        // part can be deleted as well.
        for (const int id : {kit, part}) {
            ASSERT_TRUE(rows.GoToKey("ID_ARTIGO", id));
            answers.Expect("Eliminar", "Sim");
            list.btEliminar->click();
            EXPECT_FALSE(LoadArticle(id));
        }
    });
    ShowArticlesList();
}

TEST_F(ArticleLists, AnArticleIsFoundByItsWordsAndCopied)
{
    AddArticle("A");
    const int tea = AddArticle("B", [](TArticle &article) {
        article.description = "Saqueta de Chá";
        article.prices[0].price1 = 2;
    });
    // The stock is written straight to the row so that the copy can be seen to start at 0 and not
    // at 4.
    SetColumns(tea, {{"STOCK_EXISTENTE", 4}});
    int copy = 0;
    ExpectWindow<TGrlEdicao>("Artigos", [&](TGrlEdicao &list) {
        auto *find = list.findChild<QLineEdit *>("eLocalizar");
        // The search ignores case and accents: "cha" finds "Saqueta de Chá" by a word that is not
        // its first.
        QTest::keyClicks(find, "cha");
        ASSERT_EVENTUALLY(list.QueryEdicao->Value("ID_ARTIGO") == tea);
        // Nothing matches now, so no card may open.
        QTest::keyClicks(find, "ve");
        // The box now holds "chave", because the letters were added to "cha". No card is expected
        // at this point, so Return must do nothing.
        QTest::keyClick(find, Qt::Key_Return);

        ExpectWindow<TFichaArtigoDlg>("Ficha de artigo", [](TFichaArtigoDlg &card) {
            QTest::keyClicks(card.Referencia, "2");
            card.btGuardar->click();
            card.btGuardar->click();
        });
        list.findChild<QAction *>("Oper_Duplicar")->trigger();
        copy = list.QueryEdicao->Value("ID_ARTIGO").toInt();
    });
    ShowArticlesList();
    // Two articles exist already, so the copy takes number 3. It brings along the description and
    // the price of 2, but not the stock.
    EXPECT_EQ(LoadArticle(copy).value().number, 3);
    EXPECT_EQ(LoadArticle(copy)->description, "Saqueta de Chá");
    EXPECT_EQ(LoadArticle(copy)->stock, 0);
    EXPECT_EQ(Price(copy), 2);
}

TEST_F(ArticleLists, LabelsShowThePriceOfEachListWithTheRecyclingTaxes)
{
    SetCompany({{"IVA_INC", "S"}, {"TAXA_CAMBIO", 2}});
    const int missing = AddPriceList("Revenda");
    AddPriceList("Amigos");
    const int id = AddArticle("A", [](TArticle &article) {
        // The same tax stands in both fields, yet it is counted once: 1 plus 23% VAT adds 1.23 to
        // the price, not 2.46.
        article.ecoREEEId = article.ecoValorId = AddRecyclingTax("ER", 1, NormalVAT);
        article.prices[1].SetPrice1(12.3, 2);
    });
    SetColumns(id, {{"NUM_ETIQS", 2}});
    // The article loses its price row in one of the lists, and the label list must cope with the
    // gap.
    DeleteRow("PRECARIOS", {{"CODIGO_PRECO", id}, {"CODIGO_PRECARIO", missing}});

    // A title is matched by a part of it: the same window is expected as "Etiquetas de Artigos"
    // further down.
    ExpectWindow<TGrlEdicao>("Artigos", [](TGrlEdicao &list) {
        EXPECT_TRUE(list.btNovo->isHidden());
        // 12.30 plus the recycling tax of 1.23 gives 13.53, and the exchange rate of 2 makes 27.06
        // of it in the other currency.
        EXPECT_DOUBLE_EQ(list.QueryEdicao->Value("PVP3M1").toDouble(), 13.53);
        EXPECT_DOUBLE_EQ(list.QueryEdicao->Value("PVP3M2").toDouble(), 27.06);
        TLabelRun run(list, ArticleLabelSet());
        const auto ask = [&run](TTemplatePass pass, int fieldId) {
            QVariant value;
            QImage image;
            run.Answer({.kind = TTemplateKind::Labels, .pass = pass, .fieldId = fieldId}, value, image);
            return value.toString();
        };
        // The start pass answers with the number of labels, here the 2 that the row asks for in
        // NUM_ETIQS.
        EXPECT_EQ(ask(TTemplatePass::Start, 0), "2");
        // The last two values are the prices without VAT: 13.53 / 1.23 = 11.00 and 27.06 / 1.23 =
        // 22.00.
        const std::pair<int, const char *> values[] = {{23, "A"},        {15, "23,0%"},    {10004, "13,53"},
                                                       {10005, "27,06"}, {11005, "11,00"}, {11006, "22,00"}};
        for (const auto &[fieldId, text] : values)
            EXPECT_EQ(ask(TTemplatePass::Value, fieldId), text) << fieldId;
        // The fields of the set must have an answer even where the article has no price row.
        for (const TLabelField &field : ArticleLabelSet().fields)
            EXPECT_NO_THROW(ask(TTemplatePass::Value, field.id)) << field.id;
    });
    ShowArticleLabelsList();
}

TEST_F(ArticleLists, TheUsualLabelShowsWhatTheCustomerPays)
{
    const int summer = AddPriceList("Verão");
    WritePreferences(AllUsers, {.sales = {.priceList = summer}});
    // The preferred list has 10 and the others 8, so a label that reads the wrong list shows a
    // different price.
    const int id = AddArticle("A", [summer](TArticle &article) {
        for (TArticlePrice &price : article.prices)
            price.price1 = price.priceList == summer ? 10 : 8;
    });
    SetColumns(id, {{"NUM_ETIQS", 1}});
    // The usual layout must really contain this field, or the prices asked for below would say
    // nothing about the printed label.
    ASSERT_EQ(std::ranges::count(ArticleLabels().items, ShelfPriceField, &TTemplateItem::fieldId), 1);
    // Stored without VAT, 10 becomes 12.30 for the customer; stored with VAT, it stays 10.00.
    for (const auto &[included, price] : {std::pair(false, "12,30"), std::pair(true, "10,00")}) {
        SetCompany({{"IVA_INC", included}});
        QVariant value;
        ExpectWindow<TGrlEdicao>("Etiquetas de Artigos", [&value](TGrlEdicao &list) {
            TLabelRun run(list, ArticleLabelSet());
            QImage image;
            // The start pass comes first, as in a print run. Both passes write to the same
            // variable, so what remains is the answer of the value pass.
            for (const TTemplatePass pass : {TTemplatePass::Start, TTemplatePass::Value})
                run.Answer({.kind = TTemplateKind::Labels, .pass = pass, .fieldId = ShelfPriceField}, value, image);
        });
        ShowArticleLabelsList();
        EXPECT_EQ(value.toString(), price);
    }
}

TEST_F(ArticleLists, TellsBeforePrintingWhichLabelsWillNotScan)
{
    for (const QString code : {"5601234567892", "lixa", "PNEU-205-55-R16-91V-INVERNO", ""}) {
        // The reference is made from the first four characters of the code. For the empty code it
        // is just "R", the name under which that article is reported below.
        const int id = AddArticle("R" + code.left(4), [](TArticle &) {});
        SetColumns(id, {{"REFERENCIA_COD_BARRAS", code}, {"NUM_ETIQS", 1}});
    }
    QStringList obstacles;
    ExpectWindow<TGrlEdicao>("Etiquetas de Artigos", [&obstacles](TGrlEdicao &list) {
        obstacles = TLabelRun(list, ArticleLabelSet()).BarcodeObstacles(ArticleLabels());
    });
    ShowArticleLabelsList();
    // Sorting makes the order independent of the list. Capitals come before small letters, so
    // "lixa" is last; the first code scans and is not reported.
    obstacles.sort();
    ASSERT_EQ(obstacles.size(), 3);
    EXPECT_EQ(obstacles[0], "PNEU-205-55-R16-91V-INVERNO: não cabe na etiqueta deste formato");
    EXPECT_EQ(obstacles[1], "R: não tem a referência que o modelo põe em código de barras");
    EXPECT_TRUE(obstacles[2].startsWith("lixa: o código só aceita"));
}

TEST_F(ArticleLists, AMarginIsAnAmountOrAPercentage)
{
    // Without a margin type there is nothing to define, so a message appears in place of the list.
    answers.Expect("Não há tipos de margem ativos. Criam-se em");
    ShowMarginDefinitions();
    const int margin = AddMarginType({{1, {.amount = 2}}});
    answers.Expect("Confirma a atualização dos preços", "Sim");
    // A margin type exists now but no article uses it, so even a confirmed update ends with a
    // message.
    answers.Expect("Não existem artigos indicados para o cálculo das margens.");
    AskToUpdatePricesByMargins();

    answers.Expect("Tipos de Margem", "Selec.");
    ExpectWindow<TGrlEdicao>("Definição de Margens", [this](TGrlEdicao &list) {
        ExpectWindow<TGrlFichaAlter>("Definição de Margens", [this](TGrlFichaAlter &card) {
            // The amount of 2 is still filled in, so adding a percentage is refused until the
            // amount is set to 0, which counts as empty.
            Type(card, "PERCENTAGEN", "50");
            answers.Expect("Apenas um dos valores pode estar preenchido.");
            card.btGuardar->click();
            Type(card, "VALOR", "0");
            SavePicture(&card, "margin");
            card.btGuardar->click();
        });
        list.btEditar->click();
    });
    ShowMarginDefinitions();
    // A cost of 10 plus 50% gives 15. With the old amount of 2 it would be 12.
    EXPECT_EQ(Price(AddArticle("A",
                               [margin](TArticle &article) {
                                   article.cost1 = 10;
                                   article.marginId = margin;
                                   article.pricedByMargin = true;
                               })),
              15);
}

TEST_F(ArticleLists, RecyclingTaxesAndBatchCaptionsAreEntered)
{
    ExpectWindow<TGrlEdicao>("Taxas de reciclagem", [this](TGrlEdicao &list) {
        ExpectWindow<TGrlFichaAlter>("[Novo]", [](TGrlFichaAlter &card) {
            Type(card, "TXR_TTXR_ID", "EcoValor");
            Type(card, "TXR_CODIGO", "P1");
            Type(card, "TXR_DESCR", "Pneu");
            Type(card, "TXR_VALOR_UNIT", "1,05");
            card.btGuardar->click();
        });
        list.btNovo->click();
        // The typed name selects a kind whose short key is stored. The VAT rate was not typed and
        // is filled in with the normal one.
        EXPECT_EQ(list.QueryEdicao->Value("TXR_TTXR_ID"), "EV");
        EXPECT_EQ(list.QueryEdicao->Value("TXR_IVA_ID"), NormalVAT);
    });
    ShowReferenceTable("TAXAS_RECICL");

    const int type = AddBatchType("Vinhos");
    ExpectWindow<TGrlEdicao>("Descrições do Lote", [this](TGrlEdicao &list) {
        ExpectWindow<TGrlFichaAlter>("[Novo]", [](TGrlFichaAlter &card) {
            Type(card, "ID_LOTE", "Vinhos");
            Type(card, "LOTE_DESC1", "Ano");
            card.btGuardar->click();
        });
        list.btNovo->click();
        EXPECT_EQ(list.QueryEdicao->Value("DESC_LOTES"), "Vinhos");
        EXPECT_EQ(list.QueryEdicao->Value("LTD_NEW_USER_ID"), 1);
    });
    ShowBatchCaptions();
    // The typed caption takes the first place; the other two were not typed and show their usual
    // words.
    EXPECT_EQ(BatchCaptions(type), "Ano | Data lote | Data validade");
}

TEST_F(ArticleLists, ABatchIsEmptiedOnlyAfterAQuestion)
{
    const int id = AddArticle("A");
    AssignBatchType(id, AddBatchType("Vinhos"));
    answers.Expect("Estado dos lotes [Consulta]");
    ExpectWindow<TGrlEdicao>("Estado dos lotes", [&](TGrlEdicao &list) {
        SavePicture(&list, "batchstates");
        ExecSQL("UPDATE LOTES_DUMP SET LOTE_QTD = 5");
        // A refusal must leave the quantity of 5 untouched. The same button is then pressed again
        // and the question answered with yes.
        answers.Expect("o stock de 1 lote(s) fica por distribuir", "Não");
        list.btReDef1->click();
        EXPECT_EQ(QuantityInBatches(id), 5);
        answers.Expect("fica por distribuir", "Sim");
        answers.Expect("Operação concluída");
        list.btReDef1->click();
        EXPECT_FALSE(HasBatchesInUse(id));
        EXPECT_TRUE(list.QueryEdicao->IsEmpty());

        // The emptied batch is no longer in use and has left the list, so it has to be shown again
        // before it can be reactivated.
        list.btTodos->click();
        answers.Expect("Operação concluída");
        list.btReDef2->click();
        EXPECT_EQ(list.QueryEdicao->Value("ACTIVO"), "S");
    });
    ShowBatchStates();
}

TEST_F(ArticleLists, ACancelledRunSaysHowManyBatchesItChanged)
{
    const int id = AddArticle("A");
    const int type = AddBatchType("Vinhos");
    for (int batch = 0; batch < 3; ++batch)
        AddBatch(id, type);
    answers.Expect("Estado dos lotes [Consulta]");
    ExpectWindow<TGrlEdicao>("Estado dos lotes", [&](TGrlEdicao &list) {
        list.Oper_MarcarTodos->trigger();
        // The canceller must exist before the click, because the run starts and ends inside it. It
        // acts as soon as the progress window is visible.
        const TCancelProgress cancel;
        answers.Expect("Confirma cancelar operação?", "Sim");
        answers.Expect("Operação cancelada. Foram alterados");
        list.btReDef1->click();
    });
    ShowBatchStates();
    // The run was stopped before it reached the last of the three marked batches, so the article
    // still has one in use.
    EXPECT_TRUE(HasBatchesInUse(id));
}
