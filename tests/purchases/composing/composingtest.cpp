/*
 * Checks composing, which takes components from stock to make a composite, and decomposing, which
 * reverses it. PostComposing moves the stock and writes one document for the components and one
 * for the composite, while ComposingLimit tells beforehand how much is possible, or why nothing
 * is. The basket takes 3 of bread and 1 of wine from a fixed batch, so the tests follow four
 * figures: basket, bread, wine and batch. The last test does the same through the window.
 */
#include "purchases/batches/distribution.h"
#include "purchases/composing/compordecompordlg.h"
#include "screens/list/grlconsulta.h"
#include "screens/list/grledicao.h"
#include "screens/list/listrows.h"
#include "tests/purchases/suppliers.h"

using testing::HasSubstr;

class Composing : public SuppliersTest
{
protected:
    // The members below already exist here, so the 4 go into the batch that the basket uses. The
    // costs make a basket 3 * 1.5 + 4 = 8.5.
    Composing()
    {
        Buy(SupplierType::Invoice, {{.article = wine, .quantity = 4, .batch = batch}});
        SetArticle(bread, {{"ULTIMO_PRECO_CUSTO1", 1.5}});
        SetArticle(wine, {{"ULTIMO_PRECO_CUSTO1", 4}});
    }
    static TClientDoc Last(TClientType type)
    {
        return Stored(
            ReadValue("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_CLI WHERE CODIGO_TIPO = :TIPO", {{"TIPO", type}})
                .toInt());
    }
    std::vector<double> Stocks() const { return {Stock(basket), Stock(bread), Stock(wine), Held(batch)}; }

    // Must stay above basket, whose initializer reads it.
    int batch = NewBatch(wine);
    int basket = AddComposite("CABAZ", {{bread, 3}, {wine, 1, batch}});
};

TEST_F(Composing, MovesStockAndWritesTwoDocuments)
{
    // Its prices are costs, whatever the company does with those of its sales.
    SetCompany({{"IVA_INC", true}});
    EXPECT_EQ(Outcome(PostComposing(basket, TComposing::Compose, 4)), "ok");
    // Four baskets take 12 of bread from 100 and 4 of wine from 104, which empties the batch.
    EXPECT_EQ(Stocks(), (std::vector<double>{4, 88, 100, 0}));
    EXPECT_EQ(Cost(basket), 8.5);
    const TClientDoc components = Last(ClientType::ComposedComponents);
    EXPECT_EQ(components.issue.number, 2026000001);
    EXPECT_EQ(components.state, DocState::Closed);
    ASSERT_EQ(components.lines.rows.size(), 2u);
    EXPECT_EQ(components.lines.rows[0].quantity, 12);
    EXPECT_EQ(components.lines.rows[0].subTotal.first, 18);
    EXPECT_EQ(components.lines.rows[0].vat.rate, 6);
    EXPECT_EQ(components.lines.rows[1].batch, batch);
    EXPECT_EQ(Last(ClientType::ComposedArticle).lines.rows.at(0).price.first, 0);

    SetBatchActive(batch, false);
    SetArticle(bread, {{"ULTIMO_PRECO_CUSTO1", 9}});
    // The batch gets its 1.5 back although it was deactivated. The basket keeps the cost of 8.5
    // from its composing, despite the dearer bread, and so the document shows 1.5 * 8.5 = 12.75.
    EXPECT_EQ(Outcome(PostComposing(basket, TComposing::Decompose, 1.5)), "ok");
    EXPECT_EQ(Stocks(), (std::vector<double>{2.5, 92.5, 101.5, 1.5}));
    EXPECT_EQ(QuantityInBatches(wine), 1.5);
    EXPECT_EQ(Cost(basket), 8.5);
    EXPECT_EQ(Last(ClientType::DecomposedArticle).lines.rows.at(0).subTotal.first, 12.75);
}

