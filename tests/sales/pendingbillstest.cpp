/*
 * Parks sales in the slots for pending bills and takes them back, checking that nothing is lost,
 * doubled or carried into the next sale. SwapPendingBill exchanges the sale in hand with the
 * content of one slot, so two swaps on the same slot park a sale and resume it. The slot is passed
 * as it was last read, which lets the swap notice that another till has changed it since. A
 * resumed bill keeps its rows in the temporary tables until it is issued or given up, and a new
 * login makes it wait again.
 */
#include "sales/pendingbills.h"

#include "frame/start/session.h"
#include "sales/import/saleduplicate.h"
#include "tests/sales/import/sources.h"

#include <gmock/gmock.h>

using namespace ClientType;

class PendingBills : public SourcesTest
{
protected:
    // Reads the slots just before swapping, so the view is always fresh. Tests that need an
    // outdated view keep a slot of their own and call SwapPendingBill directly.
    void Swap(TSale &sale, int slot)
    {
        EXPECT_EQ(Outcome(SwapPendingBill(sale, ReadBillSlots(sale.Type())[size_t(slot)], ask)), "ok");
    }
    static void LogInAgain()
    {
        // Stands in for a new login by moving the last entry of each user one day on, or to the
        // present where there was none. The sales already held by the test go on as those of the
        // earlier session.
        ExecSQL("UPDATE USERS SET DATA_ULTIMA_ENTRADA = COALESCE(DATA_ULTIMA_ENTRADA + 1, CURRENT_TIMESTAMP)");
    }
    static QString Waiting()
    {
        // One name for each of the three invoice slots, empty for a free one; "||" therefore means
        // that nothing waits.
        QStringList names;
        for (const TBillSlot &slot : ReadBillSlots(Invoice))
            names << slot.name;
        return names.join('|');
    }
    static int Count(const QString &table) { return ReadValue("SELECT COUNT(*) FROM " + table).toInt(); }
};

TEST_F(PendingBills, AnExemptBillMayBeTaxedAfterAll)
{
    SetCompany({{"IVA_INC", true}});
    TSale sale = Draft(Invoice, garage, {{hammer, 100, 0.99}, {bread}, {wine}});
    const TDocTotals taxed = sale.doc.totals;
    ask.Expect("IVA", QString::number(Exempt));
    EXPECT_TRUE(DeclareExempt(sale, ask));
    // One of the lines is taxed after all.
    TDocLine line = sale.doc.lines.rows[2];
    ask.Expect("IVA", QString::number(Intermediate));
    EXPECT_TRUE(ChangeLineVAT(sale, line, ask));
    EXPECT_EQ(Outcome(PutSaleLine(sale, 2, line, ask)), "ok");
    const QStringList lines = Lines(sale);
    const TDocTotals exempt = sale.doc.totals;
    // The first swap parks the sale and the second brings it back. Lifting the exemption
    // afterwards must still find the VAT that each line had before, including the line that was
    // given another rate in between, so this has to be stored with the parked bill.
    Swap(sale, 1);
    Swap(sale, 1);
    EXPECT_EQ(Lines(sale), lines);
    EXPECT_EQ(sale.doc.totals, exempt);
    LiftExemption(sale);
    EXPECT_EQ(sale.doc.totals, taxed);
}

TEST_F(PendingBills, ASlipInTheVATIsPutRightAtTheSamePrice)
{
    SetCompany({{"IVA_INC", true}});
    TSale sale = Draft(Invoice, garage, {{hammer}});
    // The price was typed with VAT included, so a change of rate alters the net amount and leaves
    // the total at 10. Parking after each change shows that the price is not worked out anew from
    // a rounded net one.
    for (const int rate : {Exempt, Normal}) {
        TDocLine line = sale.doc.lines.rows[0];
        ask.Expect("IVA", QString::number(rate));
        EXPECT_TRUE(ChangeLineVAT(sale, line, ask));
        EXPECT_EQ(Outcome(PutSaleLine(sale, 0, line, ask)), "ok");
        Swap(sale, 1);
        Swap(sale, 1);
        EXPECT_EQ(sale.doc.totals.total.first, 10);
    }
}

