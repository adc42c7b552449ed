/*
 * Ties the series of a credit or debit note to the VAT regime of the invoices it corrects.
 * ReadCorrected turns a document code into its present regime, which is then matched against
 * series. FollowRegimeOf does this for codes about to be imported and may replace both the offered
 * series and the chosen one. CheckNoteRegime and CorrectsCashVAT work from the codes the note
 * already names and leave the sale as it is. An empty verdict lets the sale go on.
 */
#include "sales/noteregime.h"

#include "certification/taxrules.h"
#include "documents/print/printtexts.h"
#include "documents/rectification.h"
#include "frame/company/numbering.h"

#include <set>

namespace {

struct TCorrected
{
    QString name;
    int series = 0;
    bool rectified = false;
    bool cashVAT = false;

    // An equality, so it refuses both ways: a normal series for an invoice under cash VAT, and a
    // cash VAT series for any other.
    bool Suits(const TSeries &one) const { return IsCashVATSeries(one.kind) == cashVAT; }
    QString RegimeText() const
    {
        return "O documento " + name
               + (cashVAT     ? " está no regime de IVA de caixa."
                  : rectified ? " já foi retificado e saiu do regime de IVA de caixa."
                              : " não está no regime de IVA de caixa.");
    }
};

}  // namespace

static bool HeedsRegime(const TSale &sale)
{
    return IsOneOf(sale.Type(), {ClientType::DebitNote, ClientType::CreditNote}) && sale.IsNew() && !sale.InRecovery();
}

static std::optional<TCorrected> ReadCorrected(int code)
{
    const std::optional<TClientDoc> doc = code > 0 ? LoadClientDocHeader(code) : std::nullopt;
    if (!doc)
        return {};
    const bool issuedUnder = IsCashVATSeries(doc->seriesKind);
    // Asked only for cash VAT series, so rectified and cashVAT are never both true.
    const bool rectified = issuedUnder && RectificationOf(code);
    return TCorrected{.name = DocTypeName(doc->type) + ' ' + FormatDocNumber(doc->issue.number),
                      .series = doc->series,
                      .rectified = rectified,
                      .cashVAT = issuedUnder && !rectified};
}

// The invoice's own where the note can have it. Null when no series suits.
static const TSeries *SeriesFor(const TSale &sale, const TCorrected &invoice)
{
    const TSeries *best = nullptr;
    for (const TSeries &series : sale.series.offered) {
        // The first series that suits is kept unless the invoice's own follows. With 4, 7 and 9
        // all suiting and an invoice of series 7, best goes from 4 to 7 and stays there.
        if (invoice.Suits(series) && (!best || series.id == invoice.series))
            best = &series;
    }
    return best;
}

static TRefusal WrongSeries(const TSale &sale, const TCorrected &invoice)
{
    const QString need = invoice.RegimeText() + "\r\rA " + DocTypeName(sale.Type()) + " tem de ser emitida numa série "
                         + (invoice.cashVAT ? "de IVA de caixa" : "normal");
    if (const TSeries *series = SeriesFor(sale, invoice))
        return {need + ": escolha \"" + series->text + "\".", "lstSerie"};
    return {need + ", e não há nenhuma ativa e registada na AT para este tipo de documento. Registe uma em "
            + SeriesMenu + '.'};
}

TVerdict FollowRegimeOf(TSale &sale, const QList<int> &invoices)
{
    if (!HeedsRegime(sale))
        return {};
    std::optional<TCorrected> first;
    for (const int code : invoices) {
        const std::optional<TCorrected> invoice = ReadCorrected(code);
        // Codes that yield no document are passed over, so the first readable invoice sets the
        // regime for the rest.
        if (!first)
            first = invoice;
        else if (invoice && invoice->cashVAT != first->cashVAT)
            return TRefusal{first->RegimeText() + '\r' + invoice->RegimeText()
                            + "\r\rEmita uma nota para cada regime."};
    }
    if (!first)
        return {};
    // A company that has left cash VAT is offered such series for nothing else.
    if (first->cashVAT && !UsesCashVAT(sale.WorkDay))
        sale.series.offered = ActiveSeries({.type = sale.Type(), .today = sale.WorkDay, .ofCashVAT = true});
    // A fitting choice stands, even where the invoice has another series of the same regime.
    if (sale.series.Chosen() && first->Suits(*sale.series.Chosen()))
        return {};
    const TSeries *series = SeriesFor(sale, *first);
    if (!series)
        return WrongSeries(sale, *first);
    sale.series.chosenId = series->id;
    return {};
}

static std::set<int> NamedBy(const TSale &note)
{
    // A set, so an invoice named by many lines is read once; ReadCorrected drops a code of zero.
    std::set<int> named{note.referencedDoc};
    for (const TDocLine &line : note.doc.lines.rows)
        named.insert(line.source.associated);
    return named;
}

bool CorrectsCashVAT(const TSale &sale)
{
    return HeedsRegime(sale) && std::ranges::any_of(NamedBy(sale), [](int code) {
               const std::optional<TCorrected> invoice = ReadCorrected(code);
               return invoice && invoice->cashVAT;
           });
}

TVerdict CheckNoteRegime(const TSale &sale)
{
    if (!HeedsRegime(sale) || !sale.series.Chosen())
        return {};
    bool ofCashVAT = false;
    for (const int code : NamedBy(sale)) {
        const std::optional<TCorrected> invoice = ReadCorrected(code);
        if (invoice && !invoice->Suits(*sale.series.Chosen()))
            return WrongSeries(sale, *invoice);
        ofCashVAT |= invoice && invoice->cashVAT;
    }
    // A readable invoice outside cash VAT has already refused such a series in the loop, so this
    // catches notes that name no readable invoice.
    if (!ofCashVAT && IsCashVATSeries(sale.series.Chosen()->kind) && !UsesCashVAT(sale.WorkDay))
        return TRefusal{"A empresa já não está no regime de IVA de caixa: escolha uma série normal.", "lstSerie"};
    return {};
}
