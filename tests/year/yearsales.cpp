/*
 * Plays the selling side of the year: new documents, imports, duplicates, edits, cancellations,
 * pending bills, work sheets and subscriptions. Most operations start a TSale with Begin or
 * NewSale, fill it by AddLines or from another document, and end in Issue. The clerk answers what
 * the program would ask a user, so its wantedVATRate is set just before the call that needs it.
 * BillDueSubscriptions stands apart from the list of operations and invoices whatever is due.
 */
#include "receivables/cancel.h"
#include "sales/articleline.h"
#include "sales/import/saleduplicate.h"
#include "sales/import/saleimport.h"
#include "sales/import/sourcekinds.h"
#include "sales/pendingbills.h"
#include "sales/salelines.h"
#include "sales/saleposting.h"
#include "sales/subscriptions/subscriptionrun.h"
#include "sales/worksheets/worksheet.h"
#include "tests/year/yearwork.h"

using namespace ClientType;

static constexpr const char *Docs = "DOC_CAB_CLI";

// The islands pay their own rates, which the clerk picks on the line.
static void ApplyRegion(TYearWork &work, TSale &sale, TDocLine &line)
{
    // On an order to a supplier the number in doc.client is a supplier's, which could equal that
    // of an island client. Zero keeps it from being taken for one.
    const int client = sale.IsSupplierOrder() ? 0 : sale.doc.client;
    const QString suffix = client == work.shop.madeiraClient ? "2" : client == work.shop.azoresClient ? "3" : "";
    const int rate = int(line.vat.rate);
    // Lines without VAT stay as they are, and one in five keeps the rate that it came with, so
    // island clients have both.
    if (suffix.isEmpty() || rate == 0 || work.dice.OneIn(5))
        return;
    // The code joins the level of the rate with the region: 6 for the Madeira client gives RED2,
    // 13 for the Azores client INT3, and any other rate but zero NOR2 or NOR3.
    work.clerk.wantedVATRate = VATRateOf((rate == 6 ? "RED" : rate == 13 ? "INT" : "NOR") + suffix);
    ChangeLineVAT(sale, line, work.clerk);
}

static void AddLine(TYearWork &work, TSale &sale, const TArticleKey &key, long double quantity)
{
    TDice &dice = work.dice;
    const TInsertedLine inserted = InsertArticleLine(sale, {.key = key, .quantity = quantity}, work.clerk);
    // Nothing is left to adjust when the insertion was refused, gave no row, or gave a line of
    // text.
    if (!work.Done(inserted.refusal) || inserted.row < 0 || sale.doc.lines.rows[size_t(inserted.row)].IsText())
        return;
    // The price, discounts and VAT are changed on a copy, which takes effect only when PutSaleLine
    // accepts it.
    TDocLine line = sale.doc.lines.rows[size_t(inserted.row)];
    if (dice.OneIn(4))
        line.price.first = dice.Between(5, 4000) / 100.0L;
    if (dice.OneIn(4))
        line.discounts = {dice.OneOf<long double>({2.5, 10, 33.33}), dice.OneOf<long double>({0, 0, 5}), 0};
    ApplyRegion(work, sale, line);
    work.Done(PutSaleLine(sale, inserted.row, line, work.clerk));
}

static void AddLines(TYearWork &work, TSale &sale)
{
    TDice &dice = work.dice;
    const TYearShop &shop = work.shop;
    // One document in sixty gets 45 lines, the others one to four.
    for (int lines = dice.OneIn(60) ? 45 : dice.Between(1, 4); lines > 0; --lines) {
        const int choice = dice.Between(1, 30);
        // Choices 1 to 4 are services, except on transport documents, 5 the basket or the kit, and
        // 6 the machine, though not on inbound documents or templates. Whatever is ruled out falls
        // through to goods, one in five of them with a fraction, from 0.050 to 3.000.
        if (choice <= 4 && !IsTransportDoc(sale.Type()))
            AddLine(work, sale, {dice.OneOf(shop.services)}, dice.Between(1, 8) / 2.0L);
        else if (choice == 5)
            AddLine(work, sale, {dice.OneOf<int>({shop.basket, shop.kit})}, dice.Between(1, 3));
        else if (choice == 6 && !sale.IsInbound() && !sale.IsTemplate())
            AddLine(work, sale, {shop.machine}, 1);
        else
            AddLine(work, sale, dice.OneOf(shop.goods),
                    dice.OneIn(5) ? dice.Between(50, 3000) / 1000.0L : dice.Between(1, 6));
    }
    // A line of text only, appended with quantity 0.
    if (dice.OneIn(15)) {
        TDocLine note = NewSaleLine(sale);
        note.description = "Entregar de manhã";
        note.quantity = 0;
        work.Done(PutSaleLine(sale, int(sale.doc.lines.rows.size()), note, work.clerk));
    }
}

