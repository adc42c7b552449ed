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

// To the decimals of prices, in the currency in which it was typed.
static long double RoundedPrice(long double price, const TPricing &pricing)
{
    constexpr long double Hair = 1e-9L;
    const long double rounded = VarRound(price, pricing.priceDecimals);
    if (!pricing.inEither || pricing.exchangeRate == 0 || std::fabs(rounded - price) < Hair)
        return rounded;
    const long double ofSecond = VarRound(price * pricing.exchangeRate, pricing.priceDecimals) / pricing.exchangeRate;
    return std::fabs(ofSecond - price) < Hair ? ofSecond : rounded;
}

void Faz_Total(TDocLine &line, const TPricing &pricing)
{
    if (!line.IsText()) {
        if (pricing.includesVAT)
            line.price.first = RoundedPrice(line.price.first, pricing);
        line.subTotal = {LineRound(line.price.first * line.quantity),
                         LineRound(line.price.first * pricing.exchangeRate * line.quantity)};
        if (const long double factor = DiscountFactor(line); pricing.includesVAT && factor != 0)
            line.subTotal = pricing.InBoth(ChargedAmount(line, pricing) / factor);
        return;
    }
    line.subTotal = {};
    if (!line.HasTerms())
        DropTerms(line);
}

void DropTerms(TDocLine &line)
{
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

TMoney GrossAmount(const TDocLine &line)
{
    if (DiscountFactor(line) == 1)
        return line.subTotal;
    return {LineRound(line.price.first * line.quantity), LineRound(line.price.second * line.quantity)};
}

long double PriceFromCost(long double cost, const TPricing &pricing)
{
    const long double shown = VarRound(cost, pricing.priceDecimals);
    return shown != 0 ? shown : cost;
}

long double ChargedAmount(const TDocLine &line, const TPricing &pricing)
{
    return VarRound(line.subTotal.first * DiscountFactor(line), pricing.decimals1);
}

long double PriceThatGives(long double amount, long double quantity, long double price)
{
    constexpr long double RoundingOfLines = 2e-6L;
    const bool gives = std::fabs(price * quantity - amount) < RoundingOfLines;
    return gives || quantity == 0 ? price : amount / quantity;
}

TLineSums LineSums(const TDocLine &line, const TPricing &pricing)
{
    const long double withVAT = pricing.includesVAT ? line.vat.Factor() : 1;
    const long double factor = DiscountFactor(line);
    const long double subTotal = LineRound(line.subTotal.first / withVAT);
    const long double net = LineRound(subTotal * factor);
    // A subtotal that gives whole cents after a discount of 99 % is up to half a euro beside what the line shows. These
    // cents may also be a little more than there was before the discount.
    long double gross = factor == 1 ? subTotal : LineRound(line.price.first * line.quantity / withVAT);
    if (std::fabs(gross) < std::fabs(net))
        gross = net;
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

// The same document without its discounts.
static TDocLines Undiscounted(TDocLines lines)
{
    for (TDocLine &line : lines.rows) {
        line.subTotal = lines.pricing.InBoth(VarRound(GrossAmount(line).first, lines.pricing.decimals1));
        line.discounts = {};
    }
    MakeVATAddUp(lines);
    return lines;
}

TDocTotals SaleTotals(const TDocLines &lines, const TMoney &exemptDiscounts)
{
    const TPricing &pricing = lines.pricing;
    long double withholding = 0;
    long double belowZero = 0;
    bool hasDiscounts = false;
    for (const TDocLine &line : lines.rows) {
        if (!line.Counts())
            continue;
        const TLineSums sums = LineSums(line, pricing);
        withholding = LineRound(withholding + sums.withholding);
        hasDiscounts |= DiscountFactor(line) != 1;
        if (sums.net < 0)
            belowZero -= LineRound(line.vat.Factor() * sums.net);
    }

    // Currency 2 comes from the unrounded sums of currency 1.
    const auto money = [&pricing](long double amount) { return pricing.Rounded(pricing.InBoth(amount)); };
    const auto added = [&money](const std::map<long double, TLineSums> &byRate, long double TLineSums::*amount) {
        TMoney sum;
        for (const auto &[rate, sums] : byRate)
            sum += money(sums.*amount);
        return sum;
    };
    const auto byRate = SumLines(lines, RateOf);
    const TMoney net = added(byRate, &TLineSums::net), vat = added(byRate, &TLineSums::vat);
    // Net amounts without the VAT that is in the prices end in fractions of a cent. What there was before the discounts
    // must not move with the cents that they leave.
    TMoney gross = net;
    if (!pricing.includesVAT)
        gross = added(byRate, &TLineSums::gross);
    else if (hasDiscounts)
        gross = added(SumLines(Undiscounted(lines), RateOf), &TLineSums::net);
    return {.gross = pricing.Rounded(gross),
            .discount = pricing.Rounded(gross - net),
            .vat = pricing.Rounded(vat),
            .withholding = money(withholding),
            .adjustment = money(belowZero),
            .total = pricing.Rounded(net - money(withholding) - exemptDiscounts + vat)};
}

// What net amount and VAT of these lines, each rounded, lack of what the lines charge.
static long double MissingCents(const std::vector<TDocLine *> &lines, const TPricing &pricing)
{
    const auto rounded = [&pricing](long double amount) { return VarRound(amount, pricing.decimals1); };
    TLineSums sums;
    long double charged = 0;
    for (const TDocLine *line : lines) {
        sums += LineSums(*line, pricing);
        charged += ChargedAmount(*line, pricing);
    }
    return rounded(charged - rounded(sums.net) - rounded(sums.vat));
}

void MakeVATAddUp(TDocLines &lines)
{
    constexpr long double Millionth = 1e-6L;
    constexpr size_t Rounds = 4;
    const TPricing &pricing = lines.pricing;
    if (!pricing.includesVAT)
        return;
    std::map<long double, std::vector<TDocLine *>> byRate;
    for (TDocLine &line : lines.rows) {
        if (line.Counts() && DiscountFactor(line) != 0)
            byRate[RateOf(line)].push_back(&line);
    }
    for (const auto &[rate, rows] : byRate) {
        long double missing = MissingCents(rows, pricing);
        for (size_t turn = 0; missing != 0 && turn < Rounds * rows.size(); ++turn) {
            TDocLine &line = *rows[turn % rows.size()];
            const long double before = line.subTotal.first;
            line.subTotal.first += std::copysign(Millionth, missing) * line.vat.Factor() / DiscountFactor(line);
            const long double now = MissingCents(rows, pricing);
            // Its VAT has turned with its net amount. Another line's may not; only where all are alike two must do it.
            if (now * missing < 0 && turn < (Rounds - 1) * rows.size())
                line.subTotal.first = before;
            else
                missing = now;
        }
    }
}

TDocTotals PurchaseTotals(const TDocLines &lines)
{
    // Lines whose prices had no VAT when they were written do not come to whole cents with it.
    constexpr long double Hair = 1e-4L;
    const TPricing &pricing = lines.pricing;
    const auto rounded = [&pricing](long double amount) { return VarRound(amount, pricing.decimals1); };
    TDocTotals totals = SaleTotals(lines);
    if (!pricing.includesVAT)
        return totals;
    for (const auto &[rate, sums] : SumLines(lines, RateOf)) {
        const long double charged = rounded(sums.net + sums.vat);
        if (std::fabs(sums.net + sums.vat - charged) > Hair)
            continue;
        const TMoney excess = pricing.InBoth(rounded(sums.net) + rounded(sums.vat) - charged);
        totals.gross = pricing.Rounded(totals.gross - excess);
        totals.total = pricing.Rounded(totals.total - excess);
    }
    return totals;
}
