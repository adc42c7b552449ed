/*
 * Posts purchases to a test database and checks what they do to stock, cost price, document state
 * and the supplier's balance. A test builds a TPurchase, or fills one from guides, orders or a
 * consignment, posts it through Buy, Save or PostPurchase, and reads the result back with Bought,
 * Stock, Cost and Owed. Edits go through OpenPurchase and a second post, and cancellations through
 * CancelPurchase, so that each effect is seen to be replaced or taken back. Questions to the user
 * are scripted: Expect names a piece of the text and the answer, and has to come before the call
 * that asks. Expected amounts are worked out by hand, mostly with VAT of 23 % on hammers and 6 %
 * on bread.
 */
#include "frame/dialogs/selectionquery.h"
#include "frame/links.h"
#include "masterdata/articles/batches.h"
#include "purchases/account/supplieraccount.h"
#include "purchases/openlines.h"
#include "purchases/purchasedoubts.h"
#include "purchases/purchaseimport.h"
#include "purchases/purchaselabels.h"
#include "purchases/supplierdocstate.h"
#include "sales/import/orderproposal.h"
#include "tests/purchases/purchases.h"

#include <gmock/gmock.h>

using namespace SupplierType;
using testing::HasSubstr;

class PurchasePostingTest : public PurchasesTest
{
protected:
    // What is still to be paid of a stored document: its total less what was settled. The first of
    // each pair of amounts is used; the second is the same amount times the exchange rate. The
    // document is read afresh, so a test has to post before it asks.
    static double Owed(int code) { return double(Bought(code).totals.total.first - Bought(code).settled.first); }
    // Writes a payment as a bare header that points to the paid document through paidDoc, without
    // the checks of a real payment. The state is worked out from what is stored, so the header has
    // to be inserted before UpdateSupplierDocState runs; without that last call the paid document
    // would keep its old state.
    void Pay(int code, long double amount)
    {
        TSupplierDoc payment{
            .company = 1, .type = Payment, .number = ++m_payments, .supplier = supplier, .paidDoc = code};
        payment.totals.total.first = amount;
        InsertSupplierDocHeader(payment);
        UpdateSupplierDocState(code);
    }
    // Prepares a return note for part of a consignment and leaves it unsaved, so that a test can
    // change it or let another document get ahead. Row 0 is a heading, so the quantity goes to row
    // 1, the first goods of the guide. Goods of further rows stay out of the return until they get
    // a quantity too.
    TPurchase Return(int guide, long double quantity)
    {
        TPurchase note = Purchase(ReturnNote, {});
        ImportConsignment(note, guide);
        SetQuantity(note, 1, quantity);
        return note;
    }

private:
    // Gives each payment of a test its own number. GoogleTest builds a new fixture for each test,
    // so the count starts again at 0.
    int m_payments = 0;
};

// Each row gives a type, a price, the movement expected for 3 hammers and the state after posting.
// A document with nothing to pay is settled at once, as is a cash purchase, while a guide at price
// 0 stays open because it still waits for its invoice.
TEST_F(PurchasePostingTest, EachTypeMovesStockItsWayAndStartsInItsState)
{
    const struct
    {
        TSupplierType type;
        long double price;
        int moved;
        TDocState state;
    } cases[] = {{Invoice, 5, 3, DocState::Open},          {Invoice, 0, 3, DocState::Settled},
                 {CashPurchase, 5, 3, DocState::Settled},  {DebitNote, 5, 3, DocState::Open},
                 {CreditNote, 0, -3, DocState::Settled},   {DeliveryGuide, 0, 3, DocState::Open},
                 {ReturnNote, 9, -3, DocState::Open},      {InternalOut, 9, -3, DocState::Open},
                 {ConsignmentGuide, 5, 3, DocState::Open}, {InternalIn, 5, 3, DocState::Open}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.type);
        const double before = Stock(hammer);
        // The repair is a service. It goes along in all ten purchases so that the check after the
        // loop can show that its stock stayed at 100.
        const int code = Buy(c.type, {{hammer, 3, c.price}, {repair, 1, 0}});
        EXPECT_EQ(Stock(hammer), before + c.moved);
        EXPECT_EQ(Bought(code).state, c.state);
        EXPECT_EQ(Owed(code) == 0, c.type == CashPurchase || c.price == 0);
        // The hammer starts without a cost, so the first purchase at 5 makes it 5. This also
        // proves that cancelling takes the cost back: the second case, a gift at price 0, would
        // still find 5 if the cancellation of the first had left it there.
        EXPECT_EQ(Cost(hammer) == 5, c.price == 5) << "neither a gift nor a return has a say in the cost";
        EXPECT_EQ(Outcome(CancelPurchase(code)), "ok");
        EXPECT_EQ(Stock(hammer), before);
        // A second cancellation has to be refused, or the stock would be moved back twice. The
        // cancelled purchase can still be opened, but not for editing.
        EXPECT_THAT(Outcome(CancelPurchase(code)), HasSubstr("Já está anulado"));
        EXPECT_FALSE(OpenPurchase(code)->editable);
    }
    EXPECT_EQ(Stock(repair), 100);
}

// Follows one article through the weighted average, an edit, prices with VAT, the last price as
// cost, and a purchase that moves no stock. Each step starts from the stock and cost the one
// before has left, so the order of the blocks matters.
TEST_F(PurchasePostingTest, CostsAsWorkedOutByHand)
{
    // With a rate of 2 the cost in the second currency has to be twice the first: 7 gives 14.
    SetCompany({{"TAXA_CAMBIO", 2}});
    const int nails = AddArticle("PREGOS", "Pregos", 9, Normal, {{"STOCK_EXISTENTE", 10}, {"ULTIMO_PRECO_CUSTO1", 5}});
    // (10 x 5 + 10 x 7) / 20 = 6, then (20 x 6 + 20 x 10 x 0.8) / 40 = 7.
    const int invoice = Buy(Invoice, {{nails, 10, 7}, {nails, 20, 10, 20}});
    EXPECT_DOUBLE_EQ(Cost(nails), 7);
    EXPECT_DOUBLE_EQ(LoadArticle(nails)->cost2, 14);

    // An edit takes out what the purchase weighed before and weighs it in again. Were the 30 nails
    // simply added once more, the cost would move away from 7, although only bread has changed.
    TPurchase edit = OpenPurchase(invoice).value();
    AddItem(edit, {bread, 1, 1});
    Buy(edit);
    EXPECT_DOUBLE_EQ(Cost(nails), 7) << "saved again, the same goods weigh in once";

    // Sales leave 10; 12.30 with VAT is 10: (10 x 7 + 5 x 10) / 15 = 8.
    Issue(ClientType::Invoice, bakery, {{nails, 30}});
    SetCompany({{"IVA_INC_FORN", true}});
    const TDocLine line = Bought(Buy(Invoice, {{nails, 5, 12.3L}})).lines.rows.at(0);
    EXPECT_DOUBLE_EQ(Cost(nails), 8);
    EXPECT_DOUBLE_EQ(double(line.price.first), 10);
    EXPECT_DOUBLE_EQ(double(line.subTotal.first), 50);

    // With TIPO_PRECO_CUSTO at 0 the last price becomes the cost: 4.92 with VAT is 4. The average
    // would have given (15 x 8 + 4) / 16 = 7.75.
    SetCompany({{"TIPO_PRECO_CUSTO", 0}});
    Buy(Invoice, {{nails, 1, 4.92L}});
    EXPECT_DOUBLE_EQ(Cost(nails), 4);

    // With movesStock off, 50 nails at 99 change neither cost nor stock. The 16 are 10 + 30
    // bought, less 30 sold, and then 5 + 1.
    TPurchase paperOnly = Purchase(Invoice, {});
    paperOnly.doc.movesStock = false;
    AddItem(paperOnly, {nails, 50, 99});
    Buy(paperOnly);
    EXPECT_DOUBLE_EQ(Cost(nails), 4);
    EXPECT_EQ(Stock(nails), 16);
}

// Corrects and cancels purchases and expects the cost they would have left had the slip not
// happened. The first average is (6 x 4 + 14 x 5.40) / 20 = 4.98, where 5.40 is 6 less the 10 %
// discount.
TEST_F(PurchasePostingTest, ASlipLeavesNoTraceInTheCost)
{
    const int port = AddArticle("PORTO", "Porto", 10, Normal, {{"STOCK_EXISTENTE", 0}, {"ULTIMO_PRECO_CUSTO1", 0}});
    // Cancels and returns the new cost. A verdict with a value is a refusal, and gives -1, which
    // no expected cost equals, so a refused cancellation fails the comparison.
    const auto cancelled = [&](int code) { return CancelPurchase(code) ? -1 : Cost(port); };
    const double breadCost = Cost(bread);
    const int first = Buy(Invoice, {{port, 6, 4}});
    const int second = Buy(Invoice, {{port, 14, 6, 10}, {bread, 1, 77}});
    EXPECT_DOUBLE_EQ(Cost(port), 4.98);

    // What was sold meanwhile makes no difference: (6 x 4 + 4 x 5.40) / 10.
    Issue(ClientType::Invoice, bakery, {{port, 5}});
    TPurchase edit = OpenPurchase(second).value();
    SetQuantity(edit, 0, 4);
    // The bread at 77 leaves the purchase altogether, so its cost has to return to what it was
    // before, although the edited purchase no longer names it.
    DeletePurchaseLine(edit, 1);
    Buy(edit);
    EXPECT_DOUBLE_EQ(Cost(port), 4.56);
    EXPECT_DOUBLE_EQ(Cost(bread), breadCost);
    EXPECT_DOUBLE_EQ(cancelled(Buy(Invoice, {{port, 10, 60}})), 4.56);
    EXPECT_DOUBLE_EQ(cancelled(second), 4);

    const int third = Buy(Invoice, {{port, 1, 4}});
    EXPECT_DOUBLE_EQ(cancelled(first), 4) << "a later purchase stands for the same cost";
    // A cost that was changed by hand no longer matches what the purchases led to. Cancelling the
    // last of them then leaves the 3 alone and does not work the average out again.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", port}}, {{"ULTIMO_PRECO_CUSTO1", 3}});
    EXPECT_DOUBLE_EQ(cancelled(third), 3) << "the user has set it";
}

// Correcting an early purchase has to be carried through the averages of the later ones. With 16
// instead of 6 in the first, the cost is (16 x 4 + 4 x 6 + 4 x 8) / 24 = 5; without the second it
// is 96 / 20 = 4.8, and without the third it is the first's own 4.
TEST_F(PurchasePostingTest, ACorrectionIsCarriedThroughLaterPurchases)
{
    const int port = AddArticle("PORTO", "Porto", 10, Normal, {{"STOCK_EXISTENTE", 0}, {"ULTIMO_PRECO_CUSTO1", 0}});
    const auto cancelled = [&](int code) { return CancelPurchase(code) ? -1 : Cost(port); };
    const int first = Buy(Invoice, {{port, 6, 4}});
    const int second = Buy(Invoice, {{port, 4, 6}});
    const int third = Buy(Invoice, {{port, 4, 8}});
    TPurchase edit = OpenPurchase(first).value();
    SetQuantity(edit, 0, 16);
    Buy(edit);
    EXPECT_NEAR(Cost(port), (64 + 24 + 32) / 24.0, 1e-9);
    EXPECT_NEAR(cancelled(second), (64 + 32) / 20.0, 1e-9);
    EXPECT_NEAR(cancelled(third), 4, 1e-9);

    // A cost set by hand is a new starting point: 16 in stock at 3 and 16 bought at 5 make 128 /
    // 32 = 4. Cancelling the first purchase, which lies before that point, must not change it.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", port}}, {{"ULTIMO_PRECO_CUSTO1", 3}});
    Buy(Invoice, {{port, 16, 5}});
    EXPECT_NEAR(cancelled(first), 4, 1e-9) << "the user has set it in between";
}

