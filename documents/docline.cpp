#include "documents/docline.h"

#include "documents/totals.h"
#include "frame/company/company.h"
#include "frame/values/rounding.h"

TMoney TPricing::Rounded(const TMoney &amount) const
{
    return {VarRound(amount.first, decimals1), VarRound(amount.second, decimals2)};
}

TPricing CompanyPricing()
{
    const TCompany &company = Company();
    return {.exchangeRate = company.exchangeRate,
            .decimals1 = MaskDecimals(company.mask1),
            .decimals2 = MaskDecimals(company.mask2),
            .priceDecimals = MaskDecimals(company.maskPr),
            .includesVAT = company.pricesIncludeVAT};
}

static TMoney ToLineDecimals(const TMoney &amount)
{
    return {VarRound(amount.first, LineDecimals), VarRound(amount.second, LineDecimals)};
}

// The stored subtotal is rounded. Where it is that of price x quantity, it comes back without what that has cost.
static long double SubTotalWithVAT(long double stored, long double product, long double factor)
{
    return VarRound(product / factor, LineDecimals) == stored ? product : stored * factor;
}

TDocLines WithVAT(TDocLines lines)
{
    if (std::exchange(lines.pricing.includesVAT, true))
        return lines;
    for (TDocLine &line : lines.rows) {
        const long double factor = line.vat.Factor();
        line.price = line.price * factor;
        const TMoney product = ToLineDecimals(line.price * line.quantity);
        line.subTotal = {SubTotalWithVAT(line.subTotal.first, product.first, factor),
                         SubTotalWithVAT(line.subTotal.second, product.second, factor)};
    }
    return lines;
}

TDocLines WithoutVAT(TDocLines lines)
{
    if (!std::exchange(lines.pricing.includesVAT, false))
        return lines;
    for (TDocLine &line : lines.rows) {
        line.price = line.price / line.vat.Factor();
        // The very amount that entered the totals: whoever adds the stored lines must arrive at the same cent.
        line.subTotal = ToLineDecimals(line.subTotal / line.vat.Factor());
    }
    return lines;
}
