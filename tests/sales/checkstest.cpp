/*
 * Tests what stands between a drafted sale and its issue. Pre_Posta decides whether a document can
 * be issued and may alter the sale it is given, Confirma puts doubtful points to the user, and
 * Posta and IssueSale go on to store it. A refusal comes back as an optional value that Outcome
 * turns into text. Questions are scripted: ask.Expect has to come before the call that raises the
 * question, which is often Draft itself. Rows, settings and the clock are changed in the middle of
 * a test, so the order of its statements matters.
 */
#include "frame/company/alertsettings.h"
#include "frame/data/appprops.h"
#include "masterdata/articles/batches.h"
#include "platform/system/settings.h"
#include "printing/settings/printsettings.h"
#include "sales/import/saleduplicate.h"
#include "sales/salechecks.h"
#include "tests/sales/business.h"

#include <gmock/gmock.h>

using namespace ClientType;
using testing::HasSubstr;

class SaleChecks : public BusinessTest
{
protected:
    // Works on a copy, so whatever Pre_Posta changes in the sale is lost; tests that look at those
    // changes call it directly. The text is "ok" when nothing stops the sale, empty when the
    // user's answer stopped it, and otherwise the message of the refusal.
    std::string Checked(TSale sale) { return Outcome(Pre_Posta(sale, ask)); }
    // Returns the same three kinds of text as Checked, but for Confirma alone: a sale that
    // Pre_Posta would refuse can still give "ok" here.
    std::string Confirmed(TSale sale) { return Outcome(Confirma(sale, ask)); }
    static void Set(int article, const TParams &columns) { UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}}, columns); }
};

TEST_F(SaleChecks, RefusesWhatCannotBeIssued)
{
    // Takes the sale by value, so the shared invoice below stays valid and each case differs from
    // it in one respect.
    const auto changed = [](TSale sale, const std::function<void(TSale &)> &change) {
        change(sale);
        return sale;
    };
    const TSale invoice = Draft(Invoice, bakery, {{hammer}});
    // Most amounts are chosen so that one particular total fails. -100 with 100% discount plus
    // bread at 2 is worth 2 after discounts but -98 before them. 100 - 101 + 50 is 49 before
    // discounts, but -1 once the wine's 100% is taken off. Ten at 1e9 with 50% off still has 1e10
    // before the discount. A blank description does not count as a line even with a quantity. 3 x
    // 0.1 - 0.3 has to pass although neither number is exact in binary, so a tiny remainder must
    // not be taken for a negative total.
    const std::pair<TSale, const char *> cases[] = {
        {Draft(Invoice, 0, {{hammer}}), "necessita de ficha de cliente"},
        {Draft(SupplierOrder, 0, {{hammer}}), "necessita de ficha de fornecedor"},
        {Draft(CreditNote, 0, {{hammer}}), "necessita de ficha de cliente"},
        {changed(Draft(CreditNote, 0, {{hammer}}), [](TSale &s) { s.imported = true; }), "ok"},
        {changed(invoice, [](TSale &s) { s.series = {}; }), "Nenhuma série ativa e com registo AT."},
        {changed(invoice, [](TSale &s) { s.series.chosenId = 0; }), "Indicar uma série."},
        {changed(invoice, [](TSale &s) { s.doc.dueDate = {2026, 3, 1}; }), "Data de vencimento"},
        {changed(invoice, [](TSale &s) { s.doc.lines.rows = {{.description = " ", .quantity = 1}}; }),
         "pelo menos uma linha"},
        {changed(invoice, [](TSale &s) { s.doc.lines.rows = {{.description = "Nota"}}; }),
         "quantidade total superior a zero"},
        {changed(invoice, [](TSale &s) { s.doc.lines.rows = {{.description = "Guia", .source = {5}}}; }),
         "todas as linhas"},
        {Draft(Invoice, bakery, {{hammer, 1, -1}}), "\"Total do documento\" tem de ser igual ou superior"},
        {Draft(Invoice, bakery, {{hammer, 1, -100, 100}, {bread}}), "\"Total Ilíquido\" tem de ser igual ou superior"},
        {Draft(Invoice, bakery, {{hammer, 1, 100}, {bread, 1, -101}, {wine, 1, 50, 100}}), "sem impostos"},
        {Draft(Invoice, bakery, {{hammer, 10, 1e9}}), "\"Total do documento\" superior ao permitido!"},
        {Draft(Invoice, bakery, {{hammer, 10, 1e9, 50}}), "\"Total Ilíquido\" superior ao permitido!"},
        {changed(invoice, [](TSale &s) { s.doc.lines.pricing.exchangeRate = 1e9; }), "\"Total do documento 2\""},
        {Draft(Invoice, bakery, {{hammer}, {bread, 1, -1}}),
         "IVA por taxa têm de ser superiores ou iguais a zero\r\r"
         "Na linha com valor negativo, escolha o IVA dos artigos a que ela se refere."},
        {Draft(Invoice, bakery, {{hammer, 3, 0.1}, {hammer, 1, -0.3}}), "ok"},
        {Draft(CashSale, 0, {{hammer}}), "só pode ser emitido até 31"},
        {changed(Draft(DeliveryGuide, 0, {{hammer}}), [](TSale &s) { s.doc.transportStart.setDate({2026, 3, 1}); }),
         "Data de carga"},
    };
    for (const auto &[sale, said] : cases)
        EXPECT_THAT(Checked(sale), HasSubstr(said));

    // The country prefix and the spaces in the tax number are accepted; an empty number is
    // refused. This comes after the table because it changes the company for all later checks.
    SetCompany({{"CONTRIBUINTE", "PT 500 000 000"}});
    EXPECT_EQ(Checked(invoice), "ok");
    SetCompany({{"CONTRIBUINTE", ""}});
    EXPECT_THAT(Checked(invoice), HasSubstr("NIF da empresa emitente"));
}

