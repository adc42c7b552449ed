/*
 * Exercises receipts, compensations, VAT rectifications and their cancellation against the test
 * database. A typical test issues invoices and credit notes, drafts a receipt from the open ones,
 * changes the amounts, saves it and reads the stored documents back. The helpers turn documents
 * into short texts, so that state, amounts and VAT are compared to the cent in one go. Questions
 * to the user go through `ask`: a test scripts them with Expect before the call that raises them,
 * and can read them afterwards in `heard`. Refusals are checked twice, by their message and by the
 * tables staying as they were.
 */
#include "certification/seal.h"
#include "certification/sending.h"
#include "frame/company/numbering.h"
#include "platform/text/mask.h"
#include "receivables/account/entries.h"
#include "receivables/cancel.h"
#include "tests/receivables/receivables.h"

#include <gmock/gmock.h>

using namespace ClientType;
using testing::HasSubstr;

namespace {

// Compares money as text with two decimals, so differences below a cent don't count. The cast is
// there because QString::number has no overload for long double.
QString Cents(long double amount)
{
    return QString::number(double(amount), 'f', 2);
}

// The expected figures rest on the articles of the base fixture: a hammer is 10.00 plus 23 %
// (12.30), a unit of bread 2.00 plus 6 % (2.12), and repair bears 23 % on whatever price the test
// gives.
class Receipts : public ReceivablesTest
{
protected:
    // Of this total, with 23 % in it.
    int Charge(TClientType type, long double total, int client = 0)
    {
        // Lines are priced without VAT, so the total is divided first: 123 becomes a price of 100.
        // The quotient is not rounded here; 12.3 gives 10. Client 0 stands for the garage.
        return Issue(type, client ? client : garage, {{repair, 1, total / 1.23L}});
    }
    // "state settled"
    static QString Standing(int doc)
    {
        // The states met in these tests are 1 for untouched, 4 for settled in part, 3 for settled
        // and 6 for cancelled.
        return QString::number(Stored(doc).state) + ' ' + Cents(Stored(doc).settled.first);
    }
    // "amount withholding [rate code base VAT]" of each line.
    static QStringList Lines(int receipt)
    {
        QStringList texts;
        // value_or returns a copy, which the loop keeps alive while it walks the lines; value() on
        // the temporary would leave a dangling reference. A receipt that can't be loaded gives an
        // empty list, which then fails the comparison.
        for (const TReceiptLine &line : LoadReceipt(receipt).value_or(TReceipt()).lines) {
            texts << Cents(line.doc.amount) + ' ' + Cents(line.withholding);
            // Without a VAT kind the text ends after the withholding, so "2.46 0.00" also says
            // that no VAT was detailed. The rate goes in first and the three texts together in a
            // second call, so that none of them is searched for place markers.
            if (line.vatKind)
                texts.last() += QString(" %1%%2 %3 %4")
                                    .arg(double(line.vatKind->rate))
                                    .arg(line.vatKind->exemptionCode, Cents(line.base), Cents(line.vat));
        }
        return texts;
    }
    // All that receipts write.
    static QList<QVariantMap> Everything()
    {
        QList<QVariantMap> rows;
        for (const QString table : {"DOC_CAB_CLI", "DOC_DUMP_CLI", "CLIENTES"}) {
            // The fixed order makes two snapshots comparable row by row; without it the database
            // could return the same rows in another order.
            for (const TRow &row : ReadRows("SELECT * FROM " + table + " ORDER BY 1, 2"))
                rows << row.Columns();
        }
        return rows;
    }
    // Tries to save and returns the message for the caller to match. The draft is taken by value,
    // so the caller's own stays as it was. A refused draft must still have code 0, and the tables
    // must equal the snapshot taken before the attempt.
    std::string Refused(TReceiptDraft draft)
    {
        const auto before = Everything();
        const std::string outcome = Outcome(SaveReceipt(draft, ask));
        EXPECT_EQ(draft.header.code, 0);
        EXPECT_TRUE(Everything() == before);
        return outcome;
    }
    // Unlike Charge, this takes the price without VAT. The withholding comes off what is to be
    // paid: 100 at 25 % gives 100 + 23 - 25 = 98.00. It is put on the line through PutSaleLine,
    // before the sale is issued.
    int Withheld(TClientType type, long double price, long double percent)
    {
        TSale sale = Draft(type, garage, {{repair, 1, price}});
        TDocLine line = sale.doc.lines.rows.at(0);
        line.withholding = percent;
        line.withholdingCode = "IRS";
        EXPECT_EQ(Outcome(PutSaleLine(sale, 0, line, ask)), "ok");
        return Issue(sale);
    }
    // Keeps the order of the draft, so comparing the result checks the sequence of the list as
    // well as its contents.
    static std::vector<int> Codes(const TReceiptDraft &draft)
    {
        std::vector<int> codes;
        for (const TSettledDoc &doc : draft.docs)
            codes.push_back(doc.code);
        return codes;
    }
};

}  // namespace

