/*
 * Checks how the stock of an article is divided into batches and an undistributed rest, which
 * works out here as the stock minus what the batches hold, a negative batch counting as goods it
 * owes. The tests buy, sell, move, correct and cancel, starting from a wine stock of 100 unless
 * they set another, and then compare batches, rest and stock. Two of them work through the
 * distribution window. Expected questions and inputs are registered before the click or posting
 * that raises them.
 */
#include "purchases/batches/distlotesdlg.h"
#include "purchases/purchaseimport.h"
#include "tests/purchases/suppliers.h"
#include "tests/support/typing.h"

using testing::HasSubstr;

class Batches : public SuppliersTest
{
protected:
    // Starts from a new TBatchMove on each call, so nothing is unconfirmed and a repeated move is
    // a new one. Tests of a retry keep their own, as MoveBetweenBatches sets storedBefore in it.
    static TVerdict Move(int article, int from, int to, long double quantity)
    {
        TBatchMove move{article, from, to};
        return MoveBetweenBatches(move, quantity);
    }

    int first = NewBatch(wine);
    int second = NewBatch(wine);
};

// The rows run in order on the same stock. Moving 60.1 of 100 leaves 39.9, so 40 is refused, and a
// batch of bread is refused for wine as if it were inactive.
TEST_F(Batches, MoveOnlyWhatIsThere)
{
    const int foreign = NewBatch(bread);
    const struct
    {
        int from, to;
        long double quantity;
        const char *outcome;
    } moves[] = {{Undistributed, first, 60.1, "ok"},
                 {Undistributed, second, 40, "disponível: 39,9"},
                 {Undistributed, second, -1, "zero"},
                 {first, second, 0, "zero"},
                 {first, second, 60.2, "disponível: 60,1"},
                 {first, foreign, 1, "inativado"},
                 {first, second, 0.3, "ok"},
                 {second, Undistributed, 0.1, "ok"},
                 {second, first, 0.2, "ok"}};
    for (const auto &move : moves) {
        SCOPED_TRACE(double(move.quantity));
        EXPECT_THAT(Outcome(Move(wine, move.from, move.to, move.quantity)), HasSubstr(move.outcome));
    }
    // 0.3 - 0.1 - 0.2 must end as exactly 0, though binary fractions can leave a remainder. Moves
    // do not touch the stock.
    EXPECT_EQ(Held(first), 60);
    EXPECT_EQ(Held(second), 0);
    EXPECT_EQ(Stock(wine), 100);
}

TEST_F(Batches, AMoveThatALostServerCommittedIsNotMadeAgain)
{
    ASSERT_EQ(Outcome(Move(wine, Undistributed, first, 30)), "ok");
    TBatchMove move{wine, Undistributed, first};
    // Each pair holds source and target: 100 and 0 before the move, 70 and 30 after it. The
    // current quantities equal the second pair, so the move counts as stored and is not repeated.
    move.unconfirmed = {{100, 0}, {70, 30}};
    EXPECT_EQ(Outcome(MoveBetweenBatches(move, 30)), "ok");
    EXPECT_TRUE(move.storedBefore);
    EXPECT_EQ(Held(first), 30);

    // The sale leaves first at 30 - 31 = -1 and the rest at 69 + 1 = 70. That fits neither pair,
    // so it cannot be decided whether the move was stored.
    ask.Expect("Existem apenas");
    Issue(ClientType::Invoice, bakery, {{.article = wine, .quantity = 31, .batch = first}});
    EXPECT_THAT(Outcome(MoveBetweenBatches(move, 30)), HasSubstr("Confirme nas quantidades"));

    move = {.article = wine, .from = Undistributed, .to = second, .unconfirmed = {{{70, 0}, {40, 30}}}};
    EXPECT_EQ(Outcome(MoveBetweenBatches(move, 30)), "ok");
    EXPECT_FALSE(move.storedBefore);
    EXPECT_EQ(Held(second), 30) << "it had not reached the server";

    TBatch batch = BlankBatch(wine);
    ASSERT_EQ(Outcome(SaveBatch(batch, 10)), "ok");
    // Makes the batch look unsaved and keeps its id as the unconfirmed one. The second save must
    // find that row and take its id back, not add another 10.
    batch.unconfirmed = std::exchange(batch.id, 0);
    ASSERT_EQ(Outcome(SaveBatch(batch, 10)), "ok");
    EXPECT_EQ(batch.id, batch.unconfirmed);
    EXPECT_EQ(Held(batch.id), 10);
}