TEST_F(PendingBills, WhatWasAgreedOutlivesAQuantityOfNought)
{
    SetCompany({{"IVA_INC", true}});
    TSale sale = Draft(Invoice, garage, {{hammer, 3, 9.35, 12.5}, {bread}});
    const TDocTotals agreed = sale.doc.totals;
    // With a quantity of 0 the line amounts to nothing, so the price of 9.35 and the discount of
    // 12.5 cannot be worked back from it. They have to come through the exemption and both stays
    // in the slot by themselves for the totals to agree again at quantity 3.
    SetQuantity(sale, 0, 0);
    ask.Expect("IVA", QString::number(Exempt));
    EXPECT_TRUE(DeclareExempt(sale, ask));
    Swap(sale, 1);
    Swap(sale, 1);
    LiftExemption(sale);
    Swap(sale, 1);
    Swap(sale, 1);
    SetQuantity(sale, 0, 3);
    EXPECT_EQ(sale.doc.totals, agreed);
}

TEST_F(PendingBills, ABillComesBackAsItWasParkedAndLeavesNothingToTheNextSale)
{
    SetCompany({{"IVA_INC", true}});
    const int resale = AddPriceList("Revenda");
    for (const TClientType type : {Invoice, ReturnNote}) {
        TSale sale = Draft(type, garage, {{hammer, 2, 9.99}, {bread, 7, 0.17, 5}});
        sale.doc.lines.rows[0].serials = {"A1", "A2"};
        sale.doc.lines.rows.push_back({.description = "Frágil"});
        sale.doc.delivery.street = "Obra da Ponte";
        sale.doc.cheque = {"CGD", "123", QDate(2026, 3, 9)};
        sale.doc.eInvoice = {.commitment = "CP 2026/17", .buyerCode = "Câmara"};
        sale.exemption = TLineVAT{0, "Artigo 14.º", "M16", "PT"};
        sale.referenceKind = TReferenceKind::Barcode;
        sale.discounts = {TRepeatedDiscount{false, 5}, {true, 12.5}, {true, 0}};
        sale.priceList = resale;
        sale.proposedMode = 3;
        // Copied before the blank line is added, since that line is not expected back. The slot
        // counts 3 lines, the two articles and the description, and a quantity of 2 + 7 = 9.
        TSale parked = sale;
        sale.doc.lines.rows.emplace_back();

        Swap(sale, 1);
        // What is left in hand must equal a new sale of the same type. An exemption or price list
        // that stayed behind would be applied to the next client.
        EXPECT_EQ(sale.doc, NewSale({type}, ask).doc);
        EXPECT_FALSE(sale.exemption);
        EXPECT_NE(sale.priceList, resale);
        const TBillSlot slot = ReadBillSlots(type)[1];
        EXPECT_EQ(std::tie(slot.table, slot.name, slot.lines, slot.quantity),
                  std::tuple(-12, QString("Oficina do Largo"), 3, 9));

        Swap(sale, 1);
        EXPECT_EQ(sale.exemption, parked.exemption);
        EXPECT_EQ(sale.referenceKind, parked.referenceKind);
        EXPECT_EQ(sale.priceList, resale);
        EXPECT_EQ(sale.proposedMode, 3);
        for (size_t i = 0; i < sale.discounts.size(); ++i) {
            EXPECT_EQ(sale.discounts[i].repeated, parked.discounts[i].repeated);
            EXPECT_EQ(sale.discounts[i].percent, parked.discounts[i].percent);
        }
        EXPECT_EQ(sale.doc.lines.rows[0].serials, QStringList({"A1", "A2"}));
        EXPECT_EQ(Lines(sale), Lines(parked));
        // The lines have just been compared through Lines. Putting the parked ones in lets this
        // comparison judge the rest of the document alone.
        sale.doc.lines = parked.doc.lines;
        EXPECT_EQ(sale.doc, parked.doc);
        // Resuming leaves the rows in the temporary tables, and giving up is what removes them,
        // serial numbers included.
        GiveUpResumedBill(sale);
        EXPECT_EQ(Count("DOC_CAB_CLI_TMP") + Count("DOC_DUMP_CLI_TMP") + Count("NUM_SERIE_TMP"), 0);
    }
}

