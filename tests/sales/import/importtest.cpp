/*
 * Checks how a sale takes over other documents, by import, by duplication or by the proposal of a
 * supplier order. An import links the new lines to their source and uses it up; a duplicate copies
 * the lines and links nothing. The tests issue a source, change cards, rules or prices after it,
 * take it over, and compare lines, totals, stock and the state of the source. Questions have to be
 * queued with ask.Expect before the call that raises them, in the order in which they come. The
 * three suite names share one fixture.
 */
#include "certification/seal.h"
#include "frame/values/rounding.h"
#include "sales/import/orderproposal.h"
#include "sales/import/saleduplicate.h"
#include "sales/import/sourcekinds.h"
#include "sales/pendingbills.h"
#include "tests/sales/import/sources.h"

#include <gmock/gmock.h>

using namespace ClientType;
using testing::HasSubstr;

static constexpr auto No = TScriptedAsk::No;
static constexpr auto Cancel = TScriptedAsk::Cancel;

using SaleImport = SourcesTest;
using SaleDuplicate = SourcesTest;
using OrderProposal = SourcesTest;

// The order of the sources is compared too, as it is the order in which they are offered. Quotes
// and templates take none.
TEST_F(SaleImport, EachTypeOffersItsSources)
{
    const QList<int> eight{8, 7, 11, 10, 14, 6, 97, 5};
    const std::pair<TClientType, QList<int>> cases[] = {
        {Invoice, eight},     {SimplifiedInvoice, eight}, {DeliveryGuide, eight}, {CreditNote, {1, 16}},
        {ReturnNote, {8, 7}}, {InternalOut, {11}},        {Order, {6, 5}},        {Quote, {}},
    };
    for (const auto &[type, sources] : cases) {
        QList<int> offered;
        for (const TSourceKind &kind : ImportKinds(NewSale({type}, ask)))
            offered << kind.type;
        EXPECT_EQ(offered, sources) << type;
    }
    EXPECT_TRUE(ImportKinds(NewSale({.isTemplate = true}, ask)).empty());
}

// The sale has no client yet, so the order brings its own, with price, discount, due date,
// delivery address and notes. The second half imports the same order into a sale that already
// holds typed values.
TEST_F(SaleImport, OneSourceBringsItsClientAndItsHeader)
{
    TSale draft = Draft(Order, garage, {{hammer, 2, 9, 10}});
    draft.doc.delivery.street = "Obra da Ponte";
    draft.doc.notes = "Entregar de manhã";
    const int order = Issue(draft);
    // Changed after the order was issued. The due date must follow the order's 30 days, from 2
    // March to 1 April, and not the card as it is now.
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"CODIGO_COND_PAG", 1}});

    TSale sale = NewSale({Invoice}, ask);
    sale.doc.notes = "Outras";
    ask.Expect("Importar informação extra?");
    EXPECT_EQ(Outcome(ImportDocs(sale, Order, {order}, ask)), "ok");
    EXPECT_EQ(Lines(sale),
              QStringList({"Encomenda Cliente nº 14 2601/000001 de 02-03-2026", "2 Martelo de orelhas x 9 @ 23"}));
    EXPECT_EQ(sale.doc.client, garage);
    EXPECT_EQ(Imported(Invoice, order).doc.notes, "") << "what is refused may be meant for the business alone";
    EXPECT_EQ(sale.doc.dueDate, QDate(2026, 4, 1));
    EXPECT_EQ(sale.doc.delivery.street, "Obra da Ponte");
    EXPECT_EQ(sale.doc.notes, "Entregar de manhã");
    EXPECT_EQ(sale.doc.totals, Stored(order).totals);

    // With this preference the extra information comes without a question, so none is queued for
    // the second import.
    WritePreferences(AllUsers, {.importExtra = true});
    sale = Draft(Invoice, garage, {{bread}});
    sale.exemption = TLineVAT{0, "Artigo 14.º", "M16", "PT"};
    // What the order does not say stays as it was typed.
    sale.doc.loading.street = "Armazém 2";
    sale.doc.clientReference = "Req. 88";
    sale.doc.cheque = {"CGD", "4711", QDate(2026, 3, 20)};
    SetDueDate(sale, QDate(2026, 4, 16));
    // An order without a term has nothing to say about the due date, and the typed 16 April stays.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", order}}, {{"CODIGO_COND_PAG", 0}});
    // The part of this field after its first hyphen is the number the document had elsewhere, and
    // the source line shows it instead of 2601/000001. The loading address is emptied so that the
    // typed one has to survive.
    UpdateRow(
        "DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", order}},
        {{"HASHCONTROL", "1-NEM A&B/12-3"}, {"DCC_MORADA_CAR", ""}, {"DCC_LOCAL_CAR", ""}, {"DCC_CPOSTAL_CAR", ""}});
    EXPECT_EQ(Outcome(ImportDocs(sale, Order, {order}, ask)), "ok");
    // The sale's exemption goes to the imported hammer, whereas the bread that was already there
    // keeps its 6%.
    EXPECT_EQ(Lines(sale), QStringList({"1 Pão de mistura x 2 @ 6", "Encomenda Cliente nº NEM A&B/12-3",
                                        "2 Martelo de orelhas x 9 @ 0M16"}));
    EXPECT_EQ(sale.doc.delivery.street, "Obra da Ponte");
    EXPECT_EQ(sale.doc.loading.street, "Armazém 2");
    EXPECT_EQ(sale.doc.dueDate, QDate(2026, 4, 16));
    EXPECT_EQ(sale.doc.clientReference, "Req. 88");
    EXPECT_EQ(sale.doc.cheque.number, "4711");
}

// The quote's project replaces an empty one or the usual one of the preferences, since neither
// shows that the user chose. A typed garden stays. A quote without a project, or with one that was
// deleted, changes nothing.
TEST_F(SaleImport, AProjectComesWithItsQuoteUnlessAnotherWasTyped)
{
    const auto add = [](const char *code) {
        return InsertRow("PROJECTOS", {{"PRJ_ID_EMPRESA", 1}, {"PRJ_CODIGO", code}}, "PRJ_ID");
    };
    const int usual = add("GERAL"), roof = add("TELHADO"), garden = add("JARDIM"), gone = add("VELHO");
    const struct
    {
        int usual, ofQuote, typed, invoiced;
    } cases[] = {{0, roof, 0, roof},         {0, roof, garden, garden},     {0, 0, garden, garden},
                 {usual, roof, usual, roof}, {usual, roof, garden, garden}, {usual, 0, usual, usual},
                 {usual, gone, usual, usual}};
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        WritePreferences(AllUsers, {.sales = {.project = c.usual}});
        TSale quote = Draft(Quote, garage, {{hammer}});
        quote.doc.project = c.ofQuote;
        const int code = Issue(quote);
        // Deleted after the quote was issued, so that the quote still points to it.
        if (c.ofQuote == gone)
            ExecSQL("DELETE FROM PROJECTOS WHERE PRJ_ID = :PROJETO", {{"PROJETO", gone}});
        TSale invoice = NewSale({Invoice}, ask);
        EXPECT_EQ(invoice.doc.project, c.usual);
        invoice.doc.project = c.typed;
        // The project comes although the extra information is refused.
        ask.Expect("Importar informação extra?", No);
        EXPECT_EQ(Outcome(ImportDocs(invoice, Quote, {code}, ask)), "ok");
        EXPECT_EQ(invoice.doc.project, c.invoiced);
    }
}

