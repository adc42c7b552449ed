#pragma once

#include "documents/clientdoc.h"
#include "documents/print/docfields.h"

// The layouts that are built into the program. They know neither signature nor ATCUD nor QR code, so a signed document
// always goes through a template.

// With the numbers of the workstation's print model.
enum class TFixedModel { Off, Invoice1 = 2, Invoice2 = 3, CarrierGuide = 4, Invoice3 = 5, BuiltIn = 8 };
// The program leaves it off.
TFixedModel &FixedModel();

// Whether it was printed; nothing when the document is one for the templates.
std::optional<bool> PrintFixed(const TClientDoc &doc, const TDocPrintRequest &request, TAsk &ask);
