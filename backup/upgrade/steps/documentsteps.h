/*
 * Declares the client document steps under one signature, so that a caller can list and run them
 * alike. TConversionRun is only named here; code that uses its members must include its header as
 * well.
 */
#pragma once

class TConversionRun;

// Client documents: their types, series, states and dates.
namespace Upgrade {

void FillRegistrationDates(TConversionRun &run);
void AddDocTypes(TConversionRun &run);
void AddCashVatSeries(TConversionRun &run);
void TurnStatesIntoSituations(TConversionRun &run);
void CloseDocsInFormerStates(TConversionRun &run);
void CloseImportedDocs(TConversionRun &run);
void ReviveWorkSheets(TConversionRun &run);
void FindClientsOfDocs(TConversionRun &run);
void JoinCompositionsToLines(TConversionRun &run);
void DropScratchBill(TConversionRun &run);
void FillIssueTimes(TConversionRun &run);
void NormalizeUnloadingDates(TConversionRun &run);
void MarkWhatLinesMoved(TConversionRun &run);
void MarkComposedGoods(TConversionRun &run);

}  // namespace Upgrade
