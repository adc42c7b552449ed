#include "receivables/receipt/receiptshares.h"

#include "frame/values/rounding.h"

namespace {

// Rate, exemption code, exemption text and region.
using TKindKey = std::tuple<long double, QString, QString, QString>;

TKindKey KeyOf(const TLineVAT &kind, bool byRateAlone)
{
    const long double rate = VarRound(kind.rate, 2);
    return byRateAlone ? TKindKey{rate, {}, {}, {}} : TKindKey{rate, kind.exemptionCode, kind.exemption, kind.region};
}

TLineVAT KindOf(const TKindKey &key)
{
    const auto &[rate, exemptionCode, exemption, region] = key;
    return {rate, exemption, exemptionCode, region};
}

// One payment's part in the sums of a document.
class TShares
{
public:
    TShares(const TSettledDoc &doc, long double paid, int decimals, bool byRateAlone)
        : m_doc(doc)
        , m_decimals(decimals)
        , m_byRateAlone(byRateAlone)
        , m_paid(paid)
        , m_isLast(Round(paid) == Round(doc.open) && Round(paid) < Round(doc.total))
    {
        if (Round(doc.open) < Round(doc.total))
            ReadEarlier();
    }

    long double Withholding() const { return Share(m_doc.withholding, m_earlierWithholding, 0); }

    std::vector<TReceiptLine> VATLines()
    {
        const auto sums = SumLines(LoadClientDoc(m_doc.code).value().lines,
                                   [this](const TDocLine &line) { return KeyOf(line.vat, m_byRateAlone); });
        std::vector<TReceiptLine> lines;
        for (const auto &[key, whole] : sums) {
            const TLineSums &earlier = m_earlier[key];
            TReceiptLine line{m_doc, 0, KindOf(key), Share(whole.net, earlier.net, m_paidPlainly),
                              Share(whole.vat, earlier.vat, m_paidPlainly)};
            if (!lines.empty())
                line.doc.amount = line.doc.open = 0;
            lines.push_back(line);
        }
        return lines;
    }

private:
    long double Round(long double amount) const { return VarRound(amount, m_decimals); }

    // The payments that said nothing of this sum leave their part of it, which is no odd cent, however little.
    long double Share(long double whole, long double earlier, long double paidSilently) const
    {
        const long double rest = Round(whole - Round(earlier));
        // Credit notes that were rounded one by one may have taken a cent too many.
        if (m_compensated)
            return rest * whole < 0 ? 0 : Round(rest * Ratio(m_doc.open + paidSilently));
        const long double share = Round(whole * Ratio(m_doc.total));
        // A larger difference is not one of rounding.
        return m_isLast && paidSilently == 0 && std::fabs(Round(rest - share)) < 1 ? rest : share;
    }

    long double Ratio(long double of) const { return of == 0 ? 1 : m_paid / of; }

    void ReadEarlier()
    {
        ForEachRow(
            "SELECT L.IVA, L.TXT_IVAISE, L.TXT_IVAISE_COD, L.IVA_REGION, L.ULTIMO_PRECO_CUSTO1, L.PRECO1, L.RET,"
            " L.SUB_TOTAL1, R.CODIGO_TIPO, R.CODIGO_ESTADO"
            " FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO + 0"
            " WHERE L.DOC_ASS = :DOC AND R.CODIGO_TIPO + 0 IN "
                + SQLList(ClientType::Receipts),
            {{"DOC", m_doc.code}}, [this](const TRow &row) {
                const bool plain = row.IsNull("IVA");
                // A cancelled one too: the receipts after it have kept their shares.
                m_compensated |= !plain && row.Int("CODIGO_TIPO") == ClientType::Compensation;
                if (row.Int("CODIGO_ESTADO") == DocState::Cancelled)
                    return;
                const TLineVAT kind{row.Number("IVA"), row.Text("TXT_IVAISE"), row.Text("TXT_IVAISE_COD"),
                                    row.Text("IVA_REGION")};
                m_earlier[KeyOf(kind, m_byRateAlone)] +=
                    {.net = row.Number("ULTIMO_PRECO_CUSTO1"), .vat = row.Number("PRECO1")};
                m_earlierWithholding += row.Number("RET");
                m_paidPlainly += plain ? row.Number("SUB_TOTAL1") : 0;
            });
    }

    const TSettledDoc &m_doc;
    int m_decimals;
    bool m_byRateAlone;
    long double m_paid;
    bool m_isLast;               // of several
    bool m_compensated = false;  // so what is left of each kind is no longer in the document's proportions
    long double m_paidPlainly = 0;
    std::map<TKindKey, TLineSums> m_earlier;
    long double m_earlierWithholding = 0;
};

// The VAT that would fall due if all that is open were paid now. That of a part which a credit note compensated never
// does.
std::vector<TReceiptLine> RectifiedLines(const TSettledDoc &doc, int decimals)
{
    return TShares(doc, doc.open, decimals, true).VATLines();
}

// Shares that are rounded one by one may miss what was paid by a cent each. The largest base takes that, and the last
// payment gives it back.
void MakeAddUp(std::vector<TReceiptLine> &lines, long double paid, int decimals)
{
    long double missing = paid;
    for (const TReceiptLine &line : lines)
        missing -= line.base + line.vat;
    missing = VarRound(missing, decimals);
    // More than that is a discount on the whole document, which no rate bears.
    if (VarRound(std::fabs(missing) * std::pow(10.0L, decimals), 0) > lines.size() + 1)
        return;
    long double &base = std::ranges::max_element(lines, {}, &TReceiptLine::base)->base;
    base = VarRound(base + missing, decimals);
}

std::vector<TReceiptLine> LinesOf(const TSettledDoc &doc, const TReceiptDraft &draft)
{
    const int decimals = draft.header.lines.pricing.decimals1;
    if (draft.IsRectification())
        return RectifiedLines(doc, decimals);
    if (doc.amount == 0)
        return {};
    if (doc.code == 0)
        return {{doc}};
    TShares shares(doc, doc.amount, decimals, false);
    std::vector<TReceiptLine> lines = draft.detailsVAT ? shares.VATLines() : std::vector<TReceiptLine>();
    // Without a line, nothing could give the amount back when the receipt is cancelled.
    if (lines.empty())
        lines.push_back({doc});
    else
        MakeAddUp(lines, doc.amount + shares.Withholding(), decimals);
    lines.front().withholding = shares.Withholding();
    return lines;
}

// What the credit notes among the lines take back beyond the shares of the other documents.
struct TExcess
{
    std::map<TKindKey, TLineSums> byKind;
    long double withholding = 0;

