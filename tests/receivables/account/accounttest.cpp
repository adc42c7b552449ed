/*
 * Checks a client's current account through its credit figures, manual entries, statement, printed
 * PDF and window. The fixture issues hammers at 12.30 each to the client garage, and its helpers
 * turn figures, grid rows and PDF pages into text to compare. Documents, receipts and
 * cancellations are really posted, so an expected balance is the sum of what the test did before
 * and depends on the day given to SetDay. Answers to dialogs are queued before the click that
 * opens them.
 */
#include "printing/preview/grlimpres.h"
#include "printing/preview/previewpages.h"
#include "receivables/account/clientesccdlg.h"
#include "receivables/account/entries.h"
#include "receivables/account/statement.h"
#include "receivables/cancel.h"
#include "tests/printing/printed.h"
#include "tests/receivables/receivables.h"
#include "tests/support/picture.h"

#include <gmock/gmock.h>

#include <QTest>

using namespace ClientType;
using testing::ElementsAre;
using testing::HasSubstr;

class ClientAccount : public ReceivablesTest
{
protected:
    // The expected texts have a decimal comma, as in "132,54", so the locale is set before a
    // window or statement is made.
    ClientAccount() { QLocale::setDefault(QLocale(QLocale::Portuguese, QLocale::Portugal)); }

    // Of 12.30 for each hammer.
    int Hammers(TClientType type, int count)
    {
        if (type == SimplifiedInvoice)
            ask.Expect("fica paga ao emitir", TScriptedAsk::No);
        return Issue(type, garage, {{hammer, static_cast<long double>(count)}});
    }
    TAccountEntry Entry(TClientType type, const QDate &date, long double amount = 50) const
    {
        return {type, garage, "Juros de mora", date, amount};
    }
    // Works on a copy, so the code that posting fills in does not reach the caller's entry.
    static qint64 Number(TAccountEntry entry)
    {
        EXPECT_EQ(Outcome(PostAccountEntry(entry)), "ok");
        return Stored(entry.code).issue.number;
    }
    std::string Figures() const
    {
        const TCreditSituation credit = LoadClientAccount(garage).credit;
        // In the order of the expected strings: sales volume, consignments, balance, overdue. They
        // are written with a decimal point despite the locale.
        return QString::asprintf("%.2Lf %.2Lf %.2Lf %.2Lf", credit.salesVolume, credit.consignments, credit.balance,
                                 credit.overdue)
            .toStdString();
    }
    static std::vector<std::string> Rows(const TGrid *grid)
    {
        std::vector<std::string> rows;
        for (int row = 0; row < grid->model()->rowCount(); ++row) {
            QStringList cells;
            for (int column = 0; column < grid->model()->columnCount(); ++column)
                cells << grid->model()->index(row, column).data().toString();
            // simplified comes first because it also turns a no-break space before the sign into a
            // plain one, which " €" then matches.
            rows.push_back(cells.join(' ').simplified().remove(" €").toStdString());
        }
        return rows;
    }
    QString Printed(const TAccountView &view)
    {
        TClientesCCDlg window(garage, nullptr);
        window.DocDataDe->SetDate(view.period.from);
        window.DocDataAte->SetDate(view.period.to);
        // The box means the opposite of the flag: ticked, it shows settled documents too.
        window.TODOS->setChecked(!view.onlyPending);
        const QString file = dataFolder.filePath("extrato.pdf");
        // Runs inside the click on btImprimir below. The consent message is queued from within,
        // just before the e-mail button raises it, and the PDF is saved before the preview closes,
        // so the file can be read after the click.
        answers.Expect("Oficina do Largo - Pré-visualização", [&](QWidget *preview) {
            answers.Expect("não deu consentimento");
            GrlImpres->tbEmail->click();
            EXPECT_TRUE(GrlImpres->Paginas->Pages()->SavePdf(file, "Extrato"));
            preview->close();
        });
        window.btImprimir->click();
        return PdfTexts(file).join(' ').remove(" €");
    }
    static void TypeReason(QWidget *box)
    {
        EXPECT_EQ(box->windowTitle(), "Anular Documento");
        QTest::keyClicks(box->findChild<QLineEdit *>("eEdit"), "Engano");
        QTest::keyClick(box->findChild<QLineEdit *>("eEdit"), Qt::Key_Return);
    }
};

