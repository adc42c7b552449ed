/*
 * Plays the purchasing side of the year: purchases, guides, notes, payments and compositions, each
 * as a function that takes the TYearWork and returns whether it got done. Most draw a supplier or
 * look up a recent document, build a TPurchase through the same calls that the program uses, and
 * end in Post. Refusals go through work.Done. The shared dice decide every choice, so adding,
 * removing or reordering a draw changes all that follows for the same seed.
 */
#include "documents/clientdoc.h"
#include "purchases/composing/composing.h"
#include "purchases/gathering.h"
#include "purchases/payments/payment.h"
#include "purchases/purchaseimport.h"
#include "purchases/purchaselines.h"
#include "purchases/purchaseposting.h"
#include "reports/imports/importcosts.h"
#include "tests/year/yearwork.h"

using namespace SupplierType;

static constexpr const char *Docs = "DOC_CAB_FORN";

static TPurchase Begin(TSupplierType type, int supplier)
{
    TPurchase purchase = NewPurchase(type);
    Carrega_Fornecedor(purchase, supplier);
    return purchase;
}

// Of twelve choices, 1 is the machine, 2 a service and the rest goods. The machine is bought only
// on documents that bring goods in; on the others a 1 falls through to goods.
static void AddLine(TYearWork &work, TPurchase &purchase)
{
    TDice &dice = work.dice;
    const bool comesIn = BringsGoodsIn(purchase.doc.type);
    const int choice = dice.Between(1, 12);
    const TArticleKey key = choice == 1 && comesIn ? TArticleKey{work.shop.machine}
                            : choice == 2          ? TArticleKey{dice.OneOf(work.shop.services)}
                                                   : dice.OneOf(work.shop.goods);
    TDocLine line = Carrega_Artigo(purchase, key).value();
    // Quantities run from 1.0 to 60.0 coming in, but only to 4.0 going out. Prices run from 0.10
    // to 20.00.
    line.quantity = dice.Between(10, comesIn ? 600 : 40) / 10.0L;
    line.price.first = dice.Between(10, 2000) / 100.0L;
    line.discounts[0] = dice.OneOf<long double>({0, 0, 7.5});
    // The machine goes by serial numbers, so its quantity is replaced by their count, 6. The unit
    // at the end keeps the six distinct even if the dice repeat a number.
    if (key.article == work.shop.machine) {
        for (int unit = 0; unit < 6; ++unit)
            line.serials << QString("BB%1-%2").arg(dice.Between(0, 99'999'999)).arg(unit);
        line.quantity = line.serials.size();
    }
    // A row equal to the number of lines appends a new one.
    work.Done(PutPurchaseLine(purchase, int(purchase.doc.lines.rows.size()), line, work.clerk));
}

// Changes a copy and puts it back through PutPurchaseLine. Lines with serials are left alone,
// because their quantity must match the serials, and so are eco-tax lines. The row must exist, or
// at() throws.
static void SetQuantity(TYearWork &work, TPurchase &purchase, int row, long double quantity)
{
    TDocLine line = purchase.doc.lines.rows.at(size_t(row));
    if (!line.serials.isEmpty() || line.IsEcoTax())
        return;
    line.quantity = quantity;
    work.Done(PutPurchaseLine(purchase, row, line, work.clerk));
}

// Totals are reckoned here, after the last change to the lines, so callers need not do it
// themselves.
static bool Post(TYearWork &work, TPurchase &purchase)
{
    CalcTotais(purchase);
    return work.Done(PostPurchase(purchase, work.clerk));
}

// A type that is repeated in the list is drawn more often: with Invoice three times and
// CashPurchase once, three purchases in four are invoices.
static bool Buy(TYearWork &work, const QList<TSupplierType> &types)
{
    TPurchase purchase = Begin(work.dice.OneOf(types), work.dice.OneOf(work.shop.suppliers));
    for (int lines = work.dice.Between(1, 5); lines > 0; --lines)
        AddLine(work, purchase);
    return Post(work, purchase);
}

// The expense is recorded on the order first, since LandedCosts is then worked out from that
// order. Without a result, nothing is applied.
static void SpreadFreight(TYearWork &work, int order)
{
    work.Done(AddImportExpense(order, "Frete", 12.5));
    if (const auto costs = LandedCosts(order))
        work.Done(ApplyLandedCosts(*costs));
}

static bool ReceiveOrder(TYearWork &work)
{
    // Orders to suppliers are kept among the clients' documents, so the order's client is used
    // here as the supplier's number.
    const auto order = LoadClientDocHeader(work.Recent("DOC_CAB_CLI", "CODIGO_TIPO = 24 AND CODIGO_ESTADO = 1"));
    if (!order)
        return false;
    TPurchase purchase = Begin(work.dice.OneOf<TSupplierType>({Invoice, CashPurchase, DeliveryGuide}), order->client);
    ImportOrder(purchase, order->code);
    // Only orders to the first supplier carry freight, and it is spread before the purchase is
    // posted.
    if (order->client == work.shop.suppliers.front())
        SpreadFreight(work, order->code);
    return Post(work, purchase);
}