// The guides change the project when they agree and nothing else was typed: three times roof gives
// roof. Roof and garden together leave the usual one, and a project that the user cleared to 0
// stays cleared. Several sources raise no question about extra information.
TEST_F(SaleImport, AMonthsGuidesBringTheProjectThatAllOfThemHave)
{
    const auto add = [](const char *code) {
        return InsertRow("PROJECTOS", {{"PRJ_ID_EMPRESA", 1}, {"PRJ_CODIGO", code}}, "PRJ_ID");
    };
    const int usual = add("GERAL"), roof = add("TELHADO"), garden = add("JARDIM");
    WritePreferences(AllUsers, {.sales = {.project = usual}});
    const struct
    {
        QList<int> ofGuides;
        int typed, invoiced;
    } cases[] = {{{roof, roof, roof}, usual, roof},
                 {{usual, usual, roof}, usual, usual},
                 {{roof, usual, usual}, 0, 0},
                 {{roof, garden}, usual, usual},
                 {{roof, roof}, garden, garden}};
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        QList<int> guides;
        for (const int project : c.ofGuides) {
            TSale guide = Draft(DeliveryGuide, garage, {{hammer}});
            guide.doc.project = project;
            guides << Issue(guide);
        }
        TSale invoice = NewSale({Invoice}, ask);
        invoice.doc.project = c.typed;
        EXPECT_EQ(Outcome(ImportDocs(invoice, DeliveryGuide, guides, ask)), "ok");
        EXPECT_EQ(invoice.doc.project, c.invoiced);
    }
}

// The new client has no tax number on the card, so the typed one is asked about by name. For the
// bakery no such question is expected.
TEST_F(SaleImport, ATypedTaxNumberThatTheClientsCardLacksIsNamed)
{
    for (const auto &[client, lacksIt] : {std::pair(AddClient("Quiosque da Praça"), true), {bakery, false}}) {
        TSale sale = NewSale({SimplifiedInvoice}, ask);
        sale.doc.taxNumber = "502011475";
        const int order = Issue(Order, client, {{bread}});
        if (lacksIt)
            ask.Expect("O NIF 502011475 ");
        ask.Expect("Importar informação extra?");
        EXPECT_EQ(Outcome(ImportDocs(sale, Order, {order}, ask)), "ok");
    }
}

TEST_F(SaleImport, SeveralSourcesAreOfOneClientAndComeWholeOrNotAtAll)
{
    const int first = Issue(Invoice, bakery, {{hammer}});
    const int second = Issue(Invoice, bakery, {{bread}});
    TSale note = NewSale({CreditNote}, ask);
    // Refused before any question is asked: nothing is queued in ask here.
    EXPECT_EQ(Outcome(ImportDocs(note, Invoice, {first, Issue(Invoice, garage, {{wine}})}, ask)),
              "Não é possivel importar documentos de Clientes diferentes.\r\rOperação cancelada.");

    ask.Expect("Fatura nº 2601000001\r\rImportar todo o documento?");
    ask.Expect("Motivo da emissão referente a:\rFatura nº 2601000001:", "  ");
    // A reason of blanks is none. The import fails as a whole and leaves the note without client
    // or lines, ready for the next attempt.
    EXPECT_THAT(Outcome(ImportDocs(note, Invoice, {first}, ask)), HasSubstr("Não foi indicado um motivo"));
    EXPECT_EQ(note.doc.client, 0);
    EXPECT_FALSE(note.imported);

    // The second invoice is complete when the first is cancelled. The outcome is then an empty
    // text, neither "ok" nor a message, and the lines of the finished invoice stay.
    ask.Expect("2601000002");
    ask.Expect("Motivo", "Pão duro");
    ask.Expect("2601000001", Cancel);
    EXPECT_EQ(Outcome(ImportDocs(note, Invoice, {second, first}, ask)), "");
    EXPECT_EQ(Lines(note),
              QStringList({"Fatura nº 1 2601/000002 de 02-03-2026", "1 Pão de mistura x 2 @ 6", "Motivo: Pão duro"}));
    EXPECT_TRUE(note.imported);
    // Once the note holds imported lines, a further import is refused.
    EXPECT_THAT(Outcome(ImportDocs(note, Invoice, {first}, ask)), HasSubstr("linhas pré-existentes"));
    // Row 0 names the invoice; the reason is kept on the article's line below it.
    EXPECT_EQ(Stored(Issue(note)).lines.rows[1].reason, "Pão duro");
}

// The ticket has no client card, so name and tax number can come from the ticket alone. Its
// amounts are chosen to need rounding, such as 0.355 at 12.49, which is 4.43395.
TEST_F(SaleImport, ACreditNoteGivesBackWhatWasChargedToWhomItWasCharged)
{
    SetCompany({{"IVA_INC", true}});
    TSale ticket = Draft(SimplifiedInvoice, 0, {{hammer, 3, 9.99, 20}, {bread, 7, 0.17}, {wine, 0.355, 12.49}});
    ticket.doc.name = "Rita Lopes";
    ticket.doc.taxNumber = "245678905";
    const int sold = Issue(ticket);
    // Today's card would cap the discount at 5 and lower the VAT. The credit note has to repeat
    // what was charged, not calculate it anew.
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ART_DESC_MAX", 5}, {"ART_IVA_ID", Reduced}});

    const TClientDoc note = Stored(Issue(Imported(CreditNote, sold)));
    EXPECT_EQ(note.totals, Stored(sold).totals);
    EXPECT_EQ(note.name + note.taxNumber, "Rita Lopes245678905");
    EXPECT_EQ(Stock(wine), 100);
}

// The invoice has prices without VAT and the note is made after the company changed to prices with
// it. Converting the price would miss the total: 3.99 becomes 4.9077, and 50 at a rounded 4.91 are
// 245.50, where 199.50 plus 23% is 245.385.
TEST_F(SaleImport, AWholeCreditNoteHasTheTotalOfAnInvoiceFromBeforePricesHadVAT)
{
    const int invoice = Issue(Invoice, bakery, {{hammer, 50, 3.99}, {wine, 1, 3.7}});
    SetCompany({{"IVA_INC", true}});
    EXPECT_EQ(Stored(Issue(Imported(CreditNote, invoice))).totals, Stored(invoice).totals);
}

