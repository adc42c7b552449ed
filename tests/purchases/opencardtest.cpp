/*
 * Keeps an article card open while a purchase changes the same article, then saves the card: the
 * typed supplier reference must be stored, and the purchase's cost and stock must survive.
 */
#include "masterdata/articles/card/fichaartigodlg.h"
#include "tests/purchases/purchases.h"

#include <QTest>

using OpenArticleCard = PurchasesTest;

TEST_F(OpenArticleCard, ItsSaveDoesNotUndoAPurchase)
{
    TFichaArtigoDlg card({TCardMode::Edit, hammer});
    card.show();
    const TArticle before = LoadArticle(hammer).value();
    Buy(SupplierType::Invoice, {{hammer, 10, 6.5}});
    const TArticle bought = LoadArticle(hammer).value();
    // With an unchanged cost the comparison after saving would prove nothing.
    ASSERT_NE(bought.cost1, before.cost1);

    QTest::keyClicks(card.Referencia_Fornecedor, "M-20");
    card.btGuardar->click();
    const TArticle saved = LoadArticle(hammer).value();
    EXPECT_EQ(saved.supplierReference, "M-20");
    EXPECT_EQ(saved.cost1, bought.cost1);
    EXPECT_EQ(saved.stock, before.stock + 10);
}