// Open amounts at the start: the note 24.60 - 5 = 19.60, first 98.00, second 123 - 23 = 100.00 and
// untouched 12.30. The bakery's invoice must not turn up in the garage's list.
TEST_F(Receipts, NetsCreditNotesAndItsCancellationLeavesAllAsItWas)
{
    ExecSQL("UPDATE EMPRESA SET TAXA_CAMBIO = 200.482");
    LoadCompany(1);
    const int first = Withheld(Invoice, 100, 25), second = Charge(Invoice, 123), note = Withheld(CreditNote, 20, 25);
    const int untouched = Charge(Invoice, 12.3L);
    Charge(Invoice, 12.3L, bakery);
    Settle({{second, 23}});
    // Taken after the part payment of 23, because cancelling the later receipt must bring back
    // exactly this state and not that of unpaid documents.
    const std::array before{Stored(first), Stored(second), Stored(note)};
    const double credit = CreditInUse(garage);

    TReceiptDraft draft = NewReceipt({.client = garage}, ask).value();
    ASSERT_EQ(Codes(draft), std::vector({note, first, second, untouched}));
    // Amounts are put right as they are set: 40.004 is rounded to 40.00, -5 becomes 0 and leaves
    // that invoice out, and 1000 is cut to the 98.00 that are open. The receipt is then 98.00 +
    // 40.00 - 19.60 = 118.40.
    SetSettledAmount(draft, 2, 40.004L);
    SetSettledAmount(draft, 3, -5);
    SetSettledAmount(draft, 1, 1000);
    ask.Expect("Liquidar os documentos da lista");
    const int code = Save(draft);

    const TClientDoc header = LoadReceipt(code).value().header;
    // The part payment of 23 took number 1 of the series.
    EXPECT_EQ(FormatDocNumber(header.issue.number), "2601/000002");
    EXPECT_TRUE(header.issue.atcud.endsWith("-000002") && header.issue.hash.isEmpty());
    EXPECT_EQ(header.billing.town, "Coimbra");
    EXPECT_EQ(Standing(code), "3 118.40");
    // The note's withholding is taken off that of the invoice: 25.00 - 5.00.
    EXPECT_EQ(Cents(header.totals.withholding.first), "20.00");
    EXPECT_EQ(Lines(code), QStringList({"19.60 5.00", "98.00 25.00", "40.00 0.00"}));
    EXPECT_EQ(QStringList({Standing(note), Standing(first), Standing(second), Standing(untouched)}),
              QStringList({"3 19.60", "3 98.00", "4 63.00", "1 0.00"}));
    EXPECT_NEAR(CreditInUse(garage), credit - 118.4, 1e-9);
    for (const int doc : {code, first, second})
        EXPECT_EQ(CheckDocSeal(doc), SealState::Intact);

    // The second argument is the scripted answer. The spaces around the reason are deliberate: it
    // must be stored just as it was typed.
    ask.Expect("Recibo Nº 2601000002", " Cheque devolvido ");
    EXPECT_EQ(Outcome(CancelReceipt(code, ask)), "ok");
    for (const TClientDoc &doc : before)
        EXPECT_TRUE(Stored(doc.code) == doc) << doc.code;
    EXPECT_EQ(CreditInUse(garage), credit);
    // A cancelled receipt keeps its amount and changes state, while the documents it had settled
    // go back to what they were.
    EXPECT_EQ(Standing(code), "6 118.40");
    EXPECT_EQ(Stored(code).cancelReason, " Cheque devolvido ");
    EXPECT_EQ(CheckDocSeal(code), SealState::Intact);
}

// Follows the credit balance of the account entries. Each receipt proposal must tell of it when it
// is above zero, and otherwise end with the total.
TEST_F(Receipts, CreditThatNoReceiptTakesOffIsTold)
{
    const QString question = "Liquidar os documentos da lista, pelos valores indicados?\r\rDocumentos: 1\rTotal: ";
    const auto enter = [](TClientType type, long double amount, int client) {
        TAccountEntry entry{type, client, "Adiantamento", ServerNow().date(), amount};
        EXPECT_EQ(Outcome(PostAccountEntry(entry)), "ok");
        return entry.code;
    };
    // Charges and settles one invoice per call, so that the next call again finds a single
    // document, as the question expects. What follows the known start of the question is returned,
    // and a bare "61,50 €" therefore means that nothing was added.
    const auto said = [&] {
        Charge(Invoice, 61.5);
        ask.Expect(question);
        Save(NewReceipt({.client = garage}, ask).value());
        return ask.heard.last().mid(question.size()).toStdString();
    };
    EXPECT_EQ(said(), "61,50 €");
    // Neither the bakery's credit nor a debit of the garage's own is a credit of the garage, so
    // the question stays short.
    enter(CreditEntry, 500, bakery);
    enter(DebitEntry, 20.2, garage);
    EXPECT_EQ(said(), "61,50 €");
    // 170.50 less the earlier debit of 20.20 leaves the 150.30 that the text names.
    const int advance = enter(CreditEntry, 170.5, garage);
    EXPECT_EQ(
        said(),
        "61,50 €\r\rA conta tem 150,30 € em lançamentos a crédito, que os recibos não abatem. Se este total inclui"
        " um adiantamento, lance depois o mesmo valor em \"Débito\", ou conta duas vezes.");
    enter(DebitEntry, 150.3, garage);
    EXPECT_EQ(said(), "61,50 €");
    // These 10.00 give the next check its force. Were the cancelled advance still counted, 170.50
    // + 10.00 - 20.20 - 150.30 would leave 10.00 to tell of; without it the balance is negative.
    enter(CreditEntry, 10, garage);
    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = 6 WHERE CODIGO_DOCUMENTO = :CREDITO", {{"CREDITO", advance}});
    EXPECT_EQ(said(), "61,50 €") << "cancelled";
}

// Credit in use must follow the invoice alone. The receipt takes 100 of its 123 and leaves 23; had
// the debit note's 12.30 been taken off as well, 10.70 would be left. Cancelling must likewise
// give back 100 and no more.
TEST_F(Receipts, ATypeOutsideTheAccountMovesNoCredit)
{
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET CC = 'N' WHERE CODIGO_TIPO = 3");
    const int receipt = Settle({{Charge(DebitNote, 12.3L)}, {Charge(Invoice, 123), 100}});
    EXPECT_EQ(CreditInUse(garage), 23);
    Cancel(receipt);
    EXPECT_EQ(CreditInUse(garage), 123);
}

