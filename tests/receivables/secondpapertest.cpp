#include "receivables/cancel.h"
#include "sales/form/saleaccess.h"
#include "sales/import/importedlines.h"
#include "sales/import/saleduplicate.h"
#include "sales/salelines.h"
#include "tests/sales/import/sources.h"

#include <gmock/gmock.h>

using namespace ClientType;

static constexpr auto Yes = TScriptedAsk::Yes;
static constexpr auto No = TScriptedAsk::No;
static constexpr auto Cancel = TScriptedAsk::Cancel;
static constexpr auto Enter = TScriptedAsk::Enter;

// The same goods on two papers.
class SecondPaper : public SourcesTest
{
protected:
    static constexpr char Delivers[] = "Esta guia é para entregar a mercadoria já faturada?";
    static constexpr char Charges[] = "Esta fatura é da mercadoria que já saiu com a guia?";
    static constexpr char Again[] = "Deve entrar outra vez com esta nota de crédito?";

    static void CancelDoc(int code) { EXPECT_FALSE(PostCancellation(code, TSentTransports::Refused, "Engano")); }
    static void SetState(int code, int state)
    {
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", code}}, {{"CODIGO_ESTADO", state}});
    }
    // A copy of all documents, which are of one type. Without a question the answer is "".
    TSale Copy(TClientType type, int client, const QList<int> &codes, const char *question, const char *answer)
    {
        TSale sale = Draft(type, client, {});
        ask.Expect("preços originais");
        if (*answer)
            ask.Expect(question, answer);
        EXPECT_EQ(Outcome(DuplicateDocs(sale, Stored(codes.first()).type, codes, ask)), "ok");
        return sale;
    }
};

TEST_F(SecondPaper, WhatWasInvoicedLeavesOnceThoughAGuideDeliversIt)
{
    const auto nothing = [](int) {};
    const struct
    {
        const char *name;
        TClientType invoice;
        int days;
        int client;  // of the guide
        const char *answer;
        double moved;  // by the guide
        std::function<void(int)> before = {};
    } cases[] = {
        {"on the same day", Invoice, 0, bakery, Enter, 0, nothing},
        {"before a client is chosen", SimplifiedInvoice, 0, 0, Enter, 0, nothing},
        {"a new delivery", Invoice, 0, bakery, No, 7, nothing},
        {"yesterday's as a pattern", Invoice, 1, bakery, Enter, 7, nothing},
        {"yesterday's goods", Invoice, 1, bakery, Yes, 0, nothing},
        {"another client's", Invoice, 0, garage, "", 7, nothing},
        {"cancelled", Invoice, 0, bakery, "", 7, CancelDoc},
        {"credited", Invoice, 0, bakery, "", 7, [this](int code) { Issue(Imported(CreditNote, code)); }},
        {"delivered already", Invoice, 0, bakery, "", 7,
         [this](int code) { Issue(Copy(TransportGuide, bakery, {code}, Delivers, Yes)); }},
        {"delivered in part", Invoice, 0, bakery, Enter, 0,
         [this](int code) {
             TSale part = Copy(TransportGuide, bakery, {code}, Delivers, Yes);
             SetQuantity(part, 1, 3);
             Issue(part);
         }},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const int invoice = Issue(c.invoice, bakery, {{hammer, 7}, {repair}});
        c.before(invoice);
        SetDay(ServerNow().date().addDays(c.days));
        const double stock = Stock(hammer);
        const int guide = Issue(Copy(DeliveryGuide, c.client, {invoice}, Delivers, c.answer));
        EXPECT_EQ(stock - Stock(hammer), c.moved);
        const QString first = Stored(guide).lines.rows.at(0).description;
        EXPECT_EQ(first.startsWith("Fatura"), c.moved == 0) << first.toStdString();
        EXPECT_EQ(Stored(guide).client, c.moved == 0 ? bakery : c.client);
        EXPECT_EQ(Stored(guide).state, DocState::Open) << "whoever invoices guides decides";
        CancelDoc(guide);
        EXPECT_EQ(Stock(hammer), stock);
    }
    const int service = Issue(Invoice, bakery, {{repair}});
    Copy(DeliveryGuide, bakery, {service}, {}, "");
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET STOCK = 'N' WHERE CODIGO_TIPO = :TIPO", {{"TIPO", DeliveryGuide}});
    Copy(DeliveryGuide, bakery, {Issue(Invoice, bakery, {{hammer}})}, {}, "");
}

