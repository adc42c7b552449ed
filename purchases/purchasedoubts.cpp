/*
 * Collects what looks like a slip in a purchase about to be saved and puts it to the user as one
 * question. ConfirmDoubts joins the texts of the other functions, and a no, which is the preset
 * answer, becomes a refusal that names a control. Stock is judged by the difference between the
 * loaded document and the present one, prices by the article's card, and typed totals by those of
 * the lines. So purchase.computed must already hold the totals of the present lines. The checks
 * only read the database.
 */
#include "purchases/purchasedoubts.h"

#include "documents/print/printtexts.h"
#include "frame/company/company.h"
#include "frame/data/batchname.h"
#include "frame/start/session.h"
#include "frame/values/period.h"
#include "frame/values/rounding.h"
#include "platform/text/mask.h"

// By article and batch. Batch 0 is the article's whole stock.
using TMoves = std::map<std::pair<int, int>, long double>;

// The sign is -1 to take a document back and 1 to apply it. Adding both documents to one map
// leaves the net change.
static void AddMoves(TMoves &moves, const TSupplierDoc &doc, int sign)
{
    if (!doc.movesStock || doc.gathers)
        return;
    for (const TDocLine &line : doc.lines.rows) {
        if (!line.movesStock || line.article <= 0)
            continue;
        // A type that does not bring goods in turns the sign: 3 units on it count as -3 when it is
        // applied.
        const long double quantity = BringsGoodsIn(doc.type) ? sign * line.quantity : -sign * line.quantity;
        moves[{line.article, 0}] += quantity;
        // A batch counts twice, under its own key and under batch 0, because each is compared with
        // a stock of its own.
        if (line.batch != 0)
            moves[{line.article, line.batch}] += quantity;
    }
}

QString ShortagesAfter(const TSupplierDoc &before, const TSupplierDoc &after)
{
    TMoves moves;
    AddMoves(moves, before, -1);
    AddMoves(moves, after, 1);
    QString shortages;
    for (const auto &[goods, quantity] : moves) {
        // Only goods that fall are looked up. A receipt changed from 10 to 4 gives -6, and with 5
        // in stock that leaves -1. Rounding drops the remains of floating-point sums.
        if (VarRound(quantity, LineDecimals) >= 0)
            continue;
        const auto &[article, batch] = goods;
        // Where no batch row joins, COALESCE falls back to the stock of the whole article.
        const auto row = ReadRow("SELECT A.DESCRICAO, A.ART_STK_NEG, COALESCE(L.LOTE_QTD, A.STOCK_EXISTENTE) AS HA, "
                                     + QString(BatchName) + " AS LOTE FROM ARTIGOS A"
                                     + " LEFT JOIN LOTES_DUMP L ON L.ID_LOTES_DUMP = :LOTE WHERE A.ID_ARTIGO = :ARTIGO",
                                 {{"ARTIGO", article}, {"LOTE", batch}});
        // An article that is not found counts as 0 left, so it gives no warning.
        const long double left = row ? VarRound(row->Number("HA") + quantity, LineDecimals) : 0;
        const bool forbidden = left < 0 && row->Text("ART_STK_NEG") == "N";
        // A batch below 0 is told in any case, the whole stock only where ART_STK_NEG is "N".
        if (left < 0 && (batch != 0 || forbidden)) {
            shortages += "• O " + (batch != 0 ? "lote \"" + row->Text("LOTE") + '"' : QString("stock"))
                         + " do artigo \"" + row->Text("DESCRICAO") + "\" fica em " + QuantityText(left)
                         + (forbidden ? " (rotura não permitida)" : "") + ".\r\r";
        }
    }
    return shortages;
}

static QString UnpricedWarnings(const TSupplierDoc &doc)
{
    constexpr int MostNamed = 8;
    QStringList warnings;
    for (const TDocLine &line : doc.lines.rows) {
        if (line.Counts() && line.price.first == 0)
            warnings << "• A linha \"" + line.description + "\" não tem preço.";
    }
    if (warnings.size() > MostNamed)
        warnings = warnings.first(MostNamed) << "• ...";
    // Added after the cut to eight names, so the dots never swallow this warning.
    if (doc.totals.total.first == 0)
        warnings << "• O total do documento é 0: não fica nada por pagar.";
    return warnings.isEmpty() ? QString() : warnings.join("\r\r") + "\r\r";
}

