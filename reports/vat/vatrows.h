#pragma once

#include "frame/values/period.h"

// The VAT of the current company's documents that were issued in a period, as statements to select from. Amounts are in
// currency 1, below zero for credit notes, and rounded as the documents round them: once for each rate.

// Rows to be summed, by document type TP_DOC, the client's country PAIS, DOC_RIC, TP_ART_DESCR, PERCIVA and TXIVA:
// base, VAT and withholding as TOTINCID, TOTIVA and TOTRET, or under cash VAT as TOTINCIDCX, TOTIVACX and TOTRETCX. A
// receipt or rectification of the period moves its share from the latter to the former, whenever its document was
// issued: that is when the VAT falls due.
QString VistaIVAVendas(const TPeriod &period);

// A row for each purchase and rate: DOC_ID, TXIVA, TOTINCID, TOTIVA. A gathered line counts with the document that
// charges it.
QString BuildPurchaseVatView(const TPeriod &period);
// The purchases whose VAT is not that of their lines, since their totals were typed: DOC, and what the lines lack as
// IVA and INCID.
QString PurchaseTotalsBesideLines(const TPeriod &period);