TEST_F(Batches, AnInactiveOneHoldsNothing)
{
    ask.Expect("Existem apenas");
    Issue(ClientType::Invoice, bakery, {{.article = wine, .quantity = 3, .batch = first}});
    EXPECT_EQ(Held(first), -3);
    // Deactivating drops the debt of 3, so the rest goes from 97 + 3 = 100 to 97.
    EXPECT_EQ(Outcome(DeactivateBatch(wine, first)), "ok");
    EXPECT_EQ(Held(first), 0);
    EXPECT_EQ(UndistributedQuantity(wine), 97);
    EXPECT_NE(Outcome(Move(wine, Undistributed, first, 1)), "ok");

    Buy(SupplierType::Invoice, {{.article = wine, .quantity = 2, .batch = second}});
    EXPECT_THAT(Outcome(DeactivateBatch(wine, second)), HasSubstr("não foi inativado"));
}

TEST_F(Batches, ACorrectionLeavesGoodsWhereTheyWereMovedMeanwhile)
{
    const int invoice = Buy(SupplierType::Invoice, {{.article = wine, .quantity = 9, .batch = first}});
    ASSERT_EQ(Outcome(Move(wine, first, second, 9)), "ok");
    ASSERT_EQ(Outcome(DeactivateBatch(wine, first)), "ok");
    // Reopens the same invoice each time, so the quantity replaces the previous one and does not
    // add to it.
    const auto correct = [&](long double quantity) {
        TPurchase purchase = OpenPurchase(invoice, true).value();
        purchase.doc.reference += "A";
        SetQuantity(purchase, 0, quantity);
        Buy(purchase);
        return std::tuple(Held(first), Held(second), double(UndistributedQuantity(wine)), Stock(wine));
    };
    EXPECT_EQ(correct(9), std::tuple(0, 9, 100, 109));
    // The 2 fewer come out of the rest, 100 to 98, and not out of second, where the goods went.
    EXPECT_EQ(correct(7), std::tuple(0, 9, 98, 107)) << "nothing is taken from an inactive batch";
}

TEST_F(Batches, AnInactiveOneOwesWhatACorrectionTakesAndNowhereLiesUndistributed)
{
    // Without other stock the rest is 0 once the goods are moved, so a correction can take nothing
    // there and the inactive batch goes negative.
    SetArticle(wine, {{"STOCK_EXISTENTE", 0}});
    const int invoice = Buy(SupplierType::Invoice, {{.article = wine, .quantity = 9, .batch = first}});
    ASSERT_EQ(Outcome(Move(wine, first, second, 9)), "ok");
    ASSERT_EQ(Outcome(DeactivateBatch(wine, first)), "ok");
    const auto correct = [&](int batch, long double quantity) {
        TPurchase purchase = OpenPurchase(invoice, true).value();
        purchase.doc.lines.rows[0].batch = batch;
        SetQuantity(purchase, 0, quantity);
        Buy(purchase);
        return std::tuple(Held(first), Held(second), double(UndistributedQuantity(wine)), Stock(wine));
    };
    EXPECT_EQ(correct(first, 7), std::tuple(-2, 9, 0, 7));
    EXPECT_EQ(correct(first, 9), std::tuple(0, 9, 0, 9));
    // Changing the batch of the line takes 9 from first and adds 9 to second; changing it back
    // undoes both.
    EXPECT_EQ(correct(second, 9), std::tuple(-9, 18, 0, 9));
    EXPECT_EQ(correct(first, 9), std::tuple(0, 9, 0, 9));
}

