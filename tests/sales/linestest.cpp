/*
 * Tests what happens to the lines of a sale as they are inserted, changed, exempted from VAT and
 * deleted. The fixture holds one sale: Insert and Change work on it through the same calls that
 * the tests use directly, and Lines turns its rows into texts to compare. Questions are answered
 * by a script, so a test queues its answers with ask.Expect, in the order they will be asked,
 * before the call that raises them. Row numbers count taxes and parts of compositions too, and
 * shift when lines are inserted or deleted.
 */
#include "masterdata/articles/batches.h"
#include "sales/articlefit.h"
#include "sales/pendingbills.h"
#include "tests/sales/business.h"

#include <gmock/gmock.h>

using namespace ClientType;

class SaleLineTest : public BusinessTest
{
protected:
    // "description quantity x price @ rate" of each line; "+" marks a tax and ">" a part of a composition.
    QStringList Lines() const
    {
        // The tax is tested first, so the tax of a part in a composition shows "+" and not ">".
        // Texts show no amounts, whatever their quantity.
        QStringList texts;
        for (const TDocLine &line : sale.doc.lines.rows) {
            QString text = (line.IsEcoTax()               ? "+"
                            : line.kind != TLineKind::Own ? ">"
                                                          : "")
                           + line.description.trimmed();
            if (!line.IsText())
                text += QString::asprintf(" %Lg x %.4Lg @ %Lg", line.quantity, line.price.first, line.vat.rate);
            texts << text;
        }
        return texts;
    }
    TInsertedLine Insert(int article) { return InsertArticleLine(sale, {.key = {article}}, ask); }
    TVerdict Change(int row, const std::function<void(TDocLine &)> &change)
    {
        // Edits a copy and hands it in as if typed, so a refused change leaves the row to
        // PutSaleLine. An empty verdict means that the line was accepted.
        TDocLine line = sale.doc.lines.rows.at(row);
        change(line);
        return PutSaleLine(sale, row, line, ask);
    }

    // Made before the body of the test runs. A test that changes whether prices include VAT has to
    // make the sale again afterwards.
    TSale sale = NewSale({}, ask);
};

