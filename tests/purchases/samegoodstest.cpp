#include "documents/print/printtexts.h"
#include "masterdata/articles/batches.h"
#include "purchases/samegoods.h"
#include "tests/purchases/purchases.h"

#include <gmock/gmock.h>

using namespace SupplierType;
using testing::HasSubstr;

class SameGoodsTest : public PurchasesTest
{
protected:
    // Presses Enter, unread, where it is asked whether the goods are others, and goes on whatever else is asked.
    struct : TScriptedAsk
    {
        std::optional<QString> Input(const QString &, const QString &value, int) override { return value; }
        bool Confirm(const QString &, Preset) override { return true; }
        std::optional<bool> ConfirmOrCancel(const QString &question, Preset preset) override
        {
            heard << question;
            return preset == Preset::Yes || asBefore;
        }
        bool asBefore = false;  // when nobody asked, and everything moved
    } hasty;

    int Type(TPurchase purchase)
    {
        EXPECT_EQ(Outcome(PostPurchase(purchase, hasty)), "ok");
        return purchase.doc.code;
    }
    int Type(TSupplierType type, const std::vector<TItem> &items) { return Type(Purchase(type, items)); }
    int TypeTotal(long double total)
    {
        TPurchase purchase = Purchase(Invoice, {});
        purchase.doc.totals.total.first = total;
        return Type(purchase);
    }
};

