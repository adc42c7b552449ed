/*
 * Follows the VAT of invoices under the cash regime from pending to due, as receipts,
 * rectifications, credit notes and cancellations are posted. Vat() reads one month of the sales
 * VAT listing, where each row has base and VAT due, then base and VAT pending. What a later
 * document makes due is added in that document's month and taken off the pending side there, so a
 * month after the invoice's can show negative pending figures. The other listings are checked
 * against the same amounts.
 */
#include "certification/seal.h"
#include "receivables/cancel.h"
#include "tests/receivables/receivables.h"
#include "tests/reports/readreport.h"
#include "tests/support/picture.h"

using namespace ClientType;

class CashVat : public ReceivablesTest
{
protected:
    CashVat() { AdoptCashVAT(); }

    // Of each article type and rate: base and VAT that are due, and those that are not yet.
    static std::string Vat(int month = 3, int year = 2026)
    {
        return TReadReport("IvadeVendas1", MonthPeriod(year, month)).Rows({"T1", "VALOR", "T1CX", "VALORCX"});
    }
};

TEST_F(CashVat, FallsDueAsItIsPaidOrRectified)
{
    // Several lines of a rate, several rates, and two invoices of one total on one receipt: 352.00 each.
    const int first = Issue(Invoice, garage, {{hammer, 5}, {hammer, 15}, {bread, 50}});
    const int second = Issue(Invoice, garage, {{hammer, 20}, {bread, 20}, {bread, 30}});
    EXPECT_EQ(Vat(), "0 0 200 12; 0 0 400 92");
    // Each invoice totals 352.00, so half of the first and a quarter of the second fall due, at
    // both rates alike: 50 + 25 = 75 of bread and 100 + 50 = 150 of hammers.
    Settle({{first, 176}, {second, 88}});
    EXPECT_EQ(Vat(), "75 4.5 125 7.5; 150 34.5 250 57.5");
    Cancel(Settle({{first}}));
    EXPECT_EQ(Vat(), "75 4.5 125 7.5; 150 34.5 250 57.5");

    const int rectification = Rectify(garage);
    EXPECT_EQ(Vat(), "200 12 0 0; 400 92 0 0");
    Settle({{first}});
    EXPECT_EQ(Vat(), "200 12 0 0; 400 92 0 0") << "what was rectified does not fall due again";
    EXPECT_EQ(TReadReport("VendasTipoArtigo1", MonthPeriod(2026, 3)).Rows({"DESCRICAO", "TOTALIVA", "TOTALIVACX"}),
              "Fatura (RIC) 0 12; Fatura (RIC) 0 92; Recibo (RIC) 4.5 -4.5; Recibo (RIC) 34.5 -34.5; "
              "Retificação de RIC (RIC) 7.5 -7.5; Retificação de RIC (RIC) 57.5 -57.5");
    const TReadReport rectified("RetificacoesdeRIC1");
    // Each invoice carries 52.00 of VAT, of which half of the first and three quarters of the
    // second were still pending: 26 and 39.
    EXPECT_EQ(rectified.Rows({"TIPDOCREF", "VALDOCREFPAG"}), "Fatura 26; Fatura 39");
    EXPECT_EQ(rectified.Total("VALDOCREFPAG"), double(LoadReceipt(rectification)->ShownTotal()));
    SavePicture(rectified.window.get(), "report-rectifications");
}

TEST_F(CashVat, EachMonthHasWhatFellDueInItAndLeavesNoCentBehind)
{
    const int invoice = Issue(Invoice, garage, {{hammer, 1}});
    Settle({{invoice, 4.1}});
    EXPECT_EQ(Vat(), "3.33 0.77 6.67 1.53");
    SetDay({2026, 4, 1});
    Settle({{invoice, 4.1}});
    SetDay({2026, 5, 1});
    // The last payment takes what is left and not a rounded third: 10 - 2 × 3.33 = 3.34 of base
    // and 2.30 - 2 × 0.77 = 0.76 of VAT.
    Settle({{invoice}});
    EXPECT_EQ(Vat(), "3.33 0.77 6.67 1.53") << "what was declared stays as it was";
    EXPECT_EQ(Vat(4), "3.33 0.77 -3.33 -0.77");
    EXPECT_EQ(Vat(5), "3.34 0.76 -3.34 -0.76");
}

