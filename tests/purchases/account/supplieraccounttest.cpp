/*
 * Checks that the different views of a supplier's account agree: the sums, the statement of a
 * period, the list of balances on a day, the windows and the printed pages. Each test buys and
 * pays on chosen days, moving the current day with SetDay, and then compares the views as short
 * strings of amounts. Balances, Statement and Listed query the data directly, while Open shows the
 * account window for the tests that click, type and print. The amounts are picked so that a
 * document counted twice or in the wrong month changes the sum.
 */
#include "masterdata/parties/balances.h"
#include "purchases/account/analiseforndlg.h"
#include "purchases/account/analiseforndlg2.h"
#include "purchases/payments/liqdoc_forn.h"
#include "tests/purchases/suppliers.h"
#include "tests/support/typing.h"

using namespace SupplierType;
using testing::HasSubstr;
using testing::Not;

class SupplierAccount : public SuppliersTest
{
protected:
    TAnaliseFornDlg &Open()
    {
        // Destroys the window opened before, so a reference from an earlier call must not be used
        // any more.
        window.emplace(LoadSupplier(supplier).value(), nullptr);
        window->show();
        return *window;
    }
    // Volume, balance, total and debt of March, consignments.
    std::string Balances() const
    {
        const TSupplierBalances sums = LoadSupplierBalances(supplier, MonthPeriod(2026, 3));
        QStringList amounts;
        for (const long double amount :
             {sums.volume, sums.balance, sums.periodTotal, sums.periodOwed, sums.consignments})
            amounts << QString::number(double(amount));
        return amounts.join(' ').toStdString();
    }
    // Its opening balance, and what each movement does to it.
    std::string Statement(int month = 3) const
    {
        const TSupplierStatement statement = LoadSupplierStatement(supplier, MonthPeriod(2026, month), false);
        QString text = QString::number(double(statement.openingBalance));
        // The sign is always written, so a movement without effect reads "+0" and is still seen to
        // be listed.
        for (const TSupplierMovement &movement : statement.movements)
            text += QString::asprintf(" %+g", double(movement.effect));
        return text.toStdString();
    }
    // Reads one row, so it needs a supplier that is in the list on that day.
    static double Listed(const QDate &day) { return double(ReadRow(SupplierBalancesSQL(day))->Number("SALDOGERAL")); }

    std::optional<TAnaliseFornDlg> window;
};

TEST_F(SupplierAccount, TheBalanceBesideARowIsThatOfItsDay)
{
    TPurchase dueLater = Purchase(Invoice, {{stamp, 1, 300}});
    SetDueDate(dueLater, {2026, 3, 30});
    Pay({Buy(dueLater)}, {120}, {2026, 3, 5});
    // The invoice stands at the day it was issued, before the payment of the 5th, although it
    // falls due on the 30th.
    EXPECT_EQ(Statement(), "0 +300 -120");
}