TEST_F(ClientAccount, CreditSituation)
{
    EXPECT_EQ(Figures(), "0.00 0.00 0.00 0.00");
    const int invoice = Hammers(Invoice, 10);
    Settle({{invoice, 23}});
    Hammers(SimplifiedInvoice, 1);
    Hammers(ConsignmentGuide, 2);
    // A cancelled invoice must leave no trace in the figures below.
    ASSERT_EQ(Outcome(PostCancellation(Hammers(Invoice, 1), TSentTransports::Refused, "Engano")), "ok");
    // A supplier's orders lie in the same table, under a code that a client has too.
    InsertRow("DOC_CAB_CLI", {{"ID_EMPRESA", 1}, {"CODIGO_TIPO", 24}, {"CODIGO_CLIENTE", garage}, {"VALOR_TOTAL1", 7}});
    Number(Entry(CreditEntry, {2026, 3, 2}, 30));

    const QDate due = Stored(invoice).dueDate;
    SetDay(due.addDays(-1));
    // Sales are 123.00 + 12.30 - 30.00 = 105.30, and the balance is 123.00 - 23.00 - 30.00 =
    // 70.00. A day before the invoice is due, the overdue amount has just the credit entry, hence
    // -30.00.
    EXPECT_EQ(Figures(), "105.30 24.60 70.00 -30.00");
    SetDay(due);
    // On the due date itself the open 100.00 counts as overdue, which makes 70.00.
    EXPECT_EQ(Figures(), "105.30 24.60 70.00 70.00");
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET CC = 'S' WHERE CODIGO_TIPO = 96 AND ID_EMPRESA = 1");
    // With its type now in the account, the guide's 24.60 is added to sales, balance and overdue,
    // and still stands under consignments.
    EXPECT_EQ(Figures(), "129.90 24.60 94.60 94.60");
    // What is left of the invoice, 123.00 - 23.00, without the credit entry or the guide.
    EXPECT_EQ(CreditInUse(garage), 100);
}

TEST_F(ClientAccount, EntriesAreNumberedByTypeAndYearInTheOrderOfTheirDates)
{
    EXPECT_EQ(Number(Entry(DebitEntry, {2026, 3, 2})), 2026000001);
    EXPECT_EQ(Number(Entry(DebitEntry, {2027, 1, 4})), 2027000001);
    EXPECT_EQ(Number(Entry(DebitEntry, {2026, 5, 10})), 2026000002);
    EXPECT_EQ(Number(Entry(CreditEntry, {2026, 3, 2})), 2026000001);

    TAccountEntry early = Entry(DebitEntry, {2026, 5, 9});
    // The refusal also moves the entry's date up to that of the last one, 10 May, so posting it
    // again succeeds.
    EXPECT_THAT(Outcome(PostAccountEntry(early)), HasSubstr("anterior à do último efetuado."));
    EXPECT_EQ(Number(early), 2026000003);
    EXPECT_EQ(early.date, QDate(2026, 5, 10));
    TAccountEntry lastYear = Entry(CreditEntry, {2025, 12, 31});
    EXPECT_THAT(Outcome(PostAccountEntry(lastYear)), HasSubstr("anterior à de hoje."));
    // Less than half a cent, so it comes to no amount, and the answer points to the field to
    // correct.
    TAccountEntry nothing = Entry(CreditEntry, {2026, 3, 2}, 0.004);
    EXPECT_EQ(PostAccountEntry(nothing).value().control, "Valor");
    // The four entries above and early; the refused ones left no row.
    EXPECT_EQ(ReadValue("SELECT COUNT(*) FROM DOC_CAB_CLI").toInt(), 5);

    TAccountEntry mistyped = Entry(CreditEntry, {2026, 12, 31});
    EXPECT_EQ(Outcome(PostAccountEntry(mistyped)), "ok");
    // While it stood, an entry dated 31 December would have barred earlier dates for the year.
    // Cancelled, it no longer does, but its number 2 stays taken and the next is 3.
    EXPECT_EQ(Outcome(PostCancellation(mistyped.code, TSentTransports::Refused, "")), "ok");
    EXPECT_EQ(Number(Entry(CreditEntry, {2026, 3, 2})), 2026000003);
}

