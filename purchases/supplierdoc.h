#pragma once

#include "documents/clientdoc.h"
#include "printing/settings/preferences.h"

// A row of DOC_CAB_FORN with its lines, as a value: purchases, and the headers of payments.

// In source.line of an invoice's or credit note's own line, where an earlier paper had moved such goods already
// (purchases/samegoods.h).
inline constexpr int GoodsMovedBefore = -1;
inline constexpr int OtherGoods = -2;

struct TPurchaseTotals
{
    TMoney vat = {};
    TMoney total = {};  // after withholding

    bool operator==(const TPurchaseTotals &) const = default;
};

struct TSupplierDoc
{
    int code = 0;  // 0 until it is stored
    int company = 0;
    TSupplierType type = SupplierType::None;
    TDocState state = DocState::Open;
    qint64 number = 0;
    int supplier = 0;
    QDate registered = {};
    QDate issueDate = {};
    QDate dueDate = {};
    QDateTime moment = {};  // the issue date with the time of registration
    QString workstation = {};
    int programVersion = 0;
    int user = 0;  // who saved it last
    TDeed edited = {};

    int project = 0;
    int paymentTerm = 0;
    int paymentMode = 0;
    int shippingMode = 0;
    int bank = 0;              // of a payment
    QString paymentText = {};  // of a payment
    TAddress delivery = {};    // of a return note, without a country
    QString reference = {};
    QString notes = {};
    TReferenceKind referenceKind = TReferenceKind::Internal;
    bool movesStock = true;
    bool pseudonymised = false;

    // At most one of these, as the database has one column for them.
    int order = 0;        // whose goods come in
    int consignment = 0;  // whose goods go back
    int paidDoc = 0;      // of a payment
    int paidGroup = 0;    // of a payment of several documents: its own number, which their rows bear
    // It has no lines of its own but those that it has gathered from earlier documents. These keep their codes, name
    // their document in source.doc and move no stock a second time.
    bool gathers = false;
    TDocLines lines = {};

    TPurchaseTotals totals = {};  // as the supplier wrote them
    TMoney withholding = {};
    TMoney settled = {};  // see UpdateSupplierDocState

    bool operator==(const TSupplierDoc &) const = default;
};

// Of the current company's purchases.
TPricing PurchasePricing();

// With lines, which are without VAT, and serial numbers. A gathered line whose goods went the other way is negated.
std::optional<TSupplierDoc> LoadSupplierDoc(int code);
// The same with its lines as a purchase that gathers them charges them (documents/chargedreturns.h).
std::optional<TSupplierDoc> LoadAsCharged(int code);
// The same without lines.
std::optional<TSupplierDoc> LoadSupplierDocHeader(int code);
// Whether one whose commit was never confirmed is stored. A server may commit and be lost before it can say so.
bool WasCommitted(const TSupplierDoc &written);
// A line of the one document as it stands in the other, which gathers it.
TDocLine AsGathered(TDocLine line, int origin, TSupplierType originType, TSupplierType gathererType);
// "Fatura nº 2026000012"
QString SupplierDocTitle(const TSupplierDoc &doc);

// The writers serve the work of a posting.

// Notes in the document by whom, where and when it is registered.
void NoteIssuer(TSupplierDoc &doc, const QDateTime &now);
// The document gets its code.
void InsertSupplierDocHeader(TSupplierDoc &doc);
// The columns that differ.
void UpdateSupplierDocHeader(const TSupplierDoc &stored, const TSupplierDoc &doc);
// Stores them without VAT, under new codes, and leaves serial numbers to their own routines.
void InsertSupplierDocLines(TSupplierDoc &doc);