// The cursor waits for the price first. With a quantity there the total is right, but not the stock and the cost.
static QString SwappedWarnings(const TDocLines &lines)
{
    QString warnings;
    for (const TDocLine &line : lines.rows) {
        // The net price of one unit, as the cost is net too. Lines that do not count get 0 and
        // skip the division.
        const long double price = line.Counts() ? LineSums(line, lines.pricing).net / line.quantity : 0;
        // MAX without GROUP BY gives one row even when no article matches, so value() also holds
        // for lines of text.
        const TRow article = ReadRow(
                                 "SELECT MAX(A.ULTIMO_PRECO_CUSTO1) AS CUSTO, MAX(P.PRECO_MOEDA1) AS VENDA"
                                 " FROM ARTIGOS A LEFT JOIN PRECARIOS P ON P.CODIGO_PRECO = A.ID_ARTIGO"
                                 " WHERE A.ID_ARTIGO = :ARTIGO",
                                 {{"ARTIGO", line.article}})
                                 .value();
        const long double cost = article.Number("CUSTO");
        const long double sale = article.Number("VENDA") / (Company().pricesIncludeVAT ? line.vat.Factor() : 1);
        // From one purchase to the next, few prices change by half.
        const auto isNearCost = [cost](long double amount) { return amount >= cost / 1.5 && amount <= cost * 1.5; };
        // Hardly any article costs less than a quarter of what it is sold for, or more.
        const auto mayBeFirstCost = [sale](long double amount) { return amount >= sale / 4 && amount <= sale; };
        // With a cost of 12, a quantity of 12 at a price of 1 is told: 12 lies within 8 to 18 and
        // 1 does not. At a price of 11 it is not, since both would fit. Without a cost and with a
        // net sale price of 20, a quantity of 8 at 50 is told: 8 lies within 5 to 20, and 50 is
        // above 20.
        const bool swapped =
            cost > 0 ? price > 0 && isNearCost(line.quantity) && !isNearCost(price)
                     : line.movesStock && line.quantity != 1 && mayBeFirstCost(line.quantity) && price > sale;
        if (swapped)
            warnings += "• A linha \"" + line.description + "\" tem a quantidade " + QuantityText(line.quantity)
                        + " e o preço " + FormatMask(Company().maskPr, line.price.first)
                        + (cost > 0 ? ", e o último preço de custo é " : ", e o preço de venda mais alto é ")
                        + FormatMask(Company().maskPr, cost > 0 ? cost : article.Number("VENDA"))
                        + ". Não estarão trocados?\r\r";
    }
    return warnings;
}

// A supplier's paper differs from its lines by some cents, by postage that nobody typed, by a discount at its foot or
// by deposits, which have no VAT.
static TRefusal TotalsWarning(const TPurchase &purchase)
{
    constexpr long double AFewEuros = 5;
    // The highest rate of income tax that is withheld. A discount after VAT is hardly ever higher.
    constexpr long double MostWithheld = 0.25L;
    const TPurchaseTotals &own = purchase.doc.totals;
    const TPurchaseTotals &computed = purchase.computed;
    const bool charges = computed.total.first != 0;
    // Turns the amounts of a credit positive, so that the same comparisons serve both directions.
    const int sign = (charges ? computed : own).total.first < 0 ? -1 : 1;
    // Adds the withholding back, to compare amounts as they were before it was taken off.
    const auto netOf = [&](const TPurchaseTotals &totals) {
        return sign * (totals.total.first - totals.vat.first + purchase.doc.withholding.first);
    };
    // Lines without VAT are those of an import, which pays it at customs, or there are none.
    const long double taxed = computed.vat.first != 0 ? netOf(computed) : netOf(own) / (1 - MostWithheld);
    const long double highestRate =
        ReadValue("SELECT MAX(IVA_TAX) FROM IVAS WHERE ID_EMPRESA = :EMPRESA", {{"EMPRESA", CurrentCompanyId()}})
            .toDouble();
    // With 100 taxed and a highest rate of 23, typed VAT passes up to 28. Taking the computed VAT
    // when it is higher means that VAT equal to that of the lines is never doubted.
    const long double highestVAT = std::max(taxed * highestRate / 100, sign * computed.vat.first);
    const auto warning = [](const char *amount, const TMoney &typed, const char *control) {
        return TRefusal{QString("• O %1 indicado, %2, não parece certo neste documento.\r\r")
                            .arg(amount, FormatMask(Company().mask1, typed.first)),
                        control};
    };
    if (sign * own.vat.first > highestVAT + AFewEuros)
        return warning("IVA", own.vat, "VALOR_IVA1");
    // A computed net of 100 lets the typed one differ by up to 55. Where the lines come to 0 there
    // is nothing to compare with, and only the VAT is tested.
    return charges && std::abs(netOf(own) - netOf(computed)) > netOf(computed) / 2 + AFewEuros
               ? warning("total", own.total, "VALOR_TOTAL1")
               : TRefusal{{}, "FlatButton2"};
}

TVerdict ConfirmDoubts(const TPurchase &purchase, TAsk &ask)
{
    const TSupplierDoc &doc = purchase.doc;
    const bool isCharge = IsOneOf(doc.type, SupplierType::Invoicing);
    const TRefusal totals = isCharge ? TotalsWarning(purchase) : TRefusal{{}, "FlatButton2"};
    // Only a new purchase is asked about its date, so a later change does not repeat the question.
    const bool isAhead = purchase.IsNew() && doc.issueDate > ServerNow().date();
    const QString date =
        isAhead ? "• A data de emissão, " + DateText(doc.issueDate) + ", é posterior à de hoje.\r\r" : QString();
    // In a correction, the last cost may be the slip itself.
    const QString swapped = purchase.IsNew() ? SwappedWarnings(doc.lines) : QString();
    const QString doubts = date + ShortagesAfter(purchase.loaded, doc) + swapped
                           + (isCharge ? UnpricedWarnings(doc) : QString()) + totals.text;
    if (doubts.isEmpty() || ask.Confirm(doubts + "Guardar mesmo assim?", TAsk::Preset::No))
        return {};
    // The text stays empty because the user has just read the doubts. A date ahead takes
    // precedence over the totals in naming the control.
    return TRefusal{{}, isAhead ? "DocDataEmiss" : totals.control};
}