static TSale Begin(TYearWork &work, const TNewSale &what)
{
    TDice &dice = work.dice;
    // Emptied for each sale begun here, so that units held for an earlier one are not offered
    // again.
    work.clerk.unitsInHand.clear();
    TSale sale = NewSale(what, work.clerk);
    // Three simplified invoices in four name no client, and a third of those carry just a tax
    // number. The rest go on to load a client like any other document.
    if (what.type == SimplifiedInvoice && !dice.OneIn(4)) {
        if (dice.OneIn(3))
            sale.doc.taxNumber = "245678905";
        return sale;
    }
    Carrega_Cliente(sale, dice.OneOf(sale.IsSupplierOrder() ? work.shop.suppliers : work.shop.clients), work.clerk);
    // Reads the client that was loaded just above, so it must come after it. The first foreign
    // client is exempt under one code and the others under another.
    if (!sale.IsSupplierOrder() && work.shop.foreignClients.contains(sale.doc.client)) {
        work.clerk.wantedVATRate = VATRateOf(sale.doc.client == work.shop.foreignClients[0] ? "ISE5" : "ISE3");
        DeclareExempt(sale, work.clerk);
    }
    // With several series on offer, one sale in four draws among them; otherwise the one already
    // chosen stays.
    if (sale.series.offered.size() > 1 && dice.OneIn(4))
        sale.series.chosenId = sale.series.offered[size_t(dice.Between(0, int(sale.series.offered.size()) - 1))].id;
    return sale;
}

static bool Issue(TYearWork &work, TSale &sale)
{
    // Settling at once is drawn only where the sale offers it. The test comes first, so no dice
    // are thrown for the others.
    sale.settleAtIssue = sale.OffersSettlement() && work.dice.OneIn(6);
    return work.Done(IssueSale(sale, work.clerk));
}

static bool Write(TYearWork &work, const QList<TClientType> &types)
{
    TSale sale = Begin(work, {work.dice.OneOf(types)});
    AddLines(work, sale);
    return Issue(work, sale);
}

static void TakeLessOfALine(TYearWork &work, TSale &sale)
{
    const std::vector<TDocLine> &rows = sale.doc.lines.rows;
    // A quantity of at least 2 leaves room for less: from 2 only 1 can be drawn, from 5.5 anything
    // from 1 to 4. Eco-tax lines and lines with serials are passed over.
    const auto large = std::ranges::find_if(
        rows, [](const TDocLine &line) { return line.quantity >= 2 && !line.IsEcoTax() && line.serials.isEmpty(); });
    if (large == rows.end())
        return;
    TDocLine line = *large;
    line.quantity = work.dice.Between(1, int(line.quantity) - 1);
    // The iterator points into the sale's own rows, so its index is worked out before the call and
    // it is not used afterwards.
    work.Done(PutSaleLine(sale, int(large - rows.begin()), line, work.clerk));
}

static bool Import(TYearWork &work, const QList<TClientType> &types)
{
    TSale sale = NewSale({work.dice.OneOf(types)}, work.clerk);
    const std::vector<TSourceKind> kinds = ImportKinds(sale);
    const TClientType from = kinds[size_t(work.dice.Between(0, int(kinds.size()) - 1))].type;
    // Leaves out documents in states 5 and 6 and those already marked as imported, so that one
    // source is not drawn again after it is used up.
    const int source = work.Recent(Docs, "CODIGO_TIPO = :TIPO AND CODIGO_ESTADO NOT IN (5, 6) AND DCC_IMPORTED <> 'S'",
                                   {{"TIPO", from}});
    if (source == 0 || !work.Done(ImportDocs(sale, from, {source}, work.clerk)))
        return false;
    // A debit note gets a service on top of what it imports. Of the other types, one in three
    // takes less of a line than its source has.
    if (sale.Type() == DebitNote)
        AddLine(work, sale, {work.shop.services[0]}, 1);
    else if (work.dice.OneIn(3))
        TakeLessOfALine(work, sale);
    return Issue(work, sale);
}

static bool Duplicate(TYearWork &work)
{
    const int source = work.Recent(Docs, "CODIGO_TIPO = 5");
    TSale sale = Begin(work, {work.dice.OneOf<TClientType>({Quote, Order, Invoice})});
    return source != 0 && work.Done(DuplicateDocs(sale, Quote, {source}, work.clerk)) && Issue(work, sale);
}

// What is signed keeps its lines.
static bool Edit(TYearWork &work)
{
    auto sale =
        OpenSale(work.Recent(Docs, "CODIGO_TIPO IN (1, 5, 14, 24) AND CODIGO_ESTADO = 1"), TSaleMode::Edit, work.clerk);
    // OpenSale may open the document in another mode than the one asked for, and then it is left
    // alone.
    if (!sale || sale->mode != TSaleMode::Edit)
        return false;
    sale->doc.notes = "Confirmado por telefone";
    // The notes change in any case; a line is added only where the document still allows it.
    if (sale->LinesEditable())
        AddLine(work, *sale, work.dice.OneOf(work.shop.goods), 2);
    return Issue(work, *sale);
}