// Runs with prices without and with VAT. Three partial notes must each take back some of the
// discount of 1.79, and together exactly all of it, though it does not divide evenly.
TEST_F(SaleImport, CreditNotesTakeBackTheirShareOfAnOlderInvoicesExemptDiscounts)
{
    for (const bool pricesIncludeVAT : {false, true}) {
        SetCompany({{"IVA_INC", pricesIncludeVAT}});
        const int invoice = Issue(Invoice, bakery, {{hammer, 3}, {bread, 1}});
        const TClientDoc stored = Stored(invoice);
        TClientDoc doc = stored;
        doc.exemptDiscounts[1] = {5, {1.79L}};
        // The discount lowers the total and not the lines, so it has to be subtracted here by hand
        // to keep the header consistent.
        doc.totals.total = doc.totals.total - doc.ExemptDiscounts();
        // An issued document is sealed, and its header is changed through this call.
        ASSERT_TRUE(ChangeSealedDoc(invoice, SealRule::Strict, [&] { UpdateClientDocHeader(stored, doc); }));

        long double total = 0, discounts = 0;
        // The numbers are for the lines that are still open: one hammer, then a hammer and the
        // bread, then the last hammer.
        for (const std::vector<long double> &quantities : {std::vector{1.0L}, {1, 1}, {1}}) {
            TSale note = Draft(CreditNote, bakery, {});
            TakeLines(note, invoice, quantities);
            const TClientDoc issued = Stored(Issue(note));
            EXPECT_GT(issued.ExemptDiscounts().first, 0);
            total += issued.totals.total.first;
            discounts += issued.ExemptDiscounts().first;
        }
        EXPECT_NEAR(double(discounts), 1.79, 1e-9);
        EXPECT_NEAR(double(total), double(doc.totals.total.first), 1e-9);
    }
}

// As earlier versions charged it: the lines were not rounded to the cents that they showed.
static void ChargeUnroundedLines(int invoice)
{
    const TClientDoc stored = LoadClientDoc(invoice).value();
    TClientDoc doc = stored;
    EXPECT_TRUE(ChangeSealedDoc(invoice, SealRule::Strict, [&] {
        for (TDocLine &line : doc.lines.rows) {
            // Leaves discounts out, so it suits invoices whose lines have none, as those of its
            // two cases below.
            line.subTotal.first = VarRound(line.price.first * line.quantity, LineDecimals);
            UpdateRow("DOC_DUMP_CLI", {{"CODIGO_DUMP", line.code}}, {{"SUB_TOTAL1", line.subTotal.first}});
        }
        // The header is calculated from the changed lines, so that document and lines agree.
        doc.totals = SaleTotals(doc.lines);
        UpdateClientDocHeader(stored, doc);
    }));
}

// Whatever the parts in which an invoice is returned, the notes must add up to what was charged.
// Empty quantities take all that is left. In "weights" the second note has one quantity because
// the wine is used up and the bread is the first open line.
TEST_F(SaleImport, CreditNotesGiveBackToTheCentWhatWasChargedAlsoInParts)
{
    SetCompany({{"IVA_INC", true}});
    constexpr int Azores4 = 7;
    const int cheese = AddArticle("QUEIJO", "Queijo", 0.68, Azores4);
    const struct
    {
        const char *name;
        std::vector<TItem> sold;
        bool unrounded;
        std::vector<std::vector<long double>> returned;  // quantities of the lines that are still open
        double charged;
    } cases[] = {
        {"weights", {{wine, 0.355, 12.49}, {bread, 1.115, 2.13}}, false, {{0.355}, {1.115}}, 6.8},
        {"thirds", {{hammer, 3, 3.33, 10}, {cheese, 1}}, false, {{1}, {1, 1}, {1}}, 9.67},
        {"half cents", {{bread, 10, 0.01, 50}}, false, {{1}, {1}, {1}, {1}, {1}, {5}}, 0.05},
        {"a cent beside the lines", {{cheese, 1, 0.57}, {cheese, 1, 0.6}}, false, {{}}, 1.17},
        {"an older weight", {{bread, 0.235, 2.69}}, true, {{}}, 0.64},
        {"older weights, one by one",
         {{bread, 0.115, 2.13}, {bread, 0.115, 2.13}, {hammer}},
         true,
         {{0.115}, {}},
         10.49},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const int invoice = Issue(Invoice, bakery, c.sold);
        if (c.unrounded)
            ChargeUnroundedLines(invoice);
        EXPECT_EQ(Stored(invoice).totals.total.first, c.charged);
        TMoney left = Stored(invoice).totals.total;
        long double vat = Stored(invoice).totals.vat.first;
        for (const std::vector<long double> &quantities : c.returned) {
            TSale draft = Draft(CreditNote, bakery, {});
            TakeLines(draft, invoice, quantities);
            const TClientDoc note = Stored(Issue(draft));
            // Adds up the note as its reader would, each line with VAT rounded to cents. The sum
            // must be the total printed below.
            long double read = 0;
            for (const TDocLine &line : WithVAT(note.lines).rows)
                read += VarRound(line.price.first * line.quantity * DiscountFactor(line), 2);
            EXPECT_NEAR(double(read), double(note.totals.total.first), 1e-9) << "the lines as they are printed";
            left = left - note.totals.total;
            vat -= note.totals.vat.first;
        }
        // Compared with a tolerance for binary fractions, far below a cent.
        EXPECT_NEAR(double(left.first), 0, 1e-9);
        EXPECT_NEAR(double(vat), 0, 0.011) << "each note rounds its VAT";
    }
}

TEST_F(SaleImport, APartOfAWeightIsCreditedAtItsPrice)
{
    SetCompany({{"IVA_INC", true}});
    const int invoice = Issue(Invoice, bakery, {{bread, 1.5, 2.79}});
    EXPECT_EQ(Stored(invoice).totals.total.first, 4.19);
    for (const auto &[weight, price, total] : {std::tuple(0.7L, 2.79, 1.95), {0.8L, 2.8, 2.24}}) {
        TSale note = Draft(CreditNote, bakery, {});
        TakeLines(note, invoice, {weight});
        EXPECT_EQ(note.doc.totals.total.first, total);
        EXPECT_EQ(VarRound(note.doc.lines.rows.back().price.first, 2), price);
        Issue(note);
    }
}

// Unlike a credit note, a debit note takes no lines and does not use the invoice up, whose import
// state stays "N". The typed line is tied to the invoice by its associated document alone, and
// gets the reason given at the import.
TEST_F(SaleImport, ADebitNoteOnlyNamesItsInvoice)
{
    const int invoice = Issue(Invoice, bakery, {{hammer}});
    TSale note = Imported(DebitNote, invoice);
    TDocLine line = NewSaleLine(note);
    line.description = "Portes";
    line.price.first = 10;
    ASSERT_EQ(Outcome(PutSaleLine(note, 1, line, ask)), "ok");

    const TClientDoc stored = Stored(Issue(note));
    EXPECT_EQ(stored.client, bakery);
    EXPECT_EQ(stored.lines.rows.at(1).source, TLineSource{.associated = invoice});
    EXPECT_EQ(stored.lines.rows.at(1).reason, "Engano");
    EXPECT_EQ(Stored(invoice).importState, "N");
}

