#pragma once

#include "atcomm/einvoice/ubl/ubltext.h"
#include "documents/clientdoc.h"

// The blocks that end an electronic invoice: allowances, taxes, totals and lines. corrected: the documents that a
// credit or debit note refers to.
void WriteUblMoney(TUblText &xml, const TClientDoc &doc, const std::vector<TClientDoc> &corrected, int lineDecimals);