TEST_F(Composing, IsLimitedByTheScarcestComponent)
{
    // The batch of 4 sets the limit until bread allows less: 7.5 / 3 = 2.5. The result is cut to
    // three decimals, 0.666 and not 0.667, yet 0.1 + 0.2 must still give 0.1. In the last row the
    // stock is still -1, so the inactive component is reported first.
    const struct
    {
        TParams bread;
        const char *limit;
        const char *note = "";
    } cases[] = {
        {{{"STOCK_EXISTENTE", 100}}, "4", "De \"Vinho tinto\" a composição usa só o lote \"Lote Firme\", que tem 4."},
        {{{"STOCK_EXISTENTE", 7.5}}, "2.5"},
        {{{"STOCK_EXISTENTE", 2}}, "0.666"},
        {{{"STOCK_EXISTENTE", 0.1 + 0.2}}, "0.1"},
        {{{"STOCK_EXISTENTE", -1}}, "Não existe quantidade suficiente, da composição, para criar o composto."},
        {{{"ACTIVO", false}}, "Existem produtos inativos na composição do composto."}};
    for (const auto &c : cases) {
        SetArticle(bread, c.bread);
        const TComposingLimit limit = ComposingLimit(basket, TComposing::Compose);
        EXPECT_EQ(limit.refusal ? limit.refusal->text : QString::number(double(limit.maximum)), c.limit);
        EXPECT_EQ(limit.note.toStdString(), c.note);
    }
    EXPECT_THAT(Outcome(PostComposing(basket, TComposing::Decompose, 1)), HasSubstr("O stock existente não permite"));
    EXPECT_THAT(Outcome(PostComposing(AddComposite("VAZIO", {}), TComposing::Compose, 1)), HasSubstr("composto"));
}

TEST_F(Composing, LeavesAloneWhatLiesInBatches)
{
    const int box = AddComposite("CAIXA", {{wine, 2}});
    TBatchMove move{.article = wine, .to = batch};
    ASSERT_EQ(Outcome(MoveBetweenBatches(move, 95)), "ok");
    const TComposingLimit limit = ComposingLimit(box, TComposing::Compose);
    // The box names no batch, so it may use only the undistributed wine: 104 - 99 = 5, enough for
    // 2.5 boxes.
    EXPECT_EQ(limit.maximum, 2.5);
    EXPECT_THAT(limit.note.toStdString(), HasSubstr("\"Vinho tinto\" tem o stock em lotes"));
    EXPECT_THAT(Outcome(PostComposing(box, TComposing::Compose, 3)), HasSubstr("por distribuir: 5."));
    EXPECT_EQ(Outcome(PostComposing(box, TComposing::Compose, 2.5)), "ok");
    EXPECT_EQ(Stock(wine), Held(batch));
    EXPECT_THAT(Outcome(PostComposing(box, TComposing::Compose, 1)), HasSubstr("por distribuir: 0."));

    // The composite has a batch too.
    move = {.article = box, .to = NewBatch(box)};
    // Of the 2.5 boxes 2 now lie in a batch, which decomposing leaves alone as well.
    ASSERT_EQ(Outcome(MoveBetweenBatches(move, 2)), "ok");
    EXPECT_EQ(ComposingLimit(box, TComposing::Decompose).maximum, 0.5);
    EXPECT_THAT(Outcome(PostComposing(box, TComposing::Decompose, 1)),
                HasSubstr("\"Cabaz CAIXA\" tem o stock em lotes"));
    EXPECT_EQ(Outcome(PostComposing(box, TComposing::Decompose, 0.5)), "ok");
    EXPECT_EQ(Stock(box), 2);
    EXPECT_EQ(UndistributedQuantity(wine), 1);
}

TEST_F(Composing, BlamesBatchesOnlyWhereThereAreSome)
{
    ASSERT_EQ(Outcome(EmptyBatch(wine, batch)), "ok");
    EXPECT_THAT(Outcome(PostComposing(basket, TComposing::Compose, 1)),
                HasSubstr("De \"Vinho tinto\" a composição usa só o lote \"Lote Firme\", que tem 0."));
    // Bread has no batches, so the tiny remainder of 0.1 + 0.2 must not be taken for goods that
    // lie in some.
    SetArticle(bread, {{"STOCK_EXISTENTE", 0.1 + 0.2}});
    EXPECT_EQ(ComposingLimit(AddComposite("SANDE", {{bread, 0.1}}), TComposing::Compose).note, "");
}

