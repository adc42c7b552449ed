/*
 * Drives sales of composite articles through drafts, imports, credit notes and pending bills, and
 * checks that a kit's rows keep behaving as one unit. The fixture prepares a basket of bread and
 * wine and a hammer that carries a tax; tests change rows by index, then compare the printed
 * lines, totals, stock and what was stored. A kit takes a title row, its component rows and a
 * closing row, so the indexes depend on what precedes it: typed first, its title is row 0, while
 * ImportDocs puts a row naming the source above it. Answers must be queued in ask before the call
 * that asks for them.
 */
#include "sales/form/saleaccess.h"
#include "sales/import/saleduplicate.h"
#include "sales/pendingbills.h"
#include "tests/sales/import/sources.h"

#include <gmock/gmock.h>

using namespace ClientType;
using testing::HasSubstr;

// Lines that belong together: an article with its taxes and notes, a kit with its components.
class Kits : public SourcesTest
{
protected:
    // The tax gives the hammer a second row wherever it is sold, which shifts the rows after it by
    // one. One basket costs 4 x 2 + 0.5 x 5, and the half bottle makes it possible to see whether
    // a component may be split.
    Kits()
    {
        AddEcoTax(hammer, "ER", "REEE", 1.5);
        breakfast = AddComposite("Cesto", TComposite::AtSale, {{bread, 4}, {wine, 0.5}});
    }

    // What the keys leave of a row when its texts are deleted.
    void Empty(TSale &sale, int row)
    {
        // Works on a copy, so the quantity and the price reach PutSaleLine unchanged and only the
        // article and the two texts are blank. The row number has to exist, as at() throws
        // otherwise.
        TDocLine line = sale.doc.lines.rows.at(size_t(row));
        line.article = 0;
        line.reference = line.description = "";
        EXPECT_EQ(Outcome(PutSaleLine(sale, row, line, ask)), "ok");
    }
    // Reads a stored document back and then switches the mode, so that its rows can be edited like
    // those of a new sale. This shows what storage preserved of a kit, not what the draft still
    // had in memory.
    TSale Opened(int code)
    {
        TSale sale = OpenSale(code, TSaleMode::Consult, ask).value();
        sale.mode = TSaleMode::New;
        return sale;
    }

    // The kit's lines for one unit are bread 4 x 2 and wine 0.5 x 5: 10.50 without VAT.
    int breakfast = 0;
};

// Picks the hammer, bread and wine out of an invoice but neither the tax row nor the kit's title.
// Removing the hammer must then not drag along the bread and wine that follow it.
TEST_F(Kits, AnImportedLineThatLeavesTakesOnlyItsOwnAlong)
{
    // Hammer, its tax, the kit's title, bread, wine, the end of the kit, the repair.
    const int invoice = Issue(Invoice, bakery, {{hammer, 3}, {breakfast}, {repair, 2}});
    // Builds a fresh note on each call, because removal by deletion and removal by a zero quantity
    // must start from the same rows. The numbers 0, 3 and 4 are row positions in the invoice:
    // hammer, bread and wine.
    const auto credited = [&] {
        TSale note = NewSale({CreditNote}, ask);
        ask.Expect("Importar todo o documento?", TScriptedAsk::No);
        ask.Expect("Linhas", "0,3,4");
        ask.Expect("Motivo", "Engano");
        EXPECT_EQ(Outcome(ImportDocs(note, Invoice, {invoice}, ask)), "ok");
        return note;
    };
    const QStringList rest{"4 Pão de mistura x 2 @ 6", "0.5 Vinho tinto x 5 @ 13", "Motivo: Engano"};

    // Row 0 names the invoice, so the hammer is row 1. What remains is 8 at 6 % and 2.50 at 13 %,
    // or 11.305, which becomes 11.31.
    TSale note = credited();
    DeleteSaleLine(note, 1);
    EXPECT_EQ(Lines(note).mid(1), rest);
    note = credited();
    SetQuantity(note, 1, 0);
    EXPECT_EQ(Lines(note).mid(1), rest);
    EXPECT_DOUBLE_EQ(double(note.doc.totals.total.first), 11.31);

    // Nor once they are stored.
    const int order = Issue(Order, bakery, {{breakfast}});
    // Here the hammer is typed by hand and the components are taken from an order, so goods of
    // both origins stand next to each other when the guide is stored and opened again.
    TSale guide = NewSale({DeliveryGuide}, ask);
    Carrega_Cliente(guide, bakery, ask);
    InsertArticleLine(guide, {.key = {hammer}}, ask);
    TakeLines(guide, order, {4, 0.5});
    const int delivered = Issue(guide);
    // Earlier versions stored such components without their title.
    ExecSQL("UPDATE DOC_DUMP_CLI SET DD_TXR_ID = -1 WHERE CODIGO_DOCUMENTO = :GUIA AND DOC_REF_DUMP > 0",
            {{"GUIA", delivered}});
    TSale opened = OpenSale(delivered, TSaleMode::Consult, ask).value();
    opened.mode = TSaleMode::New;
    DeleteSaleLine(opened, 0);
    EXPECT_EQ(Lines(opened), rest.mid(0, 2));
}