// The article joins the oldest purchase only in an edit, after another purchase has already
// brought some. The cost runs from 6 to (60 + 60) / 15 = 8 and then to (120 + 10) / 20 = 6.50.
// Each case cancels some of the three purchases and names what the rest should average, as in (60
// + 10) / 10 = 7 without the ten at 6.
TEST_F(PurchasePostingTest, AnArticleThatCameLateIntoAPurchaseCountsFromThen)
{
    const struct
    {
        const char *name;
        // Positions in the list of bought purchases, in the order in which they are cancelled: 0
        // is the one with the late goods, 1 the ten at 6, 2 the five at 2.
        std::vector<int> cancelled;
        double cost;
    } cases[] = {
        {"6, then 8 with the late ones, then 6.50", {}, 6.5},
        {"without the late ones", {0}, 70 / 15.0},
        {"without those that were there before them", {1}, 7},
        {"without the last", {2}, 8},
        {"one after the other", {0, 2}, 6},
        {"in the other order", {2, 1}, 12},
    };
    for (int number = 0; const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // A new article for each case, because the purchases a case does not cancel would
        // otherwise weigh on the next one.
        const int port = AddArticle("PORTO" + QString::number(++number), "Porto", 10, Normal,
                                    {{"STOCK_EXISTENTE", 0}, {"ULTIMO_PRECO_CUSTO1", 0}});
        std::vector<int> bought{Buy(Invoice, {{hammer}}), Buy(Invoice, {{port, 10, 6}})};
        TPurchase edit = OpenPurchase(bought[0]).value();
        AddItem(edit, {port, 5, 12});
        Buy(edit);
        bought.push_back(Buy(Invoice, {{port, 5, 2}}));
        for (const int purchase : c.cancelled)
            EXPECT_EQ(Outcome(CancelPurchase(bought[size_t(purchase)])), "ok");
        EXPECT_NEAR(Cost(port), c.cost, 1e-9);
    }
}

// Goods that are deleted from a purchase and typed in again count from their return, not from the
// date of the purchase. The sale in between therefore drew on the second purchase alone, which
// leaves 2 of its 5 to weigh against the 10 that come back: (2 x 12 + 60) / 12 = 7.
TEST_F(PurchasePostingTest, AnArticleThatLeavesAPurchaseAndComesBackCountsFromThen)
{
    const int port = AddArticle("PORTO", "Porto", 10, Normal, {{"STOCK_EXISTENTE", 0}, {"ULTIMO_PRECO_CUSTO1", 0}});
    // The hammer keeps the first purchase from being empty once the other line is deleted; a
    // purchase with neither lines nor a total is refused.
    const int first = Buy(Invoice, {{port, 10, 6}, {hammer}});
    const int second = Buy(Invoice, {{port, 5, 12}});
    TPurchase edit = OpenPurchase(first).value();
    DeletePurchaseLine(edit, 0);
    Buy(edit);
    EXPECT_NEAR(Cost(port), 12, 1e-9);
    Issue(ClientType::Invoice, bakery, {{port, 3, 15}});
    edit = OpenPurchase(first).value();
    AddItem(edit, {port, 10, 6});
    Buy(edit);
    EXPECT_NEAR(Cost(port), (2 * 12 + 60) / 12.0, 1e-9);
    EXPECT_EQ(Outcome(CancelPurchase(second)), "ok");
    EXPECT_NEAR(Cost(port), 6, 1e-9) << "what was sold came from it, so nothing of it is left to weigh";
}

// The cost is already net of discount: 5 less 10 % is stored as 4.50. A line proposed at cost must
// therefore come without the supplier's usual 10 %, which would otherwise be taken off twice.
// Prices that are typed or read from a label are list prices and keep the discount.
TEST_F(PurchasePostingTest, ACostHasHadItsDiscountAlready)
{
    UpdateRow("FORNECEDORES", {{"CODIGO_FORNECEDOR", supplier}}, {{"DESCONTO", 10}});
    const int port = AddArticle("PORTO", "Porto", 10, Normal, {{"STOCK_EXISTENTE", 0}, {"ULTIMO_PRECO_CUSTO1", 0}});
    Buy(Invoice, {{port, 10, 5, 10}});
    // Returns the price and the first discount that a new line for the article would be given. The
    // optional amount is the price from a label, and it wins over the cost.
    const auto proposed = [&](int article, bool atCostPrice, std::optional<long double> labelled = {}) {
        TPurchase purchase = Purchase(Invoice, {});
        purchase.atCostPrice = atCostPrice;
        const TDocLine line = Carrega_Artigo(purchase, {article}, labelled).value();
        return std::pair(double(line.price.first), double(line.discounts[0]));
    };
    EXPECT_EQ(proposed(port, true), std::pair(4.5, 0.0));
    EXPECT_EQ(proposed(port, false), std::pair(0.0, 10.0)) << "a price that is typed is the list's";
    EXPECT_EQ(proposed(hammer, true), std::pair(0.0, 10.0)) << "it has no cost yet";
    EXPECT_EQ(proposed(port, true, 7), std::pair(7.0, 10.0)) << "so is that of a label";
    // The proposed cost is rounded to cents, as it will be seen: 2.7182818 becomes 2.72. At two
    // decimals 0.0031 would turn into 0, so it is kept as it is.
    for (const double cost : {2.7182818, 0.0031}) {
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", port}}, {{"ULTIMO_PRECO_CUSTO1", cost}});
        EXPECT_EQ(proposed(port, true).first, cost > 1 ? 2.72 : cost) << "what is read is what counts";
    }
}

// A supplier's reference that is already stored raises a question, whatever its case or trailing
// blanks. Saving the same purchase again must not find itself, and a cancelled one no longer
// counts. Internal documents may repeat a reference freely.
TEST_F(PurchasePostingTest, TheSamePaperTwiceIsAskedAbout)
{
    TPurchase purchase = Purchase(Invoice, {{hammer}});
    purchase.doc.reference = "FT100";
    const int first = Buy(purchase);
    Buy(OpenPurchase(first).value());
    purchase.doc.reference = "ft100 ";
    ask.Expect("\"ft100\": nº 2026/000001", TScriptedAsk::No);
    EXPECT_TRUE(PostPurchase(purchase, ask));
    EXPECT_EQ(Outcome(CancelPurchase(first)), "ok");
    Buy(purchase);

    TPurchase broken = Purchase(InternalOut, {{hammer}});
    broken.doc.reference = "Quebras";
    TPurchase again = broken;
    Buy(broken);
    EXPECT_EQ(Outcome(PostPurchase(again, ask)), "ok") << "the house writes it all year";
}

// Looks for the same paper by its reference, even across the turn of the year, and, where none was
// typed, by day and total. The first four purchases are what the cases are compared with, and the
// last of those is cancelled so that it should not be found.
TEST_F(PurchasePostingTest, APaperIsKnownAgainAfterNewYearAndWithoutItsReference)
{
    struct : TScriptedAsk
    {
        // Accepts whatever number is proposed. The purchases fall in different years and types,
        // each of which asks for its first number, and those questions are not the subject here.
        std::optional<QString> Input(const QString &, const QString &value, int) override { return value; }
    } reader;
    const auto typed = [this](TSupplierType type, const QString &reference, const QDate &day, long double price) {
        TPurchase purchase = Purchase(type, {{repair, 3, price}});
        purchase.doc.reference = reference;
        SetIssueDate(purchase, day);
        return purchase;
    };
    Buy(typed(Invoice, "FT 7", {2025, 11, 4}, 20));
    Buy(typed(Invoice, "", {2026, 2, 10}, 13.37L));
    Buy(typed(DeliveryGuide, "", {2026, 2, 10}, 13.37L));
    EXPECT_EQ(Outcome(CancelPurchase(Buy(typed(Invoice, "", {2026, 2, 11}, 13.37L)))), "ok");
    const char *const sameReference = "com a referência \"ft 7\": nº 2025/000001, de 04-11-2025.\r\rGuardar";
    const char *const sameTotal =
        "Já existe um documento deste fornecedor com esta data e este total: nº 2026/000001, de 10-02-2026.\r\rGuardar";
    const struct
    {
        // The reference of November is asked about 64 days later but not 105 days later, when it
        // may be a new year's number. A blank counts as no reference. The match by day and total
        // needs both papers to lack one, and applies neither to guides nor between an invoice and
        // a credit note.
        const char *name;
        TSupplierType type;
        const char *reference;
        QDate day;
        long double price;
        const char *asked;
    } cases[] = {
        {"typed again in January", Invoice, "ft 7", {2026, 1, 7}, 20, sameReference},
        {"next year's number", Invoice, "FT 7", {2026, 2, 17}, 20, nullptr},
        {"without a reference", Invoice, " ", {2026, 2, 10}, 13.37L, sameTotal},
        {"with one", Invoice, "FT 8", {2026, 2, 10}, 13.37L, nullptr},
        {"another total", Invoice, "", {2026, 2, 10}, 13.38L, nullptr},
        {"another day", Invoice, "", {2026, 2, 9}, 13.37L, nullptr},
        {"that of a cancelled one", Invoice, "", {2026, 2, 11}, 13.37L, nullptr},
        {"a note for all of it", CreditNote, "", {2026, 2, 10}, 13.37L, nullptr},
        {"a guide, which nobody pays", DeliveryGuide, "", {2026, 2, 10}, 13.37L, nullptr},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TPurchase purchase = typed(c.type, c.reference, c.day, c.price);
        if (c.asked)
            reader.Expect(c.asked, TScriptedAsk::Enter);
        // Pressing Enter at the question must not save. The refusal then has no message, since the
        // user has just decided it, and the purchase stays new.
        EXPECT_EQ(Outcome(PostPurchase(purchase, reader)), c.asked ? "" : "ok");
        EXPECT_EQ(purchase.IsNew(), c.asked != nullptr);
        // What was saved without a question is cancelled again, or it would be found as a
        // duplicate by a later case.
        if (!c.asked)
            EXPECT_EQ(Outcome(CancelPurchase(purchase.doc.code)), "ok");
    }
}

