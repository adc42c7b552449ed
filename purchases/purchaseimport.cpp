/*
 * Fills a purchase from an order or a consignment guide, checks that source again at posting, and
 * keeps the order's state in step with what was received. The import functions build net rows and
 * hand them to TakeOver, which replaces the purchase's lines. CheckPurchaseSource compares with
 * the database as it is then, since the source may have changed after the import.
 * BookPurchaseSource comes last, because RestateOrder counts the purchase rows already stored.
 */
#include "purchases/purchaseimport.h"

#include "documents/imports.h"
#include "documents/print/printtexts.h"
#include "frame/values/rounding.h"
#include "purchases/openlines.h"
#include "purchases/purchaselines.h"
#include "purchases/supplierdocstate.h"
#include "sales/import/saleimport.h"
#include "sales/salelines.h"

// What was left of a consignment before the stored note, which is being written anew.
static std::vector<TOpenLine> LinesBefore(const TSupplierDoc &note, int guide)
{
    // Sums by source line, since a note may return the same consigned line in several rows.
    std::map<int, long double> own;
    for (const TDocLine &line : note.lines.rows) {
        if (note.consignment == guide)
            own[line.source.line] += line.quantity;
    }
    std::vector<TOpenLine> lines = OpenLines(guide);
    // Takes the note's own returns out, or changing it would count them twice. With 6 returned in
    // all, 4 of them by this note, 2 remain. A line that the note does not touch gets 0 from the
    // map.
    for (TOpenLine &line : lines)
        line.returned -= own[line.line.code];
    return lines;
}

// Without what tied the line to its own document.
static TDocLine Copied(const TDocLine &line)
{
    const QString &shortText = line.shortDescription.isEmpty() ? line.description : line.shortDescription;
    // Several discounts become one: a DiscountFactor of 0.855 gives 14.5. The line's code and
    // source are left at their defaults, and only an eco tax keeps its parent, so that it stays
    // tied to its article.
    return {.article = line.article,
            .batch = line.batch,
            .reference = line.reference,
            .description = line.description.left(LineDescriptionSize),
            .shortDescription = shortText.left(ShortDescriptionSize),
            .unit = line.unit,
            .quantity = line.IsText() ? 0 : line.quantity,
            .price = line.price,
            .subTotal = line.subTotal,
            .discounts = {VarRound(100 - DiscountFactor(line) * 100, 10)},
            .vat = {line.vat.rate},
            .withholding = line.withholding,
            .movesStock = line.movesStock,
            .kind = line.IsEcoTax() ? TLineKind::Tax : TLineKind::Own,
            .ecoTax = line.ecoTax,
            .tie = {line.tie.id, line.IsEcoTax() ? line.tie.parent : 0}};
}

// Expects rows with net prices, and replaces whatever lines the purchase had.
static void TakeOver(TPurchase &purchase, const QString &heading, std::vector<TDocLine> rows)
{
    TDocLines &lines = purchase.doc.lines;
    rows.insert(rows.begin(), {.description = heading, .shortDescription = heading.left(ShortDescriptionSize)});
    TDocLines net{std::move(rows), lines.pricing};
    // The rows are net whatever the purchase uses. Marking them so first lets WithVAT add the tax
    // once, and only where the purchase includes it.
    net.pricing.includesVAT = false;
    // The source may have another exchange rate.
    for (TDocLine &line : net.rows) {
        line.price = net.pricing.InBoth(line.price.first);
        line.subTotal = net.pricing.InBoth(line.subTotal.first);
    }
    lines = lines.pricing.includesVAT ? WithVAT(net) : net;
    purchase.doc.movesStock = true;
    // IsConsigned relies on this flag to hold returned quantities to what is open.
    purchase.imported = true;
}

void ImportOrder(TPurchase &purchase, int order)
{
    const auto doc = LoadClientDoc(order);
    if (!doc)
        return;
    std::vector<TDocLine> rows;
    for (const TDocLine &ordered : doc->lines.rows) {
        // A line with nothing imported is kept even when its quantity is 0 or negative, which the
        // second comparison alone would take as complete.
        const bool hasCome = ordered.imported != 0 && ordered.imported >= ordered.quantity;
        if (ordered.HasNoText() || hasCome)
            continue;
        TDocLine &line = rows.emplace_back(Copied(ordered));
        // An order has moved nothing, so its lines cannot tell.
        line.movesStock = ArticleMovesStock(line.article);
        // Of 10 ordered with 4 received, 6 are left. The total is worked out with the order's
        // pricing, because the price is still the order's until TakeOver converts it.
        if (ordered.imported != 0) {
            line.quantity = VarRound(ordered.quantity - ordered.imported, LineDecimals);
            Faz_Total(line, doc->lines.pricing);
        }
    }
    purchase.doc.order = order;
    purchase.doc.project =
        ImportedProject(purchase.doc.project, InvoicingPreferences().purchases.project, doc->project);
    TakeOver(purchase, "Nota Encomenda nº " + QString::number(doc->issue.number), rows);
}

