#include "purchases/purchasedoubts.h"

#include "documents/print/printtexts.h"
#include "frame/values/rounding.h"

static void AddMoves(std::map<int, long double> &moves, const TSupplierDoc &doc, int sign)
{
    if (!doc.movesStock || doc.gathers)
        return;
    for (const TDocLine &line : doc.lines.rows) {
        if (line.movesStock && line.article > 0)
            moves[line.article] += BringsGoodsIn(doc.type) ? sign * line.quantity : -sign * line.quantity;
    }
}

QString ShortagesAfter(const TSupplierDoc &before, const TSupplierDoc &after)
{
    std::map<int, long double> moves;
    AddMoves(moves, before, -1);
    AddMoves(moves, after, 1);
    QString shortages;
    for (const auto &[article, quantity] : moves) {
        if (VarRound(quantity, LineDecimals) >= 0)
            continue;
        const auto row =
            ReadRow("SELECT DESCRICAO, STOCK_EXISTENTE FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO AND ART_STK_NEG = 'N'",
                    {{"ARTIGO", article}});
        const long double left = row ? VarRound(row->Number("STOCK_EXISTENTE") + quantity, LineDecimals) : 0;
        if (left < 0) {
            shortages += "• O stock do artigo \"" + row->Text("DESCRICAO") + "\" fica em " + QuantityText(left)
                         + " (rotura não permitida).\r\r";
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
    if (doc.totals.total.first == 0)
        warnings << "• O total do documento é 0: não fica nada por pagar.";
    return warnings.isEmpty() ? QString() : warnings.join("\r\r") + "\r\r";
}

TVerdict ConfirmDoubts(const TPurchase &purchase, TAsk &ask)
{
    const TSupplierDoc &doc = purchase.doc;
    QString doubts = ShortagesAfter(purchase.loaded, doc);
    if (IsOneOf(doc.type, SupplierType::Invoicing))
        doubts += UnpricedWarnings(doc);
    if (doubts.isEmpty() || ask.Confirm(doubts + "Guardar mesmo assim?", TAsk::Preset::No))
        return {};
    return TRefusal{{}, "FlatButton2"};
}
