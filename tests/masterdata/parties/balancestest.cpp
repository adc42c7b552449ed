/*
 * Builds sales, purchases and payments around one fixed day and checks the balances that the SQL
 * gives for that day: due, not yet due, and the sum of both. The helpers insert document rows
 * directly, with dates as offsets from the day, and return the new keys so that payments can point
 * at what they pay. The amounts differ enough in size that a document wrongly counted or left out
 * shows in the total. The clients' case also goes through the date question and the list window.
 */
#include "frame/company/doctypes.h"
#include "frame/dialogs/grldatade_adlg.h"
#include "masterdata/parties/balances.h"
#include "tests/masterdata/parties/partytest.h"
#include "tests/support/eventually.h"
#include "tests/support/picture.h"

#include <QCheckBox>
#include <QLabel>

class Balances : public PartyTest
{
protected:
    const QDate day{2024, 3, 10};

    // The dates are days after the day of the balance.
    int Doc(const QString &table, int type, double total, int issued, int due, TParams more)
    {
        // The number grows with each document of the test, whatever its table or type, so no two
        // share one.
        more.Add({{"ID_EMPRESA", 1},
                  {"CODIGO_TIPO", type},
                  {"NUMERO", ++m_number},
                  {"VALOR_TOTAL1", total},
                  {"DATA_EMISSAO", day.addDays(issued)},
                  {"DATA_VENCIMENTO", day.addDays(due)}});
        return InsertRow(table, more, "CODIGO_DOCUMENTO");
    }
    int Sale(int client, int type, double total, int issued, int due, int state = DocState::Open)
    {
        return Doc("DOC_CAB_CLI", type, total, issued, due, {{"CODIGO_CLIENTE", client}, {"CODIGO_ESTADO", state}});
    }
    void Receive(int client, int doc, double amount, int issued, int state = DocState::Settled)
    {
        // A receipt is a sale document of its own, due on the day it is issued. The DOC_DUMP_CLI
        // line says which document it pays and how much, so the receipt's date and state decide
        // whether the amount counts.
        const int receipt = Sale(client, ClientType::Receipt, amount, issued, issued, state);
        InsertRow("DOC_DUMP_CLI", {{"CODIGO_DOCUMENTO", receipt}, {"DOC_ASS", doc}, {"SUB_TOTAL1", amount}});
    }
    int Purchase(int supplier, int type, double total, int issued, int due, int paid = 0)
    {
        // A payment names what it pays in DOC_REF. Zero, the default, stands for none, and a
        // negative number leads to lines in RECIBOS_AGRUP_FORN.
        return Doc("DOC_CAB_FORN", type, total, issued, due,
                   {{"CODIGO_FORNECEDOR", supplier}, {"CODIGO_ESTADO", DocState::Open}, {"DOC_REF", paid}});
    }
    static QStringList Listed(const QString &sql)
    {
        QStringList lines;
        // Each line reads name, due, not yet due, total, as in "Ana 85 1000 1085".
        for (const TRow &row : ReadRows(sql))
            lines << QStringList{row.Text("NOME"), row.Text("SALDOVENC"), row.Text("SALDOVINC"), row.Text("SALDOGERAL")}
                         .join(' ');
        return lines;
    }

private:
    int m_number = 0;
};