// ConfirmDoubts only asks and saves nothing, so each case starts from the same 10 hammers. It
// covers missing prices, a total of 0, stock below nought and a date in the future.
TEST_F(PurchasePostingTest, SlipsAreAskedAboutBeforeTheyCost)
{
    // Only the hammer gets ART_STK_NEG set to false. That is why 10 bottles may leave a stock of 0
    // without a question, while the hammers may not fall below it.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"STOCK_EXISTENTE", 0}, {"ART_STK_NEG", false}});
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"STOCK_EXISTENTE", 0}});
    const int invoice = Buy(Invoice, {{hammer, 10, 5}});
    const struct
    {
        TSupplierType type;
        std::vector<TItem> items;
        const char *question;
    } cases[] = {
        {Invoice, {{hammer, 1, 0}, {wine}}, "A linha \"Martelo de orelhas\" não tem preço."},
        {CashPurchase, {{wine, 1, 5, 100}}, "O total do documento é 0"},
        {DeliveryGuide, {{hammer, 1, 0}}, nullptr},
        {ReturnNote, {{hammer, 11}}, "\"Martelo de orelhas\" fica em -1"},
        {ReturnNote, {{hammer, 6}, {hammer, 6}}, "\"Martelo de orelhas\" fica em -2"},
        {InternalOut, {{hammer, 10}, {wine, 10}}, nullptr},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.question ? c.question : "no question");
        TPurchase purchase = Purchase(c.type, c.items);
        if (c.question)
            ask.Expect(c.question, TScriptedAsk::No);
        const TVerdict refusal = ConfirmDoubts(purchase, ask);
        EXPECT_EQ(refusal.has_value(), c.question != nullptr);
    }
    TPurchase tomorrows = Purchase(DeliveryGuide, {{hammer}});
    SetIssueDate(tomorrows, ServerNow().date().addDays(1));
    ask.Expect("é posterior à de hoje", TScriptedAsk::No);
    // The refusal names the control to return to, here the one with the issue date.
    EXPECT_EQ(ConfirmDoubts(tomorrows, ask).value().control, "DocDataEmiss");

    // ShortagesAfter compares the goods as they were loaded with those that will replace them; an
    // empty document stands for a cancellation. After 8 of the 10 are sold, cancelling leaves 2 -
    // 10 = -8, and cutting the purchase to 7 leaves 2 - 10 + 7 = -1.
    TPurchase fewer = OpenPurchase(invoice).value();
    EXPECT_EQ(ShortagesAfter(fewer.loaded, {}), "");
    Issue(ClientType::Invoice, bakery, {{hammer, 8, 50}});
    EXPECT_THAT(ShortagesAfter(fewer.loaded, {}).toStdString(), HasSubstr("fica em -8"));
    SetQuantity(fewer, 0, 7);
    EXPECT_THAT(ShortagesAfter(fewer.loaded, fewer.doc).toStdString(), HasSubstr("fica em -1"));
}

// Recognises a quantity and a price typed the wrong way round. With a known cost, the sign is a
// quantity that looks like the cost beside a price that does not. Without one, the highest sale
// price serves as the measure. A price that has merely gone up or down, a service, or a line for
// nothing must raise no question.
TEST_F(PurchasePostingTest, AQuantityThatStandsForThePriceIsAskedAbout)
{
    const struct
    {
        const char *name;
        long double cost;
        TItem item;
        bool asks = false;
    } cases[] = {
        {"the other way round", 0.95L, {hammer, 0.95L, 24}, true},
        {"one that costs more than its crate holds", 36, {hammer, 38, 6}, true},
        {"as many as twice the cost", 10.7L, {hammer, 10.7L, 20}, true},
        {"right", 0.95L, {hammer, 24, 0.95L}},
        {"dearer than last time", 5, {hammer, 6, 7}},
        {"much cheaper than last time", 8, {hammer, 5, 2}},
        {"as many as it costs", 12, {hammer, 12, 11.5L}},
        {"as many as it costs, with a discount", 12, {hammer, 12, 30, 60}},
        {"never bought before, for more than it is sold for", 0, {hammer, 6.5L, 24}, true},
        {"never bought before", 0, {hammer, 24, 6.5L}},
        {"never bought before, one", 0, {hammer, 1, 24}},
        {"never bought before, fewer than it can cost", 0, {hammer, 2, 24}},
        {"never bought before, more than it can cost", 0, {hammer, 11, 24}},
        {"a service", 0, {repair, 12, 60}},
        {"for nothing", 10, {hammer, 10, 10, 100}},
    };
    for (const auto &c : cases) {
        // The answer must not depend on whether typed prices include VAT, so each case runs both
        // ways against the same stored cost, which is without it.
        for (const bool withVAT : {false, true}) {
            SCOPED_TRACE(c.name);
            SetCompany({{"IVA_INC_FORN", withVAT}});
            UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ULTIMO_PRECO_CUSTO1", c.cost}});
            // A guide is not asked about missing prices or a total of 0, so the cases that expect
            // no question cannot trip over another one.
            const TPurchase purchase = Purchase(DeliveryGuide, {c.item});
            if (c.asks)
                ask.Expect("Não estarão trocados?", TScriptedAsk::No);
            EXPECT_EQ(ConfirmDoubts(purchase, ask).has_value(), c.asks);
        }
    }
    // When sale prices include VAT, it has to come off before the comparison. 10.00 is 8.13 net,
    // so 9 is dearer than the hammer is sold for; compared with 10.00 it would pass.
    SetCompany({{"IVA_INC_FORN", false}, {"IVA_INC", true}});
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ULTIMO_PRECO_CUSTO1", 0}});
    ask.Expect("e o preço de venda mais alto é 10,00", TScriptedAsk::No);
    EXPECT_TRUE(ConfirmDoubts(Purchase(Invoice, {{hammer, 6, 9}}), ask)) << "it is sold for 8.13 without VAT";

    // The mistaken purchase has itself made 24 the cost. Corrected to 24 pieces at 0.95, the
    // quantity now equals that cost and would look like a swap, so an edit must not be measured by
    // a cost that comes from the purchase being corrected.
    const int wrong = Buy(Invoice, {{hammer, 0.95L, 24}});
    TPurchase corrected = OpenPurchase(wrong).value();
    corrected.doc.lines.rows[0].price.first = 0.95L;
    SetQuantity(corrected, 0, 24);
    EXPECT_FALSE(ConfirmDoubts(corrected, ask)) << "its cost is the wrong price";
}

// The totals typed from the paper may differ from the lines where something usual explains it,
// such as a discount, deposits, withheld income tax or VAT paid at customs. The rest is asked
// about, with the amount that looks wrong, either the VAT or the total. Credit notes follow the
// same rules as invoices.
TEST_F(PurchasePostingTest, OnlyTotalsThatNothingExplainsAreAskedAbout)
{
    const int withheld = AddArticle("RENDA", "Renda", 1, Exempt, {{"MOVIMENTA_STOCK", false}, {"RET_FONTE_FORN", 20}});
    const int silk = AddArticle("SEDA", "Seda", 9, Exempt);
    const std::vector<TItem> none, rent{{withheld, 1, 100}}, imported{{silk, 100, 9}};
    // 598.00 of which 92.00 and 6.00 are VAT.
    const std::vector<TItem> goods{{hammer, 1, 400}, {bread, 1, 100}};
    const struct
    {
        const char *paper;
        const std::vector<TItem> items;
        // The two amounts as the paper shows them. For the goods, 30 % off before VAT makes 98 x
        // 0.7 = 68.60 and 598 x 0.7 = 418.60, while 15 % off after it takes 75 from the total and
        // leaves the VAT alone.
        long double vat;
        long double total;
        const char *doubted = nullptr;
    } cases[] = {
        {"as its lines", goods, 98, 598},
        {"with postage", goods, 119, 619},
        {"with 30 % off before VAT", goods, 68.6L, 418.6L},
        {"with 15 % off after it", goods, 98, 523},
        {"with deposits for crates", goods, 98, 748},
        {"too much VAT", goods, 980, 598, "O IVA indicado, 980,00 €, não parece certo"},
        {"VAT of 30 %", goods, 150, 650, "O IVA indicado, 150,00"},
        {"too high a total", goods, 98, 5980, "O total indicado, 5\u00a0980,00"},
        {"transposed digits", goods, 98, 958, "O total indicado, 958,00"},
        {"too low a total", goods, 98, 59.8L, "O total indicado, 59,80"},
        {"a tenth of both", goods, 9.8L, 59.8L, "O total indicado, 59,80"},
        {"rent with income tax withheld", rent, 0, 80},
        {"rent that is more than its line", rent, 0, 180, "O total indicado"},
        {"VAT paid at customs, also on the freight", imported, 262.2L, 1162.2L},
        {"too much VAT at customs", imported, 2622, 1162.2L, "O IVA indicado"},
        {"no lines", none, 23, 123},
        {"no lines, a quarter withheld", none, 69, 294},
        {"no lines, an eighth off after VAT", none, 184, 884},
        {"no lines, crates given back", none, 138, 598},
        {"no lines, a comma too far", none, 747.5L, 399.75L, "O IVA indicado, 747,50"},
        {"no lines, transposed digits", none, 613.3L, 873.3L, "O IVA indicado, 613,30"},
        {"no lines, VAT of 32 %", none, 320, 1320, "O IVA indicado, 320,00"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.paper);
        for (const TSupplierType type : {Invoice, CreditNote}) {
            TPurchase purchase = Purchase(type, c.items);
            // Replaces the totals worked out from the lines, VAT first and then the total, which
            // is what typing them from the paper does.
            purchase.doc.totals = {{c.vat}, {c.total}};
            if (c.doubted)
                ask.Expect(c.doubted, TScriptedAsk::No);
            EXPECT_EQ(ConfirmDoubts(purchase, ask).has_value(), c.doubted != nullptr);
        }
    }
}

// A batch is checked by its own quantity, not by the stock of the article. Returning just what it
// holds leaves 0 and is fine; 7 more leaves -7 and is asked about.
TEST_F(PurchasePostingTest, AReturnAsksBeforeItsBatchFallsBelowNought)
{
    const int type = InsertRow("LOTES_CAB", {{"ID_EMPRESA", 1}, {"DESC_LOTES", "Colheita"}}, "ID_LOTES");
    AssignBatchType(wine, type);
    // The newest batch is the one that assigning the type has given the wine. Its quantity is read
    // back after the purchase instead of being taken for 12, as it may have held some before.
    const int batch = ReadValue("SELECT MAX(ID_LOTES_DUMP) FROM LOTES_DUMP").toInt();
    Buy(Invoice, {{wine, 12, 3, 0, batch}});
    const long double held =
        ReadValue("SELECT LOTE_QTD FROM LOTES_DUMP WHERE ID_LOTES_DUMP = :LOTE", {{"LOTE", batch}}).toDouble();
    TPurchase purchase = Purchase(ReturnNote, {{wine, held, 3, 0, batch}});
    EXPECT_FALSE(ConfirmDoubts(purchase, ask));
    SetQuantity(purchase, 0, held + 7);
    ask.Expect("do artigo \"Vinho tinto\" fica em -7.", TScriptedAsk::No);
    EXPECT_TRUE(ConfirmDoubts(purchase, ask));
}

