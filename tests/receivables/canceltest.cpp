/*
 * Cancels client documents by two roads: CancelClientDoc, which puts its questions to the scripted
 * `ask`, and PostCancellation, which is handed the reason and asks nothing. The tests issue
 * documents, cancel some of them and read back stock, credit, state and seal. Outcome turns a
 * verdict into text: "ok" when it went through, empty when the user called it off, otherwise the
 * message of the refusal. An answer has to be scripted with Expect before the call that asks for
 * it.
 */
#include "receivables/cancel.h"

#include "certification/seal.h"
#include "receivables/account/entries.h"
#include "receivables/cancelreason.h"
#include "tests/receivables/receivables.h"

#include <gmock/gmock.h>

using namespace ClientType;

class CancelTest : public ReceivablesTest
{
protected:
    // The place a cancellation comes from decides what happens to a transport already registered:
    // Refused turns it down, Cancelled accepts it and has the cancellation sent while there is
    // time. TransportsAndTheTaxAuthority goes through both.
    static constexpr auto InAccount = TSentTransports::Refused;
    static constexpr auto InList = TSentTransports::Cancelled;

    // Writes straight to the header row, past the seal. A sealed column changed this way makes a
    // later cancellation answer NotAsIssued, unless the change runs inside ChangeSealedDoc.
    static void Set(int code, const TParams &columns)
    {
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", code}}, columns);
    }
    static std::string Post(int code, TSentTransports sent = InAccount)
    {
        return Outcome(PostCancellation(code, sent, "Engano"));
    }
    // Quantities go by line of the source. Left empty they mean all of it: an order of 10 hammers
    // becomes an invoice of 10.
    int Import(TClientType type, int source, const std::vector<long double> &quantities = {})
    {
        TSale sale = Draft(type, bakery, {});
        TakeLines(sale, source, quantities);
        return Issue(sale);
    }
};

TEST_F(CancelTest, TakesBackCreditAndStockOnceAndKeepsTheSeal)
{
    const int invoice = Issue(Invoice, bakery, {{hammer, 10}, {repair, 1}});
    TSale draft = Draft(CreditNote, bakery, {});
    TakeLines(draft, Issue(Invoice, bakery, {{hammer, 5}}), {2});
    const int note = Issue(draft);
    // From 100 in stock: 100 - 10 - 5 + 2 = 87.
    ASSERT_EQ(Stock(hammer), 87);
    // What counts is what a document moved, not what its type would move today.
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET STOCK = 'N'");

    // The answer has blanks around it; the stored reason is expected without them.
    ask.Expect("autoridades competentes.\r\rIndique o motivo de anulação do documento:\r\rFatura Nº 2601000001",
               "  Cliente errado ");
    EXPECT_EQ(Outcome(CancelClientDoc(invoice, InAccount, ask)), "ok");
    EXPECT_EQ(Post(note), "ok");
    EXPECT_EQ(Post(invoice), AlreadyCancelled);

    // 87 + 10 back from the invoice - 2 out again with the credit note = 95. Had the repeated
    // cancellation moved stock too, this would be 105.
    EXPECT_EQ(Stock(hammer), 95);
    EXPECT_EQ(Stock(repair), 100);
    // Only the invoice of 5 hammers still counts: 5 x 12.30 with VAT.
    EXPECT_DOUBLE_EQ(CreditInUse(bakery), 61.5);
    const TClientDoc doc = Stored(invoice);
    EXPECT_EQ(doc.state, DocState::Cancelled);
    EXPECT_EQ(doc.cancelled, (TDeed{1, ServerNow()}));
    EXPECT_EQ(doc.cancelReason, "Cliente errado");
    EXPECT_EQ(CheckDocSeal(invoice), SealState::Intact);
}

