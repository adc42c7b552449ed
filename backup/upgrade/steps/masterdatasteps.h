/*
 * The steps for master data, each a free function on the same run. Their order is not free:
 * RenumberCountries expects the older numbers in the cards, so it goes before FillClientCountries
 * and must not be repeated on cards already translated.
 */
#pragma once

class TConversionRun;

// Companies, clients, articles and the tables around them.
namespace Upgrade {

void FillPriceMasks(TConversionRun &run);
void UseWeightedCost(TConversionRun &run);
void SpellCents(TConversionRun &run);
void AddExemptDiscounts(TConversionRun &run);
void CodePaymentModes(TConversionRun &run);
void ModerniseSpelling(TConversionRun &run);
void RenameSupplierOut(TConversionRun &run);
void RenameListColumns(TConversionRun &run);
void RenumberCountries(TConversionRun &run);
void FillClientCountries(TConversionRun &run);
void ClassifyComposites(TConversionRun &run);
void ClearServiceCategories(TConversionRun &run);
void RecodeArticleTypes(TConversionRun &run);
void LiftDiscountLimits(TConversionRun &run);
void DescribeBatches(TConversionRun &run);
void EmptyInactiveBatches(TConversionRun &run);

}  // namespace Upgrade