TEST_F(SaleChecks, ASourceThatGivesNothingLeavesAfterAQuestion)
{
    TSale sale = Draft(Invoice, bakery, {{hammer}});
    // A row with a source but no quantity, as remains when a source document contributes no goods.
    sale.doc.lines.rows.push_back({.description = "Guia de Remessa nº 8", .source = {5}});
    // Copied before the invoice is checked, because that check removes the row. A debit note keeps
    // such a row and raises no question.
    TSale note = sale;
    note.doc.type = DebitNote;
    EXPECT_EQ(Checked(note), "ok");
    ask.Expect("Foram eliminadas linhas", TScriptedAsk::No);
    // Called directly to see the effect on the sale: the row is already gone when the question is
    // put, so answering No stops the issue but does not bring the row back.
    EXPECT_EQ(Outcome(Pre_Posta(sale, ask)), "");
    EXPECT_EQ(sale.doc.lines.rows.size(), 1);
}

TEST_F(SaleChecks, TheDayChangesWhileASaleIsOpen)
{
    // Ten minutes before midnight on the last day of the year, so the proposed transport start, an
    // hour ahead, falls in the next year.
    SetDay({2026, 12, 31}, {23, 50});
    TSale sale = Draft(Invoice, garage, {{hammer}});
    const TSale order = Draft(SupplierOrder, supplier, {{hammer}});
    EXPECT_EQ(NewSale({TransportGuide}, ask).doc.transportStart, QDateTime({2027, 1, 1}, {0, 50}));
    // Moves only the server's clock past midnight, after both documents were drafted. The supplier
    // order simply takes a number of the new year, while the invoice is first stopped by the
    // change of day.
    SetServerClock([] { return QDateTime({2027, 1, 1}, {0, 5}); });
    EXPECT_EQ(Stored(Issue(order)).issue.number, 2027000001);
    EXPECT_EQ(Outcome(IssueSale(sale, ask)), DayChangedText);
    // The second attempt gets past the change of day, which shows that the first call updated the
    // sale. It now fails because the series has no registration for 2027.
    EXPECT_THAT(Outcome(IssueSale(sale, ask)),
                HasSubstr("Sem registo AT para esta combinação de Série (01), Ano (2027)"));

    SetDay({2027, 1, 1});
    const TClientDoc doc = Stored(Issue(sale));
    // The number is made of the two-digit year, the series and a six-digit counter: 27, 01,
    // 000001. The due date has moved as well: 30 days from 1 January is 31 January, whereas the
    // date counted from 31 December would have been the 30th.
    EXPECT_EQ(doc.issue.number, 2701000001);
    EXPECT_EQ(doc.dueDate, QDate(2027, 1, 31));
}

TEST_F(SaleChecks, AClockThatIsBehindIssuesNothing)
{
    SetDay({2026, 3, 15});
    Issue(Invoice, bakery, {{hammer}});
    SetDay({2026, 3, 14});
    // One day back within the same year is refused outright, with no question. The quote passes
    // because the invoice of the 15th does not count against another type of document.
    EXPECT_THAT(Checked(Draft(Invoice, bakery, {{hammer}})),
                HasSubstr("último documento de 2026, da série \"N01-Normal\", é de 15"));
    EXPECT_EQ(Checked(Draft(Quote, bakery, {{hammer}})), "ok");
}

TEST_F(SaleChecks, AClockThatIsYearsBehindIsAskedAboutOnceADay)
{
    SetDay({2026, 3, 15});
    Issue(Invoice, bakery, {{hammer}});
    // With a clock that is years behind, the last document belongs to another year, and the user
    // is asked instead of refused.
    SetDay({2003, 1, 1});
    const TSale sale = Draft(Invoice, bakery, {{hammer}});
    const QString question = "hoje é 01-01-2003, mas já há documentos de 15-03-2026";
    // No is not remembered, so the question returns on the next attempt; Yes is, and the check
    // after the loop passes without asking.
    for (const char *answer : {TScriptedAsk::No, TScriptedAsk::No, TScriptedAsk::Yes}) {
        ask.Expect(question, answer);
        // Comparing with a std::string compares the text; two const char pointers would be
        // compared by address.
        EXPECT_EQ(Checked(sale), answer == std::string(TScriptedAsk::Yes) ? "ok" : "");
    }
    EXPECT_EQ(Checked(sale), "ok");
    EXPECT_EQ(Checked(Draft(Quote, bakery, {{hammer}})), "ok") << "of which there is none";
    // The Yes was good for 1 January only. On the next day the question has to come back.
    SetDay({2003, 1, 2});
    ask.Expect("hoje é 02-01-2003", TScriptedAsk::No);
    EXPECT_EQ(Checked(Draft(Invoice, bakery, {{hammer}})), "");
}