TEST_F(SecondPaper, WhatAGuideDeliveredLeavesOnceThoughItsInvoiceIsACopy)
{
    const auto nothing = [](int) {};
    const struct
    {
        const char *name;
        TClientType invoice;
        int days;
        int client;  // of the invoice
        const char *answer;
        double moved;  // by the invoice
        std::function<void(int)> before = {};
    } cases[] = {
        {"at another price", Invoice, 0, bakery, Enter, 0, nothing},
        {"at the end of the month", Invoice, 29, bakery, Enter, 0, nothing},
        {"to whom it may concern", SimplifiedInvoice, 0, 0, Enter, 0, nothing},
        {"to another name", Invoice, 0, garage, Yes, 0, nothing},
        {"a pattern for another client", Invoice, 0, garage, Enter, 4, nothing},
        {"a pattern from long ago", Invoice, 61, bakery, Enter, 4, nothing},
        {"cancelled", Invoice, 0, bakery, "", 4, CancelDoc},
        {"invoiced", Invoice, 0, bakery, "", 4, [this](int code) { Issue(Imported(Invoice, code)); }},
        {"closed by hand", Invoice, 0, bakery, "", 4, [](int code) { SetState(code, DocState::Closed); }},
        {"closed by its code", Invoice, 0, bakery, Enter, 0,
         [](int code) {
             SetState(code, DocState::Closed);
             UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", code}}, {{"DCC_ATDOCCODEID", "12345"}});
         }},
        {"no sale", Quote, 0, bakery, "", 0, nothing},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        SetDay({ServerNow().date().year() + 1, 3, 2});
        const int guide = Issue(DeliveryGuide, bakery, {{hammer, 4}, {repair}});
        c.before(guide);
        SetDay(ServerNow().date().addDays(c.days));
        const double stock = Stock(hammer);
        const TClientDoc before = Stored(guide);
        const TSale copy = Copy(c.invoice, c.client, {guide}, Charges, c.answer);
        if (c.client == garage && c.moved == 0)
            ask.Expect("é de outro cliente: a mercadoria saiu do stock com ela, e não sai com esta fatura.");
        const int invoice = Issue(copy);
        EXPECT_EQ(stock - Stock(hammer), c.moved);
        EXPECT_EQ(Stored(guide), before) << "a copy takes and closes nothing";
        if (c.invoice == Quote)
            continue;
        // What is credited has left with one of them.
        Issue(Imported(CreditNote, invoice));
        EXPECT_EQ(Stock(hammer), stock - c.moved + 4);
    }
}

TEST_F(SecondPaper, EscLeadsBack)
{
    const std::tuple<TClientType, TClientType, const char *> cases[] = {{Invoice, DeliveryGuide, Charges},
                                                                        {DeliveryGuide, Invoice, Delivers}};
    for (const auto &[type, first, question] : cases) {
        TSale copy = Draft(type, bakery, {});
        ask.Expect("preços originais");
        ask.Expect(question, Cancel);
        EXPECT_EQ(Outcome(DuplicateDocs(copy, first, {Issue(first, bakery, {{hammer}})}, ask)), "");
        EXPECT_TRUE(copy.doc.lines.rows.empty());
    }
}

