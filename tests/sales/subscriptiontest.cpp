/*
 * Checks subscriptions from their drawing up to their invoices: when one falls due, what its
 * invoice takes from the agreement and what from today, and which questions or refusals it brings.
 * Tests store templates through the ordinary sale path, then bill them either directly with
 * RunSubscriptions or through the windows around BillSubscriptions. A billed template moves on to
 * its next date, so reading the due list again shows what a run did. Scripted answers have to be
 * queued before the call that asks, as an unexpected question fails the test. The last two tests
 * work as a pair: one is started by the other as a second process, and killed halfway.
 */
#include "certification/ataccess.h"
#include "certification/seal.h"
#include "sales/form/documentosaidadlg.h"
#include "sales/print/imp_seriedlg.h"
#include "sales/subscriptions/subscriptionbilling.h"
#include "sales/subscriptions/subscriptionlists.h"
#include "screens/list/grledicao.h"
#include "screens/list/listgrid.h"
#include "screens/list/listrows.h"
#include "tests/sales/business.h"
#include "tests/support/eventually.h"
#include "tests/support/firebirdserver.h"
#include "tests/support/picture.h"

#include <gmock/gmock.h>

#include <QProcess>

using testing::HasSubstr;

namespace {

// Adds to the business fixture what it takes to draw up a subscription and to see what is due,
// stored and invoiced.
class Subscriptions : public BusinessTest
{
protected:
    // Drafts an invoice as a template and issues it, which stores a subscription instead of
    // invoicing. Returns the code by which Template, OpenSale and DueCodes know it. The default
    // date is the day before the 2 March 2026 on which most tests run, so it is due at once.
    int Subscribe(int client, const std::vector<TItem> &items, const QDate &date = {2026, 3, 1},
                  const std::function<void(TSale &)> &change = {})
    {
        TSale sale = Draft(ClientType::Invoice, client, items, {.isTemplate = true});
        sale.series.chosenId = 1;
        SetIssueDate(sale, date);
        // Runs last, so that a test can replace the series or the date set above.
        if (change)
            change(sale);
        return Issue(sale);
    }
    static std::function<void(TSale &)> EndingOn(const QDate &end)
    {
        // Holds the date by value, because the function is called after EndingOn has returned.
        return [end](TSale &sale) { sale.doc.subscriptionEnd = end; };
    }
    static TClientDoc Template(int code) { return LoadClientDoc(code, TDocTables::Subscriptions).value(); }
    // Subscriptions are stored in DOC_CAB_CLI_AV, so this counts real invoices only.
    static int Invoices() { return ReadValue("SELECT COUNT(*) FROM DOC_CAB_CLI").toInt(); }
    // Keeps the order of DueSubscriptions, which the tests compare as well.
    static QList<int> DueCodes()
    {
        QList<int> codes;
        for (const TDueSubscription &due : DueSubscriptions())
            codes << due.code;
        return codes;
    }
};

// Environment variable that hands the second process its database and password, one per line.
const char RunOrders[] = "SUBSCRIPTION_ORDERS";

}  // namespace

TEST_F(Subscriptions, AreDueFromTheirDayUntilTheirEnd)
{
    const QDate today(2026, 3, 2);
    const int ofToday = Subscribe(garage, {{repair}}, today);
    const int ofTomorrow = Subscribe(garage, {{repair}}, today.addDays(1));
    Subscribe(garage, {{repair}}, today, [](TSale &sale) { sale.doc.state = DocState::Inactive; });
    // Queued before the Subscribe below, since issuing one that ended yesterday asks this.
    ask.Expect("nunca será faturada", "Sim");
    Subscribe(garage, {{repair}}, today, EndingOn(today.addDays(-1)));
    EXPECT_EQ(DueCodes(), QList<int>{ofToday});

    // Only the first one is invoiced, and its next date becomes 2 April. On that day both active
    // ones are due, the older date first: 3 March, then 2 April. The inactive one and the one that
    // ended stay out.
    EXPECT_EQ(RunSubscriptions(DueSubscriptions(), {}).invoices.size(), 1);
    SetDay({2026, 4, 2});
    EXPECT_EQ(DueCodes(), (QList<int>{ofTomorrow, ofToday}));
}