TEST_F(SameGoodsTest, EnterLeavesTheRightStock)
{
    constexpr int Quarter = 92, TwentyMonths = 605;
    // What has come on a day and not been invoiced yet.
    struct TMonth
    {
        std::vector<int> guides = {};
        long double quantity = 0;
    };
    struct TDay
    {
        int day = 0;  // since the story began
        long double quantity = 0;
        TMonth &month;
        std::deque<std::pair<int, long double>> &waiting;  // guides, with the day of their invoice
    };
    // Answers what has come with it.
    using TStory = std::function<long double(const TDay &)>;
    const auto guide = [this](const TDay &day) {
        day.month.guides.push_back(Type(DeliveryGuide, {{wine, day.quantity, 0}}));
        day.month.quantity += day.quantity;
        return day.quantity;
    };
    const auto invoice = [this](long double quantity) {
        Type(Invoice, {{wine, quantity, 4}});
        return quantity;
    };
    const auto invoiceWaiting = [&](const TDay &day) {
        while (!day.waiting.empty() && day.waiting.front().first <= day.day) {
            invoice(day.waiting.front().second);
            day.waiting.pop_front();
        }
    };
    // Before it, nothing tells that a supplier's guides are not invoiced by lines: direct purchases would be asked
    // about.
    constexpr int FirstMonthsInvoice = 32;
    const auto monthEnds = [](const TDay &day) { return day.day % 30 == 2 && day.day >= FirstMonthsInvoice; };
    // A delivery every four days, and an invoice a month. One in ten comes when the next one is there, or is cancelled
    // then and registered anew.
    enum TTenth { OnTime, Late, Anew };
    std::optional<std::pair<TPurchase, int>> tenth;  // or another that waits; with its code, if it has been registered
    const auto deliverAndInvoice = [&](const TDay &day, TTenth comes) {
        const bool isTenth = comes != OnTime && day.day / 30 % 10 == 4;
        if (monthEnds(day)) {
            const TPurchase invoice = Purchase(Invoice, {{wine, std::exchange(day.month.quantity, 0), 4}});
            const int code = isTenth && comes == Late ? 0 : Type(invoice);
            if (isTenth)
                tenth = {invoice, code};
        } else if (tenth && !isTenth && day.day % 30 == 17) {
            if (comes == Anew)
                EXPECT_EQ(Outcome(CancelPurchase(tenth->second)), "ok");
            Type(std::exchange(tenth, {})->first);
        }
        return day.day % 4 == 0 ? guide(day) : 0;
    };
    const struct
    {
        const char *name;
        bool asks;
        TStory story;
        int days = Quarter;
    } cases[] = {
        {"daily guides, one typed invoice a month", true,
         [&](const TDay &day) {
             if (monthEnds(day))
                 invoice(std::exchange(day.month.quantity, 0));
             return guide(day);
         }},
        {"guides, two of them open at once, and their typed invoices", true,
         [&](const TDay &day) {
             invoiceWaiting(day);
             if (day.day % 3 != 0)
                 return 0.0L;
             day.waiting.emplace_back(day.day + 5, day.quantity);
             return guide(day);
         }},
        {"some deliveries with guides, some with invoices", true,
         [&](const TDay &day) {
             invoiceWaiting(day);
             if (day.day % 7 == 1)
                 return invoice(day.quantity);
             if (day.day % 7 != 3)
                 return 0.0L;
             day.waiting.emplace_back(day.day + 6, day.quantity);
             return guide(day);
         }},
        {"guides that are gathered, and a direct purchase a week", false,
         [&](const TDay &day) {
             if (monthEnds(day))
                 Type(Gathering(Invoice, std::exchange(day.month.guides, {})));
             return day.day % 7 == 5 && day.day > FirstMonthsInvoice ? invoice(day.quantity) : guide(day);
         }},
        {"guides invoiced by a total alone, and a direct purchase a week", false,
         [&](const TDay &day) {
             if (monthEnds(day))
                 TypeTotal(500);
             return day.day % 7 == 5 && day.day > FirstMonthsInvoice ? invoice(day.quantity) : guide(day);
         }},
        {"invoices alone", false, [&](const TDay &day) { return day.day % 2 ? invoice(6) : 0; }},
        {"cash purchases beside guides", false,
         [&](const TDay &day) {
             if (day.day % 2 == 0)
                 return guide(day);
             Type(CashPurchase, {{wine, day.quantity, 4}});
             return day.quantity;
         }},
        {"typed monthly invoices, for longer than anybody looks back", true,
         [&](const TDay &day) { return deliverAndInvoice(day, OnTime); }, TwentyMonths},
        {"each typed three weeks after its day", true,
         [&](const TDay &day) {
             if (monthEnds(day))
                 tenth = {Purchase(Invoice, {{wine, std::exchange(day.month.quantity, 0), 4}}), 0};
             else if (tenth && day.day % 30 == 23)
                 Type(std::exchange(tenth, {})->first);
             return day.day % 4 == 0 ? guide(day) : 0;
         },
         TwentyMonths},
        {"\"NÃO movim. stock\" ticked by hand for more than a year, and not any more", true,
         [&](const TDay &day) {
             if (monthEnds(day)) {
                 TPurchase paper = Purchase(Invoice, {});
                 paper.doc.movesStock = day.day > 500;
                 AddItem(paper, {wine, std::exchange(day.month.quantity, 0), 4});
                 Type(paper);
             }
             return day.day % 4 == 0 ? guide(day) : 0;
         },
         TwentyMonths},
        {"one of ten behind the next month's", true, [&](const TDay &day) { return deliverAndInvoice(day, Late); },
         TwentyMonths},
        {"one of ten cancelled and registered anew", true,
         [&](const TDay &day) { return deliverAndInvoice(day, Anew); }, TwentyMonths},
    };
    for (const bool oldData : {false, true}) {
        for (const auto &c : cases) {
            SCOPED_TRACE(QString("%1%2").arg(c.name, oldData ? ", begun before anybody was asked" : "").toStdString());
            ExecSQL("DELETE FROM DOC_DUMP_FORN");
            ExecSQL("DELETE FROM DOC_CAB_FORN");
            UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"STOCK_EXISTENTE", 0}});
            hasty.asBefore = oldData;
            hasty.heard.clear();
            tenth.reset();
            TMonth month;
            std::deque<std::pair<int, long double>> waiting;
            long double come = 0;
            for (int day = 0; day < c.days; ++day) {
                SetDay(QDate(2026, 3, 2).addDays(day));
                // The stock is counted, and the program is a newer one.
                if (oldData && day == 40) {
                    hasty.asBefore = false;
                    hasty.heard.clear();
                    ExecSQL("UPDATE DOC_DUMP_FORN SET DOC_REF_DUMP = 0");
                    UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"STOCK_EXISTENTE", come}});
                }
                come += c.story({day, 5.0L + day * 7 % 11, month, waiting});
            }
            while (!waiting.empty()) {
                invoice(waiting.front().second);
                waiting.pop_front();
            }
            EXPECT_EQ(Stock(wine), come);
            EXPECT_EQ(!hasty.heard.isEmpty(), c.asks) << hasty.heard.value(0).toStdString();
        }
    }
}