TEST_F(SaleChecks, ASimplifiedInvoiceHasLimits)
{
    // The limits are tested with the net amount: exactly 100 raises no question and 100.01 does.
    const auto of = [this](long double net, int client = 0) {
        return Draft(SimplifiedInvoice, client, {{repair, 1, net}});
    };
    EXPECT_EQ(Checked(of(100)), "ok");
    // The two limits treat a No differently. Above 100 the document goes on as a simplified
    // invoice, while above 1000 it is stopped.
    ask.Expect("ultrapassa os 100€", TScriptedAsk::No);
    EXPECT_EQ(Checked(of(100.01)), "ok");
    ask.Expect("ultrapassa os 1000€", TScriptedAsk::No);
    EXPECT_EQ(Checked(of(1000.01)), "");
    // Exactly 1000 is still under the second limit, so this is the question for 100. Accepting
    // turns the document into an invoice, which needs a client, and here there is none.
    ask.Expect("Emitir Fatura, em alternativa?");
    EXPECT_EQ(Checked(of(1000)), "É necessário indicar o cliente da Fatura.");

    // The invoice that it becomes is subject to the client's credit.
    TSale sale = of(500, AddClient("Mau pagador", FinalConsumerNIF, {{"SITUACAO_CREDITO", TCreditState::Suspended}}));
    ask.Expect("Emitir Fatura, em alternativa?");
    // The first call converts the sale and stops so that the user can confirm the series. The
    // second sees an invoice and applies the credit rule that the simplified invoice had escaped.
    // Both calls must work on the same object for the conversion to last.
    EXPECT_THAT(Outcome(IssueSale(sale, ask)),
                testing::AllOf(HasSubstr("confirme a série"), HasSubstr("marcar \"Liquidar ao emitir\"")));
    EXPECT_EQ(Outcome(IssueSale(sale, ask)), "O Cliente \"Mau pagador\" tem o Crédito suspenso.");

    // Zero switches the limits off rather than making every amount too high: 5000 passes with no
    // question.
    ASSERT_TRUE(SetAppProp("DOCS_LimFS", {"0"}, AppPropOwner::Everybody));
    EXPECT_EQ(Checked(of(5000)), "ok");
}

TEST_F(SaleChecks, WhatASimplifiedInvoiceWouldCountAsPaidBecomesAnInvoiceThatIsOwed)
{
    ASSERT_TRUE(SetWorkstationSetting("ModeloFactura", QString::number(int(TPrintModel::TemplatesSettledAtIssue))));
    const QString question =
        "A \"Fatura Simplificada\" fica paga ao emitir, embora vença em 01-04-2026: não conta como dívida do cliente."
        " Se ele só paga depois, emitir Fatura, em alternativa?\r\r"
        "Se paga sempre logo, escolher \"Pronto pagamento\" na ficha dele.";
    // Two hammers cost 20, well below the limit of 100, so the later due date is the sole reason
    // for a question.
    TSale sale = Draft(SimplifiedInvoice, garage, {{hammer, 2}});
    // Cancel and No differ: Cancel stops the issue and leaves the type alone, No issues the
    // simplified invoice. Issue does not alter the sale handed to it, so the same draft can be
    // asked about again.
    ask.Expect(question, TScriptedAsk::Cancel);
    EXPECT_EQ(Outcome(IssueSale(sale, ask)), "");
    EXPECT_EQ(sale.Type(), SimplifiedInvoice);
    ask.Expect(question, TScriptedAsk::No);
    EXPECT_EQ(Stored(Issue(sale)).type, SimplifiedInvoice);
    // Enter accepts the proposal. IssueSale converts the sale in place and returns to the user
    // before storing anything; the next issue stores an invoice that is still open.
    ask.Expect(question, TScriptedAsk::Enter);
    EXPECT_THAT(Outcome(IssueSale(sale, ask)),
                testing::AllOf(HasSubstr("confirme a série"), HasSubstr("Fica por liquidar")));
    const TClientDoc owed = Stored(Issue(sale));
    EXPECT_EQ(owed.type, Invoice);
    EXPECT_EQ(owed.state, DocState::Open);

    // Has a later due date but no client, so there is nobody whose debt could be missed.
    TSale occasional = Draft(SimplifiedInvoice, 0, {{hammer}});
    SetDueDate(occasional, {2026, 4, 1});
    const int copies = AddSeries("81", SeriesKind::ManualCopy);
    Register(copies, SimplifiedInvoice);
    TSale onPaper = Draft(SimplifiedInvoice, garage, {{hammer}}, {.recoveryDate = {2026, 2, 27}});
    // The series offered are kept and the choice is replaced by the manual series, followed by the
    // series and number of the paper original.
    onPaper.series = {onPaper.series.offered, copies, "A", "123"};
    const std::pair<const char *, TSale> unasked[] = {
        {"pays at once", Draft(SimplifiedInvoice, bakery, {{hammer}})},
        {"has no card", occasional},
        {"has nothing to pay", Draft(SimplifiedInvoice, garage, {{hammer, 1, 0}})},
        {"got it on paper", onPaper},
    };
    for (const auto &[name, one] : unasked)
        EXPECT_EQ(Checked(one), "ok") << name;
}