// A number is the year of issue times 1,000,000 plus a sequence, kept apart for each type. The
// first document of a year asks where the sequence should start; later ones just go on, so 250 is
// followed by 251.
TEST_F(PurchasePostingTest, NumbersRunByTypeAndYearOfIssue)
{
    // The last day of 2026, so that no issue date used below lies in the future and raises a
    // question of its own.
    SetDay({2026, 12, 31});
    const auto numberOf = [this](int year, const char *firstSequence) {
        TPurchase purchase = Purchase(CashPurchase, {{hammer}});
        SetIssueDate(purchase, {year, 12, 31});
        if (firstSequence)
            ask.Expect("Este é o primeiro documento de " + QString::number(year), firstSequence);
        const TVerdict refusal = PostPurchase(purchase, ask);
        return refusal ? 0 : purchase.doc.number;
    };
    EXPECT_EQ(numberOf(2026, "250"), 2026000250);
    EXPECT_EQ(numberOf(2026, nullptr), 2026000251);
    int year = 2010;
    // An unusable answer, or none, starts the sequence at 1. 1000000 has to be among them, because
    // added to the year it would run into the numbers of the next. Each answer needs a year of its
    // own, as only the first document of a year asks.
    for (const char *answer : {"0", "-5", "abc", "1000000", TScriptedAsk::Cancel}) {
        EXPECT_EQ(numberOf(year, answer), year * 1000000LL + 1) << answer;
        ++year;
    }
    EXPECT_EQ(numberOf(2025, "999999"), 2025999999);
    const double stock = Stock(hammer);
    // After 999999 the year is full. The purchase is refused, which the lambda returns as 0, and
    // its goods must not have reached the stock.
    EXPECT_EQ(numberOf(2025, nullptr), 0);
    EXPECT_EQ(Stock(hammer), stock);
    // Another type in the same year has its own sequence and starts at 1, untouched by the cash
    // purchases.
    EXPECT_EQ(Bought(Buy(DebitNote, {{hammer}})).number, 2026000001);
}

// While the question about the first number is open, another purchase is posted from inside the
// answer. Nothing may be locked while the user thinks, and the sequence has to be looked at again
// afterwards: the quicker one has taken 1, so the answer of 250 no longer applies and this one
// becomes 2.
TEST_F(PurchasePostingTest, OthersGoOnWhileTheFirstNumberIsAskedFor)
{
    struct : TScriptedAsk
    {
        TPurchase quicker;
        std::optional<QString> Input(const QString &, const QString &, int) override
        {
            Buy(quicker);
            return "250";
        }
    } slow;
    TPurchase purchase = slow.quicker = Purchase(Invoice, {{hammer}});
    EXPECT_EQ(Outcome(PostPurchase(purchase, slow)), "ok");
    EXPECT_EQ(purchase.doc.number, 2026000002);
}

// Each case spoils one field of a good purchase and names part of the refusal. That the next valid
// purchase still gets number 1 shows that none of the refused ones used up a number.
TEST_F(PurchasePostingTest, ChecksComeBeforeAnythingIsWritten)
{
    const struct
    {
        std::function<void(TSupplierDoc &)> change;
        const char *outcome;
    } cases[] = {
        {[](auto &doc) { doc.dueDate = doc.issueDate.addDays(-1); }, "Data de vencimento"},
        {[](auto &doc) { doc.supplier = 0; }, "Indicar o fornecedor"},
        {[](auto &doc) { doc.lines.rows.clear(), doc.totals = {}; }, "Indicar Mercadoria"},
        {[](auto &doc) { doc.totals.total.first = 1e10; }, "\"Total do documento\" superior"},
        {[](auto &doc) { doc.totals.total.second = 1e10; }, "\"Total do documento 2\" superior"},
        {[](auto &doc) { doc.lines.rows[0].quantity = 1e10; }, "Quantidade total"},
    };
    for (const auto &c : cases) {
        TPurchase purchase = Purchase(Invoice, {{hammer}});
        c.change(purchase.doc);
        EXPECT_THAT(Save(purchase), HasSubstr(c.outcome));
    }
    TPurchase rent = Purchase(Invoice, {});
    // The largest total that is accepted; the 1e10 of the cases above is the first beyond it.
    rent.doc.totals.total = {9999999999.99L, 0};
    EXPECT_EQ(Bought(Buy(rent)).number, 2026000001);

    TPurchase wrongSign = Purchase(Invoice, {{hammer, 1, 10}});
    // The lines come to 12.30. The sign is dropped in both currencies, but the typed cent of
    // difference stays.
    wrongSign.doc.totals.total = {-12.31L, -12.31L};
    EXPECT_DOUBLE_EQ(double(Bought(Buy(wrongSign)).totals.total.second), 12.31);
}

// An edit takes the old goods out and puts the new ones in, for stock, batches and serial numbers
// alike. Wine goes from 105 to 108 and not to 113, and B7 makes way for C2. Number and first
// moment stay; only the moment of the edit is new.
TEST_F(PurchasePostingTest, AnEditReplacesGoodsBatchesAndSerialNumbers)
{
    const int batchType = InsertRow("LOTES_CAB", {{"ID_EMPRESA", 1}, {"DESC_LOTES", "Colheita"}}, "ID_LOTES");
    const int batch = AddBatch(wine, batchType);
    const auto inStock = [] {
        return ReadValue(
            "SELECT CAST(LIST(NS_NUM_SERIE) AS VARCHAR(99)) FROM"
            " (SELECT NS_NUM_SERIE FROM NUM_SERIE WHERE NS_DISPONIVEL = 'S' ORDER BY 1)");
    };
    TPurchase purchase = Purchase(Invoice, {{wine, 5, 2, 0, batch}, {hammer, 2}});
    purchase.doc.lines.rows[1].serials = QStringList{"A1", "B7"};
    const TSupplierDoc first = Bought(Buy(purchase));

    SetDay({2026, 3, 2}, {15, 0});
    TPurchase edit = OpenPurchase(first.code).value();
    SetQuantity(edit, 0, 8);
    edit.doc.lines.rows[1].serials[1] = "C2";
    const TSupplierDoc second = Bought(Buy(edit));
    EXPECT_EQ(Stock(wine), 108);
    EXPECT_EQ(QuantityInBatches(wine), 8);
    EXPECT_EQ(inStock(), "A1,C2");
    EXPECT_EQ(second.number, first.number);
    EXPECT_EQ(second.moment, first.moment);
    EXPECT_EQ(second.edited.moment.time(), QTime(15, 0));

    // Goods that go back take their serial number out of stock, and cancelling the note makes it
    // available again.
    TPurchase back = Purchase(CreditNote, {{hammer}});
    back.doc.lines.rows[0].serials = QStringList{"A1"};
    const int note = Buy(back);
    EXPECT_EQ(inStock(), "C2");
    EXPECT_EQ(Outcome(CancelPurchase(note)), "ok");
    EXPECT_EQ(inStock(), "A1,C2");
}

// Lines saved with quantity 0 moved nothing at first. When an edit gives them 3, the hammer has to
// enter the stock like a new line, while the service still moves none.
TEST_F(PurchasePostingTest, ALineThatGetsItsQuantityInAnEditMovesStock)
{
    TPurchase edit = OpenPurchase(Buy(Invoice, {{hammer, 0}, {repair, 0}, {bread, 1}})).value();
    for (const int row : {0, 1}) {
        edit.doc.lines.rows[size_t(row)].vat.rate = 23;
        SetQuantity(edit, row, 3);
    }
    Buy(edit);
    EXPECT_EQ(Stock(hammer), 103);
    EXPECT_EQ(Stock(repair), 100);
}

// An article or supplier that was deleted after the purchase was typed is named in the refusal.
// The second purchase holds only bread, so the missing wine cannot be what stops it. Neither
// attempt may leave a header or move stock.
TEST_F(PurchasePostingTest, WhatWasDeletedWhileItWasTypedIsNamed)
{
    TPurchase ofArticle = Purchase(Invoice, {{bread}, {wine}}), ofSupplier = Purchase(Invoice, {{bread}});
    DeleteRow("ARTIGOS", {{"ID_ARTIGO", wine}});
    EXPECT_THAT(Save(ofArticle), HasSubstr("O artigo \"Vinho tinto\" já não existe."));
    DeleteRow("FORNECEDORES", {{"CODIGO_FORNECEDOR", supplier}});
    EXPECT_THAT(Save(ofSupplier), HasSubstr("O fornecedor \"Armazéns do Norte\" já não existe."));
    EXPECT_FALSE(RowExists("SELECT 1 FROM DOC_CAB_FORN"));
    EXPECT_EQ(Stock(bread), 100);
}

// After a lost connection the user cannot know whether the purchase was stored. The document that
// was being written is kept in unconfirmed; if it is found in the database, the second attempt
// only reports it. So the number stays 1 and the stock is 105, not 110.
TEST_F(PurchasePostingTest, WhatALostServerCommittedIsNotSavedAgain)
{
    TPurchase again = Purchase(Invoice, {{hammer, 5}});
    TPurchase another = again;
    again.unconfirmed = Bought(Buy(again));
    another.unconfirmed = again.unconfirmed;
    ask.Expect("ficou guardado na tentativa anterior");
    EXPECT_EQ(Outcome(PostPurchase(again, ask)), "ok");
    EXPECT_EQ(again.doc.number, 2026000001);
    EXPECT_EQ(Stock(hammer), 105);

    // A match by code alone is not enough: a code may have been given to someone else's purchase.
    // With another workstation in the kept document, the purchase is saved as a new one.
    another.unconfirmed->workstation = "ARMAZEM";
    EXPECT_EQ(Bought(Buy(another)).number, 2026000002) << "its code went to the purchase of another workstation";
}

// The overlong serial number makes the save fail. The stored purchase, its stock of 105 and its
// cost of 4 have to stay as they were, and the purchase on the screen must keep what was typed, so
// that the user can correct it and try again.
TEST_F(PurchasePostingTest, AFailedEditLeavesEverythingAndTheTypedPurchase)
{
    const TSupplierDoc stored = Bought(Buy(Invoice, {{hammer, 5, 4}}));
    TPurchase edit = OpenPurchase(stored.code).value();
    SetQuantity(edit, 0, 50);
    edit.doc.lines.rows[0].serials << QString(200, 'x');
    const TSupplierDoc typed = edit.doc;
    EXPECT_THAT(Save(edit), HasSubstr("Erro ao guardar o documento"));
    EXPECT_EQ(edit.doc, typed);
    EXPECT_EQ(Bought(stored.code), stored);
    EXPECT_EQ(Stock(hammer), 105);
    EXPECT_EQ(Cost(hammer), 4);
}

// A save compares the purchase with what is stored now, not with what was opened. Had the edit of
// the cancelled purchase gone through, its goods would have come back to life.
TEST_F(PurchasePostingTest, WhatChangedSinceItWasOpenedIsNotSaved)
{
    const int cash = Buy(CashPurchase, {{hammer, 5}});
    TPurchase cancelledMeanwhile = OpenPurchase(cash).value();
    EXPECT_TRUE(cancelledMeanwhile.editable);
    EXPECT_EQ(Outcome(CancelPurchase(cash)), "ok");
    EXPECT_THAT(Save(cancelledMeanwhile), HasSubstr("alterado noutro posto"));
    EXPECT_EQ(Stock(hammer), 100);

    // Whether a purchase may still be changed is checked again on saving, as the day may have
    // changed while it was open.
    TPurchase overnight = OpenPurchase(Buy(Invoice, {{hammer}})).value();
    SetDay({2026, 3, 3});
    EXPECT_THAT(Save(overnight), HasSubstr("já não pode ser alterado"));
    EXPECT_FALSE(OpenPurchase(overnight.doc.code)->editable);
}