TEST_F(SameGoodsTest, AsksOnlyWhereTheGoodsMayBeTheSame)
{
    const auto nothing = [] {};
    const auto type = [this](TSupplierType kind, long double quantity) {
        return [this, kind, quantity] { Type(kind, {{wine, quantity, 0}}); };
    };
    const auto paperOnly = [this](TSupplierType kind, long double quantity) {
        TPurchase purchase = Purchase(kind, {});
        purchase.doc.movesStock = false;
        AddItem(purchase, {wine, quantity, 4});
        return Type(purchase);
    };
    const struct
    {
        const char *name;
        std::function<void()> earlier;
        TSupplierType type;
        const char *question;  // or nothing
        int stock;             // after 6 pieces, of 100
    } cases[] = {
        {"an invoice with more than its guide", type(DeliveryGuide, 4), Invoice, "Vinho tinto: 4 (Guia de ", 106},
        {"consigned goods that are invoiced in part", type(ConsignmentGuide, 20), Invoice, "Vinho tinto: 6 (", 120},
        {"a guide behind its invoice", type(Invoice, 6), DeliveryGuide, "Vinho tinto: 6 (Fatura", 106},
        {"a guide behind another invoice", type(Invoice, 7), DeliveryGuide, nullptr, 113},
        {"a second guide behind it", [&] { type(Invoice, 6)(), type(DeliveryGuide, 6)(); }, DeliveryGuide, nullptr,
         112},
        {"a guide behind an invoice that left the stock to it", [&] { paperOnly(Invoice, 6); }, DeliveryGuide, nullptr,
         106},
        {"a credit note behind the return", type(ReturnNote, 6), CreditNote, "Já saiu do stock:\r\r• Vinho", 94},
        {"a return behind its credit note", type(CreditNote, 6), ReturnNote, "Vinho tinto: 6 (Nota", 94},
        {"a return alone", nothing, ReturnNote, nullptr, 94},
        {"a credit note behind the return, where guides are gathered",
         [&] { Type(ReturnNote, {{wine, 6}}), Type(Gathering(Invoice, {Type(DeliveryGuide, {{wine, 20}})})); },
         CreditNote, "Já saiu", 114},
        {"a guide that is newer than the invoice",
         [&] {
             SetDay({2026, 3, 20});
             type(DeliveryGuide, 6)();
             SetDay({2026, 3, 2});
         },
         Invoice, nullptr, 112},
        {"a late invoice whose guide a newer one has taken",
         [&] {
             type(DeliveryGuide, 6)();
             SetDay({2026, 4, 2});
             type(DeliveryGuide, 6)();
             type(Invoice, 6)();
             SetDay({2026, 3, 3});
         },
         Invoice, "Vinho tinto: 6 (", 112},
        {"a purchase behind such a late invoice",
         [&] {
             type(DeliveryGuide, 6)();
             SetDay({2026, 4, 2});
             type(DeliveryGuide, 6)();
             type(Invoice, 6)();
             SetDay({2026, 3, 3});
             type(Invoice, 6)();
             SetDay({2026, 4, 3});
         },
         Invoice, nullptr, 118},
        {"a weighed guide that was invoiced in two parts",
         [&] { type(DeliveryGuide, 1)(), type(Invoice, 0.3L)(), type(Invoice, 0.7L)(); }, Invoice, nullptr, 107},
        {"a month's invoice behind the first purchase of the next one",
         [&] {
             type(DeliveryGuide, 6)();
             SetDay({2026, 3, 8});
             type(Invoice, 6)();
             SetDay({2026, 3, 2});
         },
         Invoice, nullptr, 112},
        {"a guide that was closed by hand",
         [&] {
             UpdateRow("DOC_CAB_FORN", {{"CODIGO_DOCUMENTO", Type(DeliveryGuide, {{wine, 6}})}},
                       {{"CODIGO_ESTADO", 5}});
         },
         Invoice, nullptr, 112},
        {"a guide from before the last two months",
         [&] {
             type(DeliveryGuide, 6)();
             SetDay({2026, 5, 3});
         },
         Invoice, nullptr, 112},
        {"a guide that was invoiced, long after a gift",
         [&] {
             type(DeliveryGuide, 6)();
             SetDay({2026, 9, 1});
             type(DeliveryGuide, 6)();
             type(Invoice, 6)();
         },
         Invoice, nullptr, 118},
        {"the guide of another supplier",
         [&] {
             TSupplier other = NewSupplier();
             other.name = "Outro";
             Type(Purchase(DeliveryGuide, {{wine, 6}}, WriteSupplier(other)));
         },
         Invoice, nullptr, 112},
        {"a guide for another batch",
         [&] { Type(DeliveryGuide, {{.article = wine, .quantity = 6, .batch = AddBatch(wine, 1)}}); }, Invoice, nullptr,
         112},
        {"a debit note", type(DeliveryGuide, 6), DebitNote, nullptr, 112},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        ExecSQL("DELETE FROM DOC_DUMP_FORN");
        ExecSQL("DELETE FROM DOC_CAB_FORN");
        UpdateRow("ARTIGOS", {{"ID_ARTIGO", wine}}, {{"STOCK_EXISTENTE", 100}});
        SetDay({2026, 3, 2});
        c.earlier();
        hasty.heard.clear();
        TPurchase purchase = Purchase(c.type, {{wine, 6}, {repair}});
        const TSupplierDoc typed = purchase.doc;
        if (c.question) {
            TScriptedAsk back;
            back.Expect(c.question, TScriptedAsk::Cancel);
            EXPECT_EQ(Outcome(PostPurchase(purchase, back)), "");
            EXPECT_EQ(purchase.doc, typed) << "who goes back finds the form as it was";
        }
        EXPECT_EQ(Outcome(PostPurchase(purchase, hasty)), "ok");
        EXPECT_EQ(hasty.heard.size(), c.question != nullptr) << hasty.heard.value(0).toStdString();
        EXPECT_EQ(Stock(wine), c.stock);
        EXPECT_EQ(Outcome(CancelPurchase(purchase.doc.code)), "ok");
    }
}

