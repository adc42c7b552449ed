#pragma once

#include "receivables/cancel.h"
#include "receivables/receipt/receiptposting.h"
#include "tests/purchases/suppliers.h"
#include "tests/reports/readreport.h"

// A month of the small business, for figures that are worked out by hand. A test calls Trade(), after
// KeepTwoCurrencies() where it wants them. It is 2 April 2026 afterwards.
//
//   bought                                                      net     VAT   total
//    2/3  invoice       10 hammers at 6, 50 loaves at 1      110.00   16.80  126.80   26.80 paid on 10/3
//    3/3  guide         20 wines at 3                         60.00    7.80   67.80   gathered by the next
//    5/3  invoice       the guide's lines                     60.00    7.80   67.80   paid on 2/4
//   12/3  credit note   1 hammer at 6                          6.00    1.38    7.38
//   13/3  invoice       5 hammers at 6                        30.00    6.90   36.90   cancelled
//
//   sold
//    4/3  invoice       bakery: 10 hammers, 10 loaves        120.00   24.20  144.20   44.20 received on 10/3
//    6/3  invoice       garage: 4 wines less 10 %, 1 repair   48.00    9.24   57.24   due 5/4, received on 2/4
//    9/3  simplified    final consumer: 5 loaves              10.00    0.60   10.60
//   12/3  credit note   bakery: 1 hammer of the invoice       10.00    2.30   12.30
//   13/3  invoice       garage: 3 hammers                     30.00    6.90   36.90   cancelled
//   16/3  guide         bakery: 2 wines                       10.00    1.30   11.30   not invoiced
//   16/3  order         garage: 7 hammers                     70.00   16.10   86.10
//   31/3  invoice       bakery: 2 wines, at 23:30             10.00    1.30   11.30
//    1/4  invoice       garage: 1 hammer                      10.00    2.30   12.30   due 1/5
class SmallBusinessTest : public SuppliersTest
{
protected:
    static inline const TPeriod March = MonthPeriod(2026, 3);

    // Every amount is twice as high in the second.
    static void KeepTwoCurrencies()
    {
        SetCompany({{"NMOEDAS", 2}, {"TAXA_CAMBIO", 2}, {"MASK2", "#,##0.00 $"}});
        ExecSQL("UPDATE PRECARIOS SET PRECO_MOEDA2 = 2 * PRECO_MOEDA1");
    }

    void Trade()
    {
        using namespace ClientType;
        purchase = Buy(SupplierType::Invoice, {{hammer, 10, 6}, {bread, 50, 1}});
        OnMarch(3);
        purchaseGuide = Buy(SupplierType::DeliveryGuide, {{wine, 20, 3}});
        OnMarch(4);
        bakeryInvoice = Issue(Invoice, bakery, {{hammer, 10}, {bread, 10}});
        OnMarch(5);
        gatheringPurchase = Buy(Gathering(SupplierType::Invoice, {purchaseGuide}));
        OnMarch(6);
        garageInvoice = Issue(Invoice, garage, {{wine, 4, {}, 10}, {repair, 1}});
        OnMarch(9);
        Issue(SimplifiedInvoice, 0, {{bread, 5}});
        OnMarch(10);
        Pay({purchase}, {26.8});
        partialReceipt = Receive(bakeryInvoice, 44.2);
        OnMarch(12);
        Buy(SupplierType::CreditNote, {{hammer, 1, 6}});
        TSale note = Draft(CreditNote, bakery, {});
        TakeLines(note, bakeryInvoice, {1});
        creditNote = Issue(note);
        OnMarch(13);
        EXPECT_EQ(Outcome(CancelPurchase(Buy(SupplierType::Invoice, {{hammer, 5, 6}}))), "ok");
        const int mistake = Issue(Invoice, garage, {{hammer, 3}});
        EXPECT_EQ(Outcome(PostCancellation(mistake, TSentTransports::Refused, "Engano")), "ok");
        OnMarch(16);
        Issue(DeliveryGuide, bakery, {{wine, 2}});
        Issue(Order, garage, {{hammer, 7}});
        SetDay({2026, 3, 31}, {23, 30});
        Issue(Invoice, bakery, {{wine, 2}});
        SetDay({2026, 4, 1});
        Issue(Invoice, garage, {{hammer, 1}});
        SetDay({2026, 4, 2});
        Receive(garageInvoice, 57.24);
        Pay({gatheringPurchase});
    }
    void OnMarch(int day) { SetDay({2026, 3, day}); }
    // Answers the receipt's code.
    int Receive(int doc, long double amount)
    {
        TReceiptDraft draft = NewReceipt({.doc = doc}, ask).value();
        for (size_t row = 0; row < draft.docs.size(); ++row)
            SetSettledAmount(draft, row, draft.docs[row].code == doc ? amount : 0);
        EXPECT_EQ(Outcome(SaveReceipt(draft, ask)), "ok");
        return draft.header.code;
    }

    int purchase = 0;
    int purchaseGuide = 0;
    int gatheringPurchase = 0;
    int bakeryInvoice = 0;
    int garageInvoice = 0;
    int creditNote = 0;
    int partialReceipt = 0;
};
