/*
 * Follows payments to suppliers through their whole life: prepared, posted, refused, voided, and
 * posted by two workstations at the same moment. Most tests create debts with Owe, pay them with
 * Pay and read the result as a short text from Settlement. Where the steps matter one by one,
 * Payment prepares what PostPayment later writes, so that something can happen in between. Outcome
 * turns a refusal into its message and success into "ok", while database failures arrive as
 * exceptions.
 */
#include "purchases/payments/liqdoc_forn.h"
#include "purchases/supplierdocstate.h"
#include "tests/purchases/suppliers.h"
#include "tests/support/workstations.h"

using testing::EndsWith;
using testing::HasSubstr;

using Payments = SuppliersTest;

TEST_F(Payments, SettleInPartsAndAreVoidedInAnyOrder)
{
    const int invoice = Owe(100);
    const int first = Pay({invoice}, {30});
    // Settlement gives the state and the amount settled: 1 while nothing is paid, 4 when part is,
    // 3 when all is.
    EXPECT_EQ(Settlement(invoice), "4: 30");
    // Without amounts Pay takes all that is still owed, here 70.
    const int rest = Pay({invoice});
    EXPECT_EQ(Settlement(invoice), "3: 100");
    EXPECT_FALSE(NewPayment({invoice}));

    const TSupplierDoc stored = Bought(rest);
    EXPECT_EQ(stored.number, 2026000002);
    EXPECT_EQ(stored.state, DocState::Closed);
    EXPECT_EQ(stored.paidDoc, invoice);
    EXPECT_EQ(stored.totals.total.first, 70);

    EXPECT_EQ(Outcome(VoidPayment(first)), "ok");
    EXPECT_EQ(Settlement(invoice), "4: 70");
    EXPECT_EQ(Outcome(VoidPayment(first)), "O pagamento já foi anulado.");
    // The code of an invoice gets the same refusal as that of a payment already voided.
    EXPECT_EQ(Outcome(VoidPayment(invoice)), "O pagamento já foi anulado.");
    EXPECT_EQ(Outcome(VoidPayment(rest)), "ok");
    EXPECT_EQ(Settlement(invoice), "1: 0");
    // The numbers 1 and 2 are not given out again, though both payments have been voided.
    EXPECT_EQ(Bought(Pay({invoice})).number, 2026000003) << "papers with the others are about";
}

TEST_F(Payments, TakeOnlyWhatIsOwed)
{
    const int invoice = Owe(10.74);
    const int negative = Owe(5);
    // Owe made this an ordinary debt, so its total is turned negative directly in the row.
    UpdateRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", negative}}, {{"VALOR_TOTAL1", -5}});
    // The cases build on each other and must keep their order. Of 10.74, first 10 and then 0.73
    // are paid, which leaves exactly 0.01 to settle the invoice. A refused amount must leave the
    // state as it was. For a negative document the amount has to be negative and no larger than
    // the debt: -5.01 is refused, -2 and -3 settle it.
    const struct
    {
        int doc;
        long double amount;
        const char *outcome;
        int state;
    } cases[] = {{invoice, 0, "positivo", 1},  {invoice, -1, "positivo", 1},     {invoice, 10.75, "positivo", 1},
                 {invoice, 10, "ok", 4},       {invoice, 0.73, "ok", 4},         {invoice, 0.01, "ok", 3},
                 {negative, 1, "negativo", 1}, {negative, -5.01, "negativo", 1}, {negative, -2, "ok", 4},
                 {negative, -3, "ok", 3}};
    for (const auto &c : cases) {
        SCOPED_TRACE(double(c.amount));
        TPayment payment = Payment({c.doc}, {c.amount});
        EXPECT_THAT(Outcome(PostPayment(payment)), HasSubstr(c.outcome));
        EXPECT_EQ(Bought(c.doc).state, c.state);
    }
}

TEST_F(Payments, SeveralInvoicesAtOnce)
{
    const int cents = Owe(10.74), whole = Owe(50), leftOut = Owe(7), note = Owe(3, SupplierType::DebitNote);
    Pay({cents}, {10});
    // Four documents but three amounts: the debit note drops out of a joint payment, and the
    // amounts go to the invoices in order. The 0 for the last one leaves it out, so two rows are
    // stored.
    const int grouped = Pay({note, cents, whole, leftOut}, {0.74, 20, 0});
    EXPECT_EQ(Bought(grouped).paidGroup, 2026000002);
    EXPECT_DOUBLE_EQ(Bought(grouped).totals.total.first, 20.74);
    EXPECT_EQ(Count("RECIBOS_AGRUP_FORN WHERE RA_CODIGO_DOCUMENTO = -2026000002"), 2);
    EXPECT_EQ(Bought(cents).state, DocState::Settled);
    EXPECT_EQ(Settlement(whole), "4: 20");
    EXPECT_EQ(Settlement(leftOut), "1: 0");

    // The one invoice among those chosen is paid alone, wherever it stands.
    const TPayment alone = Payment({note, cents, whole});
    // Here cents is already settled, which leaves whole as the one invoice to pay. In the next
    // check no invoice is owed at all, so the debit note is taken.
    EXPECT_FALSE(alone.grouped);
    EXPECT_EQ(alone.docs.first().code, whole);
    EXPECT_EQ(Payment({cents, note}).docs.first().code, note);

    EXPECT_EQ(Outcome(VoidPayment(grouped)), "ok");
    EXPECT_EQ(Settlement(cents), "4: 10");
    EXPECT_EQ(Settlement(whole), "1: 0");
    EXPECT_EQ(Count("RECIBOS_AGRUP_FORN"), 0);
}