// Makes the same edits twice, once straight through and once with the sale parked in between, and
// expects equal lines. A kit must therefore carry through the wait whatever is needed to work out
// its components when the title is typed later.
TEST_F(Kits, KeepWhatTheUserGaveOfThemWhileTheyWait)
{
    // Seven kits order 28 loaves and 7 bottles. The second case imports them and removes the wine
    // at row 3, below the source's name, the title and the bread; the first case types 5 loaves
    // where three baskets would have 12.
    TSale order = Draft(Order, bakery, {{AddComposite("Festa", TComposite::AtSale, {{bread, 4}, {wine, 1}})}});
    SetQuantity(order, 0, 7);
    const int ordered = Issue(order);
    const struct
    {
        const char *name;
        std::function<TSale()> begun;
        std::vector<std::pair<int, double>> given;
        int title;
    } cases[] = {
        {"loaves that do not divide", [&] { return Draft(Invoice, bakery, {{breakfast}}); }, {{0, 3}, {1, 5}}, 0},
        {"without the wine of the order", [&] { return Imported(Invoice, ordered); }, {{3, 0}}, 1},
    };
    for (const auto &c : cases) {
        QStringList lines[2];
        for (const bool waits : {false, true}) {
            TSale sale = c.begun();
            for (const auto &[row, quantity] : c.given)
                SetQuantity(sale, row, quantity);
            // Swapping takes two calls, one to put the sale away and one to fetch it back. With
            // waits false the bound is 0 and the sale stays where it is.
            for (int swap = 0; swap < 2 * waits; ++swap)
                EXPECT_EQ(Outcome(SwapPendingBill(sale, ReadBillSlots(Invoice)[0], ask)), "ok");
            SetQuantity(sale, c.title, 2);
            lines[waits] = Lines(sale);
        }
        EXPECT_EQ(lines[1], lines[0]) << c.name;
    }
}

// A title and its closing row have no reason to stay once the last component is gone, and this
// works outwards through nested kits, whether rows are deleted, set to zero or withdrawn with
// their source.
TEST_F(Kits, LeaveWithTheirLastComponent)
{
    const int beer = AddComposite("6x Cerveja", TComposite::AtSale, {{hammer, 6}});
    const int basket = AddComposite("Cesto grande", TComposite::AtSale, {{beer, 1}, {bread, 1}});
    // Bread, both titles, hammer, its tax, its end, bread, the end of all, wine.
    TSale sale = Draft(Invoice, bakery, {{bread, 3}, {basket}, {wine, 2}});
    const QStringList others{"3 Pão de mistura x 2 @ 6", "2 Vinho tinto x 5 @ 13"};
    ASSERT_EQ(sale.doc.lines.rows.size(), 9u);
    // Removing the hammer also removes its tax, which empties the inner kit, so its title and end
    // go too: nine rows become five. The outer kit stays because it still has bread.
    DeleteSaleLine(sale, 3);
    EXPECT_EQ(Lines(sale),
              QStringList({others[0], "Cesto grande", "1 Pão de mistura x 2 @ 6", QChar(QChar::Nbsp), others[1]}));
    // Row 2 is now the bread of the outer kit, its last component. Title and end leave with it,
    // and the loose bread and wine around the kit remain.
    DeleteSaleLine(sale, 2);
    EXPECT_EQ(Lines(sale), others);
    EXPECT_EQ(sale.doc.lines.rows.size(), 2u);

    // Taken back line by line from what was imported, or all at once.
    const int order = Issue(Order, bakery, {{basket}, {wine, 2}});
    // The repair is typed into the invoice itself, so it must survive both ways of giving back
    // what came from the order.
    for (const bool atOnce : {false, true}) {
        TSale invoice = NewSale({Invoice}, ask);
        Carrega_Cliente(invoice, bakery, ask);
        InsertArticleLine(invoice, {.key = {repair}}, ask);
        TakeLines(invoice, order);
        if (atOnce) {
            DeleteSourceLines(invoice, order);
            EXPECT_EQ(invoice.doc.lines.rows.size(), 1u);
            continue;
        }
        // Looks the row up afresh for each call, since removing one line moves those below it. An
        // article that is not there would give the number of rows, which is no valid index.
        const auto rowOf = [&](int article) {
            return int(std::ranges::find(invoice.doc.lines.rows, article, &TDocLine::article)
                       - invoice.doc.lines.rows.begin());
        };
        SetQuantity(invoice, rowOf(bread), 0);
        SetQuantity(invoice, rowOf(hammer), 0);
        EXPECT_EQ(Lines(invoice), QStringList({"1 Reparação x 30 @ 23", others[1]}));
    }
}