TEST_F(SupplierAccount, BalancesAndStatementAgree)
{
    SetDay({2026, 2, 20});
    TPurchase dueInMarch = Purchase(Invoice, {{stamp, 1, 1000}});
    SetDueDate(dueInMarch, {2026, 3, 20});
    const int old = Buy(dueInMarch);
    Pay({old}, {100});
    SetDay({2026, 3, 2});
    const int invoice = Owe(200);
    SetDay({2026, 3, 3});
    const int credit = Owe(30, CreditNote);
    SetDay({2026, 3, 4});
    Owe(7, CashPurchase);
    Owe(55, ConsignmentGuide);
    Owe(66, DeliveryGuide);
    EXPECT_EQ(Outcome(CancelPurchase(Owe(5000))), "ok");
    Pay({credit}, {10}, {2026, 3, 5});
    Pay({old, invoice}, {50, 25}, {2026, 3, 31});
    Pay({old}, {1}, {2026, 4, 1});

    // The volume is 1000 + 200 - 30 + 7. The balance counts the payment of April, which the
    // statement of March leaves out: 900 + 200 - 30 + 10 - 75 = 1005, less 1. Of March's own
    // documents 200 - 25 is owed, less the 20 left of the credit note, which makes 155.
    EXPECT_EQ(Balances(), "1177 1004 177 155 55");
    EXPECT_EQ(Statement(), "900 +200 -30 +0 +0 +10 -75");

    SetDay({2026, 3, 31});
    TAnaliseFornDlg &account = Open();
    const std::string pending = Printed(account.btImprimir, "supplier-statement-pending");
    EXPECT_THAT(pending, HasSubstr("Período de 31-03-2025 até 31-03-2026 (Pendentes)"));
    EXPECT_THAT(pending, Not(HasSubstr("Pagamento")));
    // Until this click the window keeps to pending documents and lists no payments.
    account.chkTodos->click();
    account.DocDataDe->SetDate({2026, 3, 1});
    const std::string all = Printed(account.btImprimir, "supplier-statement");
    EXPECT_THAT(all, HasSubstr("Saldo anterior 900,00"));
    EXPECT_THAT(all, HasSubstr("Pagamento 2026/000002 10,00 1 080,00 Nota de Crédito 2026/000001"));
    EXPECT_THAT(all, HasSubstr("75,00 1 005,00 Recibo Agrupado"));
    EXPECT_THAT(all, HasSubstr("Saldo Atual 1 004,00"));

    SetDay({2028, 1, 3});
    // A year back from this day would begin in 2027. The window has to reach back to the oldest
    // document still owed instead.
    EXPECT_EQ(
        Open().DocDataDe->Date(),
        ReadValue("SELECT DATA_EMISSAO FROM DOC_CAB_FORN WHERE CODIGO_DOCUMENTO = :DOC", {{"DOC", old}}).toDate());
}

TEST_F(SupplierAccount, WhatIsGatheredCountsOnce)
{
    const int whole = Owe(10, DebitNote);
    const int part = Buy(DebitNote, {{stamp, 1, 200}, {stamp, 1, 3000}});
    SetDay({2026, 3, 9});
    TPurchase invoice = Gathering(Invoice, {whole, part});
    // Gives the last line, of 3000, back to its document, so the invoice takes 10 + 200. The
    // totals have to be worked out again after this, or they would still include it.
    ReleaseLines(invoice, {invoice.doc.lines.rows.back().code});
    CalcTotais(invoice);
    Buy(invoice);
    Pay({part}, {1000}, {2026, 3, 10});

    EXPECT_EQ(Balances(), "3210 2210 3210 2210 0");
    // The document taken over whole counts 0 and the other one its remaining 3000, so with the
    // invoice of 210 the sum stays 3210 before the payment.
    EXPECT_EQ(Statement(), "0 +0 +3000 +210 -1000");
    EXPECT_EQ(Listed({2026, 3, 8}), 3210);
    EXPECT_EQ(Listed({2026, 3, 9}), 3210);
    EXPECT_EQ(Listed({2026, 3, 10}), 2210);
    EXPECT_EQ(Shown(Open().DBGridDet, {3, 8}), "1 10,00; 1 200,00");
}

TEST_F(SupplierAccount, WhatIsPaidAheadCountsWithItsDocument)
{
    const int invoice = Owe(70), other = Owe(20);
    Pay({invoice}, {45}, {2026, 1, 9});
    Pay({invoice, other}, {5, 6}, {2026, 2, 10});
    EXPECT_EQ(Statement(1), "0 +0");
    EXPECT_EQ(Statement(2), "0 +0");
    // Payments dated before their invoices have no effect in their own months. They are taken off
    // when the invoice appears: 70 - 45 - 5 = 20 and 20 - 6 = 14.
    EXPECT_EQ(Statement(3), "0 +20 +14");
    EXPECT_EQ(Statement(4), "34");
    for (const auto &[month, owed] : {std::pair{2, 0.}, {3, 0.}, {4, 34.}}) {
        // A supplier may be missing from the list on these days. The sum of no rows is null, which
        // reads as 0, whereas Listed needs a row.
        const QVariant listed =
            ReadValue("SELECT SUM(SALDOGERAL) FROM (" + SupplierBalancesSQL(QDate(2026, month, 1).addDays(-1)) + ")");
        EXPECT_EQ(listed.toDouble(), owed) << month;
    }
    const TSupplierStatement year = LoadSupplierStatement(supplier, {{2026, 1, 1}, {2026, 12, 31}}, false);
    EXPECT_EQ(year.movements[0].reference, "Fatura 2026/000001 de 02-03-2026");
}

