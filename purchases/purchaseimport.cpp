#include "purchases/purchaseimport.h"

#include "documents/print/printtexts.h"
#include "frame/values/rounding.h"
#include "purchases/purchaselines.h"
#include "purchases/supplierdocstate.h"
#include "sales/salelines.h"

// A returned line does not name the line of its guide, so returns count by what the goods are.
using TGoods = std::tuple<int, int, QString>;

static TGoods GoodsOf(const TDocLine &line)
{
    return {line.article, line.batch, line.article == 0 ? line.description : QString()};
}

static std::map<TGoods, long double> ReturnedByOthers(int guide, int note)
{
    std::map<TGoods, long double> returned;
    for (const int other : ReturnNotesOf(guide)) {
        if (other == note)
            continue;
        const TSupplierDoc doc = LoadSupplierDoc(other).value();
        for (const TDocLine &line : doc.lines.rows)
            returned[GoodsOf(line)] += line.quantity;
    }
    return returned;
}

// Without what tied the line to its own document.
static TDocLine Copied(const TDocLine &line)
{
    const QString &shortText = line.shortDescription.isEmpty() ? line.description : line.shortDescription;
    return {.article = line.article,
            .batch = line.batch,
            .reference = line.reference,
            .description = line.description.left(LineDescriptionSize),
            .shortDescription = shortText.left(ShortDescriptionSize),
            .unit = line.unit,
            .quantity = line.quantity,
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

static void TakeOver(TPurchase &purchase, int source, const QString &heading, std::vector<TDocLine> rows)
{
    TDocLines &lines = purchase.doc.lines;
    rows.insert(rows.begin(), {.description = heading, .shortDescription = heading.left(ShortDescriptionSize)});
    TDocLines net{std::move(rows), lines.pricing};
    net.pricing.includesVAT = false;
    lines = lines.pricing.includesVAT ? WithVAT(net) : net;
    purchase.doc.source = source;
    purchase.doc.movesStock = true;
    purchase.imported = true;
}

void ImportOrder(TPurchase &purchase, int order)
{
    const auto doc = LoadClientDoc(order);
    if (!doc)
        return;
    std::vector<TDocLine> rows;
    for (const TDocLine &ordered : doc->lines.rows) {
        if (ordered.HasNoText())
            continue;
        TDocLine &line = rows.emplace_back(Copied(ordered));
        // An order has moved nothing, so its lines cannot tell.
        line.movesStock = ArticleMovesStock(line.article);
    }
    TakeOver(purchase, -order, "Nota Encomenda nº " + QString::number(doc->issue.number), rows);
}

void ImportConsignment(TPurchase &purchase, int guide)
{
    const auto doc = LoadSupplierDoc(guide);
    if (!doc)
        return;
    auto returned = ReturnedByOthers(guide, purchase.doc.code);
    std::vector<TDocLine> rows;
    for (const TDocLine &consigned : doc->lines.rows) {
        long double &unplaced = returned[GoodsOf(consigned)];
        const long double gone = std::min(unplaced, consigned.quantity);
        unplaced -= gone;
        TDocLine &line = rows.emplace_back(Copied(consigned));
        line.source = {.line = consigned.code, .open = VarRound(consigned.quantity - gone, LineDecimals)};
        line.quantity = 0;
        line.subTotal = {};
    }
    TakeOver(purchase, guide, "Guia Consignação nº " + QString::number(doc->number), rows);
}

// One text for each article of the source that was not taken in full.
static QStringList MissingGoods(const TDocLines &ordered, const TDocLines &delivered)
{
    constexpr int MostNamed = 8;
    std::map<int, long double> missing;
    for (const TDocLine &line : ordered.rows)
        missing[line.article] += line.quantity;
    for (const TDocLine &line : delivered.rows)
        missing[line.article] -= line.quantity;
    QStringList texts;
    for (const TDocLine &line : ordered.rows) {
        const long double quantity = VarRound(std::exchange(missing[line.article], 0), LineDecimals);
        if (line.article > 0 && quantity > 0)
            texts << "• " + line.description.left(ShortDescriptionSize) + ": " + QuantityText(quantity);
    }
    return texts.size() > MostNamed ? texts.first(MostNamed) << "• ..." : texts;
}

static bool ConfirmShortDelivery(const TSupplierDoc &doc, TAsk &ask)
{
    const auto order = LoadClientDoc(-doc.source);
    const QStringList missing = order ? MissingGoods(order->lines, doc.lines) : QStringList();
    return missing.isEmpty()
           || ask.Confirm("A encomenda fica fechada, embora falte receber:\r\r" + missing.join('\r')
                          + "\r\rO que vier depois regista-se noutro documento, sem importar.\r\rContinuar?");
}

static bool ConfirmShortReturn(const TSupplierDoc &note, TAsk &ask)
{
    const auto guide = LoadSupplierDoc(note.source);
    const QStringList kept =
        guide && guide->state == DocState::Open ? MissingGoods(guide->lines, note.lines) : QStringList();
    return kept.isEmpty()
           || ask.Confirm(
               "A guia de consignação não aceita mais devoluções depois desta, e ainda fica com:\r\r" + kept.join('\r')
               + "\r\rAo associar a guia à fatura do fornecedor, o que se devolveu é descontado.\r\rContinuar?");
}

bool ConfirmClosingSource(const TPurchase &purchase, TAsk &ask)
{
    const TSupplierDoc &doc = purchase.doc;
    if (doc.source == 0 || doc.source == purchase.loaded.source)
        return true;
    return doc.source < 0 ? ConfirmShortDelivery(doc, ask) : ConfirmShortReturn(doc, ask);
}

static TVerdict CheckOrder(int code)
{
    const auto order = LoadClientDocHeader(code);
    if (order && order->state != DocState::Cancelled && order->importState != "S")
        return {};
    return TRefusal{"A encomenda importada foi entretanto anulada ou recebida noutro documento.", "FlatButton2"};
}

static TVerdict CheckReturns(const TSupplierDoc &note)
{
    const auto guide = LoadSupplierDoc(note.source);
    if (!guide || guide->state == DocState::Cancelled || guide->supplier != note.supplier)
        return TRefusal{"A guia de consignação importada foi anulada ou é de outro fornecedor.", "FlatButton2"};
    std::map<TGoods, long double> consigned;
    for (const TDocLine &line : guide->lines.rows) {
        if (line.Counts() && !line.IsEcoTax())
            consigned[GoodsOf(line)] += line.quantity;
    }
    auto returned = ReturnedByOthers(note.source, note.code);
    for (const TDocLine &line : note.lines.rows) {
        const TGoods goods = GoodsOf(line);
        if (!line.Counts() || !consigned.contains(goods))
            continue;
        const long double left = VarRound(consigned[goods] - returned[goods], LineDecimals);
        if (VarRound(line.quantity, LineDecimals) > left) {
            return TRefusal{"De \"" + line.shortDescription + "\" só restam " + QuantityText(std::max(0.0L, left))
                                + " por devolver (" + SupplierDocTitle(*guide) + ").",
                            "FlatButton2"};
        }
        returned[goods] += line.quantity;
    }
    return {};
}

TVerdict CheckPurchaseSource(const TSupplierDoc &stored, const TSupplierDoc &doc)
{
    if (doc.source > 0)
        return CheckReturns(doc);
    return doc.source < 0 && doc.source != stored.source ? CheckOrder(-doc.source) : TVerdict();
}

static void NoteSource(int source, bool taken)
{
    if (source > 0) {
        UpdateSupplierDocState(source);
    } else if (source < 0) {
        ExecSQL(
            "UPDATE DOC_CAB_CLI SET CODIGO_ESTADO = :ESTADO, DCC_IMPORTED = :IMPORTADA"
            " WHERE CODIGO_DOCUMENTO = :DOC AND CODIGO_ESTADO <> :ANULADO",
            {{"DOC", -source},
             {"ESTADO", taken ? DocState::Closed : DocState::Open},
             {"IMPORTADA", taken},
             {"ANULADO", DocState::Cancelled}});
    }
}

void BookPurchaseSource(const TSupplierDoc &stored, const TSupplierDoc &doc)
{
    if (doc.source == stored.source)
        return;
    NoteSource(stored.source, false);
    NoteSource(doc.source, true);
}