TEST_F(Subscriptions, OweTheLastPeriodForThreeMonthsAfterTheirEnd)
{
    // "next" is the date of the next invoice and "months" the length of a period. The limit is
    // inclusive: on 2 March 2026 an end on 2 December is still billed, and one on 1 December no
    // longer. A next invoice on the very day of the end is not owed, except in the cases where
    // that day closes a month: 28 February counts in 2026, but in 2028 only the 29th does. The
    // yearly case shows that even then a new year is not begun.
    const struct
    {
        const char *name;
        QDate next, end;
        bool isDue, isDueAgain;
        int months = 1;
        QDate today = {2026, 3, 2};
    } cases[] = {
        {"ends today", {2026, 2, 20}, {2026, 3, 2}, true, false},
        {"ended yesterday", {2026, 2, 20}, {2026, 3, 1}, true, false},
        {"ended within three months, two periods left", {2025, 11, 5}, {2025, 12, 10}, true, true},
        {"ended three months ago", {2025, 11, 20}, {2025, 12, 2}, true, false},
        {"ended longer ago", {2025, 11, 20}, {2025, 12, 1}, false, false},
        {"ended years ago, with many periods left", {2023, 5, 15}, {2024, 9, 1}, false, false},
        {"ended on the day of its next invoice", {2026, 2, 20}, {2026, 2, 20}, false, false},
        {"ended before its next invoice", {2026, 2, 20}, {2026, 2, 10}, false, false},
        {"left with February, on a Saturday", {2026, 2, 28}, {2026, 2, 28}, true, false},
        {"left with the half-year", {2025, 12, 31}, {2025, 12, 31}, true, false, 6},
        {"left with November, which is too long ago", {2025, 11, 30}, {2025, 11, 30}, false, false},
        {"left with February, before another year", {2026, 2, 28}, {2026, 2, 28}, false, false, 12},
        {"left on the last day but one", {2028, 2, 28}, {2028, 2, 28}, false, false, 1, {2028, 3, 1}},
        {"left with the February of a leap year", {2028, 2, 29}, {2028, 2, 29}, true, false, 1, {2028, 3, 1}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        SetDay(c.today);
        const int code = Subscribe(garage, {{repair}}, c.next);
        // Written straight to the table, because issuing a subscription whose end has passed would
        // ask about it. NUMERO holds the months of a period.
        UpdateRow("DOC_CAB_CLI_AV", {{"CODIGO_DOCUMENTO", code}}, {{"DATA_FIM", c.end}, {"NUMERO", c.months}});
        EXPECT_EQ(DueCodes(), c.isDue ? QList<int>{code} : QList<int>());
        // A run bills one period of each subscription. With 5 November next and an end on 10
        // December, the first run leaves 5 December due and the second leaves nothing.
        RunSubscriptions(DueSubscriptions(), {});
        EXPECT_EQ(DueCodes(), c.isDueAgain ? QList<int>{code} : QList<int>());
        // Bills what the case may still owe, so that the next case finds only its own subscription
        // due.
        RunSubscriptions(DueSubscriptions(), {});
    }
}

TEST_F(Subscriptions, AskForTheYearOfAFirstInvoiceThatMayBeAnother)
{
    // The question comes when the same day of a neighbouring year is plausible too. On 2 March
    // 2026, a yearly 10-02-2026 may stand for 2027, and a monthly 10-01-2027 for the January just
    // past. A null "asked" means that no question may come.
    const struct
    {
        const char *name;
        int months;
        QDate first;
        const char *asked;
    } cases[] = {
        {"yearly, last month", 12, {2026, 2, 10}, "pela primeira vez em 10-02-2026"},
        {"yearly, today", 12, {2026, 3, 2}, nullptr},
        {"yearly, in ten months", 12, {2027, 1, 10}, nullptr},
        {"half-yearly, last month", 6, {2026, 2, 10}, nullptr},
        {"half-yearly, in six months", 6, {2026, 9, 2}, nullptr},
        {"monthly, two months ago", 1, {2027, 1, 10}, "pela primeira vez em 10-01-2027"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TSale sale = Draft(ClientType::Invoice, garage, {{repair}}, {.isTemplate = true});
        SetIssueDate(sale, c.first);
        // In a subscription this field holds the months between invoices, not a document number.
        sale.doc.issue.number = c.months;
        if (c.asked)
            ask.Expect(c.asked, TScriptedAsk::No);
        // Answering No refuses the sale and names the date's control. A sale that was issued has
        // no refusal, so the empty TRefusal gives "".
        EXPECT_EQ(IssueSale(sale, ask).value_or(TRefusal()).control, c.asked ? "DataEmis" : "");
    }
}

TEST_F(Subscriptions, AskForTheYearOfAnEndThatMayHavePassed)
{
    // An end is questioned when it has passed, or when the same day a year earlier would also make
    // sense. On 2 October 2026, 31-08-2027 is asked about, as August is just over; 30-06-2027 is
    // not, as June 2026 is more than three months back.
    const struct
    {
        const char *name;
        QDate next, end;
        const char *asked;
        QDate today = {2026, 3, 2};
    } cases[] = {
        {"before the next invoice", {2026, 4, 1}, {2026, 3, 31}, nullptr},
        {"passed", {2026, 4, 1}, {2026, 2, 28}, "termina em 28-02-2026."},
        {"a year later, with an invoice that is due", {2026, 3, 1}, {2027, 2, 28}, "termina em 28-02-2027."},
        {"a year after a day before the next invoice", {2026, 4, 1}, {2027, 3, 31}, "termina em 31-03-2027."},
        {"two years later", {2026, 4, 1}, {2028, 3, 31}, nullptr},
        {"never", {2026, 3, 1}, {}, nullptr},
        {"in December, typed in January", {2027, 2, 1}, {2027, 12, 31}, "termina em 31-12-2027.", {2027, 1, 8}},
        {"two months ago, read as next year's", {2026, 11, 1}, {2027, 8, 31}, "termina em 31-08-2027.", {2026, 10, 2}},
        {"in nine months", {2026, 11, 1}, {2027, 6, 30}, nullptr, {2026, 10, 2}},
        {"in a December that is chosen", {2027, 2, 1}, {2028, 12, 31}, nullptr, {2027, 1, 8}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        SetDay(c.today);
        // Drawn up with an end far ahead, so that Subscribe asks nothing and the only question can
        // come from the edited end.
        TSale sale =
            OpenSale(Subscribe(garage, {{repair}}, c.next, EndingOn({2029, 1, 1})), TSaleMode::Edit, ask, true).value();
        sale.doc.subscriptionEnd = c.end;
        if (c.asked)
            ask.Expect(c.asked, TScriptedAsk::No);
        EXPECT_EQ(IssueSale(sale, ask).value_or(TRefusal()).control, c.asked ? "DataFim" : "");
    }
}

TEST_F(Subscriptions, OneThatRestedIsNotInvoicedForThatTimeUnread)
{
    // Asked only if it was inactive, is made active again and its next invoice still lies in the
    // past. One that is merely late, without having rested, is not asked about, nor is one whose
    // next invoice is today.
    const struct
    {
        const char *name;
        QDate next, changed;
        bool isAsked;
        TDocState before = DocState::Inactive;
    } cases[] = {
        {"rested since December", {2025, 12, 15}, {2025, 12, 15}, true},
        {"rested and goes on from this month", {2025, 12, 15}, {2026, 3, 1}, false},
        {"rested until its next invoice", {2026, 3, 2}, {2026, 3, 2}, false},
        {"never rested", {2025, 12, 15}, {2025, 12, 15}, false, DocState::Open},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const int code = Subscribe(garage, {{repair}}, c.next, [&c](TSale &sale) { sale.doc.state = c.before; });
        TSale sale = OpenSale(code, TSaleMode::Edit, ask, true).value();
        sale.doc.state = DocState::Open;
        // Left alone when the date is the same, so that the case stands for a user who did not
        // touch it.
        if (c.changed != c.next)
            SetIssueDate(sale, c.changed);
        if (c.isAsked)
            ask.Expect(
                "A avença esteve parada, e a próxima fatura ainda é a de 15-12-2025. Faturar também o tempo em que"
                " parou? Se não, mude \"Data de processam.\"",
                TScriptedAsk::Enter);
        EXPECT_EQ(IssueSale(sale, ask).value_or(TRefusal()).control, c.isAsked ? "DataEmis" : "");
    }
}

TEST_F(Subscriptions, TheInvoiceHasTheAgreedPricesAndTheClientOfToday)
{
    SetCompany({{"IVA_INC", true}});
    const int code = Subscribe(garage, {{repair, 3, 19.99, 10}, {hammer, 2}}, {2026, 2, 20}, [](TSale &sale) {
        // Invoiced every three months, so 20 February is followed by 20 May below.
        sale.doc.issue.number = 3;
        sale.doc.clientReference = "Contrato 7";
    });
    // Prices and client change after the agreement. The invoice must ignore the first and follow
    // the second.
    ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA1 = 99");
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"NOME", "Oficina Nova"}, {"CODIGO_COND_PAG", 1}});

    const QList<TDueSubscription> due = DueSubscriptions();
    const TSubscriptionResult result = RunSubscriptions(due, {});
    ASSERT_EQ(result.invoices.size(), 1);
    const TClientDoc invoice = Stored(result.invoices[0]);
    // The series, 2601, followed by six digits that count within it.
    EXPECT_EQ(invoice.issue.number, 2601000001);
    EXPECT_EQ(invoice.issueDate, QDate(2026, 3, 2));
    // Thirty days after the issue, from the payment terms that the client was given only after
    // subscribing.
    EXPECT_EQ(invoice.dueDate, QDate(2026, 4, 1));
    EXPECT_EQ(invoice.name, "Oficina Nova");
    EXPECT_EQ(invoice.clientReference, "Contrato 7");
    EXPECT_EQ(invoice.totals.total, Template(code).totals.total);
    EXPECT_EQ(invoice.totals.vat, Template(code).totals.vat);
    EXPECT_TRUE(VerifyDocSeal(invoice.code, false));
    EXPECT_EQ(Stock(hammer), 98);
    EXPECT_EQ(Template(code).issueDate, QDate(2026, 5, 20));

    // From a list that another workstation read before.
    const TSubscriptionResult again = RunSubscriptions(due, {});
    // The old list still names the subscription, so it is the run that has to notice that this
    // period was billed.
    ASSERT_EQ(again.refused.size(), 1);
    EXPECT_THAT(again.refused[0].text.toStdString(), HasSubstr("já foi processada"));
    EXPECT_EQ(Invoices(), 1);
}