TEST_F(SecondPaper, OneQuestionIsForAllThatAreMarked)
{
    const int first = Issue(DeliveryGuide, bakery, {{hammer, 3}});
    const int invoiced = Issue(DeliveryGuide, bakery, {{hammer, 5}});
    Issue(Imported(Invoice, invoiced));
    const int second = Issue(DeliveryGuide, bakery, {{bread, 6}});
    Issue(Copy(Invoice, bakery, {first, invoiced, second}, Charges, Enter));
    EXPECT_EQ(Stock(hammer), 100 - 3 - 5 - 5) << "what has its invoice is sold once more";
    EXPECT_EQ(Stock(bread), 94);

    const int today = Issue(Invoice, bakery, {{wine, 2}});
    const int also = Issue(Invoice, bakery, {{wine, 1}});
    const TSale guide = Copy(TransportGuide, bakery, {today, also}, Delivers, Enter);
    EXPECT_EQ(Lines(guide), QStringList({"Fatura nº 1 2601/000003 de 02-03-2026", "2 Vinho tinto x 5 @ 13",
                                         "Fatura nº 1 2601/000004 de 02-03-2026", "1 Vinho tinto x 5 @ 13"}));
}

TEST_F(SecondPaper, AGuideThatNamesItsInvoiceSaysSoToWhoeverInvoicesGuides)
{
    const int invoice = Issue(Invoice, bakery, {{hammer, 7}});
    const int guide = Issue(Copy(DeliveryGuide, bakery, {invoice}, Delivers, Enter));
    const QString name = "Fatura nº 1 2601/000001 de 02-03-2026";
    ask.Expect("• Guia de Remessa nº 8 2601/000001 de 02-03-2026: " + name, Yes);
    EXPECT_TRUE(Lines(Imported(Invoice, guide)).contains(name));
    EXPECT_FALSE(Lines(Copy(DeliveryGuide, bakery, {guide}, {}, "")).contains(name)) << "the next delivery is not paid";
    EXPECT_EQ(Stock(hammer), 93);

    Issue(Imported(ReturnNote, guide));
    EXPECT_EQ(Stock(hammer), 100) << "they left with the invoice";
    TSale note = Imported(CreditNote, invoice);
    ask.Expect(Again, Enter);
    Issue(note);
    EXPECT_EQ(Stock(hammer), 100);
}

TEST_F(SecondPaper, GoodsOfACancelledInvoiceLeaveWithTheNextOneForTheirGuide)
{
    const int invoice = Issue(Invoice, bakery, {{hammer, 7}});
    const int guide = Issue(Copy(DeliveryGuide, bakery, {invoice}, Delivers, Enter));
    CancelDoc(invoice);
    EXPECT_EQ(Stock(hammer), 100);
    Issue(Imported(Invoice, guide));
    EXPECT_EQ(Stock(hammer), 93);
}

TEST_F(SecondPaper, TheCopyOfACancelledInvoiceTellsWhatIsOpenAgain)
{
    const std::tuple<TClientType, int, const char *> sources[] = {
        {DeliveryGuide, Issue(DeliveryGuide, bakery, {{hammer, 4}}),
         "• Guia de Remessa nº 8 2601/000001 de 02-03-2026"},
        {Order, Issue(Order, bakery, {{hammer, 4}}), "• Encomenda Cliente nº 14 2601/000001 de 02-03-2026"},
        {Quote, Issue(Quote, bakery, {{hammer, 4}}), "• Orçamento nº 5 2601/000001 de 02-03-2026"},
        {WorkSheet, AddWorkSheet({{hammer, "Martelo de orelhas", 4}}),
         "• Folha de Obra nº 97 2026/000001 de 27-02-2026"},
    };
    for (const auto &[type, source, name] : sources) {
        SCOPED_TRACE(name);
        const auto import = [&] {
            TSale sale = Draft(Invoice, bakery, {});
            if (type != WorkSheet)
                ask.Expect("Importar informação extra?", No);
            EXPECT_EQ(Outcome(ImportDocs(sale, type, {source}, ask)), "ok");
            return Issue(sale);
        };
        const int invoice = import();
        CancelDoc(invoice);
        TSale copy = Draft(Invoice, garage, {});
        ask.Expect(name, Enter);
        EXPECT_EQ(Outcome(DuplicateDocs(copy, Invoice, {invoice}, ask)), "");
        EXPECT_TRUE(copy.doc.lines.rows.empty());

        copy = Draft(Invoice, bakery, {});
        ask.Expect(name, Yes);
        ask.Expect("preços originais");
        if (type == DeliveryGuide)
            ask.Expect(Charges, Enter);
        EXPECT_EQ(Outcome(DuplicateDocs(copy, Invoice, {invoice}, ask)), "ok");
        const double stock = Stock(hammer);
        CancelDoc(Issue(copy));
        EXPECT_EQ(Stock(hammer), stock);
        Issue(copy);
        EXPECT_EQ(Stock(hammer), stock - (type == DeliveryGuide ? 0 : 4));

        // Once it is invoiced again, the copy is a new sale.
        if (type == DeliveryGuide)
            ask.Expect("A mercadoria já foi faturada", Yes);
        import();
        Issue(Copy(Invoice, bakery, {invoice}, {}, ""));
    }
    const int typed = Issue(Invoice, bakery, {{hammer}});
    CancelDoc(typed);
    Copy(Invoice, bakery, {typed}, {}, "");
}