// The seller of the invoices goes before the one on the client's card and the usual one, but not
// before a seller chosen for this note. The usual one is left where the invoices disagree or their
// seller was deleted. An invoice without a seller gives a note without one.
TEST_F(SaleImport, ACorrectionIsBookedOnWhoSoldWhatItCorrects)
{
    const auto add = [](const char *name) {
        return InsertRow("VENDEDORES", {{"ID_EMPRESA", 1}, {"CODIGO", name}, {"DESCRICAO", name}}, "CODIGO_VENDEDOR");
    };
    const int usual = add("Loja"), ana = add("Ana"), rui = add("Rui"), left = add("Eva"), gone = add("Ivo");
    WritePreferences(AllUsers, {.sales = {.seller = usual}});
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", garage}}, {{"CODIGO_VENDEDOR", rui}});
    const struct
    {
        const char *name;
        TClientType type;
        std::vector<int> ofInvoices;
        int client, chosen, booked;
    } cases[] = {{"a credit note", CreditNote, {ana}, 0, 0, ana},
                 {"a debit note", DebitNote, {ana}, 0, 0, ana},
                 {"the client was chosen first, and has another", CreditNote, {ana}, garage, 0, ana},
                 {"nobody sold it", CreditNote, {0}, 0, 0, 0},
                 {"who sold it has left", CreditNote, {left}, 0, 0, left},
                 {"an older invoice of one who was deleted", CreditNote, {gone}, 0, 0, usual},
                 {"somebody was chosen for it", CreditNote, {ana}, 0, rui, rui},
                 {"several invoices of one", CreditNote, {ana, ana}, 0, 0, ana},
                 {"several of different ones", CreditNote, {ana, rui}, 0, 0, usual}};
    // The invoices of all cases are issued first, while every seller is still there and active.
    // Two of them are switched off and deleted afterwards.
    std::vector<QList<int>> invoices;
    for (const auto &c : cases) {
        QList<int> &ofCase = invoices.emplace_back();
        for (const int salesman : c.ofInvoices) {
            TSale invoice = Draft(Invoice, garage, {{hammer}});
            invoice.doc.salesman = salesman;
            ofCase << Issue(invoice);
        }
    }
    UpdateRow("VENDEDORES", {{"CODIGO_VENDEDOR", left}}, {{"VND_ATIVO", false}});
    DeleteRow("VENDEDORES", {{"CODIGO_VENDEDOR", gone}});
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // Loading the garage here also brings its seller Rui. That does not count as a choice, so
        // Ana, who sold the goods, is booked.
        TSale note = Draft(c.type, c.client, {});
        // 0 stands for no choice. Assigning it would look like a seller that was removed on
        // purpose.
        if (c.chosen != 0)
            note.doc.salesman = c.chosen;
        const QList<int> &taken = invoices[size_t(&c - cases)];
        for (int i = 0; i < taken.size(); ++i) {
            // A credit note asks for each invoice whether all of it comes, and then for the
            // reason. A debit note asks for the reason alone.
            if (c.type == CreditNote)
                ask.Expect("Importar todo o documento?");
            ask.Expect("Motivo", "Engano");
        }
        EXPECT_EQ(Outcome(ImportDocs(note, Invoice, taken, ask)), "ok");
        EXPECT_EQ(note.doc.salesman, c.booked);
        if (c.type == CreditNote)
            EXPECT_EQ(Stored(Issue(note)).salesman, c.booked);
    }
}

// Lines are chosen by their index in the guide. A tax cannot come without its article: "2" brings
// the hammer with both taxes, and "1,0" brings the same lines once and not twice. "4" takes the
// bread out of its kit without title or end. No choice brings everything.
TEST_F(SaleImport, AChosenLineComesWithItsTaxesAndNothingElse)
{
    AddEcoTax(hammer, "ER", "REEE", 1);
    AddEcoTax(hammer, "EV", "Pilhas", 0.5);
    // Hammer, two taxes, the kit's title, bread, wine and the kit's end.
    const int guide =
        Issue(TransportGuide, 0, {{hammer, 2}, {AddComposite("Kit", TComposite::AtSale, {{bread, 3}, {wine, 1}})}});
    const QStringList taxed{"2 Martelo de orelhas x 10 @ 23", "2 Pilhas x 0.5 @ 23", "2 REEE x 1 @ 23"};
    const QString loaves = "3 Pão de mistura x 2 @ 6";
    const std::pair<const char *, QStringList> cases[] = {
        {"0", taxed},
        {"2", taxed},
        {"1,0", taxed},
        {"4", {loaves}},
        {"", taxed + QStringList{"Kit", loaves, "1 Vinho tinto x 5 @ 13", QChar(QChar::Nbsp)}},
    };
    for (const auto &[chosen, lines] : cases) {
        TSale sale = NewSale({SimplifiedInvoice}, ask);
        sale.doc.name = "Rita Lopes";
        ask.Expect("Guia de Transporte nº 2601000001", No);
        ask.Expect("Linhas", chosen);
        ask.Expect("extra", No);
        EXPECT_EQ(Outcome(ImportDocs(sale, TransportGuide, {guide}, ask)), "ok");
        // The first line names the guide and is left out of the comparison.
        EXPECT_EQ(Lines(sale).mid(1), lines) << chosen;
        EXPECT_EQ(sale.doc.name, "Rita Lopes");
    }
}

// The guide had no client, so the import cannot vouch for one, and the client chosen later has to
// exist when the invoice is issued. The failed issue leaves the sale new.
TEST_F(SaleImport, NoClientIsChargedWhoseCardIsGoneWhereTheSourceHadNone)
{
    const int van = Issue(TransportGuide, 0, {{bread, 3}});
    const int ana = AddClient("Ana Prates");
    TSale sale = NewSale({Invoice}, ask);
    ask.Expect("Importar todo o documento?");
    ask.Expect("Importar informação extra?", TScriptedAsk::No);
    ASSERT_EQ(Outcome(ImportDocs(sale, TransportGuide, {van}, ask)), "ok");
    Carrega_Cliente(sale, ana, ask);
    // An order to the supplier of this number says nothing of her.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", Issue(SupplierOrder, supplier, {{bread}})}},
              {{"CODIGO_CLIENTE", ana}});
    DeleteRow("CLIENTES", {{"CODIGO_CLIENTE", ana}});
    EXPECT_THAT(Outcome(IssueSale(sale, ask)), testing::HasSubstr("O cliente \"Ana Prates\" já não existe."));
    EXPECT_TRUE(sale.IsNew());
}

// The invoice has two text lines, for the order and for the guide, and the hammer. A text line has
// no VAT, which must not be taken for an exemption that needs a reason.
TEST_F(SaleImport, ATextClaimsNoExemption)
{
    const int guide = Issue(Imported(DeliveryGuide, Issue(Order, bakery, {{hammer}})));
    const TClientDoc invoice = Stored(Issue(Imported(Invoice, guide)));
    ASSERT_EQ(invoice.lines.rows.size(), 3U);
    for (const TDocLine &line : invoice.lines.rows)
        EXPECT_EQ(line.vat.exemption + line.vat.exemptionCode, "") << line.description.toStdString();
}