TEST_F(Subscriptions, KeepAnAgreedDiscountWhenTheyAreChanged)
{
    const int code = Subscribe(garage, {{hammer, 1, 100, 20}});
    // The article's limit drops to 10% when 20% has already been agreed.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ART_DESC_MAX", 10}});
    TSale sale = OpenSale(code, TSaleMode::Edit, ask, true).value();
    const auto change = [&](long double quantity, long double discount) {
        TDocLine line = sale.doc.lines.rows.at(0);
        line.quantity = quantity;
        line.discounts[0] = discount;
        EXPECT_EQ(Outcome(PutSaleLine(sale, 0, line, ask)), "ok");
        return sale.doc.lines.rows[0].discounts[0];
    };
    // With the discount untouched, a new quantity keeps the agreed 20%. Once the discount is
    // changed the limit of today applies, so 15% is cut to 10%, although it is below what was
    // agreed.
    EXPECT_EQ(change(2, 20), 20);
    EXPECT_EQ(change(2, 15), 10);
}

TEST_F(Subscriptions, AnExemptOneIsTaxedLaterAtItsPriceWithVAT)
{
    SetCompany({{"IVA_INC", true}});
    // The price includes VAT at 23%: 36.90 / 1.23 = 30, which is what remains once the sale is
    // exempt.
    const int code = Subscribe(garage, {{repair, 1, 36.9}}, {2026, 3, 1}, [this](TSale &sale) {
        ask.Expect("IVA", QString::number(Exempt));
        EXPECT_TRUE(DeclareExempt(sale, ask));
    });
    EXPECT_EQ(Template(code).totals.total.first, 30);
    TSale sale = OpenSale(code, TSaleMode::Edit, ask, true).value();
    TDocLine line = sale.doc.lines.rows.at(0);
    ask.Expect("IVA", QString::number(Normal));
    // Works on a copy of the line. The sale and its totals change when PutSaleLine puts it back,
    // and the price returns to 36.90, not to 30 or to 30 with rounding lost.
    EXPECT_TRUE(ChangeLineVAT(sale, line, ask));
    EXPECT_EQ(Outcome(PutSaleLine(sale, 0, line, ask)), "ok");
    EXPECT_DOUBLE_EQ(double(sale.doc.totals.total.first), 36.9);
}