static bool ReturnConsigned(TYearWork &work)
{
    const auto guide = LoadSupplierDocHeader(work.Recent(Docs, "CODIGO_TIPO = 96 AND CODIGO_ESTADO = 1"));
    if (!guide)
        return false;
    TPurchase note = Begin(ReturnNote, guide->supplier);
    ImportConsignment(note, guide->code);
    // Sends back one unit of the second line and leaves the other lines as they were imported.
    SetQuantity(work, note, 1, 1);
    return Post(work, note);
}

static bool Gather(TYearWork &work)
{
    TPurchase purchase = Begin(Invoice, work.dice.OneOf(work.shop.suppliers));
    std::vector<TGatherableDoc> offered = GatherableDocs(
        purchase, work.dice.OneOf<TSupplierType>({DeliveryGuide, DeliveryGuide, ConsignmentGuide, DebitNote}));
    if (offered.empty())
        return false;
    // Takes one to three documents. The min keeps resize from adding empty entries when fewer are
    // offered.
    offered.resize(std::min(offered.size(), size_t(work.dice.Between(1, 3))));
    for (const TGatherableDoc &doc : offered)
        GatherDoc(purchase, doc.code);
    // Now and then the last gathered line is let go again, but only when another line remains to
    // be posted.
    if (purchase.doc.lines.rows.size() > 1 && work.dice.OneIn(4))
        ReleaseLines(purchase, {purchase.doc.lines.rows.back().code});
    return Post(work, purchase);
}

static bool Edit(TYearWork &work)
{
    auto purchase =
        OpenPurchase(work.Recent(Docs, "CODIGO_TIPO <> 90 AND DATA_EMISSAO >= :HOJE", {{"HOJE", ServerNow().date()}}));
    // Purchases that gather others, or that come from an order or a consignment, are passed over;
    // only those that stand alone are changed.
    if (!purchase || !purchase->editable || purchase->doc.gathers || purchase->doc.order != 0
        || purchase->doc.consignment != 0)
        return false;
    SetQuantity(work, *purchase, 0, work.dice.Between(1, 30));
    if (work.dice.OneIn(2))
        AddLine(work, *purchase);
    return Post(work, *purchase);
}

static bool Cancel(TYearWork &work)
{
    // Type 90 is left out because those are payments, which TakePaymentBack voids in another way.
    const int doc = work.Recent(Docs, "CODIGO_TIPO <> 90 AND CODIGO_ESTADO <> 6");
    return doc != 0 && work.Done(CancelPurchase(doc));
}

static bool Pay(TYearWork &work)
{
    const TParams supplier{{"FORNECEDOR", work.dice.OneOf(work.shop.suppliers)}};
    QList<int> docs;
    // Up to four draws for one supplier. A draw that finds nothing or repeats a document is
    // dropped, so the payment may cover fewer.
    for (int count = work.dice.Between(1, 4); count > 0; --count) {
        const int doc = work.Recent(
            Docs, "CODIGO_FORNECEDOR = :FORNECEDOR AND CODIGO_TIPO IN (1, 3, 4) AND CODIGO_ESTADO IN (1, 4)", supplier);
        if (doc != 0 && !docs.contains(doc))
            docs << doc;
    }
    std::optional<TPayment> payment = NewPayment(docs);
    if (!payment)
        return false;
    // About one document in four is paid in part: of 100.00 owed, 37.00. The rest stays open for a
    // later payment.
    for (TPaidDoc &doc : payment->docs)
        doc.SetShare(doc.owed * work.dice.OneOf<long double>({1, 1, 1, 0.37}));
    return work.Done(PostPayment(*payment));
}

static bool TakePaymentBack(TYearWork &work)
{
    const int payment = work.Recent(Docs, "CODIGO_TIPO = 90");
    return payment != 0 && work.Done(VoidPayment(payment));
}

static bool Compose(TYearWork &work)
{
    const TComposing operation = work.dice.OneIn(4) ? TComposing::Decompose : TComposing::Compose;
    return work.Done(PostComposing(work.shop.basket, operation, work.dice.Between(1, 6)));
}

QList<TOperation> PurchaseOperations()
{
    return {
        {"purchases", 12, [](TYearWork &work) { return Buy(work, {Invoice, Invoice, Invoice, CashPurchase}); }},
        {"suppliers' guides", 7, [](TYearWork &work) { return Buy(work, {DeliveryGuide, ConsignmentGuide}); }},
        {"suppliers' notes", 5, [](TYearWork &work) { return Buy(work, {DebitNote, CreditNote, ReturnNote}); }},
        {"internal movements", 3, [](TYearWork &work) { return Buy(work, {InternalIn, InternalOut}); }},
        {"received orders", 3, ReceiveOrder},
        {"returned consignments", 3, ReturnConsigned},
        {"gatherings", 4, Gather},
        {"edited purchases", 4, Edit},
        {"cancelled purchases", 4, Cancel},
        {"payments", 9, Pay},
        {"voided payments", 3, TakePaymentBack},
        {"compositions", 4, Compose},
    };
}
