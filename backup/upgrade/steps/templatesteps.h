/*
 * Declares steps that change stored print templates, all with the one signature that
 * TConversionStep demands, so that the table in steps.cpp can hold them and fix their order.
 */
#pragma once

class TConversionRun;

// Print templates.
namespace Upgrade {

void AdaptOldestTemplates(TConversionRun &run);
void DropClosingTemplates(TConversionRun &run);
void RetireReceiptTemplates(TConversionRun &run);
void MoveLoadingItems(TConversionRun &run);
void WidenReceiptNumbers(TConversionRun &run);
void RenameSalesSummaries(TConversionRun &run);
void RaiseFeetOfSheets(TConversionRun &run);
void ReplaceDefaultTemplates(TConversionRun &run);
void GiveNewTemplatesToCompanies(TConversionRun &run);
void ReportLapsedValidations(TConversionRun &run);
void RepairTemplateItemIds(TConversionRun &run);

}  // namespace Upgrade