TEST_F(PendingBills, WhatIsAddedLaterCostsWhatTheChosenPriceListSays)
{
    const int resale = AddPriceList("Revenda");
    UpdateRow("PRECARIOS", {{"CODIGO_PRECO", wine}, {"CODIGO_PRECARIO", resale}}, {{"PRECO_MOEDA1", 3.5}});
    // Parks a sale that uses the resale list, lets something happen to the stored bill, resumes it
    // and returns the price of wine added afterwards: 3.5 from the resale list, or 5 where that
    // list can no longer be used. The case that deletes the list comes last, as the first one
    // needs it.
    const auto priceAfterWaiting = [&](const std::function<void()> &meanwhile) {
        TSale sale = Draft(SimplifiedInvoice, 0, {{hammer}});
        sale.priceList = resale;
        Swap(sale, 0);
        meanwhile();
        Swap(sale, 0);
        EXPECT_EQ(Outcome(InsertArticleLine(sale, {.key = {wine}}, ask).refusal), "ok");
        return double(sale.doc.lines.rows.back().price.first);
    };
    EXPECT_EQ(priceAfterWaiting([] {}), 3.5);
    EXPECT_EQ(priceAfterWaiting([] { ExecSQL("UPDATE DOC_CAB_CLI_TMP SET CODIGO_PRECARIO = 0"); }), 5)
        << "it was parked by an earlier version";
    EXPECT_EQ(priceAfterWaiting([&] { DeleteRow("PRECARIO", {{"ID_PRECO", resale}}); }), 5);
}

TEST_F(PendingBills, ACopyOfAHandwrittenDocumentKeepsItsNumber)
{
    const int copies = AddSeries("09", SeriesKind::ManualCopy);
    Register(copies, Invoice);
    TSale sale = NewSale({.type = Invoice, .recoveryDate = {2026, 2, 27}}, ask);
    Carrega_Cliente(sale, bakery, ask);
    sale.series.chosenId = copies;
    sale.series.copiedSeries = "A";
    sale.series.copiedNumber = "123";
    Swap(sale, 0);
    // The number of the handwritten document goes into the slot with its bill. Were it to stay in
    // hand, the next copy would start with a number that belongs to another document.
    EXPECT_EQ(sale.series.copiedNumber, "");
    Swap(sale, 0);
    EXPECT_EQ(sale.series.chosenId, copies);
    EXPECT_EQ(sale.series.copiedSeries + '/' + sale.series.copiedNumber, "A/123");
}

TEST_F(PendingBills, ResumedOnALaterDayItIsOfThatDay)
{
    TSale sale = Draft(DeliveryGuide, garage, {{hammer}});
    Swap(sale, 0);
    // Slots belong to one type of document and to one user: the parked guide shows neither among
    // the invoices nor to user 2.
    EXPECT_EQ(ReadBillSlots(Invoice)[0].bill, 0);
    SetCurrentUser(2);
    EXPECT_EQ(ReadBillSlots(DeliveryGuide)[0].bill, 0);
    SetCurrentUser(1);

    SetDay({2027, 1, 4}, {9, 30});
    Swap(sale, 0);
    const TClientDoc doc = Stored(Issue(sale));
    // The number follows the year of issue, 27, and not that of parking. The due date is 30 days
    // after 4 January, and transport starts an hour after the new time.
    EXPECT_EQ(doc.issue.number, 2701000001);
    EXPECT_EQ(doc.dueDate, QDate(2027, 2, 3));
    EXPECT_EQ(doc.transportStart, ServerNow().addSecs(3600));
}

