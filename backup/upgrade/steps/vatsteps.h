#pragma once

#include <QString>

class TConversionRun;

// VAT rates and the reasons of exemption.
namespace Upgrade {

// By the article or decree that a free text cites; "M99" when it cites none.
QString ExemptionCodeFromReference(const QString &text);
// By the official wording.
QString ExemptionCodeFromReason(const QString &text, const QString &otherwise);

void NumberRepeatedVatCodes(TConversionRun &run);
void CodeExemptionsByReference(TConversionRun &run);
void LinkToVatRates(TConversionRun &run);
void CodeExemptLines(TConversionRun &run);
void FillVatRegions(TConversionRun &run);
void FixM99ExemptionText(TConversionRun &run);

}  // namespace Upgrade