TEST_F(SaleChecks, ASimplifiedInvoiceStaysOneWhereNoSeriesTakesInvoices)
{
    // The order counts, because the changes pile up in the database: the first case moves the
    // invoice rows to 2025 and the second deletes them. The other way round, the update would find
    // no rows.
    const struct
    {
        const char *name;
        const char *series;
        const char *said;
    } cases[] = {
        {"last year's code", "UPDATE SERIES_VAL SET SRSV_ANO = 2025 WHERE SRSV_CODIGO_TIPO = 1", "Ano (2026)"},
        {"none at all", "DELETE FROM SERIES_VAL WHERE SRSV_CODIGO_TIPO = 1", "falta o de \"Fatura\"."},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        ExecSQL(c.series);
        // Fifteen hammers cost 150, above the limit of 100, and garage pays later, so both reasons
        // to propose an invoice apply.
        TSale sale = Draft(SimplifiedInvoice, garage, {{hammer, 15}});
        // The first round accepts the invoice because of the total; the second declines that and
        // accepts it because of the due date. Both conversions fail for want of a series, and the
        // sale must return to its former type or the second round would not be asked anything.
        for (const bool forItsTotal : {true, false}) {
            ask.Expect("ultrapassa os 100€", forItsTotal ? TScriptedAsk::Yes : TScriptedAsk::No);
            if (!forItsTotal)
                ask.Expect("embora vença em");
            EXPECT_THAT(Outcome(IssueSale(sale, ask)),
                        testing::AllOf(HasSubstr(c.said),
                                       testing::EndsWith("\r\rO documento continua \"Fatura Simplificada\".")));
        }
        // Declining both proposals still issues the document, so the lack of an invoice series
        // does not block simplified ones.
        ask.Expect("ultrapassa os 100€", TScriptedAsk::No);
        ask.Expect("embora vença em", TScriptedAsk::No);
        EXPECT_EQ(Stored(Issue(sale)).type, SimplifiedInvoice);
    }
}

TEST_F(SaleChecks, AnInvoiceThatTheSettingsCallPaidBeforeItIsDueIsNamed)
{
    // The change runs after Draft, so it overrides whatever Draft filled in for settlement.
    const auto invoice = [this](int client, const std::function<void(TSale &)> &change = {}) {
        TSale sale = Draft(Invoice, client, {{hammer}});
        if (change)
            change(sale);
        return sale;
    };
    // Confirmed before the workstation setting changes: the same mismatch between paid and due is
    // accepted when settleAtIssue was set on the sale itself.
    const TSale byHand = invoice(garage, [](TSale &sale) { sale.settleAtIssue = true; });
    EXPECT_EQ(Confirmed(byHand), "ok") << "ticked by the user";
    ASSERT_TRUE(SetWorkstationSetting("ModeloFactura", QString::number(int(TPrintModel::TemplatesSettledAtIssue))));
    ask.Expect(
        "• A fatura fica paga, embora só vença em 01-04-2026. Se o cliente paga depois, desmarque \"Liquidar ao"
        " emitir\".\r\rContinuar?",
        TScriptedAsk::No);
    EXPECT_EQ(Confirmed(invoice(garage)), "");
    const std::pair<const char *, TSale> right[] = {
        {"is due now", invoice(bakery)},
        {"is owed", invoice(garage, [](TSale &sale) { sale.settleAtIssue = false; })},
        {"comes from a subscription, whose user was asked",
         invoice(garage, [](TSale &sale) { sale.subscription = 1; })},
    };
    for (const auto &[name, sale] : right)
        EXPECT_EQ(Confirmed(sale), "ok") << name;
}

