#pragma once

#include "documents/serieschoice.h"
#include "receivables/receipt/receipt.h"

// A receipt, compensation or RIC rectification that is being prepared.
struct TReceiptDraft
{
    TClientDoc header = {};  // type, date, client and payment
    std::vector<TSettledDoc> docs = {};
    TSeriesChoice series = {};
    QDate workDay = {};
    bool inRecovery = false;
    int singleDoc = 0;            // the one document that it was opened for
    int chosenDoc = 0;            // or the one among its client's
    bool detailsVAT = false;      // what is paid is told by rate, for whoever owes or deducts VAT by it
    bool paymentTyped = false;    // by the user, so the documents no longer propose one
    bool amountsFinal = false;    // it became a compensation, whose series the user is confirming
    bool hasYoungerDocs = false;  // that a rectification could include
    // What a posting was committing when the connection broke. It may be stored.
    std::optional<TClientDoc> unconfirmed = {};

    bool IsStored() const { return header.code != 0; }
    bool IsRectification() const { return header.type == ClientType::CashVATRectification; }
    bool IsSingleDocumentMode() const { return singleDoc > 0 && header.client > 0; }
    // It goes into a cash-VAT series. A compensation's is a normal one all the same.
    bool DeclaresVAT() const { return detailsVAT && header.type == ClientType::Receipt; }
    // Credit notes against invoices, with nothing paid either way.
    bool OffsetsVAT() const;
    bool IsAmountEditable(size_t row) const;
    bool HasAmounts() const;
    long double Total() const;
    long double OpenTotal() const;
};

struct TNewReceipt
{
    int client = 0;           // all the open documents of this client,
    int doc = 0;              // or else only this document, whose client it is then
    int chosen = 0;           // of the client's: an open invoice or debit note is proposed alone, with its credit notes
    QDate recoveryDate = {};  // of a receipt that was written by hand
    // Asked when the documents are of both regimes and none is chosen, since a receipt is of one. Nothing gives up.
    std::function<std::optional<bool>()> choosesCashVAT = {};
};
// Proposes all that is open. Nothing when the user was told that nothing is, or gave up.
std::optional<TReceiptDraft> NewReceipt(const TNewReceipt &wanted, TAsk &ask);
// For the client's cash-VAT documents that have been open for more than a year.
std::optional<TReceiptDraft> NewRICRectification(const TNewReceipt &wanted, TAsk &ask);

// Rounded, and brought between 0 and what is open.
void SetSettledAmount(TReceiptDraft &draft, size_t row, long double amount);
// Leaves only these rows their amounts.
void ExcludeRest(TReceiptDraft &draft, const QList<int> &keptRows);
// The younger documents join a rectification.
void IncludeRest(TReceiptDraft &draft);
// Whether another workstation has issued a note since then that a rectification has to take along.
bool LacksNewNotes(const TReceiptDraft &draft);
// Takes over what other workstations have done to the listed documents.
void RefreshListedDocs(TReceiptDraft &draft);

// There are credit notes to set against the invoices, and a series for it.
bool MayBecomeCompensation(const TReceiptDraft &draft);
// With the series that suit it.
void TurnIntoCompensation(TReceiptDraft &draft);
// Only such a payment has a bank and a date.
bool IsChequeMode(int paymentMode);
