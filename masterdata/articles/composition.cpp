/*
 * Reads and writes the component lines of composite articles in COMPOSTO. SaveComposition works in
 * one transaction: it locks the articles, checks that the lines are still those that were loaded,
 * writes the differences and then recomputes prices. FitComposition adapts the lines to a kind
 * without taking locks or opening a transaction itself. Both write through WriteComposition, which
 * compares a new list with the loaded one.
 */
#include "masterdata/articles/composition.h"

#include "frame/data/batchname.h"
#include "frame/data/rows.h"
#include "frame/start/session.h"

#include <map>

TComposition LoadComposition(int compositeId)
{
    TComposition lines;
    // LEFT JOIN keeps a line whose article or batch is not found, so that it still appears in the
    // composition.
    for (const TRow &row : ReadRows("SELECT C.ID_COMPOSTO, C.ID_ARTIGO, C.QUANTIDADE, C.ID_LOTES_DUMP,"
                                    " A.REFERENCIA, A.DESCRICAO, A.TIPO_COMPOSTO, "
                                        + QString(BatchName) + " AS LOTE_ALL FROM COMPOSTO C"
                                        + " LEFT JOIN ARTIGOS A ON A.ID_ARTIGO = C.ID_ARTIGO"
                                        + " LEFT JOIN LOTES_DUMP L ON L.ID_LOTES_DUMP = C.ID_LOTES_DUMP"
                                        + " WHERE C.CODIGO_REFERENTE = :ARTIGO ORDER BY C.ID_COMPOSTO",
                                    {{"ARTIGO", compositeId}}))
        lines << TComponent{row.Int("ID_ARTIGO"),     double(row.Number("QUANTIDADE")),
                            row.Int("ID_LOTES_DUMP"), row.Int("ID_COMPOSTO"),
                            row.Text("REFERENCIA"),   row.Text("DESCRICAO"),
                            row.Text("LOTE_ALL"),     TComposite(row.Int("TIPO_COMPOSTO"))};
    return lines;
}

bool IsCompositionLocked(int compositeId)
{
    // A null stock counts as 0 and so as not locked.
    return !IsZeroQuantity(
        ReadValue("SELECT STOCK_EXISTENTE FROM ARTIGOS WHERE ID_ARTIGO = :ARTIGO", {{"ARTIGO", compositeId}})
            .toDouble());
}

void RemoveUnfitComponents(TComposition &lines, TComposite kind)
{
    if (HasOwnStock(kind))
        lines.removeIf([](const TComponent &line) { return !HasOwnStock(line.kind); });
}

static void WriteComposition(int compositeId, const TComposition &lines, const TComposition &loaded)
{
    for (const TComponent &before : loaded) {
        const TParams key{{"ID_COMPOSTO", before.id}};
        const auto line = std::ranges::find(lines, before.id, &TComponent::id);
        if (line == lines.end())
            DeleteRow("COMPOSTO", key);
        else
            UpdateChanged("COMPOSTO", key, {{"QUANTIDADE", before.quantity}}, {{"QUANTIDADE", line->quantity}});
    }
    for (const TComponent &line : lines) {
        if (line.id == 0)
            InsertRow("COMPOSTO", {{"ID_EMPRESA", CurrentCompanyId()},
                                   {"CODIGO_REFERENTE", compositeId},
                                   {"ID_ARTIGO", line.articleId},
                                   {"QUANTIDADE", line.quantity},
                                   {"ID_LOTES_DUMP", line.batchId}});
    }
}

// Itself and its new components, in the order of all postings.
static TVerdict LockArticles(int compositeId, const TComposition &lines)
{
    // The map sorts by article id, so two saves that share articles lock them in the same order
    // and cannot wait for each other in a circle.
    std::map<int, QString> articles;
    for (const TComponent &line : lines) {
        if (line.id == 0)
            articles[line.articleId] = "O artigo \"" + line.description + "\" já não existe.";
    }
    articles[compositeId] = "O artigo foi eliminado por outro utilizador.";
    for (const auto &[article, gone] : articles) {
        if (!LockRow("ARTIGOS", "ID_ARTIGO", article))
            return TRefusal{gone};
    }
    return {};
}

TVerdict SaveComposition(int compositeId, const TComposition &lines, const TComposition &loaded)
{
    if (lines == loaded)
        return {};
    TTransaction transaction;
    if (const TVerdict refusal = LockArticles(compositeId, lines))
        return refusal;
    // Read after the locks. It compares the line ids in order, so lines added or removed elsewhere
    // since loading lead to a refusal.
    if (!std::ranges::equal(LoadComposition(compositeId), loaded, {}, &TComponent::id, &TComponent::id))
        return TRefusal{"A composição foi alterada por outro utilizador."};
    // Stock forbids every change but one: dropping exactly the components that do not fit the kind
    // BeforeSale.
    TComposition fit = loaded;
    RemoveUnfitComponents(fit, TComposite::BeforeSale);
    if (lines != fit && IsCompositionLocked(compositeId))
        return TRefusal{CompositionLockedText};
    WriteComposition(compositeId, lines, loaded);
    // The lock has shown that the article exists, so value() finds it. Prices follow after the
    // lines and before Commit, so that both are stored or neither.
    if (const TArticle composite = LoadArticle(compositeId).value(); composite.composite == TComposite::AtSale) {
        WriteComputedPrices(compositeId, PricesOnSave(composite));
        UpdateCompositePrices(compositeId);
    }
    transaction.Commit();
    return {};
}

void DeleteCompositionIfSimple(int articleId)
{
    // Decides by the stored kind, so a change of kind has to be written before this call.
    const std::optional<TArticle> stored = LoadArticle(articleId);
    if (stored && stored->composite == TComposite::No)
        ExecSQL("DELETE FROM COMPOSTO WHERE CODIGO_REFERENTE = :ARTIGO", {{"ARTIGO", articleId}});
}

// Passing No deletes all lines; a choice group gets quantity 1 in each. A composition that ends up
// empty turns the answer into No, so the caller has to go by the returned kind.
TComposite FitComposition(int compositeId, TComposite kind)
{
    const TComposition loaded = LoadComposition(compositeId);
    TComposition lines = kind == TComposite::No ? TComposition() : loaded;
    RemoveUnfitComponents(lines, kind);
    if (kind == TComposite::ChoiceGroup) {
        for (TComponent &line : lines)
            line.quantity = 1;
    }
    WriteComposition(compositeId, lines, loaded);
    return lines.isEmpty() ? TComposite::No : kind;
}