TEST_F(SecondPaper, WhatCameBackWithAReturnNoteDoesNotComeInAgainWithItsCreditNote)
{
    const auto sell = [this](double quantity) { return Issue(Invoice, bakery, {{hammer, quantity}}); };
    const auto giveBack = [this](double quantity, int client = 0) {
        Issue(ReturnNote, client == 0 ? bakery : client, {{hammer, quantity}});
    };
    const auto credit = [this](int invoice, long double quantity, const char *answer) {
        TSale note = Draft(CreditNote, bakery, {});
        TakeLines(note, invoice, {quantity});
        if (*answer)
            ask.Expect(Again, answer);
        return Issue(note);
    };
    const auto lend = [this](TClientType type = DeliveryGuide) { return Issue(type, bakery, {{hammer, 3}}); };
    const auto nextDay = [this] { SetDay(ServerNow().date().addDays(1)); };
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET STOCK = 'S' WHERE CODIGO_TIPO = :TIPO", {{"TIPO", ConsignmentGuide}});

    const struct
    {
        const char *name;
        std::function<void()> live;
        double stock;  // that is missing afterwards
    } stories[] = {
        {"returned and credited",
         [&] {
             const int sold = sell(6);
             giveBack(2);
             credit(sold, 2, Enter);
         },
         4},
        {"other goods",
         [&] {
             const int sold = sell(6);
             giveBack(2);
             credit(sold, 2, Yes);
         },
         2},
        {"more credited than returned",
         [&] {
             const int sold = sell(6);
             giveBack(2);
             credit(sold, 5, Enter);
         },
         1},
        {"credited in two parts",
         [&] {
             const int sold = sell(6);
             giveBack(3);
             credit(sold, 2, Enter);
             credit(sold, 4, Enter);
         },
         0},
        {"credited alone", [&] { credit(sell(6), 2, ""); }, 4},
        {"credited alone after another",
         [&] {
             const int sold = sell(6);
             giveBack(2);
             credit(sold, 2, Enter);
             credit(sold, 1, "");
         },
         3},
        {"credited alone after both came in, as in older data",
         [&] {
             const int sold = sell(6);
             giveBack(2);
             credit(sold, 2, Yes);
             credit(sold, 1, "");
         },
         1},
        {"another client's return",
         [&] {
             const int sold = sell(6);
             giveBack(2, garage);
             credit(sold, 2, "");
         },
         2},
        {"returned before it was sold",
         [&] {
             giveBack(2);
             nextDay();
             credit(sell(6), 2, "");
         },
         2},
        {"delivered, returned, invoiced, credited",
         [&] {
             const int guide = Issue(DeliveryGuide, bakery, {{hammer, 6}});
             nextDay();
             giveBack(2);
             nextDay();
             Issue(DeliveryGuide, bakery, {{hammer, 1}});
             credit(Issue(Imported(Invoice, guide)), 2, Enter);
         },
         5},
        {"taken off the guide before it was invoiced",
         [&] {
             const int guide = Issue(DeliveryGuide, bakery, {{hammer, 6}});
             TSale back = Imported(ReturnNote, guide);
             SetQuantity(back, 1, 2);
             Issue(back);
             credit(Issue(Imported(Invoice, guide)), 1, "");
         },
         3},
        {"delivered, invoiced by a copy, taken off the guide",
         [&] {
             const int guide = Issue(DeliveryGuide, bakery, {{hammer, 6}});
             const int sold = Issue(Copy(Invoice, bakery, {guide}, Charges, Enter));
             TSale back = Imported(ReturnNote, guide);
             SetQuantity(back, 1, 2);
             Issue(back);
             credit(sold, 2, Enter);
         },
         4},
        {"lent, imported back",
         [&] {
             Issue(Imported(ReturnNote, lend()));
             credit(sell(6), 2, "");
         },
         4},
        {"lent, typed back",
         [&] {
             lend();
             const int sold = sell(6);
             giveBack(3);
             credit(sold, 2, "");
         },
         4},
        {"lent on consignment, copied back",
         [&] {
             const int lent = lend(ConsignmentGuide);
             const int sold = sell(6);
             Issue(Copy(ReturnNote, bakery, {lent}, {}, ""));
             credit(sold, 2, "");
         },
         4},
        {"lent, typed back, after half a year of guides that were copied into their invoices",
         [&] {
             for (int each = 0; each < 6; ++each) {
                 const int guide = lend();
                 SetDay(ServerNow().date().addMonths(1));
                 Issue(Copy(Invoice, bakery, {guide}, Charges, Enter));
             }
             lend();
             const int sold = sell(6);
             giveBack(3);
             credit(sold, 2, "");
         },
         22},
    };
    int month = 0;
    for (const auto &story : stories) {
        SCOPED_TRACE(story.name);
        // Each long after the one before.
        SetDay(QDate(2026, 3, 2).addMonths(6 * month++));
        const double stock = Stock(hammer);
        story.live();
        EXPECT_EQ(stock - Stock(hammer), story.stock);
    }
}

