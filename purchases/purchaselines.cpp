/*
 * Builds the lines of a purchase and keeps them consistent as the user adds, changes or deletes
 * them. Carrega_Artigo makes a line from an article's card, and PutPurchaseLine checks it before
 * it goes into the document along with its recycling taxes. Totals are worked out last, after
 * price, VAT and quantity are settled. Deletions go through DeletePurchaseLine, which also lets go
 * of the imported source.
 */
#include "purchases/purchaselines.h"

#include "documents/linefamilies.h"
#include "documents/linerules.h"
#include "documents/print/printtexts.h"
#include "frame/data/batchname.h"
#include "frame/start/session.h"

TDocLine NewPurchaseLine(const TPurchase &purchase)
{
    return {.quantity = 1, .discounts = {purchase.supplier.discount}, .vat = {CompanyVAT().rate}};
}

// The names go straight into SQL and are also looked up in the row that Carrega_Artigo reads, so
// its query must select each of them.
QString ReferenceColumn(TReferenceKind kind)
{
    switch (kind) {
    case TReferenceKind::Supplier: return "REFERENCIA_FORNECEDOR";
    case TReferenceKind::Barcode: return "REFERENCIA_COD_BARRAS";
    case TReferenceKind::Batch: return "REFERENCIA_LOTE";
    default: return "REFERENCIA";
    }
}

std::optional<TDocLine> Carrega_Artigo(const TPurchase &purchase, const TArticleKey &key,
                                       std::optional<long double> labelled)
{
    constexpr int ReferenceSize = 30;
    const auto article = ReadRow(
        "SELECT A.REFERENCIA, A.REFERENCIA_FORNECEDOR, A.REFERENCIA_COD_BARRAS, A.DESCRICAO, A.DESCRICAO_ABREVIADA,"
        " A.RET_FONTE_FORN, A.ULTIMO_PRECO_CUSTO1, A.MOVIMENTA_STOCK, L.ID_LOTES_DUMP, L.REFERENCIA_LOTE, "
            + QString(BatchName) + " AS LOTE_ALL, U.UNIDADE, I.IVA_TAX FROM ARTIGOS A"
            + " LEFT JOIN LOTES_DUMP L ON L.ID_LOTES_DUMP = :LOTE AND L.ID_ARTIGO + 0 = A.ID_ARTIGO"
            + " LEFT JOIN UNIDADES U ON U.ID_UNIDADE = A.CODIGO_UNIDADE"
            + " LEFT JOIN IVAS I ON I.IVA_ID = A.ART_IVA_ID WHERE A.ID_ARTIGO = :ARTIGO",
        {{"ARTIGO", key.article}, {"LOTE", key.batch}});
    if (!article)
        return {};

    const TPricing &pricing = purchase.doc.lines.pricing;
    const QString batchText = article->Text("LOTE_ALL").isEmpty() ? QString() : " - " + article->Text("LOTE_ALL");
    TDocLine line = NewPurchaseLine(purchase);
    line.article = key.article;
    // Taken from the joined row and not from the key, so a batch of another article is not
    // accepted.
    line.batch = article->Int("ID_LOTES_DUMP");
    line.reference = article->Text(ReferenceColumn(purchase.doc.referenceKind)).left(ReferenceSize);
    line.description = (article->Text("DESCRICAO") + batchText).left(LineDescriptionSize);
    line.shortDescription = (article->Text("DESCRICAO_ABREVIADA") + batchText).left(ShortDescriptionSize);
    line.unit = article->Text("UNIDADE");
    // Without a rate on the card, the company's stays. This must come before the price, which uses
    // the VAT factor.
    if (!article->IsNull("IVA_TAX"))
        line.vat.rate = article->Number("IVA_TAX");
    if (!pricing.includesVAT)
        line.withholding = article->Number("RET_FONTE_FORN");
    const long double cost = article->Number("ULTIMO_PRECO_CUSTO1");
    // A price from a label wins over the cost and keeps the supplier's discount.
    if (labelled) {
        line.price = pricing.InBoth(*labelled);
    } else if (purchase.atCostPrice && cost != 0) {
        // The cost is net: 10 at 23 % enters as 12.30 where the purchase includes VAT.
        line.price = pricing.InBoth(PriceFromCost(cost * (pricing.includesVAT ? line.vat.Factor() : 1), pricing));
        // The cost is what was left after the supplier's discount.
        line.discounts = {};
    }
    line.movesStock = purchase.doc.movesStock && article->Flag("MOVIMENTA_STOCK");
    Faz_Total(line, pricing);
    return line;
}

