#pragma once

#include "sales/lineask.h"
#include "sales/sale.h"

// Fills a new sale with what is still open in earlier documents or work sheets.

// A credit note holds nothing but what it imports. Its blank lines go.
TVerdict CheckImportPossible(TSale &sale);

// Takes the sources one after the other, with their client, and asks what each needs. The sale gets a source whole or
// not at all: after a refusal or an error it has those before.
TVerdict ImportDocs(TSale &sale, TClientType type, const QList<int> &codes, TImportAsk &ask);