// Whether goods still have to leave depends on what the source did when it was issued, not on the
// rule of its type now. The rule is changed between the documents to tell the two apart.
TEST_F(SaleImport, GoodsLeaveOnceWhateverTheTypesSayToday)
{
    const auto setStockRule = [](TClientType type, bool moves) {
        ExecSQL("UPDATE TIPOS_DOCUMENTO SET STOCK = :STOCK WHERE CODIGO_TIPO = :TIPO",
                {{"STOCK", moves}, {"TIPO", type}});
    };
    const int moved = Issue(DeliveryGuide, bakery, {{hammer, 5}});
    setStockRule(DeliveryGuide, false);
    const int unmoved = Issue(DeliveryGuide, bakery, {{wine, 5}});
    // The hammers left with the delivery guide. Neither the transport guide nor the invoice made
    // from it moves them again, and the credit note at the end of the chain brings the five back.
    const int invoice = Issue(Imported(Invoice, Issue(Imported(TransportGuide, moved))));
    EXPECT_EQ(Stock(hammer), 95);
    Issue(Imported(CreditNote, invoice));
    EXPECT_EQ(Stock(hammer), 100);

    setStockRule(DeliveryGuide, true);
    // This guide was issued while its type moved nothing, so the wine leaves with the invoice,
    // although guides move stock again by now.
    Issue(Imported(Invoice, unmoved));
    EXPECT_EQ(Stock(wine), 95);

    // Five loaves come in and the invoice takes them out, which gives 100 again.
    Issue(Imported(Invoice, Issue(InternalIn, bakery, {{bread, 5}})));
    EXPECT_EQ(Stock(bread), 100);
}

// A return adds to the stock what its source took out. The credit note of a debit note marks it as
// imported, but both stay open.
TEST_F(SaleImport, OnlyWhatLeftComesBack)
{
    TSale charge = Draft(DebitNote, bakery, {{wine, 6}});
    charge.referencedDoc = Issue(Invoice, bakery, {{hammer, 3}});
    const int debit = Issue(charge);
    const int credit = Issue(Imported(CreditNote, debit));
    EXPECT_EQ(Stock(wine), 100);
    EXPECT_EQ(Stored(debit).importState, "S");
    EXPECT_EQ(Stored(debit).state, DocState::Open) << "like its credit note, until one is set against the other";
    EXPECT_EQ(Stored(credit).state, DocState::Open);

    // This guide moves no stock, so the five loaves returned from it must not raise the 100.
    const int lent = Issue(ConsignmentGuide, bakery, {{bread, 8}});
    TSale back = Draft(ReturnNote, bakery, {});
    ask.Expect("originais");
    EXPECT_EQ(Outcome(DuplicateDocs(back, ConsignmentGuide, {lent}, ask)), "ok");
    SetQuantity(back, 0, 5);
    Issue(back);
    EXPECT_EQ(Stock(bread), 100);

    const int guide = Issue(DeliveryGuide, bakery, {{repair}, {hammer, 4}});
    back = Draft(ReturnNote, bakery, {});
    ask.Expect("originais");
    EXPECT_EQ(Outcome(DuplicateDocs(back, DeliveryGuide, {guide}, ask)), "ok");
    Issue(back);
    // 100 less the 3 of the invoice and the 4 of the guide are 93, and the return of the 4 gives
    // 97.
    EXPECT_EQ(Stock(hammer), 97);
    EXPECT_EQ(Stock(repair), 100);
}

// The first guide left the stock alone, so its invoice takes the 6 bottles without a question. The
// second took 7 hammers. "No" leaves 93, and its credit note still returns 7, because they had
// left with the guide. "Yes" takes 7 more from the 100.
TEST_F(SaleImport, ConsignedGoodsThatLeftWithTheirGuideLeaveAgainOnlyWhenTheUserSaysSo)
{
    const int unmoved = Issue(ConsignmentGuide, bakery, {{wine, 6}});
    ExecSQL("UPDATE TIPOS_DOCUMENTO SET STOCK = 'S' WHERE CODIGO_TIPO = :TIPO", {{"TIPO", ConsignmentGuide}});
    const int moved = Issue(ConsignmentGuide, bakery, {{hammer, 7}});
    ASSERT_EQ(Stock(hammer), 93);
    const auto invoice = [this](int guide, const QString &movesAgain) {
        TSale sale = Draft(Invoice, bakery, {});
        ask.Expect("originais");
        if (!movesAgain.isEmpty())
            ask.Expect("guia de consignação nº 2601/000002 já saiu do stock", movesAgain);
        EXPECT_EQ(Outcome(DuplicateDocs(sale, ConsignmentGuide, {guide}, ask)), "ok");
        return Issue(sale);
    };
    invoice(unmoved, {});
    EXPECT_EQ(Stock(wine), 94);
    const int sold = invoice(moved, No);
    EXPECT_EQ(Stock(hammer), 93);
    Issue(Imported(CreditNote, sold));
    EXPECT_EQ(Stock(hammer), 100);
    invoice(moved, TScriptedAsk::Yes);
    EXPECT_EQ(Stock(hammer), 93);
}

// The limit on the card is lowered to 15% after 35% was agreed. The import keeps the agreed
// discount, while a duplicate is a new offer and is cut to 15%, with a message that names the
// article.
TEST_F(SaleImport, ADiscountThatWasAgreedStays)
{
    const int quote = Issue(Quote, bakery, {{hammer, 3, 12, 35}});
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ART_DESC_MAX", 15}});
    EXPECT_EQ(Stored(Issue(Imported(Invoice, quote))).totals, Stored(quote).totals);

    TSale copy = Draft(Invoice, bakery, {});
    ask.Expect("originais");
    ask.Expect("• Martelo de orelhas: 15% em vez de 35%");
    EXPECT_EQ(Outcome(DuplicateDocs(copy, Quote, {quote}, ask)), "ok");
    EXPECT_EQ(copy.doc.lines.rows.at(0).discounts[0], 15);
}

