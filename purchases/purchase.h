#pragma once

#include "frame/ask.h"
#include "masterdata/suppliers/supplier.h"
#include "purchases/supplierdoc.h"

// A purchase that is being written, changed or looked at, and the rules of its header.

struct TPurchase
{
    TSupplierDoc doc = {};     // its lines include VAT where the company buys so
    TSupplierDoc loaded = {};  // as it is stored
    TSupplier supplier = {};
    TPurchaseTotals computed = {};  // from the lines

    bool editable = true;
    bool atCostPrice = false;  // a new line starts with its article's cost
    bool imported = false;     // its lines have just come from an order or a guide: none is added by hand
    // As it was written when the connection was lost.
    std::optional<TSupplierDoc> unconfirmed = {};

    bool IsNew() const { return doc.code == 0; }
    // A consignment has a date of its own where the others fall due.
    bool FallsDue() const { return doc.type != SupplierType::ConsignmentGuide; }
    // Its lines, or the lack of them, leave it free to gather other documents.
    bool MayGather() const { return doc.gathers || doc.lines.rows.empty(); }
};

// Of today, with the user's preferences.
TPurchase NewPurchase(TSupplierType type);
// Nothing when there is no such purchase.
std::optional<TPurchase> OpenPurchase(int code, bool toEdit = true);
// A supervisor may change it on its day, as long as nothing rests on it.
bool MayEditPurchase(const TSupplierDoc &stored, const QDate &today);

// As the document names its supplier.
QString SupplierNameOn(const TSupplierDoc &doc, const TSupplier &supplier);
// The user's choice: brings the supplier's terms and, on a return note, its delivery address.
void Carrega_Fornecedor(TPurchase &purchase, int supplier);
void SetIssueDate(TPurchase &purchase, const QDate &date);
void SetPaymentTerm(TPurchase &purchase, int term);
// A date by hand takes the place of the term.
void SetDueDate(TPurchase &purchase, const QDate &date);

// The computed totals and the withholding from the lines. The document's own totals follow them unless they are kept.
void CalcTotais(TPurchase &purchase, bool keepOwnTotals = false);

// Also gives the document's own totals the signs of the computed ones.
TVerdict CheckPurchase(TPurchase &purchase);