TEST_F(SecondPaper, ACreditNoteThatIsPartedByAReturnChargesTheSameAndGivesBackWhatItMoved)
{
    SetCompany({{"IVA_INC", true}});
    AddEcoTax(wine, "ER", "REEE", 0.1);
    const int invoice = Issue(Invoice, bakery, {{wine, 3, 8.88, 10}, {bread, 4}});
    Issue(ReturnNote, bakery, {{wine, 1}, {bread, 4}});
    TSale note = Imported(CreditNote, invoice);
    ask.Expect(
        "Já voltou ao stock com a nota de devolução nº 2601/000001, de 02-03-2026:\r\r• Pão de mistura: 4\r"
        "• Vinho tinto: 1\r\r",
        Cancel);
    EXPECT_EQ(Outcome(IssueSale(note, ask)), "");
    class : public TScriptedAsk
    {
        TVerdict RefuseMoreGoods() override { return TRefusal{"Foi lido mais um código."}; }
    } scanned;
    scanned.Expect(Again, Enter);
    EXPECT_EQ(Outcome(IssueSale(note, scanned)), "Foi lido mais um código.");
    // The form still shows what was imported, and asks again.
    ask.Expect(Again, Enter);
    const int credit = Issue(note);
    EXPECT_EQ(Stored(credit).totals, Stored(invoice).totals);
    const auto sumOfLines = [](int code) {
        long double sum = 0;
        for (const TDocLine &line : Stored(code).lines.rows)
            sum += line.subTotal.first;
        return double(sum);
    };
    EXPECT_NEAR(sumOfLines(credit), sumOfLines(invoice), 0.001);
    EXPECT_EQ(Stored(invoice).importState, "S");
    EXPECT_EQ(Stock(wine), 100);
    EXPECT_EQ(Stock(bread), 100);
    CancelDoc(credit);
    EXPECT_EQ(Stock(wine), 98);
    EXPECT_EQ(Stock(bread), 100);
    EXPECT_EQ(Stored(invoice).importState, "N");
}