TEST_F(SaleImport, AnExemptDocumentTakesTheLinesOfOthersWithoutTheirVAT)
{
    SetCompany({{"IVA_INC", true}});
    const int quote = Issue(Quote, bakery, {{hammer, 2, 24.6}, {bread, 1, 5.3}});
    // Begins an invoice whose exemption is declared before it has lines, so that the lines come
    // into an exempt sale.
    const auto exempt = [this] {
        TSale sale = Draft(Invoice, bakery, {});
        ask.Expect("IVA", QString::number(Exempt));
        EXPECT_TRUE(DeclareExempt(sale, ask));
        return sale;
    };
    TSale sale = exempt();
    TakeLines(sale, quote);
    // The VAT is taken out of the price: 24.60 / 1.23 is 20 and 5.30 / 1.06 is 5. Both ways of
    // taking the lines must agree, and 2 x 20 + 5 make the 45 below.
    EXPECT_EQ(Lines(sale), QStringList({"2 Martelo de orelhas x 20 @ 0M07", "1 Pão de mistura x 5 @ 0M07"}));
    sale = exempt();
    ask.Expect("originais");
    EXPECT_EQ(Outcome(DuplicateDocs(sale, Quote, {quote}, ask)), "ok");
    EXPECT_EQ(Lines(sale), QStringList({"2 Martelo de orelhas x 20 @ 0M07", "1 Pão de mistura x 5 @ 0M07"}));
    const int invoice = Issue(sale);
    EXPECT_EQ(Stored(invoice).totals.total.first, 45);

    // Today's price of the hammer is 10 with VAT.
    sale = Draft(Invoice, bakery, {});
    ask.Expect("originais", TScriptedAsk::No);
    EXPECT_EQ(Outcome(DuplicateDocs(sale, Invoice, {invoice}, ask)), "ok");
    // 10 / 1.23, rounded to 8.13. The list price of 12.30 becomes 10 in the same way, and returns
    // to 12.30 once the line is taxed.
    EXPECT_EQ(Lines(sale).at(0), "2 Martelo de orelhas x 8.13 @ 0M07");
    SetListPrice(sale, sale.doc.lines.rows[0], {12.3, 12.3});
    EXPECT_EQ(Lines(sale).at(0), "2 Martelo de orelhas x 10 @ 0M07");
    ask.Expect("IVA", QString::number(Normal));
    EXPECT_TRUE(ChangeLineVAT(sale, sale.doc.lines.rows[0], ask));
    EXPECT_EQ(Lines(sale).at(0), "2 Martelo de orelhas x 12.3 @ 23");
}

// The exemption of a copied document belongs to its lines. Declaring the copy exempt and lifting
// that again must not tax them; each line has to be given its VAT by hand, and then the prices of
// before come back exactly.
TEST_F(SaleImport, TheCopyOfAnExemptDocumentIsExemptUntilItsLinesAreTaxed)
{
    SetCompany({{"IVA_INC", true}});
    AddEcoTax(hammer, "ER", "REEE", 0.5);
    TSale quote = Draft(Quote, bakery, {{hammer, 3}});
    TDocLine translation = NewSaleLine(quote);
    translation.description = "Tradução";
    translation.price.first = 49.2;
    EXPECT_EQ(Outcome(PutSaleLine(quote, 2, translation, ask)), "ok");
    // The text of all lines is kept before and after the exemption, as the two states that the
    // copy has to reproduce.
    const QString taxed = Lines(quote).join('\n');
    ask.Expect("IVA", QString::number(Exempt));
    EXPECT_TRUE(DeclareExempt(quote, ask));
    const QString exempt = Lines(quote).join('\n');
    const int code = Issue(quote);
    for (const bool originalPrices : {true, false}) {
        SCOPED_TRACE(originalPrices ? "original prices" : "today's prices");
        TSale copy = Draft(Invoice, garage, {});
        ask.Expect("originais", originalPrices ? TScriptedAsk::Yes : TScriptedAsk::No);
        EXPECT_EQ(Outcome(DuplicateDocs(copy, Quote, {code}, ask)), "ok");
        EXPECT_EQ(Lines(copy).join('\n'), exempt);
        ask.Expect("IVA", QString::number(Exempt));
        EXPECT_TRUE(DeclareExempt(copy, ask));
        LiftExemption(copy);
        EXPECT_EQ(Lines(copy).join('\n'), exempt) << "the box was ticked by a slip";
        // The first swap parks the copy and the second fetches it, so what the lines know of their
        // taxed price has to survive being stored.
        for (int i = 0; i < 2; ++i)
            EXPECT_EQ(Outcome(SwapPendingBill(copy, ReadBillSlots(Invoice)[0], ask)), "ok");
        // Three rows: the hammer, its recycling tax and the translation.
        for (int row = 0; row < 3; ++row) {
            TDocLine line = copy.doc.lines.rows[size_t(row)];
            ask.Expect("IVA", QString::number(Normal));
            EXPECT_TRUE(ChangeLineVAT(copy, line, ask));
            EXPECT_EQ(Outcome(PutSaleLine(copy, row, line, ask)), "ok");
        }
        EXPECT_EQ(Lines(copy).join('\n'), taxed);
    }
}

// The hammer keeps the wording of the sheet, while the wine appears under the name of the article.
// A quantity of 2 kits with 3 loaves each gives 6 loaves. The client's discount of 10% is not
// applied.
TEST_F(SaleImport, AWorkSheetBringsItsLabourAndItsArticlesAtTodaysPrices)
{
    AddEcoTax(hammer, "ER", "REEE", 1);
    UpdateRow("CLIENTES", {{"CODIGO_CLIENTE", bakery}}, {{"DESCONTO", 10}});
    const int sheet = AddWorkSheet({{hammer, "Martelo de orelhas, cabo curto", 3},
                                    {wine, "Oferta", 1},
                                    {0, "Limpeza geral", 0},
                                    {AddComposite("Kit", TComposite::AtSale, {{bread, 3}}), "Kit", 2}});
    const auto import = [&] {
        TSale sale = NewSale({Invoice}, ask);
        EXPECT_EQ(Outcome(ImportDocs(sale, WorkSheet, {sheet}, ask)), "ok");
        return sale;
    };
    const auto state = [] { return ReadValue("SELECT SITUACAO FROM OBRAS").toString(); };
    const QString reference = "Folha de Obra nº 97 2026/000001 de 27-02-2026";

    TSale sale = import();
    EXPECT_EQ(Lines(sale),
              QStringList({reference, "2 Mão de Obra x 15 @ 23", "3 Martelo de orelhas, cabo curto x 10 @ 23",
                           "3 REEE x 1 @ 23", "1 Vinho tinto x 5 @ 13", "Limpeza geral", "2 Kit",
                           "6 Pão de mistura x 2 @ 6", QChar(QChar::Nbsp)}));
    EXPECT_EQ(sale.doc.lines.rows[2].discounts[0], 0);
    EXPECT_EQ(sale.doc.clientReference, "Forno");
    // Half an hour of two is charged, so the sheet stays partly imported. The next import offers
    // the remaining 1.5 hours and the text line again, since a text has no quantity that could be
    // used up, but none of the articles.
    SetQuantity(sale, 1, 0.5);
    Issue(sale);
    EXPECT_EQ(state(), "Parcial.import.");
    EXPECT_EQ(Stock(hammer), 97);

    sale = import();
    EXPECT_EQ(Lines(sale), QStringList({reference, "1.5 Mão de Obra x 15 @ 23", "Limpeza geral"}));
    Issue(sale);
    EXPECT_EQ(state(), "Importado");
}