TEST_F(PendingBills, GoodsOfAParkedGuideDoNotLeaveBeforeItIsIssued)
{
    SetDay({2026, 3, 2}, {9, 0});
    TSale sale = Draft(DeliveryGuide, garage, {{hammer}});
    Swap(sale, 0);
    SetDay({2026, 3, 2}, {9, 50});
    Swap(sale, 0);
    SetDay({2026, 3, 2}, {10, 55});
    // At 9:00 the proposed start would be 10:00 and at 9:50 it would be 10:50. By 10:55 both have
    // gone by, so the guide leaves an hour after its issue.
    EXPECT_EQ(Stored(Issue(sale)).transportStart, QDateTime(QDate(2026, 3, 2), QTime(11, 55)));

    // A start of the user's own stays.
    sale = Draft(DeliveryGuide, garage, {{hammer}});
    const QDateTime tomorrow(QDate(2026, 3, 3), QTime(8, 15));
    sale.doc.transportStart = tomorrow;
    Swap(sale, 0);
    Swap(sale, 0);
    EXPECT_EQ(Stored(Issue(sale)).transportStart, tomorrow);
}

TEST_F(PendingBills, ABillKeepsItsSeriesAndItsSettlement)
{
    const int other = AddSeries("03", SeriesKind::Normal);
    Register(other, Invoice);
    TSale sale = Draft(Invoice, bakery, {{hammer}});
    sale.series.chosenId = other;
    sale.settleAtIssue = true;
    Swap(sale, 0);

    sale = Draft(Invoice, garage, {{wine}});
    sale.series.chosenId = 1;
    Swap(sale, 0);
    // The same swap hands over the bill of series 03 and stores the one of series 1, so each must
    // bring its own choice and not inherit the other's.
    EXPECT_EQ(std::pair(sale.series.chosenId, sale.settleAtIssue), std::pair(other, true));
    Swap(sale, 0);
    EXPECT_EQ(std::pair(sale.series.chosenId, sale.settleAtIssue), std::pair(1, false));

    // A series that was closed while the bill waited cannot be used for its issue. The choice
    // comes back as 0 and not as the old key.
    UpdateRow("DOC_SERIES", {{"SRS_ID", other}}, {{"SRS_ACTIVO", false}});
    Swap(sale, 0);
    EXPECT_EQ(sale.series.chosenId, 0);
}

TEST_F(PendingBills, AResumedBillOutlivesItsSessionAndIsIssuedOnce)
{
    TSale earlier = Draft(Invoice, bakery, {{hammer}});
    Swap(earlier, 1);
    earlier = Draft(Invoice, garage, {{wine}});
    Swap(earlier, 1);
    EXPECT_EQ(Waiting(), "|Oficina do Largo|");

    LogInAgain();
    // The bill of the bakery was resumed and never issued, so it waits again after the login. Its
    // old slot now holds the garage's bill, and it moves to the first free one.
    EXPECT_EQ(Waiting(), "Padaria Central|Oficina do Largo|");
    TSale later = NewSale({Invoice}, ask);
    Swap(later, 0);
    EXPECT_EQ(Waiting(), "|Oficina do Largo|");

    // The earlier session was not dead after all.
    EXPECT_THAT(Outcome(IssueSale(earlier, ask)), testing::HasSubstr("retomada noutro posto"));
    EXPECT_THAT(Outcome(SwapPendingBill(earlier, ReadBillSlots(Invoice)[2], ask)),
                testing::HasSubstr("retomada noutro posto"));
    // Giving up from the session that lost the bill must not remove the rows that the later
    // session now holds, or the issue below would fail.
    GiveUpResumedBill(earlier);
    Issue(later);
    LogInAgain();
    EXPECT_EQ(Waiting(), "|Oficina do Largo|");
}

