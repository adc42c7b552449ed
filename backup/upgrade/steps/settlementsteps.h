/*
 * Declares steps that rewrite stored client documents and their settlement lines; the table in
 * steps.cpp refers to them by address and decides which run and in what order.
 */
#pragma once

class TConversionRun;

// Receipts, compensations and what they have settled.
namespace Upgrade {

void ComputeClientCredit(TConversionRun &run);
void SettleDocsWithoutValue(TConversionRun &run);
void TurnSettlementsIntoLines(TConversionRun &run);
void DropRepeatedSettlements(TConversionRun &run);
void FillReceiptTaxNumbers(TConversionRun &run);
void CloseAccountEntries(TConversionRun &run);
void BalanceCompensations(TConversionRun &run);
void RestateCreditNotes(TConversionRun &run);
void ReopenAssociatedInvoices(TConversionRun &run);

}  // namespace Upgrade
