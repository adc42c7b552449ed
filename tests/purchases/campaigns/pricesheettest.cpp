/*
 * Checks how prices are taken from an origin, which is a price list or the cost, changed by a
 * discount and written to a destination list, and how the articles are marked as in a campaign or
 * on clearance. The first test calls AddToSheet directly, the others work through TSaldosDlg,
 * which asks before it replaces prices in use. Price reads the result back from the list in
 * summer.
 */
#include "purchases/campaigns/saldosdlg.h"
#include "tests/purchases/suppliers.h"

using testing::HasSubstr;

class PriceSheets : public SuppliersTest
{
protected:
    double Price(int article) const { return LoadArticlePrice(article, summer).value().price1; }

    int summer = InsertRow("PRECARIO", {{"ID_EMPRESA", 1}, {"PRECO_DESCRICAO", "Verão"}}, "ID_PRECO");
};

TEST_F(PriceSheets, PricesComeFromTheOrigin)
{
    const TPriceSheet clearance{TSheetKind::Clearance, 1, summer};
    const int kit =
        AddArticle("ESTOJO", "Estojo", 0, Normal, {{"STOCK_EXISTENTE", 0}, {"TIPO_COMPOSTO", TComposite::AtSale}});
    EXPECT_EQ(Outcome(SaveComposition(kit, {{hammer, 2}})), "ok");
    EXPECT_THAT(Outcome(AddToSheet(clearance, {hammer}, 101)), HasSubstr("100%"));
    // With its row gone, the hammer shows that AddToSheet also adds a price the list does not have
    // yet.
    DeleteRow("PRECARIOS", {{"CODIGO_PRECO", hammer}, {"CODIGO_PRECARIO", summer}});
    EXPECT_EQ(Outcome(AddToSheet(clearance, {hammer}, 10)), "ok");
    EXPECT_EQ(Price(hammer), 9);
    EXPECT_EQ(Price(kit), 18) << "it costs what its components cost";
    EXPECT_EQ(ReadValue("SELECT PRECO_SALDO FROM ARTIGOS WHERE ID_ARTIGO = :ID", {{"ID", hammer}}), summer);

    // As from a window that was opened before.
    EXPECT_EQ(Outcome(AddToSheet({TSheetKind::Campaign, 1, summer}, {hammer, wine}, -20)), "ok");
    EXPECT_EQ(Price(hammer), 9);
    EXPECT_FALSE(LoadArticle(hammer)->inCampaign);
    EXPECT_EQ(Price(wine), 6);
    EXPECT_TRUE(LoadArticle(wine)->inCampaign);

    SetArticle(bread, {{"ULTIMO_PRECO_CUSTO1", 1.5}});
    // The cost of 1.5 is doubled to 3. Prices made from cost go into the list without marking the
    // article.
    EXPECT_EQ(Outcome(AddToSheet({TSheetKind::Clearance, TPriceSheet::CostPrice, summer}, {bread}, -100)), "ok");
    EXPECT_EQ(Price(bread), 3);
    EXPECT_FALSE(LoadArticle(bread)->onClearance);
}

TEST_F(PriceSheets, PricesThatClientsPayAreReplacedOnlyIfWanted)
{
    SetCompany({{"IVA_INC", true}});
    const QString normal = LoadPriceLists().first().name;
    const struct
    {
        const char *name;
        std::function<void()> use;
        QString origin;
        const char *asked;
    } cases[] = {
        {"nobody's", [] {}, normal, nullptr},
        {"a client's", [&] { UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"CODIGO_PRECARIO", summer}}); },
         normal, "\"Verão\" vão ser substituídos, e os atuais não"},
        {"from costs", [] {}, "Preço Custo", "substituídos por preços calculados do custo, que não tem IVA, e os"},
        {"all sales'",
         [&] {
             UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"CODIGO_PRECARIO", {}}});
             ExecSQL("UPDATE PREF_FACT SET CLI_PRECARIO = :LISTA", {{"LISTA", summer}});
         },
         normal, "\"Verão\" vão ser substituídos, e os atuais não"},
    };
    // The order matters: the client given the list in the second case still has it in the third.
    // Where a question is expected the price must stay 7; otherwise it becomes the 10 of the
    // origin.
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        c.use();
        // The first round puts the hammer in the campaign, and the window offers only articles
        // that are not in it.
        SetArticle(hammer, {{"ARTIGO_CAMPANHA", false}});
        ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 7 WHERE CODIGO_PRECARIO = :LISTA", {{"LISTA", summer}});
        TSaldosDlg window(TSheetKind::Campaign);
        window.show();
        Choose(window.PRECARIO, c.origin);
        Choose(window.PRECARIOS, "Verão");
        if (c.asked)
            answers.Expect(c.asked);
        Click(window.btAdicionar);
        EXPECT_EQ(Price(hammer), c.asked ? 7 : 10);
    }
}

TEST_F(PriceSheets, InTheirWindow)
{
    SetArticle(wine, {{"CODIGO_FORNECEDOR", supplier}});
    // Being on clearance keeps this article out of the grid of a campaign, until the origin is the
    // cost.
    SetArticle(repair, {{"ARTIGO_SALDO", true}, {"PRECO_SALDO", summer}});
    TSaldosDlg window(TSheetKind::Campaign);
    window.show();
    EXPECT_EQ(Shown(window.DBGrid1, {0}), "MARTELO; PAO; SELO; VINHO");
    answers.Expect("Tem de escolher o Preço de Origem e o Preço de Destino");
    Click(window.btAdicionar);

    Choose(window.PRECARIO, LoadPriceLists().first().name);
    Choose(window.PRECARIOS, LoadPriceLists().first().name);
    Type(window.DESCONTO, "25");
    answers.Expect("os atuais não se podem repor", "Não");
    Click(window.btAdicionar);
    Choose(window.PRECARIOS, "Ver");
    ClickRow(window.DBGrid1, 0);
    ClickRow(window.DBGrid1, 1, Qt::ControlModifier);
    Click(window.btAdicionar);
    EXPECT_EQ(Shown(window.DBGrid1, {0, 2}), "SELO 1,00; VINHO 5,00");
    EXPECT_EQ(Shown(window.DBGrid2, {0, 2}), "MARTELO 7,50; PAO 1,50");

    // Text that is no number is refused and offered again for correction, so the second input
    // starts from it.
    ExpectInput("Introduza o Preço a Corrigir.", "7,5", "sete");
    answers.Expect("tem de ser um número");
    ExpectInput("Introduza o Preço a Corrigir.", "sete", "7,49");
    QTest::keyClick(window.DBGrid2, Qt::Key_Return);
    SavePicture(&window, "campaign-sheet");
    // Taking the article off the campaign leaves its corrected price in the list.
    Click(window.btRetirar);
    EXPECT_EQ(Shown(window.DBGrid2, {0}), "PAO");
    EXPECT_EQ(Price(hammer), 7.49);

    Choose(window.PESQUISA, "Fornecedor");
    Choose(window.lstForn, "Armaz");
    EXPECT_EQ(Shown(window.DBGrid1, {0}), "VINHO");
    Choose(window.PRECARIO, "Preço Custo");
    Choose(window.PESQUISA, "Descri");
    Type(window.FILTRO, "reparac");
    EXPECT_EQ(Shown(window.DBGrid1, {0}), "REPARACAO") << "while it is typed";
    EXPECT_EQ(window.DBGrid2->model()->rowCount(), 5);
    EXPECT_FALSE(window.btRetirar->isEnabled());
}