TEST_F(SecondPaper, ACreditNoteForAPartGivesBackWhatItsFormShowsThoughAReturnPartsItsLine)
{
    SetCompany({{"IVA_INC", true}});
    const int invoice = Issue(Invoice, bakery, {{wine, 5, 3.38, 10}});
    Issue(ReturnNote, bakery, {{wine, 1}});
    TSale note = Draft(CreditNote, bakery, {});
    TakeLines(note, invoice, {3});
    ask.Expect(Again, Enter);
    EXPECT_DOUBLE_EQ(double(note.doc.totals.total.first), 9.13);
    EXPECT_DOUBLE_EQ(double(Stored(Issue(note)).totals.total.first), 9.13);
}

TEST_F(SecondPaper, ACorrectionKeepsTheGoodsWithTheirClient)
{
    const int guide = Issue(Draft(DeliveryGuide, bakery, {{hammer, 4}}));
    const int wrong = Issue(Copy(Invoice, bakery, {guide}, Charges, Yes));
    CancelDoc(wrong);
    Issue(Copy(Invoice, bakery, {wrong}, Charges, Enter));
    EXPECT_EQ(Stock(hammer), 96) << "an invoice is cancelled and written anew";
    Issue(Copy(Invoice, garage, {wrong}, Charges, Enter));
    EXPECT_EQ(Stock(hammer), 92) << "it is the pattern of another client's";
    Issue(Copy(DeliveryGuide, garage, {wrong}, "", ""));
    EXPECT_EQ(Stock(hammer), 88) << "it is the pattern of a delivery";

    const int invoice = Issue(Draft(Invoice, bakery, {{wine, 7}}));
    const int delivery = Issue(Copy(DeliveryGuide, bakery, {invoice}, Delivers, Yes));
    EXPECT_EQ(Stock(wine), 93);
    Issue(Imported(CreditNote, invoice));
    EXPECT_EQ(Stock(wine), 100);
    Issue(Imported(Invoice, delivery));
    EXPECT_EQ(Stock(wine), 93) << "an invoice is credited, and its guide is invoiced";
}

TEST_F(SecondPaper, AnInvoiceThatIsDeliveredToAnotherClientIsNamed)
{
    const int invoice = Issue(Draft(Invoice, bakery, {{hammer, 4}}));
    TSale guide = Copy(DeliveryGuide, 0, {invoice}, Delivers, Enter);
    Carrega_Cliente(guide, garage, ask);
    ask.Expect("é de outro cliente", No);
    EXPECT_EQ(Outcome(IssueSale(guide, ask)), "");
    Carrega_Cliente(guide, bakery, ask);
    Issue(guide);
    EXPECT_EQ(Stock(hammer), 96);
}

