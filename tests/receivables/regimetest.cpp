#include "certification/seal.h"
#include "masterdata/company/configuracaoempresadlg.h"
#include "receivables/cancel.h"
#include "sales/import/saleimport.h"
#include "sales/salechecks.h"
#include "tests/receivables/receivables.h"

#include <QCheckBox>
#include <QTest>

#include <gmock/gmock.h>

using namespace ClientType;
using testing::HasSubstr;

// A company that has joined the cash-VAT regime, with an invoice from before and one from after.
class Regimes : public ReceivablesTest
{
protected:
    TSale NoteOf(TClientType type, int invoice)
    {
        TSale note = NewSale({type}, ask);
        if (type == CreditNote)
            ask.Expect("Importar todo o documento?");
        ask.Expect("Motivo", "Engano");
        EXPECT_EQ(Outcome(ImportDocs(note, Invoice, {invoice}, ask)), "ok");
        if (type == DebitNote)
            InsertArticleLine(note, {.key = {repair}, .quantity = 1}, ask);
        return note;
    }

    const int normalSeries = 1;
    const int normal = Issue(Invoice, garage, {{hammer}});
    const int cashSeries = AdoptCashVAT();
    const int cash = Issue(Invoice, garage, {{hammer, 2}});
};

TEST_F(Regimes, ANoteIsIssuedInThatOfItsInvoice)
{
    for (const TClientType type : {DebitNote, CreditNote}) {
        for (const auto &[invoice, right, wrong] :
             {std::tuple{normal, normalSeries, cashSeries}, {cash, cashSeries, normalSeries}}) {
            TSale note = NoteOf(type, invoice);
            EXPECT_EQ(note.series.chosenId, right);
            const QString advice = "escolha \"" + note.series.Chosen()->text;
            note.series.chosenId = wrong;
            EXPECT_THAT(Outcome(IssueSale(note, ask)), HasSubstr(advice.toStdString()));
            note.series.chosenId = right;
            Issue(note);
        }
    }
    EXPECT_EQ(NewReceipt({.client = garage, .chosen = normal}, ask).value().Total(), 0);
}

TEST_F(Regimes, ANoteImportsNothingThatNoSeriesSuits)
{
    TSale note = NewSale({CreditNote}, ask);
    EXPECT_THAT(Outcome(ImportDocs(note, Invoice, {normal, cash}, ask)), HasSubstr("uma nota para cada regime"));
    UpdateRow("DOC_SERIES", {{"SRS_ID", normalSeries}}, {{"SRS_ACTIVO", false}});
    note = NewSale({CreditNote}, ask);
    EXPECT_THAT(Outcome(ImportDocs(note, Invoice, {normal}, ask)), HasSubstr("numa série normal, e não há nenhuma"));
}

TEST_F(Regimes, AnInvoiceLeavesCashVATWithItsRectificationAndNotWithTheCompany)
{
    const int rectification = Rectify(garage);
    EXPECT_EQ(NoteOf(CreditNote, cash).series.chosenId, normalSeries);
    Cancel(rectification);
    EXPECT_EQ(NoteOf(CreditNote, cash).series.chosenId, cashSeries);

    SetCompany({{"REGESPIVA", false}});
    EXPECT_EQ(Stored(Issue(NoteOf(DebitNote, cash))).series, cashSeries);
    EXPECT_EQ(Stored(Issue(NoteOf(CreditNote, normal))).series, normalSeries);
    const TReceipt receipt = LoadReceipt(Settle({{cash, 12.3L}})).value();
    EXPECT_EQ(receipt.header.series, cashSeries);
    EXPECT_EQ(double(receipt.header.totals.vat.first), 2.3);
    EXPECT_EQ(double(LoadReceipt(Rectify(garage))->ShownTotal()), 9.2) << "the rest, and the debit note";
}

TEST_F(Regimes, LeavingCashVATNamesWhatStaysUnderIt)
{
    const auto leave = [] {
        TConfiguracaoEmpresaDlg form(nullptr, false);
        form.show();
        form.chkRegEspIVA->setChecked(false);
        QTest::mouseClick(form.btGuardar, Qt::LeftButton);
        return ReadValue("SELECT REGESPIVA FROM EMPRESA").toString() == "N";
    };
    answers.Expect("por liquidar:\r\rFatura 2603/000001\r\rO IVA deles é devido no período seguinte", "Não");
    EXPECT_FALSE(leave());
    Settle({{cash}});
    EXPECT_TRUE(leave()) << "without a question";
}

