#include "atcomm/einvoice/ubl/ublamounts.h"

#include "certification/taxrules.h"
#include "frame/values/rounding.h"

#include <QHash>

#include <cmath>

namespace {

// The rules allow one subtotal for a rate or an exemption code, whatever texts and leftover codes the lines have.
using TTaxKey = std::pair<long double, QString>;

TTaxKey TaxKey(const TDocLine &line)
{
    const long double rate = RateOf(line);
    return {rate, rate == 0 ? NormalizeExemptionCode(line.vat.exemptionCode) : QString()};
}

struct TTaxMembers
{
    QString exemption;
    bool hasPriced = false;
    bool hasAllowance = false;
};

std::map<TTaxKey, TTaxMembers> TaxMembers(const TDocLines &lines)
{
    std::map<TTaxKey, TTaxMembers> groups;
    for (const TDocLine &line : lines.rows) {
        if (!line.Counts())
            continue;
        TTaxMembers &members = groups.try_emplace(TaxKey(line), TTaxMembers{line.vat.exemption}).first->second;
        members.hasPriced |= line.price.first > 0;
        members.hasAllowance |= line.price.first < 0;
    }
    return groups;
}

long double Cents(long double amount)
{
    return VarRound(amount, 2);
}

TUblLine AsLine(const TDocLine &line, int decimals)
{
    const long double gross = line.subTotal.first;
    const long double net = gross * DiscountFactor(line);
    const long double quantity = line.price.first < 0 ? -line.quantity : line.quantity;
    const auto price = [&line](long double amount, long double factor) {
        return std::fabs(PriceThatGives(amount, line.quantity, line.price.first * factor));
    };
    // A line below zero cannot show a discount, which would be below zero too.
    if (gross < 0)
        return {&line, quantity, price(net, DiscountFactor(line)), net, 0, VarRound(net, decimals)};
    return {&line, quantity, price(gross, 1), gross, gross - net, VarRound(net, decimals)};
}

// The largest of the parts takes what they lack of the total: the document has rounded once for each rate.
template <class Part>
void AddUpTo(long double total, std::vector<Part> &parts, long double Part::*amount)
{
    long double sum = 0;
    for (const Part &part : parts)
        sum += part.*amount;
    // In decimals, as its reader adds them.
    sum = VarRound(sum, 8);
    if (parts.empty() || Cents(sum) == Cents(total))
        return;
    (*std::ranges::max_element(parts, {}, amount)).*amount += total - sum;
}

}  // namespace

TUblAmounts UblAmounts(const TClientDoc &doc, int lineDecimals)
{
    TUblAmounts amounts;
    amounts.net = Cents(doc.totals.Net().first);
    amounts.vat = Cents(doc.totals.vat.first);

    const std::map<TTaxKey, TTaxMembers> groups = TaxMembers(doc.lines);
    for (const TDocLine &line : doc.lines.rows) {
        if (!line.Counts())
            continue;
        const TTaxKey key = TaxKey(line);
        const TTaxMembers &group = groups.at(key);
        // A subtotal is refused unless something has its category, and only lines can name an exemption. So what is
        // otherwise left out or an allowance stands as a line where its group would have none.
        const bool needsLines = !group.hasPriced && (!group.hasAllowance || key.first == 0);
        if (line.price.first > 0 || needsLines) {
            amounts.lines.push_back(AsLine(line, lineDecimals));
        } else if (line.price.first < 0) {
            amounts.allowances.push_back({line.vat, Cents(std::fabs(line.subTotal.first) * DiscountFactor(line))});
            amounts.allowanceTotal += amounts.allowances.back().amount;
        }
    }
    for (const auto &[key, sums] : SumLines(doc.lines, TaxKey))
        amounts.taxes.push_back({{key.first, groups.at(key).exemption, key.second}, sums.net, Cents(sums.vat)});

    AddUpTo(amounts.net + amounts.allowanceTotal, amounts.lines, &TUblLine::net);
    AddUpTo(amounts.vat, amounts.taxes, &TVATGroup::vat);
    return amounts;
}

QString UnitCode(const QString &unit)
{
    static const QHash<QString, QString> Codes = {
        {"pca", "H87"}, {"pça", "H87"}, {"cx", "XCR"},  {"ml", "MLT"},  {"cl", "CLT"},  {"dl", "DLT"},  {"l", "LTR"},
        {"mm", "MMT"},  {"mm2", "MMK"}, {"mm3", "MMQ"}, {"cm", "CMT"},  {"cm2", "CMK"}, {"cm3", "CMQ"}, {"dm", "DMT"},
        {"dm2", "DMK"}, {"dm3", "DMQ"}, {"m", "MTR"},   {"m2", "MTK"},  {"m3", "MTQ"},  {"Km", "KMT"},  {"Km2", "KMK"},
        {"mi", "SMI"},  {"mi2", "MIK"}, {"lb", "LBR"},  {"oz", "ONZ"},  {"mg", "MGM"},  {"gr", "GRM"},  {"kg", "KGM"},
        {"t", "TNE"},   {"min", "MIN"}, {"h", "HUR"},   {"dia", "DAY"}, {"mes", "MON"}, {"ano", "ANN"}, {"dec", "DEC"},
        {"kb", "2P"},   {"mb", "4L"},   {"gb", "E34"},  {"tb", "E35"},  {"pb", "E36"},
    };
    return Codes.value(QString(unit).replace(u'²', u'2').replace(u'³', u'3'), "C62");
}