// Guides gathered into an invoice bring their lines but no more stock, since the goods came in
// with the guides: 100 + 2 + 5 - 1 returned = 106. A guide closes when its last line is taken and
// opens again when a line is released or the invoice is cancelled.
TEST_F(PurchasePostingTest, GatheredGuidesCloseAndOpenAgain)
{
    const int first = Buy(DeliveryGuide, {{hammer, 2, 10}});
    const int second = Buy(DeliveryGuide, {{hammer, 1, 10}, {hammer, 4, 10}});
    Buy(ReturnNote, {{hammer}});
    Buy(CashPurchase, {{bread}});
    EXPECT_EQ(GatherableDocs(Purchase(Invoice, {})).size(), 2u);

    // Gathers the first guide too, but is saved only after the other invoice has taken it, and
    // then has to be refused with the name of that guide.
    TPurchase rival = Gathering(Invoice, {first});
    // The first guide is named twice and must still be charged once: 2 + 1 hammers at 10 and 23 %
    // make 36.90.
    TPurchase purchase = Gathering(Invoice, {first, second, first});
    // Gathered lines are known by the code of their line in the guide. The 4 hammers stay behind,
    // which keeps the second guide open, yet it can be neither edited nor cancelled while the
    // invoice holds its other line. The totals do not follow by themselves, hence CalcTotais.
    ReleaseLines(purchase, {Bought(second).lines.rows[1].code});
    CalcTotais(purchase);
    const int invoice = Buy(purchase);
    EXPECT_DOUBLE_EQ(Owed(invoice), 36.9);
    EXPECT_EQ(Stock(hammer), 106);
    EXPECT_EQ(Bought(first).state, DocState::Closed);
    EXPECT_EQ(Bought(second).state, DocState::Open);
    EXPECT_FALSE(OpenPurchase(second)->editable);
    EXPECT_THAT(Outcome(CancelPurchase(second)), HasSubstr("Fatura nº 2026/000001"));
    EXPECT_THAT(Save(rival), HasSubstr("Guia de Remessa nº 2026/000001"));

    TPurchase edit = OpenPurchase(invoice).value();
    ReleaseDoc(edit, first);
    GatherDoc(edit, second);
    Buy(edit);
    EXPECT_EQ(Bought(first).state, DocState::Open);
    EXPECT_EQ(Bought(second).state, DocState::Closed);

    EXPECT_EQ(Outcome(CancelPurchase(invoice)), "ok");
    EXPECT_EQ(Bought(second).state, DocState::Open);
    EXPECT_EQ(Stock(hammer), 106);
}

// A debit note is owed in its own right until an invoice gathers it, and then only for the lines
// that were left out. Of 135.30 the invoice takes 123, so 12.30 stay owed on the note.
TEST_F(PurchasePostingTest, NothingIsOwedTwiceAndNothingIsForgotten)
{
    const int note = Buy(DebitNote, {{repair, 1, 100}, {repair, 1, 10}});
    TPurchase purchase = Gathering(Invoice, {note});
    ReleaseLines(purchase, {purchase.doc.lines.rows[1].code});
    CalcTotais(purchase);
    const int invoice = Buy(purchase);
    EXPECT_DOUBLE_EQ(Owed(invoice), 123);
    EXPECT_NEAR(Owed(note), 12.3, 1e-9);

    TPurchase late = Gathering(Invoice, {note});
    // The rest of the note is paid while another invoice holding it waits to be saved. That one is
    // refused, because the money would be asked for twice. A note with payments cannot be
    // cancelled either.
    Pay(note, 12.3L);
    EXPECT_EQ(Bought(note).state, DocState::Settled);
    EXPECT_THAT(Save(late), HasSubstr("pago"));
    EXPECT_TRUE(GatherableDocs(Purchase(Invoice, {}), DebitNote).empty());
    EXPECT_THAT(Outcome(CancelPurchase(note)), HasSubstr("pagamentos"));

    EXPECT_EQ(Outcome(CancelPurchase(invoice)), "ok");
    // The cancelled invoice gives its 123 back to the note. The 12.30 that were paid remain, so
    // the note is partly settled.
    EXPECT_EQ(Bought(note).state, DocState::PartlySettled);
    EXPECT_NEAR(Owed(note), 123, 1e-9);

    const int other = Buy(Invoice, {{repair, 1, 10}});
    Buy(Gathering(DeliveryGuide, {other}));
    EXPECT_DOUBLE_EQ(Owed(other), 12.3) << "a guide charges nothing";
}

// Receiving an order takes over its prices and discounts and closes it. The cost is 100 less 10 %
// and then 5 %, which is 85.50, and the price stays 100 although purchase prices are set to
// include VAT.
TEST_F(PurchasePostingTest, AnOrderIsReceivedOnceAtItsPrices)
{
    TSale sale = Draft(ClientType::SupplierOrder, supplier, {{hammer, 2, 100}});
    sale.doc.lines.rows[0].discounts = {10, 5, 0};
    sale.doc.lines.rows[0].price.second = 125;  // at the order's own rate
    const int order = Issue(sale);
    const int another = Issue(ClientType::SupplierOrder, supplier, {{bread, 1, 1}});
    SetCompany({{"IVA_INC_FORN", true}});

    TPurchase purchase = Purchase(Invoice, {});
    ImportOrder(purchase, order);
    const TDocLine &ordered = purchase.doc.lines.rows.at(1);
    // The order's second price of 125 came from another rate. The line gets it anew from the first
    // price and the rate of today.
    EXPECT_DOUBLE_EQ(double(ordered.price.second), double(ordered.price.first * Company().exchangeRate));
    CalcTotais(purchase);
    // A copy taken before saving stands for a second workstation that has imported the same order.
    // Only one of the two may receive it.
    TPurchase rival = purchase;
    const TSupplierDoc invoice = Bought(Buy(purchase));
    EXPECT_EQ(invoice.lines.rows.at(0).description, "Nota Encomenda nº " + QString::number(Stored(order).issue.number));
    EXPECT_DOUBLE_EQ(double(invoice.lines.rows.at(1).price.first), 100);
    EXPECT_DOUBLE_EQ(Cost(hammer), 85.5);
    EXPECT_EQ(Stock(hammer), 102);
    EXPECT_EQ(Stored(order).state, DocState::Closed);
    EXPECT_THAT(Save(rival), HasSubstr("recebida noutro documento"));

    TPurchase edit = OpenPurchase(invoice.code).value();
    // The heading with the order's number is row 0. Once it is gone, the goods have moved up into
    // its place, so the same row is deleted twice. Without its lines the order opens again and is
    // marked as not received.
    DeletePurchaseLine(edit, 0);
    DeletePurchaseLine(edit, 0);
    ImportOrder(edit, another);
    Buy(edit);
    EXPECT_EQ(Stored(order).state, DocState::Open);
    EXPECT_EQ(Stored(order).importState, "N");
    EXPECT_EQ(Stored(another).importState, "S");
    EXPECT_EQ(Outcome(CancelPurchase(invoice.code)), "ok");
    EXPECT_EQ(Stored(another).state, DocState::Open);
}

// The project of the order replaces the usual one that a new purchase starts with, but not one the
// user has chosen. The usual project counts as not chosen, so an order for the roof wins over it
// and loses to the garden.
TEST_F(PurchasePostingTest, OrderedGoodsComeIntoTheirProjectUnlessAnotherWasTyped)
{
    const auto add = [](const char *code) {
        return InsertRow("PROJECTOS", {{"PRJ_ID_EMPRESA", 1}, {"PRJ_CODIGO", code}}, "PRJ_ID");
    };
    const int usual = add("GERAL"), roof = add("TELHADO"), garden = add("JARDIM"), gone = add("VELHO");
    WritePreferences(AllUsers, {.purchases = {.project = usual}});
    const struct
    {
        int ofOrder, typed, bought;
    } cases[] = {
        {roof, usual, roof}, {roof, 0, roof}, {roof, garden, garden}, {0, garden, garden}, {gone, usual, usual}};
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        TSale order = Draft(ClientType::SupplierOrder, supplier, {{hammer, 3, 60}});
        order.doc.project = c.ofOrder;
        const int code = Issue(order);
        if (c.ofOrder == gone)
            ExecSQL("DELETE FROM PROJECTOS WHERE PRJ_ID = :PROJETO", {{"PROJETO", gone}});
        TPurchase purchase = Purchase(Invoice, {});
        purchase.doc.project = c.typed;
        ImportOrder(purchase, code);
        EXPECT_EQ(Bought(Buy(purchase)).project, c.bought);
    }
}

// Changing the supplier of a purchase must not let it close an order placed with somebody else.
// This is checked for a new purchase and again for one that is already stored, whose order then
// stays closed.
TEST_F(PurchasePostingTest, OnlyTheSupplierWhoHasTheOrderClosesIt)
{
    TSupplier rival = NewSupplier();
    rival.name = "Armazéns do Sul";
    const int other = WriteSupplier(rival);
    const int order = Issue(ClientType::SupplierOrder, supplier, {{hammer, 2, 100}});
    TPurchase purchase = Purchase(Invoice, {});
    ImportOrder(purchase, order);
    CalcTotais(purchase);
    Carrega_Fornecedor(purchase, other);
    EXPECT_THAT(Save(purchase), HasSubstr("de outro fornecedor"));
    EXPECT_EQ(Stored(order).state, DocState::Open);
    EXPECT_EQ(Stock(hammer), 100);

    Carrega_Fornecedor(purchase, supplier);
    EXPECT_EQ(Save(purchase), "ok");
    Carrega_Fornecedor(purchase, other);
    EXPECT_THAT(Save(purchase), HasSubstr("de outro fornecedor"));
    EXPECT_EQ(Stored(order).state, DocState::Closed);
}

// When less arrives than was ordered, the user decides whether the order closes. The question
// lists what is missing: 6 of the 10 hammers came, so 4. Answered with No, nothing is saved and
// the order stays open.
TEST_F(PurchasePostingTest, AShortDeliveryClosesTheOrderOnlyWhenTheUserAgrees)
{
    const int order = Issue(ClientType::SupplierOrder, supplier, {{hammer, 10, 5}, {bread, 2, 1}, {hammer, 1, 5}});
    TPurchase purchase = Purchase(DeliveryGuide, {});
    ImportOrder(purchase, order);
    SetQuantity(purchase, 1, 6);
    ask.Expect("falte receber:\r\r• Martelo de orelhas: 4\r\r", TScriptedAsk::No);
    EXPECT_TRUE(PostPurchase(purchase, ask));
    EXPECT_EQ(Stored(order).state, DocState::Open);

    ask.Expect("falte receber", TScriptedAsk::Yes);
    ask.Expect("primeiro documento", "1");
    EXPECT_EQ(Outcome(PostPurchase(purchase, ask)), "ok");
    EXPECT_EQ(Stored(order).state, DocState::Closed);
    // The purchase is stored now, and the question was answered when it was first saved.
    EXPECT_EQ(Save(purchase), "ok") << "an edit does not ask again";
}

