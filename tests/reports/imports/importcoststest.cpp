/*
 * Places a supplier order, adds import expenses to it and checks the cost that each article ends
 * up with, first through the functions and then through the dialogs. Order must run before
 * expenses are added, since they are shared over the value of its lines. LandedCosts works the new
 * costs out and ApplyLandedCosts writes them to the articles.
 */
#include "frame/start/session.h"
#include "purchases/costprices.h"
#include "purchases/purchaseimport.h"
#include "reports/imports/controloimportcalcpcdlg.h"
#include "reports/imports/controloimportdlg.h"
#include "reports/imports/importcosts.h"
#include "tests/purchases/suppliers.h"
#include "tests/reports/shownpages.h"
#include "tests/support/typing.h"

namespace {

class ImportCostsTest : public SuppliersTest
{
protected:
    // 100.00 of hammers, which cost 8 so far, and 300.00 of wine, which has no cost yet.
    int Order()
    {
        // A rate of 2 makes amounts in the second currency double the first, as in the costs of 8
        // and 16.
        SetCompany({{"NMOEDAS", 2}, {"TAXA_CAMBIO", 2}});
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}},
                  {{"ULTIMO_PRECO_CUSTO1", 8}, {"ULTIMO_PRECO_CUSTO2", 16}, {"STOCK_EXISTENTE", 30}});
        TSale order = Draft(ClientType::SupplierOrder, supplier, {{hammer, 10, 10}, {wine, 100, 3}});
        // A line without an article: LandedCosts must pass over it and return two costs, not
        // three.
        order.doc.lines.rows.push_back({.description = "Entregar de manhã"});
        // Hammers at 10 exceed their last cost of 8, so Issue asks; the expectation has to be
        // there first.
        ask.Expect("é superior ao último preço de custo");
        return Issue(order);
    }
};

TEST_F(ImportCostsTest, ExpensesAreSharedByValueInBothCurrencies)
{
    const int order = Order();
    EXPECT_EQ(Outcome(AddImportExpense(order, "Frete", 100)), "ok");
    EXPECT_EQ(Outcome(AddImportExpense(order, "Reembolso", -20)), "ok");
    // The expenses of 100 - 20 are 20 percent of the order's 400, so a hammer lands at 12. Last
    // takes 12, Mean (8 + 12) / 2 = 10, and Weighted (30 x 8 + 10 x 12) / 40 = 9. Wine has no
    // earlier cost and gets 3.6 by all three.
    for (const auto &[method, cost] :
         {std::pair{TCostMethod::Last, 12.0}, {TCostMethod::Mean, 10}, {TCostMethod::Weighted, 9}}) {
        SetCompany({{"TIPO_PRECO_CUSTO", method}});
        const auto costs = LandedCosts(order).value();
        ASSERT_EQ(costs.size(), 2u);
        EXPECT_NEAR(costs[0].cost.first, cost, 1e-9);
        EXPECT_NEAR(costs[0].cost.second, 2 * cost, 1e-9);
        EXPECT_NEAR(costs[1].cost.first, 3.6, 1e-9);
    }

    // Refuses the 3.6 of the wine. The hammer's cost must then stay at 8, so the costs are written
    // together or not at all.
    ExecSQL("ALTER TABLE ARTIGOS ADD CONSTRAINT LIMITE CHECK (ULTIMO_PRECO_CUSTO1 NOT BETWEEN 3 AND 4)");
    EXPECT_THROW(std::ignore = ApplyLandedCosts(*LandedCosts(order)), EDatabaseError);
    EXPECT_EQ(Cost(hammer), 8);
}