TEST_F(ClientAccount, TheStatementRunsFromTheOpeningBalanceToTheAccounts)
{
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET CC = 'S' WHERE CODIGO_TIPO = 96");
    // An address without consent is what brings up the message that Printed waits for.
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"EMAIL", "largo@example.pt"}, {"CLI_CONS_EMAIL", false}});
    const int old = Hammers(Invoice, 10);
    // Leaves 123.00 - 103.00 = 20.00 as the opening balance of April.
    Settle({{old, 103}});
    SetDay({2026, 4, 1});
    const int invoice = Hammers(Invoice, 20), note = Hammers(CreditNote, 1);
    Cancel(Settle({{old, 5}}));
    // One receipt, but three lines in the statement, one for each document it settles.
    Settle({{old}, {note}, {invoice, 46}});
    Hammers(SimplifiedInvoice, 1);
    Hammers(ConsignmentGuide, 2);
    ASSERT_EQ(Outcome(PostCancellation(Hammers(Invoice, 3), TSentTransports::Refused, "Engano")), "ok");

    const TPeriod april = MonthPeriod(2026, 4);
    QStringList balances;
    for (const TClientStatement::TLine &line : ReadClientStatement(garage, {april, false}).lines)
        balances << QString::number(double(line.balance), 'f', 2);
    // From 20.00: invoice +246.00, note -12.30, cancelled receipt 0; the receipt's lines -20.00,
    // +12.30 and -46.00; simplified invoice 0, guide +24.60, cancelled invoice 0.
    EXPECT_EQ(balances.join(' '), "266.00 253.70 253.70 233.70 246.00 200.00 200.00 224.60 224.60");

    const std::string all = Printed({april, false}).toStdString();
    EXPECT_THAT(all,
                HasSubstr("Conta Corrente do Cliente: Oficina do Largo Período de 01-04-2026 até 30-04-2026"
                          " Cliente Oficina do Largo Rua Direita, 2 3000-140 Coimbra NIF 245678905"
                          " Emitente Ferragens do Mondego, Lda. Rua da Sofia, 12 3000-389 Coimbra NIF 500000000 Data"));
    EXPECT_THAT(all, HasSubstr("Saldo anterior 20,00"));
    EXPECT_THAT(all, HasSubstr("12,30 12,30 246,00 Liquidado Nota de Crédito 2601/000001"));
    EXPECT_THAT(all, HasSubstr("224,60 Anulado Sem limite de crédito."));
    EXPECT_THAT(all, HasSubstr("Saldo atual: 224,60"));

    // Brings the balance from 224.60 down to 200.00.
    Number(Entry(CreditEntry, {2026, 4, 1}, 24.6L));
    const QString pending = Printed({april, true});
    EXPECT_TRUE(pending.contains("(Pendentes)") && pending.contains("Lançamentos em conta -24,60 Total 200,00"));
    EXPECT_TRUE(pending.contains("Saldo atual: 200,00"));
    EXPECT_FALSE(pending.contains("Saldo anterior") || pending.contains("Recibo"));
}

TEST_F(ClientAccount, AnEntryFollowsTheDaysEarlierDocumentsInTheStatement)
{
    Hammers(Invoice, 10);
    Number(Entry(CreditEntry, {2026, 3, 2}));
    // Invoice and entry are both of 2 March, and the entry is given by its date alone; it must
    // still come second.
    EXPECT_EQ(ReadClientStatement(garage, {MonthPeriod(2026, 3), false}).lines.at(1).doc.type, CreditEntry);
}

TEST_F(ClientAccount, TheWindowUndoesAPaymentAndThenItsInvoice)
{
    const int other = Hammers(Invoice, 1);
    const int invoice = Issue(Invoice, garage, {{hammer, 10}, {bread, 5, {}, 10}});
    Settle({{invoice, 30}, {other}});
    TClientesCCDlg window(garage, nullptr);
    window.show();
    // Hammers make 123.00 and bread 9.54, which is 10.00 less 10% plus 6% VAT. The other invoice
    // is fully paid, so it is not among the pending ones.
    EXPECT_THAT(Rows(window.DBGridLista),
                ElementsAre("02-03-2026 01-04-2026 Fatura 2601/000002 132,54 30,00 102,54 Parcial. liquidado"));
    EXPECT_THAT(Rows(window.DBGridDet), ElementsAre(HasSubstr("MARTELO"), HasSubstr("10% 0% 0% 6% 0% 10,00")));
    EXPECT_THAT(Rows(window.DBGridAss), ElementsAre(HasSubstr("S 02-03-2026 Recibo 2601/000001 42,30 Liquidado")));
    // An invoice cannot be cancelled while a receipt for it stands.
    EXPECT_FALSE(window.btAnular->isEnabled());
    SavePicture(&window, "client-account");

    answers.Expect("Recibo Nº 2601000001", TypeReason);
    window.btAnularRecibo->click();
    // Both invoices are open again: 132.54 + 12.30.
    EXPECT_EQ(window.SaldoActual->text(), AmountText(144.84));
    EXPECT_FALSE(window.btAnularRecibo->isEnabled());
    EXPECT_TRUE(window.btVer->isEnabled());

    window.DBGridLista->selectRow(1);
    // Shows settled and cancelled documents too, so the invoice stays in the list once cancelled.
    // The newest is on top, which makes row 1 the invoice numbered 1.
    window.TODOS->click();
    answers.Expect("Fatura Nº 2601000001", TypeReason);
    window.btAnular->click();
    EXPECT_EQ(window.DBGridLista->Row(), 1);
    EXPECT_THAT(Rows(window.DBGridLista), ElementsAre(HasSubstr("Em aberto"), HasSubstr("Anulado")));
    EXPECT_FALSE(window.btAnular->isEnabled());

    window.DBGridLista->selectRow(0);
    // Paid behind the window's back, after the row was read as open. Its button is still enabled,
    // so the refusal must come from the stored state, and the balance shown afterwards is the new
    // one.
    Settle({{invoice}});
    answers.Expect("já foi liquidado");
    window.btAnular->click();
    EXPECT_EQ(window.SaldoActual->text(), AmountText(0));
}