// Each case types something into the same good line and states what should be left of it after
// CheckSaleLine. The limits come from the first lines: a discount of at most 20 for the hammer,
// and an exchange rate of 200 that ties the second price to the first.
TEST_F(SaleLineTest, ValuesAreBroughtWithinTheirLimits)
{
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ART_DESC_MAX", 20}});
    sale.doc.lines.pricing.exchangeRate = 200;
    Insert(hammer);
    const TDocLine good = sale.doc.lines.rows[0];
    using TChange = std::function<void(TDocLine &)>;
    const TChange same = [](TDocLine &) {};
    // The typed change, the line it should become, and the questions on the way with their
    // answers. Discounts are limited one by one: {30, -5, 15} becomes {20, 0, 15}, although their
    // sum is still above 20. Where a question is listed twice, the first answer was not accepted:
    // "IVA" is no reason for withholding, "irc" is, and is stored as "IRC".
    const struct
    {
        const char *name;
        TChange typed, expected;
        std::vector<std::pair<const char *, const char *>> dialogue = {};
    } cases[] = {
        {"a barcode as the quantity", [](auto &l) { l.quantity = 2e9; }, same, {{"Quantidade indicada", "Não"}}},
        {"a barcode as the price",
         [](auto &l) { l.price.first = 2e9; },
         [](auto &l) { l.price = {}; },
         {{"Valor unitário", "Não"}}},
        {"each discount for itself", [](auto &l) { l.discounts = {30, -5, 15}; },
         [](auto &l) { l.discounts = {20, 0, 15}; }},
        {"free text has no maximum", [](auto &l) { l.article = 0, l.discounts[0] = 150; },
         [](auto &l) { l.article = 0, l.reference = "", l.discounts[0] = 100; }},
        {"no negative quantity", [](auto &l) { l.quantity = -3; }, [](auto &l) { l.quantity = 3; }},
        {"words may be added", [](auto &l) { l.description = "MARTELO DE ORELHAS, 2 kg"; },
         [](auto &l) { l.description = "MARTELO DE ORELHAS, 2 kg"; }},
        {"but not replaced", [](auto &l) { l.description = "Anilha"; }, same},
        {"a deleted article leaves the text", [](auto &l) { l.article = 999; }, [](auto &l) { l.article = 999; }},
        {"a rate has no exemption", [](auto &l) { l.vat = {23, "Isento", "M07"}; }, same},
        {"a rate of another region",
         [](auto &l) { l.vat = {22}; },
         [](auto &l) { l.vat = {22, "", "", "PT-MA"}; },
         {{"IVA", "6"}}},
        {"0 needs its reason",
         [](auto &l) { l.vat = {}; },
         [](auto &l) { l.vat = {0, "Isento artigo 9.º do CIVA", "M07", "PT"}; },
         {{"IVA", "10"}}},
        {"what is not taxed always passes", [](auto &l) { l.vat = {0, "Caução", "M99"}; },
         [](auto &l) { l.vat = {0, "Caução", "M99", "PT"}; }},
        {"withholding asks until it knows why",
         [](auto &l) { l.withholding = 25; },
         [](auto &l) { l.withholding = 25, l.withholdingCode = "IRC"; },
         {{"retenção", "IVA"}, {"retenção", "irc"}}},
        {"or is given up", [](auto &l) { l.withholding = 25; }, same, {{"retenção", "Cancelar"}}},
        {"none on a negative price", [](auto &l) { l.withholding = 25, l.withholdingCode = "IRS", l.price.first = -1; },
         [](auto &l) { l.price = {-1, -200}; }},
        {"an import keeps its old rate and what was open",
         [](auto &l) { l.source = {4, 4, 9, 5}, l.quantity = 8, l.vat = {21}; },
         [](auto &l) { l.source = {4, 4, 9, 5}, l.quantity = 5, l.vat = {21}; },
         {{"só resta a quantidade 5", ""}}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TDocLine typed = good, expected = good;
        c.typed(typed);
        c.expected(expected);
        // Works out the amounts of the expected line, so the cases state just what is typed and
        // the whole line can still be compared.
        Faz_Total(expected, sale.doc.lines.pricing);
        for (const auto &[question, answer] : c.dialogue)
            ask.Expect(question, answer);
        EXPECT_EQ(Outcome(CheckSaleLine(sale, typed, ask)), "ok");
        EXPECT_TRUE(typed == expected);
    }

    // Typed in the second currency, the price sets the first: 500 / 200 = 2.5, for a quantity of
    // 1.
    TDocLine line = good;
    line.price.second = 500;
    CheckSaleLine(sale, line, ask, TTypedPrice::Second);
    EXPECT_EQ(line.subTotal, (TMoney{2.5, 500}));
}

// A rate of 0 needs a reason, and choosing it needs permission. When that is denied the change is
// refused, the verdict names the field to return to, and the total stays at 10 x 1.23 = 12.3.
TEST_F(SaleLineTest, WhoMayNotChooseARateGetsHisLineBack)
{
    Insert(hammer);
    sale.mayChangePrices = false;
    ask.Expect("Alterar IVA", TScriptedAsk::No);
    const TVerdict refusal = Change(0, [](TDocLine &line) { line.vat = {}; });
    ASSERT_EQ(Outcome(refusal), "É obrigatório indicar uma taxa de IVA");
    EXPECT_EQ(refusal->control, "IVA");
    EXPECT_EQ(sale.doc.totals.total.first, 12.3);

    // With a single reason left there is nothing to choose, so the line takes M10 with no question
    // scripted, even for a user who may not change prices.
    ExecSQL("DELETE FROM IVAS WHERE IVA_TAX = 0 AND IVA_TXT_IVAISE_COD <> 'M10'");
    EXPECT_FALSE(Change(0, [](TDocLine &line) { line.vat = {}; }));
    EXPECT_EQ(sale.doc.lines.rows[0].vat.exemptionCode, "M10");
}

// Permission is asked before the rate. Denied, the total stays 2 x 1.06 + 10 x 1.23 = 14.42;
// granted, it drops to the net 2 + 10 = 12.
TEST_F(SaleLineTest, WhoMayNotChangeVATDoesNotTakeItOffTheWholeSale)
{
    Insert(bread);
    Insert(hammer);
    sale.mayChangePrices = false;
    ask.Expect("Alterar IVA", TScriptedAsk::No);
    EXPECT_FALSE(DeclareExempt(sale, ask));
    EXPECT_EQ(sale.doc.totals.total.first, 14.42);
    ask.Expect("Alterar IVA");
    ask.Expect("IVA", QString::number(Exempt));
    EXPECT_TRUE(DeclareExempt(sale, ask));
    EXPECT_EQ(sale.doc.totals.total.first, 12);
}

// Wine gets {10, 5, 0}: the client's 10 and not the 30 typed on the bread, the 5 because the
// second discount is marked as repeated, and nothing for the third, which is not. Row 2 is the
// hammer's recycling tax, which takes no discount.
TEST_F(SaleLineTest, NewLinesTakeTheClientsOrTheRepeatedDiscounts)
{
    Carrega_Cliente(sale, AddClient("Revenda", FinalConsumerNIF, {{"DESCONTO", 10}}), ask);
    AddEcoTax(hammer, "ER", "REEE", 1);
    Insert(bread);
    Change(0, [](TDocLine &line) { line.discounts = {30, 5, 2}; });
    sale.discounts[1].repeated = true;
    Insert(hammer);
    Insert(wine);
    EXPECT_EQ(sale.doc.lines.rows[2].discounts, (std::array<long double, 3>{}));
    EXPECT_EQ(sale.doc.lines.rows[3].discounts, (std::array<long double, 3>{10, 5, 0}));
}

TEST_F(SaleLineTest, RecyclingTaxesFollowTheirArticle)
{
    AddEcoTax(hammer, "ER", "REEE", 1);
    AddEcoTax(hammer, "EV", "Pilhas", 0.5);
    AddEcoTax(wine, "EV", "Vidro", 0.02);
    Insert(hammer);
    Insert(wine);
    // A quantity of 0 turns the article and its taxes into texts but keeps their rows, so that a
    // later quantity can bring them back. The taxes stand in another order than they were added.
    Change(0, [](TDocLine &line) { line.quantity = 0; });
    EXPECT_EQ(Lines().mid(0, 3), QStringList({"Martelo de orelhas", "+Pilhas", "+REEE"}));
    Change(0, [](TDocLine &line) { line.quantity = 5, line.vat = {23}, line.price.first = 10; });
    EXPECT_EQ(Lines(), QStringList({"Martelo de orelhas 5 x 10 @ 23", "+Pilhas 5 x 0.5 @ 23", "+REEE 5 x 1 @ 23",
                                    "Vinho tinto 1 x 5 @ 13", "+Vidro 1 x 0.02 @ 23"}));
    // A tax can be deleted by itself, which leaves four of the five lines. Deleting the article
    // then takes its remaining tax along, and the wine's lines are left: 5 x 1.13 = 5.65, plus
    // 0.02 for the tax with VAT.
    DeleteSaleLine(sale, 1);
    EXPECT_EQ(Lines().size(), 4);
    DeleteSaleLine(sale, 0);
    EXPECT_EQ(sale.doc.totals.total.first, 5.67);

    SetCompany({{"IVA_INC", true}});
    sale = NewSale({}, ask);
    Insert(hammer);
    // A rate that charges VAT is no exemption, so the sale is left as it was and the call returns
    // false.
    ask.Expect("IVA", QString::number(Normal));
    EXPECT_FALSE(DeclareExempt(sale, ask));
    ask.Expect("IVA", QString::number(Exempt));
    EXPECT_TRUE(DeclareExempt(sale, ask));
    // An article inserted after the exemption is exempt too, and so is its tax, with the same
    // reason.
    Insert(hammer);
    EXPECT_EQ(Lines().filter("REEE"), QStringList({"+REEE 1 x 1 @ 0", "+REEE 1 x 1 @ 0"}));
    EXPECT_EQ(sale.doc.lines.rows.back().vat.exemptionCode, "M07");
}

// The whole document is compared with a copy taken before the exemption, so prices, rates, regions
// and totals must all come back as they were.
TEST_F(SaleLineTest, AnExemptionThatIsTakenBackLeavesNoTrace)
{
    AddEcoTax(wine, "EV", "Vidro", 0.05);
    for (const bool included : {false, true}) {
        SetCompany({{"IVA_INC", included}});
        sale = NewSale({}, ask);
        Insert(hammer);
        Insert(wine);
        // A price that rounding would spoil: with VAT included, 0.03 / 1.23 rounds to 0.02, and
        // 0.02 x 1.23 rounds to 0.02 again. The old price cannot be worked back from the exempt
        // one.
        Change(0, [](TDocLine &line) { line.price.first = 0.03, line.quantity = 40; });
        ask.Expect("IVA", "6");
        Change(1, [](TDocLine &line) { line.vat = {22}; });
        // Row 3 is one past the hammer, the wine and its tax, so this adds a text at the end.
        PutSaleLine(sale, 3, {.description = "Entregar de manhã"}, ask);
        const TClientDoc taxed = sale.doc;
        ask.Expect("IVA", QString::number(Exempt));
        EXPECT_TRUE(DeclareExempt(sale, ask));
        EXPECT_EQ(sale.doc.totals.vat.first, 0);
        LiftExemption(sale);
        EXPECT_EQ(sale.doc, taxed);
    }
}

TEST_F(SaleLineTest, AnExemptPriceIsThatOfTheTaxedLineWithoutItsVATWheneverThatIsSaid)
{
    SetCompany({{"IVA_INC", true}});
    ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 1.583 WHERE CODIGO_PRECO = :MARTELO", {{"MARTELO", hammer}});
    AddEcoTax(hammer, "ER", "REEE", 0.054);
    const auto exempt = [this] {
        ask.Expect("IVA", QString::number(Exempt));
        EXPECT_TRUE(DeclareExempt(sale, ask));
    };
    const QStringList net{"Martelo de orelhas 100 x 1.28 @ 0", "+REEE 100 x 0.06 @ 0"};
    for (const bool before : {true, false}) {
        SCOPED_TRACE(before ? "before the article" : "after it");
        sale = NewSale({}, ask);
        if (before)
            exempt();
        Insert(hammer);
        Change(0, [](TDocLine &line) { line.quantity = 100; });
        if (!before)
            exempt();
        EXPECT_EQ(Lines(), net);
        // The first swap puts the sale away in the slot and the second brings it back. The taxed
        // prices have to survive this as well, since LiftExemption needs them afterwards.
        for (int swap = 0; swap < 2; ++swap)
            EXPECT_EQ(Outcome(SwapPendingBill(sale, ReadBillSlots(sale.Type())[0], ask)), "ok");
        EXPECT_EQ(Lines(), net);
        LiftExemption(sale);
        EXPECT_EQ(Lines(), QStringList({"Martelo de orelhas 100 x 1.58 @ 23", "+REEE 100 x 0.07 @ 23"}));
    }
}

// The list price includes VAT. On an exempt line it becomes 18.45 / 1.23 = 15, and at the normal
// rate it stays 18.45.
TEST_F(SaleLineTest, AListPriceLosesItsVATOnALineWithoutAny)
{
    SetCompany({{"IVA_INC", true}});
    sale = NewSale({}, ask);
    Insert(hammer);
    // A reference into the rows, good as long as no line is inserted or deleted.
    TDocLine &line = sale.doc.lines.rows[0];
    for (const auto &[rate, charged] : {std::pair(Exempt, 15.), {Normal, 18.45}}) {
        ask.Expect("IVA", QString::number(rate));
        EXPECT_TRUE(ChangeLineVAT(sale, line, ask));
        SetListPrice(sale, line, {18.45});
        EXPECT_NEAR(double(line.price.first), charged, 1e-9);
    }
}

// The limit is lowered after the line was accepted with 20. Changing just the quantity then brings
// the discount down to 10, and FitTypedLine reports it besides correcting the line. The second
// discount of 5 is within the limit and stays.
TEST_F(SaleLineTest, ADiscountThatTheCardNoLongerAllowsIsNotCutInSilence)
{
    Insert(hammer);
    Change(0, [](TDocLine &line) { line.discounts = {20, 5}; });
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ART_DESC_MAX", 10}});
    TDocLine line = sale.doc.lines.rows[0];
    line.quantity = 2;
    EXPECT_THAT(Outcome(FitTypedLine(sale, line, sale.doc.lines.rows[0])),
                testing::HasSubstr("10%, com que a linha fica"));
    EXPECT_EQ(line.discounts[0], 10);
    EXPECT_EQ(line.discounts[1], 5);
}

// The wine is not in the invoice, so it enters the credit note as a text without amounts. A
// quantity of 0 on the imported hammer removes its line instead of leaving a text.
TEST_F(SaleLineTest, ACreditNoteOfAnInvoiceCreditsOnlyItsLines)
{
    const int invoice = Issue(Invoice, bakery, {{hammer, 2}, {bread, 3}});
    sale = Draft(CreditNote, bakery, {});
    TakeLines(sale, invoice);
    Insert(wine);
    Change(0, [](TDocLine &line) { line.quantity = 0; });
    EXPECT_EQ(Lines(), QStringList({"Pão de mistura 3 x 2 @ 6", "Vinho tinto"}));
}

TEST_F(SaleLineTest, CompositionsAndChoiceGroups)
{
    // Inactive, the repair is left out of the snack and of the choices, but the kit still names it
    // among its parts.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", repair}}, {{"ACTIVO", false}});
    AddEcoTax(wine, "EV", "Vidro", 0.02);
    const int snack = AddComposite("Merenda", TComposite::AtSale, {{wine, 2}, {repair, 1}, {bread, 3}});
    // Quantities of a composition inside another are cut to whole ones: 0.4 gives none and a
    // notice, 2.5 gives two, written out one after the other.
    const int hamper = AddComposite("Cabaz", TComposite::AtSale, {{snack, 0.4}, {snack, 2.5}});
    const int kit = AddComposite("Kit", TComposite::BeforeSalePrinted, {{hammer, 2}, {repair, 1}});
    const int drink = AddComposite("Bebida", TComposite::ChoiceGroup, {{repair, 1}, {snack, 1}, {bread, 1}, {wine, 1}});

    // One snack takes five rows: its title, the wine with its tax, the bread, and an empty text
    // that closes it.
    const QStringList oneSnack{">Merenda", ">Vinho tinto 2 x 5 @ 13", "+Vidro 2 x 0.02 @ 23",
                               ">Pão de mistura 3 x 2 @ 6", ">"};
    ask.Expect("\"Merenda\" não foi lançado: a composição tem dele menos do que um");
    Insert(hamper);
    EXPECT_EQ(Lines(), QStringList{"Cabaz"} + oneSnack + oneSnack);
    // The hamper fills rows 0 to 10, its own line and twice five, so the kit lands on row 11.
    EXPECT_EQ(Insert(kit).row, 11);
    // Row 2 is the wine of the first snack. Its tax goes with it, which brings the bread up to row
    // 2.
    DeleteSaleLine(sale, 2);
    EXPECT_EQ(Lines().at(2), ">Pão de mistura 3 x 2 @ 6");
    // Deleting the head of a composition deletes its parts, nested ones included.
    DeleteSaleLine(sale, 0);
    // Choices count from 0, over bread and wine: the inactive repair and the snack, itself a
    // composition, are not offered. The wine chosen is charged at 7 like the kit, not at its own
    // 5.
    ask.Expect("Alternativa", "1");
    Insert(drink);
    ask.Expect("Alternativa", TScriptedAsk::Cancel);
    // Giving up the choice inserts nothing, which the row of -1 tells.
    EXPECT_EQ(Insert(drink).row, -1);
    const QStringList rest{"Kit 1 x 7 @ 23", ">2x Martelo de orelhas", ">1x Reparação", "Vinho tinto 1 x 7 @ 13",
                           "+Vidro 1 x 0.02 @ 23"};
    EXPECT_EQ(Lines(), rest);

    TSale twice = Draft(ClientType::Invoice, bakery, {});
    InsertArticleLine(twice, {.key = {snack}, .quantity = 2}, ask);
    // The quantity looks like a barcode. Answered with no, it falls back to 1, so the parts appear
    // as 2 and 3 and not as the 4 and 6 of the first insertion.
    ask.Expect("Quantidade indicada", TScriptedAsk::No);
    InsertArticleLine(twice, {.key = {snack}, .quantity = 5601234567892}, ask);
    // Lines reads the fixture's sale, so the two change places for the comparison and back again.
    std::swap(sale, twice);
    EXPECT_EQ(Lines(), QStringList({"Merenda", ">Vinho tinto 4 x 5 @ 13", "+Vidro 4 x 0.02 @ 23",
                                    ">Pão de mistura 6 x 2 @ 6", ">", "Merenda", ">Vinho tinto 2 x 5 @ 13",
                                    "+Vidro 2 x 0.02 @ 23", ">Pão de mistura 3 x 2 @ 6", ">"}));
    std::swap(sale, twice);

    // The snack now contains the hamper that contains it. The insertion is refused, and the lines
    // must be as before, with no half of a composition left behind.
    AddComponent(snack, hamper, 1);
    ask.Expect("não foi lançado");
    EXPECT_TRUE(Insert(hamper).refusal.value().text.contains("\"Cabaz\" contém o próprio artigo"));
    EXPECT_EQ(Lines(), rest);
}

TEST_F(SaleLineTest, WhereThePriceComesFrom)
{
    const int list = AddPriceList("Saldos");
    // The list price is 6 and the article's own is 10 unless stated. Enter takes the list price if
    // it is lower or if the own price is 0: 6 against 10 gives 6, against 4.5 gives 4.5. A
    // campaign without its list gives a notice and the own price. Multiple prices go before the
    // sale price, and cancelling that choice keeps the own one.
    const struct
    {
        TParams article;
        std::vector<std::pair<const char *, const char *>> dialogue;
        long double price;
        double own = 10;
    } cases[] = {
        {{{"ARTIGO_SALDO", true}, {"PRECO_SALDO", list}, {"ARTIGO_CAMPANHA", true}}, {{"preço de saldo?", "Sim"}}, 6},
        {{{"ARTIGO_CAMPANHA", true}, {"PRECO_CAMPANHA", list}}, {{"preço de campanha?", "Não"}}, 10},
        {{{"ARTIGO_CAMPANHA", true}, {"PRECO_CAMPANHA", list}}, {{"preço de campanha?", "Enter"}}, 6},
        {{{"ARTIGO_CAMPANHA", true}, {"PRECO_CAMPANHA", list}}, {{"preço de campanha?", "Enter"}}, 4.5, 4.5},
        {{{"ARTIGO_SALDO", true}, {"PRECO_SALDO", list}}, {{"preço de saldo?", "Enter"}}, 6, 0},
        {{{"ARTIGO_CAMPANHA", true}, {"PRECO_SALDO", list}}, {{"Artigos\\Campanhas", "Sim"}}, 10},
        {{{"PRECOS_MULTIPLOS", true}, {"ARTIGO_SALDO", true}}, {{"Preço", "8.5"}}, 8.5},
        {{{"PRECOS_MULTIPLOS", true}}, {{"Preço", "Cancelar"}}, 10},
    };
    for (const auto &c : cases) {
        // Every case adds a line, so the number of lines makes a new reference each time.
        const int article = AddArticle("R" + QString::number(Lines().size()), "Artigo", c.own, Normal, c.article);
        // Repeated for every case, because the article has just been added and its price in the
        // list must be 6 too.
        ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 6 WHERE CODIGO_PRECARIO = :LISTA", {{"LISTA", list}});
        for (const auto &[question, answer] : c.dialogue)
            ask.Expect(question, answer);
        Insert(article);
        EXPECT_EQ(sale.doc.lines.rows.back().price.first, c.price);
    }

    SetCompany({{"IVA_INC_FORN", true}});
    AddEcoTax(hammer, "ER", "REEE", 1);
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}},
              {{"ULTIMO_PRECO_CUSTO1", 4}, {"PRECOS_MULTIPLOS", true}, {"NUMS_SERIE", true}, {"RET_FONTE_CLI", 25}});
    // To a supplier the last cost counts, with VAT as the company now has it: 4 x 1.23 = 4.92. The
    // recycling tax is left out, and no question about multiple prices is scripted.
    sale = NewSale({SupplierOrder}, ask);
    sale.referenceKind = TReferenceKind::Barcode;
    Insert(hammer);
    EXPECT_EQ(Lines(), QStringList{"Martelo de orelhas 1 x 4.92 @ 23"});
    EXPECT_EQ(sale.doc.lines.rows[0].reference, "5601234567892");
}