// An order that is closed and opened again should bring only what has not come. Arrivals are
// counted per article and spread over its lines in order, so goods that came for one line can fill
// another. The import state is N for nothing received, P for a part and S for the whole.
TEST_F(PurchasePostingTest, TheRestOfAnOrderThatIsOpenedAgainIsStillOnItsWay)
{
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"CODIGO_FORNECEDOR", supplier}, {"STOCK_MAXIMO", 200}});
    const int order = Issue(ClientType::SupplierOrder, supplier, {{hammer, 70, 5}, {bread, 4, 1}, {hammer, 10, 5}});
    const auto receive = [&](long double hammers) {
        TPurchase purchase = Purchase(Invoice, {});
        ImportOrder(purchase, order);
        SetQuantity(purchase, 1, hammers);
        return Buy(purchase);
    };
    // Opens the order directly in the table, as a user would by hand, and then lets RestateOrder
    // work out again what is left of it.
    const auto reopen = [order] {
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", order}}, {{"CODIGO_ESTADO", DocState::Open}});
        RestateOrder(order);
    };
    // What the order still brings, by line, and what the assistant would order.
    const auto left = [&] {
        TPurchase purchase = Purchase(Invoice, {});
        ImportOrder(purchase, order);
        QStringList rest{Stored(order).importState};
        // Row 0 is the heading of the order, so it is left out of the quantities.
        for (const TDocLine &line : purchase.doc.lines.rows | std::views::drop(1))
            rest << QString::number(double(line.quantity));
        // What the assistant would order on top of what is still to come. With a maximum of 200,
        // it is 200 - 100 in stock - 80 ordered = 20. It stays at 20 throughout, because each
        // hammer that arrives moves from the order to the stock.
        const auto missing = ReadRow(MissingArticlesSQL(Draft(ClientType::SupplierOrder, supplier, {}).doc));
        return (rest.join(' ') + ", " + (missing ? missing->Text("QT2ENC") : "0")).toStdString();
    };
    EXPECT_EQ(left(), "N 70 4 10, 20");
    const int first = receive(25);  // and the 4 and 10 of the others
    EXPECT_EQ(left().substr(0, 1), "S");
    reopen();
    // 35 hammers have come, 25 and 10. They fill the first line, leaving 70 - 35 = 35, and the
    // last line keeps its 10.
    EXPECT_EQ(left(), "P 35 10, 20") << "the 10 of the last line count for the first";
    TSale edited = OpenSale(order, TSaleMode::Edit, ask).value();
    edited.doc.notes = "Falta a palete grande.";
    EXPECT_EQ(Outcome(IssueSale(edited, ask)), "ok");
    EXPECT_EQ(left(), "P 35 10, 20") << "an edit forgets nothing";
    const int second = receive(35);
    EXPECT_EQ(Stored(order).importState, "S");
    EXPECT_EQ(Outcome(CancelPurchase(first)), "ok");
    // Only the second purchase remains, with 35 + 10 hammers: 70 - 45 = 25. The bread came with
    // the cancelled one, so its 4 are missing again.
    EXPECT_EQ(left(), "P 25 4 10, 20");
    EXPECT_EQ(Outcome(CancelPurchase(second)), "ok");
    EXPECT_EQ(left(), "N 70 4 10, 20");

    receive(25);
    reopen();
    // Sets the hook through which RestateOrder can be reached from elsewhere. Nothing below calls
    // RestateOrder itself, yet the edited order has to show what is left.
    Links().restateOrder = RestateOrder;
    edited = OpenSale(order, TSaleMode::Edit, ask).value();
    // The line of 70 is deleted and typed again, so it now comes last. What has arrived is counted
    // by article and not tied to the old line: 35 fill the line of 10 and then 25 of the 70, which
    // leaves 45.
    edited.doc.lines.rows.erase(edited.doc.lines.rows.begin());
    ASSERT_GE(InsertArticleLine(edited, {.key = {hammer}, .quantity = 70}, ask).row, 0);
    EXPECT_EQ(Outcome(IssueSale(edited, ask)), "ok");
    EXPECT_EQ(left(), "P 45, 20") << "a line that was typed again has come as much";
}

// A composition is received as its components, here 6 loaves and 3 bottles for 3 baskets. After
// reopening, the order must count as fully received, even though goods came in under the articles
// of the parts.
TEST_F(PurchasePostingTest, AnOrderOfACompositionHasComeWithItsComponents)
{
    const int kit = AddComposite("Cesto", TComposite::AtSale, {{bread, 2}, {wine, 1}});
    TSale sale = Draft(ClientType::SupplierOrder, supplier, {});
    ASSERT_GE(InsertArticleLine(sale, {.key = {kit}, .quantity = 3}, ask).row, 0);
    const int order = Issue(sale);
    TPurchase purchase = Purchase(Invoice, {});
    ImportOrder(purchase, order);
    Buy(purchase);
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", order}}, {{"CODIGO_ESTADO", DocState::Open}});
    RestateOrder(order);
    EXPECT_EQ(Stored(order).importState, "S");
}

// Goods on consignment may go back in several notes, but not more than are still there. A guide
// cannot be cancelled while some of its goods have gone back, nor a return while an invoice has
// settled it.
TEST_F(PurchasePostingTest, AConsignmentGoesBackInParts)
{
    const int guide = Buy(ConsignmentGuide, {{hammer, 5, 4}, {bread, 9, 1}});
    TPurchase rival = Return(guide, 4);
    ask.Expect("primeiro documento", "1");
    TPurchase partial = Return(guide, 3);
    EXPECT_EQ(Outcome(PostPurchase(partial, ask)), "ok");
    const int first = partial.doc.code;
    // The bread got no quantity in this return, and its row is stored as mere text.
    EXPECT_TRUE(Bought(first).lines.rows.at(2).IsText());
    EXPECT_THAT(Save(rival), HasSubstr("só restam 2"));
    EXPECT_THAT(Outcome(CancelPurchase(guide)), HasSubstr("mercadoria devolvida"));

    // Of 5 hammers 3 have gone back, so the 8 are cut down to 2 and the user is told. The stock is
    // then 100 + 5 - 3 - 2 = 100.
    ask.Expect("só há 2 à consignação");
    const int second = Buy(Return(guide, 8));
    EXPECT_EQ(Stock(hammer), 100);
    EXPECT_EQ(Outcome(CancelPurchase(first)), "ok");
    EXPECT_EQ(Bought(guide).state, DocState::Open);

    // Three hammers at 4.00 and 23 %, and the bread at 6 %, were kept.
    EXPECT_DOUBLE_EQ(double(LoadSupplierBalances(supplier, {}).consignments), 24.30);
    // Gathering a guide brings its return notes with it, as the invoice charges the difference.
    // Releasing either one therefore has to release both, or the invoice would charge goods that
    // went back, or deduct goods it does not charge.
    for (const int either : {guide, second}) {
        TPurchase released = Gathering(Invoice, {guide});
        ReleaseDoc(released, either);
        EXPECT_TRUE(released.doc.lines.rows.empty());
    }
    const int invoice = Buy(Gathering(Invoice, {guide}));
    EXPECT_DOUBLE_EQ(double(Bought(invoice).totals.total.first), 24.30);
    EXPECT_EQ(LoadSupplierBalances(supplier, {}).consignments, 0);
    EXPECT_THAT(Outcome(CancelPurchase(second)), HasSubstr("Está associado"));
    EXPECT_EQ(Outcome(CancelPurchase(invoice)), "ok");
    EXPECT_EQ(Outcome(CancelPurchase(second)), "ok");
    EXPECT_EQ(Bought(guide).state, DocState::Open);
}

// A guide closed by hand stays closed when an unrelated field of its return is edited, and no
// longer counts in the balance. Cancelling the document that settled the rest of it does open it,
// since there are goods to account for again.
TEST_F(PurchasePostingTest, AGuideThatTheUserHasClosedStaysClosed)
{
    const int guide = Buy(ConsignmentGuide, {{hammer, 8, 10}});
    const int back = Buy(Return(guide, 3));
    const auto close = [guide] {
        UpdateRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", guide}}, {{"CODIGO_ESTADO", DocState::Closed}});
    };
    close();
    TPurchase edit = OpenPurchase(back).value();
    edit.doc.reference = "ND 7";
    Buy(edit);
    EXPECT_EQ(Bought(guide).state, DocState::Closed);
    EXPECT_EQ(LoadSupplierBalances(supplier, {}).consignments, 0);

    const int rest = Buy(Return(guide, 5));
    EXPECT_EQ(Outcome(CancelPurchase(rest)), "ok");
    EXPECT_EQ(Bought(guide).state, DocState::Open) << "what the last return closed, its cancellation opens";

    close();
    const int invoice = Buy(Gathering(Invoice, {guide}));
    EXPECT_EQ(Outcome(CancelPurchase(invoice)), "ok");
    EXPECT_EQ(Bought(guide).state, DocState::Open);
}

// The invoice was filled while 7 hammers were there, and 5 went back before it was saved. It is
// refused instead of charging them; gathering the guide again brings the 2 that are left. The late
// return is refused in turn, as the invoice now holds the guide.
TEST_F(PurchasePostingTest, AnInvoiceChargesTheConsignedGoodsThatAreStillThere)
{
    const int guide = Buy(ConsignmentGuide, {{hammer, 7, 4}, {wine, 2, 10}});
    TPurchase invoice = Gathering(Invoice, {guide});
    TPurchase late = Return(guide, 1);
    Buy(Return(guide, 5));
    EXPECT_THAT(Save(invoice), HasSubstr("foi entretanto devolvida mercadoria"));
    GatherDoc(invoice, guide);
    CalcTotais(invoice);
    // Two hammers at 4.00 and 23 %, two bottles at 10.00 and 13 %.
    EXPECT_DOUBLE_EQ(double(Bought(Buy(invoice)).totals.total.first), 32.44);
    EXPECT_THAT(Save(late), HasSubstr("já está associado a outro documento: Fatura nº 2026/000001"));
    EXPECT_EQ(Stock(hammer), 102);
}