static bool Cancel(TYearWork &work)
{
    const int doc = work.Recent(Docs, "CODIGO_TIPO NOT IN (13, 31, 32, 33, 34, 40, 89, 95) AND CODIGO_ESTADO <> 6");
    return doc != 0 && work.Done(CancelClientDoc(doc, TSentTransports::Cancelled, work.clerk));
}

// A client waits while the one who waited before is served.
static bool SwapBills(TYearWork &work)
{
    TSale sale = Begin(work, {Invoice});
    AddLines(work, sale);
    // The swap leaves in sale whatever was waiting in the first slot. If that was nothing worth
    // keeping, the operation is done; otherwise the bill that waited is issued now.
    return work.Done(SwapPendingBill(sale, ReadBillSlots(Invoice)[0], work.clerk))
           && (!IsWorthParking(sale) || Issue(work, sale));
}

static bool InvoiceWorkSheet(TYearWork &work)
{
    TWorkSheet sheet = NewWorkSheet();
    // Draws among the first ten clients, so the shop must have at least that many.
    sheet.client = work.shop.clients[work.dice.Between(0, 9)];
    sheet.description = "Reparação do forno";
    sheet.hasLabour = true;
    // From 0.5 to 3 in steps of a half.
    sheet.labourQuantity = work.dice.Between(1, 6) / 2.0L;
    sheet.labourPrice = CompanyPricing().InBoth(17.5);
    sheet.lines = {{.article = work.shop.goods[0].article, .reference = "A1", .description = "Martelo", .quantity = 2}};
    // The sheet must be stored and closed before it is imported below by its code.
    Insist(StoreWorkSheet(sheet, {}, TSheetStep::Close), "Closing a work sheet");
    TSale sale = NewSale({Invoice}, work.clerk);
    return work.Done(ImportDocs(sale, WorkSheet, {sheet.code}, work.clerk)) && Issue(work, sale);
}

static bool Subscribe(TYearWork &work)
{
    constexpr int MostSubscriptions = 12;
    // Counts the stored templates, so that no more are added once there are twelve.
    if (ReadValue("SELECT COUNT(*) FROM DOC_CAB_CLI_AV").toInt() >= MostSubscriptions)
        return false;
    TSale sale = Begin(work, {.type = Invoice, .isTemplate = true});
    AddLines(work, sale);
    return Issue(work, sale);
}

// Issues the invoices of all subscriptions that are due, with their receipts, and returns how many
// there were. Each refused one goes to Insist with its own text, and so does a run that stopped.
int BillDueSubscriptions()
{
    const TSubscriptionResult result =
        RunSubscriptions(DueSubscriptions(), {.withReceipts = true, .despiteWarnings = true});
    for (const TSubscriptionNote &refused : result.refused)
        Insist(TRefusal{refused.text}, "Invoicing a subscription");
    if (result.stopped)
        Insist(TRefusal{result.failure}, "Invoicing subscriptions");
    return int(result.invoices.size());
}

// Where one operation covers several types, repeating a type in its list makes it likelier: two
// imports in five become invoices.
QList<TOperation> SalesOperations()
{
    return {
        {"invoices", 30, [](TYearWork &work) { return Write(work, {Invoice}); }},
        {"simplified invoices", 20, [](TYearWork &work) { return Write(work, {SimplifiedInvoice}); }},
        {"working documents", 10, [](TYearWork &work) { return Write(work, {Quote, ProForma, Order}); }},
        {"guides", 12, [](TYearWork &work) { return Write(work, {DeliveryGuide, TransportGuide, ConsignmentGuide}); }},
        {"internal documents", 4, [](TYearWork &work) { return Write(work, {InternalIn, InternalOut}); }},
        {"orders to suppliers", 4, [](TYearWork &work) { return Write(work, {SupplierOrder}); }},
        {"imports", 20,
         [](TYearWork &work) { return Import(work, {Invoice, Invoice, DeliveryGuide, Order, InternalOut}); }},
        {"credit notes", 7, [](TYearWork &work) { return Import(work, {CreditNote}); }},
        {"debit notes", 4, [](TYearWork &work) { return Import(work, {DebitNote}); }},
        {"returns", 4, [](TYearWork &work) { return Import(work, {ReturnNote}); }},
        {"duplicates", 3, Duplicate},
        {"edited sales", 4, Edit},
        {"cancelled sales", 9, Cancel},
        {"pending bills", 3, SwapBills},
        {"work sheets", 3, InvoiceWorkSheet},
        {"subscriptions", 3, Subscribe},
    };
}
