#pragma once

#include "sales/lineask.h"
#include "sales/sale.h"

// Fills a new sale with what is still open in earlier documents or work sheets.

// A credit note holds nothing but what it imports. Its blank lines go.
TVerdict CheckImportPossible(TSale &sale);

// Takes the sources one after the other, with their client, and asks what each needs. The sale gets a source whole or
// not at all: after a refusal or an error it has those before.
TVerdict ImportDocs(TSale &sale, TClientType type, const QList<int> &codes, TImportAsk &ask);

// The project of a sale or a purchase that imports: its source's, unless the user typed another one than 0, none, and
// the usual one of new documents.
int ImportedProject(int own, int usual, int ofSource);
