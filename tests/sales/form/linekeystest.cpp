/*
 * Types keys into the line grid of the sales form and compares the lines that the sale then holds.
 * The fixture gives the articles one-digit references, so a digit such as 4 can be either a
 * quantity or an article, depending on the cell the cursor has reached. After() opens the form on
 * a prepared sale, types from a given cell and writes the resulting lines as text. The first test
 * runs it over a table of typed, imported and credited sales; the other two follow the cursor
 * itself through a read-only kit and round the head of the form.
 */
#include "sales/form/documentosaidadlg.h"
#include "sales/form/salelineentry.h"
#include "tests/sales/import/sources.h"
#include "tests/support/typing.h"

using namespace ClientType;

namespace {

// The keys with which lines are typed, in every kind of document and beside every kind of line: what is typed where the
// user sees the next line is sold, and nothing else changes.
class LineKeys : public SourcesTest
{
protected:
    LineKeys()
    {
        // The lamp brings its recycling tax as a line of its own below it, which the arrow keys
        // have to pass over.
        lamp = AddArticle("7", "Lâmpada", 4);
        AddEcoTax(lamp, "ER", "Ecotaxa", 0.5);
        kit = AddComposite("90", TComposite::AtSale, {{hammer, 1}, {bread, 3}});
        for (const auto &[article, reference] : {std::pair(hammer, "1"), {bread, "2"}, {wine, "3"}, {repair, "4"}})
            UpdateRow("ARTIGOS", {{"ID_ARTIGO", article}}, {{"REFERENCIA", reference}});
    }

    // What is left of the sale after keys that are typed from this cell on: "2 x 3 -5%" of article 3; a text by its
    // first word.
    std::string After(TSale sale, int row, int column, const QString &keys)
    {
        // The sale is moved into the form, which works on it from here on; the result is therefore
        // read from form.Sale().
        TDocumentoSaidaDlg form(std::move(sale), nullptr);
        TLineGrid *grid = form.entry->DBGridDump;
        form.resize(1024, 720);
        form.show();
        grid->setCurrentIndex(grid->model()->index(row, column));
        grid->setFocus();
        TypeInto(&form, keys);
        // A cell may still be open after the last key. Submit() enters its value first, as the
        // text below is made from the sale and not from the grid.
        EXPECT_TRUE(grid->Submit());
        QStringList lines;
        for (const TDocLine &line : form.Sale().doc.lines.rows) {
            // Only the first discount is written, and only if it is not nought, so most expected
            // texts stay as short as "5 x 1".
            const QString discount = line.discounts[0] == 0 ? "" : QString(" -%1%").arg(double(line.discounts[0]));
            lines << QString::number(double(line.quantity)) + " x "
                         + (line.article ? line.reference : line.description.section(' ', 0, 0).trimmed()) + discount;
        }
        return lines.join(", ").toStdString();
    }

    int lamp = 0;  // with a recycling tax
    int kit = 0;
};

}  // namespace