bool IsConsigned(const TPurchase &purchase, const TDocLine &line)
{
    return purchase.imported && purchase.doc.consignment != 0 && line.source.line != 0;
}

static TVerdict CheckVATRate(TDocLine &line, TVATAsk &ask)
{
    // A line of text needs no rate. For others the rate must exist in the company's table, or the
    // user has to choose one.
    if (line.IsText()
        || RowExists("SELECT 1 FROM IVAS WHERE ID_EMPRESA = :EMPRESA AND IVA_TAX = :TAXA",
                     {{"EMPRESA", CurrentCompanyId()}, {"TAXA", line.vat.rate}}))
        return {};
    const auto chosen = ReadVATRate(ask.ChooseVATRate(line.vat.rate));
    if (!chosen)
        return TRefusal{"É obrigatório indicar uma taxa de IVA", "IVA"};
    line.vat = {chosen->rate};
    return {};
}

static TVerdict CheckPurchaseLine(const TPurchase &purchase, TDocLine &line, TVATAsk &ask)
{
    const TPricing &pricing = purchase.doc.lines.pricing;
    ConfirmHugeValues(line, ask);
    if (line.article == 0) {
        line.reference.clear();
        line.movesStock = false;
    }
    if (line.description.trimmed().isEmpty())
        line.description = line.shortDescription;
    LimitPercentages(line);
    if (const TVerdict refusal = CheckVATRate(line, ask))
        return refusal;
    // The quantity is kept positive, so only the price can make a line negative.
    line.quantity = std::abs(line.quantity);
    if (line.price.first < 0)
        line.withholding = 0;
    // Works the second currency out again from the first, as only the first may have been typed.
    line.price = pricing.InBoth(line.price.first);
    const bool consigned = IsConsigned(purchase, line);
    // Cut before the total is worked out, so that the two agree.
    if (consigned && line.quantity > line.source.open) {
        line.quantity = line.source.open;
        ask.Tell("Deste artigo só há " + QuantityText(line.quantity) + " à consignação: fica essa quantidade.");
    }
    Faz_Total(line, pricing);
    return {};
}

static std::vector<TDocLine> TaxLinesOf(TDocLine &line, const TPricing &pricing)
{
    // IS DISTINCT FROM also lets through an article whose PRODUTOR is null, which a plain
    // comparison would drop.
    if (!RowExists("SELECT 1 FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO AND PRODUTOR IS DISTINCT FROM 'S'",
                   {{"ARTIGO", line.article}}))
        return {};
    std::vector<TDocLine> taxes = EcoTaxLines(line.article, line.quantity, pricing);
    for (TDocLine &tax : taxes) {
        TieTo(tax, line);
        tax.shortDescription.truncate(ShortDescriptionSize);
    }
    return taxes;
}

TVerdict PutPurchaseLine(TPurchase &purchase, int row, TDocLine line, TVATAsk &ask)
{
    TDocLines &lines = purchase.doc.lines;
    if (const TVerdict refusal = CheckPurchaseLine(purchase, line, ask))
        return refusal;
    // A row past the end means a new line. An existing one keeps its tax lines, whose quantities
    // are brought up to date instead of being added again.
    if (row < int(lines.rows.size())) {
        lines.rows[size_t(row)] = line;
        SetEcoTxQt(lines, row);
        return {};
    }
    // Before the line is stored, because tying the taxes takes the line by reference and the
    // stored copy must carry the same tie.
    const std::vector<TDocLine> taxes = TaxLinesOf(line, lines.pricing);
    lines.rows.push_back(line);
    lines.rows.insert(lines.rows.end(), taxes.begin(), taxes.end());
    return {};
}

void DeletePurchaseLine(TPurchase &purchase, int row)
{
    RemoveLine(purchase.doc.lines, row);
    if (!purchase.doc.lines.rows.empty())
        return;
    // With the last line gone, the purchase is free for another source or for lines by hand.
    purchase.doc.order = purchase.doc.consignment = 0;
    purchase.imported = false;
}

void DeleteBlankLines(TPurchase &purchase)
{
    const std::vector<TDocLine> &rows = purchase.doc.lines.rows;
    // From the end, so that a deletion does not shift the rows still to be looked at.
    for (int row = int(rows.size()) - 1; row >= 0; --row) {
        if (rows[size_t(row)].IsBlank())
            DeletePurchaseLine(purchase, row);
    }
}
