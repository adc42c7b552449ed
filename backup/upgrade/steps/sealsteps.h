#pragma once

class TConversionRun;

// Keys, seals, and the addresses that seals cover.
namespace Upgrade {

void AdoptKeys(TConversionRun &run);
void MarkUnsealedDocs(TConversionRun &run);
void RenewEarlySeals(TConversionRun &run);
void SplitAddresses(TConversionRun &run);
void KeepLastDocs(TConversionRun &run);
void ReportBrokenSeals(TConversionRun &run);

}  // namespace Upgrade