TEST_F(Subscriptions, KeepTheirDayAcrossShortMonths)
{
    const QList<int> codes{Subscribe(garage, {{repair}}, {2026, 1, 31}), Subscribe(garage, {{repair}}, {2026, 1, 30}),
                           Subscribe(garage, {{repair}}, {2026, 1, 28}), Subscribe(garage, {{repair}}, {2026, 1, 31})};
    // Moving the date by hand sets a new day of the month: this one stays on the 28th and does not
    // go back to the 31st.
    TSale moved = OpenSale(codes[3], TSaleMode::Edit, ask, true).value();
    SetIssueDate(moved, {2026, 1, 28});
    Issue(moved);
    // Two runs, for January and February. The first takes the dates of the 31st, 30th and 28th to
    // 28 February, so the second can only tell them apart if the agreed day is kept besides the
    // next date.
    for (int month = 0; month < 2; ++month)
        RunSubscriptions(DueSubscriptions(), {});
    for (int i = 0; const int day : {31, 30, 28, 28})
        EXPECT_EQ(Template(codes[i++]).issueDate, QDate(2026, 3, day));
}

TEST_F(Subscriptions, OneThatIsRefusedStaysDueAndHoldsNobodyUp)
{
    const int suspended = AddClient("Café Devedor"), former = AddClient("Livraria Fechada");
    // Listed in the order in which the run is expected to refuse them, which is also that of the
    // reasons below. The one that can be billed comes last, to show that four refusals do not stop
    // the run.
    const QList<int> refused{
        Subscribe(suspended, {{repair}}), Subscribe(former, {{repair}}), Subscribe(garage, {{wine}}),
        Subscribe(garage, {{repair}}, {2026, 3, 1}, [this](TSale &sale) { sale.series.chosenId = spareSeries; })};
    Subscribe(bakery, {{repair}});
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", suspended}}, {{"SITUACAO_CREDITO", TCreditState::Suspended}});
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", former}}, {{"CLI_ATIVO", false}});
    // Changes the rate of the wine after it was agreed, which must refuse the invoice rather than
    // alter its VAT.
    UpdateRow("IVAS", {{"IVA_ID", Intermediate}}, {{"IVA_TAX", 14}});

    // Warnings are waived, so what is left are true refusals.
    const TSubscriptionResult result = RunSubscriptions(DueSubscriptions(), {.despiteWarnings = true});
    EXPECT_EQ(result.invoices.size(), 1);
    ASSERT_EQ(result.refused.size(), 4);
    for (int i = 0; const char *reason : {"Crédito suspenso", "tirar o visto de \"Ativa\" na avença",
                                          "taxa de IVA de \"Vinho tinto\"", "A série da avença"})
        EXPECT_THAT(result.refused[i++].text.toStdString(), HasSubstr(reason));
    EXPECT_EQ(DueCodes(), refused);
}