// Puts a price on the title and on the closing row, and expects both to remain text and the totals
// to stay as they were.
TEST_F(Kits, ChargeNothingBesideTheirComponents)
{
    TSale sale = Draft(Invoice, bakery, {{breakfast}, {hammer}});
    const TDocTotals before = sale.doc.totals;
    for (const int row : {0, 3}) {
        TDocLine line = sale.doc.lines.rows.at(size_t(row));
        ASSERT_TRUE(line.IsText());
        line.price = {3, 3};
        // A title's quantity scales its components, so it is given 1, which matches the 4 loaves
        // and half bottle already there. Any other number would change the totals for a legitimate
        // reason.
        line.quantity = row == 0 ? 1 : 2;
        EXPECT_EQ(Outcome(PutSaleLine(sale, row, line, ask)), "ok");
        EXPECT_TRUE(sale.doc.lines.rows.at(size_t(row)).IsText()) << row;
        for (const int column : {SaleColumn::Price1, SaleColumn::VAT})
            EXPECT_FALSE(IsCellEditable(sale, sale.doc.lines.rows.at(size_t(row)), column));
    }
    EXPECT_TRUE(sale.doc.totals == before);
    EXPECT_FALSE(IsCellEditable(sale, sale.doc.lines.rows.at(3), SaleColumn::Quantity));
    EXPECT_TRUE(IsCellEditable(sale, sale.doc.lines.rows.at(0), SaleColumn::Quantity));
}

TEST_F(Kits, TheQuantityOfATitleIsThatOfItsComponents)
{
    const int party = AddComposite("Festa", TComposite::AtSale, {{breakfast, 1}, {hammer, 2}});
    TSale sale = Draft(Invoice, bakery, {{party}, {bread, 5}});
    // Holds the sale by reference, so the same lambda also reads the reopened invoice that is
    // assigned to it further down.
    const auto quantities = [&sale] {
        std::vector<double> all;
        for (const TDocLine &line : sale.doc.lines.rows)
            all.push_back(double(line.quantity));
        return all;
    };
    using testing::ElementsAre;
    // Festa, Cesto, bread, wine, end, hammer, its tax, end, more bread.
    ASSERT_THAT(quantities(), ElementsAre(0, 0, 4, 0.5, 0, 2, 2, 0, 5));
    // The inner title keeps 0, meaning that no number was typed for it, although its components
    // triple from 4 and 0.5 to 12 and 1.5.
    SetQuantity(sale, 0, 3);
    EXPECT_THAT(quantities(), ElementsAre(3, 0, 12, 1.5, 0, 6, 6, 0, 5));
    // A number on the inner title changes only what is inside it: six baskets need 24 loaves and 3
    // bottles, while the hammers stay at 6.
    SetQuantity(sale, 1, 6);
    EXPECT_THAT(quantities(), ElementsAre(3, 6, 24, 3, 0, 6, 6, 0, 5));
    // Going from 3 to 1 divides what is there by three, including the inner title that now has a
    // number: 6 becomes 2, 24 loaves become 8, and 3 bottles become 1.
    SetQuantity(sale, 0, 1);
    EXPECT_THAT(quantities(), ElementsAre(1, 2, 8, 1, 0, 2, 2, 0, 5));

    const int invoice = Issue(sale);
    // Stock falls by the components alone: 8 loaves in the kit and 5 loose ones bring bread from
    // 100 to 87.
    EXPECT_EQ(Stock(bread), 87);
    EXPECT_EQ(Stock(wine), 99);
    EXPECT_EQ(Stock(hammer), 98);
    // 26 at 6 %, 5 at 13 %, 23 at 23 %.
    EXPECT_DOUBLE_EQ(double(Stored(invoice).totals.total.first), 61.50);

    sale = OpenSale(invoice, TSaleMode::Consult, ask).value();
    sale.mode = TSaleMode::New;
    // Deleting the inner title takes its bread, wine and end, four rows in all. The outer kit
    // keeps its number and its hammers, until its own title is deleted.
    DeleteSaleLine(sale, 1);
    EXPECT_THAT(quantities(), ElementsAre(1, 2, 2, 0, 5));
    DeleteSaleLine(sale, 0);
    EXPECT_THAT(quantities(), ElementsAre(5));
}