TEST_F(LineKeys, LeadToTheLineThatTheUserSees)
{
    using namespace SaleColumn;
    // Ordered and invoiced quantities are 9, while typed lines have 1. A 9 in an expected text is
    // thus an imported quantity that no key has touched.
    const int order = Issue(Order, bakery, {{hammer, 9}, {lamp, 9}, {bread, 9}, {wine, 9}});
    const int orderOfKit = Issue(Order, bakery, {{wine, 9}, {kit}});
    const int invoice = Issue(Invoice, bakery, {{hammer, 9}, {lamp, 9}, {bread, 9}, {wine, 9}});
    const auto blank = [&] { return Draft(Invoice, bakery, {}); };
    const auto typed = [&] { return Draft(Invoice, bakery, {{hammer}, {lamp}, {bread}, {wine}}); };
    const auto kits = [&] { return Draft(Invoice, bakery, {{kit}, {hammer}}); };
    const auto onlyKit = [&] { return Draft(Invoice, bakery, {{kit}}); };
    const auto ordered = [&] { return Imported(Invoice, order); };
    const auto orderedKit = [&] { return Imported(Invoice, orderOfKit); };
    const auto credited = [&] { return Imported(CreditNote, invoice); };
    const QString deletes(CtrlDelete);
    // In the first case 5↓ fills the hammer and 6↓ the lamp, whose tax takes the 6 as well and is
    // skipped; 7↓ and 8↓ fill bread and wine. The cursor then stands on the next line, where 4 is
    // an article and 3 its quantity. A kit ends in a line whose description is blank, which reads
    // as "0 x " here, and an imported sale begins with a title of quantity 0.
    const struct
    {
        const char *name;
        std::function<TSale()> sale;
        int row;
        int column;
        QString keys;
        const char *lines;
    } cases[] = {
        {"quantities", typed, 0, Quantity, "5↓6↓7↓8↓4\n3\n", "5 x 1, 6 x 7, 6 x Ecotaxa, 7 x 2, 8 x 3, 3 x 4"},
        {"ordered quantities", ordered, 1, Quantity, "5↓6↓7↓8↓4\n3\n",
         "0 x Encomenda, 5 x 1, 6 x 7, 6 x Ecotaxa, 7 x 2, 8 x 3, 3 x 4"},
        {"credited quantities", credited, 1, Quantity, "5↓6↓7↓8↓",
         "0 x Fatura, 5 x 1, 6 x 7, 6 x Ecotaxa, 7 x 2, 8 x 3, 0 x Motivo:"},
        {"discounts", typed, 0, Discount1, "5↓6↓7↓8↓", "1 x 1 -5%, 1 x 7 -6%, 1 x Ecotaxa, 1 x 2 -7%, 1 x 3 -8%"},
        {"quantities upwards", typed, 4, Quantity, "5↑6↑7↑8↑", "8 x 1, 7 x 7, 7 x Ecotaxa, 6 x 2, 5 x 3"},
        {"an article in the midst", typed, 0, Reference, "↓↓↓4\n3\n", "1 x 1, 1 x 7, 1 x Ecotaxa, 1 x 3, 3 x 4"},
        {"a deleted line", typed, 0, Quantity, deletes + "4\n3\n", "1 x 7, 1 x Ecotaxa, 1 x 2, 1 x 3, 3 x 4"},
        {"a deleted line, and ↓↓↑", typed, 0, Quantity, deletes + "↓↓↑4\n3\n",
         "1 x 7, 1 x Ecotaxa, 1 x 2, 1 x 3, 3 x 4"},
        {"the last line deleted, and a slip", typed, 4, Reference, deletes + "99\n4\n3\n",
         "1 x 1, 1 x 7, 1 x Ecotaxa, 1 x 2, 3 x 4"},
        {"a deleted ordered line", ordered, 1, Quantity, deletes + "4\n3\n",
         "0 x Encomenda, 9 x 7, 9 x Ecotaxa, 9 x 2, 9 x 3, 3 x 4"},
        {"a deleted ordered line, and ↓", ordered, 1, Reference, deletes + "↓4\n3\n",
         "0 x Encomenda, 9 x 7, 9 x Ecotaxa, 9 x 2, 9 x 3, 3 x 4"},
        {"a deleted credited line", credited, 1, Quantity, deletes + "4↓3",
         "0 x Fatura, 4 x 7, 4 x Ecotaxa, 3 x 2, 9 x 3, 0 x Motivo:"},
        {"an article over an ordered one", ordered, 1, Reference, "4\n3\n",
         "0 x Encomenda, 9 x 1, 9 x 7, 9 x Ecotaxa, 9 x 2, 9 x 3, 3 x 4"},
        {"a kit", blank, 0, Reference, "90\n↓4\n3\n", "0 x 90, 1 x 1, 3 x 2, 0 x , 3 x 4"},
        {"a quantity of a kit", blank, 0, Reference, "90\n2↓4\n3\n", "2 x 90, 2 x 1, 6 x 2, 0 x , 3 x 4"},
        {"the last part of a kit", onlyKit, 2, Quantity, "5↓4\n3\n", "0 x 90, 1 x 1, 5 x 2, 0 x , 3 x 4"},
        {"an ordered kit", orderedKit, 2, Quantity, "↓4\n3\n",
         "0 x Encomenda, 9 x 3, 0 x 90, 1 x 1, 3 x 2, 0 x , 3 x 4"},
        {"a kit in the midst", kits, 0, Quantity, "2↓7↓8↓9", "2 x 90, 7 x 1, 8 x 2, 0 x , 9 x 1"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // No article has the reference 99, so its message must be announced before the keys are
        // typed.
        if (c.keys.contains("99"))
            answers.Expect("Artigo não encontrado");
        EXPECT_EQ(After(c.sale(), c.row, c.column, c.keys), c.lines);
    }
}

// In rows, the wine is 0, the title of the kit 1 and its parts 2 and 3. With nothing to type, each
// arrow has to move exactly one row and may skip neither the title nor a part.
TEST_F(LineKeys, LeadThroughAKitThatIsOnlyRead)
{
    TDocumentoSaidaDlg form(Draft(Invoice, bakery, {{wine}, {kit}}), nullptr);
    TLineGrid *grid = form.entry->DBGridDump;
    form.show();
    grid->SetReadOnly(true);
    grid->GoTo(0, SaleColumn::Reference);
    grid->setFocus();
    for (const int row : {1, 2, 3}) {
        TypeInto(&form, "↓");
        EXPECT_EQ(grid->currentIndex().row(), row);
    }
}

// Tab leaves the grid and Enter leads through the fields of the head back to it, to the cell where
// the cursor was at first: the reference on a new invoice, the description on a debit note with an
// imported line.
TEST_F(LineKeys, LeadThroughTheHeadBackToWhereALineBegins)
{
    const int invoice = Issue(Invoice, bakery, {{hammer}});
    const std::pair<TSale, int> cases[] = {{Draft(Invoice, bakery, {}), SaleColumn::Reference},
                                           {Imported(DebitNote, invoice), SaleColumn::Description}};
    for (const auto &[sale, column] : cases) {
        TDocumentoSaidaDlg form(sale, nullptr);
        const TLineGrid *grid = form.entry->DBGridDump;
        form.show();
        ASSERT_EVENTUALLY(grid->hasFocus());
        const int row = grid->currentIndex().row();
        ASSERT_EQ(grid->currentIndex().column(), column);
        // The limits of 20 tabs and 30 Enters end the test with a failure if the focus never
        // leaves or never returns.
        for (int tabs = 0; tabs < 20 && grid->hasFocus(); ++tabs)
            TypeInto(&form, "\t");
        ASSERT_FALSE(grid->hasFocus());
        for (int fields = 0; fields < 30 && !grid->hasFocus(); ++fields)
            TypeInto(&form, "\n");
        EXPECT_EQ(std::pair(grid->currentIndex().row(), grid->currentIndex().column()), std::pair(row, column));
    }
}