TEST_F(Subscriptions, OneOfCashVATIsRefusedBecauseTheCompanyHasLeftTheRegime)
{
    // The company has to be in the regime while the series and the subscription are made, and
    // leaves it before the run.
    SetCompany({{"REGESPIVA", true}});
    const int cashSeries = AddSeries("03", SeriesKind::CashVAT);
    Register(cashSeries, ClientType::Invoice);
    Subscribe(garage, {{repair}}, {2026, 3, 1}, [=](TSale &sale) { sale.series.chosenId = cashSeries; });
    SetCompany({{"REGESPIVA", false}});
    const TSubscriptionResult result = RunSubscriptions(DueSubscriptions(), {});
    ASSERT_EQ(result.refused.size(), 1);
    EXPECT_THAT(result.refused[0].text.toStdString(), HasSubstr("IVA de caixa, regime que a empresa já não tem"));
}

TEST_F(Subscriptions, AStoppedRunLeavesTheRest)
{
    const QList<int> codes{Subscribe(garage, {{repair}}), Subscribe(garage, {{repair}}), Subscribe(bakery, {{repair}})};
    // goOn receives the number done so far: 0 lets the first one through, 1 stops the run before
    // the second.
    EXPECT_TRUE(RunSubscriptions(DueSubscriptions(), {.goOn = [](int done) { return done < 1; }}).stopped);
    EXPECT_EQ(DueCodes(), codes.mid(1));
}