TEST_F(CancelTest, SaysWhatElseTheUserHasToMend)
{
    // A subscription is an invoice issued as a template, and its state tells whether it still
    // runs.
    const auto subscribe = [this](int client, TDocState state) {
        TSale sale = Draft(Invoice, client, {{repair}}, {.isTemplate = true});
        sale.doc.state = state;
        Issue(sale);
    };
    const int library = AddClient("Biblioteca"), school = AddClient("Escola");
    // Only the invoice issued between these two switches is under cash VAT. Its VAT falls due with
    // the payment, so the map of March does not hold it and no remark is expected.
    AdoptCashVAT();
    const int ofCashVAT = Issue(Invoice, bakery, {{hammer}});
    SetCompany({{"REGESPIVA", false}});
    subscribe(library, DocState::Open);
    subscribe(school, DocState::Inactive);
    const QString declared =
        "\r\rO seu IVA consta do mapa de 03-2026: se já o declarou, essa declaração tem de ser"
        " corrigida.";
    const QString subscribed =
        "\r\rSe é a fatura de uma avença, o período dela não volta a ser processado. Para o"
        " faturar de novo, mude primeiro \"Data de processam.\" na avença, e reponha-a depois.";
    // All of these are issued in March, because the day moves to April only after the list is
    // built. The client matters as well: library has a running subscription, school one that has
    // ended.
    std::vector<std::tuple<const char *, int, QString>> cases{
        {"an invoice", Issue(Invoice, bakery, {{hammer}}), declared},
        {"a simplified one", Issue(SimplifiedInvoice, 0, {{hammer}}), declared},
        {"a credit note", Issue(CreditNote, bakery, {{hammer}}), declared},
        {"perhaps of a subscription", Issue(Invoice, library, {{hammer}}), declared + subscribed},
        {"the subscription has ended", Issue(Invoice, school, {{hammer}}), declared},
        {"no subscription makes these", Issue(DebitNote, library, {{hammer}}), declared},
        {"declares nothing", Issue(Order, library, {{hammer}}), ""},
        {"waits for its payment", ofCashVAT, ""},
    };
    SetDay({2026, 4, 1});
    cases.emplace_back("of this month", Issue(Invoice, library, {{hammer}}), subscribed);
    for (const auto &[name, doc, remark] : cases) {
        // Calling off at the reason leaves the document alone, and the question can still be read
        // in `heard`.
        ask.Expect("Indique o motivo", TScriptedAsk::Cancel);
        EXPECT_EQ(Outcome(CancelClientDoc(doc, InList, ask)), "");
        // The remark is all that follows the document's number in the question; without an end,
        // section() keeps the rest of the text whole.
        EXPECT_EQ(ask.heard.last().section(QString::number(Stored(doc).issue.number), 1), remark) << name;
    }
}

TEST_F(CancelTest, GivesTheSourceItsQuantitiesBackAndReopensIt)
{
    const int order = Issue(Order, bakery, {{hammer, 10}});
    const int six = Import(Invoice, order, {6});
    const int four = Import(Invoice, order, {4});
    // 6 + 4 take all 10, which closes the order.
    ASSERT_EQ(Stored(order).state, DocState::Closed);

    EXPECT_EQ(Post(six), "ok");
    // 10 imported less the 6 given back. The other 4 still hold the order, so it can go only after
    // the second invoice.
    EXPECT_EQ(Stored(order).lines.rows[0].imported, 4);
    EXPECT_EQ(Post(order),
              "Documento não pode ser anulado porque já foi importado.\r\rImportado em:\r• Fatura 2601/000002");
    EXPECT_EQ(Post(four), "ok");
    EXPECT_EQ(Post(order), "ok");
    // The order moved no stock itself; the 6 and the 4 came back with their invoices.
    EXPECT_EQ(Stock(hammer), 100);
}

TEST_F(CancelTest, RefusesBeforeAskingAndWritesNothing)
{
    // Both 0 and -3 count as sent. The last two rows fail against the document as issued: one has
    // another client name, the other an emptied DCC_CHK.
    const struct
    {
        TParams change;
        const char *refusal;
    } cases[] = {{{{"EST_ENV_DIR", 0}}, "já foi enviado à AT."},
                 {{{"EST_ENV_DIR", -3}}, "já foi enviado à AT."},
                 {{{"CODIGO_ESTADO", DocState::PartlySettled}}, "já foi liquidado"},
                 {{{"CLIENTE_NOME", "Outro"}}, NotAsIssued},
                 {{{"DCC_CHK", {}}}, NotAsIssued}};
    for (const auto &[change, refusal] : cases) {
        // A new invoice for each case, so that one change cannot hide the effect of the next.
        const int invoice = Issue(Invoice, bakery, {{hammer, 1}});
        Set(invoice, change);
        const TClientDoc before = Stored(invoice);
        // Nothing is scripted for these invoices: the refusal has to come before the first
        // question.
        EXPECT_THAT(Outcome(CancelClientDoc(invoice, InList, ask)), testing::HasSubstr(refusal));
        EXPECT_THAT(Post(invoice, InList), testing::HasSubstr(refusal));
        EXPECT_EQ(Stored(invoice), before);
    }

    const int quote = Issue(Quote, bakery, {{hammer, 1}});
    // A reason of blanks counts as none and earns a message, while calling off, further down, ends
    // without one.
    ask.Expect("Indique o motivo", "  ");
    EXPECT_THAT(Outcome(CancelClientDoc(quote, InList, ask)), testing::StartsWith("Não foi indicado um motivo"));
    EXPECT_TRUE(ask.heard.last().startsWith("Indique")) << "A quote carries no legal warning.";
    ask.Expect("Indique o motivo", TScriptedAsk::Cancel);
    EXPECT_EQ(Outcome(CancelClientDoc(quote, InList, ask)), "");
    SetDay({2026, 3, 1});
    EXPECT_EQ(Post(quote), "Documento não pode ser anulado antes da data de emissão.");
    EXPECT_EQ(Stored(quote).state, DocState::Open);
    // The five refused invoices of one hammer keep their stock out, 100 - 5, and the quote moved
    // none.
    EXPECT_EQ(Stock(hammer), 95);
}

