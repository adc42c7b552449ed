/*
 * Adds up what a sale takes from stock and compares it with what there is. CheckStock gets the
 * sums from Demand and hands each article or batch to Warn, which reads its figures and words the
 * shortage or the minimum reached.
 */
#include "sales/salestock.h"

#include "frame/company/alertsettings.h"
#include "frame/values/rounding.h"
#include "platform/text/mask.h"

static long double Rounded(long double quantity)
{
    // Keeps the traces of binary sums, such as 0.1 + 0.2 against 0.3, from passing for a shortage.
    return VarRound(quantity, 5);
}

static QString UnitsOf(long double quantity, const TDocLine &line)
{
    return '"' + FormatMask("0.#####", quantity) + "\" unidades do artigo \"" + line.description + '"';
}

// By article and batch. Batch 0 is the article's whole stock, on which all its lines draw.
static std::map<std::pair<int, int>, long double> Demand(const TSale &sale)
{
    std::map<std::pair<int, int>, long double> demand;
    const auto add = [&demand](const TDocLines &lines, int sign) {
        for (const TDocLine &line : lines.rows) {
            if (!line.movesStock)
                continue;
            demand[{line.article, 0}] += sign * line.quantity;
            if (line.batch != 0)
                demand[{line.article, line.batch}] += sign * line.quantity;
        }
    };
    add(sale.doc.lines, 1);
    // The stock already lacks what the loaded lines took. A line changed from 5 to 7 therefore
    // asks for 2 more.
    add(sale.loaded.lines, -1);
    return demand;
}

static void Warn(TStockWarnings &warnings, const TDocLine &line, long double demand)
{
    const auto article = ReadRow(
        "SELECT A.STOCK_EXISTENTE, A.STOCK_MINIMO, A.ART_STK_NEG, L.LOTE_QTD FROM ARTIGOS A"
        " LEFT JOIN LOTES_DUMP L ON L.ID_LOTES_DUMP = :LOTE"
        " WHERE A.ID_ARTIGO = :ARTIGO",
        {{"ARTIGO", line.article}, {"LOTE", line.batch}});
    if (!article)
        return;
    const long double available = Rounded(article->Number(line.batch != 0 ? "LOTE_QTD" : "STOCK_EXISTENTE"));
    const long double minimum = Rounded(article->Number("STOCK_MINIMO"));
    if (available < Rounded(demand)) {
        // Only "N" on the article's card forbids the sale; any other value leaves it at a warning.
        const bool forbidden = article->Text("ART_STK_NEG") == "N";
        warnings.forbidden |= forbidden;
        warnings.text +=
            "• Existem apenas " + UnitsOf(available, line) + (forbidden ? " (rotura não permitida)" : "") + ".\r\r";
    } else if (line.batch == 0 && minimum > 0 && minimum >= Rounded(available - demand)
               && GetAlertSettings().value(MinimumStockWarning) != "0") {
        warnings.text += "• Atingido o stock mínimo de " + UnitsOf(minimum, line) + ".\r\r";
    }
}

TStockWarnings CheckStock(const TSale &sale, bool typeMovesStock)
{
    TStockWarnings warnings;
    // Orders are checked even where their type moves no stock.
    if (sale.IsTemplate() || BringsGoodsIn(sale.Type()) || (!typeMovesStock && sale.Type() != ClientType::Order))
        return warnings;
    auto demand = Demand(sale);
    for (const TDocLine &line : sale.doc.lines.rows) {
        if (!line.movesStock || line.IsText())
            continue;
        // Taking the entry out makes several lines of one article give one warning, with their
        // whole sum. A line with a batch is checked against that batch alone.
        if (const auto unchecked = demand.extract({line.article, line.batch}))
            Warn(warnings, line, unchecked.mapped());
    }
    return warnings;
}