TEST_F(CashVat, ASmallCompensatedPartIsNoOddCent)
{
    for (const bool rectified : {false, true}) {
        const int invoice = Issue(Invoice, garage, {{hammer, 10}});
        // The note of 2.46 covers this part of the invoice. Its 0.46 of VAT must not pass for a
        // rounding remainder and be added to the last document, which has 23 - 0.46 = 22.54.
        Settle({{invoice, 2.46}, {Issue(CreditNote, garage, {{hammer, 1, 2}})}});
        const int last = rectified ? Rectify(garage) : Settle({{invoice}});
        EXPECT_DOUBLE_EQ(double(Stored(last).totals.vat.first), 22.54);
    }
    EXPECT_EQ(Vat(), "196 45.08 0 0");
}

TEST_F(CashVat, FollowsTheReceiptsAfterACompensationAndTakesOffANotePaidBack)
{
    const int invoice = Issue(Invoice, garage, {{hammer, 2}, {bread, 10}});
    Settle({{invoice, 12.3}, {Issue(CreditNote, garage, {{hammer}})}});
    EXPECT_EQ(Vat(), "0 0 20 1.2; 0 0 10 2.3");
    // After the note 33.50 is open, so this is half of it, and half of each net base falls due: 10
    // of bread and 5 of hammers.
    Settle({{invoice, 16.75}});
    EXPECT_EQ(Vat(), "10 0.6 10 0.6; 5 1.15 5 1.15");
    Settle({{invoice}});
    Settle({{Issue(CreditNote, garage, {{bread, 5}})}});
    EXPECT_EQ(Vat(), "10 0.6 0 0; 10 2.3 0 0");
}

TEST_F(CashVat, CreditNotesCountAgainstItAndCancelledInvoicesNotAtAll)
{
    const int invoice = Issue(Invoice, garage, {{hammer, 10}});
    Issue(CreditNote, garage, {{hammer, 1}});
    const int rectification = Rectify(garage);
    EXPECT_EQ(Vat(), "90 20.7 0 0");
    EXPECT_EQ(TReadReport("RetificacoesdeRIC1").Total("VALDOCREFPAG"), 20.7);
    EXPECT_EQ(double(LoadReceipt(rectification)->ShownTotal()), 20.7);
    Cancel(rectification);
    // With the invoice gone too, the credit note is left alone, pending at -10 and -2.30.
    EXPECT_EQ(Outcome(PostCancellation(invoice, TSentTransports::Refused, "Engano")), "ok");
    EXPECT_EQ(Vat(), "0 0 -10 -2.3");
    EXPECT_EQ(TReadReport("RetificacoesdeRIC1").Rows({"DESCEST", "VALDOCREFPAG"}), "Anulado 0; Anulado 0");
}

TEST_F(CashVat, WaitsForRectificationAfterTwelveMonths)
{
    Settle({{Issue(Invoice, garage, {{hammer, 10}}), 23}});
    Settle({{Issue(Invoice, bakery, {{hammer}})}});
    // The invoices are of 2 March 2026, so twelve months are complete a day later than this.
    SetDay({2027, 3, 1});
    const TReadReport early("FaturasdeRICaRetificar1");
    EXPECT_EQ(early.Count(), 0);
    EXPECT_FALSE(early.window->btReDef1->isEnabled());

    SetDay({2027, 3, 2});
    const TReadReport waiting("FaturasdeRICaRetificar1");
    EXPECT_EQ(waiting.Rows({"NOME", "VALOR_TOTAL1", "VAL_POR_LIQ"}), "Oficina do Largo 123 100");
    SavePicture(waiting.window.get(), "report-to-rectify");
    // The callback closes the window and rectifies by itself. The open listing must then read its
    // rows again, as its count falls to 0.
    answers.Expect("Retificação de RIC", [this](QWidget *window) {
        window->close();
        Rectify(garage);
    });
    waiting.window->btReDef1->click();
    EXPECT_EQ(waiting.Count(), 0);
    EXPECT_FALSE(waiting.window->btReDef1->isEnabled());
}