TEST_F(Balances, OfClientsAtADay)
{
    using namespace ClientType;
    const int ana = AddClient("Ana");
    // Ana's due part is 100 less the 10 received that day, and less 5 for the credit note of 8
    // with 3 already used: 85. The 20 received a day later and the cancelled 40 do not count.
    const int dueThatDay = Sale(ana, Invoice, 100, -30, 0);
    Receive(ana, dueThatDay, 10, 0);
    Receive(ana, dueThatDay, 20, 1);
    Receive(ana, dueThatDay, 40, -1, DocState::Cancelled);
    Receive(ana, Sale(ana, CreditNote, 8, -5, -5), 3, -4);
    // Issued on the day but due the day after, so the 1000 is not yet due. The next three stay
    // out: one is issued later, one is cancelled and one is a quote.
    Sale(ana, Invoice, 1000, 0, 1);
    Sale(ana, Invoice, 2000, 1, 1);
    Sale(ana, Invoice, 4000, -1, -1, DocState::Cancelled);
    Sale(ana, Quote, 8000, -1, -1);
    const int rui = AddClient("Rui");
    // 0.1 + 0.2 - 0.3 is not exactly zero in binary floating point. Rui must still count as having
    // no balance and stay out of the list of everyone.
    Sale(rui, Invoice, 0.1, -1, -1);
    Sale(rui, DebitEntry, 0.2, -1, -1);
    Sale(rui, CreditEntry, 0.3, -1, -1);

    EXPECT_EQ(Listed(ClientBalancesSQL(day, 0)), QStringList{"Ana 85 1000 1085"});
    // Asked for by code, a client is listed even when he owes nothing.
    EXPECT_EQ(Listed(ClientBalancesSQL(day, rui)), QStringList{"Rui 0 0 0"});

    ExpectWindow<TGrlDataDe_ADlg>("Em:", [&](TGrlDataDe_ADlg &question) {
        question.AskOneDate("Em:", day);
        // ShowClientBalances below starts with Rui. Ticking this box widens the list to everyone,
        // which is why the totals are Ana's.
        question.chkTodos->click();
        Click(question.btOk);
    });
    ExpectWindow("Em: 10-03-2024", [](TGrlEdicao &list) {
        EXPECT_EQ(list.Totals(list.EditTotalsSelected), QVariantList({85.0, 1000.0, 1085.0}));
        // The label is polled until it has its text. Only the end of 1085,00 is compared, which
        // leaves the thousands separator out of the test.
        ASSERT_EVENTUALLY(list.findChild<QLabel *>("lbTotais")->text().contains("085,00"));
        SavePicture(&list, "client-balances");
    });
    ShowClientBalances(rui, nullptr);
}

TEST_F(Balances, OfSuppliersLeaveOutTheSettled)
{
    using namespace SupplierType;
    const int vouga = AddSupplier("Vouga");
    const int invoice = Purchase(vouga, Invoice, 100, -30, 0);
    const int credit = Purchase(vouga, CreditNote, 8, -5, -5);
    Purchase(vouga, Payment, 10, 0, 0, invoice);
    Purchase(vouga, Payment, 20, 1, 1, invoice);
    // One payment covers two documents through the lines with code -7: 30 for the invoice less 3
    // for the credit note makes 27.
    Purchase(vouga, Payment, 27, -1, -1, -7);
    for (const auto &[doc, amount] : {std::pair{invoice, 30}, {credit, 3}})
        InsertRow(
            "RECIBOS_AGRUP_FORN",
            {{"RA_ID_EMPRESA", 1}, {"RA_CODIGO_DOCUMENTO", -7}, {"RA_DOC_ASS", doc}, {"RA_VALOR_LIQUIDADO1", amount}});
    Purchase(vouga, DebitNote, 500, 0, 30);
    Purchase(vouga, CashPurchase, 9000, -1, -1);
    const int beira = AddSupplier("Beira");
    // Paid with 0.1 and 0.2 before the day, so Beira has nothing open and is not listed, although
    // 0.3 - 0.1 - 0.2 leaves a tiny remainder in floating point.
    const int paidInParts = Purchase(beira, Invoice, 0.3, -9, -9);
    Purchase(beira, Payment, 0.1, -2, -2, paidInParts);
    Purchase(beira, Payment, 0.2, -1, -1, paidInParts);
    // The settled amounts on the documents include later payments: 60 is 10 + 20 + 30, with the 20
    // paid a day after. Taking them as they stand would give 35 for Vouga instead of 55.
    for (const auto &[doc, amount, state] : {std::tuple{invoice, 60.0, DocState::PartlySettled},
                                             {credit, 3.0, DocState::PartlySettled},
                                             {paidInParts, 0.3, DocState::Settled}})
        UpdateRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", doc}},
                  {{"VALOR_LIQUIDADO1", amount}, {"CODIGO_ESTADO", state}});

    // Due is 100 - 10 - 30 for the invoice, less 8 - 3 for the credit note: 55. The debit note
    // adds 500 not yet due, and the cash purchase adds nothing.
    EXPECT_EQ(Listed(SupplierBalancesSQL(day)), QStringList{"Vouga 55 500 555"});
}
