/*
 * The steps for purchases. RenumberPurchases goes before DropPaymentsOfCancelled, which knows a
 * payment of several documents by its DOC_REF being the negative of its NUMERO.
 */
#pragma once

class TConversionRun;

// Purchases and the payments to suppliers.
namespace Upgrade {

void RenumberPurchases(TConversionRun &run);
void SettleCashPurchases(TConversionRun &run);
void DropRepeatedPaymentRows(TConversionRun &run);
void SettlePurchasesWithoutValue(TConversionRun &run);
void DropPaymentsOfCancelled(TConversionRun &run);
void SumWithholdings(TConversionRun &run);
void TieReturnsToConsignments(TConversionRun &run);
void ReopenCreditedConsignments(TConversionRun &run);
void RestatePurchases(TConversionRun &run);
void RestateReopenedOrders(TConversionRun &run);

}  // namespace Upgrade