TEST_F(Kits, AreExemptWithTheirDocumentAndComeBackFromIt)
{
    TSale sale = Draft(Invoice, bakery, {{breakfast}});
    ask.Expect("IVA", QString::number(Exempt));
    EXPECT_TRUE(DeclareExempt(sale, ask));
    // The quantity is changed while the exemption holds, so the recalculated components must stay
    // without VAT: 16 + 5 is 21. Lifting it restores 6 % and 13 %, giving 16.96 + 5.65.
    SetQuantity(sale, 0, 2);
    EXPECT_EQ(Lines(sale).mid(0, 2), QStringList({"2 Cesto", "8 Pão de mistura x 2 @ 0M07"}));
    EXPECT_EQ(sale.doc.totals.total.first, 21);
    LiftExemption(sale);
    EXPECT_EQ(Lines(sale).mid(0, 2), QStringList({"2 Cesto", "8 Pão de mistura x 2 @ 6"}));
    EXPECT_DOUBLE_EQ(double(sale.doc.totals.total.first), 22.61);
}

// Three offered baskets are 12 loaves and 1.5 bottles. Invoicing one leaves 8 and 1, which still
// make two whole baskets, so the second import can number the title by itself.
TEST_F(Kits, AreInvoicedAndCreditedInParts)
{
    TSale quote = Draft(Quote, bakery, {{breakfast}});
    SetQuantity(quote, 0, 3);
    const int offered = Issue(quote);
    TSale sale = Imported(Invoice, offered);
    SetQuantity(sale, 1, 1);
    EXPECT_EQ(Lines(sale).mid(1, 3), QStringList({"1 Cesto", "4 Pão de mistura x 2 @ 6", "0.5 Vinho tinto x 5 @ 13"}));
    Issue(sale);
    sale = Imported(Invoice, offered);
    EXPECT_EQ(Lines(sale).mid(1, 3), QStringList({"2 Cesto", "8 Pão de mistura x 2 @ 6", "1 Vinho tinto x 5 @ 13"}));
    const int invoice = Issue(sale);
    EXPECT_EQ(Stock(bread), 88);
    EXPECT_EQ(Stored(offered).importState, "S");

    // The invoice has the line that names its quote above the kit.
    TSale note = Imported(CreditNote, invoice);
    SetQuantity(note, 2, 1);
    EXPECT_DOUBLE_EQ(double(Stored(Issue(note)).totals.total.first), 11.31);
    EXPECT_EQ(Stock(bread), 92);
    // The title brings its components, and a component comes alone.
    for (const auto &[chosen, lines] : {std::pair(0, 2), std::pair(1, 1)}) {
        note = NewSale({CreditNote}, ask);
        // Row 0 of the invoice names the quote, so the added 1 makes choice 0 the title and choice
        // 1 the bread. Choosing the title yields two lines that count; choosing the bread yields
        // one.
        const TSourceDoc source = LoadSourceDoc(Invoice, invoice).value();
        EXPECT_EQ(Outcome(Importa_Linhas(note, source, {source.doc.lines.rows.at(size_t(chosen) + 1).code}, ask)),
                  "ok");
        EXPECT_EQ(std::ranges::count_if(note.doc.lines.rows, &TDocLine::Counts), lines);
    }
}

