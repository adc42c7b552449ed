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

TDocLines WithVAT(TDocLines lines)
{
    if (std::exchange(lines.pricing.includesVAT, true))
        return lines;
    for (TDocLine &line : lines.rows) {
        line.price = line.price * line.vat.Factor();
        // The stored subtotal is rounded, and would come back a millionth off.
        line.subTotal = ToLineDecimals(line.price * line.quantity);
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
