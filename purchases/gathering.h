#pragma once

#include "purchases/purchase.h"

#include <set>

// A purchase made of the lines of earlier documents of its supplier: an invoice for several delivery guides.

struct TGatherableType
{
    TSupplierType type;
    QString name;
};
// Those whose goods go the same way, but for its own type and cash purchases. By name.
std::vector<TGatherableType> GatherableTypes(TSupplierType gatherer);

struct TGatherableDoc
{
    int code = 0;
    QString typeName = {};
    QDate issueDate = {};
    qint64 number = 0;
    long double total = 0;   // of the lines that it gives, or may still give
    QString reference = {};  // the supplier's own number
    // What a return note itself says, where its goods count at the price of their consignment.
    std::optional<long double> written = {};
};
// Of one type or of all: those with lines left that have no payment and are not in the purchase yet.
std::vector<TGatherableDoc> GatherableDocs(const TPurchase &purchase, TSupplierType type = SupplierType::None);
std::vector<TGatherableDoc> GatheredDocs(const TPurchase &purchase);

// These change only the value, and leave its totals to CalcTotais.

// The lines of the document that no other has gathered. A consigned line comes and goes with what went back of it.
void GatherDoc(TPurchase &purchase, int code);
void ReleaseDoc(TPurchase &purchase, int code);
void ReleaseLines(TPurchase &purchase, const std::set<int> &lineCodes);

// The documents whose lines it has.
std::set<int> OriginsOf(const TSupplierDoc &doc);

// For the work of a posting that has locked the origins, old and new.

// Refuses when an origin was changed, cancelled, paid or gathered elsewhere meanwhile.
TVerdict CheckGathering(const TSupplierDoc &stored, const TSupplierDoc &doc);
// After the header is written: frees the lines that it had, and ties those that it has.
void BookGathering(const TSupplierDoc &stored, const TSupplierDoc &doc);