TEST_F(SaleChecks, ACopyNamesItsOriginalOnce)
{
    const int copies = AddSeries("80", SeriesKind::Copy), manual = AddSeries("81", SeriesKind::ManualCopy);
    Register(copies, Invoice);
    Register(manual, Invoice);
    const auto copy = [&](int series, const QString &ofSeries, const QString &number) {
        TSale sale = Draft(Invoice, bakery, {{bread}}, {.recoveryDate = {2025, 12, 30}});
        sale.series = {sale.series.offered, series, ofSeries, number};
        return sale;
    };
    // The original's series is trimmed, put in capitals and loses its closing slash, so " a_/ "
    // and "123" give "A_/123". The copy is dated by the original, 30 December 2025, but numbered
    // in the current year, 26.
    const TClientDoc first = Stored(Issue(copy(manual, " a_/ ", "123")));
    EXPECT_EQ(first.issue.hashControl, "1-FTM A_/123");
    EXPECT_EQ(first.issue.number, 2681000001);
    EXPECT_EQ(first.issueDate, QDate(2025, 12, 30));
    EXPECT_EQ(first.seriesKind, SeriesKind::ManualCopy);
    // An empty series is written as 0. That document then makes the next check meaningful: "%"
    // with the same number 57 must be taken literally, since as a wildcard it would match "0/57"
    // and be refused as a duplicate.
    EXPECT_EQ(Stored(Issue(copy(manual, "", "57"))).issue.hashControl, "1-FTM 0/57");
    EXPECT_EQ(Checked(copy(manual, "%", "57")), "ok");
    EXPECT_THAT(Checked(copy(manual, "A", " ")), HasSubstr("Indicar a Série e/ou"));
    // This kind of copy does without a series but needs the full number of the original; "123" is
    // not enough.
    EXPECT_EQ(Checked(copy(copies, "", "123")), "Indicar o Número do documento original");

    TSale rival = copy(copies, "", "2501000007");
    // The rival passes while the number is still free. The copy issued next uses the same number
    // written with a slash, so Posta has to look for duplicates again and must see both spellings
    // as one.
    ASSERT_FALSE(Pre_Posta(rival, ask));
    EXPECT_EQ(Stored(Issue(copy(copies, "", "2501/000007"))).issue.hashControl, "1-FTD 1 2501/000007");
    EXPECT_EQ(Outcome(Posta(rival)),
              "Número do documento original já foi indicado no documento nº 2680000001, deste tipo.");
    // The number also counts as taken when it is stored in this other form. With the documents in
    // state 6 it is free again.
    ExecSQL("UPDATE DOC_CAB_CLI SET HASHCONTROL = '1-FT 2501/000007'");
    EXPECT_NE(Checked(rival), "ok");
    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = 6");
    EXPECT_EQ(Checked(rival), "ok");
}

TEST_F(SaleChecks, StockIsJudgedByArticleAndBatch)
{
    Set(hammer, {{"STOCK_EXISTENTE", 10}, {"STOCK_MINIMO", 5}, {"ART_STK_NEG", false}});
    const char *const forbidden =
        "• Existem apenas \"10\" unidades do artigo \"Martelo de orelhas\" (rotura não permitida).";
    // Six and six make 12 against a stock of 10. Each line would fit by itself, so the quantities
    // have to be added per article before comparing.
    EXPECT_EQ(Confirmed(Draft(Invoice, bakery, {{hammer, 6}, {hammer, 6}})), forbidden);
    EXPECT_EQ(Confirmed(Draft(Order, bakery, {{hammer, 11}})), forbidden);
    EXPECT_EQ(Confirmed(Draft(Quote, bakery, {{hammer, 11}})), "ok");
    EXPECT_EQ(Confirmed(Draft(CreditNote, bakery, {{hammer, 11}})), "ok");
    // Four leave 6, above the minimum of 5. The 500 of repair show that this article is not held
    // to a stock.
    EXPECT_EQ(Confirmed(Draft(Invoice, bakery, {{hammer, 4}, {repair, 500}})), "ok");
    ask.Expect(
        "• Atingido o stock mínimo de \"5\" unidades do artigo \"Martelo de orelhas\".\r\r"
        "• Existem apenas \"100\" unidades do artigo \"Pão de mistura\".\r\rContinuar?",
        TScriptedAsk::No);
    // Five leave exactly 5, which already counts as reaching the minimum. Bread may go below zero,
    // so 101 of 100 is a question and not a refusal. Both points are gathered into one question.
    EXPECT_EQ(Confirmed(Draft(Invoice, bakery, {{hammer, 5}, {bread, 101}})), "");
    // Turns off the warning about the minimum, which the same five hammers raised above.
    ASSERT_TRUE(SetAlertSettings({{"GR_1", "0"}}));
    EXPECT_EQ(Confirmed(Draft(Invoice, bakery, {{hammer, 5}})), "ok");

    AssignBatchType(hammer, InsertRow("LOTES_CAB", {{"ID_EMPRESA", 1}, {"DESC_LOTES", "Fabrico"}}, "ID_LOTES"));
    ExecSQL("UPDATE LOTES_DUMP SET LOTE_QTD = 4");
    const TItem three{
        .article = hammer, .quantity = 3, .batch = ReadValue("SELECT ID_LOTES_DUMP FROM LOTES_DUMP").toInt()};
    // Two limits apply at once. 3 from the batch and 7 without one use up the 10 in stock, and 3
    // with 8 exceed it. Twice 3 from the same batch stays within 10 but exceeds the 4 the batch
    // holds.
    EXPECT_EQ(Confirmed(Draft(Invoice, bakery, {three, {hammer, 7}})), "ok");
    EXPECT_EQ(Confirmed(Draft(Invoice, bakery, {three, {hammer, 8}})), forbidden);
    EXPECT_THAT(Confirmed(Draft(Invoice, bakery, {three, three})), HasSubstr("apenas \"4\""));
}

