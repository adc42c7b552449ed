#include "backup/upgrade/steps/coststeps.h"

#include "backup/upgrade/conversionrun.h"
#include "purchases/costprices.h"

namespace Upgrade {

using TChanges = std::vector<TCostChange>;

// Moves what a corrected document did to where it agrees best with the costs around it: the article may have come with
// the correction, later than those of newer documents.
static void MoveToItsPlace(TCostMethod method, TChanges &changes, int doc)
{
    const auto found = std::ranges::find(changes, doc, &TCostChange::doc);
    if (found == changes.end())
        return;
    const TCostChange change = *found;
    const auto first = changes.erase(found);
    const auto breaks = [method](const TCostChange &before, const TCostChange &after) {
        return SameCost(CostAfter(method, before), after.cost) ? 0 : 1;
    };
    const auto breaksAt = [&](TChanges::iterator place) {
        const bool isFirst = place == changes.begin();
        const bool isLast = place == changes.end();
        return (isFirst ? 0 : breaks(place[-1], change)) + (isLast ? 0 : breaks(change, *place))
               - (isFirst || isLast ? 0 : breaks(place[-1], *place));
    };
    auto best = first;
    for (auto place = first; place != changes.end();) {
        if (breaksAt(++place) < breaksAt(best))
            best = place;
    }
    changes.insert(best, change);
}

// The order of the documents took its place before. Each line has a number of its own, which will do for the order too.
void OrderFormerCosts(TConversionRun &run)
{
    ExecSQL(
        "UPDATE CUSTOS_ANTERIORES C SET ORDEM = COALESCE((SELECT MIN(L.CODIGO_DUMP) FROM DOC_DUMP_FORN L"
        " WHERE L.CODIGO_DOCUMENTO = C.CODIGO_DOCUMENTO AND L.ID_ARTIGO + 0 = C.ID_ARTIGO"
        " AND L.MOVIMENTA_STOCK = 'S'), 0)");
    // The article has left the document again.
    ExecSQL("DELETE FROM CUSTOS_ANTERIORES WHERE ORDEM = 0");

    // A correction writes all lines anew, also those that had been there from the beginning.
    std::map<int, std::vector<TRow>> corrected;
    for (const TRow &row : ReadRows("SELECT C.ID_ARTIGO, C.CODIGO_DOCUMENTO, E.TIPO_PRECO_CUSTO FROM DOC_CAB_FORN D"
                                    " JOIN CUSTOS_ANTERIORES C ON C.CODIGO_DOCUMENTO = D.CODIGO_DOCUMENTO"
                                    " JOIN EMPRESA E ON E.ID_EMPRESA = D.ID_EMPRESA"
                                    " WHERE D.DCF_EDIT_DATE IS NOT NULL ORDER BY 1, 2"))
        corrected[row.Int("ID_ARTIGO")].push_back(row);
    qint64 done = 0;
    for (const auto &[article, docs] : corrected) {
        const TChanges byLine = CostChanges(article);
        TChanges changes = byLine;
        std::ranges::sort(changes, {}, &TCostChange::doc);
        for (const TRow &doc : docs)
            MoveToItsPlace(TCostMethod(doc.Int("TIPO_PRECO_CUSTO")), changes, doc.Int("CODIGO_DOCUMENTO"));
        for (size_t i = 0; i < changes.size(); ++i) {
            if (changes[i].order != byLine[i].order)
                UpdateRow("CUSTOS_ANTERIORES", {{"CODIGO_DOCUMENTO", changes[i].doc}, {"ID_ARTIGO", article}},
                          {{"ORDEM", byLine[i].order}});
        }
        run.Advance(++done, std::ssize(corrected));
    }
}

}  // namespace Upgrade