TEST_F(CancelTest, AFailureHalfwayLeavesAllAsItWas)
{
    const int order = Issue(Order, bakery, {{hammer, 10}});
    const int invoice = Import(Invoice, order);
    // From here on updating a document line fails. The trigger must come after the import, which
    // itself writes the imported quantity to the order's line; cancelling has to write it back,
    // and breaks there.
    ExecSQL("CREATE EXCEPTION AVARIA 'Avaria'");
    ExecSQL("CREATE TRIGGER FALHA FOR DOC_DUMP_CLI BEFORE UPDATE AS BEGIN EXCEPTION AVARIA; END");

    ask.Expect("Indique o motivo", "Engano");
    EXPECT_THAT(Outcome(CancelClientDoc(invoice, InList, ask)), testing::StartsWith("Erro ao anular o documento."));
    // All of it must be undone together: the invoice open, 100 - 10 in stock and 10 x 12.30 = 123
    // of credit in use.
    EXPECT_EQ(Stored(invoice).state, DocState::Open);
    EXPECT_EQ(Stock(hammer), 90);
    EXPECT_DOUBLE_EQ(CreditInUse(bakery), 123);
}

TEST_F(CancelTest, TransportsAndTheTaxAuthority)
{
    constexpr std::nullopt_t ToBeSent = std::nullopt;
    // `before` and `after` are the send state: null waits to be sent, 0 is registered, and 7
    // stands for a failed attempt. A transport that starts in 0 hours already counts as started.
    const struct
    {
        const char *name;
        TSentTransports sent;
        int hoursToStart;
        std::optional<int> before;
        QString transportCode;
        bool cancelled;
        std::optional<int> after;
    } cases[] = {
        {"the account refuses a registered one", InAccount, 1, 0, "ABC", false, 0},
        {"and forgets a failed attempt", InAccount, 1, 7, "", true, ToBeSent},
        {"but not once it has started", InAccount, 0, 7, "", true, 7},
        {"the list has the cancellation sent", InList, 1, 0, "ABC", true, ToBeSent},
        {"unless it is too late", InList, 0, 0, "ABC", true, 0},
        {"or nobody knows the transport", InList, 1, ToBeSent, "", true, 0},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const int guide = Issue(DeliveryGuide, bakery, {{hammer, 1}});
        // Changed through ChangeSealedDoc the guide still passes as issued. With Set alone, Post
        // could refuse it for its seal instead of for what the case is about.
        ASSERT_TRUE(ChangeSealedDoc(guide, SealRule::Strict, [&] {
            Set(guide, {{"DATAHORA", ServerNow().addSecs(3600 * c.hoursToStart)},
                        {"EST_ENV_DIR", c.before},
                        {"DCC_ATDOCCODEID", c.transportCode},
                        {"CODIGO_ESTADO", c.transportCode.isEmpty() ? DocState::Open : DocState::Closed}});
        }));
        EXPECT_EQ(Post(guide, c.sent) == "ok", c.cancelled);
        // Read after refusals too, since these must leave the send state untouched.
        EXPECT_EQ(Stored(guide).sendState, c.after);
    }
}

TEST_F(CancelTest, WhatHasNoSealNeedsNoneButEverythingNeedsTheRight)
{
    // An account entry has no seal and wants a plain confirmation, without a reason. That it is
    // dated tomorrow does not stop its cancellation today.
    TAccountEntry entry{DebitEntry, bakery, "Juros", ServerNow().date().addDays(1), 50};
    ASSERT_EQ(Outcome(PostAccountEntry(entry)), "ok");
    ask.Expect("Confirma anular o documento:\r\rLançamento a Débito Nº 2026000001");
    EXPECT_EQ(Outcome(CancelClientDoc(entry.code, InAccount, ask)), "ok");
    EXPECT_EQ(Stored(entry.code).state, DocState::Cancelled);
    EXPECT_EQ(Post(Issue(SupplierOrder, supplier, {{hammer, 1, 6}})), "ok");
    EXPECT_EQ(CreditInUse(bakery), 0);

    const int invoice = Issue(Invoice, bakery, {{hammer, 1}});
    // Takes from user 1 the right to cancel invoices but not credit notes, as the two checks below
    // show.
    InsertRow("USERSOUTROS", {{"UOUTCODUTILIZ", 1}, {"UOUTLUOUTID", 100}});
    EXPECT_THAT(Outcome(CancelClientDoc(invoice, InList, ask)), testing::StartsWith("Só um supervisor"));
    EXPECT_TRUE(MayCancelDocs(CreditNote));
    SetCurrentUser(0);
    EXPECT_FALSE(MayCancelDocs(CreditNote));
}
