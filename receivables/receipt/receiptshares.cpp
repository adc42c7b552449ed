#include "receivables/receipt/receiptshares.h"

#include "certification/taxrules.h"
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
        , m_ratio(doc.total == 0 ? 1 : paid / doc.total)
        , m_isLast(Round(paid) == Round(doc.open) && Round(paid) < Round(doc.total))
    {
        if (m_isLast)
            ReadEarlier();
    }

    long double Withholding() const { return Share(m_doc.withholding, m_earlierWithholding); }

    std::vector<TReceiptLine> VATLines()
    {
        const auto sums = SumLines(LoadClientDoc(m_doc.code).value().lines,
                                   [this](const TDocLine &line) { return KeyOf(line.vat, m_byRateAlone); });
        std::vector<TReceiptLine> lines;
        for (const auto &[key, whole] : sums) {
            const TLineSums &earlier = m_earlier[key];
            TReceiptLine line{m_doc, 0, KindOf(key), TaxShare(whole.net, earlier.net),
                              TaxShare(whole.vat, earlier.vat)};
            if (!lines.empty())
                line.doc.amount = line.doc.open = 0;
            lines.push_back(line);
        }
        return lines;
    }

private:
    long double Round(long double amount) const { return VarRound(amount, m_decimals); }

    long double Share(long double whole, long double earlier) const
    {
        const long double share = Round(whole * m_ratio);
        const long double rest = Round(whole - Round(earlier));
        // A larger difference is not one of rounding.
        return m_isLast && std::fabs(Round(rest - share)) < 1 ? rest : share;
    }

    // A plain receipt or a compensation names no VAT, so what it has left of that is no odd cent, however little.
    long double TaxShare(long double whole, long double earlier) const
    {
        return m_partlyPlain ? Round(whole * m_ratio) : Share(whole, earlier);
    }

    void ReadEarlier()
    {
        ForEachRow(
            "SELECT L.IVA, L.TXT_IVAISE, L.TXT_IVAISE_COD, L.IVA_REGION, L.ULTIMO_PRECO_CUSTO1, L.PRECO1, L.RET,"
            " R.CODIGO_SUBTIPO FROM DOC_DUMP_CLI L JOIN DOC_CAB_CLI R ON R.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO + 0"
            " WHERE L.DOC_ASS = :DOC AND R.CODIGO_ESTADO <> :ANULADO AND R.CODIGO_TIPO + 0 IN "
                + SQLList({ClientType::Receipt, ClientType::Compensation}),
            {{"DOC", m_doc.code}, {"ANULADO", DocState::Cancelled}}, [this](const TRow &row) {
                const TLineVAT kind{row.Number("IVA"), row.Text("TXT_IVAISE"), row.Text("TXT_IVAISE_COD"),
                                    row.Text("IVA_REGION")};
                m_earlier[KeyOf(kind, m_byRateAlone)] +=
                    {.net = row.Number("ULTIMO_PRECO_CUSTO1"), .vat = row.Number("PRECO1")};
                m_earlierWithholding += row.Number("RET");
                m_partlyPlain |= !IsCashVATSeries(row.Int("CODIGO_SUBTIPO"));
            });
    }

    const TSettledDoc &m_doc;
    int m_decimals;
    bool m_byRateAlone;
    long double m_ratio;
    bool m_isLast;  // of several
    bool m_partlyPlain = false;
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
    std::vector<TReceiptLine> lines = draft.cashVAT ? shares.VATLines() : std::vector<TReceiptLine>();
    // Without a line, nothing could give the amount back when the receipt is cancelled.
    if (lines.empty())
        lines.push_back({doc});
    else
        MakeAddUp(lines, doc.amount + shares.Withholding(), decimals);
    lines.front().withholding = shares.Withholding();
    return lines;
}

}  // namespace

std::vector<TReceiptLine> ReceiptLines(const TReceiptDraft &draft)
{
    std::vector<TReceiptLine> lines;
    for (const TSettledDoc &doc : draft.docs)
        std::ranges::move(LinesOf(doc, draft), std::back_inserter(lines));
    return lines;
}

long double CalcRICVat(const TSettledDoc &doc, int decimals)
{
    long double vat = 0;
    for (const TReceiptLine &line : RectifiedLines(doc, decimals))
        vat += line.vat;
    return VarRound(vat, decimals);
}