TEST_F(Payments, NameTheCreditThatIsSettledApart)
{
    using namespace SupplierType;
    const int invoice = Owe(100), other = Owe(50), debit = Owe(8, DebitNote);
    const auto said = [](const QList<int> &chosen) {
        const TLiqDoc_Forn window(Payment(chosen), nullptr);
        // The window is not shown, so isVisible would be false for the label in every case;
        // isHidden tells whether the label itself was hidden.
        return window.lbDeFora->isHidden() ? "" : window.lbDeFora->text().toStdString();
    };
    EXPECT_EQ(said({invoice}), "");
    const int used = Owe(3, CreditNote), partly = Owe(30, CreditNote), whole = Owe(7, CreditNote);
    EXPECT_EQ(Outcome(CancelPurchase(Owe(5, CreditNote))), "ok");
    // Paid in full, this note must not be named as credit, and neither must the cancelled one.
    // What remains is 30 - 10 = 20 of the second and the 7 of the third.
    Pay({used});
    Pay({partly}, {10});
    const std::string credit = "O fornecedor tem crédito por abater, que se liquida à parte: ",
                      first = "Nota de Crédito nº 2026/000002 (20,00 €)",
                      second = "Nota de Crédito nº 2026/000003 (7,00 €).",
                      leftOut = "Só as faturas se pagam em conjunto. Fica por liquidar, à parte: ";
    const struct
    {
        const char *name;
        QList<int> chosen;
        // The notes left out are named in the order in which they were chosen, the remaining
        // credit in the order of its numbers. A credit note that was itself chosen is not repeated
        // as credit.
        std::string said;
    } cases[] = {
        {"an invoice", {invoice}, credit + first + ", " + second},
        {"several", {invoice, other}, credit + first + ", " + second},
        {"a debit note", {debit}, credit + first + ", " + second},
        {"a credit note itself", {partly}, ""},
        {"with one credit note", {invoice, partly}, leftOut + "Nota de Crédito nº 2026/000002. " + credit + second},
        {"with all of them",
         {whole, invoice, other, partly},
         leftOut + "Nota de Crédito nº 2026/000003, Nota de Crédito nº 2026/000002."}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(said(c.chosen), c.said);
    }
    EXPECT_EQ(Payment({invoice, other}).Amount(), 150);
}

TEST_F(Payments, KnowWhatHappenedWhileTheyWereTyped)
{
    const int invoice = Owe(100), other = Owe(10), cancelled = Owe(10);
    // All three are prepared before anything else happens, so they carry amounts that are out of
    // date when they are posted.
    TPayment grouped = Payment({other, invoice});
    TPayment modest = Payment({invoice}, {40});
    TPayment late = Payment({cancelled});
    Pay({invoice}, {60});
    EXPECT_EQ(Outcome(CancelPurchase(cancelled)), "ok");

    EXPECT_THAT(Outcome(PostPayment(late)), HasSubstr("noutro posto"));
    // The refusal names the row at fault, counted from 0, and the payment learns that 40 is owed
    // now. The other document, for which there was enough, stays unpaid. The modest payment of 40
    // still fits exactly.
    EXPECT_EQ(PostPayment(grouped).value().row, 1);
    EXPECT_EQ(grouped.docs[1].owed, 40);
    EXPECT_EQ(Settlement(other), "1: 0");
    EXPECT_EQ(Outcome(PostPayment(modest)), "ok");
    EXPECT_EQ(Settlement(invoice), "3: 100");
}

TEST_F(Payments, AreNumberedInTheYearOfTheirDate)
{
    const int invoice = Owe(100);
    const int lastYear = Pay({invoice}, {1}, {2025, 12, 31});
    EXPECT_EQ(Bought(lastYear).number, 2025000001);
    EXPECT_EQ(Bought(lastYear).registered, QDate(2026, 3, 2));
    // The number is the year followed by six digits. After 999999 the next one would run into the
    // year 2027, so it has to be refused.
    UpdateRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", Pay({invoice}, {1})}}, {{"NUMERO", 2026999999.0}});
    TPayment payment = Payment({invoice});
    EXPECT_THAT(Outcome(PostPayment(payment)), HasSubstr("esgotada"));
}