// The invoice brings 5 to the inactive batch and 7 to the active one. Emptying the former makes
// the rest 5 plus the undistributed of the case. Cancelling takes 7 from the active batch and 5
// from the rest; with -2 the rest has just 3, so 2 are owed.
TEST_F(Batches, AnInactiveOneOwesOnlyWhatTheOthersOfItsDocumentLeaveMissing)
{
    const struct
    {
        const char *name;
        long double undistributed;  // besides what the inactive one brought
        double owed, left;
    } cases[] = {{"all of it lies there", 0, 0, 0}, {"more lies there", 4, 0, 4}, {"a part was sold", -2, 2, 0}};
    for (const auto &c : cases) {
        for (const bool madeFirst : {true, false}) {
            SCOPED_TRACE(std::string(c.name) + (madeFirst ? ", made first" : ", made last"));
            const int inactive = madeFirst ? first : second;
            const int active = madeFirst ? second : first;
            SetArticle(wine, {{"STOCK_EXISTENTE", 0}});
            const int invoice = Buy(SupplierType::Invoice, {{.article = wine, .quantity = 5, .batch = inactive},
                                                            {.article = wine, .quantity = 7, .batch = active}});
            ASSERT_EQ(Outcome(EmptyBatch(wine, inactive)), "ok");
            ASSERT_EQ(Outcome(DeactivateBatch(wine, inactive)), "ok");
            SetArticle(wine, {{"STOCK_EXISTENTE", 12 + c.undistributed}});
            EXPECT_EQ(Outcome(CancelPurchase(invoice)), "ok");
            EXPECT_EQ(Held(inactive), -c.owed);
            EXPECT_EQ(Held(active), 0);
            EXPECT_EQ(UndistributedQuantity(wine), c.left);
            // The next round uses the same two batches, which may now be inactive or negative.
            ExecSQL("UPDATE LOTES_DUMP SET LOTE_QTD = 0, ACTIVO = 'S'");
        }
    }
}

TEST_F(Batches, GoodsOfAnInactiveOneGoBackFromWhereTheyLie)
{
    const int guide = Buy(SupplierType::ConsignmentGuide, {{.article = wine, .quantity = 14, .batch = first}});
    ASSERT_EQ(Outcome(EmptyBatch(wine, first)), "ok");
    ASSERT_EQ(Outcome(DeactivateBatch(wine, first)), "ok");
    const auto undistributed = UndistributedQuantity(wine);
    TPurchase note = Purchase(SupplierType::ReturnNote, {});
    ImportConsignment(note, guide);
    SetQuantity(note, 1, 0.25);
    const int back = Buy(note);
    const auto batch = [this] {
        return ReadValue("SELECT ACTIVO || CAST(LOTE_QTD AS NUMERIC(9, 2)) FROM LOTES_DUMP WHERE ID_LOTES_DUMP = :LOTE",
                         {{"LOTE", first}})
            .toString();
    };
    EXPECT_EQ(batch(), "N0.00");
    EXPECT_EQ(UndistributedQuantity(wine), undistributed - 0.25);
    // The return took its 0.25 from the rest, as the batch was empty. Cancelling puts it in the
    // batch of the line and makes that active again, so the rest stays 0.25 lower.
    EXPECT_EQ(Outcome(CancelPurchase(back)), "ok");
    EXPECT_EQ(batch(), "S0.25") << "what comes in is in its batch again";
    EXPECT_EQ(UndistributedQuantity(wine), undistributed - 0.25);
}

TEST_F(Batches, TakeNoMoreThanThereIsWhereOneOwesGoods)
{
    SetArticle(wine, {{"STOCK_EXISTENTE", 0}});
    const int purchase = Buy(SupplierType::Invoice, {{.article = wine, .quantity = 8, .batch = first}});
    ASSERT_EQ(Outcome(EmptyBatch(wine, first)), "ok");
    // The 8 already lie in the rest, so cancelling leaves first at -8 and the rest at 8. The next
    // 3 make it 11, of which 8 are kept for first and 3 are available to other batches.
    ASSERT_EQ(Outcome(CancelPurchase(purchase)), "ok");
    Buy(SupplierType::Invoice, {{wine, 3}});
    EXPECT_EQ(Held(first), -8);

    EXPECT_THAT(
        Outcome(Move(wine, Undistributed, second, 11)),
        HasSubstr(
            "disponível: 3.\r\rO que está por distribuir falta em lotes com quantidade negativa, a repor primeiro: \"Lote Firme\" (-8)."));
    EXPECT_EQ(Outcome(Move(wine, Undistributed, second, 1)), "ok");
    TBatch added = BlankBatch(wine);
    // A new batch is not refused when it asks for too much: it gets the 2 still available, and
    // taken says so.
    EXPECT_EQ(Outcome(SaveBatch(added, 11)), "ok");
    EXPECT_EQ(added.taken, 2);
    EXPECT_THAT(Outcome(Move(wine, Undistributed, second, 1)), HasSubstr("disponível: 0."));
    EXPECT_EQ(Outcome(Move(wine, Undistributed, first, 8)), "ok") << "what it owes";
    EXPECT_EQ(UndistributedQuantity(wine), 0);
}