// Each payment takes its share of every kind of VAT, rounded to the cent, and the last one takes
// what is left over. The invoice is 100.04 + 23.01 at 23 %, 10.00 exempt and 5.00 not taxed:
// 138.05.
TEST_F(Receipts, TheLastPaymentTakesTheOddCentsOfEachKindOfVAT)
{
    AdoptCashVAT();
    const int lesson = AddArticle("AULA", "Aula", 10, Exempt), fee = AddArticle("TAXA", "Taxa", 5, NotTaxed);
    const QString exempt = Draft(Invoice, garage, {{lesson}}).doc.lines.rows.at(0).vat.exemptionCode;
    const int invoice = Issue(Invoice, garage, {{repair, 1, 100.04L}, {lesson}, {fee}});
    ASSERT_EQ(Cents(Stored(invoice).totals.total.first), "138.05");

    // The whole payment stands on the document's first line, and the further VAT kinds follow with
    // amount 0.00. The four parts add up to the payment: 3.00 + 1.50 + 30.02 + 6.90 = 41.42.
    const QStringList third{"41.42 0.00 0%" + exempt + " 3.00 0.00", "0.00 0.00 0%M99 1.50 0.00",
                            "0.00 0.00 23% 30.02 6.90"};
    EXPECT_EQ(Lines(Settle({{invoice, 41.42L}})), third);
    // A cancelled receipt in between must not count among the shares already taken, so the next
    // payment comes out like the first.
    Cancel(Settle({{invoice, 1}}));
    EXPECT_EQ(Lines(Settle({{invoice, 41.42L}})), third);
    const int last = Settle({{invoice}});
    // By proportion, 55.21 of 138.05 would give 40.01 and 9.20 at 23 %. What is really left is
    // 100.04 - 60.04 = 40.00 and 23.01 - 13.80 = 9.21.
    EXPECT_EQ(Lines(last), QStringList({"55.21 0.00 0%" + exempt + " 4.00 0.00", "0.00 0.00 0%M99 2.00 0.00",
                                        "0.00 0.00 23% 40.00 9.21"}));
    EXPECT_EQ(Cents(Stored(last).totals.vat.first), "9.21");
    EXPECT_EQ(Stored(last).seriesKind, SeriesKind::CashVAT);
    Cancel(last);
    EXPECT_EQ(Standing(invoice), "4 82.84");

    // The VAT of what a plain receipt settled, as earlier versions wrote it, is no odd cent for the last one to take.
    const int other = Charge(Invoice, 123);
    TReceiptDraft plain = DraftReceipt({{other, 2.46L}});
    plain.detailsVAT = false;
    EXPECT_EQ(Lines(Save(plain)), QStringList{"2.46 0.00"});
    // The payment is split by itself into 98.00 + 22.54 = 120.54. Taking everything not yet
    // detailed would declare 100.00 + 23.00, more than was paid.
    EXPECT_EQ(Lines(Settle({{other}})), QStringList{"120.54 0.00 23% 98.00 22.54"});

    // The note is at 23 % and the invoice has nothing but bread at 6 %, so there is no VAT of that
    // rate to set it against.
    EXPECT_THAT(Refused(DraftReceipt({{Issue(Invoice, garage, {{bread, 50}})}, {Charge(CreditNote, 12.3L)}})),
                HasSubstr("por taxa (23%)"));
}

// The invoice is 123 less 10 withheld, so 113 is to be paid. A payment of 37.67 carries 37.67 × 10
// / 113 = 3.33. The last one would also round to 3.33, but takes 3.34 so that the three make
// 10.00.
TEST_F(Receipts, WithholdingAddsUpOverThePayments)
{
    const int invoice = Withheld(Invoice, 100, 10);
    EXPECT_EQ(Lines(Settle({{invoice, 37.67L}})) + Lines(Settle({{invoice, 37.67L}})),
              QStringList({"37.67 3.33", "37.67 3.33"}));
    EXPECT_EQ(Lines(Settle({{invoice}})), QStringList{"37.66 3.34"});
}