TEST_F(SupplierAccount, ADebtStaysWhereItAroseUntilItIsTakenOver)
{
    const int whole = Owe(90);
    const int part = Buy(Invoice, {{stamp, 1, 7}, {stamp, 1, 20}});
    Owe(30);
    SetDay({2026, 4, 5});
    // Takes over 90 + 7 and leaves the line of 20 for the note in May.
    TPurchase note = Gathering(DebitNote, {whole, part});
    ReleaseLines(note, {note.doc.lines.rows.back().code});
    CalcTotais(note);
    Buy(note);
    Owe(1);
    SetDay({2026, 5, 6});
    Buy(Gathering(DebitNote, {part}));

    // Gathering in a later month must not change March: the debt stays with the old documents
    // there, and the new note counts 0. April opens with 90 + 27 + 30 = 147.
    EXPECT_EQ(Statement(3), "0 +90 +27 +30");
    EXPECT_EQ(Statement(4), "147 +0 +1");
    EXPECT_EQ(Statement(5), "148 +0");
    EXPECT_EQ(Statement(6), "148");
    for (const auto &[month, owed] : {std::pair{4, 147.}, {5, 148.}, {6, 148.}})
        EXPECT_EQ(Listed(QDate(2026, month, 1).addDays(-1)), owed);
}

TEST_F(SupplierAccount, WhatTwoInvoicesTakeOfADocumentAddsUpToIt)
{
    // Of 1.43 at 4 % the net amount is 1.375 and the VAT 0.055.
    SetCompany({{"IVA_INC_FORN", true}});
    UpdateRow("IVAS", {{"IVA_ID", Reduced}}, {{"IVA_TAX", 4}});
    // Rounding both halves up would make 1.38 + 0.06 = 1.44, a cent more than the line. The
    // statements below would then no longer show 3.43 and 0.
    const int note = Buy(DebitNote, {{bread, 1, 1.43L}, {bread, 1, 2}});
    SetDay({2026, 4, 5});
    TPurchase first = Gathering(Invoice, {note});
    ReleaseLines(first, {first.doc.lines.rows.back().code});
    CalcTotais(first);
    Buy(first);
    SetDay({2026, 5, 6});
    Buy(Gathering(Invoice, {note}));
    EXPECT_EQ(Statement(4), "3.43 +0");
    EXPECT_EQ(Statement(5), "3.43 +0");
    EXPECT_EQ(Listed({2026, 4, 30}), 3.43);
}