// The 2 on the title must not be added to the quantity sold, nor may the title hide the sale's
// discount from the next line.
TEST_F(Kits, SellNothingButTheirComponents)
{
    TSale sale = Draft(Invoice, bakery, {{breakfast}});
    sale.discounts[0] = {true, 10};
    SetQuantity(sale, 0, 2);
    // Eight loaves and a bottle.
    EXPECT_EQ(TotalQuantity(sale.doc.lines), 9);
    EXPECT_EQ(NewSaleLine(sale).discounts[0], 10) << "a title has no discount that the next line could repeat";
    EXPECT_FALSE(IsCellEditable(sale, sale.doc.lines.rows[0], SaleColumn::Discount1));
    const int invoice = Issue(sale);
    EXPECT_EQ(TotalQuantity(Stored(invoice).lines), 9);

    // What was sold may come back without its title.
    TSale note = NewSale({CreditNote}, ask);
    // Rows 1 and 2 are the bread and wine; the title at row 0 is left out. The invoice still ends
    // up fully imported, so an untaken title does not keep it open.
    ask.Expect("Importar todo o documento?", TScriptedAsk::No);
    ask.Expect("Linhas", "1,2");
    ask.Expect("Motivo", "Engano");
    EXPECT_EQ(Outcome(ImportDocs(note, Invoice, {invoice}, ask)), "ok");
    Issue(note);
    EXPECT_EQ(Stored(invoice).importState, "S");
}

TEST_F(Kits, AreCountedOnlyWhereTheyGoWhole)
{
    const auto kitIn = [](const TSale &sale) { return Lines(sale).mid(1, 3); };
    TSale sale = Draft(Invoice, bakery, {{breakfast}});
    SetQuantity(sale, 0, 5);
    const int invoice = Issue(sale);
    TSale note = Imported(CreditNote, invoice);
    SetQuantity(note, 2, 7);
    EXPECT_EQ(kitIn(note), QStringList({"Cesto", "7 Pão de mistura x 2 @ 6", "2.5 Vinho tinto x 5 @ 13"}));
    SetQuantity(note, 2, 20);
    EXPECT_EQ(kitIn(note).at(0), "5 Cesto") << "a slip that was put right";
    SetQuantity(note, 2, 7);
    DeleteSaleLine(note, 3);
    // Its text can be changed without losing what is in it.
    TDocLine title = note.doc.lines.rows[1];
    title.description = "Cestos";
    EXPECT_EQ(Outcome(PutSaleLine(note, 1, title, ask)), "ok");
    const TClientDoc stored = Stored(Issue(note));
    EXPECT_EQ(stored.lines.rows.at(1).description, "Cestos");
    EXPECT_EQ(stored.lines.rows.at(1).quantity, 0);

    // The first note returned 7 loaves and no wine, so 13 and 2.5 are left, which make no whole
    // number of baskets. Typing 3 takes 12 and 1.5, leaving one loaf and one bottle for the last
    // note.
    note = Imported(CreditNote, invoice);
    EXPECT_EQ(kitIn(note), QStringList({"Cesto", "13 Pão de mistura x 2 @ 6", "2.5 Vinho tinto x 5 @ 13"}));
    for (const int units : {1, 3}) {
        SetQuantity(note, 1, units);
        const QString count = QString::number(units) + " Cesto";
        EXPECT_EQ(kitIn(note).mid(0, 2), QStringList({count, QString("%1 Pão de mistura x 2 @ 6").arg(4 * units)}));
    }
    Issue(note);
    note = Imported(CreditNote, invoice);
    EXPECT_EQ(kitIn(note), QStringList({"Cesto", "1 Pão de mistura x 2 @ 6", "1 Vinho tinto x 5 @ 13"}));
    Issue(note);
    EXPECT_EQ(Stored(invoice).importState, "S");
    EXPECT_EQ(Stock(bread), 100);

    // One that was sold without a number.
    note = Imported(CreditNote, Issue(Invoice, bakery, {{breakfast}}));
    // The invoice's title had no number, so typing 1 here leaves the title without one and the
    // components as they were sold.
    SetQuantity(note, 1, 1);
    EXPECT_EQ(kitIn(note), QStringList({"Cesto", "4 Pão de mistura x 2 @ 6", "0.5 Vinho tinto x 5 @ 13"}));
    Issue(note);
}

// Typing numbers down and up again must give the same loaves for the same number, with no drift
// from scaling the last result: 3 is 12 both times. A component changed by hand clears the title,
// and a new number brings it back to 8 for two.
TEST_F(Kits, ComeBackWithTheNumberThatIsTypedAgain)
{
    TSale order = Draft(Order, bakery, {{breakfast}});
    SetQuantity(order, 0, 3);
    SetQuantity(order, 2, 1);
    TSale sale = Imported(Invoice, Issue(order));
    // Bread, and a bottle that is not split.
    for (const int units : {1, 3, 2, 3}) {
        SetQuantity(sale, 1, units);
        EXPECT_EQ(sale.doc.lines.rows.at(1).quantity, units);
        EXPECT_EQ(sale.doc.lines.rows.at(2).quantity, 4 * units);
    }
    SetQuantity(sale, 1, 1);
    SetQuantity(sale, 2, 2);
    EXPECT_EQ(sale.doc.lines.rows.at(1).quantity, 0);
    SetQuantity(sale, 1, 2);
    EXPECT_EQ(Lines(sale).mid(1, 2), QStringList({"2 Cesto", "8 Pão de mistura x 2 @ 6"}));
}

