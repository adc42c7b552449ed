/*
 * Works out, to the cent, what credit notes give back of the invoices that their lines name. For
 * one invoice at a time, TCreditedInvoice loads its lines with VAT and takes off the credit notes
 * stored before, those cancelled excepted. What remains is kept twice: by line, in m_given, and by
 * VAT rate, in m_left. From this it either sets the prices of a new note or tells how much would
 * be left after it. The exempt discounts go another way, by the share of the invoice's value that
 * has been returned.
 */
#include "sales/givingback.h"

#include "frame/values/rounding.h"

#include <cmath>
#include <set>

namespace {

// A larger difference between a line's share and what is left of its amount is not one of rounding.
constexpr long double MostRounding = 0.5L;
// Summed quantities are compared with this slack, so that parts of 0.1 and 0.2 count as the whole
// of 0.3 in spite of binary fractions.
constexpr long double LeastQuantity = 1e-6L;

using TByRate = std::map<long double, long double>;

// The document has rounded net amount and VAT of each rate.
TByRate TotalsOf(const TDocLines &lines)
{
    TByRate totals;
    // Net and VAT are rounded apart and only then added, which can differ by a cent from rounding
    // their sum: with two decimals, 1.004 and 0.234 give 1.00 + 0.23 = 1.23, not 1.24.
    for (const auto &[rate, sums] : SumLines(lines, RateOf))
        totals[rate] = VarRound(sums.net, lines.pricing.decimals1) + VarRound(sums.vat, lines.pricing.decimals1);
    return totals;
}

// Changes the price only where it would give another amount, and then no further than to where it reads alike: where a
// discount leaves next to nothing, a cent is worth euros of the price.
void SetAmount(TDocLine &line, long double wanted, const TPricing &pricing)
{
    const long double amount = VarRound(wanted, pricing.decimals1);
    // A factor of 0 leaves nothing to charge whatever the price is, and could not be divided by
    // below.
    const long double factor = DiscountFactor(line);
    if (factor == 0 || amount == ChargedAmount(line, pricing))
        return;
    line.subTotal = pricing.InBoth(amount / factor);
    // Without a discount the price must give the amount itself. With one, it moves only to the
    // nearest edge of what still rounds to the amount. At price 10, quantity 1, factor 0.01 and a
    // wanted 0.11, the old 0.10 is raised to 0.10501, so the price becomes 10.501 rather than 11.
    const long double nearly = factor == 1 ? 0 : 0.499L * std::pow(10.0L, -pricing.decimals1);
    const long double read = std::clamp(line.price.first * line.quantity * factor, amount - nearly, amount + nearly);
    line.price = pricing.InBoth(read / factor / line.quantity);
}

// An invoice, and what earlier credit notes have given back of it.
class TCreditedInvoice
{
public:
    // m_left is computed from m_lines, so m_lines has to be declared before it. DISTINCT matters:
    // a note with several lines from this invoice must be taken off only once. The "+ 0" in the
    // query keeps the engine from choosing an index on those columns, so that it starts from the
    // lines that name the invoice.
    explicit TCreditedInvoice(const TClientDoc &invoice)
        : m_code(invoice.code), m_lines(WithVAT(invoice.lines)), m_left(TotalsOf(m_lines))
    {
        for (const TRow &row :
             ReadRows("SELECT DISTINCT L.CODIGO_DOCUMENTO FROM DOC_DUMP_CLI L"
                      " JOIN DOC_CAB_CLI D ON D.CODIGO_DOCUMENTO = L.CODIGO_DOCUMENTO"
                      " WHERE L.DOC_ASS = :DOC AND D.CODIGO_TIPO + 0 = :NOTA AND D.CODIGO_ESTADO + 0 <> :ANULADO",
                      {{"DOC", m_code}, {"NOTA", ClientType::CreditNote}, {"ANULADO", DocState::Cancelled}}))
            TakeOff(WithVAT(LoadClientDoc(row.At(0).toInt()).value().lines));
    }

