/*
 * Follows serial-numbered units of one article through purchase, sale, return and resale, checking
 * between steps by which documents unit A last came and left and which units are in stock. The
 * helpers drive the sale code with answers queued in ask before the call that puts the question,
 * and History condenses the stored state into one string. Steps build on the stock and document
 * numbers left by earlier ones, so their order matters.
 */
#include "sales/dialogs/serialhistory.h"
#include "sales/import/saleimport.h"
#include "tests/purchases/purchases.h"

using namespace ClientType;

class SerialChain : public PurchasesTest
{
protected:
    int Sell(int client, const QString &serials)
    {
        TSale sale = Draft(Invoice, client, {});
        ask.Expect("Números de série", serials);
        InsertArticleLine(sale, {.key = {hammer}}, ask);
        return Issue(sale);
    }
    // The note comes back unissued, so a caller can still change its lines or just look at what
    // was imported.
    TSale Credit(int invoice)
    {
        TSale note = NewSale({CreditNote}, ask);
        ask.Expect("Importar todo o documento?");
        ask.Expect("Motivo", "Avaria");
        EXPECT_EQ(Outcome(ImportDocs(note, Invoice, {invoice}, ask)), "ok");
        return note;
    }
    // The documents by which unit A last came and left, and the units in stock.
    std::string History() const
    {
        const TSerialHistory history = ReadSerialHistory(hammer, "A");
        // Two lines of each document's text are kept, and their newline becomes ", " below. A unit
        // not yet sold shows "..." as its exit.
        QString text = history.lastEntry.section('\n', 0, 1) + " | " + history.lastExit.section('\n', 0, 1) + " |";
        for (const TRow &unit : ReadRows("SELECT NS_NUM_SERIE FROM NUM_SERIE WHERE NS_DISPONIVEL = 'S' ORDER BY 1"))
            text += ' ' + unit.Text("NS_NUM_SERIE");
        return text.replace('\n', ", ").toStdString();
    }
};

TEST_F(SerialChain, AUnitIsBoughtSoldReturnedAndSoldAgain)
{
    TPurchase purchase = Purchase(SupplierType::Invoice, {{hammer, 2}});
    purchase.doc.lines.rows[0].serials = {"A", "B"};
    Buy(purchase);
    UpdateRow("ARTIGOS", {{"ID_ARTIGO", hammer}}, {{"NUMS_SERIE", true}});
    EXPECT_EQ(History(), "Fornecedor Nº 1, Fatura 2026/000001 | ... | A B");

    const int invoice = Sell(bakery, "A,B");
    EXPECT_EQ(History(), "Fornecedor Nº 1, Fatura 2026/000001 | Cliente Nº 1, Fatura 2601/000001 |");

    TSale note = Credit(invoice);
    TDocLine returned = note.doc.lines.rows.at(1);
    EXPECT_EQ(returned.serials, QStringList({"A", "B"}));
    returned.quantity = 1;
    // For a quantity of one, two serials are refused and PutSaleLine answers a problem; with "A"
    // alone it answers none.
    for (const QString kept : {"A,B", "A"}) {
        ask.Expect("mais números de série do que unidades");
        ask.Expect("Números de série", kept);
        EXPECT_EQ(PutSaleLine(note, 1, returned, ask).has_value(), kept != "A");
    }
    Issue(note);
    EXPECT_EQ(History(), "Cliente Nº 1, Nota de Crédito 2601/000001 | Cliente Nº 1, Fatura 2601/000001 | A");
    // Unit A is already credited, so B is what a second note can still return.
    EXPECT_EQ(Credit(invoice).doc.lines.rows.at(1).serials, QStringList{"B"});

    Sell(garage, "A");
    EXPECT_EQ(History(), "Cliente Nº 1, Nota de Crédito 2601/000001 | Cliente Nº 2, Fatura 2601/000002 |");
}

TEST_F(SerialChain, AUnitThatLeftByGuideAndWasInvoicedIsInStockWhenItComesBack)
{
    TPurchase purchase = Purchase(SupplierType::Invoice, {{hammer}});
    purchase.doc.lines.rows[0].serials = {"A"};
    Buy(purchase);
    TSale guide = Draft(DeliveryGuide, bakery, {{hammer}});
    guide.doc.lines.rows[0].serials = {"A"};
    TSale invoice = Draft(Invoice, bakery, {});
    TakeLines(invoice, Issue(guide));

    Issue(Credit(Issue(invoice)));
    // The invoice took its line from the guide, and it is the invoice that counts as A's last
    // exit.
    EXPECT_EQ(History(), "Cliente Nº 1, Nota de Crédito 2601/000001 | Cliente Nº 1, Fatura 2601/000001 | A");
}
