#pragma once

#include "purchases/gathering.h"
#include "purchases/purchaselines.h"
#include "purchases/purchaseposting.h"
#include "tests/sales/business.h"

// The small business, buying from its supplier through the program's own routines:
//
//     const int guide = Buy(SupplierType::DeliveryGuide, {{hammer, 10, 6.5}});
//     const int invoice = Buy(Gathering(SupplierType::Invoice, {guide}));
//
// An item without a price costs 1. The first number of a year is 1, and every question is answered with yes.
class PurchasesTest : public BusinessTest
{
protected:
    // Ready to be saved. Supplier 0 is the usual one.
    TPurchase Purchase(TSupplierType type, const std::vector<TItem> &items, int from = 0)
    {
        TPurchase purchase = NewPurchase(type);
        Carrega_Fornecedor(purchase, from == 0 ? supplier : from);
        for (const TItem &item : items)
            AddItem(purchase, item);
        return purchase;
    }
    void AddItem(TPurchase &purchase, const TItem &item)
    {
        TDocLine line = Carrega_Artigo(purchase, {item.article, item.batch}).value();
        line.quantity = item.quantity;
        line.price.first = item.price.value_or(1);
        line.discounts[0] = item.discount;
        EXPECT_EQ(Outcome(PutPurchaseLine(purchase, int(purchase.doc.lines.rows.size()), line, ask)), "ok");
        CalcTotais(purchase);
    }
    void SetQuantity(TPurchase &purchase, int row, long double quantity)
    {
        TDocLine line = purchase.doc.lines.rows.at(size_t(row));
        line.quantity = quantity;
        EXPECT_EQ(Outcome(PutPurchaseLine(purchase, row, line, ask)), "ok");
        CalcTotais(purchase);
    }
    TPurchase Gathering(TSupplierType type, const std::vector<int> &docs, int from = 0)
    {
        TPurchase purchase = Purchase(type, {}, from);
        for (const int doc : docs)
            GatherDoc(purchase, doc);
        CalcTotais(purchase);
        return purchase;
    }

    // "ok", or the refusal.
    static std::string Save(TPurchase &purchase)
    {
        struct : TScriptedAsk
        {
            std::optional<QString> Input(const QString &, const QString &value, int) override { return value; }
            std::optional<bool> ConfirmOrCancel(const QString &, Preset) override { return true; }
        } willing;
        return Outcome(PostPurchase(purchase, willing));
    }
    // These answer the document's code.
    static int Buy(TPurchase purchase)
    {
        EXPECT_EQ(Save(purchase), "ok");
        return purchase.doc.code;
    }
    int Buy(TSupplierType type, const std::vector<TItem> &items, int from = 0)
    {
        return Buy(Purchase(type, items, from));
    }

    static TSupplierDoc Bought(int code) { return LoadSupplierDoc(code).value(); }
    static double Cost(int article) { return LoadArticle(article).value().cost1; }
};
