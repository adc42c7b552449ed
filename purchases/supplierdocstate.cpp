#include "purchases/supplierdocstate.h"

#include "frame/values/rounding.h"

std::optional<long double> PaidAmount(int code)
{
    const QVariant paid = ReadValue(
        "SELECT SUM(VALOR) FROM ("
        "SELECT VALOR_TOTAL1 AS VALOR FROM DOC_CAB_FORN WHERE DOC_REF = :DOC AND CODIGO_TIPO + 0 = :PAGAMENTO"
        " UNION ALL SELECT RA_VALOR_LIQUIDADO1 FROM RECIBOS_AGRUP_FORN WHERE RA_DOC_ASS = :DOC)",
        {{"DOC", code}, {"PAGAMENTO", SupplierType::Payment}});
    return paid.isNull() ? std::nullopt : std::optional(VarRound(paid, CompanyPricing().decimals1));
}

int GathererOf(int code)
{
    return ReadValue(
               "SELECT MIN(CODIGO_DOC_ASSOC + 0) FROM DOC_DUMP_FORN"
               " WHERE CODIGO_DOCUMENTO = :DOC AND CODIGO_DOC_ASSOC + 0 > 0",
               {{"DOC", code}})
        .toInt();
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

struct TGatheredPart
{
    bool whole = false;
    long double worth = 0;
};

}  // namespace

static TGatheredPart GatheredPartOf(const TSupplierDoc &header)
{
    if (GathererOf(header.code) == 0)
        return {};
    const TDocLines lines = LoadSupplierDoc(header.code).value().lines;
    std::map<int, bool> takesIt{{0, false}};
    TDocLines gathered{.pricing = lines.pricing};
    bool goodsLeft = false;
    for (const TDocLine &line : lines.rows) {
        if (!takesIt.contains(line.collectedBy)) {
            const auto gatherer = LoadSupplierDocHeader(line.collectedBy);
            takesIt[line.collectedBy] = gatherer && (!IsOwedDoc(header.type) || TakesOverDebt(gatherer->type));
        }
        if (takesIt[line.collectedBy])
            gathered.rows.push_back(line);
        else
            goodsLeft |= line.Counts();
    }
    return {!gathered.rows.empty() && !goodsLeft, SaleTotals(gathered).total.first};
}

static void SettleOwedDoc(TSupplierDoc &doc)
{
    const TPricing &pricing = doc.lines.pricing;
    const TGatheredPart gathered = GatheredPartOf(doc);
    const long double total = VarRound(doc.totals.total.first, pricing.decimals1);
    const long double settled = VarRound(PaidAmount(doc.code).value_or(0) + gathered.worth, pricing.decimals1);
    if (gathered.whole || total == 0 || (total > 0 ? settled >= total : settled <= total)) {
        doc.state = gathered.whole ? DocState::Closed : DocState::Settled;
        doc.settled = doc.totals.total;
    } else {
        doc.state = settled == 0 ? DocState::Open : DocState::PartlySettled;
        doc.settled = pricing.Rounded(pricing.InBoth(settled));
    }
}

void UpdateSupplierDocState(int code)
{
    const auto stored = LoadSupplierDocHeader(code);
    if (!stored || stored->state == DocState::Cancelled || stored->type == SupplierType::Payment)
        return;
    TSupplierDoc doc = *stored;
    if (IsSettledAtIssue(doc.type)) {
        doc.state = DocState::Settled;
        doc.settled = doc.totals.total;
    } else if (IsOwedDoc(doc.type)) {
        SettleOwedDoc(doc);
    } else {
        doc.state = GatheredPartOf(doc).whole || !ReturnNotesOf(code).isEmpty() ? DocState::Closed : DocState::Open;
    }
    UpdateSupplierDocHeader(*stored, doc);
}
