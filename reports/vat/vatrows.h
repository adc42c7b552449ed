#pragma once

#include "frame/values/period.h"

// The VAT of the current company's documents that were issued in a period, as statements to select from. Amounts are in
// currency 1, below zero for credit notes, and rounded as the documents round them: once for each rate.

// A row for each document, article type and rate: DOC_ID, DOC_RIC, TP_ART, TP_ART_DESCR, PERCIVA, TXIVA, then base, VAT
// and withholding as TOTINCID, TOTIVA and TOTRET, or under cash VAT as TOTINCIDCX, TOTIVACX and TOTRETCX. A receipt or
// rectification of such a document, whenever it was issued, has rows that move its share from the latter to the former.
QString VistaIVAVendas(const TPeriod &period);

// A row for each purchase and rate: DOC_ID, TXIVA, TOTINCID, TOTIVA. A gathered line counts with the document that
// charges it.
QString BuildPurchaseVatView(const TPeriod &period);

// CODIGO_SUBTIPO of the documents whose VAT waits for their payment, to follow IN.
QString CashVATSeriesKinds();