// Walks one guide through two returns and two invoices. 6 x 5 with 23 % and 10 x 1 with 6 % make
// 47.50; returning 2 hammers takes off 12.30, invoicing the other 4 takes off 24.60, and returning
// 3 loaves takes off 3.18, which leaves 7.42.
TEST_F(PurchasePostingTest, AConsignmentGoesBackInPartAndIsInvoicedInTwo)
{
    const int guide = Buy(ConsignmentGuide, {{hammer, 6, 5}, {bread, 10, 1}});
    // The consigned amount, the state of the guide, how many guides an invoice could gather and
    // how many the selection for returns would offer. They have to agree: a guide with nothing
    // left must vanish from both lists.
    const auto left = [this, guide] {
        const TSelectionQuery returnable{
            .mode = SelMode::SupplierDocs, .companyId = 1, .documentType = ConsignmentGuide};
        return QString("%1 %2 %3 %4")
            .arg(double(LoadSupplierBalances(supplier, {}).consignments))
            .arg(Bought(guide).state == DocState::Open ? "open" : "closed")
            .arg(GatherableDocs(Purchase(Invoice, {}), ConsignmentGuide).size())
            .arg(ReadRows(returnable.SQL()).size())
            .toStdString();
    };
    EXPECT_EQ(left(), "47.5 open 1 1");

    // Nothing is asked: the guide takes further returns.
    ask.Expect("primeiro documento", "1");
    TPurchase note = Return(guide, 2);
    EXPECT_EQ(Outcome(PostPurchase(note, ask)), "ok");
    EXPECT_EQ(left(), "35.2 open 1 1");

    TPurchase hammers = Gathering(Invoice, {guide});
    EXPECT_DOUBLE_EQ(double(hammers.doc.totals.total.first), 35.2);
    ReleaseLines(hammers, {Bought(guide).lines.rows.at(1).code});
    CalcTotais(hammers);
    const int first = Buy(hammers);
    EXPECT_DOUBLE_EQ(Owed(first), 24.6);
    EXPECT_EQ(left(), "10.6 open 1 1");

    TPurchase loaves = Purchase(ReturnNote, {});
    ImportConsignment(loaves, guide);
    // Row 1 holds the hammers and row 2 the bread, after the heading.
    SetQuantity(loaves, 2, 3);
    Buy(loaves);
    EXPECT_EQ(left(), "7.42 open 1 1");
    const int second = Buy(Gathering(Invoice, {guide}));
    EXPECT_DOUBLE_EQ(Owed(second), 7.42);
    EXPECT_EQ(left(), "0 closed 0 0");

    EXPECT_EQ(Outcome(CancelPurchase(first)), "ok");
    EXPECT_EQ(left(), "24.6 open 1 1");
    // The hammers go with what went back of them.
    TPurchase again = Gathering(Invoice, {guide});
    ReleaseLines(again, {Bought(guide).lines.rows.at(0).code});
    EXPECT_TRUE(again.doc.lines.rows.empty());
    Buy(Return(guide, 4));
    EXPECT_EQ(left(), "0 closed 0 0");
}

// A return normally comes off what the guide's invoice charges. Once a credit note has given its
// amount back, the invoice has to charge the guide in full, or the goods would be deducted twice:
// 73.80 is owed for 3 hammers before the credit note and 123 for all 5 after it.
TEST_F(PurchasePostingTest, WhatACreditNoteGaveBackIsStillChargedWithItsGuide)
{
    const int guide = Buy(ConsignmentGuide, {{hammer, 5, 20}});
    const int back = Buy(Return(guide, 2));
    EXPECT_EQ(GatherableDocs(Purchase(CreditNote, {})).at(0).written, std::nullopt) << "the prices are the same";
    const auto consigned = [this, guide] {
        return QString("%1 %2")
            .arg(double(LoadSupplierBalances(supplier, {}).consignments))
            .arg(Bought(guide).state == DocState::Open ? "open" : "closed")
            .toStdString();
    };
    EXPECT_EQ(consigned(), "73.8 open");
    EXPECT_TRUE(GatherableDocs(Purchase(InternalOut, {})).empty()) << "which gives nothing back";
    EXPECT_TRUE(GatherableDocs(Purchase(DeliveryGuide, {})).empty()) << "which nobody could invoice";
    const int credit = Buy(Gathering(CreditNote, {back}));
    EXPECT_EQ(consigned(), "123 open");
    const int invoice = Buy(Gathering(Invoice, {guide}));
    EXPECT_DOUBLE_EQ(Owed(invoice), 123);
    EXPECT_EQ(Outcome(CancelPurchase(invoice)), "ok");

    // Now the 5 hammers have gone back, but 2 of them were credited without having been charged. 2
    // x 20 and 23 % = 49.20 are still to be invoiced, and the guide stays open for them.
    // Cancelling the credit note removes that debt and closes it.
    Buy(Return(guide, 3));
    EXPECT_EQ(consigned(), "49.2 open") << "the credit note's goods were not charged yet";
    EXPECT_EQ(Outcome(CancelPurchase(credit)), "ok");
    EXPECT_EQ(consigned(), "0 closed");
    Buy(Gathering(CreditNote, {back}));
    EXPECT_DOUBLE_EQ(Owed(Buy(Gathering(Invoice, {guide}))), 49.2);
    EXPECT_EQ(consigned(), "0 closed");
}

// Closing a guide by hand must not hide an amount that a credit note has already given back. The
// guide is still offered until an invoice has charged the 2 x 30 and 23 % = 73.80, and then no
// more.
TEST_F(PurchasePostingTest, AClosedGuideIsOfferedForWhatACreditNoteGaveBack)
{
    const int guide = Buy(ConsignmentGuide, {{hammer, 2, 30}});
    Buy(Gathering(CreditNote, {Buy(Return(guide, 2))}));
    UpdateRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", guide}}, {{"CODIGO_ESTADO", DocState::Closed}});
    EXPECT_EQ(GatherableDocs(Purchase(Invoice, {}), ConsignmentGuide).size(), 1U);
    EXPECT_DOUBLE_EQ(Owed(Buy(Gathering(Invoice, {guide}))), 73.8);
    EXPECT_EQ(GatherableDocs(Purchase(Invoice, {}), ConsignmentGuide).size(), 0U);
}

// The return note may carry any price, but the credit note gives back what the guide's invoice
// will charge: 2 x 20 and 23 % = 49.20. In the balance 8 - 2 = 6 hammers remain, 147.60, whatever
// the note says.
TEST_F(PurchasePostingTest, ACreditNoteGivesBackWhatTheInvoiceOfTheGuideCharges)
{
    for (const double price : {0, 3, 40}) {
        SCOPED_TRACE(price);
        // The documents of each price stay in the balance, so only the difference is compared.
        const long double before = LoadSupplierBalances(supplier, {}).balance;
        const int guide = Buy(ConsignmentGuide, {{hammer, 8, 20}});
        TPurchase note = Return(guide, 2);
        TDocLine line = note.doc.lines.rows.at(1);
        line.price.first = price;
        ASSERT_EQ(Outcome(PutPurchaseLine(note, 1, line, ask)), "ok");
        CalcTotais(note);
        const int back = Buy(note);
        const auto offered = GatherableDocs(Purchase(CreditNote, {}));
        ASSERT_EQ(offered.size(), 1U);
        EXPECT_DOUBLE_EQ(double(offered[0].total), 49.2) << "before it is taken and after";
        // The total on the return note itself is offered next to the one that will be credited,
        // since here they differ.
        EXPECT_EQ(offered[0].written, Bought(back).totals.total.first) << "the user compares both";
        const int credit = Buy(Gathering(CreditNote, {back}));
        EXPECT_DOUBLE_EQ(double(Bought(credit).totals.total.first), 49.2);
        TPurchase again = OpenPurchase(credit).value();
        CalcTotais(again);
        EXPECT_DOUBLE_EQ(double(again.doc.totals.total.first), 49.2) << "as it is stored";
        Buy(Gathering(Invoice, {guide}));
        EXPECT_NEAR(double(LoadSupplierBalances(supplier, {}).balance - before), 147.6, 1e-6);
    }
}

// Crediting at the guide's price must not rewrite the return note. Its own price of 6.10 stays
// while a credit note or an invoice holds it, and after the cancellation the stored note equals
// the one written, whether or not prices include VAT.
TEST_F(PurchasePostingTest, AReturnNoteStaysAsItWasWrittenWhateverGathersIt)
{
    for (const bool withVAT : {false, true}) {
        SCOPED_TRACE(withVAT);
        SetCompany({{"IVA_INC_FORN", withVAT}});
        const int guide = Buy(ConsignmentGuide, {{hammer, 9, 7.35L, 7.5L}});
        TPurchase note = Return(guide, 2);
        TDocLine line = note.doc.lines.rows.at(1);
        line.price.first = 6.1L;
        ASSERT_EQ(Outcome(PutPurchaseLine(note, 1, line, ask)), "ok");
        CalcTotais(note);
        const int back = Buy(note);
        const TSupplierDoc written = Bought(back);
        for (const int gathered : {back, guide}) {
            const int gatherer = Buy(Gathering(gathered == back ? CreditNote : Invoice, {gathered}));
            EXPECT_DOUBLE_EQ(double(Bought(back).lines.rows.at(1).price.first),
                             double(written.lines.rows.at(1).price.first));
            EXPECT_EQ(Outcome(CancelPurchase(gatherer)), "ok");
            EXPECT_TRUE(Bought(back) == written);
        }
    }
}

// The invoice charges 3 hammers only because a credit note gave them back. With the credit note
// cancelled, a later edit of the reference must still be accepted and keep the 29.52, rather than
// fail because the goods are no longer there to charge.
TEST_F(PurchasePostingTest, AnInvoiceCanBeCorrectedAfterTheCreditNoteOfItsGoodsIsCancelled)
{
    const int guide = Buy(ConsignmentGuide, {{hammer, 3, 8}});
    const int credit = Buy(Gathering(CreditNote, {Buy(Return(guide, 3))}));
    TPurchase invoice = Gathering(Invoice, {guide});
    ASSERT_EQ(Save(invoice), "ok");
    EXPECT_EQ(Outcome(CancelPurchase(credit)), "ok");
    invoice.doc.reference = "FT 9";
    EXPECT_EQ(Save(invoice), "ok");
    EXPECT_DOUBLE_EQ(Owed(invoice.doc.code), 29.52);
}

TEST_F(PurchasePostingTest, HalfACentOfAConsignmentCountsAsOnItsInvoice)
{
    // 45.225 and 28.785 are a little less as binary fractions.
    const struct
    {
        long double quantity, price, discount, total;
    } cases[] = {{6, 10.05, 10, 45.23}, {4, 10.1, 5, 28.79}};
    const int stamp = AddArticle("SELO", "Selo", 1, Exempt);
    for (const auto &c : cases) {
        const int guide = Buy(ConsignmentGuide, {{stamp, c.quantity, c.price, c.discount}});
        Buy(Return(guide, 1));
        EXPECT_NEAR(double(LoadSupplierBalances(supplier, {}).consignments), double(c.total), 1e-6);
        EXPECT_NEAR(Owed(Buy(Gathering(Invoice, {guide}))), double(c.total), 1e-6);
    }
}

// The rate changes between the guide and its return. The 10 pieces that stay are owed at the price
// stored with the guide, 122.65; converting 143.50 at the new rate of 1.19 would give 120.59.
TEST_F(PurchasePostingTest, WhatStaysOfAConsignmentInDollarsIsOwedAtItsPriceWhateverTheRateIsNow)
{
    SetCompany({{"IVA_INC_FORN", true}, {"NMOEDAS", 2}, {"TAXA_CAMBIO", 1.17}});
    const int guide = Buy(ConsignmentGuide, {{hammer, 700, 14.35L / 1.17L}});
    SetCompany({{"TAXA_CAMBIO", 1.19}});
    const int back = Buy(Return(guide, 690));
    // 10 x 14.35 / 1.17
    EXPECT_NEAR(double(LoadSupplierBalances(supplier, {}).consignments), 122.65, 1e-6);
    EXPECT_NEAR(Owed(Buy(Gathering(Invoice, {guide}))), 122.65, 1e-6);
    // Gathering the return for the invoice must not reduce the quantity stored on the return
    // itself.
    EXPECT_EQ(Bought(back).lines.rows.at(1).quantity, 690);
}