void ImportConsignment(TPurchase &purchase, int guide)
{
    const auto doc = LoadSupplierDocHeader(guide);
    if (!doc)
        return;
    std::vector<TDocLine> rows;
    for (const TOpenLine &consigned : LinesBefore(purchase.loaded, guide)) {
        TDocLine &line = rows.emplace_back(Copied(consigned.line));
        // The source line is what later ties the return to the guide, and PutPurchaseLine cuts the
        // quantity to the open amount. That amount never starts below 0, even if more was returned
        // than consigned.
        line.source = {.line = consigned.line.code, .open = std::max(0.0L, consigned.Left())};
        // Quantity and subtotal are cleared together, so a line that the user leaves alone adds
        // nothing.
        line.quantity = 0;
        line.subTotal = {};
    }
    purchase.doc.consignment = guide;
    TakeOver(purchase, "Guia Consignação nº " + QString::number(doc->number), rows);
}

// One text for each article of the source that was not taken in full.
static QStringList MissingGoods(const TDocLines &ordered, const TDocLines &delivered)
{
    constexpr int MostNamed = 8;
    // Counts by article and not by line, as a delivery may split or join the lines of the order.
    std::map<int, long double> missing;
    for (const TDocLine &line : ordered.rows)
        missing[line.article] += line.quantity - line.imported;
    for (const TDocLine &line : delivered.rows)
        missing[line.article] -= line.quantity;
    QStringList texts;
    for (const TDocLine &line : ordered.rows) {
        // The exchange empties the entry, so an article is named once, at its first line. Two
        // lines of 5 with 7 delivered give 3 at the first and nothing at the second.
        const long double quantity = VarRound(std::exchange(missing[line.article], 0), LineDecimals);
        if (line.article > 0 && quantity > 0)
            texts << "• " + line.description.left(ShortDescriptionSize) + ": " + QuantityText(quantity);
    }
    return texts.size() > MostNamed ? texts.first(MostNamed) << "• ..." : texts;
}

bool ConfirmClosingOrder(const TPurchase &purchase, TAsk &ask)
{
    const TSupplierDoc &doc = purchase.doc;
    // An order that this purchase already had when loaded was closed by it, so the user is not
    // asked again.
    if (doc.order == 0 || doc.order == purchase.loaded.order)
        return true;
    const auto order = LoadClientDoc(doc.order);
    const QStringList missing = order ? MissingGoods(order->lines, doc.lines) : QStringList();
    return missing.isEmpty()
           || ask.Confirm("A encomenda fica fechada, embora falte receber:\r\r" + missing.join('\r')
                          + "\r\rO que vier depois regista-se noutro documento, sem importar, ou abrindo de novo a"
                          + " encomenda em \"Estado\".\r\rContinuar?");
}

static TVerdict CheckOrder(const TSupplierDoc &stored, const TSupplierDoc &doc)
{
    const auto order = LoadClientDocHeader(doc.order);
    // The order's own purchase has marked it as received, which must not block a change to that
    // same purchase.
    const bool closedByThis = doc.order == stored.order;
    if (!closedByThis && (!order || order->state == DocState::Cancelled || order->importState == "S"))
        return TRefusal{"A encomenda importada foi entretanto anulada ou recebida noutro documento.", "FlatButton2"};
    // A stored pair of order and supplier is accepted as it is. The supplier is compared once
    // either of them changes.
    if (order && order->client != doc.supplier && !(closedByThis && doc.supplier == stored.supplier))
        return TRefusal{"A encomenda importada é de outro fornecedor.", "FlatButton1"};
    return {};
}

static TVerdict CheckReturns(const TSupplierDoc &stored, const TSupplierDoc &note)
{
    const auto refuse = [](const QString &text) { return TRefusal{text, "FlatButton2"}; };
    const auto guide = LoadSupplierDocHeader(note.consignment);
    if (!guide || guide->state == DocState::Cancelled || guide->supplier != note.supplier)
        return refuse("A guia de consignação importada foi anulada ou é de outro fornecedor.");
    std::map<int, TOpenLine> consigned;
    // Without the stored note's own returns, so that saving it again is not refused for what it
    // returned before.
    for (const TOpenLine &line : LinesBefore(stored, note.consignment))
        consigned[line.line.code] = line;
    for (const TDocLine &line : note.lines.rows) {
        if (!line.Counts() || line.IsEcoTax() || line.source.line == 0)
            continue;
        const auto found = consigned.find(line.source.line);
        // An edit gives lines new codes.
        if (found == consigned.end())
            return refuse(
                "A guia de consignação importada foi entretanto alterada.\r\rApague as linhas e volte a importá-la.");
        // A reference, because the returned amount is raised below. A second row from the same
        // consigned line is then measured against what the first one left.
        TOpenLine &open = found->second;
        const QString name = '"' + line.shortDescription + '"';
        if (open.gatherer != 0) {
            return refuse(name + " já está associado a outro documento: "
                          + SupplierDocTitle(LoadSupplierDocHeader(open.gatherer).value())
                          + ".\r\rO que já foi faturado devolve-se sem importar a guia.");
        }
        if (VarRound(line.quantity, LineDecimals) > open.Left()) {
            return refuse("De " + name + " só restam " + QuantityText(std::max(0.0L, open.Left())) + " por devolver ("
                          + SupplierDocTitle(*guide) + ").");
        }
        open.returned += line.quantity;
    }
    return {};
}

