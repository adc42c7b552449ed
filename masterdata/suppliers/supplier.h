#pragma once

#include "masterdata/parties/party.h"

#include <QStringList>

// A supplier as a value.

struct TSupplier : TParty
{
    QString type;  // any text by which the company sorts its suppliers
};

// The next number, in Portugal.
TSupplier NewSupplier();
std::optional<TSupplier> LoadSupplier(int code);
// The types that the company's suppliers have.
QStringList SupplierTypesInUse();

// Asks what is doubtful and completes the supplier: number, delivery address. The tax number is stored as it was typed.
TVerdict CheckSupplier(TSupplier &supplier, TAsk &ask);
// Inserts a supplier without a code. Of a stored one it writes what differs from the supplier as it was loaded. Answers
// the code.
int WriteSupplier(const TSupplier &supplier, const TSupplier &loaded = {});