    // Works in two passes: first each line gets its share, then the cents left over in a rate go
    // to one line. It books the note into m_given and m_left as it goes, so an object serves for
    // one call only; a second would count the note twice.
    void GiveBackIn(TDocLines &note)
    {
        std::set<long double> unfinished;
        // Points into note.rows, so no row may be added or removed before the second pass is over.
        std::map<long double, TDocLine *> largest;
        for (const TDocLine &charged : m_lines.rows) {
            if (!charged.Counts())
                continue;
            const long double rate = RateOf(charged);
            TPart &given = m_given[charged.code];
            for (TDocLine &line : note.rows) {
                // Several lines of the note may return parts of the same charged line. Each is
                // added to given before the next is looked at, so the next one's share starts from
                // there.
                if (!line.Counts() || line.source.doc != m_code || line.source.line != charged.code)
                    continue;
                line.price = note.pricing.InBoth(charged.price.first);
                Faz_Total(line, note.pricing);
                // ShareOf compares with what the line charges at the invoice's price, so the price
                // and the total have to be set before.
                SetAmount(line, ShareOf(charged, line), note.pricing);
                const long double amount = ChargedAmount(line, note.pricing);
                given = {given.quantity + line.quantity, given.amount + amount};
                m_left[rate] -= amount;
                TDocLine *&most = largest[rate];
                if (!most || std::fabs(most->subTotal.first) < std::fabs(line.subTotal.first))
                    most = &line;
            }
            // While some quantity of a rate is still out, its odd cents wait for the note that
            // returns the last of it.
            if (given.quantity < charged.quantity - LeastQuantity)
                unfinished.insert(rate);
        }
        // Older invoices may have charged some cents beside what their lines say. The last of a rate gives them back.
        for (const auto &[rate, line] : largest) {
            // If 0.01 is left of a finished rate, its largest line goes from 12.34 to 12.35. Half
            // a unit of money or more is no matter of cents, and stays.
            if (!unfinished.contains(rate) && std::fabs(m_left[rate]) < MostRounding)
                SetAmount(*line, ChargedAmount(*line, note.pricing) + m_left[rate], note.pricing);
        }
    }

    // Negative when the note gives back more than was left. It must come with VAT, as the
    // invoice's lines do. It is taken by value because the lines from other invoices are dropped
    // from it.
    long double LeftAfter(TDocLines note) const
    {
        std::erase_if(note.rows, [this](const TDocLine &line) { return line.source.doc != m_code; });
        long double left = 0;
        for (const auto &[rate, amount] : m_left)
            left += amount;
        for (const auto &[rate, amount] : TotalsOf(note))
            left -= amount;
        return left;
    }

private:
    // What has been given back so far of one line of the invoice.
    struct TPart
    {
        long double quantity = 0;
        long double amount = 0;
    };

    void TakeOff(TDocLines earlier)
    {
        std::erase_if(earlier.rows, [this](const TDocLine &line) { return line.source.doc != m_code; });
        for (const TDocLine &line : earlier.rows) {
            // The link of an earlier note's line holds the code of the invoice's line, the same
            // key that GiveBackIn and ShareOf use.
            TPart &given = m_given[line.source.line];
            given = {given.quantity + line.quantity, given.amount + ChargedAmount(line, earlier.pricing)};
        }
        for (const auto &[rate, total] : TotalsOf(earlier))
            m_left[rate] -= total;
    }

    // What the invoice's price gives for the part. The last one is the rest, and no other may stray from its share by a
    // cent, so that all parts are the whole.
    long double ShareOf(const TDocLine &charged, const TDocLine &part)
    {
        const int decimals = m_lines.pricing.decimals1;
        const long double cent = std::pow(10.0L, -decimals);
        const long double whole = ChargedAmount(charged, m_lines.pricing);
        const TPart &given = m_given[charged.code];
        // Compares running totals rather than single parts, so that rounding cannot pile up. Take
        // 3 units charged 10.00 and returned one by one at 3.33: after the second, 6.66 is within
        // a cent of 6.6667, so 3.33 stands. The third is the last and gets the rest, 10.00 - 6.66
        // = 3.34.
        const long double share = whole * part.quantity / charged.quantity;
        const long double upToNow = whole * (given.quantity + part.quantity) / charged.quantity;
        const long double own = ChargedAmount(part, m_lines.pricing);
        const bool isLast = given.quantity + part.quantity > charged.quantity - LeastQuantity;
        if (!isLast && std::fabs(given.amount + own - upToNow) < 0.99L * cent)
            return own;
        const long double rest = VarRound(upToNow, decimals) - given.amount;
        // The rest is used only if it has the sign of the charge and lies near the share. Where
        // earlier notes gave back quite other amounts, the plain share is taken instead.
        return rest * whole >= 0 && std::fabs(rest - share) < MostRounding ? rest : share;
    }

