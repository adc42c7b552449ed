#pragma once

#include "frame/data/rows.h"
#include "tests/year/yearshop.h"

// The things that happen in the shop. Each goes through the routines that its screen calls, and answers whether it was
// done: the rules refuse many, and often there is nothing to do it with.

struct TYearWork
{
    TDice dice;
    TClerk clerk{dice};
    TYearShop shop = OpenYearShop(clerk);
    std::map<QString, int> refusals = {};  // how often each was heard

    bool Done(const TVerdict &refusal);
    // One of the last documents in the table that meet the condition; 0 when there is none.
    int Recent(const char *table, const QString &condition, const TParams &params = {});
};

struct TOperation
{
    const char *name;
    int share;  // of all operations
    bool (*run)(TYearWork &work);
};
QList<TOperation> SalesOperations();
QList<TOperation> ReceiptOperations();
QList<TOperation> PurchaseOperations();

// Invoices the subscriptions that are due.
int BillDueSubscriptions();

// Whether the company types its prices with VAT on that day.
bool PricesHaveVATOn(const QDate &day);

// A new installation in DataFolder(), and about that many operations over twelve months and a new year's day. Answers
// how many of each were done. Raises what the program raises.
struct TPlayedYear
{
    std::map<QString, int> done;
    std::map<QString, int> refusals;
};
TPlayedYear PlayYear(unsigned seed, int operations);