TEST_F(SaleChecks, PricesAreComparedWithTheCostOverAllLines)
{
    Set(hammer, {{"ULTIMO_PRECO_CUSTO1", 9}});
    // 8 is below the cost of 9, but with the other line at 12 the average is 10, so no question
    // arises. The cost is also stored with the line.
    EXPECT_EQ(Stored(Issue(Invoice, bakery, {{hammer, 1, 8}, {hammer, 1, 12}})).lines.rows.at(1).cost.first, 9);
    ask.Expect("• Artigo \"Martelo de orelhas\" - Preço real (8,00) é inferior ao último preço de custo (9,00).");
    // The discount counts: 10 less 20% is 8, below 9. In the loop that follows, a price equal to
    // the cost is fine.
    EXPECT_EQ(Confirmed(Draft(Invoice, bakery, {{hammer, 2, 10, 20}})), "ok");
    for (const double price : {9.0, 9.01})
        EXPECT_EQ(Confirmed(Draft(Invoice, bakery, {{hammer, 2, price}})), "ok");
    for (const TClientType type : {CreditNote, DebitNote})
        EXPECT_EQ(Confirmed(Draft(type, bakery, {{hammer, 2, 1}})), "ok");
    // For a purchase the comparison is reversed: paying 9,50 is questioned because it is more than
    // the last cost.
    ask.Expect("Preço real (9,50) é superior ao último preço de custo. (9,00)");
    EXPECT_EQ(Confirmed(Draft(SupplierOrder, supplier, {{hammer, 2, 9.5}})), "ok");
}

TEST_F(SaleChecks, WhatIsSoldWithoutAPriceIsNamed)
{
    // An eco tax of zero on bread must not be reported as a line without a price. The expected
    // text runs from the bullet to the closing question, so a further warning after it would break
    // the match.
    AddEcoTax(bread, "EV", "Saco", 0);
    const int drill = AddArticle("BROCA", "Broca de 8", 0);
    Set(hammer, {{"ULTIMO_PRECO_CUSTO1", 4}});
    ask.Expect("• A linha \"Broca de 8\" não tem preço.\r\rContinuar?", TScriptedAsk::No);
    EXPECT_EQ(Confirmed(Draft(Invoice, bakery, {{drill, 3}, {bread}})), "");
    ask.Expect("• A linha \"Pão de mistura\" tem 100% de desconto.\r\rContinuar?", TScriptedAsk::No);
    EXPECT_EQ(Confirmed(Draft(Invoice, bakery, {{bread, 3, 2, 100}})), "");
    ask.Expect("• A linha \"Martelo de orelhas\" não tem preço.\r\rContinuar?");
    // The average of 0 and 10 is 5, above the cost of 4, so the cost warning stays away and the
    // line without a price is named by itself.
    EXPECT_EQ(Confirmed(Draft(SimplifiedInvoice, 0, {{hammer, 1, 0}, {hammer, 1, 10}})), "ok");
    ask.Expect(
        "• Artigo \"Martelo de orelhas\" - Preço real (0,00) é inferior ao último preço de custo (4,00).\r\r"
        "Continuar?");
    // Here both warnings would fit the same line. The one about the cost is kept and the one about
    // the missing price left out.
    EXPECT_EQ(Confirmed(Draft(Invoice, bakery, {{hammer, 2, 0}})), "ok");
    EXPECT_EQ(ask.heard.last().count("•"), 1) << "once is enough";
    for (const TClientType type : {TransportGuide, ConsignmentGuide, ReturnNote, InternalOut})
        EXPECT_EQ(Confirmed(Draft(type, bakery, {{drill}})), "ok") << "what moves goods charges nothing";
    EXPECT_EQ(Confirmed(Draft(SupplierOrder, supplier, {{drill}})), "ok");
}

TEST_F(SaleChecks, AnAdvanceThatLowersNoWithholdingIsNamed)
{
    const int project = AddArticle("PROJ", "Projeto", 5000, Normal, {{"RET_FONTE_CLI", 11.5}});
    // Drafts a sale and then puts its first line back with the given withholding. Each project
    // line asks for a reason while it is drafted, so that many answers must be queued first.
    const auto sale = [&](TClientType type, const std::vector<TItem> &items, long double withheld = 11.5L) {
        for (const TItem &item : items) {
            if (item.article == project)
                ask.Expect("motivo de retenção", "IRS");
        }
        TSale made = Draft(type, bakery, items);
        TDocLine first = made.doc.lines.rows[0];
        first.withholding = withheld;
        EXPECT_EQ(Outcome(PutSaleLine(made, 0, first, ask)), "ok");
        return made;
    };
    const std::vector<TItem> lessAdvance{{project}, {project, 1, -2000}};
    const TSale withheldTwice = sale(Invoice, lessAdvance);
    // 230,00 is 11.5% of the advance of 2000: 575 is withheld on 5000, where 345 would be due on
    // the remaining 3000.
    ask.Expect("• A linha \"Projeto\" tem preço negativo e não baixa a retenção: são retidos 230,00 € a mais.", "Não");
    EXPECT_EQ(Confirmed(withheldTwice), "");
    EXPECT_EQ(Confirmed(sale(Invoice, lessAdvance, 0)), "ok") << "the client withholds nothing";
    EXPECT_EQ(Confirmed(sale(Invoice, {{project}, {repair, 1, -300}})), "ok") << "a discount";
    EXPECT_EQ(Confirmed(sale(CreditNote, lessAdvance)), "ok");
}