// Three open invoices, one for each standing of their VAT: issued before the regime, issued under
// it and then rectified, and issued under it with its VAT still due. The order matters, since the
// last must come after Rectify to stay unrectified.
TEST_F(Receipts, AReceiptIsOfOneRegime)
{
    const int normal = Charge(Invoice, 123);
    AdoptCashVAT();
    const int rectified = Charge(Invoice, 123);
    Rectify(garage);
    const int cash = Charge(Invoice, 123);
    // `answer` is the user's choice between the regimes, `cashVAT` the kind of series that must
    // result. They differ for a cash-VAT client of a company outside the regime: its normal
    // invoice is receipted in a cash-VAT series, and the rectified one is left out.
    const struct
    {
        const char *name;
        bool company, client;
        std::optional<bool> answer;
        bool cashVAT;
        std::vector<int> listed;
    } cases[] = {
        {"a cash-VAT company, normal chosen", true, false, false, false, {normal, rectified}},
        {"a cash-VAT company, cash VAT chosen", true, false, true, true, {cash}},
        {"a cash-VAT client, normal chosen", false, true, false, true, {normal}},
        {"a cash-VAT client, cash VAT chosen", true, true, true, true, {cash}},
        {"a company that left the regime, normal chosen", false, false, false, false, {normal, rectified}},
        {"a company that left the regime, cash VAT chosen", false, false, true, true, {cash}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // The cases share the three invoices. That works because they make drafts and save none,
        // so each case has just these two settings to replace.
        SetCompany({{"REGESPIVA", c.company}});
        ExecSQL("UPDATE CLIENTES SET CLI_IVA_CX = :REGIME", {{"REGIME", c.client}});
        const TReceiptDraft draft =
            NewReceipt({.client = garage, .choosesCashVAT = [&] { return c.answer; }}, ask).value();
        EXPECT_EQ(Codes(draft), c.listed);
        EXPECT_EQ(draft.series.Chosen()->kind, c.cashVAT ? SeriesKind::CashVAT : SeriesKind::Normal);
    }
    SetCompany({{"REGESPIVA", true}});
    // With invoices of both regimes open and no way to ask which is meant, no draft is made.
    EXPECT_FALSE(NewReceipt({.client = garage}, ask));
    // Naming a document settles the regime without a question, whether it is receipted alone or
    // chosen within the client's list.
    for (const int doc : {normal, rectified, cash}) {
        EXPECT_EQ(NewReceipt({.doc = doc}, ask).value().detailsVAT, doc == cash);
        EXPECT_EQ(NewReceipt({.client = garage, .chosen = doc}, ask).value().detailsVAT, doc == cash);
    }
}

// The old invoice is 123.00 at 23 % and 53.00 at 6 %, together 176.00. The 44 paid are a quarter,
// so three quarters of its VAT are still undeclared: 17.25 + 2.25 = 19.50.
TEST_F(Receipts, ARectificationDeclaresTheVATThatWasNotPaidAndSettlesNothing)
{
    AdoptCashVAT();
    const int old = Issue(Invoice, garage, {{repair, 1, 100}, {bread, 25}}), note = Charge(CreditNote, 12.3L);
    Settle({{old, 44}});
    SetDay({2026, 3, 4});
    const int young = Charge(Invoice, 123);
    const double credit = CreditInUse(garage);
    // One day short of a year after the younger invoice, which is therefore left out of the list
    // and reported by hasYoungerDocs.
    SetDay({2027, 3, 3});

    // The copy plays a second workstation that listed the same documents. Once the first draft is
    // saved, their VAT is declared and the copy must be refused.
    TReceiptDraft draft = NewRICRectification({.client = garage}, ask).value(), elsewhere = draft;
    EXPECT_EQ(Codes(draft), std::vector({note, old}));
    EXPECT_TRUE(draft.hasYoungerDocs);
    const int code = Save(draft);
    EXPECT_EQ(Lines(code),
              QStringList({"2.30 0.00 23% 10.00 2.30", "19.50 0.00 6% 37.50 2.25", "0.00 0.00 23% 75.00 17.25"}));
    // The document holds the open amounts, 132.00 - 12.30 = 119.70, but shows the VAT that it
    // declares, 19.50 - 2.30 = 17.20.
    EXPECT_EQ(Standing(code), "3 119.70");
    EXPECT_EQ(Cents(LoadReceipt(code)->ShownTotal()), "17.20");
    EXPECT_EQ(Cents(LoadReceipt(code)->DocLines().at(1).doc.open), "132.00");
    EXPECT_THAT(Refused(elsewhere), HasSubstr("retificação de RIC"));

    // Nothing old enough is left, so the user is asked; IncludeRest then brings in the invoice
    // that is not yet a year old.
    ask.Expect("Nenhum documento pendente");
    draft = NewRICRectification({.client = garage}, ask).value();
    IncludeRest(draft);
    EXPECT_EQ(Codes(draft), std::vector({young}));

    // After the cancellation the invoice has just the 44.00 of its receipt, and both documents can
    // be rectified anew.
    Cancel(code);
    EXPECT_EQ(Standing(old), "4 44.00");
    EXPECT_EQ(CreditInUse(garage), credit);
    EXPECT_EQ(NewRICRectification({.client = garage}, ask).value().docs.size(), 2);
}

// For 10 out of 33.50 the rounded shares are 5.97 + 0.36 + 2.99 + 0.69 = 10.01. The cent too many
// comes off the base at 6 %, which becomes 5.96, and the last payment makes up for it with 14.04.
TEST_F(Receipts, EachPartPaymentAddsUpToItsOwnTotal)
{
    AdoptCashVAT();
    const int invoice = Issue(Invoice, garage, {{hammer, 1}, {bread, 10}});
    EXPECT_EQ(Lines(Settle({{invoice, 10}})), QStringList({"10.00 0.00 6% 5.96 0.36", "0.00 0.00 23% 2.99 0.69"}));
    EXPECT_EQ(Lines(Settle({{invoice}})), QStringList({"23.50 0.00 6% 14.04 0.84", "0.00 0.00 23% 7.01 1.61"}));
}

// In each case the VAT of all the receipts together must be that of the invoice (two hammers and
// ten of bread, 45.80) less that of its notes, however payments and compensations alternate.
TEST_F(Receipts, AfterACompensationTheInvoicesVATLessTheNotesIsDeclaredForEachRate)
{
    AdoptCashVAT();
    // Settles as much of the invoice as the note is worth, so nothing is paid and no VAT may be
    // declared yet. It falls to the later payments to leave out the VAT that the note took back.
    const auto compensate = [this](int invoice, int note) {
        const int code = Settle({{invoice, Stored(note).totals.total.first}, {note}});
        EXPECT_EQ(Stored(code).seriesKind, SeriesKind::Normal);
        EXPECT_EQ(Stored(code).totals.vat.first, 0);
        return code;
    };
    const auto returnHammer = [&](int invoice) { return compensate(invoice, Issue(CreditNote, garage, {{hammer}})); };
    const struct
    {
        const char *name;
        std::function<std::vector<int>(int invoice)> declaring;
        const char *declared;
    } cases[] = {
        {"the rest at once",
         [&](int invoice) {
             returnHammer(invoice);
             return std::vector{Settle({{invoice}})};
         },
         "6% 20.00 1.20; 23% 10.00 2.30"},
        {"payments before, between and after",
         [&](int invoice) {
             const int before = Settle({{invoice, 10}});
             returnHammer(invoice);
             return std::vector{before, Settle({{invoice, 7}}), Settle({{invoice}})};
         },
         "6% 20.00 1.20; 23% 10.00 2.30"},
        {"a whole rate comes back, and the rest is rectified",
         [&](int invoice) {
             returnHammer(invoice);
             returnHammer(invoice);
             return std::vector{Settle({{invoice, 5}}), Rectify(garage), Settle({{invoice}})};
         },
         "6% 20.00 1.20; 23% 0.00 0.00"},
        {"notes that round up take a cent too many",
         [&](int invoice) {
             // Each note is rounded by itself: 8.22 + 8.22 + 8.17 = 24.61, against 24.60 for the
             // two hammers. The invoice is left with 21.19 instead of 21.20, and the cent is
             // missing from the base at 6 %.
             for (const long double price : {6.68L, 6.68L, 6.64L})
                 compensate(invoice, Issue(CreditNote, garage, {{hammer, 1, price}}));
             return std::vector{Settle({{invoice}})};
         },
         "6% 19.99 1.20; 23% 0.00 0.00"},
        {"beside an invoice that is compensated whole",
         [&](int invoice) {
             // One compensation covers two invoices: 10.60 + 12.30 against a note of 22.90. The
             // note's bread must be set against the other invoice and its hammer against this one,
             // or the wrong rate would be left to declare here.
             Settle({{Issue(Invoice, garage, {{bread, 5}})},
                     {invoice, 12.3L},
                     {Issue(CreditNote, garage, {{hammer}, {bread, 5}})}});
             return std::vector{Settle({{invoice}})};
         },
         "6% 20.00 1.20; 23% 10.00 2.30"},
        {"the compensation is cancelled after a payment",
         [&](int invoice) {
             // The 30 were split while one hammer was off the invoice. With the compensation gone,
             // the last receipt must take up the VAT of both hammers.
             const int compensation = returnHammer(invoice), between = Settle({{invoice, 30}});
             Cancel(compensation);
             return std::vector{between, Settle({{invoice}})};
         },
         "6% 20.00 1.20; 23% 20.00 4.60"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        std::map<int, TLineSums> byRate;
        // Every case gets a new invoice and ends by settling it, so Rectify, which goes by client,
        // finds no leftovers of the case before.
        for (const int code : c.declaring(Issue(Invoice, garage, {{hammer, 2}, {bread, 10}}))) {
            for (const TReceiptLine &line : LoadReceipt(code).value_or(TReceipt()).lines) {
                // The totals alone would not show a receipt that declares too much and a later one
                // that takes it back with negative VAT.
                EXPECT_GE(line.vat, 0);
                if (line.vatKind)
                    byRate[int(line.vatKind->rate)] += {.net = line.base, .vat = line.vat};
            }
        }
        QStringList declared;
        // The map is sorted by rate, which puts 6 % before 23 % in the text whatever the order of
        // the receipts.
        for (const auto &[rate, sums] : byRate)
            declared << QString("%1% %2 %3").arg(rate).arg(Cents(sums.net), Cents(sums.vat));
        EXPECT_EQ(declared.join("; ").toStdString(), c.declared);
    }
}

// The same notes as above, now proposed together with their invoice. Their VAT at 23 % is 1.54 +
// 1.54 + 1.53 = 4.61 against the invoice's 4.60, and that cent must neither refuse the receipt nor
// leave VAT of -0.01.
TEST_F(Receipts, ACentOfRoundingRefusesNoReceiptThatWasProposed)
{
    AdoptCashVAT();
    const int invoice = Issue(Invoice, garage, {{hammer, 2}, {bread, 10}});
    for (const long double price : {6.68L, 6.68L, 6.64L}) {
        TSale note = Draft(CreditNote, garage, {{hammer, 1, price}});
        // This reference is what brings the notes into the proposal when their invoice is chosen.
        note.referencedDoc = invoice;
        Issue(note);
    }
    ask.Expect("Liquidar os documentos da lista");
    const TReceipt receipt = LoadReceipt(Save(NewReceipt({.client = garage, .chosen = invoice}, ask).value())).value();
    long double base = 0, vat = 0, normalVAT = 0;
    for (const TReceiptLine &line : receipt.lines) {
        base += line.doc.Sign() * line.base;
        vat += line.doc.Sign() * line.vat;
        normalVAT += line.vatKind->rate == 23 ? line.doc.Sign() * line.vat : 0;
    }
    EXPECT_NEAR(double(normalVAT), 0, 1e-9);
    EXPECT_EQ(Cents(vat), "1.20");
    EXPECT_EQ(Cents(base + vat), Cents(receipt.header.totals.total.first));
}

// The client is under the regime and the company is not. The receipt details the VAT for the
// client, but the company has none left to declare, so even an invoice of more than a year ago
// raises no word of rectification.
TEST_F(Receipts, AClientUnderCashVATMakesTheCompanyNoneOfIt)
{
    AdoptCashVAT();
    SetCompany({{"REGESPIVA", false}});
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"CLI_IVA_CX", true}});
    SetDay({2025, 1, 15});
    const int old = Charge(Invoice, 246);
    SetDay({2026, 3, 2});
    ask.Expect("Liquidar os documentos da lista");
    const int receipt = Save(NewReceipt({.client = garage, .chosen = old}, ask).value());
    EXPECT_FALSE(ask.heard.last().contains("retificação")) << "its VAT was declared when it was issued";
    EXPECT_EQ(Lines(receipt), QStringList{"246.00 0.00 23% 200.00 46.00"}) << "what the client may deduct";

    // Nor does a credit note have to be of the invoice's rates to be set against it.
    const int invoice = Issue(Invoice, garage, {{bread, 50}}), note = Charge(CreditNote, 12.3L);
    EXPECT_EQ(Stored(Settle({{invoice, 12.3L}, {note}})).type, Compensation);
    EXPECT_EQ(Standing(invoice), "4 12.30");
}