TEST_F(Regimes, AnUnpaidInvoiceToAFinalConsumerBelongsIntoANormalSeries)
{
    const int ana = AddClient("Ana");
    const int stamp = AddArticle("SELO", "Selo", 3, Exempt);
    const struct
    {
        const char *name;
        TClientType type;
        int client;
        int article;
        int series;
        bool isPaid;
        bool isDoubtful;
    } cases[] = {{"unpaid", Invoice, ana, hammer, cashSeries, false, true},
                 {"paid at issue", Invoice, ana, hammer, cashSeries, true, false},
                 {"in a normal series", Invoice, ana, hammer, normalSeries, false, false},
                 {"without VAT", Invoice, ana, stamp, cashSeries, false, false},
                 {"to a trader", Invoice, garage, hammer, cashSeries, false, false},
                 {"a credit note", CreditNote, ana, hammer, cashSeries, false, false},
                 {"a quote", Quote, ana, hammer, normalSeries, false, false}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        TSale sale = Draft(c.type, c.client, {{c.article}});
        sale.series.chosenId = c.series;
        sale.settleAtIssue = c.isPaid;
        if (c.isDoubtful)
            ask.Expect("o IVA desta fatura é devido já", TScriptedAsk::No);
        EXPECT_EQ(Outcome(Confirma(sale, ask)), c.isDoubtful ? "" : "ok");
    }
}

TEST_F(Regimes, WhatHasNoInvoiceUnderCashVATGoesIntoNoSuchSeriesOnceTheCompanyHasLeft)
{
    SetCompany({{"REGESPIVA", false}});
    TSale note = NoteOf(DebitNote, cash);
    note.referencedDoc = 0;
    note.doc.lines.rows.erase(note.doc.lines.rows.begin());
    EXPECT_THAT(Outcome(IssueSale(note, ask)), HasSubstr("já não está no regime de IVA de caixa"));
    const TSale sale = Draft(Invoice, garage, {{hammer}});
    EXPECT_EQ(sale.series.Chosen()->kind, SeriesKind::Normal);
}

TEST_F(Regimes, ANoteOnACashVATInvoiceOutlastsTheDayItWasBegunOn)
{
    SetCompany({{"REGESPIVA", false}});
    TSale note = NoteOf(CreditNote, cash);
    SetDay({2026, 3, 3});
    EXPECT_EQ(Outcome(IssueSale(note, ask)), DayChangedText);
    EXPECT_EQ(Stored(Issue(note)).series, cashSeries);
}

TEST_F(Regimes, AClientUnderCashVATPaysANormalCompanyLessANoteOfAnotherRate)
{
    SetCompany({{"REGESPIVA", false}});
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}}, {{"CLI_IVA_CX", true}});
    const int invoice = Issue(Invoice, bakery, {{bread, 50}});
    const int receipt = Settle({{invoice}, {Issue(CreditNote, bakery, {{hammer, 2}})}});
    EXPECT_DOUBLE_EQ(double(Stored(receipt).totals.total.first), 81.4);
}

TEST_F(Regimes, ANoteThatWasTaxedAtIssueTakesNothingOffVATThatIsDueWhenPaid)
{
    const int food = Issue(Invoice, bakery, {{bread, 75}});
    SetCompany({{"REGESPIVA", false}});
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}}, {{"CLI_IVA_CX", true}});
    const int note = Issue(CreditNote, bakery, {{hammer, 3}});
    const auto proposed = [this](bool cashVAT) {
        ask.Expect("Liquidar os documentos da lista");
        return NewReceipt({.client = bakery, .choosesCashVAT = [cashVAT] { return cashVAT; }}, ask).value();
    };
    const int receipt = Save(proposed(true));
    EXPECT_DOUBLE_EQ(double(Stored(receipt).totals.total.first), 159);
    EXPECT_DOUBLE_EQ(double(Stored(receipt).totals.vat.first), 9) << "all that falls due";
    EXPECT_EQ(Stored(receipt).series, cashSeries);

    // What the client deducts of an invoice that was taxed at issue was never due by the receipt.
    const int tools = Issue(Invoice, bakery, {{hammer, 10}});
    const int later = Save(proposed(false));
    EXPECT_DOUBLE_EQ(double(Stored(later).totals.total.first), 123 - 36.9);
    EXPECT_EQ(Stored(note).state, DocState::Settled);
    SetDay({2026, 4, 1});
    for (const auto &[code, due] : {std::pair{receipt, true}, {later, false}}) {
        ask.Expect("Indique o motivo", "Engano");
        EXPECT_EQ(Outcome(CancelReceipt(code, ask)), "ok");
        EXPECT_EQ(ask.heard.last().contains("O seu IVA foi devido em 03-2026"), due);
    }
    EXPECT_EQ(Stored(food).state, DocState::Open);
    EXPECT_EQ(Stored(tools).state, DocState::Open);
}