    explicit TExcess(const std::vector<TReceiptLine> &lines)
    {
        for (const TReceiptLine &line : lines) {
            const int sign = -line.doc.Sign();
            if (line.vatKind)
                byKind[KeyOf(*line.vatKind, false)] += {.net = sign * line.base, .vat = sign * line.vat};
            withholding += sign * line.withholding;
        }
    }
};

// The lines with the excess added to those of one invoice, as far as that has such amounts left. Once it is settled, no
// later payment would declare them, so then none may be left.
std::vector<TReceiptLine> WithExcessOn(TSettledDoc invoice, std::vector<TReceiptLine> lines, const TReceiptDraft &draft)
{
    const int decimals = draft.header.lines.pricing.decimals1;
    // Each document was rounded by itself.
    const long double slack = 2.5L * std::pow(10.0L, -decimals);
    const bool staysOpen = VarRound(invoice.amount, decimals) < VarRound(invoice.open, decimals);
    const auto add = [=](long double &share, long double more, long double most) {
        const long double sum = VarRound(share + more, decimals), least = staysOpen ? 0 : most;
        if (sum > std::min(least, most) - slack && sum < std::max(least, most) + slack)
            share = sum;
    };
    TExcess excess(lines);
    auto line = std::ranges::find(lines, invoice.code, [](const TReceiptLine &one) { return one.doc.code; });
    invoice.amount = invoice.open;
    const std::vector<TReceiptLine> left = LinesOf(invoice, draft);
    add(line->withholding, excess.withholding, left.front().withholding);
    for (const TReceiptLine &most : left) {
        const TLineSums &more = excess.byKind[KeyOf(most.vatKind.value_or(TLineVAT()), false)];
        add(line->base, more.net, most.base);
        add(line->vat, more.vat, most.vat);
        ++line;
    }
    return lines;
}

// Credit notes that were rounded one by one may take back a cent more VAT than was charged. A receipt that settles them
// all declares none below zero: the cent stays in the base.
void EvenOutRounding(std::vector<TReceiptLine> &lines, int decimals)
{
    struct TRate
    {
        long double vat = 0;
        int lines = 0;
        TReceiptLine *note = nullptr;  // that takes back the most
    };
    std::map<long double, TRate> rates;
    for (TReceiptLine &line : lines) {
        if (!line.vatKind)
            continue;
        TRate &rate = rates[VarRound(line.vatKind->rate, 2)];
        rate.vat += line.doc.Sign() * line.vat;
        ++rate.lines;
        if (line.doc.Sign() < 0 && (!rate.note || rate.note->vat < line.vat))
            rate.note = &line;
    }
    for (const auto &[percent, rate] : rates) {
        const long double excess = VarRound(-rate.vat, decimals);
        const long double halfUnits = VarRound(2 * excess * std::pow(10.0L, decimals), 0);
        if (excess <= 0 || halfUnits > rate.lines)
            continue;
        rate.note->vat = VarRound(rate.note->vat - excess, decimals);
        rate.note->base = VarRound(rate.note->base + excess, decimals);
    }
}

}  // namespace

bool CancelEachOtherOut(const std::vector<TReceiptLine> &lines)
{
    const TExcess excess(lines);
    const auto isNone = [](long double amount) { return VarRound(amount, LineDecimals) == 0; };
    return isNone(excess.withholding) && std::ranges::all_of(excess.byKind, [&](const auto &kind) {
               return isNone(kind.second.net) && isNone(kind.second.vat);
           });
}

std::vector<TReceiptLine> ReceiptLines(const TReceiptDraft &draft)
{
    std::vector<TReceiptLine> lines;
    for (const TSettledDoc &doc : draft.docs)
        std::ranges::move(LinesOf(doc, draft), std::back_inserter(lines));
    if (!draft.OffsetsVAT()) {
        if (draft.DeclaresVAT())
            EvenOutRounding(lines, draft.header.lines.pricing.decimals1);
        return lines;
    }
    for (const TSettledDoc &doc : draft.docs) {
        if (doc.Sign() < 0 || doc.amount == 0)
            continue;
        if (const auto evened = WithExcessOn(doc, lines, draft); CancelEachOtherOut(evened))
            return evened;
    }
    return lines;
}

long double CalcRICVat(const TSettledDoc &doc, int decimals)
{
    long double vat = 0;
    for (const TReceiptLine &line : RectifiedLines(doc, decimals))
        vat += line.vat;
    return VarRound(vat, decimals);
}