    const int m_code;
    const TDocLines m_lines;
    TByRate m_left;
    std::map<int, TPart> m_given;  // by line
};

// Each invoice comes once, however many lines name it. A link without a line of the invoice does
// not count.
std::set<int> InvoicesOf(const TDocLines &note)
{
    std::set<int> sources;
    for (const TDocLine &line : note.rows) {
        if (line.Counts() && line.source.line > 0)
            sources.insert(line.source.doc);
    }
    return sources;
}

// Which parts of an invoice's value earlier documents have taken, and are taken with this note's.
struct TReturned
{
    long double before = 0;
    long double withNote = 0;

    TReturned(const TDocLines &invoice, const TDocLines &note)
    {
        long double whole = 0;
        for (const TDocLine &charged : invoice.rows) {
            if (!charged.Counts())
                continue;
            const TLineSums sums = LineSums(charged, invoice.pricing);
            // Value of one unit, VAT included. Of 10 units worth 100 with 4 taken before and 2 in
            // this note, before sums to 40 and withNote to 60; divided by the whole they become
            // 0.4 and 0.6.
            const long double each = (sums.net + sums.vat) / charged.quantity;
            whole += sums.net + sums.vat;
            before += each * charged.imported;
            withNote += each * charged.imported;
            for (const TDocLine &line : note.rows) {
                if (line.source.line == charged.code)
                    withNote += each * line.quantity;
            }
        }
        if (whole != 0) {
            before /= whole;
            withNote /= whole;
        }
    }
};

}  // namespace

std::array<TExemptDiscount, 3> ExemptDiscountsTakenBack(const TDocLines &note)
{
    std::array<TExemptDiscount, 3> taken;
    for (const int code : InvoicesOf(note)) {
        const auto header = LoadClientDocHeader(code);
        if (!header || header->ExemptDiscounts() == TMoney())
            continue;
        const TReturned part(LoadClientDoc(code).value().lines, note);
        for (size_t i = 0; i < taken.size(); ++i) {
            const TExemptDiscount &given = header->exemptDiscounts[i];
            const auto upTo = [&](long double share) { return note.pricing.Rounded(given.amount * share); };
            taken[i].percent = given.percent;
            // The difference of two rounded running totals, so that the parts add up to the whole:
            // a discount of 10.00 returned in thirds gives 3.33, then 6.67 - 3.33 = 3.34, then
            // 3.33.
            taken[i].amount += upTo(part.withNote) - upTo(part.before);
        }
    }
    return taken;
}

void GiveBackAsCharged(TDocLines &note)
{
    if (!note.pricing.includesVAT)
        return;
    for (const int code : InvoicesOf(note)) {
        if (const auto invoice = LoadClientDoc(code))
            TCreditedInvoice(*invoice).GiveBackIn(note);
    }
}

long double GivenBackTooMuch(const TDocLines &note)
{
    constexpr long double Rounding = 0.1L;
    long double tooMuch = 0;
    for (const int code : InvoicesOf(note)) {
        const auto invoice = LoadClientDoc(code);
        const long double left = invoice ? TCreditedInvoice(*invoice).LeftAfter(WithVAT(note)) : 0;
        // Each invoice is judged alone, so what is left of one does not make up for too much on
        // another. A left of -0.05 is passed over, one of -2.30 adds 2.30.
        tooMuch += left < -Rounding ? -left : 0;
    }
    return tooMuch;
}