TEST_F(ClientAccount, OpensOnAllThatIsPendingHoweverOld)
{
    Settle({{Hammers(Invoice, 1)}});
    SetDay({2026, 3, 9});
    Hammers(Invoice, 2);
    SetDay({2027, 6, 1});
    const TClientesCCDlg window(garage, nullptr);
    // The period starts at the oldest pending invoice, not at the paid one of 2 March, though more
    // than a year has passed.
    EXPECT_EQ(window.DocDataDe->Date(), QDate(2026, 3, 9));
    EXPECT_THAT(Rows(window.DBGridLista), ElementsAre(HasSubstr("2601/000002")));
}

TEST_F(ClientAccount, LinesHaveTheirVATInWhereTheCompanyWorksSo)
{
    Hammers(Invoice, 3);
    SetCompany({{"IVA_INC", true}});
    const TClientesCCDlg window(garage, nullptr);
    // Three at 12.30 with VAT make 36.90. In the pattern, "0*" accepts a price with more or fewer
    // trailing zeros.
    EXPECT_THAT(Rows(window.DBGridDet), ElementsAre(testing::ContainsRegex(" 12,30* 3 .* 23% 36,90$")));
}

TEST_F(ClientAccount, AnEntryIsWrittenWithTheKeyboard)
{
    TClientesCCDlg window(garage, nullptr);
    window.show();
    for (const QPushButton *button : {window.btAnular, window.btAnularRecibo, window.btVer})
        EXPECT_FALSE(button->isEnabled());
    // Goes to whichever field has the focus, so the test relies on Return moving it on. An empty
    // text is just Return, which keeps what the field holds.
    const auto type = [&window](const QString &text) {
        QTest::keyClicks(window.focusWidget(), text);
        QTest::keyClick(window.focusWidget(), Qt::Key_Return);
    };

    window.Credito->click();
    type("Bonus anual");
    type("");
    answers.Expect("Tem de introduzir um valor positivo");
    // The empty amount is refused and the focus stays on it.
    type("");
    EXPECT_EQ(window.focusWidget(), window.Valor);
    SavePicture(&window, "client-account-entry");
    window.Valor->selectAll();
    type("12,5");
    // The credit has no due date to wait for, so it shows at once as a negative overdue amount.
    EXPECT_EQ(window.SaldoVencido->text(), AmountText(-12.5));
    EXPECT_TRUE(window.Recibo->isVisible());

    window.Debito->click();
    type("Engano");
    answers.Expect("Sair sem guardar", "Não");
    // Closing with an unsaved entry asks first, and "Não" keeps the window open. Escape then drops
    // just the entry, and a second Escape closes the window.
    window.BFechar->click();
    QTest::keyClick(window.focusWidget(), Qt::Key_Escape);
    EXPECT_TRUE(window.isVisible());
    EXPECT_THAT(Rows(window.DBGridLista), ElementsAre(HasSubstr("Crédito 2026/000001 12,50 0,00 Fechado Bonus anual")));
    QTest::keyClick(&window, Qt::Key_Escape);
    EXPECT_FALSE(window.isVisible());

    // A row in this table takes the right away from the user, so the button for entries is
    // disabled.
    InsertRow("USERSOUTROS", {{"UOUTCODUTILIZ", 1}, {"UOUTLUOUTID", AccountEntriesRight}});
    EXPECT_FALSE(TClientesCCDlg(garage, nullptr).Debito->isEnabled());
}