TEST_F(CashVat, OfADocumentWithoutAClientCardIsRectifiedAlone)
{
    Issue(SimplifiedInvoice, 0, {{hammer, 2}});
    // As older data have them: a note that names a simplified invoice is not issued under cash VAT.
    for (int notes = 0; notes < 2; ++notes) {
        TSale note = Draft(CreditNote, 0, {{hammer}});
        note.imported = true;
        Issue(note);
    }
    SetDay({2027, 3, 3});
    const TReadReport waiting("FaturasdeRICaRetificar1");
    answers.Expect("Retificação de RIC",
                   [](QWidget *window) { window->findChild<QPushButton *>("btGuardar")->click(); });
    waiting.window->btReDef1->click();
    // Two notes were waiting, and one click rectifies one of them. The simplified invoice was due
    // when issued, so the -20 pending in March 2026 is the notes alone.
    EXPECT_EQ(waiting.Count(), 1);
    EXPECT_EQ(Vat(), "20 4.6 -20 -4.6");
    EXPECT_EQ(Vat(3, 2027), "-10 -2.3 10 2.3");

    const TReadReport rectified("RetificacoesdeRIC1");
    answers.Expect("Retificação de RIC", [](QWidget *window) { window->close(); });
    rectified.window->btReDef1->click();
    EXPECT_TRUE(rectified.window->btReDef2->isEnabled());
}

TEST_F(CashVat, FallsDueWithItsPaymentAlsoOnceTheCompanyHasLeftTheRegime)
{
    const int invoice = Issue(Invoice, garage, {{hammer, 4}});
    SetCompany({{"REGESPIVA", false}});
    Settle({{invoice, 12.3}});
    EXPECT_EQ(Vat(), "10 2.3 30 6.9");
    Settle({{invoice}});
    EXPECT_EQ(Vat(), "40 9.2 0 0");
}

TEST_F(CashVat, ThatReceiptsOfFormerVersionsDidNotDeclareIsMissedUntilTheyAreIssuedAgain)
{
    // What is paid after a rectification was declared by it.
    const int rectified = Issue(Invoice, bakery, {{hammer}});
    Rectify(bakery);
    Settle({{rectified}});

    const int invoice = Issue(Invoice, garage, {{hammer, 4}});
    SetCompany({{"REGESPIVA", false}});
    const int silent = Settle({{invoice, 12.3}});
    // Leaves the receipt without any VAT declared, which is what the listings have to notice. The
    // checks below depend on this change, hence the assertion.
    ASSERT_TRUE(ChangeSealedDoc(silent, SealRule::ChangeAnyway, [=] {
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", silent}}, {{"CODIGO_SUBTIPO", SeriesKind::Normal}});
        UpdateRow("DOC_DUMP_CLI", {{"CODIGO_DOCUMENTO", silent}}, {{"IVA", {}}, {"PRECO1", 0}});
    }));
    Settle({{invoice}});
    for (const char *listing : {"IvadeVendas1", "VendasTipoArtigo1"}) {
        // The text goes straight from this receipt to the closing words, so the bakery's, whose
        // VAT the rectification declared, must not be named. The warning comes although April is
        // asked for and the receipt is of March.
        answers.Expect("não declararam o IVA deles:\r\rRecibo 2603/000001, de 02-03-2026\r\rPara");
        const TReadReport report(listing, MonthPeriod(2026, 4));
        EXPECT_EQ(report.window->lb2Cab->text(), "Falta o IVA de caixa pago por: Recibo 2603/000001, de 02-03-2026");
    }
    Cancel(silent);
    Settle({{invoice}});
    EXPECT_EQ(Vat(), "50 11.5 0 0");
}