// The receipt of 10 has declared part of the VAT at 23 %, and 7.01 + 1.61 = 8.62 is left of that
// rate, less than the note's 12.30. Once it is cancelled, the same pair is accepted and the
// bread's 1.20 is declared.
TEST_F(Receipts, ACompensationTakesNoVATThatIsDeclaredOrWasNeverCharged)
{
    AdoptCashVAT();
    const int invoice = Issue(Invoice, garage, {{hammer}, {bread, 10}}), note = Issue(CreditNote, garage, {{hammer}});
    const int first = Settle({{invoice, 10}});
    const int ofAnotherRate = Issue(Invoice, garage, {{bread, 10}});
    for (const int doc : {invoice, ofAnotherRate})
        EXPECT_THAT(Refused(DraftReceipt({{doc, 12.3L}, {note}})), HasSubstr("receber a fatura sem a nota"));
    Cancel(first);
    EXPECT_EQ(Cents(Stored(Settle({{invoice}, {note}})).totals.vat.first), "1.20");

    // 200.00 + 46.00 - 50.00 against 159.35 + 36.65.
    const int withheld = Withheld(Invoice, 200, 25), plain = Charge(CreditNote, 196);
    EXPECT_THAT(Refused(DraftReceipt({{withheld}, {plain}})), HasSubstr("com a mesma retenção"))
        << "9.35 of VAT would never fall due";
    // Half against half is accepted, as 98 of the invoice stays open and its VAT can still fall
    // due. Compensating that rest as well is refused, so it has to be paid.
    Settle({{withheld, 98}, {plain, 98}});
    EXPECT_THAT(Refused(DraftReceipt({{withheld}, {plain}})), HasSubstr("com a mesma retenção"));
    Settle({{withheld}});
    EXPECT_EQ(Stored(withheld).state, DocState::Settled);
}