TEST_F(SupplierAccount, PaysPrintsAndVoids)
{
    const int invoice = Buy(Invoice, {{hammer, 10, 10}, {bread, 5, 2, 10}});
    Pay({invoice}, {30});
    Owe(8);
    TAnaliseFornDlg &account = Open();
    ClickRow(account.DBGridLista, 1);
    EXPECT_EQ(Shown(account.DBGridDet, {0, 2, 3, 5, 6}), "MARTELO 10,00 10 0% 23%; PAO 2,00 5 10% 6%");

    // Dated before the other one, so it is not the first in the list.
    ExpectWindow<TLiqDoc_Forn>("Pagamento [Fatura 2026/000001]", [](TLiqDoc_Forn &payment) {
        // 100 at 23 % is 123, and 10 less 10 % at 6 % is 9.54, together 132.54, of which 30 has
        // been paid.
        EXPECT_DOUBLE_EQ(payment.MAXIMO->Value(), 102.54);
        Type(payment.DATA, "1-2-26");
        Choose(payment.MODO_PAG, "Cheque");
        Type(payment.DESCR_PAGAM, "Cheque 123");
        Type(payment.VALOR, "200");
        Click(payment.btGuardar);
        // More than the maximum is refused, and the window has to stay open for a correction.
        EXPECT_TRUE(payment.isVisible());
        Type(payment.VALOR, "2,54");
        SavePicture(&payment, "supplier-payment");
        Click(payment.btEmitir);
    });
    answers.Expect("tem a data 01-02-2026, anterior à do documento Fatura 2026/000001, de 02-03-2026", "Sim");
    answers.Expect("positivo e igual ou inferior ao Máx.");
    const std::string printed = Printed(account.btLiquidar, "supplier-payment-print");
    EXPECT_THAT(printed, HasSubstr("Pagamento Nº 2026/000002 Data Emissão 01-02-2026 Fornecedor 1 Armazéns do Norte"));
    EXPECT_THAT(printed, HasSubstr("Descrição Cheque 123"));
    EXPECT_THAT(printed, HasSubstr("Fatura 2026/000001 02-03-2026 132,54 2,54"));
    EXPECT_EQ(account.DBGridLista->Key(), invoice);
    EXPECT_EQ(Shown(account.DBGridPagam, {2, 3}), "2026/000001 30,00; 2026/000002 2,54");
    // 132.54 - 30 - 2.54 leaves 100 on this invoice, plus the 8 of the other.
    EXPECT_EQ(Plain(account.SaldoActual->text()), "108,00");
    SavePicture(&account, "supplier-account");

    ClickRow(account.DBGridPagam, 1);
    answers.Expect("Pagamento Nº 2026/000002", "Sim");
    Click(account.btAnularPagamento);
    EXPECT_EQ(Settlement(invoice), "4: 30");
    EXPECT_EQ(Shown(account.DBGridPagam, {2}), "2026/000001");
}

TEST_F(SupplierAccount, ALineReadsAsOnItsDocument)
{
    SetCompany({{"IVA_INC_FORN", true}});
    const int guide = Buy(ConsignmentGuide, {{hammer, 2, 1.69L, 25}});
    Buy(Gathering(Invoice, {guide}));
    Buy(Invoice, {{hammer, 2, 1.69L, 25}});
    TAnaliseFornDlg &account = Open();
    for (int row = 0; row < 2; ++row) {
        account.DBGridLista->setCurrentIndex(account.DBGridLista->model()->index(row, 0));
        // One invoice was gathered from a guide and the other typed directly, yet both lines must
        // read alike. 3,38 is 2 * 1.69, before the discount.
        EXPECT_EQ(Shown(account.DBGridDet, {2, 7}), "1,69 3,38");
    }
}

TEST_F(SupplierAccount, PaysTheMarkedInvoicesTogether)
{
    const int first = Owe(10), second = Owe(20), third = Owe(30);
    Owe(5, SupplierType::CreditNote);
    TAnaliseFornDlg &account = Open();
    account.DBGridLista->selectAll();
    ExpectWindow<TLiqDoc_Forn>("Pagamentos multiplos", [this](TLiqDoc_Forn &payment) {
        EXPECT_TRUE(payment.lbDeFora->isVisible());
        EXPECT_THAT(payment.lbDeFora->text().toStdString(), HasSubstr("rédito nº 2026/000001."));
        const auto enter = [&payment](const QString &amounts) {
            payment.DBGridDump->GoTo(0, TLiqDoc_Forn::Amount);
            payment.DBGridDump->setFocus();
            TypeInto(&payment, amounts);
        };
        enter("0\n-5\n0\n");
        // Zeros and a negative amount leave nothing to pay, so the button must stay disabled.
        EXPECT_FALSE(payment.btEmitir->isEnabled());
        // The amount is cut down to the 30 that is owed, with a message, and the cursor stays on
        // its row.
        answers.Expect("superior ao valor em dívida!\r\rFicou em 30,00", "Ok");
        enter("99\n");
        EXPECT_EQ(payment.DBGridDump->currentIndex().row(), 0) << "where a slip is mended";
        enter("99");
        QTest::keyClick(payment.focusWidget(), Qt::Key_Down);
        enter("30\n0\n2,5\n");
        EXPECT_EQ(Shown(payment.DBGridDump, {3, 4}), "30,00 30,00; 20,00 0,00; 10,00 2,50");
        SavePicture(&payment, "supplier-payment-grouped");
        Click(payment.btGuardar);
    });
    Click(account.btLiquidar);
    EXPECT_EQ(Settlement(third), "3: 30");
    // An amount of 0 keeps the invoice out of the payment, though it was marked.
    EXPECT_EQ(Settlement(second), "1: 0");
    EXPECT_TRUE(account.DBGridLista->GoToKey(first));
    EXPECT_EQ(Shown(account.DBGridPagam, {0, 3, 4}), "A 32,50 2,50");
    EXPECT_THAT(Printed(account.Impre, "supplier-payment-grouped-print"), HasSubstr("30,00 30,00 Total 32,50"));
}

