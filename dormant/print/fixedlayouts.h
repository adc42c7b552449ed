#pragma once

#include "dormant/print/fixeddoc.h"

// Each fills an empty report, which the document outlives. A print that is not the first says "Segunda Via". Copy 0 is
// the original.

// On folio forms that have their own captions and, at the foot, the receipt.
void LayOutInvoice1(TReport &report, const TFixedDoc &fixed, bool firstPrint);
void LayOutInvoice2(TReport &report, const TFixedDoc &fixed, bool firstPrint);
// On plain paper.
void LayOutInvoice3(TReport &report, const TFixedDoc &fixed, bool firstPrint);
void LayOutBuiltIn(TReport &report, const TFixedDoc &fixed, int copy, bool firstPrint);
// The form of a road carrier: the client sends, and the company carries.
void LayOutCarrierGuide(TReport &report, const TFixedDoc &fixed, int copy, bool firstPrint);