TVerdict CheckPurchaseSource(const TSupplierDoc &stored, const TSupplierDoc &doc)
{
    // A consignment goes first: where it is set, the order is not checked.
    if (doc.consignment != 0)
        return CheckReturns(stored, doc);
    return doc.order != 0 ? CheckOrder(stored, doc) : TVerdict();
}

// An article, or the text of goods that have none.
using TGoods = std::pair<int, QString>;

static TGoods GoodsOf(const TDocLine &line)
{
    // Cut to the same length as in Copied, so that goods without an article still match their
    // order line after the import.
    return {line.article, line.article > 0 ? QString() : line.description.left(LineDescriptionSize)};
}

// Nothing at all when no purchase was made of it.
static std::map<TGoods, long double> ReceivedOf(int order)
{
    std::map<TGoods, long double> received;
    // DOC_REF holds the order's code with its sign turned. Payments and cancelled documents are
    // left out because they bring no goods.
    for (const TRow &row :
         ReadRows("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_FORN WHERE DOC_REF = :ENCOMENDA"
                  " AND CODIGO_TIPO + 0 <> :PAGAMENTO AND CODIGO_ESTADO <> :ANULADO",
                  {{"ENCOMENDA", -order}, {"PAGAMENTO", SupplierType::Payment}, {"ANULADO", DocState::Cancelled}})) {
        const TSupplierDoc purchase = LoadSupplierDoc(row.Int("CODIGO_DOCUMENTO")).value();
        for (const TDocLine &line : purchase.lines.rows)
            received[GoodsOf(line)] += line.quantity;
    }
    return received;
}

void RestateOrder(int code)
{
    const auto order = LoadClientDoc(code);
    if (!order || order->state == DocState::Cancelled)
        return;
    std::map<TGoods, long double> received = ReceivedOf(code);
    // A closed order with purchases counts as received in full even if goods are missing. One that
    // was closed without a purchase does not.
    const bool closedByImport = !received.empty() && order->state == DocState::Closed;
    bool hasCome = false;
    bool isLeft = false;
    for (const TDocLine &line : order->lines.rows) {
        // Skipping negative quantities also keeps std::clamp valid, as its upper limit may not lie
        // below the lower one.
        if (line.IsText() || line.quantity < 0)
            continue;
        long double &rest = received[GoodsOf(line)];
        // Hands what came to the lines in their order: 7 received against two lines of 5 gives 5
        // and 2. Taking it off the shared rest keeps the same goods from counting twice.
        const long double taken = VarRound(std::clamp(rest, 0.0L, line.quantity), LineDecimals);
        rest -= taken;
        hasCome |= taken > 0;
        isLeft |= taken < line.quantity;
        if (taken != line.imported)
            UpdateRow("DOC_DUMP_CLI", {{"CODIGO_DUMP", line.code}}, {{"QUANT_IMPORT", taken}});
    }
    UpdateRow("DOC_CAB_CLI", {{"CODIGO_DOCUMENTO", code}},
              {{"DCC_IMPORTED", closedByImport ? "S" : ImportStateOf(hasCome, isLeft)}});
}

static void SetOrderState(int order, TDocState state)
{
    ExecSQL(
        "UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = :ESTADO WHERE CODIGO_DOCUMENTO = :DOC AND CODIGO_ESTADO <> :ANULADO",
        {{"DOC", order}, {"ESTADO", state}, {"ANULADO", DocState::Cancelled}});
}

void BookPurchaseSource(const TSupplierDoc &stored, const TSupplierDoc &doc)
{
    const bool changed = doc.order != stored.order;
    // The former order is opened before it is restated, because RestateOrder reads the state and
    // would mark a closed one as received.
    if (stored.order != 0 && changed) {
        SetOrderState(stored.order, DocState::Open);
        RestateOrder(stored.order);
    }
    if (doc.order != 0) {
        // Closed only when the order is new to this purchase, so one that was opened again stays
        // open when the purchase is changed.
        if (changed)
            SetOrderState(doc.order, DocState::Closed);
        // Restated even for the same order, since the quantities of the purchase may have changed.
        RestateOrder(doc.order);
    }
}
