/*
 * Holds a sale line to what its article's card allows: discounts up to a maximum, and a
 * description that opens with the card's. One function rewrites the line in place. The other, for
 * a line just typed over, runs the first on a copy and compares the two, so that it can tell the
 * user what changed. Sign, description and discounts are taken in that order, and a call ends at
 * the first that fails.
 */
#include "sales/articlefit.h"

#include "documents/linerules.h"
#include "documents/print/printtexts.h"
#include "sales/salelines.h"

// Of a subscription, say: a discount that the card no longer allows was agreed all the same.
static void KeepAgreedDiscounts(const TSale &sale, const TDocLine &typed, TDocLine &line)
{
    const auto stored = std::ranges::find(sale.loaded.lines.rows, typed.code, &TDocLine::code);
    if (typed.code == 0 || stored == sale.loaded.lines.rows.end() || stored->article != typed.article)
        return;
    // Each discount is judged by itself: a loaded 20 that is still typed comes back, but once it
    // is changed to 25 the limited value stands.
    for (size_t i = 0; i < line.discounts.size(); ++i) {
        if (typed.discounts[i] == stored->discounts[i])
            line.discounts[i] = typed.discounts[i];
    }
}

void FitToArticle(const TSale &sale, TDocLine &line)
{
    const auto article = line.article == 0
                             ? std::nullopt
                             : ReadRow("SELECT DESCRICAO, ART_DESC_MAX FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO",
                                       {{"ARTIGO", line.article}});
    // Copied first, because the limit overwrites the discounts that are compared with the loaded
    // ones afterwards.
    const TDocLine typed = line;
    // What was agreed or charged in its source holds, whatever discount the article allows today.
    LimitPercentages(line, article && !IsImportedLine(sale, line) ? article->Number("ART_DESC_MAX") : 100);
    KeepAgreedDiscounts(sale, typed, line);
    // The tax authority wants an article sold under its own description; words may only be added.
    if (article && !line.description.startsWith(article->Text("DESCRICAO"), Qt::CaseInsensitive))
        line.description = article->Text("DESCRICAO");
}

TVerdict FitTypedLine(const TSale &sale, TDocLine &line, const TDocLine &before)
{
    if (line.quantity < 0 && !IsImportedLine(sale, line)) {
        line.quantity = -line.quantity;
        return TRefusal{"A quantidade não pode ser negativa: a linha fica com " + QuantityText(line.quantity)
                            + ".\r\rPara descontar um sinal, um vale ou uma retoma, escreva o valor negativo."
                            + "\r\rMercadoria devolvida só volta ao stock com uma nota de crédito ou de devolução.",
                        "QUANTIDADE"};
    }
    if (line.article == 0)
        return {};
    TDocLine fitted = line;
    FitToArticle(sale, fitted);
    // A description that the user left alone passes this test even if the card's differs by now.
    if (line.description != before.description && line.description != fitted.description) {
        const QString typed = line.description.trimmed();
        // The mere start of the card's text adds nothing: with "Mesa redonda" on the card, "mesa"
        // gives "Mesa redonda" and "azul" gives "Mesa redonda - azul".
        const bool adds = !fitted.description.startsWith(typed, Qt::CaseInsensitive);
        line.description = (fitted.description + (adds ? " - " + typed : "")).left(LongestLineDescription);
        return TRefusal{
            "A descrição de um artigo começa sempre pela da sua ficha: só se lhe pode acrescentar texto."
            "\r\rA linha fica \""
                + line.description + "\".\r\rNa linha, F2 corrige o texto e Esc repõe o anterior.",
            "DESCRICAO"};
    }
    for (size_t i = 0; i < line.discounts.size(); ++i) {
        if (line.discounts[i] <= fitted.discounts[i])
            continue;
        // All discounts are taken over at once, so a second one above the limit is not refused
        // separately.
        line.discounts = fitted.discounts;
        return TRefusal{
            "O desconto máximo deste artigo é de " + QuantityText(line.discounts[i]) + "%, com que a linha fica.",
            i == 0 ? "DESCONTO" : "DESCONTO" + QString::number(i + 1)};
    }
    return {};
}