TEST_F(PendingBills, ASwapWhoseCommitWasNotConfirmedIsLookedUp)
{
    TSale sale = Draft(Invoice, bakery, {{hammer}});
    Swap(sale, 0);
    const TBillSlot slot = ReadBillSlots(Invoice)[0];
    int failed = 0;
    // Fails the first two commits that would mark a bill as resumed. The query runs inside the
    // transaction and so sees the mark before it is committed. After the first failure the till
    // looks, finds nothing done and passes the error on, with sale and slot as they were.
    TTransaction::atCommit = [&failed] {
        if (failed < 2 && RowExists("SELECT 1 FROM DOC_CAB_CLI_TMP WHERE DCC_EDIT_DATE IS NOT NULL")) {
            ++failed;
            throw EDatabaseError(EDatabaseError::Other, "No commit");
        }
    };
    EXPECT_THROW((void)SwapPendingBill(sale, slot, ask), EDatabaseError);
    EXPECT_FALSE(IsWorthParking(sale));
    EXPECT_EQ(ReadBillSlots(Invoice)[0].bill, slot.bill);

    // This time the server has done it by the time the till looks.
    SetServerClock([&failed, now = ServerNow()] {
        // Gives the bill the last code handed out by the generator, the one the failed swap had
        // drawn, as if its commit had gone through. GEN_ID with a step of 0 reads the generator
        // without moving it. The swap then finds its own code and completes.
        if (failed == 2)
            ExecSQL("UPDATE DOC_CAB_CLI_TMP SET CODIGO_DOCUMENTO = GEN_ID(GEN_DOC_CAB_CLI_TMP, 0)");
        return now;
    });
    Swap(sale, 0);
    EXPECT_EQ(sale.doc.client, bakery);
    // The hook is static and refers to a local variable, so it must be taken off before the test
    // ends.
    TTransaction::atCommit = {};
}

TEST_F(PendingBills, ASlotThatChangedElsewhereChangesNothingHere)
{
    TSale here = Draft(Invoice, bakery, {{hammer}});
    const TClientDoc mine = here.doc;
    TSale there = Draft(Invoice, garage, {{wine}});
    // Filled, swapped and emptied at the other till, each time after this one has looked.
    for (int change = 0; change < 3; ++change) {
        const TBillSlot seen = ReadBillSlots(Invoice)[0];
        Swap(there, 0);
        const int left = ReadBillSlots(Invoice)[0].bill;
        EXPECT_THAT(Outcome(SwapPendingBill(here, seen, ask)), testing::HasSubstr("noutro posto"));
        EXPECT_EQ(here.doc, mine);
        EXPECT_EQ(ReadBillSlots(Invoice)[0].bill, left);
        // Prepares the next round: after filling the free slot the other till swaps in a second
        // bill, and after that an empty sale, which empties the slot.
        there = change == 0 ? Draft(Invoice, garage, {{bread}}) : NewSale({Invoice}, ask);
    }
    EXPECT_EQ(Waiting(), "||");
}

TEST_F(PendingBills, ABillThatWaitsAgainSinceALoginElsewhereIsNotSwappedWithItself)
{
    TSale sale = Draft(Invoice, bakery, {{hammer, 3}});
    Swap(sale, 1);
    Swap(sale, 1);
    LogInAgain();
    EXPECT_EQ(Waiting(), "|Padaria Central|");
    // The sale in hand and the one in the slot are the same bill here. A swap would park it over
    // itself, so it is refused, and the issue then removes the waiting entry.
    EXPECT_THAT(Outcome(SwapPendingBill(sale, ReadBillSlots(Invoice)[1], ask)),
                testing::HasSubstr("foram alteradas noutro posto"));
    EXPECT_EQ(sale.doc.lines.rows[0].quantity, 3);
    Issue(sale);
    EXPECT_EQ(Waiting(), "||") << "it would be invoiced twice";
}

TEST_F(PendingBills, AFailedSwapKeepsBothBills)
{
    TSale sale = Draft(Invoice, bakery, {{hammer}});
    Swap(sale, 0);
    sale = Draft(Invoice, garage, {{wine}});
    // The database refuses a serial number of 101 characters, which breaks the swap off while it
    // is writing the lines. The single stored line counted below is that of the bakery's bill.
    sale.doc.lines.rows[0].serials = {QString(101, 'X')};
    EXPECT_THROW(SwapPendingBill(sale, ReadBillSlots(Invoice)[0], ask), EDatabaseError);
    EXPECT_EQ(sale.doc.client, garage);
    EXPECT_EQ(ReadBillSlots(Invoice)[0].name, "Padaria Central");
    EXPECT_EQ(Count("DOC_DUMP_CLI_TMP"), 1);
}

