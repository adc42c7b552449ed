#include "purchases/costprices.h"
#include "tests/purchases/purchases.h"

#include <random>

// Buys, corrects, sells and cancels at random, and holds each cost against one worked out from the beginning.
// MERCALO_STEPS=10000 is the long run; MERCALO_SEED gives another one.

class RandomCosts : public PurchasesTest
{
protected:
    // What came with a purchase, or left without one, in the order in which it did.
    struct TEvent
    {
        int purchase = 0;
        std::vector<TArrival> arrivals = {};
    };

    int Random(int from, int to) { return std::uniform_int_distribution(from, to)(m_random); }
    TItem Item()
    {
        return {std::next(events.begin(), Random(0, int(events.size()) - 1))->first, Random(1, 30) / 2.0L,
                Random(100, 2000) / 100.0L, Random(0, 2) * 5.0L};
    }

    void Buy()
    {
        std::vector<TItem> items(size_t(Random(1, 2)));
        std::ranges::generate(items, [this] { return Item(); });
        purchases.push_back(PurchasesTest::Buy(SupplierType::Invoice, items));
        Note(purchases.back());
    }
    void Correct(int purchase)
    {
        TPurchase edit = OpenPurchase(purchase).value();
        const int lines = int(edit.doc.lines.rows.size());
        if (const int way = Random(0, 2); way == 0 && lines > 1)
            DeletePurchaseLine(edit, Random(0, lines - 1));
        else if (way == 1)
            SetQuantity(edit, Random(0, lines - 1), Random(1, 30));
        else
            AddItem(edit, Item());
        CalcTotais(edit);
        PurchasesTest::Buy(edit);
        Note(purchase);
    }
    void Cancel(int purchase)
    {
        EXPECT_EQ(Outcome(CancelPurchase(purchase)), "ok");
        std::erase(purchases, purchase);
        for (auto &[article, history] : events)
            std::erase_if(history, [purchase](const TEvent &event) { return event.purchase == purchase; });
    }
    void Sell()
    {
        const double quantity = Random(1, 12);
        const int article = Item().article;
        ExecSQL("UPDATE ARTIGOS SET STOCK_EXISTENTE = STOCK_EXISTENTE - :VENDIDO WHERE ID_ARTIGO = :ARTIGO",
                {{"ARTIGO", article}, {"VENDIDO", quantity}});
        events[article].push_back({0, {{.quantity = -quantity}}});
    }

    void Note(int purchase)
    {
        std::map<int, std::vector<TArrival>> arrivals;
        for (const TDocLine &line : Bought(purchase).lines.rows)
            arrivals[line.article].push_back({line.quantity, line.price.first * (1 - line.discounts[0] / 100)});
        for (auto &[article, history] : events) {
            const auto event = std::ranges::find(history, purchase, &TEvent::purchase);
            if (event == history.end() && arrivals.contains(article))
                history.push_back({purchase, arrivals[article]});
            else if (event != history.end() && arrivals.contains(article))
                event->arrivals = arrivals[article];
            else if (event != history.end())
                history.erase(event);
        }
    }
    static double Expected(TCostMethod method, const std::vector<TEvent> &history)
    {
        long double stock = 0;
        long double cost = 0;
        for (const TEvent &event : history) {
            for (const auto &[quantity, price] : event.arrivals) {
                cost = CostAfter(method, stock, cost, quantity, price);
                stock += quantity;
            }
        }
        return double(cost);
    }

    std::map<int, std::vector<TEvent>> events;  // by article
    std::vector<int> purchases;

private:
    std::mt19937 m_random{unsigned(qEnvironmentVariableIntValue("MERCALO_SEED"))};
};

TEST_F(RandomCosts, AreThoseOfWhatWasBought)
{
    const int steps = qEnvironmentVariableIsSet("MERCALO_STEPS") ? qEnvironmentVariableIntValue("MERCALO_STEPS") : 150;
    for (const TCostMethod method : {TCostMethod::Weighted, TCostMethod::Mean, TCostMethod::Last}) {
        SetCompany({{"TIPO_PRECO_CUSTO", method}});
        purchases.clear();
        events.clear();
        for (const char *name : {"A", "B", "C"})
            events[AddArticle(name + QString::number(int(method)), name, 10, Normal, {{"STOCK_EXISTENTE", 0}})];
        for (int step = 0; step < steps / 3 && !HasFailure(); ++step) {
            const int kind = Random(0, 9);
            const int purchase = purchases.empty() ? 0 : purchases[size_t(Random(0, int(purchases.size()) - 1))];
            if (kind < 4 || purchase == 0)
                Buy();
            else if (kind < 7)
                Correct(purchase);
            else if (kind < 9)
                Sell();
            else
                Cancel(purchase);
            for (const auto &[article, history] : events)
                EXPECT_NEAR(Cost(article), Expected(method, history), 1e-6) << "step " << step;
        }
    }
}