TEST_F(SecondPaper, AGuideThatWasCopiedIntoItsInvoiceIsNotInvoicedUnread)
{
    const auto nothing = [](int) {};
    const struct
    {
        const char *name;
        int client;
        std::function<void(int)> before;  // the month's invoice
        bool asks;
    } cases[] = {
        {"copied", bakery, [&](int guide) { Issue(Copy(Invoice, bakery, {guide}, Charges, Enter)); }, true},
        {"copied and closed", bakery,
         [&](int guide) {
             Issue(Copy(SimplifiedInvoice, bakery, {guide}, Charges, Enter));
             SetState(guide, DocState::Closed);
         },
         true},
        {"copied, cancelled and copied from there", bakery,
         [&](int guide) {
             const int wrong = Issue(Copy(Invoice, bakery, {guide}, Charges, Enter));
             CancelDoc(wrong);
             Issue(Copy(Invoice, bakery, {wrong}, Charges, Enter));
         },
         true},
        {"imported, cancelled and copied from there", bakery,
         [&](int guide) {
             const int wrong = Issue(Imported(Invoice, guide));
             CancelDoc(wrong);
             TSale copy = Draft(Invoice, bakery, {});
             ask.Expect("ficou outra vez por faturar");
             ask.Expect("preços originais");
             ask.Expect(Charges, Enter);
             EXPECT_EQ(Outcome(DuplicateDocs(copy, Invoice, {wrong}, ask)), "ok");
             Issue(copy);
         },
         true},
        {"copied for another sale", bakery, [&](int guide) { Issue(Copy(Invoice, bakery, {guide}, Charges, No)); },
         false},
        {"copied by an invoice that was cancelled", bakery,
         [&](int guide) { CancelDoc(Issue(Copy(Invoice, bakery, {guide}, Charges, Enter))); }, false},
        {"copied by an invoice that was credited", bakery,
         [&](int guide) { Issue(Imported(CreditNote, Issue(Copy(Invoice, bakery, {guide}, Charges, Enter)))); }, true},
        {"imported in part", bakery,
         [&](int guide) {
             TSale part = Imported(Invoice, guide);
             SetQuantity(part, 1, 2);
             Issue(part);
         },
         false},
        {"a van's load, of which a buyer's part was copied", 0,
         [&](int guide) { Issue(Copy(Invoice, bakery, {guide}, Charges, Enter)); }, false},
        {"open", bakery, nothing, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const int guide = Issue(DeliveryGuide, c.client, {{hammer, 5}});
        c.before(guide);
        TSale month = Draft(Invoice, bakery, {});
        if (c.asks)
            ask.Expect("• " + ReferenceText({Stored(guide)}) + ": Fatura", Enter);
        else if (c.client == 0)
            ask.Expect("Importar todo o documento?");
        if (!c.asks)
            ask.Expect("Importar informação extra?", No);
        EXPECT_EQ(Outcome(ImportDocs(month, DeliveryGuide, {guide}, ask)), "ok");
        EXPECT_EQ(month.doc.lines.rows.empty(), c.asks);
    }

    const int credited = Issue(DeliveryGuide, bakery, {{wine}});
    for (const bool anew : {false, true}) {
        const int invoice = Issue(Copy(Invoice, bakery, {credited}, Charges, Enter));
        if (!anew)
            Issue(Imported(CreditNote, invoice));
        TSale month = Draft(Invoice, bakery, {});
        ask.Expect(": " + ReferenceText({Stored(invoice)}) + (anew ? "\r\r" : ", creditada ou devolvida\r\r"), Enter);
        EXPECT_EQ(Outcome(ImportDocs(month, DeliveryGuide, {credited}, ask)), "ok");
    }

    // Of these nothing tells whether they are out.
    const int cake = AddArticle("BOLO", "Bolo", 2, Normal, {{"MOVIMENTA_STOCK", false}});
    const int delivered = Issue(DeliveryGuide, bakery, {{cake, 9}});
    const int invoice = Issue(Copy(Invoice, bakery, {delivered}, Charges, Enter));
    const int later = Issue(Copy(DeliveryGuide, bakery, {Issue(Invoice, bakery, {{cake, 8}})}, Delivers, Enter));
    EXPECT_EQ(Lines(Copy(DeliveryGuide, bakery, {Stored(later).lines.rows.at(0).source.associated}, {}, "")).size(), 1);
    CancelDoc(invoice);
    Issue(Copy(Invoice, bakery, {invoice}, Charges, Enter));
    for (const int guide : {delivered, later}) {
        TSale month = Draft(Invoice, bakery, {});
        ask.Expect("A mercadoria já foi faturada", Enter);
        EXPECT_EQ(Outcome(ImportDocs(month, DeliveryGuide, {guide}, ask)), "ok");
    }

    QList<int> guides;
    for (int i = 0; i < 11; ++i)
        guides << Issue(DeliveryGuide, bakery, {{bread}});
    TSale month = Copy(Invoice, bakery, guides, Charges, Enter);
    ask.Expect(": esta fatura\re mais 3\r\rFaturar outra vez?", Enter);
    EXPECT_EQ(Outcome(ImportDocs(month, DeliveryGuide, guides, ask)), "ok");
    EXPECT_EQ(Lines(month).size(), 22);
}

TEST_F(SecondPaper, TheNameOfTheOtherPaperStaysAsLongAsItsGoods)
{
    const int guide = Issue(DeliveryGuide, bakery, {{hammer, 3}, {wine, 2}, {repair}});
    const int invoice = Issue(Invoice, bakery, {{hammer, 4}, {wine, 1}, {repair}});
    for (TSale sale :
         {Copy(Invoice, bakery, {guide}, Charges, Enter), Copy(DeliveryGuide, bakery, {invoice}, Delivers, Enter)}) {
        ASSERT_EQ(Lines(sale).size(), 4);
        DeleteSaleLine(sale, 3);
        DeleteSaleLine(sale, 2);
        EXPECT_FALSE(IsLineDeletable(sale, 0));
        EXPECT_GT(InsertArticleLine(sale, {.key = {hammer}}, ask).row, 0);
        TSale emptied = sale;
        SetQuantity(emptied, 1, 0);
        EXPECT_TRUE(IsLineDeletable(emptied, 0));
        EXPECT_EQ(DeleteSaleLine(sale, 1), 0);
        EXPECT_EQ(Lines(sale).size(), 1) << "what was typed";
        Issue(sale);
    }
}

TEST_F(SecondPaper, AnImportIntoACopyCanBeUndone)
{
    const int other = Issue(DeliveryGuide, bakery, {{wine}});
    TSale sale = Copy(Invoice, bakery, {Issue(DeliveryGuide, bakery, {{hammer}})}, Charges, Enter);
    ask.Expect("Importar informação extra?", No);
    EXPECT_EQ(Outcome(ImportDocs(sale, DeliveryGuide, {other}, ask)), "ok");
    EXPECT_FALSE(SaleAccess(sale).import);
    DeleteSourceLines(sale, other);
    EXPECT_TRUE(SaleAccess(sale).import);
}

TEST_F(SecondPaper, AGuideForInvoicedGoodsIsWrittenAnew)
{
    const int invoice = Issue(Invoice, bakery, {{hammer, 7}});
    const int wrong = Issue(Copy(DeliveryGuide, bakery, {invoice}, Delivers, Enter));
    CancelDoc(wrong);
    SetDay(ServerNow().date().addDays(1));
    const int right = Issue(Copy(TransportGuide, 0, {wrong}, Delivers, Enter));
    EXPECT_EQ(Stock(hammer), 93);
    EXPECT_EQ(Stored(right).client, bakery);
    EXPECT_EQ(Stored(right).lines.rows.at(0).source.associated, invoice);
    Issue(Copy(DeliveryGuide, bakery, {wrong}, {}, ""));
    EXPECT_EQ(Stock(hammer), 86) << "the invoice is delivered: this is the pattern for another delivery";

    CancelDoc(right);
    CancelDoc(invoice);
    EXPECT_EQ(Stock(hammer), 93);
    Issue(Copy(DeliveryGuide, bakery, {right}, {}, ""));
    EXPECT_EQ(Stock(hammer), 86);
}

TEST_F(SecondPaper, AGuideForWhatWasInvoicedIsNotInvoicedUnread)
{
    const int invoice = Issue(Invoice, bakery, {{hammer, 3}});
    const int delivered = Issue(Copy(DeliveryGuide, bakery, {invoice}, Delivers, Yes));
    const int open = Issue(DeliveryGuide, bakery, {{wine, 2}});
    const auto import = [&](const QList<int> &guides) {
        TSale month = Draft(Invoice, bakery, {});
        ask.Expect("A mercadoria já foi faturada", Enter);
        if (guides.contains(open))
            ask.Expect("Importar informação extra?", No);
        EXPECT_EQ(Outcome(ImportDocs(month, DeliveryGuide, guides, ask)), "ok");
        return Lines(month).join("; ").toStdString();
    };
    EXPECT_EQ(import({delivered}), "");
    EXPECT_EQ(import({delivered, open}), "Guia de Remessa nº 8 2601/000002 de 02-03-2026; 2 Vinho tinto x 5 @ 13");

    EXPECT_FALSE(Imported(ReturnNote, delivered).doc.lines.rows.empty()) << "charges nothing";
    CancelDoc(invoice);
    EXPECT_FALSE(Imported(Invoice, delivered).doc.lines.rows.empty()) << "is to be invoiced again";
}