TEST_F(Batches, OneThatOwesGoodsIsNamedToWhoeverFillsAnother)
{
    SetArticle(wine, {{"STOCK_EXISTENTE", 4}});
    // Written directly to the table. The rest is 4 - (-7 + 4) = 7, and L1 owes that much, so L2
    // can get nothing.
    UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", first}}, {{"LOTE_QTD", -7}, {"REFERENCIA_LOTE", "L1"}});
    UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", second}}, {{"LOTE_QTD", 4}, {"REFERENCIA_LOTE", "L2"}});
    TDistLotesDlg window;
    window.show();
    Click(window.btAtualizar);
    ClickRow(window.DBGrid2, 1);
    ASSERT_EQ(window.DBGrid2->Key(), second);

    answers.Expect(
        "Não há quantidade para o lote \"L2 Lote Firme\".\r\rO que está por distribuir falta em lotes com"
        " quantidade negativa, a repor primeiro: \"L1 Lote Firme\" (-7).");
    Click(window.ADD);
    // No row is clicked in between: the window has gone to the batch that owes goods by itself and
    // offers the 7.
    ExpectInput("para o Lote \"L1 Lote Firme\"", "7", "7");
    Click(window.ADD);
    EXPECT_EQ(Shown(window.DBGrid1, {3, 4}), "4 0");
    EXPECT_EQ(Shown(window.DBGrid2, {4}), "0; 4");
}

// The rest is 5 - (-6 - 2 + 10) = 3 against a debt of 8, so the third batch gets 0, not a negative
// figure. A batch that owes can take up to its own debt whatever the other owes: second takes 2,
// and first the remaining 1 of its 6.
TEST_F(Batches, OfTwoThatOweGoodsEachTakesWhatThereIs)
{
    SetArticle(wine, {{"STOCK_EXISTENTE", 5}});
    const std::pair<int, double> held[] = {{first, -6}, {second, -2}, {NewBatch(wine), 10}};
    for (const auto &[batch, quantity] : held)
        UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", batch}}, {{"LOTE_QTD", quantity}});
    EXPECT_THAT(Outcome(Move(wine, Undistributed, held[2].first, 1)), HasSubstr("disponível: 0."));
    EXPECT_THAT(Outcome(Move(wine, Undistributed, second, 3)), HasSubstr("disponível: 2."));
    EXPECT_EQ(Outcome(Move(wine, Undistributed, second, 2)), "ok");
    EXPECT_EQ(Outcome(Move(wine, Undistributed, first, 1)), "ok");
    EXPECT_EQ(UndistributedQuantity(wine), 0);
}

// Blank texts and null dates are skipped, and a batch with neither gets a fixed name. The position
// of a date decides its label, so the second one is Dt.Valid. even when the first is null.
TEST(BatchText, JoinsTheValues)
{
    EXPECT_EQ(BatchText({.texts = {" "}}), "Lote Firme");
    EXPECT_EQ(BatchText({.texts = {"Tinto", "", "Douro"}, .dates = {QDate(2026, 1, 5)}}),
              "Tinto Douro  Dt.: 05-01-2026");
    EXPECT_EQ(BatchText({.dates = {QDate(), QDate(2027, 1, 5)}}), "Dt.Valid.: 05-01-2027");
}