// A quantity typed on a component outlives later changes of the title as long as it is compatible
// with them, and is remembered even while it does not apply.
TEST_F(Kits, KeepWhatWasTypedOfAComponentWhenFewerOrMoreAreSold)
{
    TSale order = Draft(Order, bakery, {{breakfast}});
    SetQuantity(order, 0, 4);
    const int ordered = Issue(order);
    for (const bool imported : {false, true}) {
        SCOPED_TRACE(imported ? "from an order" : "typed");
        TSale sale = imported ? Imported(Invoice, ordered) : Draft(Invoice, bakery, {{breakfast}});
        const int title = imported ? 1 : 0;
        const auto loaves = [&] { return double(sale.doc.lines.rows.at(size_t(title) + 1).quantity); };
        SetQuantity(sale, title, 4);
        // There are no more.
        SetQuantity(sale, title + 1, 7);
        // The 7 loaves act as a ceiling: three baskets would need 12, so 7 stays; one basket needs
        // 4, so 4 is used; back at four baskets the 7 returns.
        SetQuantity(sale, title, 3);
        EXPECT_EQ(loaves(), 7);
        SetQuantity(sale, title, 1);
        EXPECT_EQ(loaves(), 4);
        SetQuantity(sale, title, 4);
        EXPECT_EQ(loaves(), 7) << "the title was a slip";
    }
    TSale sale = Draft(Invoice, bakery, {{breakfast}});
    SetQuantity(sale, 0, 3);
    // Here more was typed than the three baskets need, 17 against 12. Four baskets need 16, which
    // 17 still covers, so it stands.
    SetQuantity(sale, 1, 17);
    SetQuantity(sale, 0, 4);
    EXPECT_EQ(sale.doc.lines.rows.at(1).quantity, 17);
    SetQuantity(sale, 1, 5);
    for (const int units : {2, 3}) {
        SetQuantity(sale, 0, units);
        EXPECT_EQ(sale.doc.lines.rows.at(1).quantity, 5);
    }
    // A slip in the title is taken back.
    for (const int loaves : {4, 5}) {
        SetQuantity(sale, 0, loaves == 4 ? 1 : 3);
        EXPECT_EQ(sale.doc.lines.rows.at(1).quantity, loaves);
    }
}

// After 4 of the 12 loaves come back alone, 8 loaves and 1.5 bottles remain. One basket must still
// be 4 and 0.5, as in the invoice, and not a share of what is left.
TEST_F(Kits, AreMadeOfWholePiecesWhateverWasTakenOfThemBefore)
{
    TSale sale = Draft(Invoice, bakery, {{breakfast}});
    SetQuantity(sale, 0, 3);
    const int invoice = Issue(sale);
    sale = NewSale({CreditNote}, ask);
    ask.Expect("Importar todo o documento?", TScriptedAsk::No);
    ask.Expect("Linhas", "1");
    ask.Expect("Motivo", "Engano");
    EXPECT_EQ(Outcome(ImportDocs(sale, Invoice, {invoice}, ask)), "ok");
    SetQuantity(sale, 1, 4);
    Issue(sale);
    TSale note = Imported(CreditNote, invoice);
    EXPECT_EQ(Lines(note).mid(1, 2), QStringList({"Cesto", "8 Pão de mistura x 2 @ 6"}));
    SetQuantity(note, 1, 1);
    EXPECT_EQ(Lines(note).mid(1, 3), QStringList({"1 Cesto", "4 Pão de mistura x 2 @ 6", "0.5 Vinho tinto x 5 @ 13"}));
}

