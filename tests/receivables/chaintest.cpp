/*
 * Follows goods from a quote through order, guides and invoice to credit notes, and compares after
 * each link what is still open in the source and what stock has moved. Take issues the next
 * document from the one before with chosen quantities, and Progress puts the source into one short
 * text. Each figure builds on the ones before, so changing a quantity shifts all that follow.
 */
#include "certification/seal.h"
#include "receivables/cancel.h"
#include "tests/sales/import/sources.h"

using namespace ClientType;

class DocumentChain : public SourcesTest
{
protected:
    // Its state, how far it is imported, and what is open of each article.
    static std::string Progress(int code)
    {
        // "1P 2 0" reads: state 1, partly imported, 2 hammers and 0 loaves open.
        const TClientDoc doc = Stored(code);
        QString text = QString::number(doc.state) + doc.importState;
        for (const TDocLine &line : doc.lines.rows) {
            if (!line.IsText())
                text += ' ' + QString::number(double(line.quantity - line.imported));
        }
        EXPECT_EQ(CheckDocSeal(code), SealState::Intact);
        return text.toStdString();
    }
    // With so many hammers and loaves of those that are open.
    int Take(TClientType type, int source, long double hammers, long double loaves)
    {
        TSale sale = Imported(type, source);
        // From the last row up, so that a row added or dropped on the way would not shift those
        // still to come. Rows without an article are left alone.
        for (int row = int(sale.doc.lines.rows.size()) - 1; row >= 0; --row) {
            if (const int article = sale.doc.lines.rows[size_t(row)].article)
                SetQuantity(sale, row, article == hammer ? hammers : loaves);
        }
        return Issue(sale);
    }
    std::pair<double, double> Stocks() const { return {Stock(hammer), Stock(bread)}; }
    static std::string Cancel(int code) { return Outcome(PostCancellation(code, TSentTransports::Refused, "Engano")); }
};

TEST_F(DocumentChain, FromQuoteToCreditNote)
{
    const int quote = Issue(Quote, bakery, {{hammer, 10}, {bread, 20}});
    const int order = Take(Order, quote, 8, 20);
    EXPECT_EQ(Progress(quote), "1P 2 0");
    EXPECT_EQ(Stocks(), std::pair(100.0, 100.0));

    const int firstGuide = Take(DeliveryGuide, order, 5, 20);
    EXPECT_EQ(Progress(order), "1P 3 0");
    EXPECT_EQ(Stocks(), std::pair(95.0, 80.0));

    // Nobody takes more than is open.
    TSale greedy = Imported(DeliveryGuide, order);
    // Only hammers are left to take, so they are the last row, and 99 is cut to the 3 still open.
    ask.Expect("só resta a quantidade 3");
    SetQuantity(greedy, int(greedy.doc.lines.rows.size()) - 1, 99);
    const int secondGuide = Issue(greedy);
    EXPECT_EQ(Progress(order), "5S 0 0");
    EXPECT_EQ(Progress(secondGuide), "1N 3");
    EXPECT_EQ(Stocks(), std::pair(92.0, 80.0));

    const int wrong = Take(Invoice, firstGuide, 5, 20);
    EXPECT_EQ(Progress(firstGuide), "5S 0 0");
    EXPECT_NE(Cancel(firstGuide), "ok");
    EXPECT_EQ(Cancel(wrong), "ok");
    EXPECT_EQ(Cancel(secondGuide), "ok");
    EXPECT_EQ(Progress(firstGuide), "1N 5 20");
    EXPECT_EQ(Progress(order), "1P 3 0");
    // 92 + 3 from the second guide. The cancelled invoice gives nothing back, because the guide
    // had moved its goods.
    EXPECT_EQ(Stocks(), std::pair(95.0, 80.0));

    const int invoice = Take(Invoice, firstGuide, 4, 20);
    Take(ReturnNote, firstGuide, 1, 0);
    EXPECT_EQ(Progress(firstGuide), "5S 0 0");
    EXPECT_EQ(Stocks(), std::pair(96.0, 80.0));
    // 4 hammers at 12.30 and 20 loaves at 2.12 are 49.20 + 42.40; the return note does not lower
    // it.
    EXPECT_DOUBLE_EQ(CreditInUse(bakery), 91.6);

    Take(CreditNote, invoice, 1, 0);
    EXPECT_EQ(Progress(invoice), "1P 3 20");
    EXPECT_EQ(Stocks(), std::pair(97.0, 80.0));
    Take(CreditNote, invoice, 3, 20);
    // A wholly credited invoice gets its S but stays in state 1, where orders and guides go to 5.
    EXPECT_EQ(Progress(invoice), "1S 0 0");
    EXPECT_EQ(Stocks(), std::pair(100.0, 100.0));
    EXPECT_DOUBLE_EQ(CreditInUse(bakery), 0);
}