TEST_F(Batches, InTheirWindow)
{
    // LOTE_DESC2 is not set, so the second value has no name and its field is hidden in the
    // properties window.
    InsertRow("LOTES_DESC",
              {{"ID_LOTE", CurrentBatchType(wine)}, {"LOTE_DESC1", "Cor"}, {"LOTE_DESC3", "Casta & ano"}});
    const int cellar =
        InsertRow("ARMAZENS", {{"ID_EMPRESA", 1}, {"CODIGO", "C"}, {"DESCRICAO", "Cave"}}, "CODIGO_ARMAZEM");
    InsertRow("LOCALIZACOES", {{"ID_EMPRESA", 1}, {"CODIGO_ARMAZEM", cellar}, {"DESCRICAO", "Estante 1"}});
    NewBatch(bread);
    TDistLotesDlg window;
    window.show();
    Click(window.btAtualizar);
    EXPECT_EQ(Shown(window.DBGrid1, {0, 4}), "PAO 100; VINHO 100");
    for (const auto &[typed, found] : {std::pair("pa", "PAO 100"), {"vi", "VINHO 100"}}) {
        Click(window.FPesquisa);
        TypeInto(&window, QString(typed) + "\n");
        EXPECT_EQ(Shown(window.DBGrid1, {0, 4}), found);
    }
    for (const auto &[typed, focused] :
         {std::pair<const char *, QWidget *>{"vo", window.FPesquisa}, {"vi", window.DBGrid1}}) {
        Type(window.FPesquisa, typed);
        QTest::keyClick(window.FPesquisa, Qt::Key_Return);
        EXPECT_EQ(window.focusWidget(), focused) << typed;
    }
    EXPECT_FALSE(window.TRANSFERIR->isEnabled());

    // One click leads through both inputs: 101 exceeds the 100 available, and the second input
    // starts from the refused 101.
    ExpectInput("do artigo \"Vinho tinto\" para o Lote \"Lote Firme\"", "100", "101");
    answers.Expect("superior à disponível: 100");
    ExpectInput("para o Lote", "101", "30");
    Click(window.ADD);
    EXPECT_EQ(Shown(window.DBGrid1, {0, 4}), "VINHO 70");

    answers.Expect("Deseja Criar um Novo Lote?", "Sim");
    ExpectWindow<TPropLoteDlg>("Propriedades do Lote", [this](TPropLoteDlg &batch) {
        EXPECT_FALSE(batch.Valores[1]->isVisible());
        EXPECT_EQ(batch.Quantidade->Value(), 70);
        Type(batch.Referencia, "L7");
        Choose(batch.Armazem, "Cave");
        Choose(batch.Localizacao, "Estante 1");
        Type(batch.Valores[0], "Tinto");
        Type(batch.Valores[2], "Engano");
        Click(batch.btLimpar);
        Type(batch.Datas[1], "31-12-30");
        Type(batch.Quantidade, "500");
        SavePicture(&batch, "batch-properties");
        // Another batch takes the reference while the window is open, so the check must read the
        // database on saving. It ignores case, and after Não the window stays open with the
        // reference selected.
        UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", second}}, {{"REFERENCIA_LOTE", "l7"}});
        answers.Expect("já tem um lote com a referência \"L7\"", "Não");
        Click(batch.btGuardar);
        EXPECT_EQ(batch.Referencia->selectedText(), "L7");
        UpdateRow("LOTES_DUMP", {{"ID_LOTES_DUMP", second}}, {{"REFERENCIA_LOTE", ""}});
        answers.Expect("fica com 70 e não com 500");
        Click(batch.btGuardar);
    });
    Click(window.NEW);
    EXPECT_EQ(Shown(window.DBGrid2, {0, 1, 2, 3, 4}),
              "Lote Firme 30; Lote Firme 0; L7 Tinto Dt.Valid.: 31-12-2030 Cave Estante 1 70");
    EXPECT_FALSE(window.ADD->isEnabled());

    // From the one that was marked first, and again.
    ClickRow(window.DBGrid2, 2);
    ClickRow(window.DBGrid2, 1, Qt::ControlModifier);
    // The marks must survive the first transfer, as no row is clicked again: 70 - 5 = 65 is
    // offered next.
    for (const char *held : {"70", "65"}) {
        ExpectInput("do Lote \"L7 Tinto", held, "5");
        Click(window.TRANSFERIR);
    }
    EXPECT_EQ(Held(second), 10);
    SavePicture(&window, "batch-distribution");

    ClickRow(window.DBGrid2, 0);
    // The first click returns the 30 to the rest, the second deactivates the empty batch. It then
    // leaves the grid, so row 1 becomes L7.
    answers.Expect("para a quantidade a distribuir", "Sim");
    Click(window.KILL);
    answers.Expect("Inativar lote?", "Sim");
    Click(window.KILL);
    EXPECT_EQ(Shown(window.DBGrid2, {4}), "10; 60");

    ClickRow(window.DBGrid2, 1);
    ExpectWindow<TPropLoteDlg>("Propriedades do Lote", [](TPropLoteDlg &batch) {
        EXPECT_EQ(batch.Localizacao->currentText(), "Estante 1");
        // Clearing the warehouse must clear the location as well, while the quantity stays 60.
        QTest::keyClick(batch.Armazem, Qt::Key_Delete);
        Click(batch.btGuardar);
    });
    Click(window.PROP);
    EXPECT_EQ(Count("LOTES_DUMP WHERE REFERENCIA_LOTE = 'L7' AND LOTE_QTD = 60 AND LOTE_LOCALIZACAO IS NULL"), 1);
    EXPECT_EQ(Shown(window.DBGrid1, {3, 4}), "100 30");
}