// Three baskets stored with 11 loaves would give 3.67 for one. The expected answer is the whole 4,
// while typing all three returns the 11 that were really sold.
TEST_F(Kits, SplitNoPieceThatWasChangedBeforeTheyWereStored)
{
    TSale sale = Draft(Invoice, bakery, {{breakfast}});
    SetQuantity(sale, 0, 3);
    SetQuantity(sale, 1, 11);
    const int invoice = Issue(sale);
    TSale note = Imported(CreditNote, invoice);
    SetQuantity(note, 1, 1);
    EXPECT_EQ(Lines(note).mid(1, 3), QStringList({"1 Cesto", "4 Pão de mistura x 2 @ 6", "0.5 Vinho tinto x 5 @ 13"}));
    SetQuantity(note, 1, 3);
    EXPECT_EQ(Lines(note).at(2), "11 Pão de mistura x 2 @ 6");
}

// Blanking the bread must cost the kit nothing else: its title still counts, and one basket out of
// two takes half of the remaining bottle.
TEST_F(Kits, LoseOnlyTheComponentWhoseTextsAreEmptied)
{
    TSale sale = Draft(Invoice, bakery, {{breakfast}});
    SetQuantity(sale, 0, 2);
    Empty(sale, 1);
    TSale note = Imported(CreditNote, Issue(sale));
    SetQuantity(note, 1, 1);
    EXPECT_EQ(Lines(note).mid(1, 2), QStringList({"1 Cesto", "0.5 Vinho tinto x 5 @ 13"}));
    EXPECT_FALSE(IsLineDeletable(sale, int(sale.doc.lines.rows.size()) - 1))
        << "what follows would read as part of the kit";
}

TEST_F(Kits, SellAllTheirGoodsWithoutATitle)
{
    TSale sale = Draft(Invoice, bakery, {{breakfast}, {hammer}, {wine}});
    SetQuantity(sale, 0, 2);
    const TMoney total = sale.doc.totals.total;
    // The goods keep their price when the title is blanked, so the total may not move. The row
    // holds its place until the sale is stored, which is why the hammer is still row 4 below.
    Empty(sale, 0);
    EXPECT_EQ(sale.doc.totals.total, total);
    // A tax does not stay behind either.
    Empty(sale, 4);
    EXPECT_EQ(Lines(Opened(Issue(sale))),
              QStringList({"8 Pão de mistura x 2 @ 6", "1 Vinho tinto x 5 @ 13", "1 Vinho tinto x 5 @ 13"}));

    // A kit in a kit, where the last one has its end in common with the whole.
    const int party = AddComposite("Festa", TComposite::AtSale, {{breakfast, 1}, {repair, 1}, {breakfast, 1}});
    const QString end = QChar(QChar::Nbsp);
    const QStringList goods{"8 Pão de mistura x 2 @ 6", "1 Vinho tinto x 5 @ 13"}, work{"2 Reparação x 30 @ 23"};
    sale = Draft(Invoice, bakery, {{party}});
    // Blanks the title of the first inner basket only. Its bread and wine must still follow the
    // outer title, so typing 2 there doubles them along with the repair.
    Empty(sale, 1);
    sale = Opened(Issue(sale));
    SetQuantity(sale, 0, 2);
    EXPECT_EQ(Lines(sale), QStringList{"2 Festa"} + goods + work + QStringList{"Cesto"} + goods + QStringList{end});
    sale = Draft(Invoice, bakery, {{party}});
    SetQuantity(sale, 0, 2);
    // With the outer title gone as well, the second basket becomes a kit of its own and shows the
    // 2 that it had through the whole.
    Empty(sale, 0);
    Empty(sale, 1);
    EXPECT_EQ(Lines(Opened(Issue(sale))), goods + work + QStringList{"2 Cesto"} + goods + QStringList{end});
}

TEST_F(Kits, KnowTheirOwnThreeLevelsDeep)
{
    const int tasting = AddComposite("Provas", TComposite::AtSale, {{hammer, 1}, {breakfast, 1}});
    const int party = AddComposite("Festa", TComposite::AtSale, {{tasting, 1}, {repair, 1}});
    TSale sale = OpenSale(Issue(Invoice, bakery, {{party}}), TSaleMode::Consult, ask).value();
    sale.mode = TSaleMode::New;
    const QString end = QChar(QChar::Nbsp);
    EXPECT_EQ(Lines(sale), QStringList({"Festa", "Provas", "1 Martelo de orelhas x 10 @ 23", "1 REEE x 1.5 @ 23",
                                        "Cesto", "4 Pão de mistura x 2 @ 6", "0.5 Vinho tinto x 5 @ 13", end, end,
                                        "1 Reparação x 30 @ 23", end}));
    // The bread sits three titles down at row 5 and must still double. Deleting the middle title
    // then has to take the basket inside it and both ends, stopping before the repair, which
    // belongs to the outermost kit.
    SetQuantity(sale, 0, 2);
    EXPECT_EQ(Lines(sale).at(5), "8 Pão de mistura x 2 @ 6");
    DeleteSaleLine(sale, 1);
    EXPECT_EQ(Lines(sale), QStringList({"2 Festa", "2 Reparação x 30 @ 23", end}));
}

