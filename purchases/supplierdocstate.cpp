/*
 * Works out what has become of a purchase from the payments that name it and from what other
 * documents have taken of its lines. UpdateSupplierDocState reads the stored header, picks a rule
 * by type, and writes back state and settled amount. An owed document goes by money and by goods
 * left, other types only by goods left. The queries see what the posting has written so far, so
 * payments and gathered lines have to be stored first.
 */
#include "purchases/supplierdocstate.h"

#include "frame/company/company.h"
#include "frame/values/rounding.h"
#include "purchases/openlines.h"

std::optional<long double> PaidAmount(int code)
{
    // UNION ALL, since a plain UNION would merge two payments of the same amount into one.
    const QVariant paid = ReadValue(
        "SELECT SUM(VALOR) FROM ("
        "SELECT VALOR_TOTAL1 AS VALOR FROM DOC_CAB_FORN WHERE DOC_REF = :DOC AND CODIGO_TIPO + 0 = :PAGAMENTO"
        " UNION ALL SELECT RA_VALOR_LIQUIDADO1 FROM RECIBOS_AGRUP_FORN WHERE RA_DOC_ASS = :DOC)",
        {{"DOC", code}, {"PAGAMENTO", SupplierType::Payment}});
    // SUM over no rows is null, which keeps "no payment" apart from payments that add up to zero.
    return paid.isNull() ? std::nullopt : std::optional(VarRound(paid, CompanyPricing().decimals1));
}

long double ChargedFor(std::vector<TDocLine> lines)
{
    TDocLines charged{std::move(lines), PurchasePricing()};
    // The lines come without VAT, whatever the company's pricing says, so the flag is cleared
    // before WithVAT may put the VAT in.
    charged.pricing.includesVAT = false;
    if (Company().purchasePricesIncludeVAT)
        charged = WithVAT(charged);
    return VarRound(PurchaseTotals(charged).total.first, charged.pricing.decimals1);
}

int GathererOf(int code)
{
    return ReadValue(
               "SELECT MIN(CODIGO_DOC_ASSOC + 0) FROM DOC_DUMP_FORN"
               " WHERE CODIGO_DOCUMENTO = :DOC AND CODIGO_DOC_ASSOC + 0 > 0",
               {{"DOC", code}})
        .toInt();
}

// Whether something has gone, and nothing is left.
static bool IsUsedUp(const std::vector<TOpenLine> &lines)
{
    // An empty list is not used up: any_of fails on it, though none_of would hold.
    const auto hasGone = [](const TOpenLine &line) { return line.gatherer != 0 || line.returned != 0; };
    const auto isLeft = [](const TOpenLine &line) { return line.line.Counts() && line.ToInvoice() > 0; };
    return std::ranges::any_of(lines, hasGone) && std::ranges::none_of(lines, isLeft);
}

static void SettleOwedDoc(TSupplierDoc &doc)
{
    const TPricing &pricing = doc.lines.pricing;
    // Most are never gathered, and their lines need not be read.
    const std::vector<TOpenLine> lines = GathererOf(doc.code) == 0 ? std::vector<TOpenLine>() : OpenLines(doc.code);
    std::vector<TDocLine> gathered;
    for (const TOpenLine &line : lines) {
        if (line.gatherer != 0)
            gathered.push_back(line.line);
    }
    const bool whole = IsUsedUp(lines);
    const long double total = VarRound(doc.totals.total.first, pricing.decimals1);
    // With a total of 100, 40 paid and gathered lines worth 60, this gives 100 and the document is
    // settled; with 30 gathered it gives 70 and is partly settled. Both sides are rounded, or a
    // binary fraction could keep a paid document open. A negative total is compared the other way
    // round.
    const long double settled = VarRound(PaidAmount(doc.code).value_or(0) + ChargedFor(gathered), pricing.decimals1);
    if (whole || total == 0 || (total > 0 ? settled >= total : settled <= total)) {
        doc.state = whole ? DocState::Closed : DocState::Settled;
        doc.settled = doc.totals.total;
    } else {
        doc.state = settled == 0 ? DocState::Open : DocState::PartlySettled;
        doc.settled = pricing.Rounded(pricing.InBoth(settled));
    }
}

static bool IsUsedUp(int code)
{
    // Two cheap questions spare most documents the reading of their lines.
    const bool untouched = GathererOf(code) == 0 && ReturnNotesOf(code).isEmpty();
    return !untouched && IsUsedUp(OpenLines(code));
}

bool IsClosedByHand(int code)
{
    const auto doc = LoadSupplierDocHeader(code);
    return doc && doc->state == DocState::Closed && !TakesOverDebt(doc->type) && !IsUsedUp(code);
}

void UpdateSupplierDocState(int code, bool closedByHand)
{
    const auto stored = LoadSupplierDocHeader(code);
    if (!stored || stored->state == DocState::Cancelled || stored->type == SupplierType::Payment)
        return;
    // The stored copy stays untouched, so that the writer can tell which columns differ.
    TSupplierDoc doc = *stored;
    if (IsSettledAtIssue(doc.type)) {
        doc.state = DocState::Settled;
        doc.settled = doc.totals.total;
    } else if (IsOwedDoc(doc.type)) {
        SettleOwedDoc(doc);
    } else {
        // A document opens again as soon as something is left of it, unless the caller says that
        // the user closed it.
        doc.state = closedByHand || IsUsedUp(code) ? DocState::Closed : DocState::Open;
    }
    UpdateSupplierDocHeader(*stored, doc);
}