TEST_F(Payments, AFailureHalfWayLeavesNothing)
{
    const int first = Owe(10), second = Owe(20);
    const int earlier = Pay({first, second}, {1, 1});
    // The rule accepts the data as they are, with 1 paid on the second document. Paying its rest
    // would make that 20 and voiding would make it 0, so both fail on the second document.
    ExecSQL(QString("ALTER TABLE DOC_CAB_FORN ADD CHECK (CODIGO_DOCUMENTO <> %1 OR VALOR_LIQUIDADO1 = 1)").arg(second));
    TPayment payment = Payment({first, second});
    EXPECT_THROW((void)PostPayment(payment), EDatabaseError);
    EXPECT_THROW((void)VoidPayment(earlier), EDatabaseError);
    // The payment in memory must not keep a code for a document that was rolled back.
    EXPECT_EQ(payment.code, 0);
    EXPECT_EQ(Settlement(first), "4: 1");
    EXPECT_EQ(Count("DOC_CAB_FORN WHERE CODIGO_TIPO = 90"), 1);
    EXPECT_EQ(Count("RECIBOS_AGRUP_FORN"), 2);
}

// No card can be deleted while documents name it, so only older data lack the supplier.
TEST_F(Payments, SettleWhatIsOwedToASupplierWithoutACard)
{
    const int invoice = Owe(100), other = Owe(20);
    DeleteRow("FORNECEDORES", {{"CODIGO_FORNECEDOR", supplier}});
    Pay({invoice, other}, {100, 5});
    EXPECT_EQ(Settlement(invoice), "3: 100");
    const int rest = Pay({other});
    EXPECT_EQ(Settlement(other), "3: 20");
    EXPECT_EQ(Outcome(VoidPayment(rest)), "ok");
    EXPECT_EQ(Settlement(other), "4: 5");
}

TEST_F(Payments, OneThatALostServerCommittedIsRecognised)
{
    const int invoice = Owe(100);
    TPayment payment = Payment({invoice}, {40});
    // Takes the place of a commit that fails. It has to be taken off again before the next step,
    // or Pay below would fail as well.
    TTransaction::atCommit = [] { throw EDatabaseError(EDatabaseError::Other, "No commit"); };
    EXPECT_THROW((void)PostPayment(payment), EDatabaseError);
    TTransaction::atCommit = {};
    ASSERT_TRUE(payment.unconfirmed);
    EXPECT_FALSE(WasStoredAfterAll(payment));

    // Puts a payment that really is stored in the place of the unconfirmed one, as if the commit
    // had succeeded and just the answer was lost. The payment then takes over what was stored, 30
    // instead of 40.
    payment.unconfirmed = Bought(Pay({invoice}, {30}));
    EXPECT_TRUE(WasStoredAfterAll(payment));
    EXPECT_EQ(payment.Amount(), 30);
    EXPECT_EQ(payment.number, 2026000001);
}

// Left out of a normal run by its prefix. TwoWorkstationsAtOnce names it in a filter, to have it
// carry out orders such as "pagar 12", a word and a document code.
TEST(PaymentsWorkstation, DISABLED_Obeys)
{
    ConnectWorkstation();
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    ObeyOrders([](const QString &order) -> TDeedOfWorkstation {
        const int code = order.section(' ', 1).toInt();
        const auto said = [](const TVerdict &refusal) { return refusal ? refusal->text : "ok"; };
        // The payment is prepared when the order is read, and the deed that is returned does
        // nothing but post it. Each workstation can thus hold a payment prepared before the other
        // one posts. The lambda is mutable because PostPayment changes the payment.
        if (order.startsWith("pagar"))
            return [said, payment = NewPayment({code}).value()]() mutable { return said(PostPayment(payment)); };
        return [=] { return said(order.startsWith("anular") ? VoidPayment(code) : CancelPurchase(code)); };
    });
}

TEST_F(Payments, TwoWorkstationsAtOnce)
{
    TTwoWorkstations two(database.Path(), "PaymentsWorkstation.*");
    const auto race = [&two](const QString &first, const QString &second, int code) {
        return two.Race(first + ' ' + QString::number(code), second + ' ' + QString::number(code));
    };
    for (int round = 0; round < 5 && !HasFailure(); ++round) {
        const int invoice = Owe(100);
        EXPECT_THAT(race("pagar", "pagar", invoice), EndsWith("superior ao valor em dívida!|ok"));
        EXPECT_EQ(PaidAmount(invoice), 100);
        EXPECT_EQ(Settlement(invoice), "3: 100");

        // The highest code is that of the payment that has just won the race.
        const int payment = ReadValue("SELECT MAX(CODIGO_DOCUMENTO) FROM DOC_CAB_FORN").toInt();
        EXPECT_EQ(race("anular", "anular", payment), "O pagamento já foi anulado.|ok");
        EXPECT_EQ(Settlement(invoice), "1: 0");

        EXPECT_THAT(race("pagar", "cancelar", invoice), EndsWith("|ok"));
        // Either of the two may win, but not both: the invoice is paid or it is cancelled.
        EXPECT_NE(PaidAmount(invoice).has_value(), Bought(invoice).state == DocState::Cancelled);
    }
}