TEST_F(Subscriptions, TheirListBillsAsksOnceForWarningsAndOffersThePrint)
{
    Subscribe(bakery, {{repair}}, {2026, 3, 1}, [](TSale &sale) { sale.doc.paymentMode = 1; });
    Subscribe(garage, {{hammer}});
    Subscribe(garage, {{hammer, 2}});
    // With this cost, the two subscriptions of hammers bring warnings.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ULTIMO_PRECO_CUSTO1", 12}});
    QStringList settled;
    // Stands in for the receipts and notes whom they are for, so that the end of the test can
    // check that only the sale paid at once was settled.
    Links().issueReceipt = [&settled](int invoice, TAsk &) {
        settled << Stored(invoice).name;
        return TVerdict();
    };

    answers.Expect("Processamento de avenças", [this](QWidget *window) {
        auto *list = qobject_cast<TGrlEdicao *>(window);
        EXPECT_EQ(list->QueryEdicao->Value("PERIODO"), "Mensal");
        SavePicture(list, "avencas");
        // These are queued while the list is open and before the click that brings them up, in the
        // order in which they appear.
        answers.Expect("Processar 3 avenças?", "Sim");
        answers.Expect("1 avença a pronto pagamento", "Sim");
        answers.Expect("Há avisos em 2 avenças", [](QWidget *question) {
            // The one without warnings is already invoiced when the question comes, and the other
            // two wait for a single answer.
            EXPECT_EQ(Invoices(), 1);
            SavePicture(question, "avencas-avisos");
            question->findChild<QPushButton *>("btOk")->click();
        });
        answers.Expect("Faturas emitidas: 3", [](QWidget *print) {
            EXPECT_THAT(qobject_cast<TImp_SerieDlg *>(print)->fmDocs->toPlainText().toStdString(),
                        HasSubstr("2601/000003  Oficina do Largo"));
            print->close();
        });
        list->btReDef1->click();
        EXPECT_TRUE(list->QueryEdicao->IsEmpty());
        list->close();
    });
    EvAvencasProces(nullptr);
    EXPECT_EQ(settled, QStringList{"Padaria Central"});
}

TEST_F(Subscriptions, OneThatIsMonthsBehindSaysSo)
{
    Subscribe(garage, {{repair}}, {2026, 1, 15});
    Subscribe(garage, {{repair}});
    answers.Expect("Processar 2 avenças?", "Sim");
    // One period is billed for each. The first goes from 15 January to 15 February, which is still
    // past; the second goes from 1 March to 1 April and is up to date.
    answers.Expect("períodos atrasados em 1 avença.");
    answers.Expect("Faturas emitidas: 2", "Fechar");
    EXPECT_TRUE(BillSubscriptions(DueSubscriptions(), nullptr));
}

TEST_F(Subscriptions, OneWorkstationRunsAtATime)
{
    Subscribe(garage, {{repair}});
    // Has to stay in scope, as it holds the lock that BillSubscriptions needs. The lock is found
    // taken only after the user has confirmed.
    const auto theirs = BloquearComunicacao("ProcessarAvencas");
    answers.Expect("Processar 1 avença?", "Sim");
    answers.Expect("noutro posto");
    EXPECT_FALSE(BillSubscriptions(DueSubscriptions(), nullptr));
    EXPECT_EQ(Invoices(), 0);
}

TEST_F(Subscriptions, AreEditedFromTheirList)
{
    Subscribe(garage, {{repair}});
    answers.Expect("Avenças", [this](QWidget *window) {
        auto *list = qobject_cast<TGrlEdicao *>(window);
        answers.Expect("Editar documento [Avença]", [](QWidget *opened) {
            auto &form = dynamic_cast<TDocumentoSaidaDlg &>(*opened);
            SetIssueDate(form.Sale(), {2026, 5, 1});
            form.ShowSale();
            form.btnGuardar->click();
        });
        list->btEditar->click();
        // The open list must show the new date by itself, without being opened again.
        EXPECT_EQ(list->QueryEdicao->Value("DATA_EMISSAO").toDate(), QDate(2026, 5, 1));
        window->close();
    });
    EvAvencas(nullptr);
}