// Each of the three documents builds on the one before, so a cancellation is refused with the name
// of the document that has to go first. The receipt after the rectification is number 1 although
// another came earlier, because a rectified invoice is receipted in the normal series.
TEST_F(Receipts, ARectificationAndTheReceiptsAroundItAreCancelledLastFirst)
{
    AdoptCashVAT();
    const int invoice = Charge(Invoice, 123);
    const int before = Settle({{invoice, 23}}), rectification = Rectify(garage), after = Settle({{invoice, 10}});
    EXPECT_THAT(Outcome(CancelReceipt(before, ask)), HasSubstr("Anule primeiro o documento Retificação de RIC 26"));
    EXPECT_THAT(Outcome(PostReceiptCancellation(rectification, "Engano")), HasSubstr("o documento Recibo 2601/000001"));
    for (const int code : {after, rectification, before})
        Cancel(code);
    // With all three cancelled, the VAT of the whole invoice is undeclared again, not just that of
    // the part left after the first payment.
    EXPECT_EQ(Cents(LoadReceipt(Rectify(garage))->ShownTotal()), "23.00");
}

// The loose note of 5.00 must stay out of the proposal. The invoice's own note takes back two of
// its ten hammers: 123.00 - 24.60 = 98.40.
TEST_F(Receipts, AChosenInvoiceIsProposedLessItsOwnCreditNotes)
{
    Charge(CreditNote, 5);
    const int invoice = Issue(Invoice, garage, {{hammer, 10}});
    TSale note = Draft(CreditNote, garage, {});
    TakeLines(note, invoice, {2});
    Issue(note);
    const auto proposed = [&] { return Cents(NewReceipt({.client = garage, .chosen = invoice}, ask).value().Total()); };
    EXPECT_EQ(proposed(), "98.40");
    Settle({{invoice, 100}});
    // Now 23.00 is open and the note is worth 24.60. The note is used just up to what is open, so
    // the proposal ends at zero and not below.
    EXPECT_EQ(proposed(), "0.00");
}

// Another invoice is open, but it must not be proposed in place of the one that was chosen: there
// is no draft at all.
TEST_F(Receipts, AnInvoiceThatWasSettledSinceItWasListedBringsNoOthers)
{
    Charge(Invoice, 12.3L);
    const int invoice = Charge(Invoice, 123);
    Settle({{invoice}});
    ask.Expect("já não está por liquidar");
    EXPECT_FALSE(NewReceipt({.client = garage, .chosen = invoice}, ask));
}

TEST_F(Receipts, ACommitThatWasNeverConfirmedIsNotRepeated)
{
    const int invoice = Charge(Invoice, 123);
    TReceiptDraft draft = DraftReceipt({{invoice, 50}});
    draft.unconfirmed = Stored(Settle({{invoice, 50}}));
    ask.Expect("tentativa anterior, tal como estava então, com o nº 2601/000001");
    EXPECT_EQ(Save(draft), draft.unconfirmed->code);
    EXPECT_EQ(Standing(invoice), "4 50.00");

    TAccountEntry entry{.client = garage, .description = "Juros", .date = ServerNow().date(), .amount = 5};
    ASSERT_EQ(Outcome(PostAccountEntry(entry)), "ok");
    EXPECT_FALSE(WasStoredAfterAll(entry));
    entry.unconfirmed = Stored(entry.code);
    EXPECT_TRUE(WasStoredAfterAll(entry));
}

