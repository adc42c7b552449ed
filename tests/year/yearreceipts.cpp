/*
 * Plays how clients settle what they owe: receipts, compensations, cash-VAT rectifications, their
 * cancellation, and loose account entries. Begin drafts what a client has open, starting from a
 * recent document, and the operations then change the amounts and save the draft. Where nothing
 * suits, they return false without saving.
 */
#include "receivables/account/entries.h"
#include "receivables/receipt/cancelreceipt.h"
#include "receivables/receipt/receiptposting.h"
#include "tests/year/yearwork.h"

using namespace ClientType;

// All that the client of a recent open document of these types owes, of one regime.
static std::optional<TReceiptDraft> Begin(TYearWork &work, const QString &types)
{
    const auto doc = LoadClientDocHeader(
        work.Recent("DOC_CAB_CLI", "CODIGO_TIPO IN " + types + " AND CODIGO_ESTADO IN (1, 4) AND CODIGO_CLIENTE > 0"));
    if (!doc)
        return {};
    return NewReceipt({.client = doc->client, .choosesCashVAT = [&work] { return work.dice.OneIn(2); }}, work.clerk);
}

static bool Receive(TYearWork &work)
{
    std::optional<TReceiptDraft> draft = Begin(work, SQLList({Invoice, DebitNote}));
    if (!draft)
        return false;
    // Three documents in five are settled in full, one at 37% and one not at all: of 50.00 open,
    // 18.50 or 0. Rows whose amount is fixed keep it.
    for (size_t row = 0; row < draft->docs.size(); ++row) {
        if (draft->IsAmountEditable(row))
            SetSettledAmount(*draft, row, draft->docs[row].open * work.dice.OneOf<long double>({1, 1, 1, 0.37, 0}));
    }
    // A draft whose amounts are all zero, or are outweighed by credits, is dropped.
    return draft->Total() > 0 && work.Done(SaveReceipt(*draft, work.clerk));
}

// A credit note against one invoice.
static bool Compensate(TYearWork &work)
{
    std::optional<TReceiptDraft> draft = Begin(work, SQLList({CreditNote}));
    // The first row must be the credit and the last a debit with a document behind it. A single
    // row with a sign fails one of the two tests.
    if (!draft || draft->docs.front().Sign() > 0 || draft->docs.back().Sign() < 0 || draft->docs.back().code == 0)
        return false;
    const size_t last = draft->docs.size() - 1;
    // The smaller amount settles both sides: a credit of 30 against an invoice of 100 takes 30
    // from each, leaving 70 open.
    const long double amount = std::min(draft->docs.front().open, draft->docs.back().open);
    ExcludeRest(*draft, {0, int(last)});
    SetSettledAmount(*draft, 0, amount);
    SetSettledAmount(*draft, last, amount);
    return work.Done(SaveReceipt(*draft, work.clerk));
}

// No cash-VAT document of the year is twelve months old, so they come in as "the rest".
static bool Rectify(TYearWork &work)
{
    const auto doc = LoadClientDocHeader(
        work.Recent("DOC_CAB_CLI", "CODIGO_TIPO = 1 AND CODIGO_SUBTIPO = 2 AND CODIGO_ESTADO IN (1, 4)"));
    std::optional<TReceiptDraft> draft = doc ? NewRICRectification({.client = doc->client}, work.clerk) : std::nullopt;
    if (!draft)
        return false;
    // Has to come before HasAmounts, which would otherwise look at a draft without these
    // documents.
    IncludeRest(*draft);
    return draft->HasAmounts() && work.Done(SaveReceipt(*draft, work.clerk));
}

static bool CancelReceipt(TYearWork &work)
{
    const int receipt =
        work.Recent("DOC_CAB_CLI", "CODIGO_TIPO IN " + SQLList({Receipt, Compensation, CashVATRectification})
                                       + " AND CODIGO_ESTADO <> 6");
    return receipt != 0 && work.Done(PostReceiptCancellation(receipt, "Cheque devolvido"));
}

static bool Enter(TYearWork &work)
{
    // Amounts run from 0.01 to 50.00, as a debit or a credit.
    TAccountEntry entry{work.dice.OneOf<TClientType>({DebitEntry, CreditEntry}), work.dice.OneOf(work.shop.clients),
                        "Acerto", ServerNow().date(), work.dice.Between(1, 5000) / 100.0L};
    return work.Done(PostAccountEntry(entry));
}

QList<TOperation> ReceiptOperations()
{
    return {
        {"receipts", 22, Receive},          {"compensations", 6, Compensate},
        {"RIC rectifications", 2, Rectify}, {"cancelled receipts", 3, CancelReceipt},
        {"account entries", 3, Enter},
    };
}