TEST_F(PendingBills, WhatABillImportedIsStillCheckedAtItsIssue)
{
    const int order = Issue(Order, bakery, {{hammer, 5}});
    TSale sale = Imported(Invoice, order);
    Swap(sale, 0);
    EXPECT_FALSE(sale.imported);
    Swap(sale, 0);
    EXPECT_TRUE(sale.imported);

    // A second copy of the sale with the same import. Once the first is issued the order has been
    // used up, and the restored import data must let the check notice it.
    TSale same = sale;
    Issue(sale);
    EXPECT_THAT(Outcome(IssueSale(same, ask)), testing::HasSubstr("O documento importado ("));

    TSale copy = Draft(Invoice, bakery, {});
    ask.Expect("preços originais");
    ask.Expect("já saiu com a guia?");
    EXPECT_EQ(Outcome(DuplicateDocs(copy, DeliveryGuide, {Issue(DeliveryGuide, bakery, {{hammer}})}, ask)), "ok");
    Swap(copy, 0);
    Swap(copy, 0);
    EXPECT_FALSE(copy.imported) << "a copy may still import, and have another client";
}

TEST_F(PendingBills, AnEndedSessionLeavesItsSaleToTheNextOne)
{
    EXPECT_EQ(ParkForNextLogin(NewSale({Invoice}, ask)), "") << "nothing was typed";
    EXPECT_EQ(ParkForNextLogin(Draft(CreditNote, bakery, {})), "");

    TSale resumed = Draft(Invoice, garage, {{wine}});
    Swap(resumed, 0);
    Swap(resumed, 0);
    resumed.doc.lines.rows[0].quantity = 7;
    // The user has entered elsewhere, and has not taken the bill there yet.
    LogInAgain();
    EXPECT_THAT(ParkForNextLogin(resumed).toStdString(), testing::HasSubstr("\"Pendentes\""));
    // Parking a resumed bill writes over its own rows. A second set would let the same sale be
    // invoiced twice.
    EXPECT_EQ(Count("DOC_CAB_CLI_TMP"), 1);
    EXPECT_EQ(ReadBillSlots(Invoice)[0].quantity, 7);

    resumed = NewSale({Invoice}, ask);
    Swap(resumed, 0);
    LogInAgain();
    TSale later = NewSale({Invoice}, ask);
    Swap(later, 0);
    EXPECT_EQ(ParkForNextLogin(resumed), "Esta conta pendente foi entretanto retomada noutro posto.");
    EXPECT_EQ(Count("DOC_CAB_CLI_TMP"), 1);
    Issue(later);

    for (int slot = 0; slot < 3; ++slot) {
        TSale sale = Draft(Invoice, bakery, {{hammer}});
        Swap(sale, slot);
    }
    EXPECT_THAT(ParkForNextLogin(Draft(Invoice, garage, {{wine}})).toStdString(), testing::HasSubstr("lugar livre"));
    EXPECT_EQ(Waiting(), "Padaria Central|Padaria Central|Padaria Central");
    // The fourth bill was stored although the three slots were full. It shows up as soon as one of
    // them comes free.
    TSale first = NewSale({Invoice}, ask);
    Swap(first, 1);
    EXPECT_EQ(Waiting(), "Padaria Central|Oficina do Largo|Padaria Central");

    // The server had committed before its answer was lost.
    TSale unconfirmed = Draft(Invoice, bakery, {{hammer}});
    unconfirmed.unconfirmed = Stored(Issue(unconfirmed));
    EXPECT_THAT(ParkForNextLogin(unconfirmed).toStdString(),
                testing::HasSubstr("ficou guardado, com o nº 2601/000002"));
    // No document has this code, so the attempt counts as not stored and the sale is parked after
    // all. With the right code the user is told the number and nothing needs parking.
    unconfirmed.unconfirmed->code += 1000;
    EXPECT_THAT(ParkForNextLogin(unconfirmed).toStdString(), testing::HasSubstr("\"Pendentes\""));
}