// The draft balanced at 20 against 20 when another receipt took 10 of the invoice. After the
// refresh 113 is open; settling it leaves 113 - 20 = 93 to pay, so the draft must be saved as a
// receipt again.
TEST_F(Receipts, ACompensationThatAnotherTillHasUpsetMayBecomeAReceipt)
{
    const int invoice = Charge(Invoice, 123), note = Charge(CreditNote, 20);
    TReceiptDraft draft = DraftReceipt({{note}, {invoice, 20}});
    TurnIntoCompensation(draft);
    Settle({{invoice, 10}});
    ASSERT_THAT(Outcome(PostReceipt(draft)), HasSubstr("alterado noutro posto"));
    RefreshListedDocs(draft);
    SetSettledAmount(draft, 1, 113);
    EXPECT_EQ(Stored(Save(draft)).type, Receipt);
}

TEST_F(Receipts, WhatAddsUpToNothingIsACompensation)
{
    const int small = Charge(CreditNote, 20), large = Charge(CreditNote, 30);
    TReceiptDraft draft = NewReceipt({.client = garage}, ask).value();
    SetSettledAmount(draft, 1, 10);
    // The third line is the adjustment that balances the two notes. It follows from them, so the 1
    // set here doesn't last: 20 + 10 gives 30.00.
    SetSettledAmount(draft, 2, 1);
    ask.Expect("Liquidar");
    const int balanced = Save(draft);
    EXPECT_EQ(Lines(balanced), QStringList({"20.00 0.00", "10.00 0.00", "30.00 0.00"}));
    EXPECT_EQ(LoadReceipt(balanced)->lines.back().doc.typeName, "Regularização");
    EXPECT_EQ(Standing(small), "3 20.00");
    EXPECT_EQ(CreditInUse(garage), -20);

    Register(AddSeries("04", SeriesKind::Normal), Compensation);
    const int invoice = Charge(Invoice, 123);
    // The large note still has 20.00, and 19.99 against it would make a total of -0.01.
    EXPECT_THAT(Refused(DraftReceipt({{invoice, 19.99L}, {large}})), HasSubstr("maior ou igual a zero"));
    draft = NewReceipt({.client = garage}, ask).value();
    SetSettledAmount(draft, 1, 20);
    // Two questions come in this order: the usual confirmation, then the offer of a compensation
    // because the total is zero. The first save stops there to report the changed series, and the
    // draft has to be saved again.
    ask.Expect("Liquidar");
    ask.Expect("Emitir um documento de Compensação");
    EXPECT_THAT(Outcome(SaveReceipt(draft, ask)), HasSubstr("Série alterada"));
    // Once the draft is a compensation, the invoice can't take more than the note has left: 21 is
    // cut to 20, as the stored standing shows.
    SetSettledAmount(draft, 1, 21);
    ask.Expect("Liquidar");
    const TClientDoc stored = Stored(Save(draft));
    EXPECT_EQ(stored.type, Compensation);
    EXPECT_EQ(stored.issue.number, 2602000002);
    EXPECT_EQ(Standing(invoice), "4 20.00");
}

// In each case something changes between drafting and saving. The untouched document comes first
// in the draft, so anything written for it before the other one fails would show. As nothing is
// written, it stays open and serves all the cases.
TEST_F(Receipts, RefusesWhatIsNoLongerAsItWasListedAndWritesNothing)
{
    const int other = Charge(Invoice, 12.3L);
    const struct
    {
        const char *text;
        std::function<void(int invoice, TReceiptDraft &)> meanwhile;
    } cases[] = {
        {"liquidado ou anulado", [&](int invoice, auto &) { Settle({{invoice}}); }},
        {"tem agora 122,99", [&](int invoice, auto &) { Settle({{invoice, 0.01L}}); }},
        {"liquidado ou anulado",
         [](int invoice, auto &) {
             UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", invoice}}, {{"CODIGO_ESTADO", 6}});
         }},
        {"só tem 123,00", [](int, auto &draft) { draft.docs[1].amount = 123.01L; }},
        {"diferente do original",
         [](int invoice, auto &) { UpdateRow("DOC_DUMP_CLI", {{"CODIGO_DOCUMENTO", invoice}}, {{"IVA", 6}}); }},
        {"para emitir recibo", [](int, auto &draft) { draft.series = {}; }},
        {"Data de sistema mudou", [&](int, auto &) { SetDay({2026, 3, 3}); }},
        {"Erro ao guardar",
         [](int, auto &) {
             // Passes the checks on the documents and fails in the database: the receipt takes
             // 135.30 off the client's credit, while the constraint allows a drop of less than
             // about 50. It stays on the table, so this case has to be the last.
             ExecSQL("ALTER TABLE CLIENTES ADD CHECK (CREDITO_ACTUAL > "
                     + QString::number(ReadValue("SELECT MAX(CREDITO_ACTUAL) FROM CLIENTES").toInt() - 50) + ")");
         }},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        const int invoice = Charge(Invoice, 123);
        TReceiptDraft draft = DraftReceipt({{other}, {invoice}});
        c.meanwhile(invoice, draft);
        EXPECT_THAT(Refused(draft), HasSubstr(c.text));
    }
}