TEST_F(Kits, OfAWorkSheetAreInvoicedOneByOne)
{
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}}, {{"DESCONTO", 5}});
    const int sheet = AddWorkSheet({{breakfast, "Cesto", 2}, {hammer, "Martelo de orelhas", 1}});
    ExecSQL("UPDATE OBRAS SET MAO_OBRA = 'N'");
    const auto import = [&] {
        TSale sale = NewSale({Invoice}, ask);
        EXPECT_EQ(Outcome(ImportDocs(sale, WorkSheet, {sheet}, ask)), "ok");
        return sale;
    };
    TSale sale = import();
    // Bills one of the two baskets together with the hammer. The customer's discount leaves no
    // trace in the total: 22.00 net plus VAT of 0.48, 0.33 and 2.65, rounded for each rate, is
    // 25.46.
    SetQuantity(sale, 1, 1);
    // 8 at 6 %, 2.50 at 13 %, 11.50 at 23 %.
    EXPECT_DOUBLE_EQ(double(Stored(Issue(sale)).totals.total.first), 25.46);
    EXPECT_EQ(Stock(bread), 96);
    EXPECT_DOUBLE_EQ(double(Stored(Issue(import())).totals.total.first), 11.31);
    EXPECT_EQ(Stock(bread), 92);
    EXPECT_EQ(ReadValue("SELECT SITUACAO FROM OBRAS"), "Importado");
}

TEST_F(Kits, EndWithABlankLineOnPaperToo)
{
    // Checks the size first, so that a document with too few rows gives false instead of reading
    // past the end.
    const auto endsAt = [](const TClientDoc &doc, size_t row) {
        return doc.lines.rows.size() > row && doc.lines.rows[row].description == QString(QChar(QChar::Nbsp));
    };
    TSale sale = Draft(Invoice, bakery, {{breakfast}, {hammer}});
    // A truly blank row is added behind the six real ones. The closing row differs from it by its
    // no-break space, so it must survive waiting and storing, while the blank one is not stored:
    // six rows remain.
    sale.doc.lines.rows.emplace_back();
    ASSERT_EQ(Outcome(SwapPendingBill(sale, ReadBillSlots(Invoice)[0], ask)), "ok");
    ASSERT_EQ(Outcome(SwapPendingBill(sale, ReadBillSlots(Invoice)[0], ask)), "ok");
    EXPECT_TRUE(endsAt(sale.doc, 3));
    SetQuantity(sale, 0, 2);
    const TClientDoc stored = Stored(Issue(sale));
    EXPECT_TRUE(endsAt(stored, 3));
    EXPECT_EQ(stored.lines.rows.size(), 6U);
    EXPECT_EQ(stored.lines.rows[1].quantity, 8);
}

// A kit with nothing to sell is refused, and the refusal names the kit that is empty. The lunch
// has active bread and still fails, because its menu offers only inactive wine and a basket
// without components.
TEST_F(Kits, WithoutAnythingInThemAreNotSold)
{
    const int menu = AddComposite("Menu", TComposite::ChoiceGroup, {{wine, 1}, {breakfast, 1}});
    const int lunch = AddComposite("Almoço", TComposite::AtSale, {{menu, 1}, {bread, 1}});
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"ACTIVO", false}});
    ExecSQL("DELETE FROM COMPOSTO WHERE CODIGO_REFERENTE = :CESTO", {{"CESTO", breakfast}});
    const std::pair<int, const char *> cases[] = {
        {menu, "\"Menu\" não tem alternativas ativas"},
        {lunch, "\"Menu\" não tem alternativas ativas"},
        {breakfast, "\"Cesto\" não tem componentes ativos"},
    };
    // One sale serves the three cases, so a row left behind by a refused kit would show at once.
    TSale sale = Draft(Invoice, bakery, {});
    for (const auto &[article, text] : cases) {
        EXPECT_THAT(Outcome(InsertArticleLine(sale, {.key = {article}}, ask).refusal), HasSubstr(text));
        EXPECT_TRUE(sale.doc.lines.rows.empty());
    }
}