// An invoice may charge more hours than the sheet has left, but takes no more from it than that.
// What each invoice took is given back when it is undone, in whatever order this happens.
TEST_F(SaleImport, MoreLabourIsChargedThanAWorkSheetNotesAndEachInvoiceGivesBackWhatItTook)
{
    const int sheet = AddWorkSheet({});
    ExecSQL("UPDATE OBRAS SET QUANTIDADE_MO = 7");
    const auto import = [&](TSale &sale) { EXPECT_EQ(Outcome(ImportDocs(sale, WorkSheet, {sheet}, ask)), "ok"); };
    // Row 0 names the sheet and row 1 is the labour. The invoice must keep the hours as typed,
    // even where the sheet cannot cover them.
    const auto charge = [&](long double hours) {
        TSale sale = NewSale({Invoice}, ask);
        import(sale);
        SetQuantity(sale, 1, hours);
        const int invoice = Issue(sale);
        EXPECT_EQ(Stored(invoice).lines.rows.at(1).quantity, hours);
        return invoice;
    };
    const auto taken = [] {
        const TRow row = ReadRow("SELECT QUANT_MO_IMPORT, SITUACAO FROM OBRAS").value();
        return (QString::number(double(row.Number("QUANT_MO_IMPORT"))) + ' ' + row.Text("SITUACAO")).toStdString();
    };

    const int part = charge(2.5);
    EXPECT_EQ(taken(), "2.5 Parcial.import.");
    // 2.5 of the 7 hours were taken, so this invoice of 9 takes 4.5. Undoing the first therefore
    // leaves 4.5, and the next 3 hours take the free 2.5.
    const int more = charge(9);  // where 4.5 were left
    EXPECT_EQ(taken(), "7 Importado");
    Undo(part);
    EXPECT_EQ(taken(), "4.5 Parcial.import.");
    const int again = charge(3);
    EXPECT_EQ(taken(), "7 Importado");
    const int note = Issue(Imported(CreditNote, more));
    EXPECT_EQ(Stored(note).totals, Stored(more).totals);
    // The credit note goes first, as it stands on the invoice that is undone after it. The 2.5
    // that remain are those of the last invoice.
    Undo(note);
    Undo(more);
    EXPECT_EQ(taken(), "2.5 Parcial.import.");
    Undo(again);
    EXPECT_EQ(taken(), "0 Fechada");

    // The sheet twice in one sale claims its hours twice, which is refused however many are typed.
    // Rows 0 and 1 are the first copy, 2 and 3 the second. Without row 3, a single line of 8 hours
    // is accepted.
    TSale twice = NewSale({Invoice}, ask);
    import(twice);
    import(twice);
    EXPECT_THAT(Outcome(IssueSale(twice, ask)), HasSubstr("(Folha de Obra nº 2026000001)"));
    SetQuantity(twice, 1, 8);
    EXPECT_THAT(Outcome(IssueSale(twice, ask)), HasSubstr("(Folha de Obra nº 2026000001)"));
    DeleteSaleLine(twice, 3);
    Issue(twice);
    EXPECT_EQ(taken(), "7 Importado");
}

// Labour and articles are used up independently of each other. The test charges now the one and
// now the other, and follows the state of the sheet and what the next import offers.
TEST_F(SaleImport, HoursAndLinesWithoutAPriceAreNamedAndThoseThatAreDeletedKeepNoWorkSheetOpen)
{
    const int sheet = AddWorkSheet({{0, "", 4}});
    ExecSQL("UPDATE OBRAS SET VALOR = 0");
    // The line was added without a description, so its reference has to stand in for the name, in
    // the sale and in the message.
    ExecSQL("UPDATE OBRAS_REGISTOS SET REFERENCIA = 'PARAFUSO M8'");
    const QString hours = "2 Mão de Obra x 0 @ 23", screws = "4 PARAFUSO M8 x 0 @ 23";
    const auto import = [&] {
        TSale sale = NewSale({Invoice}, ask);
        EXPECT_EQ(Outcome(ImportDocs(sale, WorkSheet, {sheet}, ask)), "ok");
        return sale;
    };
    const auto state = [] { return ReadValue("SELECT SITUACAO FROM OBRAS").toString().toStdString(); };

    TSale sale = import();
    EXPECT_EQ(Lines(sale).mid(1), QStringList({hours, screws}));
    // One question names all lines without a price, in the order of the sale.
    ask.Expect("• A linha \"Mão de Obra\" não tem preço.\r\r• A linha \"PARAFUSO M8\" não tem preço.");
    const int both = Issue(sale);
    EXPECT_EQ(state(), "Importado");
    Undo(both);
    EXPECT_EQ(state(), "Fechada");

    sale = import();
    DeleteSaleLine(sale, 1);
    ask.Expect("• A linha \"PARAFUSO M8\" não tem preço.");
    Undo(Issue(sale));
    sale = import();
    DeleteSaleLine(sale, 2);
    SetQuantity(sale, 1, 0.5);
    // With a price on the labour and the screws deleted, this invoice raises no question.
    sale.doc.lines.rows[1].price.first = 20;
    const int halfAnHour = Issue(sale);
    EXPECT_EQ(state(), "Parcial.import.");
    sale = import();
    EXPECT_EQ(Lines(sale).mid(1), QStringList({"1.5 Mão de Obra x 0 @ 23", screws}));
    DeleteSaleLine(sale, 1);
    ask.Expect("• A linha \"PARAFUSO M8\" não tem preço.");
    Issue(sale);
    EXPECT_EQ(state(), "Parcial.import.");
    // The screws remain charged by the invoice before, so the sheet does not go back to closed.
    // The next import offers the full two hours and no screws.
    Undo(halfAnHour);
    EXPECT_EQ(state(), "Parcial.import.") << "the hours that were charged are to be charged again";
    EXPECT_EQ(Lines(import()).mid(1), QStringList{hours});

    ExecSQL("UPDATE OBRAS SET MAO_OBRA = 'N'");
    EXPECT_EQ(Lines(import()).mid(1), QStringList());
}

// At today's prices the hammer costs 10 again and the tax the new 1.50, whereas the line without
// an article has no other price than its own 4. With the original prices the totals are those of
// the invoice. The copies have no line that names a source.
TEST_F(SaleDuplicate, CopiesLinesAtTheirPricesOrAtTodaysAndLinksNothing)
{
    AddEcoTax(hammer, "ER", "REEE", 1);
    const int quote = Issue(Quote, bakery, {{hammer, 2, 8}});
    TSale draft = Imported(Invoice, quote);
    ASSERT_EQ(Outcome(PutSaleLine(draft, 3, {.description = "Portes", .quantity = 1, .price = {4}, .vat = {23}}, ask)),
              "ok");
    const int invoice = Issue(draft);
    ExecSQL("UPDATE TAXAS_RECICL SET TXR_VALOR_UNIT = 1.5");

    const auto duplicate = [&](TClientType type, int code, const char *originalPrices) {
        TSale sale = Draft(Invoice, garage, {});
        ask.Expect("Deseja utilizar os preços originais?", originalPrices);
        EXPECT_EQ(Outcome(DuplicateDocs(sale, type, {code}, ask)), "ok");
        return sale;
    };
    EXPECT_EQ(Lines(duplicate(Invoice, invoice, No)),
              QStringList({"2 Martelo de orelhas x 10 @ 23", "2 REEE x 1.5 @ 23", "1 Portes x 4 @ 23"}));
    const TSale same = duplicate(Invoice, invoice, TScriptedAsk::Yes);
    EXPECT_EQ(same.doc.totals, Stored(invoice).totals);
    EXPECT_FALSE(same.imported);
    // The quote is used up, and its own lines moved nothing.
    Issue(same);
    Issue(duplicate(Quote, quote, TScriptedAsk::Yes));
    // The invoice and the two issued copies take 2 hammers each from 100. A copy moves its own
    // goods, even if its source was used up before.
    EXPECT_EQ(Stock(hammer), 94);

    SetCompany({{"IVA_INC", true}});
    // The quote's 8 without VAT becomes 8 x 1.23 = 9.84 in a company whose prices include it.
    EXPECT_EQ(Lines(duplicate(Quote, quote, TScriptedAsk::Yes)).first(), "2 Martelo de orelhas x 9.84 @ 23");
}