TEST_F(Regimes, NoReceiptTellsVATBelowZero)
{
    SetCompany({{"REGESPIVA", false}});
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}}, {{"CLI_IVA_CX", true}});
    const int food = Issue(Invoice, bakery, {{bread, 75}});
    TReceiptDraft draft = DraftReceipt({{food}, {Issue(CreditNote, bakery, {{hammer, 12}})}});
    EXPECT_THAT(Outcome(SaveReceipt(draft, ask)), HasSubstr("devolvem mais IVA do que o das faturas"));
    SetSettledAmount(draft, 1, 36.9L);
    EXPECT_DOUBLE_EQ(double(Stored(Save(draft)).totals.vat.first), 9 - 6.9);
}

TEST_F(Regimes, ARectificationTakesTheYoungCreditNotesOfItsInvoices)
{
    const int note = Issue(NoteOf(CreditNote, cash));
    Issue(CreditNote, garage, {{hammer}});
    ASSERT_TRUE(ChangeSealedDoc(cash, SealRule::ChangeAnyway, [this] {
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", cash}}, {{"DATA_EMISSAO", ServerNow().date().addMonths(-13)}});
    }));
    TReceiptDraft draft = NewRICRectification({.client = garage}, ask).value();
    EXPECT_THAT(draft.docs, testing::ElementsAre(testing::Field(&TSettledDoc::code, note),
                                                 testing::Field(&TSettledDoc::code, cash)));
    EXPECT_EQ(LoadReceipt(Save(draft))->ShownTotal(), 0);
    EXPECT_EQ(NewReceipt({.client = garage, .chosen = cash}, ask).value().Total(), 0) << "one offsets the other";
}

TEST_F(Regimes, ARectificationIsNotCancelledUnderALaterNote)
{
    const int rectification = Rectify(garage);
    const int note = Issue(NoteOf(CreditNote, cash));
    EXPECT_THAT(Outcome(PostReceiptCancellation(rectification, "Engano")),
                HasSubstr("Anule primeiro o documento Nota de Crédito 26"));
    EXPECT_EQ(Outcome(PostCancellation(note, TSentTransports::Refused, "Engano")), "ok");
    Cancel(rectification);
}

TEST_F(Regimes, TheReceiptAfterARectificationSaysWhichSeriesItLacks)
{
    Rectify(garage);
    UpdateRow("DOC_SERIES", {{"SRS_ID", normalSeries}}, {{"SRS_ACTIVO", false}});
    EXPECT_THAT(Outcome(CheckHasSeries(NewReceipt({.client = garage, .chosen = cash}, ask).value())),
                HasSubstr("Depois da retificação de RIC, o recibo precisa de uma série normal"));
}

TEST_F(Regimes, AnInvoiceIsNotCancelledUnderItsRectification)
{
    const auto cancel = [this] { return Outcome(PostCancellation(cash, TSentTransports::Refused, "Engano")); };
    const int rectification = Rectify(garage);
    EXPECT_THAT(cancel(), HasSubstr("Anule primeiro o documento Retificação de RIC 26"));
    Cancel(rectification);
    EXPECT_EQ(cancel(), "ok");
}

TEST_F(Regimes, ANoteAndARectificationSeeEachOtherThoughBothWereBegun)
{
    TSale note = NoteOf(CreditNote, cash);
    const int rectification = Rectify(garage);
    EXPECT_THAT(Outcome(Posta(note)), HasSubstr("tem de ser emitida numa série normal"));
    Cancel(rectification);

    ask.Expect("Nenhum documento pendente");
    TReceiptDraft draft = NewRICRectification({.client = garage}, ask).value();
    IncludeRest(draft);
    ASSERT_TRUE(ChangeSealedDoc(cash, SealRule::ChangeAnyway, [this] {
        UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", cash}}, {{"DATA_EMISSAO", ServerNow().date().addMonths(-13)}});
    }));
    Issue(note);
    EXPECT_THAT(Outcome(PostReceipt(draft)), HasSubstr("emitida noutro posto uma nota"));
}