TEST_F(SupplierAccount, ButtonsFollowRightAndState)
{
    const int invoice = Owe(10);
    const int payment = Pay({invoice}, {1});
    // Opens the window anew each time, so that it reads the state and the rights again. The three
    // values stand for paying, voiding and printing.
    const auto enabled = [this] {
        TAnaliseFornDlg &account = Open();
        account.chkTodos->click();
        return std::vector{account.btLiquidar->isEnabled(), account.btAnularPagamento->isEnabled(),
                           account.Impre->isEnabled()};
    };
    EXPECT_EQ(enabled(), (std::vector{true, true, true}));

    // Older data have cancelled documents with payments.
    UpdateRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", invoice}}, {{"CODIGO_ESTADO", DocState::Cancelled}});
    EXPECT_EQ(enabled(), (std::vector{false, false, true}));
    EXPECT_THAT(Outcome(VoidPayment(payment)), HasSubstr("documento anulado"));
    // After the refusal the payment must still be there.
    EXPECT_TRUE(LoadPayment(payment));

    UpdateRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", invoice}}, {{"CODIGO_ESTADO", DocState::PartlySettled}});
    // A row in this table takes the right away, and printing goes with it.
    InsertRow("USERSOUTROS", {{"UOUTCODUTILIZ", 1}, {"UOUTLUOUTID", SupplierPaymentsRight}});
    EXPECT_EQ(enabled(), (std::vector{false, false, false}));
}

TEST_F(SupplierAccount, PurchasesByArticle)
{
    Buy(Gathering(Invoice, {Buy(DeliveryGuide, {{hammer, 10, 5, 10}})}));
    Buy(CreditNote, {{hammer, 2, 5}, {bread, 1, 2}});
    EXPECT_EQ(Outcome(CancelPurchase(Buy(Invoice, {{wine, 1}}))), "ok");
    SetDay({2026, 4, 1});
    Buy(Invoice, {{wine, 7}});
    // Back in March, so that the window opens on that month and the wine of April stays outside.
    SetDay({2026, 3, 15});

    TAnaliseFornDlg2 analysis(LoadSupplier(supplier).value(), nullptr);
    analysis.show();
    // The gathered guide counts once, through its invoice: 10 * 5 less 10 % is 45. Credit notes
    // count as negative, and the cancelled wine is missing. Grouped, the hammers come to 10 - 2 =
    // 8 and 45 - 10 = 35.
    EXPECT_EQ(Shown(analysis.DBGridLista, {3, 5, 6}), "MARTELO 10 45,00; MARTELO -2 -10,00; PAO -1 -2,00");
    EXPECT_EQ(analysis.DBGridLista->model()->columnCount(), 7);
    SavePicture(&analysis, "supplier-purchases");
    EXPECT_THAT(
        Printed(analysis.btImprAgrupado, "supplier-purchases-grouped"),
        HasSubstr(
            "31-03-2026 (Agrupado) Referência Descrição Quantidade Total MARTELO Martelo de orelhas 8 35,00 PAO"));
    analysis.DocDataDe->SetDate({2026, 4, 1});
    analysis.DocDataAte->SetDate({2026, 4, 1});
    EXPECT_THAT(Printed(analysis.btImprimir, "supplier-purchases-print"), HasSubstr("VINHO Vinho tinto 7 7,00"));
}