TEST_F(ImportCostsTest, GoodsThatHaveComeWeighInOnce)
{
    const int order = Order();
    EXPECT_EQ(Outcome(AddImportExpense(order, "Frete", 80)), "ok");
    SetCompany({{"TIPO_PRECO_CUSTO", TCostMethod::Weighted}});
    const auto costs = [order] {
        const auto landed = LandedCosts(order).value();
        return std::pair(double(landed[0].cost.first), double(landed[1].cost.first));
    };
    const auto ordered = costs();
    EXPECT_DOUBLE_EQ(ordered.first, 9);

    // The optional question is queued first because it comes before the notice about import
    // expenses.
    const auto save = [this](TPurchase purchase, const char *question) {
        if (question)
            ask.Expect(question);
        ask.Expect("tem despesas de importação");
        EXPECT_EQ(Outcome(PostPurchase(purchase, ask)), "ok");
        return purchase.doc.code;
    };
    TPurchase delivery = Purchase(SupplierType::Invoice, {});
    ImportOrder(delivery, order);
    CalcTotais(delivery);
    const int invoice = save(delivery, "Este é o primeiro documento");
    // Of 30 + 10 hammers 5 remain, yet the costs must not move: the weighting uses the stock from
    // before the delivery.
    Issue(ClientType::Invoice, bakery, {{hammer, 35, 50}});
    EXPECT_EQ(costs(), ordered);
    EXPECT_EQ(Outcome(ApplyLandedCosts(*LandedCosts(order))), "ok");

    TPurchase edit = OpenPurchase(invoice).value();
    SetQuantity(edit, 1, 9);
    save(edit, nullptr);
    EXPECT_EQ(Outcome(CancelPurchase(invoice)), "ok");
    EXPECT_NE(costs(), ordered) << "the stock of today counts again";

    // Brought by a guide, and taken from the order with the invoice.
    SetArticle(hammer, {{"STOCK_EXISTENTE", 30}});
    Buy(SupplierType::DeliveryGuide, {{hammer, 10, 0}});
    TPurchase later = Purchase(SupplierType::Invoice, {});
    ImportOrder(later, order);
    CalcTotais(later);
    // Queued here and not passed to save, which has no way to give an answer along with the
    // question.
    ask.Expect("Já entrou no stock", TScriptedAsk::Enter);
    save(later, nullptr);
    EXPECT_DOUBLE_EQ(costs().first, ordered.first);
}

TEST_F(ImportCostsTest, TheMethodIsThatOfTheCurrentCompany)
{
    SetCompany({{"TIPO_PRECO_CUSTO", TCostMethod::Last}});
    ExecSQL(
        "INSERT INTO EMPRESA (ID_EMPRESA, NOME, MASK1, TXT_UNID_MOEDA1, TXT_DEC_MOEDA1, MASKPR, MASK2,"
        " TIPO_PRECO_CUSTO) VALUES (2, 'Outra', '0', 'E', 'C', '0', '0', 1)");
    SetCurrentCompanyId(2);
    EXPECT_EQ(CompanyCostMethod(), TCostMethod::Mean);
    // Going back shows that the method follows the company and is not kept from the last call.
    SetCurrentCompanyId(1);
    EXPECT_EQ(CompanyCostMethod(), TCostMethod::Last);
}

TEST_F(ImportCostsTest, FromTheExpenseToTheNewCost)
{
    SetCompany({{"TIPO_PRECO_CUSTO", TCostMethod::Last}});
    const int order = Order();
    TControloImportDlg dialog;
    dialog.show();
    EXPECT_FALSE(dialog.btRecalcular->isEnabled());
    // The second Enter leaves the amount unfilled and brings up the message, so its expectation
    // stands before the typing.
    answers.Expect("(s/ IVA)", [this](QWidget *window) {
        answers.Expect("Valor a Liquidar tem que ser positivo ou negativo");
        TypeInto(window, "Frete\n\n");
        SavePicture(window, "importexpense");
        TypeInto(window, "40\n");
    });
    dialog.btDespesa->click();
    answers.Expect("(s/ IVA)", [](QWidget *window) { TypeInto(window, "Engano\n7\n"); });
    dialog.btDespesa->click();
    // In the second currency: (40 + 7) x 2 = 94.
    EXPECT_EQ(dialog.FTotal2->Value(), 94);
    SavePicture(&dialog, "importcosts");
    dialog.btAnular->click();
    QStringList page;
    answers.Expect("Controlo de Importações", KeepsPage(page));
    dialog.btImprimir->click();
    // The voided expense must be gone from the printed page, which leaves one match.
    EXPECT_EQ(page.filter(QRegularExpression("^(Frete|Engano)")).size(), 1);

    // Changed after the order, so the window has to show both the 8 of that time and the 9 of now.
    // The 40 of freight on 400 adds 10 percent: 11 and 3.30.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ULTIMO_PRECO_CUSTO1", 9}});
    answers.Expect("Preços de Custo Calculados", [this](QWidget *window) {
        EXPECT_EQ(Shown(window->findChild<TDBGrid *>(), {0, 2, 4, 5, 6, 7}),
                  "MARTELO 10,00 11,00 8,00 9,00 11,00; VINHO 3,00 3,30 0,00 0,00 3,30");
        SavePicture(window, "landedcosts");
        answers.Expect("Confirma atualizar preços de custo", "Sim");
        answers.Expect("Preços de custo atualizados.");
        window->findChild<QPushButton *>("btAtualizar")->click();
    });
    dialog.btRecalcular->click();
    EXPECT_DOUBLE_EQ(Cost(hammer), 11);
    EXPECT_DOUBLE_EQ(Cost(wine), 3.3);

    // Expenses are shared by value, so an order worth 0 has nothing to share them over and gets a
    // message instead.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", order}}, {{"VALOR_ILIQUIDO1", 0}});
    answers.Expect("A encomenda não tem valor");
    dialog.btRecalcular->click();
}

}  // namespace