TEST_F(Receipts, OnlyOpenInvoicesAndNotesAreOffered)
{
    const int paid = Charge(Invoice, 123);
    Settle({{paid}});
    // In turn: already settled, of a type that is not receipted, paid when issued, and a code that
    // doesn't exist.
    for (const int doc : {paid, Charge(Quote, 123), Charge(SimplifiedInvoice, 12.3L, bakery), 999}) {
        ask.Expect("Nenhum documento para liquidar");
        EXPECT_FALSE(NewReceipt({.doc = doc}, ask));
    }
    // Older programs issued invoices without a card.
    const int old = Charge(Invoice, 123);
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", old}},
              {{"CODIGO_CLIENTE", 0}, {"CLIENTE_NOME", "Rui Matos"}, {"DCC_CHK", ""}});
    // The receipt takes name and tax number from the invoice itself, as there is no client card to
    // read them from.
    const TClientDoc receipt = Stored(Settle({{old}}));
    EXPECT_EQ(QString::number(receipt.client) + receipt.name + receipt.taxNumber, "0Rui Matos245678905");
}

TEST_F(Receipts, ARecoveredReceiptNamesItsPaperOnce)
{
    const int manual = AddSeries("05", SeriesKind::ManualCopy);
    Register(manual, Invoice);
    Register(manual, Receipt);
    Charge(Invoice, 123);
    SetDay({2026, 3, 10});
    TSale sale = Draft(Invoice, garage, {{repair}}, {.recoveryDate = {2026, 3, 4}});
    sale.series.copiedNumber = "7";
    const int invoice = Issue(sale);
    // Drafts a receipt made out by hand on that day of March under that paper number. It settles 5
    // at a time, so that the invoice stays open for the next draft, and leaves the confirmation
    // scripted for the save. The ordinary invoice of 123 must not be listed.
    const auto recovered = [&](int day, const QString &paper) {
        TReceiptDraft draft = NewReceipt({.client = garage, .recoveryDate = {2026, 3, day}}, ask).value();
        EXPECT_EQ(Codes(draft), std::vector({invoice}));
        SetSettledAmount(draft, 0, 5);
        draft.series.copiedNumber = paper;
        ask.Expect("Liquidar");
        return draft;
    };
    const TClientDoc stored = Stored(Save(recovered(6, "12")));
    EXPECT_TRUE(stored.issue.hashControl.endsWith("-RCM 0/12"));
    // The date is that of the paper, not the day on which it is entered, the 10th.
    EXPECT_EQ(stored.issueDate, QDate(2026, 3, 6));
    EXPECT_THAT(Refused(recovered(6, "12")), HasSubstr("já foi indicado"));
    EXPECT_THAT(Refused(recovered(6, "")), HasSubstr("documento manual"));
    // Papers must follow in order of date: the last one stored is of the 6th, so the 5th comes too
    // late.
    EXPECT_THAT(Refused(recovered(5, "13")), HasSubstr("data de emissão do último"));
}

TEST_F(Receipts, NothingThatTheTaxAuthorityHasIsCancelledUnawares)
{
    const auto answered = [](int doc, int state) {
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", doc}}, {{"EST_ENV_DIR", state}});
    };
    const int invoice = Charge(Invoice, 123), receipt = Settle({{Charge(Invoice, 123)}});
    // Whatever the answer to the transmission was among these, an invoice stays barred, even
    // though the caller passes that its transports were refused.
    for (const int state : {0, -3, -10}) {
        answered(invoice, state);
        EXPECT_EQ(Outcome(PostCancellation(invoice, TSentTransports::Refused, "Engano")),
                  "Documento não pode ser anulado porque já foi enviado à AT.");
    }
    for (const int state : {SendState::CallFailed, SendState::Registered}) {
        answered(receipt, state);
        // The user backs out when asked for the reason, so the outcome is empty and the receipt
        // stays valid for the second round. The question mentions the portal just when the receipt
        // is registered there.
        ask.Expect("Indique o motivo", TScriptedAsk::Cancel);
        EXPECT_EQ(Outcome(CancelReceipt(receipt, ask)), "");
        EXPECT_EQ(ask.heard.last().contains("portal da AT"), state == SendState::Registered);
    }
}

TEST_F(Receipts, ACancellationThatIsRefusedWritesNothing)
{
    const int invoice = Charge(Invoice, 123);
    // Three receipts on one invoice, so that each refusal meets its own obstacle: one is cancelled
    // already, one no longer matches its seal, and one could be cancelled.
    const int cancelled = Settle({{invoice, 10}}), altered = Settle({{invoice, 10}}), sound = Settle({{invoice, 10}});
    Cancel(cancelled);
    UpdateRow("DOC_DUMP_CLI", {{"CODIGO_DOCUMENTO", altered}}, {{"SUB_TOTAL1", 11}});
    // Taken after the set-up, which itself changes these tables.
    const auto before = Everything();
    EXPECT_THAT(Outcome(PostReceiptCancellation(cancelled, "De novo")), HasSubstr("já foi anulado"));
    EXPECT_THAT(Outcome(PostReceiptCancellation(altered, "Engano")), HasSubstr("diferente do original"));
    EXPECT_THAT(Outcome(CancelReceipt(invoice, ask)), HasSubstr("não existe"));
    // Blanks alone don't count as a reason, although blanks around a reason are kept.
    ask.Expect("motivo", "  ");
    EXPECT_THAT(Outcome(CancelReceipt(sound, ask)), HasSubstr("Não foi indicado um motivo"));
    // Takes the permission away from the user. It comes last because it would stop the
    // cancellations above too; no reason is scripted, as the refusal comes before that question.
    // The table is not part of the snapshot.
    InsertRow("USERSOUTROS", {{"UOUTCODUTILIZ", 1}, {"UOUTLUOUTID", 199}});
    EXPECT_THAT(Outcome(CancelReceipt(sound, ask)), HasSubstr("sem permissão"));
    EXPECT_TRUE(Everything() == before);
}