// The rate of the wine no longer exists, so a new one is asked for and refused. The bread, which
// comes before it in the invoice, must not be left behind in the sale.
TEST_F(SaleDuplicate, AFailureLeavesTheSaleAsItWas)
{
    const int invoice = Issue(Invoice, bakery, {{bread}, {wine}});
    ExecSQL("UPDATE IVAS SET IVA_TAX = 14 WHERE IVA_TAX = 13");
    TSale sale = Draft(Invoice, bakery, {{hammer}});
    const TClientDoc before = sale.doc;
    ask.Expect("originais");
    ask.Expect("IVA", Cancel);
    EXPECT_EQ(Outcome(DuplicateDocs(sale, Invoice, {invoice}, ask)), "É obrigatório indicar uma taxa de IVA");
    EXPECT_EQ(sale.doc, before);
}

// A duplicate charges the sheet's labour without taking the hours from it, and the state stays
// "Fechada" even after the invoice is issued.
TEST_F(SaleDuplicate, AWorkSheetStaysOpen)
{
    const int sheet = AddWorkSheet({{0, "Deslocação", 3}});
    TSale sale = Draft(Invoice, garage, {});
    EXPECT_EQ(Outcome(DuplicateDocs(sale, WorkSheet, {sheet}, ask)), "ok");
    EXPECT_EQ(Lines(sale), QStringList({"2 Mão de Obra x 15 @ 23", "3 Deslocação x 0 @ 23"}));
    ask.Expect("A linha \"Deslocação\" não tem preço.");
    Issue(sale);
    EXPECT_EQ(ReadValue("SELECT SITUACAO FROM OBRAS"), "Fechada");
}

TEST_F(OrderProposal, FillsTheStockAfterTheOpenOrders)
{
    // Two of the five hammers are invoiced and none of the wine, so the order still claims 3
    // hammers.
    TSale part = Imported(Invoice, Issue(Order, bakery, {{hammer, 5}, {wine, 30}}));
    SetQuantity(part, 1, 2);
    SetQuantity(part, 2, 0);
    Issue(part);
    Issue(SupplierOrder, supplier, {{hammer, 5, 1}});
    const auto stock = [this](int article, int held, int minimum, int maximum, bool supplied = true) {
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}},
                  {{"STOCK_EXISTENTE", held},
                   {"STOCK_MINIMO", minimum},
                   {"STOCK_MAXIMO", maximum},
                   {"CODIGO_FORNECEDOR", supplied ? supplier : 0}});
    };
    // Hammer: 4 held, less 3 promised, plus 5 on order are 6, and the minimum of 10 lacks 4. Bread
    // has a maximum and is filled up to it, 20 - 12 = 8, though it is above its minimum. The
    // repair exceeds its maximum, and the wine is not bought from this supplier.
    stock(hammer, 4, 10, 0);
    stock(bread, 12, 5, 20);
    stock(repair, 25, 0, 20);
    stock(wine, 0, 10, 0, false);

    const auto missing = [](const TSale &order) {
        QStringList articles;
        for (const TRow &row : ReadRows(MissingArticlesSQL(order.doc) + " ORDER BY REFERENCIA"))
            articles << row.Text("QT2ENC") + ' ' + row.Text("REFERENCIA");
        return articles.join(", ");
    };
    EXPECT_EQ(missing(Draft(SupplierOrder, supplier, {})), "4 MARTELO, 8 PAO");
    const int received = Issue(SupplierOrder, supplier, {{bread, 8, 1}});
    EXPECT_EQ(missing(Draft(SupplierOrder, supplier, {})), "4 MARTELO");
    // An order marked as imported counts as received and is no longer expected, so the 8 loaves
    // are missing again.
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", received}}, {{"DCC_IMPORTED", true}});
    EXPECT_EQ(missing(Draft(SupplierOrder, supplier, {})), "4 MARTELO, 8 PAO") << "though its user opened it again";

    // The form's own lines count as well, and two lines of one article are added: 2.5 + 3 = 5.5 of
    // the 8 loaves leaves 2.5. The opened order is also stored, and must not be counted in both
    // places.
    TSale order = Draft(SupplierOrder, supplier, {{hammer, 4, 1}, {bread, 2.5, 1}, {bread, 3, 1}});
    const TSale opened = OpenSale(Issue(order), TSaleMode::Edit, ask).value();
    EXPECT_EQ(missing(opened), "2.5 PAO") << "what is stored and in the form counts once";
    // This sale is not the opened one, so its 5.5 loaves add to the 5.5 stored and nothing is
    // missing. The 500 further articles check that the query bears a long list of lines.
    for (int article = 1000; article < 1500; ++article)
        order.doc.lines.rows.push_back({.article = article, .quantity = 1});
    EXPECT_EQ(missing(order), "");
}

// The price is rounded before it is multiplied, so that the line adds up as shown: 2.4649 becomes
// 2.46, and 150 of them 369.00 and not 369.74. With VAT, 3.0318 becomes 3.03. A cost below one
// cent keeps its decimals, as it would otherwise turn into nothing.
TEST_F(OrderProposal, AsksForThePriceThatItShows)
{
    UpdateRow("FORNECEDORES", {{"CODIGO_FORNECEDOR", supplier}}, {{"DESCONTO", 10}});
    const struct
    {
        const char *name;
        double cost;
        bool withVAT;
        double price;
        double subTotal;
    } cases[] = {{"an average", 2.4649, false, 2.46, 369},
                 {"with its VAT", 2.4649, true, 3.03, 454.5},
                 {"less than a cent", 0.0042, false, 0.0042, 0.63}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        SetCompany({{"IVA_INC_FORN", c.withVAT}});
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"ULTIMO_PRECO_CUSTO1", c.cost}});
        TSale order = Draft(SupplierOrder, supplier, {});
        ASSERT_EQ(Outcome(AddProposedLines(order, {{hammer, 150}}, ask)), "ok");
        const TDocLine line = order.doc.lines.rows.at(0);
        EXPECT_DOUBLE_EQ(double(line.price.first), c.price);
        EXPECT_DOUBLE_EQ(double(line.subTotal.first), c.subTotal);
        EXPECT_EQ(line.discounts[0], 0) << "the cost is net of the supplier's discount";
        // No question about a price above the cost.
        EXPECT_EQ(Outcome(IssueSale(order, ask)), "ok");
    }
}
