/*
 * Works out, line by line, what is still open of a stored supplier document. OpenLines loads it,
 * ReturnedByLine adds up what its return notes took back, and TOpenLine answers from those sums. A
 * line that another document charges has nothing left by either measure.
 */
#include "purchases/openlines.h"

#include "frame/values/rounding.h"
#include "purchases/supplierdocstate.h"

long double TOpenLine::Left() const
{
    return gatherer != 0 ? 0 : VarRound(line.quantity - returned, LineDecimals);
}

long double TOpenLine::ToInvoice() const
{
    // Of 10 units with 4 returned, 3 of them credited by an invoicing document, Left gives 6 and
    // this gives 9.
    return gatherer != 0 ? 0 : VarRound(line.quantity - returned + credited, LineDecimals);
}

QList<int> ReturnNotesOf(int guide)
{
    QList<int> notes;
    for (const TRow &row :
         ReadRows("SELECT CODIGO_DOCUMENTO FROM DOC_CAB_FORN WHERE DOC_REF = :GUIA AND CODIGO_TIPO + 0 = :DEVOLUCAO"
                  " AND CODIGO_ESTADO <> :ANULADO ORDER BY CODIGO_DOCUMENTO + 0",
                  {{"GUIA", guide}, {"DEVOLUCAO", SupplierType::ReturnNote}, {"ANULADO", DocState::Cancelled}}))
        notes << row.Int("CODIGO_DOCUMENTO");
    return notes;
}

namespace {

struct TReturned
{
    long double quantity = 0;
    long double credited = 0;
};

}  // namespace

static std::map<int, TReturned> ReturnedByLine(int guide)
{
    std::map<int, TReturned> returned;
    for (const int note : ReturnNotesOf(guide)) {
        for (const TRow &row :
             ReadRows("SELECT L.DOC_REF_DUMP, L.QUANTIDADE, IIF(K.CODIGO_TIPO IN " + SQLList(SupplierType::Invoicing)
                          + ", L.QUANTIDADE, 0) AS CREDITADA FROM DOC_DUMP_FORN L"
                          + " LEFT JOIN DOC_CAB_FORN K ON K.CODIGO_DOCUMENTO = L.CODIGO_DOC_ASSOC"
                          + " WHERE L.CODIGO_DOCUMENTO = :DOC",
                      {{"DOC", note}})) {
            // A line may go back in parts over several notes; its entry starts at zero and adds
            // them up.
            TReturned &line = returned[row.Int("DOC_REF_DUMP")];
            line.quantity += row.Number("QUANTIDADE");
            line.credited += row.Number("CREDITADA");
        }
    }
    return returned;
}

std::vector<TOpenLine> OpenLines(int doc)
{
    const auto stored = LoadSupplierDoc(doc);
    if (!stored)
        return {};
    std::map<int, TReturned> returned = ReturnedByLine(doc);
    std::map<int, bool> charges{{0, false}};
    std::vector<TOpenLine> lines;
    for (const TDocLine &line : stored->lines.rows) {
        if (!charges.contains(line.collectedBy)) {
            const auto gatherer = LoadSupplierDocHeader(line.collectedBy);
            // For a document that is itself owed, a gatherer that takes over no debt leaves the
            // line open. The answer is kept by gatherer, so its header is read once, and code 0 is
            // answered beforehand.
            charges[line.collectedBy] = gatherer && (!IsOwedDoc(stored->type) || TakesOverDebt(gatherer->type));
        }
        const auto &[quantity, credited] = returned[line.code];
        lines.push_back({line, quantity, credited, charges[line.collectedBy] ? line.collectedBy : 0});
    }
    return lines;
}