TEST_F(SaleChecks, AQuantityThatBecameThePriceIsNamed)
{
    const int resale = AddPriceList("Revenda");
    const int usual = Draft(Invoice, bakery, {}).priceList;
    const int drill = AddArticle("BROCA", "Broca de 8", 0);
    const struct
    {
        const char *name;
        int list;
        int article;
        double price;
        const char *warning;
    } cases[] = {
        {"three hammers", resale, hammer, 3, "tem o preço 3,00, e no preçário \"Preço de venda\" custa 10,00."},
        {"25 loaves", resale, bread, 25, "tem o preço 25,00, e no preçário \"Preço de venda\" custa 2,00."},
        {"a reseller's price", resale, hammer, 6.5, ""},
        {"a price that was changed on purpose", usual, hammer, 3, ""},
        {"nothing to compare with", resale, drill, 3, ""},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TSale sale = Draft(Invoice, bakery, {{c.article, 1, c.price}});
        // Changed after drafting, so the lines keep the price given in the table while the check
        // sees another list.
        sale.priceList = c.list;
        if (*c.warning)
            ask.Expect(c.warning, TScriptedAsk::No);
        EXPECT_EQ(Confirmed(sale), *c.warning ? "" : "ok");
    }
    TSale agreed = Draft(Invoice, bakery, {});
    // The price of 3 now comes from a quote. It raises no warning, although the same price typed
    // under the resale list did.
    TakeLines(agreed, Issue(Quote, bakery, {{hammer, 1, 3}}), {1});
    agreed.priceList = resale;
    EXPECT_EQ(Confirmed(agreed), "ok");
}

TEST_F(SaleChecks, AUnitLeavesOnce)
{
    Set(hammer, {{"NUMS_SERIE", true}});
    ask.Expect("Números de série", "S1,S2");
    ask.Expect("Números de série", "S3,S2");
    // The lines hold S1,S2 and S3,S2. Each is correct alone, so the repeat shows only when serial
    // numbers are compared across lines.
    const TSale sale = Draft(Invoice, bakery, {{bread}, {hammer, 2}, {hammer, 2}});
    TSale checked = sale;
    const TVerdict refusal = Pre_Posta(checked, ask);
    EXPECT_EQ(Outcome(refusal),
              "O número de série \"S2\" de \"Martelo de orelhas\" está em duas linhas deste documento.");
    // Rows count from zero: bread is 0 and the hammers 1 and 2, so the refusal points to the
    // second line with S2.
    EXPECT_EQ(refusal.value_or(TRefusal()).row, 2);
}

TEST_F(SaleChecks, AUnitThatLeftMeanwhileIsAskedAbout)
{
    Set(hammer, {{"NUMS_SERIE", true}});
    const auto naming = [this](TClientType type, const QString &units) {
        ask.Expect("Números de série", units);
        // The quantity follows from the list of units, one more than its commas, so that it agrees
        // with the serial numbers given.
        return Draft(type, bakery, {{hammer, units.count(',') + 1.0L}});
    };
    const auto madeOf = [this](int source, TClientType type = Invoice) {
        TSale sale = Draft(type, bakery, {});
        TakeLines(sale, source);
        return sale;
    };
    Issue(naming(InternalIn, "S1,S2,S3,S4,S5"));
    const TSale pending = naming(Invoice, "S1");
    EXPECT_EQ(Confirmed(pending), "ok");
    // Issuing another invoice for S1 takes the unit while pending still names it. The credit note
    // made from that invoice is kept unissued until the end.
    const TSale returned = madeOf(Issue(naming(Invoice, "S1")), CreditNote);
    ask.Expect("• O número de série \"S1\" de \"Martelo de orelhas\" já não está em stock.", TScriptedAsk::No);
    EXPECT_EQ(Confirmed(pending), "");

    TSale consigned = Draft(Invoice, bakery, {});
    const int consignment = Issue(naming(ConsignmentGuide, "S2"));
    ask.Expect("preços originais");
    DuplicateDocs(consigned, ConsignmentGuide, {consignment}, ask);
    // Units that are out of stock for a good reason, or unknown to it, raise no question. These
    // sales are built before the loop, as their source documents must already be issued.
    const std::pair<const char *, TSale> right[] = {
        {"comes back", returned},
        {"was consigned", consigned},
        {"left with its guide", madeOf(Issue(naming(TransportGuide, "S3")))},
        {"stands on a pro forma", madeOf(Issue(naming(ProForma, "S4")))},
        {"was never noted", naming(Invoice, "S9")},
    };
    for (const auto &[name, sale] : right) {
        // Makes sure the line carries its serial number; without one, the check after it would
        // pass with nothing to judge.
        EXPECT_EQ(sale.doc.lines.rows.at(0).serials.size(), 1) << name;
        EXPECT_EQ(Confirmed(sale), "ok") << name;
    }
    // Once the credit note is issued S1 is back in stock, and the same pending sale passes again.
    Issue(returned);
    EXPECT_EQ(Confirmed(pending), "ok");
}