TEST_F(SaleLineTest, FindsWhatIsTypedScannedOrWeighed)
{
    const auto found = [this](const QString &text) { return FindSaleArticles(sale, text).matches; };
    const int cheese = AddArticle("12345", "Queijo", 20, Reduced), nuts = AddArticle("Avelã", "Avelãs", 1);
    AssignBatchType(wine, InsertRow("LOTES_CAB", {{"ID_EMPRESA", 1}, {"DESC_LOTES", "Colheita"}}, "ID_LOTES"));
    const int batch = AddBatch(wine, CurrentBatchType(wine));
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", bread}}, {{"ACTIVO", false}});

    // Spaces around the text and the case of its letters do not matter.
    EXPECT_EQ(found(" AVELÃ "), std::vector<TArticleKey>{{nuts}});
    ASSERT_EQ(found("vinho").size(), 2);
    // None of these may match: the bread is inactive, "%" is no wildcard, and barcodes and scale
    // codes are not searched with the settings so far.
    for (const QString &text :
         QStringList{"", "PAO", "MARTE", "%", "5601234567892", "2812345007501", "中", QString(99, 'A')})
        EXPECT_TRUE(found(text).empty()) << text.toStdString();

    const int kit = AddComposite("Kit", TComposite::AtSale, {{hammer, 2}});
    EXPECT_EQ(found("kit"), std::vector<TArticleKey>{{kit}});
    sale = NewSale({SupplierOrder}, ask);
    EXPECT_TRUE(found("kit").empty()) << "no supplier has it";
    sale = NewSale({}, ask);

    // Scale codes hold the article in digits 3 to 7 and an amount in the next five. After 28 it is
    // a weight, 00750 for 0.75 at the usual price; after 27 it is a value, 01234 for one unit at
    // 12.34.
    SetCompany({{"CB_PESOVALOR", true}});
    for (const char *code : {"2812345007501", "2712345012349"}) {
        const TArticleSearch search = FindSaleArticles(sale, code);
        ASSERT_EQ(search.matches, std::vector<TArticleKey>{{cheese}});
        // The scanned code goes along with the article, since the key alone does not tell the
        // weight or the value.
        InsertArticleLine(sale, {search.matches[0], search.scannedCode}, ask);
    }
    InsertArticleLine(sale, {.key = {wine, batch}}, ask);
    EXPECT_EQ(Lines(),
              QStringList({"Queijo 0.75 x 20 @ 6", "Queijo 1 x 12.34 @ 6", "Vinho tinto - Lote Firme 1 x 5 @ 13"}));

    // Searching by barcode now finds the hammer by the code that found nothing above, and a scale
    // code is kept whole as the reference.
    sale.referenceKind = TReferenceKind::Barcode;
    EXPECT_EQ(found("5601234567892"), std::vector<TArticleKey>{{hammer}});
    EXPECT_EQ(FindSaleArticles(sale, "2812345007501").reference, "2812345007501");
}
