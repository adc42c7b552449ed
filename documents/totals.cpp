#include "documents/totals.h"

#include "frame/values/rounding.h"

#include <cmath>

static long double LineRound(long double value)
{
    return VarRound(value, LineDecimals);
}

TLineSums &TLineSums::operator+=(const TLineSums &other)
{
    // Rounded at each step: after lines that nearly cancel out, binary noise would decide a half cent.
    gross = LineRound(gross + other.gross);
    net = LineRound(net + other.net);
    vat = LineRound(vat + other.vat);
    withholding = LineRound(withholding + other.withholding);
    return *this;
}

void Faz_Total(TDocLine &line, const TPricing &pricing)
{
    if (!line.IsText()) {
        line.subTotal = {LineRound(line.price.first * line.quantity),
                         LineRound(line.price.first * pricing.exchangeRate * line.quantity)};
        return;
    }
    line.price = line.subTotal = {};
    line.discounts = {};
    line.vat = {};
    line.withholding = 0;
    line.withholdingCode.clear();
    line.unit.clear();
}

long double DiscountFactor(const TDocLine &line)
{
    long double factor = 1;
    // A column holds 99.9 as a double; what it lacks would grow a thousandfold in the remaining tenth.
    for (const long double discount : line.discounts)
        factor *= VarRound(100 - discount, 12) / 100;
    return factor;
}

TLineSums LineSums(const TDocLine &line, const TPricing &pricing)
{
    const long double gross = LineRound(line.subTotal.first / (pricing.includesVAT ? line.vat.Factor() : 1));
    const long double net = LineRound(gross * DiscountFactor(line));
    return {gross, net, LineRound(line.vat.rate * net / 100), LineRound(line.withholding * net / 100)};
}

long double TotalQuantity(const TDocLines &lines)
{
    long double quantity = 0;
    for (const TDocLine &line : lines.rows)
        quantity += line.Counts() ? line.quantity : 0;
    return quantity;
}

long double RateOf(const TDocLine &line)
{
    return VarRound(line.vat.rate, 2);
}

std::vector<TVATGroup> VATGroups(const TDocLines &lines)
{
    const auto rounded = [&lines](long double amount) { return VarRound(amount, lines.pricing.decimals1); };
    const auto byKind = SumLines(lines, [](const TDocLine &line) {
        return std::tuple(RateOf(line), line.vat.region, line.vat.exemptionCode, line.vat.exemption);
    });
    std::vector<TVATGroup> groups;
    for (const auto &[kind, sums] : byKind) {
        const auto &[rate, region, code, exemption] = kind;
        groups.push_back({{rate, exemption, code, region}, rounded(sums.net), rounded(sums.vat)});
    }
    for (const auto &[rate, sums] : SumLines(lines, RateOf)) {
        TVATGroup rest{{}, rounded(sums.net), rounded(sums.vat)};
        TVATGroup *largest = nullptr;
        for (TVATGroup &group : groups) {
            if (group.kind.rate != rate)
                continue;
            rest.net -= group.net;
            rest.vat -= group.vat;
            if (!largest || std::fabs(group.net) > std::fabs(largest->net))
                largest = &group;
        }
        largest->net = rounded(largest->net + rest.net);
        largest->vat = rounded(largest->vat + rest.vat);
    }
    return groups;
}

TDocTotals SaleTotals(const TDocLines &lines, const TMoney &exemptDiscounts)
{
    const TPricing &pricing = lines.pricing;
    std::map<long double, TLineSums> byRate;
    long double withholding = 0;
    long double belowZero = 0;
    for (const TDocLine &line : lines.rows) {
        if (!line.Counts())
            continue;
        const TLineSums sums = LineSums(line, pricing);
        byRate[RateOf(line)] += sums;
        withholding = LineRound(withholding + sums.withholding);
        if (sums.net < 0)
            belowZero -= LineRound(line.vat.Factor() * sums.net);
    }

    // Currency 2 comes from the unrounded sums of currency 1.
    const auto money = [&pricing](long double amount) { return pricing.Rounded(pricing.InBoth(amount)); };
    TMoney gross, net, vat;
    for (const auto &[rate, sums] : byRate) {
        gross += money(sums.gross);
        net += money(sums.net);
        vat += money(sums.vat);
    }
    return {.gross = pricing.Rounded(gross),
            .discount = pricing.Rounded(gross - net),
            .vat = pricing.Rounded(vat),
            .withholding = money(withholding),
            .adjustment = money(belowZero),
            .total = pricing.Rounded(net - money(withholding) - exemptDiscounts + vat)};
}

namespace {

// The decimals of a line's amount, which has six at most.
class TFraction
{
public:
    explicit TFraction(long double amount) : m_millionths(std::llround((amount - std::trunc(amount)) * 1e6L)) {}

    // The one behind the first so many.
    int DigitAfter(int decimals) const
    {
        return decimals >= LineDecimals ? 0 : int(std::abs(m_millionths) / Unit(decimals + 1) % 10);
    }
    // Whether, written out with its sign, it is no longer than a fraction of so many decimals.
    bool FitsInto(int decimals) const
    {
        const int room = decimals - (m_millionths < 0 ? 1 : 0);
        return m_millionths == 0 || room >= LineDecimals || (room >= 0 && m_millionths % Unit(room) == 0);
    }

private:
    static qint64 Unit(int decimal) { return std::llround(std::pow(10.0, LineDecimals - decimal)); }

    qint64 m_millionths;
};

// The digits behind so many decimals, as far as a line has decimals.
long double Behind(int decimals, long double digits)
{
    return std::trunc(VarRound(digits * std::pow(10.0L, LineDecimals - decimals), 3)) / 1e6L;
}

long double CorrectedPrice(const TDocLine &line, const TPricing &pricing)
{
    const int shown = pricing.priceDecimals;
    const long double quantity = line.quantity;
    const long double factor = line.vat.Factor();
    const long double typed = VarRound(line.price.first, shown);
    const long double amount = LineRound(quantity * typed);
    const long double net = LineRound(amount / factor);
    const long double rebuilt =
        LineRound(VarRound(net, pricing.decimals1) + VarRound(line.vat.rate * net / 100, pricing.decimals1));
    if (amount == rebuilt)
        return typed;

    const TFraction fraction(amount);
    const bool roundsUp = fraction.DigitAfter(shown) >= 5;
    const long double fromNet = factor * VarRound(amount / factor, pricing.decimals1);
    const long double asShown = VarRound(amount, shown);
    long double price = 0;
    if (amount < rebuilt && fraction.FitsInto(shown)) {
        price = typed - std::pow(10.0L, -int(QString::number(qint64(quantity)).size() + 5));
    } else if (amount < rebuilt) {
        price = (roundsUp ? fromNet : asShown + Behind(shown, 0.5L)) / quantity;
        if (VarRound(price, shown) > typed)
            price = asShown / quantity;
    } else {
        price = (roundsUp ? rebuilt + Behind(shown, 0.488888L) : fromNet) / quantity;
        if (VarRound(price, shown) < typed)
            price = asShown / quantity;
    }
    return VarRound(price, shown) == typed ? price : typed;
}

}  // namespace

void CorrectPrices(TDocLines &lines)
{
    if (!lines.pricing.includesVAT)
        return;
    for (TDocLine &line : lines.rows) {
        if (!line.Counts())
            continue;
        line.price.first = CorrectedPrice(line, lines.pricing);
        Faz_Total(line, lines.pricing);
    }
}