TEST_F(Subscriptions, AreDeletedWithTheirLines)
{
    Subscribe(garage, {{repair}, {hammer}});
    answers.Expect("Avenças", [this](QWidget *window) {
        answers.Expect("Eliminar a avença de \"Oficina do Largo\"?", "Sim");
        qobject_cast<TGrlEdicao *>(window)->btEliminar->click();
        window->close();
    });
    EvAvencas(nullptr);
    // One query over both tables: a header or a line left behind would give a row.
    EXPECT_FALSE(RowExists("SELECT 1 FROM DOC_CAB_CLI_AV UNION ALL SELECT 1 FROM DOC_DUMP_CLI_AV"));
}

// Takes what is due, as another workstation. Before the last one it waits for its end.
TEST(SubscriptionRun, DISABLED_Runs)
{
    // Skipped in a normal run, for it needs the orders of the test below. It has no fixture
    // either, so it sets up connection, clock, user and company by itself.
    const QStringList orders = qEnvironmentVariable(RunOrders).split('\n');
    TDatabase::Main().Connect({.database = orders[0], .password = orders[1]});
    SetServerClock([] { return QDateTime({2026, 3, 2}, {10, 0}); });
    SetCurrentUser(1);
    SetCurrentCompanyId(1);
    LoadCompany(1);
    const auto lock = BloquearComunicacao("ProcessarAvencas");
    const QList<TDueSubscription> due = DueSubscriptions();
    // Before the last one it blocks on its input, to which the parent writes nothing. So it keeps
    // the lock and leaves at least one to bill until it is killed. Should the parent go away, the
    // input ends and so does the run.
    RunSubscriptions(due, {.goOn = [&due](int done) { return done + 1 < due.size() || std::getchar() != EOF; }});
}

TEST_F(Subscriptions, AfterAKillExactlyTheRestIsInvoiced)
{
    constexpr int Count = 24;
    // A different quantity for each gives each a different total, by which the invoices are told
    // apart at the end.
    for (int i = 1; i <= Count; ++i)
        Subscribe(garage, {{repair, double(i)}});
    TFirebirdServer server;
    // Disconnected before the file is copied. The copy goes to a server, where two processes can
    // work on it at once.
    TDatabase::Main().Disconnect();
    ASSERT_TRUE(QFile::copy(database.Path(), server.FilePath("dados.fdb")));
    TDatabase::Main().Connect(server.Login());
    // Declared after the server, hence run before the server is destroyed.
    const auto disconnect = qScopeGuard([] { TDatabase::Main().Disconnect(); });

    QProcess doomed;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(RunOrders, server.Login().database + '\n' + server.Login().password);
    doomed.setProcessEnvironment(environment);
    doomed.start(QCoreApplication::applicationFilePath(),
                 {"--gtest_also_run_disabled_tests", "--gtest_filter=SubscriptionRun.DISABLED_Runs"});
    const QDeadlineTimer patience(std::chrono::minutes(2));
    // Waits until the run is well under way. waitForFinished pauses for up to 5 ms and is true
    // only if the process has ended, which is too early and fails the test with its output.
    while (Invoices() < 3)
        ASSERT_FALSE(patience.hasExpired() || doomed.waitForFinished(5)) << doomed.readAll().toStdString();
    doomed.kill();
    doomed.waitForFinished();

    // The server may take a moment to notice that the process is gone and free its lock.
    ASSERT_EVENTUALLY(BloquearComunicacao("ProcessarAvencas") != nullptr);
    EXPECT_FALSE(RunSubscriptions(DueSubscriptions(), {}).invoices.isEmpty());
    const TRow all = *ReadRow("SELECT COUNT(*), COUNT(DISTINCT VALOR_TOTAL1), MAX(NUMERO) FROM DOC_CAB_CLI");
    // 24 invoices with 24 different totals mean that none is missing or billed twice. The highest
    // number, 2601000024, shows that the kill left no gap in the numbering.
    EXPECT_EQ(all.At(0).toInt(), Count);
    EXPECT_EQ(all.At(1).toInt(), Count);
    EXPECT_EQ(all.At(2).toLongLong(), 2601000000 + Count);
    EXPECT_TRUE(DueCodes().isEmpty());
}