TEST_F(SameGoodsTest, OthersComeInAndLeaveTheGuideToItsInvoice)
{
    Type(DeliveryGuide, {{wine, 10, 0}});
    hasty.asBefore = true;
    Type(Invoice, {{wine, 4, 3}});
    EXPECT_EQ(Stock(wine), 114);
    hasty.asBefore = false;
    Type(Invoice, {{wine, 10, 3}});
    EXPECT_EQ(Stock(wine), 114);
    EXPECT_THAT(hasty.heard.value(1).toStdString(), HasSubstr("Vinho tinto: 10 ("));
    Type(Invoice, {{wine, 5, 3}});
    EXPECT_EQ(Stock(wine), 119);
    EXPECT_EQ(hasty.heard.size(), 2);
}

TEST_F(SameGoodsTest, TheInvoiceGivesItsGuidesGoodsTheirCost)
{
    const int port = AddArticle("PORTO", "Porto", 10, Normal, {{"STOCK_EXISTENTE", 10}, {"ULTIMO_PRECO_CUSTO1", 4}});
    const int guide = Type(DeliveryGuide, {{port, 30, 0}});
    EXPECT_DOUBLE_EQ(Cost(port), 4);
    EXPECT_FALSE(BroughtInvoicedGoods(Bought(guide)));

    // (10 x 4 + 50 x 7) / 60, as if all had come with the invoice.
    const int invoice = Type(Invoice, {{port, 50, 7}});
    EXPECT_EQ(Stock(port), 60);
    EXPECT_DOUBLE_EQ(Cost(port), 6.5);
    EXPECT_DOUBLE_EQ(double(Bought(invoice).totals.total.first), 430.5);
    EXPECT_TRUE(BroughtInvoicedGoods(Bought(guide)));

    // What is cancelled later takes its price out of the cost again.
    const int later = Type(Invoice, {{port, 60, 8.5L}});
    EXPECT_DOUBLE_EQ(Cost(port), 7.5);
    EXPECT_EQ(Outcome(CancelPurchase(invoice)), "ok");
    EXPECT_EQ(Stock(port), 100);
    EXPECT_DOUBLE_EQ(Cost(port), (40 * 4 + 60 * 8.5) / 100);
    EXPECT_EQ(Outcome(CancelPurchase(later)), "ok");
    EXPECT_DOUBLE_EQ(Cost(port), 4);
    EXPECT_FALSE(BroughtInvoicedGoods(Bought(guide)));
}