// They are no longer offered to one, but stored ones stay.
TEST_F(PurchasePostingTest, AReturnInAnInternalDocumentStillComesOffTheInvoice)
{
    // Unlike a credit note, an internal document gives no money back. The 4 returned hammers
    // therefore still come off the invoice, which charges 5 x 5 and 23 % = 30.75.
    const int guide = Buy(ConsignmentGuide, {{hammer, 9, 5}});
    Buy(Gathering(InternalOut, {Buy(Return(guide, 4))}));
    EXPECT_DOUBLE_EQ(double(LoadSupplierBalances(supplier, {}).consignments), 30.75);
    EXPECT_DOUBLE_EQ(double(OpenLines(guide).at(0).ToInvoice()), 5);
    const int invoice = Buy(Gathering(Invoice, {guide}));
    EXPECT_DOUBLE_EQ(Owed(invoice), 30.75);
    EXPECT_EQ(Outcome(CancelPurchase(invoice)), "ok");
    Buy(Return(guide, 5));
    EXPECT_EQ(Bought(guide).state, DocState::Closed);
}

// What is kept is worked out from the guide's prices and the quantity returned, not from the
// amounts on the return note: 5 x 8.10 and 23 % = 49.815, rounded to 49.82. Each case spoils the
// note in another way and must lead to the same invoice.
TEST_F(PurchasePostingTest, WhatWentBackIsOwedByNobodyWhateverItsNoteSays)
{
    // Eight hammers at 9.00 less 10 % and 23 %, of which five stay.
    constexpr double Kept = 49.82;
    const std::pair<const char *, std::function<void(TPurchase &)>> cases[] = {
        {"without a price",
         [](TPurchase &note) {
             note.doc.lines.rows.at(1).price = {};
             note.doc.lines.rows.at(1).subTotal = {};
         }},
        {"without a total", [](TPurchase &note) { note.doc.totals = {}; }},
        {"with other goods, added later", [this](TPurchase &note) {
             // The note is saved as it was imported first, so the wine comes in with a second save
             // of the same note. These extra goods are no part of the guide and must not lower its
             // invoice.
             EXPECT_EQ(Save(note), "ok");
             note.imported = false;
             AddItem(note, {wine, 2, 5});
         }}};
    for (const auto &[name, change] : cases) {
        SCOPED_TRACE(name);
        const int guide = Buy(ConsignmentGuide, {{hammer, 8, 9, 10}});
        TPurchase note = Return(guide, 3);
        change(note);
        Buy(note);
        EXPECT_NEAR(double(LoadSupplierBalances(supplier, {}).consignments), Kept, 1e-6);
        const int invoice = Buy(Gathering(Invoice, {guide}));
        EXPECT_NEAR(Owed(invoice), Kept, 1e-6);
        // Opened again and recalculated, the stored invoice has to come to the same total, or a
        // later edit would change it unnoticed.
        TPurchase again = OpenPurchase(invoice).value();
        CalcTotais(again);
        EXPECT_NEAR(double(again.doc.totals.total.first), Kept, 1e-6) << "as it is stored";
        EXPECT_EQ(LoadSupplierBalances(supplier, {}).consignments, 0);
    }
}

// The guide was saved with prices without VAT, and the setting changes before the invoice. Its
// lines keep the meaning they were stored with, so the totals match the guide exactly; reading
// 5.21 as a price with VAT would lower them.
TEST_F(PurchasePostingTest, GatheredLinesKeepTheirPricesWhenPricesNowIncludeVAT)
{
    const int guide = Buy(DeliveryGuide, {{wine, 30.3, 5.21}});
    SetCompany({{"IVA_INC_FORN", true}});
    EXPECT_EQ(Bought(Buy(Gathering(Invoice, {guide}))).totals, Bought(guide).totals);
}

// An article with a recycling tax brings a second line for it, which follows the goods when they
// are changed, set to 0 or deleted. The own article is marked as PRODUTOR and gets no such line,
// which makes three rows in all.
TEST_F(PurchasePostingTest, LinesAreCorrectedAndTheirTaxesFollow)
{
    const int tax = InsertRow("TAXAS_RECICL",
                              {{"TXR_ID_EMPRESA", 1},
                               {"TXR_TTXR_ID", "ER"},
                               {"TXR_CODIGO", "E1"},
                               {"TXR_DESCR", "Ecovalor de pilhas e acumuladores portáteis"},
                               {"TXR_VALOR_UNIT", 0.5},
                               {"TXR_IVA_ID", Normal}},
                              "TXR_ID");
    const int battery = AddArticle("PILHA", "Pilha", 2, Normal, {{"ART_ER_TXR_ID", tax}});
    const int own = AddArticle("LANTERNA", "Lanterna", 2, Normal, {{"ART_ER_TXR_ID", tax}, {"PRODUTOR", true}});
    TPurchase purchase = Purchase(Invoice, {{battery, -4, 1, 150}, {own}});
    // A reference to the live rows, so the checks below see each change that the calls make to the
    // purchase.
    const std::vector<TDocLine> &rows = purchase.doc.lines.rows;
    ASSERT_EQ(rows.size(), 3u);
    // Typed values are put right: a discount of 150 becomes 100, and -4 pieces count as 4, which
    // at 0.50 each makes a tax of 2.
    EXPECT_EQ(rows[0].discounts[0], 100);
    EXPECT_EQ(rows[1].subTotal.first, 2);
    SetQuantity(purchase, 0, 0);
    EXPECT_TRUE(rows[1].IsText());
    SetQuantity(purchase, 2, 0);
    // Setting 0 again has to be harmless, also for goods without a tax line.
    SetQuantity(purchase, 2, 0);

    TDocLine line = rows[0];
    line.quantity = 3;
    // No VAT rate is 17 %, so the line cannot be accepted until the user picks one. Cancelling
    // refuses the line; choosing the reduced rate makes it 6. The tax line comes back with the
    // goods: 3 x 0.50 = 1.50.
    line.vat.rate = 17;
    ask.Expect("IVA", TScriptedAsk::Cancel);
    EXPECT_EQ(Outcome(PutPurchaseLine(purchase, 0, line, ask)), "É obrigatório indicar uma taxa de IVA");
    ask.Expect("IVA", QString::number(Reduced));
    EXPECT_EQ(Outcome(PutPurchaseLine(purchase, 0, line, ask)), "ok");
    EXPECT_EQ(rows[0].vat.rate, 6);
    EXPECT_EQ(Bought(Buy(purchase)).lines.rows.at(1).subTotal.first, 1.5);
    // The tax line goes with its goods, which leaves the lantern alone.
    DeletePurchaseLine(purchase, 0);
    EXPECT_EQ(rows.size(), 1u);
}

// Releasing the goods from an invoice has to release their recycling tax too. Only the bread is
// charged at first, 1.06, and the next invoice finds both the batteries and their tax: 8 x (2 +
// 0.25) and 23 % = 22.14.
TEST_F(PurchasePostingTest, GoodsThatLeaveAnInvoiceTakeTheirTaxAlong)
{
    const int tax = InsertRow("TAXAS_RECICL",
                              {{"TXR_ID_EMPRESA", 1},
                               {"TXR_TTXR_ID", "ER"},
                               {"TXR_CODIGO", "E2"},
                               {"TXR_DESCR", "Ecovalor"},
                               {"TXR_VALOR_UNIT", 0.25},
                               {"TXR_IVA_ID", Normal}},
                              "TXR_ID");
    const int battery = AddArticle("PILHA", "Pilha", 2, Normal, {{"ART_ER_TXR_ID", tax}});
    const int guide = Buy(DeliveryGuide, {{battery, 8, 2}, {bread, 1, 1}});
    TPurchase invoice = Gathering(Invoice, {guide});
    ReleaseLines(invoice, {Bought(guide).lines.rows.at(0).code});
    CalcTotais(invoice);
    EXPECT_DOUBLE_EQ(Owed(Buy(invoice)), 1.06);
    // 8 x 2.25 and 23 %.
    EXPECT_DOUBLE_EQ(Owed(Buy(Gathering(Invoice, {guide}))), 22.14);
}

// A label is printed for each piece, so only the 3 hammers are queued: 2.5 loaves are no whole
// number and 0 bottles need none. QueueLabels returns how many lines it has queued, not how many
// labels.
TEST_F(PurchasePostingTest, LabelsAreQueuedForWholeUnits)
{
    const TPurchase purchase = Purchase(Invoice, {{hammer, 3}, {bread, 2.5}, {wine, 0}});
    const int priceList = LoadPriceLists().first().priceList;
    EXPECT_EQ(QueueLabels(purchase.doc.lines, {priceList, TReferenceKind::Barcode, true}), 1);
    SetCompany({{"IVA_INC", true}});
    EXPECT_EQ(QueueLabels(purchase.doc.lines, {priceList, TReferenceKind::Internal, false}), 1);
    QStringList queue;
    for (const TRow &row : ReadRows("SELECT * FROM AUX_BARRAS WHERE ORIGEM = 'EF' ORDER BY ID"))
        queue << row.Text("REFERENCIA") + ' ' + row.Text("QTD") + ' ' + row.Text("PRECO1");
    // The last flag asks for the price with VAT. The sale price of 10 is net at first, which gives
    // 12.30 on the label; once sale prices include VAT, the same 10 without it is 8.13.
    EXPECT_EQ(queue, QStringList({"5601234567892 3 12.3", "MARTELO 3 8.13"}));

    const int guide = Buy(ConsignmentGuide, {{hammer, 9}, {bread, 2}});
    Buy(Return(guide, 4));
    // Adds to the queue that is there already: 3 + 3 from before, 9 - 4 = 5 hammers and 2 loaves.
    QueueLabels(Gathering(Invoice, {guide}).doc.lines, {priceList, TReferenceKind::Internal, true});
    EXPECT_EQ(ReadValue("SELECT SUM(QTD) FROM AUX_BARRAS WHERE ORIGEM = 'EF'").toInt(), 3 + 3 + 5 + 2)
        << "what went back needs none";
}

// Rounding the halves of both net amount and VAT upwards would make 1.38 + 0.06 = 1.44. The
// invoice must come to the 0.70 + 0.73 of the notes it gathers, and the supplier's volume must not
// count notes and invoice both.
TEST_F(PurchasePostingTest, GuidesWithVATInTheirPricesAddUpOnTheirInvoice)
{
    // Of 1.43 at 4 % the net amount is 1.375 and the VAT 0.055.
    SetCompany({{"IVA_INC_FORN", true}});
    UpdateRow("IVAS", {{"IVA_ID", Reduced}}, {{"IVA_TAX", 4}});
    const int first = Buy(DebitNote, {{bread, 1, 0.7L}}), second = Buy(DebitNote, {{bread, 1, 0.73L}});
    const int invoice = Buy(Gathering(Invoice, {first, second}));
    EXPECT_DOUBLE_EQ(Owed(invoice), 1.43);
    EXPECT_DOUBLE_EQ(double(LoadSupplierBalances(supplier, {}).balance), 1.43);
    EXPECT_DOUBLE_EQ(double(LoadSupplierBalances(supplier, {}).volume), 1.43) << "nothing is bought twice";
}