TEST_F(SaleChecks, UnitsWithoutTheirNumbersAreToldWhereOthersHaveThem)
{
    Set(hammer, {{"NUMS_SERIE", true}});
    ask.Expect("Números de série", "S1,S2");
    ask.Expect("Números de série", "");
    // Only the line with some numbers is named, 2 for a quantity of 5. The line of three with none
    // at all is not part of the question.
    ask.Expect("• A linha \"Martelo de orelhas\" tem a quantidade 5 e só 2 números de série.\r\rContinuar?", "Não");
    EXPECT_EQ(Confirmed(Draft(Invoice, bakery, {{hammer, 5}, {hammer, 3}})), "");
}

TEST_F(SaleChecks, AReturnTypedByHandTellsOfGoodsThatNeverLeftTheStock)
{
    const int lent = Issue(ConsignmentGuide, bakery, {{wine, 6}, {hammer, 2}});
    // Neither another client returning wine nor bakery returning bread matches the guide, so both
    // pass; the match needs the client and the article together.
    EXPECT_EQ(Confirmed(Draft(ReturnNote, garage, {{wine, 2}})), "ok");
    EXPECT_EQ(Confirmed(Draft(ReturnNote, bakery, {{bread, 2}})), "ok");
    ask.Expect("• \"Vinho tinto\" está na guia de consignação nº 2601/000001, que não o tirou do stock:", "Não");
    EXPECT_EQ(Confirmed(Draft(ReturnNote, bakery, {{wine, 2}, {bread, 1}})), "");
    // A guide in state 5 no longer counts, and the return that was questioned above goes through.
    ExecSQL("UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = 5 WHERE CODIGO_DOCUMENTO = :GUIA", {{"GUIA", lent}});
    EXPECT_EQ(Confirmed(Draft(ReturnNote, bakery, {{wine, 2}})), "ok");
}

TEST_F(SaleChecks, ACreditNoteTellsOfAReductionThatItLeavesOut)
{
    SetCompany({{"IVA_INC", true}});
    // Two hammers at 10 less 4 come to 16. Crediting both without the reduction gives 20, the 4,00
    // too much of the last case; crediting one gives 10, which is still below 16.
    const int invoice = Issue(Invoice, bakery, {{hammer, 2}, {repair, 1, -4}});
    const auto note = [&](const std::vector<long double> &quantities) {
        TSale sale = NewSale({CreditNote}, ask);
        Carrega_Cliente(sale, bakery, ask);
        TakeLines(sale, invoice, quantities);
        sale.emissionReason = "Devolução";
        return sale;
    };
    EXPECT_EQ(Confirmed(note({2, 1})), "ok");
    EXPECT_EQ(Confirmed(note({1})), "ok") << "the rest may still come";
    ask.Expect("• Devolve mais 4,00 € do que foi faturado", "Não");
    EXPECT_EQ(Confirmed(note({2})), "");
}

TEST_F(SaleChecks, AnInvoiceKeepsWithinTheCreditAsItIsNow)
{
    // Ten hammers come to 123,00 with tax, so the limit of 246 covers exactly two such invoices.
    // Reaching it is allowed; the third goes over by 123,00 and needs the user's consent, which is
    // logged.
    const int client = AddClient("Café Sport", FinalConsumerNIF, {{"SITUACAO_CREDITO", 0}, {"LIMITE_CREDITO", 246}});
    const TSale sale = Draft(Invoice, client, {{hammer, 10}});
    Issue(sale);
    Issue(sale);
    ask.Expect("• O Cliente \"Café Sport\" excedeu o limite de crédito em: 123,00");
    Issue(sale);
    EXPECT_TRUE(RowExists("SELECT 1 FROM LOG_ADM WHERE DESCRICAO STARTING 'Autorização para exceder o limite'"));

    ask.Expect("O limite de crédito foi excedido em 123,00 €!");
    TSale blocked = Draft(Invoice, client, {{hammer}});
    // The client is now over the limit before this sale is added, so it is refused without the
    // choice given earlier. Settling at issue adds no debt and passes, as does a delivery guide.
    EXPECT_EQ(Confirmed(blocked), "O Cliente \"Café Sport\" tem o Limite de crédito excedido.");
    blocked.settleAtIssue = true;
    EXPECT_EQ(Confirmed(blocked), "ok");
    EXPECT_EQ(Confirmed(Draft(DeliveryGuide, client, {{hammer}})), "ok");
}
