#pragma once

#include <QString>

// What went back of a supplier's consignment counts at the price at which it came, whatever its return note says: so
// much an invoice of the consignment would charge for it. The stored note stays as it was written. Where an earlier
// version has charged the note's own price, that counts.

// Instead of DOC_DUMP_FORN: its lines as a purchase that gathers them charges them.
QString ChargedPurchaseLines();
// What such a purchase charges for the returned line R, whose consigned line is G: after the discount, without VAT, to
// the millionth. "#" stands for the currency.
QString ChargedReturn();
// Whether something of the return note D counts at another price than it says.
QString HasRepricedReturns();
