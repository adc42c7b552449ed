#pragma once

#include "reports/listing/listing.h"

// What a period's turnover earns by the company's intervals, RAPPEL_INTERV.

// RPL_TIPO.
enum class TRebate { Sales = 1, Purchases = 2, Commissions = 3 };
// RPL_SUBTIPO.
enum class TRebateBasis { Value = 1, Quantity = 2 };

QString RebateTitle(TRebate rebate);
// Where intervals meet or overlap, the one that begins lower counts.
TListing RebateListing(TRebate rebate, const TPeriod &period);