TEST_F(SameGoodsTest, ALineWithMoreThanItsGuidesIsPartedWithItsTaxesAndUnits)
{
    AddEcoTax(wine, "ER", "REEE", 0.1);
    for (const long double quantity : {1.1L, 3.3L})
        Type(DeliveryGuide, {{wine, 2}, {bread, quantity}});
    TPurchase invoice = Purchase(Invoice, {{wine, 7, 3.33L, 10}, {bread, 4.4L}});
    invoice.doc.lines.rows[0].serials = {"A", "B", "C", "D", "E", "F", "G"};
    QStringList lines;
    TMoney sum;
    for (const TDocLine &line : Bought(Type(invoice)).lines.rows) {
        lines << QuantityText(line.quantity) + ' ' + line.description + ' ' + line.serials.join("");
        sum += line.subTotal;
    }
    EXPECT_EQ(lines.join(", ").toStdString(),
              "4 Vinho tinto ABCD, 4 REEE , 3 Vinho tinto EFG, 3 REEE , 4,4 Pão de mistura ");
    EXPECT_DOUBLE_EQ(double(sum.first), 7 * 3.33 + 7 * 0.1 + 4.4);
}

TEST_F(SameGoodsTest, GuidesThatATypedInvoiceHasChargedAreNotGatheredUnread)
{
    const int charged = Type(DeliveryGuide, {{wine, 8, 0}});
    const int partly = Type(DeliveryGuide, {{wine, 9, 0}});
    Type(Invoice, {{wine, 11, 3}});
    const int open = Type(DeliveryGuide, {{wine, 7, 0}});
    TPurchase again = Gathering(Invoice, {charged, partly, open});
    TScriptedAsk ask;
    ask.Expect("• Vinho tinto: 11 (Fatura nº 2026/000001, de 02-03-2026)", TScriptedAsk::Enter);
    EXPECT_EQ(Outcome(PostPurchase(again, ask)), "");
    // What a guide has beside them is to be charged still.
    const int mixed = Type(DeliveryGuide, {{wine, 3, 0}, {bread, 4, 0}});
    Type(Invoice, {{wine, 10, 3}});
    TPurchase rest = Gathering(Invoice, {mixed});
    ReleaseLines(rest, {rest.doc.lines.rows.at(0).code});
    ask.Expect("não tem preço");
    EXPECT_EQ(Outcome(PostPurchase(rest, ask)), "ok");
    EXPECT_EQ(Stock(wine), 127);
}