TEST_F(Composing, WhatALostServerCommittedIsNotDoneAgain)
{
    ASSERT_EQ(Outcome(PostComposing(basket, TComposing::Compose, 1)), "ok");
    std::optional<TClientDoc> unconfirmed = Last(ClientType::ComposedComponents);
    // The document passed in is found stored, so nothing is posted again. It stays set for the
    // caller to see; when it is not found, the work is done and it is cleared.
    EXPECT_EQ(Outcome(PostComposing(basket, TComposing::Compose, 1, &unconfirmed)), "ok");
    EXPECT_TRUE(unconfirmed) << "the user has to be told";
    EXPECT_EQ(Stock(basket), 1);

    // A different workstation is enough for the stored document not to match.
    unconfirmed->issue.workstation = "outro posto";
    EXPECT_EQ(Outcome(PostComposing(basket, TComposing::Compose, 1, &unconfirmed)), "ok");
    EXPECT_FALSE(unconfirmed);
    EXPECT_EQ(Stock(basket), 2);
}

TEST_F(Composing, NeedsItsArticle)
{
    DeleteRow("ARTIGOS", {{"ID_ARTIGO", basket}});
    EXPECT_EQ(Outcome(PostComposing(basket, TComposing::Compose, 1)), "O artigo já não existe.");
}

TEST_F(Composing, ARefusalHalfWayLeavesNothing)
{
    EXPECT_EQ(Outcome(PostComposing(basket, TComposing::Compose, 1)), "ok");
    // No number beginning with 2026 is left after this one, so the posting fails. Stocks must be
    // as before, and the two documents are those of the first posting.
    ExecSQL("UPDATE DOC_CAB_CLI SET NUMERO = 2026999999 WHERE CODIGO_TIPO = 32");
    const std::vector<double> before = Stocks();
    EXPECT_THAT(Outcome(PostComposing(basket, TComposing::Compose, 1)), HasSubstr("esgotada"));
    EXPECT_EQ(Stocks(), before);
    EXPECT_EQ(Count("DOC_CAB_CLI"), 2);
}

TEST_F(Composing, InItsWindow)
{
    AddComposite("ANOS", {{hammer, 1}});
    TComporDecomporDlg window;
    window.show();
    Choose(window.cbPesquisa, "DESCRI");
    // Leaves out the other composite, whose name goes on with ANOS.
    Type(window.edPesquisa, "cabaz c");
    Click(window.btCompor);
    EXPECT_EQ(window.lbMaximo->text(), "4");
    EXPECT_FALSE(window.DBGrid1->isEnabled());
    SavePicture(&window, "composing");

    // The sale happens after the window showed 4, so the limit has to be worked out again on
    // starting. The quantity becomes 3, and one step down gives 2,9.
    Issue(ClientType::Invoice, bakery, {{.article = wine, .quantity = 1, .batch = batch}});
    answers.Expect("A quantidade máxima que pode ser usada é: 3");
    Click(window.btIniciar);
    QTest::keyClick(window.edQuantidade, Qt::Key_Down);
    QTest::keyClick(window.edQuantidade, Qt::Key_Return);
    EXPECT_EQ(Shown(window.DBGrid1, {0, 4}), "CABAZ 2,9");

    Click(window.btDecompor);
    // Escape ends the decomposing but must not close the window.
    QTest::keyClick(&window, Qt::Key_Escape);
    EXPECT_TRUE(window.isVisible() && window.btDecompor->isEnabled());

    ExpectWindow<TGrlConsulta>("", [](TGrlConsulta &conditions) { Click(conditions.tbAplicar); });
    ExpectWindow<TGrlEdicao>("Composição dos artigos", [](TGrlEdicao &list) {
        // Bread and wine of the basket; the hammer of ANOS would make it three.
        EXPECT_EQ(list.QueryEdicao->RecordCount(), 2);
        list.close();
    });
    Click(window.btComposicao);
}
